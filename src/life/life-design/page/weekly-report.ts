/*
 * Writes a report on one week with the model and puts it into the daily chat as the answer to a
 * question in the user's name. The week is chosen first, then its records become the request, and
 * the reply streams into a bubble that has no record yet. The text is stored when it is whole,
 * when it breaks off halfway or when the window closes, through one function that keeps it to a
 * single message.
 */
import { addDays, daysBetween, localDateStr, mondayOf, monthDay } from '../../../base/data/shared/dates';
import { byId } from '../../../base/dom/page/elements';
import { parseReply, visibleText, withEnds } from '../../../chat/actions/shared/reply';
import { IN_DANGER } from '../../../chat/context/shared/prompt/feeling-rules';
import { UserRecords } from '../../../chat/context/shared/user-records';
import { chat, modelConfig } from '../../../chat/conversation/page/loaded-chat';
import { claimsDeed } from '../../../chat/conversation/shared/entry-words';
import { bareText } from '../../../chat/models/shared/bare-text';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { leftOff } from '../../../chat/models/shared/model-error';
import { DEFAULT_PERMISSIONS } from '../../../chat/models/shared/permissions';
import { Store } from '../../../shell/store/page/store';
import type { ChatMessage, DataArea } from '../../../shell/store/shared/records';
import { whileBusy } from '../../../shell/ui/page/busy';
import { bubbleOf, waitingLine } from '../../../shell/ui/page/conversation/message';
import { StreamedText } from '../../../shell/ui/page/conversation/streamed-text';
import { showQuestion } from '../../../shell/ui/page/dialogs';
import { showToast } from '../../../shell/ui/page/toast';
import { getWeekRange, type Week, weeklyReportRequest } from '../shared/weekly-report';
import { designMode } from './design-state';

/** Lorwen looks back on the week with the user, in the daily chat. */
export async function generateWeeklyReport(): Promise<void> {
  if (!chat.isConfigured()) showToast('请先在设置页配置 AI', 'warning');
  else await whileBusy(byId('ai-weekly-report-btn')!, report);
}

const daysOf = ({ start, end }: Week): string => `${monthDay(start)}到${monthDay(end)}`;

/** While a week is young, its user may want to look back on the last one. */
const YOUNG_DAYS = 3;

async function wantsLast(last: Week, now: Date): Promise<boolean> {
  // Monday counts 0 and Wednesday 2, so the question can come up to Wednesday; from Thursday, with
  // 3, the report takes the current week unasked.
  if (daysBetween(localDateStr(mondayOf(now)), localDateStr(now)) >= YOUNG_DAYS) return false;
  const records = new UserRecords(Store.load, now, modelConfig().permissions ?? DEFAULT_PERMISSIONS);
  // Last week is offered only if the areas that are open yield a request for it.
  if (!weeklyReportRequest(records, last)) return false;
  return showQuestion(`这周才刚开始。要看上周（${daysOf(last)}）的周报吗？点「取消」就写这周到现在的。`, '上周的周报');
}

async function report(): Promise<void> {
  const now = new Date();
  const last = getWeekRange(addDays(now, -7));
  const isLast = await wantsLast(last, now);
  const week = isLast ? last : getWeekRange(now);
  const requestFor = (areas: readonly DataArea[]): string | null =>
    weeklyReportRequest(new UserRecords(Store.load, now, areas), week);
  const request = requestFor(modelConfig().permissions ?? DEFAULT_PERMISSIONS);
  if (!request) {
    // Tries again with the default areas: a request now means that there are records, but in an
    // area that isn't open.
    const isHidden = requestFor(DEFAULT_PERMISSIONS) !== null;
    if (isHidden) showToast('这周的记录没有开放给我看，可以在「设置 → 数据与安全」里打开', 'info');
    else showToast('本周暂无数据记录');
    return;
  }
  const asked = chat.addMessage('user', `📊 生成${isLast ? '上' : '本'}周周报（${daysOf(week)}）`);
  chat.appendBubble('user', asked.content, asked.ts, asked.id);
  const message = chat.appendBubble('assistant', '')!;
  const bubble = bubbleOf(message);
  const streamed = new StreamedText(bubble);
  bubble.append(waitingLine('Lorwen正在回复'));
  let soFar = '';
  let stored: ChatMessage | undefined;
  /** One record, for as long as nobody has taken back the question. */
  const store = (text: string): void => {
    // Looks for the question in the stored history each time, since it can be removed while the
    // model writes.
    if (!Store.load('aiChatHistory', []).some(({ id }) => id === asked.id)) return;
    // After a closing that didn't happen the message is there already, and the later text replaces
    // the part.
    if (stored) chat.updateMessage(stored.id, { content: text });
    else stored = chat.addMessage('assistant', text);
  };
  const conclude = (text: string): void => {
    streamed.finish(text);
    store(text);
    // The record may still hold the part that keepSoFar stored, so the text is given anew.
    if (stored) show(message, { ...stored, content: text });
  };
  /** A closed window takes no words away. */
  const keepSoFar = (): void => {
    if (soFar) store(leftOff(soFar, null));
  };
  window.addEventListener('beforeunload', keepSoFar);
  try {
    const onText = (text: string): void => {
      soFar = text;
      streamed.update(text);
    };
    conclude(await write(request, onText));
  } catch (error) {
    const reason = `周报生成失败：${failureReason(error)}`;
    showToast(reason, 'error');
    // What was written stays, and says that it isn't whole.
    if (soFar) return conclude(leftOff(soFar, error));
    // Not a word has come: the reason takes the place of the waiting line, and isn't stored.
    streamed.cancel();
    bubble.textContent = reason;
  } finally {
    window.removeEventListener('beforeunload', keepSoFar);
  }
}

/** Some models say all the same that they have done something. */
const UNDONE = '\n\n（周报只是回顾，上面说帮你记的、改的都还没有动。要办的话，直接跟我说一声。）';

async function write(request: string, onText: (soFar: string) => void): Promise<string> {
  const config = modelConfig();
  // Passes on the whole text so far, not the piece, because soFar is replaced each time and must
  // be complete if the reply breaks off.
  const onChunk = (_piece: string, soFar: string): void => onText(visibleText(soFar));
  const question = { role: 'user', content: request } as const;
  const { persona } = config;
  const prompt = [chat.buildToneInstructions(persona), IN_DANGER, chat.buildTaughtRules(persona)];
  const options = { endsAtSpeaker: true };
  const raw = await chat.callAPIStream(config, [question], prompt.filter(Boolean).join('\n\n'), onChunk, options);
  const { text, actions } = parseReply(withEnds(raw));
  // The parsed actions aren't run here; their presence, or words that claim a deed, adds the note.
  return bareText(text) + (actions || claimsDeed(text) ? UNDONE : '');
}

/** The report's place may have been drawn anew meanwhile, or belong to life design. */
function show(message: HTMLElement, { id, ts, content }: ChatMessage): void {
  message.dataset.id = id;
  // A bubble that a redraw has removed is replaced by a new one. In design mode none is drawn,
  // since the list then belongs to the other conversation, and the report stays in its record.
  if (message.isConnected) chat.renderInlineActions(content);
  else if (!designMode.isOn) chat.appendBubble('assistant', content, ts, id);
}
