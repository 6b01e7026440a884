import { isHexColor } from '../../../base/data/shared/colors';
import { newId, type Random } from '../../../base/data/shared/ids';
import { clamp, roundTo } from '../../../base/data/shared/numbers';
import { type JsonRecord, recordOf } from '../../../base/data/shared/objects';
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
export const DEFAULT_COVER = 'sage';
const TITLE_LENGTH = 100;
const REVIEW_LENGTH = 500;

function keyOf<K extends string>(table: ReadonlyMap<K, unknown>, value: unknown, otherwise: K): K {
  return table.has(value as K) ? (value as K) : otherwise;
}

const textOf = (value: unknown, length: number): string => (value == null ? '' : String(value)).slice(0, length);

function starOf(value: unknown, otherwise: number): number {
  const star = Math.round(Number(value ?? Number.NaN));
  return Number.isFinite(star) ? clamp(star, 0, 5) : otherwise;
}

/** A palette key or a hex colour. */
function coverOf(value: unknown, otherwise: string): string {
  return isHexColor(value) ? value : keyOf(MEDIA_COVER_COLORS, value, otherwise);
}

export function coverHex(cover: string): string {
  return MEDIA_COVER_COLORS.get(cover)?.color ?? cover;
}

const timeOf = <T>(value: unknown, otherwise: T): number | T =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : otherwise;

/** A taken id moves on to the next millisecond. */
function freshId(taken: (id: string) => boolean, now: number, random: Random): string {
  let ms = now;
  return newId(() => `media-${ms++}-${1000 + Math.floor(random() * 9000)}`, taken);
}

/** A stored element with every field in order. Fields of other editions stay. */
function normalizeItem(stored: JsonRecord, id: string, now: number): MediaItem {
  return {
    ...stored,
    id,
    type: keyOf(MEDIA_TYPES, stored.type, 'book'),
    title: textOf(stored.title, TITLE_LENGTH),
    status: keyOf(MEDIA_STATUSES, stored.status, 'want'),
    star: starOf(stored.star, 0),
    review: textOf(stored.review, REVIEW_LENGTH),
    coverColor: coverOf(stored.coverColor, DEFAULT_COVER),
    createdAt: timeOf(stored.createdAt, now),
    updatedAt: timeOf(stored.updatedAt, now),
    doneAt: timeOf(stored.doneAt, null),
  };
}

/** The stored collection as fresh records. An element without an id gets one: `isComplete` tells whether all had theirs. */
export function readCollection(
  stored: unknown,
  now: number,
  random: Random = Math.random,
): { items: MediaItem[]; isComplete: boolean } {
  const elements = (Array.isArray(stored) ? stored : []).map(recordOf);
  const ids = new Set<unknown>(elements.map(({ id }) => id));
  const items = elements.map((element) => {
    const id =
      typeof element.id === 'string' && element.id ? element.id : freshId((taken) => ids.has(taken), now, random);
    ids.add(id);
    return normalizeItem(element, id, now);
  });
  return { items, isComplete: items.every(({ id }, index) => elements[index]!.id === id) };
}

export type MediaFields = Pick<MediaItem, 'type' | 'title' | 'status' | 'star' | 'review' | 'coverColor'>;

/** Changes the entry `id`, or adds a new one when there is none. */
export function withItem(
  items: readonly MediaItem[],
  id: string | null,
  fields: MediaFields,
  now: number,
  random: Random = Math.random,
): MediaItem[] {
  const old = items.find((item) => item.id === id);
  const isDone = fields.status === 'done';
  const item: MediaItem = {
    ...(old ?? { id: freshId((taken) => items.some((entry) => entry.id === taken), now, random), createdAt: now }),
    ...fields,
    title: fields.title.trim().slice(0, TITLE_LENGTH),
    review: fields.review.trim().slice(0, REVIEW_LENGTH),
    updatedAt: now,
    doneAt: isDone ? (old?.doneAt ?? now) : null,
  };
  return old ? items.map((entry) => (entry === old ? item : entry)) : [...items, item];
}

export interface MediaFilter {
  status: MediaStatus | 'all';
  type: MediaType | 'all';
}

/** The latest saved first. */
export function filterItems(items: readonly MediaItem[], { status, type }: MediaFilter): MediaItem[] {
  return items
    .filter((item) => (status === 'all' || item.status === status) && (type === 'all' || item.type === type))
    .sort((a, b) => b.updatedAt - a.updatedAt);
}

interface YearStats {
  done: Record<MediaType, number>;
  /** Mean rating of everything rated, one decimal; null: nothing is. */
  averageStar: number | null;
  doing: number;
}

export function yearStats(items: readonly MediaItem[], year: number): YearStats {
  const doneIn = (type: MediaType): number =>
    items.filter((item) => {
      const isDone = item.type === type && item.status === 'done';
      return isDone && new Date(item.doneAt ?? item.updatedAt).getFullYear() === year;
    }).length;
  const stars = items.map(({ star }) => star).filter((star) => star > 0);
  return {
    done: { book: doneIn('book'), movie: doneIn('movie'), music: doneIn('music') },
    averageStar: stars.length > 0 ? roundTo(stars.reduce((sum, star) => sum + star, 0) / stars.length, 1) : null,
    doing: items.filter(({ status }) => status === 'doing').length,
  };
}
