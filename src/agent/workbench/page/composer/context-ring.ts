import { clamp } from '../../../../base/data/shared/numbers';
import { byId, setText } from '../../../../base/dom/page/elements';
import { contextWindow } from '../../../../chat/models/shared/context-window';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { type MenuRow, showItemMenu } from '../../../../shell/ui/page/item-menu';
import { estimateTokens } from '../../../loop/shared/token-estimate';
import { conversation } from '../conversations/conversation';
import { tasks } from '../tasks/running-tasks';
import { activeModel } from './model-choice';

/** What of the model's context the conversation's last task has filled. */
interface ContextUse {
  pct: number;
  used: number; // tokens
  window: number; // tokens
}

/** `compact` and `showCosts` are what its menu offers. */
export function initContextRing(compact: () => void, showCosts: () => void): void {
  const ring = byId('agent-context-ring')!;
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
    const use = task === tasks.focused && useOf(event);
    if (use) draw(use);
  });
  conversation.onOpen.add(resetContextRing);
  resetContextRing();
}

function useOf(event: AgentProgressEvent): ContextUse | null {
  if (event.agentId || (event.type !== 'token_usage' && event.type !== 'auto_compress')) return null;
  if (event.contextPct === undefined || (event.type === 'token_usage' && event.utility)) return null;
  return { pct: event.contextPct, used: event.contextUsed ?? 0, window: event.contextWindow ?? 128_000 };
}

function draw({ pct, used, window }: ContextUse): void {
  const shown = clamp(Math.round(pct), 0, 100);
  byId('agent-context-ring')!.title =
    `上下文占用 ${shown}%（约 ${used > 0 ? (used / 1000).toFixed(1) : '0'}K / ${Math.round(window / 1000)}K tokens）\n点击可手动压缩或查看统计`;
  document.getElementById('agent-context-ring-bar')!.style.strokeDasharray = `${shown} 100`;
  setText('agent-context-ring-pct', `${shown}%`);
}

/** Figures of one conversation mean nothing in another, or to another model. */
function resetContextRing(): void {
  draw({ pct: 0, used: 0, window: contextWindow(activeModel().model) });
}

/** After its messages have become fewer, by the rule that the agent measures with. */
export function estimateContext(): void {
  const said = conversation.messages.filter(({ role }) => role !== 'system');
  const used = estimateTokens(said);
  const window = contextWindow(activeModel().model);
  draw({ pct: (used / window) * 100, used, window });
}
