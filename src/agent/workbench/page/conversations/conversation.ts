import { Listeners } from '../../../../base/data/shared/listeners';
import { Store } from '../../../../shell/store/page/store';
import type {
  AgentHistoryEntry,
  AgentHistoryMessage,
  SentPictures,
  SessionId,
} from '../../../../shell/store/shared/records';

const MAX_ENTRIES = 300;
/** Messages whose pictures are kept, and how much all of them may take. */
const MAX_WITH_PICTURES = 8;
const MAX_PICTURES = 12_000_000; // characters

/** What other versions have stored besides is carried along. */
const isMessage = (entry: AgentHistoryEntry): entry is AgentHistoryMessage => (entry.type ?? 'message') === 'message';

/** An entry that lacks what all readers rely on says nothing, to nobody. */
function readable(entry: AgentHistoryEntry): AgentHistoryEntry {
  if (entry.type === 'process') return entry.steps ? entry : { ...entry, prompt: '', messageId: '', steps: [] };
  return entry.role && typeof entry.content === 'string' ? entry : { ...entry, role: 'system', content: '' };
}

const lengthOf = (sent: readonly SentPictures[]): number =>
  sent.flatMap(({ pictures }) => pictures).reduce((sum, { dataUrl }) => sum + dataUrl.length, 0);

/** The conversation on the page: its messages, and the record of each task's work. */
class Conversation {
  /** A message has come to its end. Pasted pictures are shown, never stored. */
  readonly onMessage = new Listeners<[message: AgentHistoryMessage, pictures: readonly string[]]>();
  /** Another conversation, or other contents: all of it is to be drawn anew. */
  readonly onOpen = new Listeners<[]>();
  private shown: SessionId = 'default';
  private list: readonly AgentHistoryEntry[] = [];
  private sent: readonly SentPictures[] = [];
  /** What was asked for last: the last click counts, not the last answer. */
  private asked: { id: SessionId } = { id: 'default' };
  /** Settles once the conversation asked for last is there, or can't be read. */
  opened: Promise<unknown> = Promise.resolve();

  /** "default": none yet. */
  get id(): SessionId {
    return this.shown;
  }

  /** Where the user is, or is going while that one is still being read. */
  get wanted(): SessionId {
    return this.asked.id;
  }

  get entries(): readonly AgentHistoryEntry[] {
    return this.list;
  }

  /** Stores other contents; what is on the page stays. What the disk doesn't take goes there with the next ones. */
  set entries(entries: readonly AgentHistoryEntry[]) {
    if (entries !== this.list) void this.save(entries);
  }

  /** The same for what only counts once it is stored. false: the disk didn't take it, and the old contents are back. */
  async keep(entries: readonly AgentHistoryEntry[]): Promise<boolean> {
    const before = this.list;
    const saved = this.save(entries);
    const { list } = this;
    if (await saved) return true;
    if (this.list === list) this.list = before;
    return false;
  }

  private save(entries: readonly AgentHistoryEntry[]): ReturnType<typeof Store.save> {
    this.list = entries.slice(-MAX_ENTRIES);
    return Store.save(`agentChatHistory_${this.shown}`, this.list);
  }

  get messages(): readonly AgentHistoryMessage[] {
    return this.list.filter(isMessage);
  }

  /** Those of a message; none where they are too long ago. */
  picturesOf(timestamp: number): SentPictures['pictures'] {
    return this.sent.find((sent) => sent.timestamp === timestamp)?.pictures ?? [];
  }

  /** They belong to what is said later, too, and outlast a restart. */
  keepPictures(timestamp: number, pictures: SentPictures['pictures']): void {
    if (pictures.length === 0) return;
    const sent = [...this.sent, { timestamp, pictures }].slice(-MAX_WITH_PICTURES);
    while (sent.length > 1 && lengthOf(sent) > MAX_PICTURES) sent.shift();
    this.sent = sent;
    void Store.save(`agentPictures_${this.shown}`, sent);
  }

  /** For the next entry: each has its own, by which it is found. */
  nextTimestamp(): number {
    return Math.max(Date.now(), ...this.list.slice(-10).map(({ timestamp }) => timestamp + 1));
  }

  say(
    role: AgentHistoryMessage['role'],
    content: string,
    { pictures = [], ...more }: Pick<AgentHistoryMessage, 'meta' | 'displayContent'> & { pictures?: string[] } = {},
  ): AgentHistoryMessage {
    const message: AgentHistoryMessage = { type: 'message', role, content, timestamp: this.nextTimestamp(), ...more };
    this.entries = [...this.list, message];
    this.onMessage.emit(message, pictures);
    return message;
  }

  /** Once its history is read. false: another one was asked for meanwhile. Rejects when it can't be read; the old one stays. */
  open(id: SessionId): Promise<boolean> {
    const opening = this.read(id);
    this.opened = opening.catch(() => false);
    return opening;
  }

  private async read(id: SessionId): Promise<boolean> {
    const asked = { id };
    this.asked = asked;
    const [stored, sent] = await Promise.all([
      Store.read(`agentChatHistory_${id}`),
      Store.read(`agentPictures_${id}`).catch(() => null),
    ]).catch((error) => {
      if (asked === this.asked) this.asked = { id: this.shown };
      throw error;
    });
    if (asked !== this.asked) return false;
    this.shown = id;
    this.list = (stored ?? []).map(readable);
    this.sent = sent ?? [];
    if (id !== 'default') void Store.save('agentCurrentSession', id);
    this.onOpen.emit();
    return true;
  }
}

export const conversation = new Conversation();
