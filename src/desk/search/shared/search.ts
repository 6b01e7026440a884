import { storedPart } from '../../../base/data/shared/day-names';
import { escapeRegex } from '../../../base/data/shared/text';
import { type ExcerptSize, excerpt, inOneLine, widthOf } from './excerpt';
import { KINDS, type KindId, type Searched, type SearchFilterState, type SearchHit } from './kinds';

const MAX_RESULTS_PER_MODULE = 20;
/** How many records are read at a stretch: well below a frame. */
const PIECE = 200;

/** Chinese characters that a row has room for, its tags included. */
const ROOM = 40;
/** The preview has five lines of 24. */
const PREVIEW: ExcerptSize = { length: 110, before: 50, seen: 50 };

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

/** A stored list in the order in which it is searched, and what was read of it so far. */
interface ListIndex<T> {
  records: readonly T[];
  texts: string[];
}

/** Finds words in all records. What a list holds is read once, for as long as it is the stored one. */
export class RecordSearch {
  private readonly indexes = new WeakMap<readonly object[], ListIndex<unknown>>();

  /** Reads ahead, a piece at each step. */
  *prepare(records: SearchRecords): Generator<void> {
    for (const id of kindIds) yield* this.prepareKind(id, records[id]);
  }

  searchAll(records: SearchRecords, keyword: string, filter: SearchFilterState): SearchResult {
    const word = inOneLine(keyword).trim().toLowerCase();
    const groups = word ? kindIds.map((id) => this.searchKind(id, records[id], word, filter)) : [];
    return {
      total: groups.reduce((sum, { items }) => sum + items.length, 0),
      groups: groups.filter(({ items }) => items.length > 0),
    };
  }

  private *prepareKind<K extends KindId>(id: K, list: readonly Searched[K][]): Generator<void> {
    const { records, texts } = this.indexOf(id, list);
    for (let index = 0; index < records.length; index++) {
      texts[index] ??= textOf(id, records[index]!);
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
    const { records, texts: lower } = this.indexOf(id, list);
    // Chinese has no upper case and no blanks: such a word needs nothing to be read ahead.
    const isPlain = word === word.toUpperCase() && !word.includes(' ');
    const words = [word, storedPart(word)].filter(Boolean);
    const holds = (record: Searched[K], index: number): boolean => {
      if (isPlain)
        return texts(record).some((text) => typeof text === 'string' && words.some((part) => text.includes(part)));
      lower[index] ??= textOf(id, record);
      return lower[index].includes(word);
    };
    const items: SearchHit[] = [];
    for (let index = 0; index < records.length && items.length < MAX_RESULTS_PER_MODULE; index++) {
      const record = records[index]!;
      if (!holds(record, index) || passes?.(record, filter) === false) continue;
      const { head = '', text, fullContent, ...more } = hit(record);
      // One that is no text must not hide all others.
      const room = ROOM - title.length - (more.priority ? 3 : 0) - (more.completed ? 5 : 0);
      items.push({
        id: record.id,
        kind: id,
        text: rowText(head, String(text ?? ''), word, room),
        fullContent: excerpt(String(fullContent ?? ''), word, PREVIEW),
        ...more,
      });
    }
    return { kind: id, title, items };
  }

  private indexOf<K extends KindId>(id: K, list: readonly Searched[K][]): ListIndex<Searched[K]> {
    const known = this.indexes.get(list) as ListIndex<Searched[K]> | undefined;
    if (known) return known;
    const { order } = KINDS[id];
    const index = { records: order ? [...list].sort(order) : list, texts: [] };
    this.indexes.set(list, index);
    return index;
  }
}

function rowText(head: string, text: string, word: string, room: number): string {
  const taken = widthOf(head);
  const rest = excerpt(text, word, {
    length: 100,
    before: Math.max(4, Math.floor(14 - taken)),
    seen: Math.floor(room - taken),
  });
  return [head, rest].filter(Boolean).join(' ');
}

/** As rows show it. No query holds a line break, so none is found across two fields. */
const textOf = <K extends KindId>(id: K, record: Searched[K]): string =>
  KINDS[id]
    .texts(record)
    .map((text) => inOneLine(String(text ?? '')))
    .join('\n')
    .toLowerCase();

/** The text cut at every match: at odd places stand the matches, as the text writes them. */
export function splitAtMatches(text: string, keyword: string): string[] {
  const word = inOneLine(keyword).trim();
  if (!word) return [text];
  return text.split(new RegExp(`(${escapeRegex(word)})`, 'gi'));
}
