import { monthDay } from '../../../base/data/shared/dates';
import { byId } from '../../../base/dom/page/elements';
import { visibleText, withEnds } from '../../../chat/actions/shared/reply';
import { UserRecords } from '../../../chat/context/shared/user-records';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { leftOff } from '../../../chat/models/shared/model-error';
import { DEFAULT_PERMISSIONS } from '../../../chat/models/shared/permissions';
import { Store } from '../../../shell/store/page/store';
import type { ChatMessage, DataArea } from '../../../shell/store/shared/records';
import { whileBusy } from '../../../shell/ui/page/busy';
import { bubbleOf, waitingLine } from '../../../shell/ui/page/conversation/message';
import { StreamedText } from '../../../shell/ui/page/conversation/streamed-text';
import { showToast } from '../../../shell/ui/page/toast';
import { getWeekRange, weeklyReportRequest } from '../shared/weekly-report';
import { chat, modelConfig } from './chat';
import { modes } from './modes';

/** Lorwen looks back on the week with the user, in the daily chat. */
export async function generateWeeklyReport(): Promise<void> {
  if (!chat.isConfigured()) showToast('请先在设置页配置 AI', 'warning');
  else await whileBusy(byId('ai-weekly-report-btn')!, report);
}

async function report(): Promise<void> {
  const now = new Date();
  const requestFor = (areas: readonly DataArea[]): string | null =>
    weeklyReportRequest(new UserRecords(Store.load, now, areas));
  const request = requestFor(modelConfig().permissions ?? DEFAULT_PERMISSIONS);
  if (!request) {
    const isHidden = requestFor(DEFAULT_PERMISSIONS) !== null;
    if (isHidden) showToast('这周的记录没有开放给我看，可以在「设置 → 数据与安全」里打开', 'info');
    else showToast('本周暂无数据记录');
    return;
  }
  const { start, end } = getWeekRange(now);
  const asked = chat.addMessage('user', `📊 生成本周周报（${monthDay(start)}到${monthDay(end)}）`);
  chat.appendBubble('user', asked.content, asked.ts, asked.id);
  const message = chat.appendBubble('assistant', '')!;
  const bubble = bubbleOf(message);
  const streamed = new StreamedText(bubble);
  bubble.append(waitingLine('Lorwen正在回复'));
  let soFar = '';
  let stored: ChatMessage | undefined;
  /** One record, for as long as nobody has taken back the question. */
  const store = (text: string): void => {
    if (!Store.load('aiChatHistory', []).some(({ id }) => id === asked.id)) return;
    if (stored) chat.updateMessage(stored.id, { content: text });
    else stored = chat.addMessage('assistant', text);
  };
  const conclude = (text: string): void => {
    streamed.finish(text);
    store(text);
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
    streamed.cancel();
    bubble.textContent = reason;
  } finally {
    window.removeEventListener('beforeunload', keepSoFar);
  }
}

async function write(request: string, onText: (soFar: string) => void): Promise<string> {
  const config = modelConfig();
  const onChunk = (_piece: string, soFar: string): void => onText(visibleText(soFar));
  const question = { role: 'user', content: request } as const;
  const raw = await chat.callAPIStream(config, [question], chat.buildSystemPrompt(config), onChunk);
  return chat.parseReply(withEnds(raw)).text;
}

/** The report's place may have been drawn anew meanwhile, or belong to life design. */
function show(message: HTMLElement, { id, ts, content }: ChatMessage): void {
  message.dataset.id = id;
  if (message.isConnected) chat.renderInlineActions(content);
  else if (!modes.isDesigning) chat.appendBubble('assistant', content, ts, id);
}
