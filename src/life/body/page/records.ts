import { localDateStr } from '../../../base/data/shared/dates';
import { newId } from '../../../base/data/shared/ids';
import { modules } from '../../../shell/modules/page/modules';
import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { BodyRecord, BodyStats, Day } from '../../../shell/store/shared/records';
import { byDate, dayOr, MEASURES, type Measurements, measuresOf, positiveNumber, readBodyStats } from '../shared/body';

/** A copy. The height may have been told to the growth page alone. */
export function loadBodyStats(): BodyStats {
  const stats = readBodyStats(Store.load('bodyStats'));
  return { ...stats, heightCm: stats.heightCm ?? Store.load('lifeSimProfile')?.health?.height ?? null };
}

export function saveBodyStats(stats: BodyStats): void {
  void keep({ bodyStats: stats });
}

/** Copies, oldest date first. */
export function getBodyRecords(): BodyRecord[] {
  return byDate(loadBodyStats().records);
}

/** The record of that id, or the newer one of its day that has taken it in. */
export function findBodyRecord(id: string, { records }: BodyStats = loadBodyStats()): BodyRecord | undefined {
  const stored = Store.load('bodyStats')?.records?.find((record) => record.id === id);
  return stored && records.find(({ date }) => date === stored.date);
}

/**
 * Writes into the record of that date, or makes one; gives a copy of it. A metric that is left out stays, null or ""
 * clears it.
 */
export function upsertBodyRecord(date: Day, metrics: Measurements, note?: string): BodyRecord {
  const stats = loadBodyStats();
  const day = dayOr(date, localDateStr());
  const now = new Date();
  const measures = measuresOf(metrics ?? {});
  const existing = stats.records.find((record) => record.date === day);
  if (existing) {
    Object.assign(existing, measures, { updatedAt: now.toISOString() });
    if (note !== undefined) existing.note = String(note ?? '');
    saveBodyStats(stats);
    return existing;
  }
  const created = { ...emptyRecord(day, now, stats.records), ...measures, note: String(note ?? '') };
  const bodyStats = { ...stats, records: [...stats.records, created] };
  void keep({ bodyStats }, () => modules.PetBus?.emit('exercise_done', { date: day }));
  return created;
}

function emptyRecord(date: Day, now: Date, records: readonly BodyRecord[]): BodyRecord {
  const draw = (): string => {
    const number = String(Math.floor(Math.random() * 10_000)).padStart(4, '0');
    return `bs-${date.replaceAll('-', '')}-${now.getTime()}-${number}`;
  };
  const id = newId(draw, (drawn) => records.some((record) => record.id === drawn));
  const time = now.toISOString();
  return {
    id,
    date,
    weight: null,
    bodyFat: null,
    muscle: null,
    waist: null,
    note: '',
    createdAt: time,
    updatedAt: time,
  };
}

/** What isn't given stays. */
interface BodyEdit {
  /** "" keeps the date. */
  date?: Day | '';
  /** An empty one is cleared. */
  measures: Measurements;
  note?: string;
  /** An unusable one leaves the stored height as it is. */
  heightCm?: number | string;
}

/** Two records never get one date, and none is left without a measurement. */
export function editBodyRecord(id: string, edit: BodyEdit): 'saved' | 'gone' | 'date-taken' | 'empty' {
  const stats = loadBodyStats();
  const record = findBodyRecord(id, stats);
  if (!record) return 'gone';
  const date = dayOr(edit.date, record.date);
  if (date !== record.date && stats.records.some((entry) => entry.date === date)) return 'date-taken';
  const measures = measuresOf(edit.measures);
  const edited = { ...record, ...measures };
  if (MEASURES.every((measure) => !edited[measure])) return 'empty';
  Object.assign(record, measures, { date, note: edit.note ?? record.note, updatedAt: new Date().toISOString() });
  saveBodyStats({ ...stats, heightCm: positiveNumber(edit.heightCm) ?? stats.heightCm });
  return 'saved';
}

/** Into the recycle bin. */
export function deleteBodyRecord(id: string): boolean {
  const stats = loadBodyStats();
  const removed = findBodyRecord(id, stats);
  if (!removed) return false;
  const bodyStats = { ...stats, records: stats.records.filter((record) => record !== removed) };
  void discard([{ type: 'bodyStat', item: removed, label: `${removed.date} 身体数据` }], { bodyStats });
  return true;
}
