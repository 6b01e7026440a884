import { byId, onClick } from '../../../base/dom/page/elements';
import { clearedWhen } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { showToast } from '../../../shell/ui/page/toast';
import { draftPrompt, readDraft } from '../shared/texts';
import { askModel } from './ask-model';
import { chosenEntry } from './folder-list';
import { chosenColor, colorDots, fillFolders, onAiButton } from './note-controls';
import { addStickyNote } from './note-records';

/** From this share of its limit on a field's counter warns. */
const NEARLY_FULL = 0.9;

const title = (): HTMLInputElement => byId('sticky-quick-title', HTMLInputElement)!;
const content = (): HTMLTextAreaElement => byId('sticky-quick-content', HTMLTextAreaElement)!;
const folder = (): HTMLSelectElement => byId('sticky-quick-folder', HTMLSelectElement)!;

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** Shows in `#<field>-count` how much room is left. */
function count(field: TextField): void {
  const { length } = field.value;
  const max = field.maxLength;
  const counter = byId(`${field.id}-count`)!;
  counter.textContent = `${length}/${max}，剩余 ${Math.max(0, max - length)} 字`;
  counter.classList.toggle('danger', length > NEARLY_FULL * max);
}

/** From then on it stays: without it the board would move up, and a second click on "添加" open the note that comes there. */
function showContent(): void {
  byId('sticky-quick-more')!.hidden = false;
}

function fill(name: string, text: string): void {
  title().value = name;
  content().value = text;
  count(title());
  count(content());
}

function startNote(): void {
  title().focus();
}

/** New notes go where the board is open, so that they show up there. */
export function updateQuickFolderSelect(): void {
  fillFolders(folder(), chosenEntry());
}

async function quickAdd(): Promise<void> {
  const name = title().value.trim();
  const text = content().value.trim();
  if (!name && !text) {
    startNote();
    return;
  }
  const color = chosenColor(byId('sticky-quick-colors')!);
  const { kept } = keeping(() => addStickyNote(name || '未命名', text, color, folder().value));
  const clear = (): void => {
    fill('', '');
    startNote();
  };
  if (await clearedWhen(kept, [title(), content()], clear)) showToast('便利贴已添加');
}

async function aiGenerate(): Promise<void> {
  const keywords = title().value.trim();
  if (!keywords) {
    startNote();
    showToast('请先在输入框中写下你的想法关键词', 'warning');
    return;
  }
  const draft = readDraft(await askModel(draftPrompt(keywords)), keywords);
  const isTaken = title().value || content().value;
  if (isTaken && !(await showConfirm('是否用 AI 生成内容替换当前内容？', '替换确认'))) return;
  fill(draft.title, draft.content);
  showToast('AI 已生成，点击添加保存');
}

export function initQuickBar(): void {
  const sheet = byId('sticky-quick')!;
  colorDots(byId('sticky-quick-colors')!, sheet);
  for (const field of [title(), content()]) {
    count(field);
    field.addEventListener('input', () => count(field));
    field.addEventListener('input', showContent);
  }
  title().addEventListener('focus', showContent);
  onEnter(title(), () => void quickAdd());
  onClick('sticky-add-btn', () => void quickAdd());
  onClick('sticky-new-note', startNote);
  onAiButton('sticky-ai-btn', '生成中...', 'AI 生成失败', aiGenerate);
}
