import fc from 'fast-check';
import { expect } from 'vitest';
import type { JsonRecord } from '../../src/base/data/shared/objects';
import { type Edit, edited, elementsOf } from './edit';
import { Phone } from './phone';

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
  /** Ends it at once, wherever it stands. */
  kill?(): void;
  remove(): Promise<void>;
}

type Act = 'put' | 'remove' | 'identify' | 'sync' | 'meanwhile' | 'cut' | 'overhear' | 'restart' | 'damage' | 'kill';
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
  const always = ['put', 'put', 'put', 'remove', 'identify', 'sync', 'sync', 'meanwhile', 'cut', 'overhear'] as const;
  const step: fc.Arbitrary<Step> = fc.record({
    who: fc.nat(2),
    act: fc.constantFrom<Act[]>(...always, ...acts),
    key: fc.constantFrom(...KEYS),
    name: fc.constantFrom('2025-01', '2025-02', '2025-03'),
    at: fc.nat(9),
  });
  const property = fc.asyncProperty(fc.array(step, { maxLength: steps }), async (taken) => {
    const history = new History(desk(), phones, hashesBases);
    try {
      await history.play(taken);
      await history.check();
    } finally {
      await history.desk.remove();
    }
  });
  await fc.assert(property, { numRuns: Number(process.env.HISTORIES ?? runs), endOnFailure: false });
}

function slotsOf(key: Key, value: unknown): Slots {
  const slots: Slots = new Map();
  for (const [name, element] of elementsOf(key, value))
    slots.set(name, [...(slots.get(name) ?? []), Number((element as JsonRecord)?.text ?? element)].sort());
  return slots;
}

class History {
  private readonly phones: Phone[] = [];
  private version = 0;
  /** Versions that somebody has changed further. */
  private readonly outdated = new Set<number>();
  private readonly made = new Set<string>();
  /** What was removed somewhere, or stood only in a damaged file. */
  private readonly excused = new Set<string>();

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
      await phone.pair(await this.desk.beginPairing());
      this.phones.push(phone);
    }
    for (const step of steps) await this.take(step);
    for (const phone of [...this.phones, ...this.phones, ...this.phones]) await phone.sync();
  }

  private async take({ who, act, key, name, at }: Step): Promise<void> {
    const phone = who === 0 ? undefined : this.phones[(who - 1) % this.phones.length]!;
    const syncing = phone ?? this.phones[0]!;
    if (act === 'put' || act === 'remove') await this.edit(phone, key, name, act === 'remove');
    if (act === 'identify') await this.identify(name);
    if (act === 'sync') await syncing.sync();
    // Somebody else has its token.
    if (act === 'overhear') await syncing.send('GET', `/key/${key}`);
    // Right before the phone pushes the key, or between that and its pull.
    if (act === 'meanwhile')
      await this.syncWith(syncing, at % 2, () => this.edit(undefined, key, name, false), `/key/${key}`);
    if (act === 'cut') await this.cutOff(syncing, at);
    if (act === 'restart') await this.restart();
    if (act === 'damage') await this.damage(key);
    if (act === 'kill') await this.kill(phone, key, name, at);
  }

  private async restart(between = (): void => {}): Promise<void> {
    await this.desk.restart(between);
    for (const phone of this.phones) phone.port = this.desk.port;
  }

  /** While a phone syncs, something happens at its request number `at`, of those for `wanted` if it is given. */
  private async syncWith(phone: Phone, at: number, act: () => unknown, wanted?: string): Promise<void> {
    let count = 0;
    let acting: unknown;
    phone.cut = (path) => {
      if ((!wanted || path === wanted) && count++ === at) acting = act();
      return undefined;
    };
    try {
      await phone.sync();
    } finally {
      phone.cut = () => undefined;
      await acting;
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
    const killSoon = (): unknown => setTimeout(() => this.desk.kill!(), Math.random() * 8);
    if (phone) await this.syncWith(phone, at, killSoon).catch(() => {});
    else {
      const editing = this.edit(undefined, key, name, false);
      killSoon();
      await editing;
    }
    await this.restart();
  }

  private async damage(key: Key): Promise<void> {
    const ours = slotsOf(key, await this.desk.read(key));
    if (ours.size === 0) return;
    const theirs = slotsOf(key, this.phones[0]!.values.get(key)?.value);
    for (const name of [...ours.keys(), ...theirs.keys()])
      if (String(ours.get(name)) !== String(theirs.get(name))) this.excused.add(`${key} ${name}`);
    await this.restart(() => this.desk.damage(key));
  }

  private async edit(phone: Phone | undefined, key: Key, name: string, removes: boolean): Promise<void> {
    const value = phone ? phone.values.get(key)?.value : await this.desk.read(key).catch(() => null);
    const former = new Map(elementsOf(key, value)).get(name);
    if (removes && former === undefined) return;
    const slot = `${key} ${name}`;
    if (removes) this.excused.add(slot);
    const now = phone?.clock() ?? Date.now();
    const edit = { key, name, element: removes ? null : this.next(key, name, former, now) };
    if (phone) phone.edit(key, edited(value, edit));
    else if (!(await this.desk.edit(edit))) return;
    if (!removes) this.made.add(slot);
    for (const version of slotsOf(key, value).get(name) ?? []) this.outdated.add(version);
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
      for (const name of this.made) {
        if (!name.startsWith(key) || this.excused.has(name)) continue;
        const versions = slots.get(name.slice(key.length + 1));
        expect(versions, `${name} is missing`).toBeDefined();
        expect(
          versions!.every((version) => this.outdated.has(version)),
          `${name} gave way to an older one`,
        ).toBe(false);
      }
    }
  }
}
