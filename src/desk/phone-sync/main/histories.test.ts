import fc from 'fast-check';
import { expect, test } from 'vitest';
import { Desktop } from '../../../../e2e/devices/desktop';
import type { Phone } from '../../../../e2e/devices/phone';
import type { JsonRecord } from '../../../base/data/shared/objects';
import type { StoreKey } from '../../../shell/store/shared/keys';

const KEYS = ['tasks', 'budgets', 'moodRecords'] as const;
type Key = (typeof KEYS)[number];
/** What a key holds, as versions by name. */
type Slots = Map<string, number>;

function read(key: Key, value: unknown): Slots {
  if (key === 'budgets') return new Map(Object.entries((value ?? {}) as Record<string, number>));
  const name = key === 'tasks' ? 'id' : 'date';
  return new Map(((value ?? []) as JsonRecord[]).map((record) => [String(record[name]), Number(record.text)]));
}

/** The value with one slot changed; `version` null: removed. A record's time never goes back. */
function change(key: Key, value: unknown, name: string, version: number | null, now: number): unknown {
  if (key === 'budgets') {
    const { [name]: _, ...others } = (value ?? {}) as JsonRecord;
    return version === null ? others : { ...others, [name]: version };
  }
  const field = key === 'tasks' ? 'id' : 'date';
  const list = (value ?? []) as JsonRecord[];
  const former = list.find((record) => record[field] === name);
  const others = list.filter((record) => record !== former);
  if (version === null) return others;
  const updatedAt = Math.max(now, Number(former?.updatedAt ?? 0) + 1);
  return [...others, { [field]: name, text: String(version), mood: 'happy', ...(key === 'tasks' && { updatedAt }) }];
}

const step = fc.record({
  who: fc.nat(2),
  act: fc.constantFrom('put', 'put', 'put', 'remove', 'sync', 'sync', 'cut', 'restart', 'damage'),
  key: fc.constantFrom(...KEYS),
  name: fc.constantFrom('2025-01', '2025-02', '2025-03'),
  at: fc.nat(9),
});
type Step = typeof step extends fc.Arbitrary<infer T> ? T : never;

class History {
  readonly desktop = new Desktop();
  readonly phones: Phone[] = [];
  private version = 0;
  /** Versions that somebody has changed further. */
  private readonly outdated = new Set<number>();
  private readonly made = new Set<string>();
  /** What was removed somewhere, or stood only in a damaged file. */
  private readonly excused = new Set<string>();

  constructor(private readonly phoneCount: number) {}

  async play(steps: readonly Step[]): Promise<void> {
    await this.desktop.start();
    for (let i = 0; i < this.phoneCount; i++) {
      const skew = i === 0 ? 100_000 : -100_000;
      this.phones.push(await this.desktop.paired(`phone${i}`, () => Date.now() + skew));
    }
    for (const entry of steps) await this.take(entry);
    for (const phone of [...this.phones, ...this.phones, ...this.phones]) {
      phone.cut = () => undefined;
      await phone.sync();
    }
  }

  private async take({ who, act, key, name, at }: Step): Promise<void> {
    const phone = who === 0 ? undefined : this.phones[(who - 1) % this.phones.length]!;
    if (act === 'put' || act === 'remove') this.edit(phone, key, name, act === 'remove');
    if (act === 'sync') await (phone ?? this.phones[0]!).sync();
    if (act === 'cut') await this.cutOff(phone ?? this.phones[0]!, at);
    if (act === 'restart') await this.restart(() => {});
    if (act === 'damage' && this.phoneCount === 1) await this.restart(() => this.damage(key));
  }

  private async restart(between: () => void): Promise<void> {
    await this.desktop.restart(between);
    for (const phone of this.phones) phone.port = this.desktop.port;
  }

  private async cutOff(phone: Phone, at: number): Promise<void> {
    let count = 0;
    phone.cut = () => (count++ < at >> 1 ? undefined : at % 2 ? 'answer' : 'request');
    await phone.sync().catch((error) => expect(error.message).toBe('cut'));
    phone.cut = () => undefined;
  }

  private damage(key: Key): void {
    const ours = read(key, this.desktop.store.readWhole(key));
    if (ours.size === 0) return;
    const theirs = read(key, this.phones[0]!.values.get(key)?.value);
    for (const name of [...ours.keys(), ...theirs.keys()])
      if (ours.get(name) !== theirs.get(name)) this.excused.add(`${key} ${name}`);
    this.desktop.damage(key);
  }

  private edit(phone: Phone | undefined, key: Key, name: string, removes: boolean): void {
    const value = phone ? phone.values.get(key)?.value : this.desktop.store.readWhole(key);
    const former = read(key, value).get(name);
    if (removes && former === undefined) return;
    if (removes) this.excused.add(`${key} ${name}`);
    else this.made.add(`${key} ${name}`);
    if (former !== undefined) this.outdated.add(former);
    const next = change(key, value, name, removes ? null : ++this.version, phone?.clock() ?? Date.now());
    if (phone) phone.edit(key, next);
    else this.desktop.store.write(key as StoreKey, next as never);
  }

  check(): void {
    for (const key of KEYS) {
      const slots = read(key, this.desktop.store.readWhole(key));
      const sorted = (all: Slots) => [...all].sort();
      for (const phone of this.phones) expect(sorted(read(key, phone.values.get(key)?.value))).toEqual(sorted(slots));
      for (const name of this.made) {
        if (!name.startsWith(key) || this.excused.has(name)) continue;
        const version = slots.get(name.slice(key.length + 1));
        expect(version, `${name} is missing`).toBeDefined();
        expect(this.outdated.has(version!), `${name} gave way to an older one`).toBe(false);
      }
    }
  }
}

test.each([
  ['one phone, with damaged files', 1],
  ['two phones', 2],
])(
  'whatever happens, in the end all hold the same and nothing is lost: %s',
  async (_, phoneCount) => {
    const property = fc.asyncProperty(fc.array(step, { maxLength: 25 }), async (steps) => {
      const history = new History(phoneCount);
      try {
        await history.play(steps);
        history.check();
      } finally {
        await history.desktop.remove();
      }
    });
    await fc.assert(property, { numRuns: Number(process.env.HISTORIES ?? 60), endOnFailure: false });
  },
  120_000,
);
