import type { BodyRecord, BodyStats, Day } from '../../../shell/store/shared/records';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    ExerciseModule: {
      loadBodyStats(): BodyStats; // a copy
      saveBodyStats(stats: BodyStats): void;
      getBodyRecords(): BodyRecord[]; // copies, oldest date first
      upsertBodyRecord(
        date: Day,
        metrics: { [metric in 'weight' | 'bodyFat' | 'muscle' | 'waist']?: number | string | null },
        note?: string,
      ): BodyRecord; // one record a date; a missing value stays, null or "" clears it
      deleteBodyRecord(id: string): boolean; // into the recycle bin
      renderBodyStatsView(): void;
      calcBMI(weight: number, height: number): number | null; // kg, cm
    };
  }
}
