import { KeyedQueue } from '../../../base/data/shared/keyed-queue';
import { bridge } from '../../../shell/bridge/page/bridge';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { CronRun } from '../../../shell/store/shared/records';
import { autoArchived, shouldAutoArchive } from '../../shared/session-age';
import { conversationOfRun, type RunConversation } from '../shared/run-conversation';

const queue = new KeyedQueue();

/** Each run of an agent job becomes a conversation: at once, or with the next start when nobody was there to hear. */
export async function followAgentJobs(): Promise<void> {
  bridge?.ipc.on('cron-agent-session', ({ runId, output, ...run }) => {
    if (runId) void addConversations([{ ...run, id: runId, executor: 'agent_run', result: '', detail: output }]);
  });
  const runs = await keptRuns();
  if (runs) await addConversations(runs, runs);
}

/** With what older records don't say themselves; null when they can't be had now. */
async function keptRuns(): Promise<CronRun[] | null> {
  const [runs, jobs] = await Promise.all([bridge?.ipc.invoke('cron-runs'), bridge?.ipc.invoke('cron-list')]);
  if (!runs?.success) return null;
  const executors = new Map(jobs?.success ? jobs.jobs.map(({ id, executor }) => [id, executor]) : []);
  return runs.runs.map((run) => ({ ...run, executor: run.executor ?? executors.get(run.jobId) }));
}

/** One that the user has deleted doesn't come back: runs that became one are remembered as long as they are `kept`. */
const addConversations = (runs: readonly CronRun[], kept?: readonly CronRun[]): Promise<void> =>
  queue.run('runs', async () => {
    const known = new Set(Store.load('cronSessionRuns', []));
    const added: RunConversation[] = [];
    for (const run of runs) {
      const conversation = known.has(run.id) ? null : conversationOfRun(run);
      if (!conversation) continue;
      const { session, history } = conversation;
      const isThere = session.id in Store.load('agentSessions', {});
      if (!isThere && !(await Store.save(`agentChatHistory_${session.id}`, history))) continue;
      known.add(run.id);
      if (!isThere) added.push(conversation);
    }
    const cronSessionRuns = [...known].filter((id) => !kept || kept.some((run) => run.id === id));
    const now = new Date();
    const sessions = added.map(({ session }) => [
      session.id,
      shouldAutoArchive(session, now) ? autoArchived(session, now) : session,
    ]);
    if (added.length > 0)
      await keep({
        agentSessions: { ...Store.load('agentSessions'), ...Object.fromEntries(sessions) },
        cronSessionRuns,
      });
    else if (cronSessionRuns.length !== Store.load('cronSessionRuns', []).length) await keep({ cronSessionRuns });
  });
