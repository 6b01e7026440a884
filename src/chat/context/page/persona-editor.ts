import { errorMessage } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { bridge } from '../../../shell/bridge/page/bridge';
import { type Say, setStatus } from '../../../shell/settings/page/status-line';
import { Autosave } from '../../../shell/ui/page/autosave';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { DEFAULT_PERSONA } from '../shared/persona';
import { getEffectivePersonaText, isPersonaReadable, loadPersonaFile, setPersonaText } from './persona';

const say: Say = (state, text) => setStatus(byId('persona-template-status'), state, text);
const editor = (): HTMLTextAreaElement | null => byId('persona-template-editor', HTMLTextAreaElement);

/** From then on the text is the user's working copy, which no later load replaces. */
let filled = false;
const autosave = new Autosave(saveTyped);

/** The card "人格模板". */
export function initPersonaEditor(): void {
  const field = editor();
  if (!field) return;
  onTyped(field, () => autosave.soon());
  field.addEventListener('blur', () => autosave.flush());
  onClick('persona-template-reset', () => void restoreDefault());
  void fillPersonaEditor();
}

/** Fills the editor once. A file that can't be read just now is left alone, and tried again next time. */
export async function fillPersonaEditor(): Promise<void> {
  const field = editor();
  if (!field || filled) return;
  await loadPersonaFile(!isPersonaReadable());
  if (filled) return;
  field.disabled = !isPersonaReadable();
  if (field.disabled) {
    field.placeholder = '人格文件 persona.md 现在读不出来，内容没有动过。';
    return;
  }
  fillWith(field, getEffectivePersonaText());
}

function fillWith(field: HTMLTextAreaElement, text: string): void {
  filled = true;
  field.disabled = false;
  field.placeholder = '';
  field.value = text;
}

function saveTyped(): void {
  const field = editor();
  if (field && filled) void save(field.value, '已保存', '保存失败');
}

async function restoreDefault(): Promise<void> {
  const field = editor();
  if (!field || !(await showConfirm('恢复默认人格？你自定义的人格内容将被覆盖。', '恢复默认'))) return;
  autosave.cancel();
  if (await save(DEFAULT_PERSONA, '已恢复默认', '恢复失败')) fillWith(field, DEFAULT_PERSONA);
}

async function save(text: string, done: string, failed: string): Promise<boolean> {
  if (!bridge) return false;
  try {
    const answer = await bridge.ipc.invoke('persona-save', text);
    if (answer.ok) setPersonaText(text);
    say(answer.ok ? 'success' : 'error', answer.ok ? done : answer.error || failed);
    return answer.ok;
  } catch (error) {
    say('error', `${failed}：${errorMessage(error) || '未知错误'}`);
    return false;
  }
}
