import { msId } from '../../../../base/data/shared/ids';
import { cutText } from '../../../../base/data/shared/text';
import { Store } from '../../../../shell/store/page/store';
import type { AgentSessionRecord, SessionId } from '../../../../shell/store/shared/records';

const NAME_LENGTH = 20;

/** By id. "default" has none. */
export const getSessions = (): Readonly<Record<SessionId, AgentSessionRecord>> => Store.load('agentSessions', {});

export function changeSession(id: SessionId, change: Partial<AgentSessionRecord>): void {
  const sessions = getSessions();
  const session = sessions[id];
  if (session) void Store.save('agentSessions', { ...sessions, [id]: { ...session, ...change } });
}

/** The records of conversations that aren't archived, the one used last first. */
export function listSessions(): AgentSessionRecord[] {
  const active = Object.values(getSessions()).filter(({ archived }) => !archived);
  return active.sort((a, b) => Date.parse(b.lastActiveAt) - Date.parse(a.lastActiveAt));
}

/** A new record; the conversation that is open stays. */
export function createSession(name?: string): SessionId {
  const sessions = getSessions();
  const now = new Date();
  const id = msId('session_', now.getTime(), (taken) => taken in sessions);
  const record: AgentSessionRecord = {
    id,
    name: cutText(name || `会话 ${Object.keys(sessions).length + 1}`, NAME_LENGTH),
    createdAt: now.toISOString(),
    lastActiveAt: now.toISOString(),
    messageCount: 0,
    permissions: { write: false, exec: false },
  };
  void Store.save('agentSessions', { ...sessions, [id]: record });
  return id;
}
