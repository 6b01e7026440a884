/*
 * Converts between dates and months written as "2026-03", and takes such months apart.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import type { Month } from '../../../shell/store/shared/records';

export function monthOf(date: Date): Month {
  return localDateStr(date).slice(0, 7);
}

export function shiftMonth(month: Month, by: number): Month {
  // Date carries over into other years: "2026-01" shifted by -1 asks for month index -1 of 2026
  // and gives "2025-12".
  return monthOf(new Date(yearOf(month), numberOf(month) - 1 + by));
}

export function yearOf(month: Month): number {
  return Number(month.slice(0, 4));
}

/** From 1 to 12. */
export function numberOf(month: Month): number {
  return Number(month.slice(5));
}

export function monthLabel(month: Month): string {
  return `${yearOf(month)}年${numberOf(month)}月`;
}
