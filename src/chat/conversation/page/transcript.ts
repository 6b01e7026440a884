import { newId, randomText } from '../../../base/data/shared/ids';
import { type Changes, keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { ChatMessage } from '../../../shell/store/shared/records';
import { cardsWith, type NewCard, storedCards } from '../../actions/page/cards';

const MAX_HISTORY = 200;
const MAX_ARCHIVE = 2000;

/** The cached records themselves, oldest first. */
export function getChatHistory(): ChatMessage[] {
  return Store.load('aiChatHistory', []);
}

let isWriting = false;

function write(changes: Changes): Promise<boolean> {
  isWriting = true;
  const kept = keep(changes);
  isWriting = false;
  return kept;
}

/** Said here, and not on the disk: not yet, or refused. */
const unsaved = new Set<string>();

/** When something other than this page has changed the conversation: a phone, or a disk that takes no more. */
export function onChangeByOthers(listener: () => void): void {
  for (const key of ['aiChatHistory', 'aiChatHistoryArchive'] as const) Store.on(key, () => isWriting || listener());
}

export const getArchive = (): ChatMessage[] => Store.load('aiChatHistoryArchive', []);

/** Whether somebody has deleted a message that was stored once. */
export const isDeleted = (id: string): boolean => !unsaved.has(id) && !findMessage(id);

/** Messages beyond the newest 200 move to the archive: there first. */
function saveChatHistory(history: ChatMessage[], cards: Changes = {}): Promise<boolean> {
  const overflow = history.slice(0, -MAX_HISTORY);
  const aiChatHistory = history.slice(-MAX_HISTORY);
  if (overflow.length === 0) return write({ aiChatHistory, ...cards });
  const aiChatHistoryArchive = [...getArchive(), ...overflow].slice(-MAX_ARCHIVE);
  return write({ aiChatHistoryArchive, aiChatHistory, ...cards });
}

/** `card`: what a reply wants to write. Both are stored at once. */
export function storeMessage(fields: Pick<ChatMessage, 'role' | 'content' | 'sources'>, card?: NewCard): ChatMessage {
  const history = getChatHistory();
  const ts = Date.now();
  const id = newId(
    () => `msg_${ts}_${randomText(6)}`,
    (drawn) => history.some((message) => message.id === drawn),
  );
  const message: ChatMessage = { id, ...fields, ts };
  unsaved.add(id);
  void saveChatHistory([...history, message], card && { chatCards: cardsWith(id, card) }).then(
    (isKept) => isKept && unsaved.delete(id),
  );
  return message;
}

export function addMessage(role: ChatMessage['role'], content: string): ChatMessage {
  return storeMessage({ role, content });
}

export function updateMessage(id: string, change: Partial<ChatMessage>, card?: NewCard): void {
  const changed = (message: ChatMessage): ChatMessage => ({ ...message, ...change });
  void saveChatHistory(
    getChatHistory().map((message) => (message.id === id ? changed(message) : message)),
    card && { chatCards: cardsWith(id, card) },
  );
}

/** Also one that has moved to the archive since it was drawn. */
export function findMessage(id: string): ChatMessage | undefined {
  return [...getChatHistory(), ...getArchive()].find((message) => message.id === id);
}

export function removeMessages(ids: ReadonlySet<string>): void {
  const others = (messages: ChatMessage[]): ChatMessage[] => messages.filter(({ id }) => !ids.has(id));
  void saveChatHistory(others(getChatHistory()));
  const archive = getArchive();
  if (others(archive).length < archive.length) void write({ aiChatHistoryArchive: others(archive) });
  dropLostCards();
}

/** Puts a message that is removed afterwards back where it stands now, with its card. The page hears of it like of any other. */
export function wayBackOf(id: string): () => void {
  const isRecent = getChatHistory().some((message) => message.id === id);
  const list = isRecent ? getChatHistory() : getArchive();
  const place = list.findIndex((message) => message.id === id);
  const taken = list.slice(place, place + 1);
  const cards = storedCards().filter((card) => card.id === id);
  return () => {
    const chatCards = [...storedCards(), ...cards];
    if (isRecent) void keep({ chatCards, aiChatHistory: getChatHistory().toSpliced(place, 0, ...taken) });
    else void keep({ chatCards, aiChatHistoryArchive: getArchive().toSpliced(place, 0, ...taken) });
  };
}

/** A card goes with its message, also when that was deleted on the phone or has left the archive. */
export function dropLostCards(): void {
  const cards = storedCards();
  const ids = new Set([...getChatHistory(), ...getArchive()].map(({ id }) => id));
  const left = cards.filter(({ id }) => ids.has(id));
  if (left.length < cards.length) void write({ chatCards: left });
}

/** Messages of earlier versions may have none. */
export function giveMissingIds(): void {
  const history = getChatHistory();
  if (history.every(({ id }) => id)) return;
  void saveChatHistory(
    history.map((message) => (message.id ? message : { ...message, id: `msg_${message.ts}_${randomText(4)}` })),
  );
}

/** The archive, too. */
export function emptyTranscript(): void {
  void write({ aiChatHistoryArchive: [], aiChatHistory: [], chatCards: [] });
}
