import { escapeRegex } from '../../../base/data/shared/text';
import { KINDS, type KindId, type Searched, type SearchFilterState, type SearchHit } from './kinds';

const MAX_RESULTS_PER_MODULE = 20;
/** How many records are read at a stretch: well below a frame. */
const PIECE = 200;

export type SearchRecords = { readonly [K in KindId]: readonly Searched[K][] };

interface SearchGroup {
  kind: KindId;
  title: string;
  items: SearchHit[];
}

export interface SearchResult {
  /** Of all kinds, also where one alone is shown. */
  total: number;
  groups: SearchGroup[];
}

const kindIds = Object.keys(KINDS) as KindId[];

/** Finds words in all records. What a list holds is read once, for as long as it is the stored one. */
export class RecordSearch {
  private readonly texts = new WeakMap<readonly object[], string[]>();

  /** Reads ahead, a piece at each step. */
  *prepare(records: SearchRecords): Generator<void> {
    for (const id of kindIds) yield* this.prepareKind(id, records[id]);
  }

  searchAll(records: SearchRecords, keyword: string, filter: SearchFilterState): SearchResult {
    const word = keyword.trim().toLowerCase();
    const groups = word ? kindIds.map((id) => this.searchKind(id, records[id], word, filter)) : [];
    return {
      total: groups.reduce((sum, { items }) => sum + items.length, 0),
      groups: groups.filter(({ items }) => items.length > 0),
    };
  }

  private *prepareKind<K extends KindId>(id: K, list: readonly Searched[K][]): Generator<void> {
    const texts = this.textsOf(list);
    for (let index = 0; index < list.length; index++) {
      texts[index] ??= textOf(id, list[index]!);
      if (index % PIECE === 0) yield;
    }
  }

  private searchKind<K extends KindId>(
    id: K,
    list: readonly Searched[K][],
    word: string,
    filter: SearchFilterState,
  ): SearchGroup {
    const { title, texts, passes, hit } = KINDS[id];
    const lower = this.textsOf(list);
    // Chinese has no upper case: such a word needs nothing to be read ahead.
    const isPlain = word === word.toUpperCase();
    const holds = (record: Searched[K], index: number): boolean => {
      if (isPlain) return texts(record).some((text) => typeof text === 'string' && text.includes(word));
      lower[index] ??= textOf(id, record);
      return lower[index].includes(word);
    };
    const items: SearchHit[] = [];
    for (let index = 0; index < list.length && items.length < MAX_RESULTS_PER_MODULE; index++) {
      const record = list[index]!;
      if (!holds(record, index) || passes?.(record, filter) === false) continue;
      items.push({ id: record.id, kind: id, ...hit(record, word) });
    }
    return { kind: id, title, items };
  }

  private textsOf(list: readonly object[]): string[] {
    const known = this.texts.get(list) ?? [];
    this.texts.set(list, known);
    return known;
  }
}

/** No query holds a line break, so none is found across two fields. */
const textOf = <K extends KindId>(id: K, record: Searched[K]): string =>
  KINDS[id].texts(record).join('\n').toLowerCase();

/** The text cut at every match: at odd places stand the matches, as the text writes them. */
export function splitAtMatches(text: string, keyword: string): string[] {
  const word = keyword.trim();
  if (!word) return [text];
  return text.split(new RegExp(`(${escapeRegex(word)})`, 'gi'));
}
