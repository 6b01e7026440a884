import { ownValue } from '../../../base/data/shared/objects';
import { apply, type Change, compare } from '../shared/changes';
import { isForStart, keyInfo, LATE_KEYS, partsOfKey } from '../shared/keys';
import type { LoadedData, NumberedValue, PageSave, StoreUpdate, UpdateStep } from '../shared/updates';

/** What a save made of a value. */
interface Made {
  before: unknown;
  after: unknown;
  /** undefined: another save has joined since, and it is to be found out anew. null: none in the end. */
  change: Change | null | undefined;
  /** Whatever was there before, it is all replaced. */
  isWhole: boolean;
}

/** A save on its way to the disk. */
interface Message {
  save: number;
  values: Map<Value, Made>;
  /** Later saves of the same key still become part of it. */
  isOpen: boolean;
  /** An earlier save of one of its keys has failed, and so will this one. */
  isDoomed: boolean;
  answer: Promise<void>;
}

interface Heard {
  number: number;
  steps: UpdateStep[];
}

/** One key's value as this page knows it. */
class Value {
  /** The main process's value after the update `upTo`; undefined: none. */
  base: unknown;
  upTo = 0;
  /** Saves that the base doesn't contain yet, oldest first. */
  underWay: Message[] = [];
  /** The base with these on top: what features see. */
  shown: unknown;
  /** What has been heard while the base itself is on its way. */
  heard: Heard[] | null = null;
  look: Promise<void> | null = null;
  isKnown = false;
  knownFailure = 0;
  readonly parts;

  constructor(readonly key: string) {
    this.parts = partsOfKey(key);
    if (keyInfo(key).late) this.base = this.shown = [];
  }
}

/** How a page reaches the main process's store. */
export interface StoreLine {
  send(save: PageSave): Promise<unknown>;
  read(key: string): Promise<Pick<NumberedValue, 'number' | 'value'>>;
}

/**
 * The data as this page knows them. Its own saves show at once and stay on top of what the main process tells,
 * until that contains them. Since both sides make the same changes in the same order, they end with the same value.
 */
export class PageValues {
  private readonly values = new Map<string, Value>();
  private lastSave = 0;
  /** What is heard while the data of the start are on their way. */
  private early: StoreUpdate[] | null = null;
  /** The update that the data of the start contain last; null in a page that has none. */
  private startNumber: number | null = null;

  constructor(
    private readonly page: string,
    private readonly line: StoreLine,
    /** Hears of each value that differs from what it was; undefined: it is gone. */
    private readonly onChange: (key: string, value: unknown) => void,
  ) {}

  load(key: string): unknown {
    return this.values.get(key)?.shown;
  }

  expectData(): void {
    this.early ??= [];
  }

  /** Takes over the data of the start, and asks for the rest. */
  fill({ data, number }: LoadedData): void {
    for (const key of Object.keys(data)) this.valueOf(key);
    for (const value of this.values.values()) {
      if (!isForStart(value.key)) continue;
      this.rebase(value, ownValue(data, value.key), number);
      this.refresh(value);
    }
    this.startNumber = number;
    const early = this.early ?? [];
    this.early = null;
    for (const update of early) this.hear(update);
    for (const key of LATE_KEYS)
      this.lookAt(this.valueOf(key)).catch((error) => console.warn('[Store] 稍后加载失败:', key, error));
  }

  /** Settles once the values are on the disk, all of them; rejects when none is. */
  save(contents: Readonly<Record<string, unknown>>): Promise<void> {
    const made = new Map<Value, Made>();
    const known = Object.entries(contents).map(([key, content]) => {
      const value = this.valueOf(key);
      // A value that this page has never read may be there, and is replaced.
      const isWhole = !value.isKnown && value.shown === undefined;
      const { value: after, change } = compare(value.shown, content, isWhole ? undefined : value.parts);
      if (change && after === undefined) throw new TypeError('该数据无法保存为 JSON');
      if (change) made.set(value, { before: value.shown, after, change, isWhole });
      return value;
    });
    if (made.size === 0) return Promise.all(known.map(({ underWay }) => underWay.at(-1)?.answer)).then(() => {});
    for (const [value, { after }] of made) value.shown = after;
    const message = this.joined(made) ?? this.post(made, true);
    for (const [{ key }, { after }] of made) this.onChange(key, after);
    return message.answer;
  }

  /** Removes a key with all that its file holds. Nobody is told. */
  remove(key: string): Promise<void> {
    const value = this.valueOf(key);
    const made: Made = { before: value.shown, after: undefined, change: { gone: true }, isWhole: true };
    value.shown = undefined;
    for (const message of value.underWay) message.isOpen = false;
    return this.post(new Map([[value, made]]), false).answer;
  }

  /** A value that this page has not got at its start. From then on `load` knows it, too. */
  async read(key: string): Promise<unknown> {
    const value = this.valueOf(key);
    if (!value.isKnown) await this.lookAt(value);
    return value.shown;
  }

  /** Follows what has reached the disk. */
  hear(update: StoreUpdate): void {
    if (this.early) {
      this.early.push(update);
      return;
    }
    const { number, values } = update;
    const followed = values.flatMap(({ key, steps }) => {
      const value = this.valueOf(key);
      // Of what this page has never read it needs to know nothing.
      if (!value.isKnown && !value.heard) return [];
      this.follow(value, { number, steps });
      return [value];
    });
    this.show(followed);
  }

  private valueOf(key: string): Value {
    const known = this.values.get(key);
    if (known) return known;
    const value = new Value(key);
    value.upTo = this.startNumber ?? 0;
    value.isKnown = this.startNumber !== null && isForStart(key);
    this.values.set(key, value);
    return value;
  }

  /** Several saves of one key within one event leave as one message, which tells the difference that they make together. */
  private joined(made: ReadonlyMap<Value, Made>): Message | undefined {
    const [[value, { after }]] = [...made] as [[Value, Made]];
    const last = value.underWay.at(-1);
    if (made.size > 1 || !last?.isOpen || last.values.size > 1) return undefined;
    Object.assign(last.values.get(value)!, { after, change: undefined });
    return last;
  }

  private post(values: Map<Value, Made>, isOpen: boolean): Message {
    const message: Message = {
      save: ++this.lastSave,
      values,
      isOpen,
      isDoomed: false,
      answer: Promise.resolve().then(() => this.send(message)),
    };
    for (const value of values.keys()) {
      value.underWay.push(message);
      value.isKnown = true;
    }
    return message;
  }

  private async send(message: Message): Promise<void> {
    message.isOpen = false;
    try {
      if (message.isDoomed) throw new Error('前一次保存没有成功');
      const changes = [...message.values].flatMap(([value, made]) => {
        const change = changeOf(value, made);
        return change ? [{ key: value.key, change, knownFailure: value.knownFailure }] : [];
      });
      if (changes.length > 0) await this.line.send({ page: this.page, save: message.save, changes });
      else this.drop(message);
    } catch (error) {
      this.fail(message);
      throw error;
    }
  }

  private drop(message: Message): void {
    for (const value of message.values.keys()) value.underWay = value.underWay.filter((other) => other !== message);
  }

  /** Takes a save back, and with it all that were made on top of it: the main process refuses those, too. */
  private fail(failed: Message): void {
    const doomed = new Set([failed]);
    const touched = new Set<Value>();
    for (const message of doomed) {
      for (const value of message.values.keys()) {
        touched.add(value);
        for (const other of value.underWay) if (other.save > message.save) doomed.add(other);
      }
    }
    for (const message of doomed) {
      message.isDoomed = true;
      this.drop(message);
      for (const value of message.values.keys()) value.knownFailure = Math.max(value.knownFailure, message.save);
    }
    this.show([...touched]);
  }

  /** `canLook`: a value with changes that were too long to tell is asked for anew. */
  private follow(value: Value, news: Heard, canLook = true): void {
    const { number, steps } = news;
    const isNews = number > value.upTo;
    const messageOf = ({ page, save }: UpdateStep): Message | undefined =>
      page === this.page ? value.underWay.find((message) => message.save === save) : undefined;
    if (!value.heard && isNews && canLook && steps.some((step) => !step.change && !messageOf(step)))
      this.lookAt(value).catch((error) => console.warn('[Store] 外部更新重载失败:', value.key, error));
    if (value.heard) {
      value.heard.push(news);
      return;
    }
    for (const step of steps) {
      const message = messageOf(step);
      const made = message?.values.get(value);
      const change = made ? changeOf(value, made) : step.change;
      if (isNews && made && made.before === value.base) value.base = made.after;
      else if (isNews && change) value.base = apply(value.base, change, value.parts);
      if (message) value.underWay = value.underWay.filter((other) => other !== message);
    }
    if (isNews) value.upTo = number;
  }

  /** Asks for a value that isn't known yet, or no longer. */
  private lookAt(value: Value): Promise<void> {
    const followHeard = (canLook: boolean): void => {
      const heard = value.heard ?? [];
      value.heard = null;
      value.look = null;
      for (const news of heard) this.follow(value, news, canLook);
      this.show([value]);
    };
    value.heard ??= [];
    value.look ??= this.line.read(value.key).then(
      ({ value: base, number }) => {
        this.rebase(value, base, number);
        followHeard(true);
      },
      (error) => {
        followHeard(false);
        throw error;
      },
    );
    return value.look;
  }

  private rebase(value: Value, base: unknown, number: number): void {
    value.base = base;
    value.upTo = number;
    value.isKnown = true;
  }

  private show(values: readonly Value[]): void {
    const changed = values.filter((value) => this.refresh(value));
    for (const { key, shown } of changed) this.onChange(key, shown);
  }

  /** Works out anew what features see; false when that is no different. */
  private refresh(value: Value): boolean {
    let next = value.base;
    for (const { values } of value.underWay) {
      const made = values.get(value)!;
      const change = changeOf(value, made);
      if (made.before !== next)
        Object.assign(made, { before: next, after: change ? apply(next, change, value.parts) : next });
      next = made.after;
    }
    if (next === value.shown) return false;
    if (next === undefined || value.shown === undefined) {
      // An empty list stands for one that is still on its way, and may not be there at all.
      const isNews = next !== undefined || !isEmptyList(value.shown);
      value.shown = next;
      return isNews;
    }
    // Features compare records by identity: those that are the same stay the same objects.
    const { value: shown, change } = compare(value.shown, next, value.parts && { ...value.parts, keepsTime: false });
    const last = value.underWay.at(-1)?.values.get(value);
    if (last) last.after = shown;
    else value.base = shown;
    value.shown = shown;
    return change !== null;
  }
}

const isEmptyList = (value: unknown): boolean => Array.isArray(value) && value.length === 0;

function changeOf(value: Value, made: Made): Change | null {
  if (made.change === undefined)
    made.change = compare(made.before, made.after, made.isWhole ? undefined : value.parts).change;
  return made.change;
}
