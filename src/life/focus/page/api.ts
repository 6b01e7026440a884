import type { Day, Ms, PomodoroRound } from '../../../shell/store/shared/records';

export interface PomodoroStats {
  totalRounds: number;
  totalMinutes: number;
  todayCount: number;
  todayMinutes: number;
  streakDays: number;
  last7: { day: Day; minutes: number; isToday: boolean; weekday: number }[];
} // rounds of 15 minutes and more; last7: oldest first, weekday 0: Sunday

declare module '../../../shell/start/page/modules' {
  interface Modules {
    PomodoroTimer: {
      start(minutes: number): void; // ends a running round
      stats(history: PomodoroRound[], now?: Ms): PomodoroStats;
      beadState(todayCount: number): { lit: number; full: boolean };
    };
  }
}
