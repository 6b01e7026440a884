import type { Day, MoodKey, Ms } from '../../../shell/store/shared/records';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    CalendarMood: {
      forDate(date: Day): MoodKey | null;
      graceState(
        checkInData: Record<Day, true | 'repaired'>,
        now: Ms,
        dismissedOn: Day | '',
      ):
        | { show: true; yesterday: Day }
        | { show: false; reason: 'signed' | 'no-streak' | 'dismissed' | 'used-this-month'; usedOn?: Day };
    };
    CalendarInstance: {
      openMoodSelectModal(
        date: Day,
        mood: MoodKey | null,
        options?: { title?: string; onSaved?: (streak: number) => void },
      ): void;
    }; // onSaved runs last; exists from store-ready on
  }
}
