import fc from 'fast-check';
import { expect } from 'vitest';
import type { JsonRecord } from '../../src/base/data/shared/objects';
import { type Edit, edited, elementsOf } from './edit';
import { Phone } from './phone';
import { Wishes } from './wishes';

/** Elements of the last one have no id until the desktop gives them one. */
const KEYS = ['tasks', 'budgets', 'moodRecords', 'mediaCollection'] as const;
type Key = (typeof KEYS)[number];
/** What a key holds: the versions of each name, of which there may be several where nothing else tells elements apart. */
type Slots = Map<string, number[]>;

/** The desktop's side of a history. */
export interface Desk {
  readonly port: number;
  start(): Promise<void>;
  beginPairing(): Promise<string>;
  read(key: string): Promise<unknown>;
  /** False when it was killed before the disk had it. */
  edit(edit: Edit): Promise<boolean>;
  /** Ends it and starts it again, with `between` while it doesn't run. */
  restart(between?: () => void): Promise<void>;
  damage(key: string): void;
  clear?(): void;
  drop?(key: string): void;
  /** Ends it at once, wherever it stands. */
  kill?(): void;
  remove(): Promise<void>;
}

const NAMES = ['2025-01', '2025-02', '2025-03'];
const DESK = 'desk';
/** Notes what a user wanted. */
type Note = () => void;

type Act =
  | 'put'
  | 'remove'
  | 'restore'
  | 'drop'
  | 'pull'
  | 'identify'
  | 'sync'
  | 'meanwhile'
  | 'cut'
  | 'overhear'
  | 'restart'
  | 'damage'
  | 'clear'
  | 'kill';
interface Step {
  /** 0: the desktop. */
  who: number;
  act: Act;
  key: Key;
  name: string;
  at: number;
}

export interface Histories {
  desk: () => Desk;
  phones: number;
  hashesBases?: boolean;
  acts: readonly Act[];
  /** How many histories, and how long they get. */
  runs: number;
  steps: number;
}

/** Random histories, at whose end all must hold the same and nothing may be lost. */
export async function playHistories({ desk, phones, hashesBases, acts, runs, steps }: Histories): Promise<void> {
  const always: Act[] = [
    'put',
    'put',
    'put',
    'remove',
    'remove',
    'restore',
    'restore',
    'identify',
    'sync',
    'sync',
    'pull',
    'meanwhile',
    'cut',
    'overhear',
  ];
  const history = (keys: readonly Key[], names: readonly string[]): fc.Arbitrary<Step[]> => {
    const [key, name] = [fc.constantFrom(...keys), fc.constantFrom(...names)];
    const step = fc.record({ who: fc.nat(2), act: fc.constantFrom(...always, ...acts), key, name, at: fc.nat(9) });
    return fc.array(step, { maxLength: steps, size: 'max' });
  };
  // Much that happens to one element alone, and something to all.
  const alone = KEYS.map((key) => history([key], NAMES.slice(0, 1)));
  const property = fc.asyncProperty(fc.oneof(history(KEYS, NAMES), ...alone), async (taken) => {
    const played = new History(desk(), phones, hashesBases);
    try {
      await played.play(taken);
      await played.check();
    } finally {
      await played.desk.remove();
    }
  });
  await fc.assert(property, { numRuns: Number(process.env.HISTORIES ?? runs), endOnFailure: false });
}

/** null: there is none. */
const versionOf = (element: unknown): number | null =>
  element == null ? null : Number((element as JsonRecord).text ?? element);

function slotsOf(key: Key, value: unknown): Slots {
  const slots: Slots = new Map();
  for (const [name, element] of elementsOf(key, value))
    slots.set(name, [...(slots.get(name) ?? []), versionOf(element)!].sort());
  return slots;
}

class History {
  private readonly phones: Phone[] = [];
  private readonly wishes = new Wishes();
  private version = 0;
  /** What was removed last, by key and name. */
  private readonly removed = new Map<string, unknown>();

  constructor(
    readonly desk: Desk,
    private readonly phoneCount: number,
    private readonly hashesBases = false,
  ) {}

  async play(steps: readonly Step[]): Promise<void> {
    await this.desk.start();
    for (let i = 0; i < this.phoneCount; i++) {
      const skew = i === 0 ? 100_000 : -100_000;
      const phone = new Phone(`phone${i}`, this.desk.port, () => Date.now() + skew);
      phone.hashesBases = this.hashesBases;
      phone.onPushed = (key) => this.wishes.tell(DESK, key, this.wishes.heardBy(phone.id, key));
      phone.onPulled = (key) => this.wishes.tell(phone.id, key, this.wishes.heardBy(DESK, key));
      await phone.pair(await this.desk.beginPairing());
      this.phones.push(phone);
    }
    for (const step of steps) await this.take(step);
    for (const phone of [...this.phones, ...this.phones, ...this.phones]) await phone.sync();
  }

  private async take({ who, act, key, name, at }: Step): Promise<void> {
    const phone = who === 0 ? undefined : this.phones[(who - 1) % this.phones.length]!;
    const syncing = phone ?? this.phones[0]!;
    if (act === 'put' || act === 'remove' || act === 'restore') (await this.edit(phone, act, key, name))();
    if (act === 'drop') await this.drop(key);
    if (act === 'identify') await this.identify(name);
    if (act === 'sync') await syncing.sync();
    if (act === 'pull' && this.mayPull(syncing, key)) await this.pull(syncing, key);
    // Somebody else has its token.
    if (act === 'overhear') await syncing.send('GET', `/key/${key}`);
    // Right before the phone pushes the key, or between that and its pull.
    if (act === 'meanwhile')
      await this.syncWith(syncing, at % 2, () => this.edit(undefined, 'put', key, name), `/key/${key}`);
    if (act === 'cut') await this.cutOff(syncing, at);
    if (act === 'restart') await this.restart();
    if (act === 'damage') await this.damage(key);
    if (act === 'clear') await this.clear();
    if (act === 'kill') await this.kill(phone, key, name, at);
  }

  /** The user removes all that the desktop has of a key. */
  private async drop(key: Key): Promise<void> {
    const known = this.wishes.heardBy(DESK, key);
    const elements = new Map(elementsOf(key, await this.desk.read(key).catch(() => null)));
    await this.desk.drop!(key);
    for (const [name, element] of elements) {
      this.removed.set(`${key} ${name}`, element);
      this.wishes.add(DESK, key, name, null, known);
    }
  }

  /**
   * What a phone merges as one value would lose its own changes. Where it doesn't know that its push has arrived, nobody
   * can tell a record that it has still from one that its user has put back.
   */
  private mayPull({ unsent, unanswered }: Phone, key: Key): boolean {
    return !unanswered.has(key) && (key === 'tasks' || !unsent.has(key));
  }

  private async pull(phone: Phone, key: Key): Promise<void> {
    // Until the phone has pushed it, a damaged value is no news.
    await phone.pull(key).catch((error) => expect(error.message).toBe('500 读取失败'));
  }

  private async restart(between = (): void => {}): Promise<void> {
    await this.desk.restart(between);
    for (const phone of this.phones) phone.port = this.desk.port;
  }

  /** While a phone syncs, something happens at its request number `at`, of those for `wanted` if it is given. */
  private async syncWith(phone: Phone, at: number, act: () => Promise<Note> | undefined, wanted?: string) {
    let count = 0;
    let acting: Promise<Note> | undefined;
    phone.cut = (path) => {
      if ((!wanted || path === wanted) && count++ === at) acting = act();
      return undefined;
    };
    try {
      await phone.sync();
    } finally {
      phone.cut = () => undefined;
      (await acting)?.();
    }
  }

  private async cutOff(phone: Phone, at: number): Promise<void> {
    let count = 0;
    phone.cut = () => (count++ < at >> 1 ? undefined : at % 2 ? 'answer' : 'request');
    await phone.sync().catch((error) => expect(error.message).toBe('cut'));
    phone.cut = () => undefined;
  }

  /** Kills the desktop while it merges what a phone sends, or while its own user changes something. */
  private async kill(phone: Phone | undefined, key: Key, name: string, at: number): Promise<void> {
    const killSoon = (): undefined => void setTimeout(() => this.desk.kill!(), Math.random() * 8);
    if (phone) await this.syncWith(phone, at, killSoon).catch(() => {});
    else {
      const editing = this.edit(undefined, 'put', key, name);
      killSoon();
      (await editing)();
    }
    await this.restart();
  }

  /** What only the damaged file held is lost. */
  private async damage(key: Key): Promise<void> {
    const ours = slotsOf(key, await this.desk.read(key));
    if (ours.size === 0) return;
    const theirs = slotsOf(key, this.phones[0]!.values.get(key)?.value);
    this.loseAtDesk(
      key,
      NAMES.filter((name) => String(ours.get(name)) !== String(theirs.get(name))),
    );
    await this.restart(() => this.desk.damage(key));
  }

  /** The user clears all data. Nothing comes back before a phone is paired anew. */
  private async clear(): Promise<void> {
    await this.desk.clear!();
    for (const phone of this.phones) await expect(phone.sync()).rejects.toThrow(/^4(01|29)/);
    for (const key of KEYS) {
      expect(await this.desk.read(key)).toBeNull();
      this.loseAtDesk(key, NAMES);
    }
    for (const phone of this.phones) await phone.pair(await this.desk.beginPairing());
  }

  private loseAtDesk(key: Key, names: readonly string[]): void {
    this.wishes.forget(DESK, key);
    for (const name of names) {
      const held = this.phones.map(
        ({ id, values }) => [id, slotsOf(key, values.get(key)?.value).get(name) ?? []] as [string, number[]],
      );
      this.wishes.startAnew(key, name, held);
    }
  }

  /** Gives what notes the user's wish, once it is certain who may have heard of it. */
  private async edit(
    phone: Phone | undefined,
    act: 'put' | 'remove' | 'restore',
    key: Key,
    name: string,
  ): Promise<Note> {
    const device = phone?.id ?? DESK;
    const known = this.wishes.heardBy(device, key);
    const value = phone ? phone.values.get(key)?.value : await this.desk.read(key).catch(() => null);
    const former = new Map(elementsOf(key, value)).get(name);
    const slot = `${key} ${name}`;
    const removed = this.removed.get(slot);
    if ((act === 'remove' && !former) || (act === 'restore' && (former || !removed))) return () => {};
    if (act === 'remove') this.removed.set(slot, former);
    const now = phone?.clock() ?? Date.now();
    const element = act === 'put' ? this.next(key, name, former ?? removed, now) : act === 'remove' ? null : removed;
    const edit = { key, name, element };
    if (phone) phone.edit(key, edited(value, edit));
    // Killed before it answers, the desktop may have either. Of a phone without a base nobody can tell what it removed,
    // nor what it replaced where nothing but their content names records: what the desktop has may stay.
    const isNameless = key === 'mediaCollection';
    const hasBase = phone?.hasBase(key) && !(isNameless && phone.unanswered.has(key));
    const isCertain = phone ? hasBase || (act !== 'remove' && !isNameless) : await this.desk.edit(edit);
    const before =
      phone && !isCertain ? new Map(elementsOf(key, await this.desk.read(key).catch(() => null))).get(name) : former;
    return () => {
      if (!isCertain) this.wishes.add(device, key, name, versionOf(before), new Set());
      this.wishes.add(device, key, name, versionOf(element), isCertain ? known : new Set());
    };
  }

  private async identify(name: string): Promise<void> {
    const value = await this.desk.read('mediaCollection').catch(() => null);
    const element = new Map(elementsOf('mediaCollection', value)).get(name) as JsonRecord | undefined;
    if (element && !element.id)
      await this.desk.edit({
        key: 'mediaCollection',
        name,
        element: { id: `id ${element.text}`, rating: 0, ...element },
      });
  }

  /** An element's next version. Its time never goes back. */
  private next(key: Key, name: string, former: unknown, now: number): unknown {
    const version = ++this.version;
    if (key === 'budgets') return version;
    if (key === 'mediaCollection') return { ...(former as JsonRecord), title: name, text: String(version) };
    if (key === 'moodRecords') return { date: name, mood: 'happy', text: String(version) };
    const updatedAt = Math.max(now, Number((former as JsonRecord | undefined)?.updatedAt ?? 0) + 1);
    return { id: name, text: String(version), completed: false, updatedAt };
  }

  async check(): Promise<void> {
    for (const key of KEYS) {
      const slots = slotsOf(key, await this.desk.read(key));
      const sorted = (all: Slots) => [...all].sort();
      for (const phone of this.phones)
        expect(sorted(slotsOf(key, phone.values.get(key)?.value))).toEqual(sorted(slots));
      for (const name of NAMES) {
        const wanted = this.wishes.versions(key, name);
        for (const version of slots.get(name) ?? [null]) expect(wanted, `${key} ${name}`).toContain(version);
      }
    }
  }
}
