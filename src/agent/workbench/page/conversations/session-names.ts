import { cutText } from '../../../../base/data/shared/text';
import { Store } from '../../../../shell/store/page/store';
import type { AgentHistoryEntry, AgentSessionRecord } from '../../../../shell/store/shared/records';
import { conversation } from './conversation';
import { changeSession, getSessions, listSessions } from './sessions';

const LENGTH = 18;

/** Names that were only counted tell nothing: conversations of earlier versions have them. */
const isUnnamed = ({ name, isNamed }: AgentSessionRecord): boolean => !(isNamed ?? !/^会话 \d+$/.test(name));

/** The first words that the user has said there; "" for none. */
function firstWords(entries: readonly AgentHistoryEntry[]): string {
  const asked = entries.find((entry) => entry.type !== 'process' && entry.role === 'user');
  if (!asked || asked.type === 'process') return '';
  const lines = (asked.displayContent ?? asked.content).split('\n').map((line) => line.trim());
  // Quotes stand in front.
  const line = lines.find((text) => text && !text.startsWith('>')) ?? '';
  return cutText(line, LENGTH, '…');
}

/** As long as the user has given no name, a conversation goes by what was asked first. */
export function nameByFirstWords(): void {
  conversation.onMessage.add(({ role }) => {
    const session = getSessions()[conversation.id];
    if (role === 'user' && session && isUnnamed(session)) name(session, conversation.entries);
  });
  void nameOlder();
}

function name(session: AgentSessionRecord, entries: readonly AgentHistoryEntry[]): void {
  const words = firstWords(entries);
  if (words && words !== session.name) void changeSession(session.id, { name: words, isNamed: false });
}

async function nameOlder(): Promise<void> {
  for (const session of listSessions()) {
    if (session.isNamed !== undefined || !isUnnamed(session)) continue;
    name(session, (await Store.read(`agentChatHistory_${session.id}`).catch(() => null)) ?? []);
  }
}
