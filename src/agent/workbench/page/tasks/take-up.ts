/*
 * Brings tasks that the main process still runs back into a freshly loaded page. Their ids come
 * from the main process, and the rest is rebuilt from the entries of the conversation. `hearAll`
 * follows once all of them are in the list. While one of them is still waited for, a line and a
 * bar offer to cancel by force.
 */
import { byId, el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { AgentProcessEntry } from '../../../../shell/store/shared/records';
import { textButton } from '../../../../shell/ui/page/text-button';
import { showToast } from '../../../../shell/ui/page/toast';
import { hasReply } from '../../shared/history';
import { conversation } from '../conversations/conversation';
import { showLine } from '../transcript/message-list';
import { workspace } from '../workspace/workspace';
import { hearAll } from './progress';
import { tasks } from './running-tasks';
import { stopTask } from './stop-task';
import { Task, textOnly } from './task';

const FOUND = '检测到上一次 Agent 任务仍在运行中（可能是刷新页面导致）。点击下方按钮可强制取消该任务。';

/** The page was reloaded while tasks ran: they are its tasks again. */
export async function takeUpTasks(): Promise<void> {
  // A failed call counts as no tasks, so `hearAll` is still reached.
  const answer = await bridge!.ipc.invoke('agent-is-running').catch(() => null);
  for (const id of answer?.tasks ?? []) takeUp(id);
  if (tasks.isRunning) {
    // In the conversation it would be said again at every later start.
    showBar(showLine(FOUND));
  }
  hearAll();
}

function takeUp(id: string): void {
  const { entries } = conversation;
  // The last match counts, since a resumed task keeps its id. Without a match `at` is -1, both
  // lookups give undefined, and a bare record is made below.
  const at = entries.findLastIndex((entry) => entry.type === 'process' && entry.messageId === id);
  const asked = entries[at - 1];
  const timestamp = conversation.nextTimestamp();
  const record = (entries[at] ?? {
    type: 'process',
    timestamp,
    prompt: '',
    messageId: id,
    steps: [],
  }) as AgentProcessEntry;
  // A user message before the record gives the typed text, and an assistant message means that the
  // task had answered already. Another process entry is neither, so the record's own prompt is
  // used.
  const before = asked?.type === 'process' ? undefined : asked;
  const typed = before?.role === 'user' ? (before.displayContent ?? before.content) : record.prompt;
  const task = new Task({
    id,
    record,
    content: textOnly(typed),
    conversation: conversation.id,
    isTakenUp: true,
    images: [],
    workspace: workspace.path ?? '',
  });
  Object.assign(task.stats, { status: 'running', startedAt: record.timestamp });
  // Only its memory work went on. Before its reply, nobody can leave a task's conversation.
  const isAnswered = at < 0 || hasReply(entries, record);
  const hasAnswered = before?.role === 'assistant';
  // This has to be set before `add`: a task with only memory work left then doesn't count as
  // working, and no bar appears for it.
  Object.assign(task, { hasAnswered, hasReply: isAnswered, isComplete: isAnswered, isDone: isAnswered });
  tasks.add(task);
}

/** The way out for a task that never ends; `line` speaks of it. */
function showBar(line: HTMLElement): void {
  const text = el('div', {}, '⚠️ 上一个任务还在后台运行，完成后回复会出现在这里');
  const button = textButton('强制取消并解锁', async () => {
    Object.assign(button, { disabled: true, textContent: '取消中…' });
    await Promise.all(tasks.list.map((task) => stopTask(task)));
    conversation.say('system', '已强制取消失联任务，输入框已解锁。');
    showToast('已取消失联任务');
  });
  const bar = el('div', { id: 'agent-stranded-prompt', class: 'agent-offer warning' }, text, button);
  // `finish` sets `isDone` before it emits, so `working` no longer holds the task that has just
  // ended. With two taken up, the first end leaves the bar standing and the second removes it,
  // together with the line and this listener.
  const leave = tasks.onDone.add(() => {
    if (tasks.working.some(({ facts }) => facts.isTakenUp)) return;
    bar.remove();
    line.remove();
    leave();
  });
  byId('agent-notices')?.append(bar);
}
