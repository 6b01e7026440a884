/*
 * Holds the rules for media entries: how they are repaired for showing, given ids, changed,
 * filtered and counted. shownItem is for reading only, while withItem works on the entries as
 * stored, so values unknown here survive a change to another field. The given lists and entries
 * are not modified; changes come back as new ones. Time and, for ids, the random source are
 * parameters, which makes results repeatable.
 */
import { isHexColor } from '../../../base/data/shared/colors';
import { newId, type Random } from '../../../base/data/shared/ids';
import { clamp, roundTo } from '../../../base/data/shared/numbers';
import { mapStrings, recordOf } from '../../../base/data/shared/objects';
import type { MediaItem } from '../../../shell/store/shared/records';

export type MediaType = MediaItem['type'];
export type MediaStatus = MediaItem['status'];

export const MEDIA_TYPES = new Map<MediaType, string>([
  ['book', '书'],
  ['movie', '影'],
  ['music', '音'],
]);
export const MEDIA_STATUSES = new Map<MediaStatus, string>([
  ['want', '想看'],
  ['doing', '进行中'],
  ['done', '完成'],
]);
/** Entries store the key, so that a colour of the palette can change. */
export const MEDIA_COVER_COLORS = new Map([
  ['rose', { name: '蔷薇', color: '#D98A94' }],
  ['amber', { name: '琥珀', color: '#D9A85C' }],
  ['sage', { name: '鼠尾草', color: '#8FAF8B' }],
  ['mist', { name: '雾蓝', color: '#7E9BB8' }],
  ['lilac', { name: '丁香', color: '#9F8ABF' }],
  ['coral', { name: '珊瑚', color: '#D9846B' }],
  ['teal', { name: '青瓷', color: '#6FA8A0' }],
  ['slate', { name: '岩灰', color: '#8B93A3' }],
]);
/**
 * Has to be a key of the palette, since coverOf falls back on it.
 */
export const DEFAULT_COVER = 'sage';
/**
 * Map.has knows only the table's own entries, so a stored "constructor" gives `otherwise`, too.
 */
function keyOf<K extends string>(table: ReadonlyMap<K, unknown>, value: unknown, otherwise: K): K {
  return table.has(value as K) ? (value as K) : otherwise;
}

const textOf = (value: unknown): string => (value == null ? '' : String(value));

/**
 * Rounds before it limits: 3.5 gives 4, 7 gives 5 and -1 gives 0. What is no finite number counts
 * as unrated.
 */
function starOf(value: unknown): number {
  const star = Math.round(Number(value));
  return Number.isFinite(star) ? clamp(star, 0, 5) : 0;
}

/** A palette key or a hex colour. */
function coverOf(value: unknown): string {
  return isHexColor(value) ? value : keyOf(MEDIA_COVER_COLORS, value, DEFAULT_COVER);
}

/**
 * A key gives its palette colour, "sage" for instance #8FAF8B; a hex colour is in no entry of the
 * palette and passes through.
 */
export function coverHex(cover: string): string {
  return MEDIA_COVER_COLORS.get(cover)?.color ?? cover;
}

/**
 * Zero and negative numbers count as missing. `otherwise` may be null, as for doneAt, where a
 * missing time has a meaning.
 */
const timeOf = <T>(value: unknown, otherwise: T): number | T =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : otherwise;

/** A taken id moves on to the next millisecond. */
function freshId(taken: (id: string) => boolean, now: number, random: Random): string {
  // Each further try raises the millisecond and draws a new suffix from 1000 to 9999.
  let ms = now;
  return newId(() => `media-${ms++}-${1000 + Math.floor(random() * 9000)}`, taken);
}

/** The stored elements, each with an id; the same list when all have theirs. */
export function withIds(stored: readonly MediaItem[], now: number, random: Random = Math.random): readonly MediaItem[] {
  const hasId = ({ id }: Partial<MediaItem>): boolean => typeof id === 'string' && id !== '';
  const elements = stored.map(recordOf) as Partial<MediaItem>[];
  // Returning the list itself lets a caller see by identity that there is nothing to save.
  if (elements.every(hasId)) return stored;
  // Ids already present go in first, so that a new one can't take the id of a later element; each
  // new one joins them for the same reason.
  const ids = new Set(elements.map(({ id }) => id));
  return elements.map((element) => {
    const id = hasId(element) ? element.id : freshId((taken) => ids.has(taken), now, random);
    ids.add(id);
    return { ...element, id } as MediaItem;
  });
}

/** An entry as this edition shows it. What another one has written stays in the store as it is. */
export function shownItem(stored: MediaItem, now: number): MediaItem {
  return {
    ...stored,
    type: keyOf(MEDIA_TYPES, stored.type, 'book'),
    title: textOf(stored.title),
    status: keyOf(MEDIA_STATUSES, stored.status, 'want'),
    star: starOf(stored.star),
    review: textOf(stored.review),
    coverColor: coverOf(stored.coverColor),
    createdAt: timeOf(stored.createdAt, now),
    updatedAt: timeOf(stored.updatedAt, now),
    doneAt: timeOf(stored.doneAt, null),
  };
}

export type MediaFields = Pick<MediaItem, 'type' | 'title' | 'status' | 'star' | 'review' | 'coverColor'>;

/** Changes these fields of the stored entry `id`, or adds a new one when there is none. */
export function withItem(
  stored: readonly MediaItem[],
  id: string | null,
  fields: Partial<MediaFields>,
  now: number,
  random: Random = Math.random,
): MediaItem[] {
  // An id whose entry is gone finds nothing either, and leads to a new entry under a fresh id.
  const old = stored.find((item) => item.id === id);
  const begun = old ?? {
    id: freshId((taken) => stored.some((entry) => entry.id === taken), now, random),
    createdAt: now,
  };
  // The order counts: the stored entry comes first, the given fields replace theirs, and updatedAt
  // comes last.
  const changed = { ...begun, ...mapStrings(fields, (text) => text.trim()), updatedAt: now } as MediaItem;
  // An entry that stays finished keeps its first time; any other status clears it, so finishing
  // again sets a new one. Done at 100 and edited at 105 it keeps 100.
  const item = { ...changed, doneAt: changed.status === 'done' ? timeOf(old?.doneAt, now) : null };
  return old ? stored.map((entry) => (entry === old ? item : entry)) : [...stored, item];
}

export interface MediaFilter {
  status: MediaStatus | 'all';
  type: MediaType | 'all';
}

/** The latest saved first. */
export function filterItems(items: readonly MediaItem[], { status, type }: MediaFilter): MediaItem[] {
  // filter makes a new array, so the sort, which works in place, leaves the caller's order alone.
  return items
    .filter((item) => (status === 'all' || item.status === status) && (type === 'all' || item.type === type))
    .sort((a, b) => b.updatedAt - a.updatedAt);
}

interface YearStats {
  done: Record<MediaType, number>;
  /** Mean rating of everything rated, one decimal; null: nothing is. */
  averageStar: number | null;
  /**
   * Entries in progress now, whatever the year asked for.
   */
  doing: number;
}

export function yearStats(items: readonly MediaItem[], year: number): YearStats {
  const doneIn = (type: MediaType): number =>
    items.filter((item) => {
      const isDone = item.type === type && item.status === 'done';
      // A finished entry without a time of finishing counts in the year of its last change.
      return isDone && new Date(item.doneAt ?? item.updatedAt).getFullYear() === year;
    }).length;
  // 0 means unrated and would pull the mean down. Ratings of every year and status count.
  const stars = items.map(({ star }) => star).filter((star) => star > 0);
  return {
    done: { book: doneIn('book'), movie: doneIn('movie'), music: doneIn('music') },
    averageStar: stars.length > 0 ? roundTo(stars.reduce((sum, star) => sum + star, 0) / stars.length, 1) : null,
    doing: items.filter(({ status }) => status === 'doing').length,
  };
}
