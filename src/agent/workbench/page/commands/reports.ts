/*
 * Gathers the facts for "/cost" and "/status" from the conversation, the model, the settings and
 * the stored costs, and says the finished report in the conversation. Both take the figures of the
 * latest task from latestWork.
 */
import { contextWindow } from '../../../../chat/models/shared/context-window';
import { Store } from '../../../../shell/store/page/store';
import { agentSettings } from '../../../shared/agent-settings';
import { statusReport, type UsageFacts, usageReport } from '../../shared/reports';
import { activeModel } from '../composer/model-choice';
import { conversation } from '../conversations/conversation';
import { tasks } from '../tasks/running-tasks';
import { workspace } from '../workspace/workspace';

/** The task in focus, or the last one that was, as long as its work stands in this conversation. */
function latestWork(): Pick<UsageFacts, 'entries' | 'usage' | 'stats'> {
  const { entries } = conversation;
  const { latest } = tasks;
  // A task is recognised by its record's timestamp among the entries. Without this test, a task
  // from another conversation would lend its usage to this one.
  const isHere = entries.some(({ timestamp }) => timestamp === latest?.record.timestamp);
  // With no such task, `usage` and `stats` are left out, not set to zero.
  return isHere ? { entries, usage: latest!.usage, stats: latest!.stats } : { entries };
}

/** "/cost" */
export function showUsage(): void {
  const { model } = activeModel();
  const report = usageReport({
    ...latestWork(),
    model,
    window: contextWindow(model),
    maxTurns: agentSettings(Store.load('agentConfig')).maxTurns,
    agentCosts: Store.load('agentCostStats'),
    chatCosts: Store.load('chatCostStats'),
  });
  conversation.say('system', report);
}

/** "/status" */
export function showStatus(): void {
  const { model } = activeModel();
  conversation.say('system', statusReport({ ...latestWork(), model, workspace: workspace.path }));
}
