import type { ChatAction } from './actions';
import { NotFound, Refusal, trimmedText, Unclear } from './fields';

/** A deletion that would take more than this is a misunderstanding. */
export const MAX_DELETED = 5;

interface Identified {
  id: string;
}

/** Several records fit as well: the user says which one is meant. */
export class Several extends Refusal {
  constructor(
    readonly candidates: readonly { id: string; name: string }[],
    /** The one that is meant as long as the user doesn't say otherwise. */
    readonly likely = '',
  ) {
    super('对得上的不止一个');
  }
}

/** Refuses when there are none. */
export function someFound<T>(records: T[], what: string): T[] {
  if (records.length === 0) throw new NotFound(`没有找到${what}`);
  return records;
}

/** Refuses also when there are more than a misunderstanding may cost. */
export function fewFound<T>(records: T[], what: string): T[] {
  if (records.length > MAX_DELETED)
    throw new Refusal(`对得上的有 ${records.length} 条，超过 ${MAX_DELETED} 条，一条也没删`);
  return someFound(records, what);
}

/** Refuses when there are none, and asks when there are several. `likely`: the first of them is what people mean. */
export function oneFound<T extends Identified>(
  records: T[],
  what: string,
  nameOf: (record: T) => string,
  likely = false,
): T {
  const [first, ...others] = someFound(records, what);
  const candidates = records.map((record) => ({ id: record.id, name: nameOf(record) }));
  if (others.length > 0) throw new Several(candidates, likely ? first!.id : '');
  return first!;
}

const oneLine = (text: unknown): string => trimmedText(text).replace(/\s+/g, ' ');

/** Models copy a name as they were told it: with the quotes around, and cut where it is long. */
const asTold = (name: string): string => name.replace(/^[「“"](.*)[」”"]$/, '$1').replace(/(?:…|\.{3})$/, '');

/** Nor what the data tells behind a name: "看牙（15:30 每月）", "午饭 ¥20（12月14日）". */
const withoutDetails = (name: string): string => name.replace(/(?: ¥[\d.,]+)?(?:（[^（）]*）)?$/, '');

/** The records of that very name. */
function sameNamed<T>(word: unknown, records: readonly T[], nameOf: (record: T) => unknown): T[] {
  const name = asTold(oneLine(word));
  return records.filter((record) => name && [name, oneLine(word)].includes(oneLine(nameOf(record))));
}

/** Those whose name holds it, whatever stands around. One character would match far too much. */
export function namedWith<T>(word: unknown, records: readonly T[], nameOf: (record: T) => unknown): T[] {
  const name = asTold(oneLine(word));
  if (name.length < 2) {
    const same = sameNamed(word, records, nameOf);
    if (same.length > 0) return same;
    throw new Unclear('没说清楚是哪一条');
  }
  const holding = records.filter((record) => oneLine(nameOf(record)).includes(name));
  const plain = withoutDetails(name);
  return holding.length > 0 || plain === name ? holding : namedWith(plain, records, nameOf);
}

/** The records of that very name, else those whose name holds it. */
export function namedBy<T>(word: unknown, records: readonly T[], nameOf: (record: T) => unknown): T[] {
  const same = sameNamed(word, records, nameOf);
  return same.length > 0 ? same : namedWith(word, records, nameOf);
}

/**
 * The records of the action's id; null where it names them otherwise. A list of ids is the card's own: when those records
 * are gone, no other ones are meant.
 */
export function identified<T extends Identified>({ id }: ChatAction, records: readonly T[]): T[] | null {
  const ids = [id].flat();
  const known = records.filter((record) => ids.includes(record.id));
  return known.length > 0 || Array.isArray(id) ? known : null;
}

/** Those of the action's ids, or else those that its word names. */
export function meantBy<T extends Identified>(
  action: ChatAction,
  field: string,
  records: readonly T[],
  nameOf: (record: T) => unknown,
): T[] {
  const isNamed = !action.id || trimmedText(action[field]) !== '';
  return identified(action, records) ?? (isNamed ? namedBy(action[field], records, nameOf) : []);
}
