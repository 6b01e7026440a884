import { dayText } from '../../../base/data/shared/day-names';
import { byId } from '../../../base/dom/page/elements';
import { periodParts } from '../../../chat/context/shared/digest/digest';
import { periodOf } from '../../../chat/context/shared/digest/periods';
import { UserRecords } from '../../../chat/context/shared/user-records';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { ModelError } from '../../../chat/models/shared/model-error';
import { DEFAULT_PERMISSIONS } from '../../../chat/models/shared/permissions';
import { bridge } from '../../../shell/bridge/page/bridge';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { Day } from '../../../shell/store/shared/records';
import { showConfirm, showQuestion, showUnasked } from '../../../shell/ui/page/dialogs';
import { showToast } from '../../../shell/ui/page/toast';
import type { DraftPlace } from '../shared/drafts';
import {
  editorDate,
  editorPlace,
  editorText,
  isEditorOpen,
  reopenEditor,
  showEditorStatus,
  suggestText,
} from './diary-editor';

const TIMEOUT_MS = 60_000;

let busy = false;
/** Counts the availability checks: only the latest one may change the button. */
let lastCheck = 0;

const draftButton = (): HTMLButtonElement => byId('diary-ai-draft-btn', HTMLButtonElement)!;

/** What the user's other records tell of a day that has come: tasks, bills, focus and the like. */
function readRecords(date: Day): string {
  const records = new UserRecords(Store.load, new Date(), Store.load('aiConfig')?.permissions ?? DEFAULT_PERMISSIONS);
  if (date > records.today) return '';
  return periodParts(records, periodOf(date, date, records.today))
    .filter(({ title }) => title !== '日记')
    .map(({ title, lines }) => `【${title}】\n${lines.join('\n')}`)
    .join('\n\n');
}

/**
 * What is known of a day: what was talked about with the agent, as the memory keeps it, and in the chat, and the records.
 * Empty when there is nothing.
 */
async function readDay(date: Day): Promise<string> {
  const summary = modules.DiaryDraft?.stripDailyHeader(await readDailySummary(date));
  const messages = [...Store.load('aiChatHistoryArchive', []), ...Store.load('aiChatHistory', [])];
  return [summary, modules.DiaryDraft?.talkOf(messages, date), readRecords(date)].filter(Boolean).join('\n\n');
}

async function readDailySummary(date: Day): Promise<string> {
  try {
    const userData = await bridge?.ipc.invoke('get-userdata-path');
    if (!userData) return '';
    const dirPath = `${userData.replace(/[/\\]+$/, '')}/memory/daily`;
    const answer = await bridge?.ipc.invoke('memory-bundle', { action: 'read', dirPath });
    if (!answer?.ok || !('files' in answer)) return '';
    return answer.files.find(({ filename }) => filename === `${date}.md`)?.content ?? '';
  } catch (error) {
    console.warn('[memo] 读取对话摘要失败:', error);
    return '';
  }
}

export async function refreshAiDraftBtn(date: Day): Promise<void> {
  if (busy) return;
  const check = ++lastCheck;
  const button = draftButton();
  button.disabled = true;
  button.title = '正在看这一天有没有记录…';
  const usable = (await readDay(date)) !== '';
  if (busy || check !== lastCheck) return;
  button.disabled = !usable;
  button.title = usable ? '根据这一天的对话和记录生成日记草稿' : '这一天没有对话，也没有别的记录';
}

/** One completion of the model; the text that a person can go on writing from. */
async function requestDraft(dateStr: Day, summary: string): Promise<string> {
  const texts = modules.DiaryDraft!;
  const userName = Store.load('userName', '');
  const messages = texts.buildDiaryPrompt({ dateStr, summary, userName });
  const question = { messages, temperature: 0.7, maxTokens: 1200, timeoutMs: TIMEOUT_MS };
  try {
    return texts.cleanDraftText((await modules.askBackgroundModel?.(question)) ?? '');
  } catch (error) {
    if (error instanceof ModelError && error.status) throw new Error(`模型服务返回 ${error.status}`);
    throw error;
  }
}

const TITLE = '让Lorwen帮我写';
const confirmReplacing = (question: string): Promise<boolean> => showConfirm(question, TITLE);

/**
 * Whether the draft may still take the editor's place: a date or text that changed meanwhile is not overwritten unasked. Into
 * an editor that has been closed it would go unseen.
 */
async function mayReplace(asked: { place: DraftPlace; text: string }, date: Day): Promise<boolean> {
  if (!isEditorOpen()) {
    if (!(await showUnasked(`${dayText(date)}的日记草稿写好了，现在看看吗？`, TITLE))) return false;
    reopenEditor(asked.place);
  }
  const isThere = editorPlace().date === asked.place.date && editorPlace().diaryId === asked.place.diaryId;
  if (isThere && editorDate() === date && editorText() === asked.text) return true;
  const isWanted = await (editorText().trim()
    ? confirmReplacing(`${dayText(date)}的草稿写好了，但编辑区的内容已经变了。要用草稿覆盖现在的内容吗？`)
    : showQuestion(`${dayText(date)}的草稿写好了，放进现在打开的日记里吗？`, TITLE));
  // Whoever has gone on to another page hasn't answered that.
  return isWanted || (!isEditorOpen() && mayReplace(asked, date));
}

/** Writes a draft and puts it into the editor; gives what the status line then says. */
async function writeDraft(date: Day, summary: string): Promise<string> {
  const asked = { place: editorPlace(), text: editorText() };
  try {
    const draft = await requestDraft(date, summary);
    if (!draft) showToast('模型没有返回有效内容，请重试', 'error');
    else if (await mayReplace(asked, date)) {
      suggestText(draft);
      showToast('日记草稿已生成');
      return '已生成草稿，可修改后保存';
    }
  } catch (error) {
    showToast(`生成失败：${failureReason(error)}`, 'error');
  }
  return '';
}

async function draftFor(date: Day): Promise<void> {
  if (!modules.backgroundModel?.()) {
    showToast('请先在 设置 → 模型连接 里配置模型', 'warning');
    return;
  }
  const summary = await readDay(date);
  if (!summary) {
    showToast('这一天没有对话，也没有别的记录，Lorwen没有可参考的素材', 'warning');
    return;
  }
  const question = '编辑区已有内容，继续会用生成的草稿覆盖它。要继续吗？';
  if (editorText().trim() && !(await confirmReplacing(question))) return;

  draftButton().disabled = true;
  draftButton().textContent = '生成中…';
  showEditorStatus('正在生成日记草稿…');
  showEditorStatus(await writeDraft(date, summary));
}

export async function handleAiDiaryDraft(): Promise<void> {
  if (busy || draftButton().disabled) return;
  // From the click on: a second one while the summary is read would pay for a second draft.
  busy = true;
  try {
    await draftFor(editorDate());
  } finally {
    busy = false;
    draftButton().textContent = TITLE;
  }
  void refreshAiDraftBtn(editorDate());
}
