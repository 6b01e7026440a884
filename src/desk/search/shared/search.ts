import { storedPart } from '../../../base/data/shared/day-names';
import { escapeRegex } from '../../../base/data/shared/text';
import { type ExcerptSize, excerpt, inOneLine, widthOf } from './excerpt';
import { KINDS, type KindId, type Searched, type SearchFilterState, type SearchHit } from './kinds';

/** So many rows of each kind come at once: as many as the tallest window shows. */
export const PORTION = 20;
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
  /** Of the hits, those that are shown. */
  items: SearchHit[];
  count: number;
}

export interface SearchResult {
  /** All that is found, of the one kind where that alone is wanted. */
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

  /** Records that hold every word, in any order; without one, what was written in the days. `most`: rows of each kind. */
  searchAll(records: SearchRecords, keyword: string, filter: SearchFilterState, most = PORTION): SearchResult {
    const words = wordsIn(keyword.toLowerCase());
    const hasDays = Boolean(filter.start || filter.end);
    const groups = kindIds
      .filter(
        (id) => (filter.kind === 'all' || filter.kind === id) && (words.length > 0 || (hasDays && KINDS[id].isDated)),
      )
      .map((id) => this.searchKind(id, records[id], words, filter, most));
    return {
      total: groups.reduce((sum, { count }) => sum + count, 0),
      groups: groups.filter(({ count }) => count > 0),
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
    words: readonly string[],
    filter: SearchFilterState,
    most: number,
  ): SearchGroup {
    const { title, texts, passes, hit } = KINDS[id];
    const { records, texts: lower } = this.indexOf(id, list);
    // Chinese has no upper case and no blanks: such a word needs nothing to be read ahead.
    const isPlain = words.every((word) => word === word.toUpperCase());
    const wanted = words.map((word) => [word, storedPart(word)].filter(Boolean));
    const holds = (record: Searched[K], index: number): boolean => {
      if (!isPlain) lower[index] ??= textOf(id, record);
      const read = isPlain ? texts(record).filter((text) => typeof text === 'string') : [lower[index]!];
      return wanted.every((forms) => read.some((text) => forms.some((form) => text.includes(form))));
    };
    const items: SearchHit[] = [];
    let count = 0;
    for (let index = 0; index < records.length; index++) {
      const record = records[index]!;
      if (!holds(record, index) || passes?.(record, filter) === false) continue;
      if (++count > most) continue;
      const { head = '', text, fullContent, ...more } = hit(record);
      // One that is no text must not hide all others.
      const room = ROOM - title.length - (more.priority ? 3 : 0) - (more.completed ? 5 : 0);
      items.push({
        id: record.id,
        kind: id,
        text: rowText(head, String(text ?? ''), words, room),
        fullContent: excerpt(String(fullContent ?? ''), seenWord(String(fullContent ?? ''), words), PREVIEW),
        ...more,
      });
    }
    return { kind: id, title, items, count };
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

const wordsIn = (query: string): string[] => query.split(/\s+/).filter(Boolean);

/** What an excerpt has to show: all words as they were typed, or the first that the text holds. */
function seenWord(text: string, words: readonly string[]): string {
  const lower = inOneLine(text).toLowerCase();
  return [words.join(' '), ...words].find((word) => lower.includes(word)) ?? '';
}

function rowText(head: string, text: string, words: readonly string[], room: number): string {
  const taken = widthOf(head);
  const rest = excerpt(text, seenWord(text, words), {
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
  const words = wordsIn(keyword);
  if (words.length === 0) return [text];
  const forms = [words.join(' '), ...words].map(escapeRegex);
  return text.split(new RegExp(`(${forms.join('|')})`, 'gi'));
}
