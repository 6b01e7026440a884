/*
 * Keeps the histories of the Agent sessions that were active last, and turns them into lines of
 * text on demand. `loadAgentTasks` has to finish first: `latestAgentTasks` is synchronous and sees
 * only what the last load left, at first nothing.
 */
import { recordsOf } from '../../../base/data/shared/objects';
import { Store } from '../../../shell/store/page/store';
import type { AgentHistoryEntry, AgentSessionRecord } from '../../../shell/store/shared/records';
import { agentTaskLines } from '../shared/agent-tasks';

const MAX_CONVERSATIONS = 3;

let conversations: AgentHistoryEntry[][] = [];

/** Reads what the Agent has done lately: its conversations aren't in the memory of the page. Never rejects. */
export async function loadAgentTasks(): Promise<void> {
  const latest = recordsOf<AgentSessionRecord>(Object.values(Store.load('agentSessions') ?? {}))
    .sort((a, b) => Date.parse(b.lastActiveAt) - Date.parse(a.lastActiveAt))
    .slice(0, MAX_CONVERSATIONS);
  // A history that fails to load counts as empty, so the others still arrive.
  const read = ({ id }: AgentSessionRecord) => Store.read(`agentChatHistory_${id}`).catch(() => null);
  conversations = (await Promise.all(latest.map(read))).map((entries) => entries ?? []);
}

export const latestAgentTasks = (): string => agentTaskLines(conversations, new Date());
