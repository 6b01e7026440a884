/*
 * Shows how full the model's context is as a ring with a percentage and a tooltip, and opens a
 * menu for compacting or statistics. Figures come from usage events of tasks, from a reset to zero
 * when a conversation opens or the model changes, or from an estimate over the conversation's
 * entries. They are kept on a task that already has usage, and drawn if they concern the focused
 * task or the open conversation. `initContextRing` comes first, since it sets the model whose
 * window the estimate divides by.
 */
import { clamp } from '../../../../base/data/shared/numbers';
import { byId, setText } from '../../../../base/dom/page/elements';
import { contextWindow } from '../../../../chat/models/shared/context-window';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { Store } from '../../../../shell/store/page/store';
import { type MenuRow, showItemMenu } from '../../../../shell/ui/page/item-menu';
import { estimateTokens } from '../../../shared/token-estimate';
import { summaryOf } from '../../shared/history';
import { conversation } from '../conversations/conversation';
import { tasks } from '../tasks/running-tasks';
import type { Task } from '../tasks/task';
import { activeModel } from './model-choice';

/** What of the model's context the conversation's last task has filled. */
interface ContextUse {
  contextPct: number;
  contextUsed: number; // tokens
  contextWindow: number; // tokens
}

/** That the ring speaks of. */
let model = '';

/** `compact` and `showCosts` are what its menu offers. */
export function initContextRing(compact: () => void, showCosts: () => void): void {
  const ring = byId('agent-context-ring')!;
  // A function, not a list, so that `tasks.isRunning` is read when the rows are asked for and not
  // once at the start.
  const rows = (): MenuRow[] => [
    {
      label: '手动压缩对话',
      disabled: tasks.isRunning,
      title: tasks.isRunning ? 'Agent 执行中，完成后再压缩' : undefined,
      act: compact,
    },
    { label: '查看用量统计', act: showCosts },
  ];
  ring.addEventListener('click', () => showItemMenu(ring, rows, 'agent-context-ring-menu'));
  tasks.onEvent.add((event, task) => {
    const use = useOf(event);
    if (!use) return;
    // A task in the background keeps its own figures, too; just the focused one may change the
    // ring.
    report(task, use);
    if (task === tasks.focused) draw(use);
  });
  conversation.onOpen.add(resetContextRing);
  // These records are also saved for other reasons. Without the comparison each such save would
  // set the ring back to zero.
  const followModel = (): unknown => activeModel().model !== model && resetContextRing();
  for (const key of ['aiConfig', 'aiModelPresets', 'agentSessions'] as const) Store.on(key, followModel);
  resetContextRing();
}

function useOf(event: AgentProgressEvent): ContextUse | null {
  // Events with an `agentId` belong to subtasks, which fill a context of their own.
  if (event.agentId || (event.type !== 'token_usage' && event.type !== 'auto_compress')) return null;
  // Tested against undefined because 0 is a valid percentage.
  if (event.contextPct === undefined || (event.type === 'token_usage' && event.utility)) return null;
  const { contextPct, contextUsed = 0, contextWindow: size = 128_000 } = event;
  return { contextPct, contextUsed, contextWindow: size };
}

/** "/cost" and "/status" tell what the ring shows. */
function report(task: Task, use: ContextUse): void {
  // Replaces the three context fields and leaves the other usage as it is. A task without usage
  // gets none from here.
  if (task.usage) task.usage = { ...task.usage, ...use };
}

/** What the conversation comes to without a task. */
function show(use: ContextUse): void {
  const { latest } = tasks;
  if (latest?.facts.conversation === conversation.id) report(latest, use);
  draw(use);
}

function draw({ contextPct: pct, contextUsed: used, contextWindow: window }: ContextUse): void {
  // The text and the arc share this number: 42.6 becomes 43, and an estimate of 130 stops at 100.
  const shown = clamp(Math.round(pct), 0, 100);
  byId('agent-context-ring')!.title =
    `上下文占用 ${shown}%（约 ${used > 0 ? (used / 1000).toFixed(1) : '0'}K / ${Math.round(window / 1000)}K tokens）\n点击可手动压缩或查看统计`;
  document.getElementById('agent-context-ring-bar')!.style.strokeDasharray = `${shown} 100`;
  setText('agent-context-ring-pct', `${shown}%`);
}

/** Figures of one conversation mean nothing in another, or to another model. */
function resetContextRing(): void {
  // Set before `show`, which needs the window of the new model; `followModel` compares with it
  // afterwards.
  model = activeModel().model;
  show({ contextPct: 0, contextUsed: 0, contextWindow: contextWindow(model) });
}

/** After less of it goes to models, by the rule that the agent measures with. */
export function estimateContext(): void {
  const { summary, start } = summaryOf(conversation.entries);
  // Entries before `start` are left out here, and so are process entries and system messages; the
  // summary is counted in their place.
  const said = conversation.entries
    .slice(start)
    .flatMap((entry) => (entry.type === 'process' || entry.role === 'system' ? [] : entry));
  const contextUsed = estimateTokens([...summary, ...said]);
  const size = contextWindow(model);
  // 32,000 tokens in a window of 128,000 give 25. The result may exceed 100; `draw` limits it.
  show({ contextPct: Math.round((contextUsed / size) * 100), contextUsed, contextWindow: size });
}
