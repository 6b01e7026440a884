/*
 * Keeps the tasks that were sent while another one holds the agent, and shows them in a bar by the
 * input box. A task's message is first stored in the conversation, and only then does the task
 * join the list, so that each item holds the record it belongs to. Taking an item out of the bar
 * drops that record as well. `queue` has no value until `initQueue` has run, so nothing here may
 * be called before.
 */
import { cutText } from '../../../../base/data/shared/text';
import { byId } from '../../../../base/dom/page/elements';
import type { AgentProcessEntry, SessionId } from '../../../../shell/store/shared/records';
import { PendingList } from '../../../../shell/ui/page/conversation/pending-list';
import { withQuotes } from '../../../../shell/ui/page/conversation/quotes';
import { showToast } from '../../../../shell/ui/page/toast';
import { composer } from '../composer/input-box';
import { conversation } from '../conversations/conversation';
import { workspace } from '../workspace/workspace';
import { dropWaiting, storeTask } from './entries';
import { tasks } from './running-tasks';
import { askedText, type TaskContent } from './task';

const MAX_WAITING = 3;
const LABEL_LENGTH = 20;

/** Its message stands in the conversation already. */
export interface WaitingTask {
  content: TaskContent;
  conversation: SessionId;
  workspace: string | null;
  record: AgentProcessEntry;
  /** It waited already when the application ended. */
  isLeft?: boolean;
}

/** The tasks that wait until nothing runs, the oldest first. */
export let queue: PendingList<WaitingTask>;

export function initQueue(): void {
  queue = new PendingList(byId('agent-task-queue-bar')!, {
    box: composer.box,
    removal: '取消这个排队任务',
    draw: ({ content }, index) => `排队${index + 1}：${labelOf(content)}`,
    title: ({ content }) => askedText(content),
    onRemove({ record }) {
      dropWaiting(record);
      showToast('已取消该排队任务');
    },
  });
}

/**
 * Counts of zero become `false` and are filtered out: a text with two pictures and no quotes gives
 * "text · 图×2".
 */
function labelOf(content: TaskContent): string {
  const { pictures, quotes } = content;
  const counts = [pictures.length > 0 && `图×${pictures.length}`, quotes.length > 0 && `引×${quotes.length}`];
  return [cutText(askedText(content), LABEL_LENGTH, '…'), ...counts].filter(Boolean).join(' · ');
}

export const waitingRecords = (): AgentProcessEntry[] => queue.items.map(({ record }) => record);

/** false: refused, and the user was told. */
export async function queueTask(content: TaskContent): Promise<boolean> {
  if (tasks.isPreparing) return false;
  // Checked before anything is stored, so a refused fourth task leaves no message behind.
  if (queue.items.length >= MAX_WAITING) {
    showToast(`排队已满（最多 ${MAX_WAITING} 个），请等当前任务结束`, 'warning');
    return false;
  }
  const shown = withQuotes(askedText(content), content.quotes);
  const { text, pictures, quotes } = content;
  const message = { content: shown, displayContent: shown, pictures };
  // The shown text has the quotes worked in, so the record keeps text and quotes apart as well.
  // The quotes are copied, so later changes to the caller's array don't reach the record.
  const waits = { text, quotes: [...quotes], workspace: workspace.path };
  const record = await tasks.prepare(() => storeTask(message, { prompt: shown, messageId: '', waits }));
  if (!record) return false;
  queue.add({ content, conversation: conversation.id, workspace: workspace.path, record });
  // Counted after the adding: with two waiting already, this one is told it is third.
  showToast(`已排队（第 ${queue.items.length} 位），当前任务结束后自动发送`);
  return true;
}
