import { cutText } from '../../../base/data/shared/text';
import type { AgentHistoryMessage, AgentSessionRecord, CronRun } from '../../../shell/store/shared/records';

const NAME_LENGTH = 17; // characters behind the clock

export interface RunConversation {
  session: AgentSessionRecord;
  history: AgentHistoryMessage[];
}

export const conversationIdOf = (runId: string): string => `session_cron_${runId}`;

/** Of the key that holds such a conversation; null for any other. */
export const runOfHistory = (key: string): string | null =>
  /^agentChatHistory_session_cron_(.+)$/.exec(key)?.[1] ?? null;

/** An agent job's run as a conversation of its own; null for one that has nothing to say, or came to no end. The same run gives the same. */
export function conversationOfRun(run: CronRun): RunConversation | null {
  const { id, jobId, jobName, executor, prompt, workspace, status, startedAt, finishedAt } = run;
  const output = run.detail ?? run.result ?? '';
  if (executor !== 'agent_run' || (status !== 'success' && status !== 'failed') || !id || !output.trim()) return null;
  const failure = status === 'success' ? '' : '⚠ 本次任务执行失败，以下是失败信息：\n';
  const end = finishedAt || startedAt;
  return {
    session: {
      id: conversationIdOf(id),
      name: `⏰ ${cutText(jobName || '定时任务', NAME_LENGTH)}`,
      createdAt: new Date(startedAt).toISOString(),
      lastActiveAt: new Date(end).toISOString(),
      messageCount: 2,
      permissions: { write: false, exec: false },
      source: 'cron',
      cronJobId: jobId ?? null,
      cronRunId: id,
      cronStatus: status,
    },
    history: [
      {
        type: 'message',
        role: 'user',
        timestamp: startedAt,
        content: `【定时任务】${jobName ?? ''}\n${prompt || '（任务提示词未记录）'}`,
      },
      // Timestamps name the messages of a conversation.
      {
        type: 'message',
        role: 'assistant',
        content: failure + output,
        meta: { workspace },
        timestamp: Math.max(end, startedAt + 1),
      },
    ],
  };
}
