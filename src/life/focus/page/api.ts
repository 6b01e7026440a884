import type { Day, Ms, PomodoroRound, ReflectionRecord } from '../../../shell/store/shared/records';
import type { PomodoroStats } from '../shared/focus-stats';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    PomodoroTimer: {
      start(minutes?: number): void; // ends a running round; minutes: the chosen length
      pause(): void;
      stop(finished: boolean): void; // true also records and celebrates it
      isUnderway(): boolean; // running or paused: a new start of the page would lose the round
      stats(history: PomodoroRound[], now?: Ms): PomodoroStats;
      beadState(todayCount: number): { lit: number; full: boolean };
      renderBars(container: HTMLElement | null, stats: PomodoroStats | null): void;
      restMinutes(roundMinutes: number): number;
      COUNT_MIN: number; // minutes from which on a round counts
    };
    ReflectionModule: {
      getTodayDate(): Day;
      getReflectionByDate(date: Day): ReflectionRecord | null;
      pickDailyQuestions(date?: Day): { id: string; category: string; text: string }[]; // three, the same for one date
      saveReflection<E extends Omit<ReflectionRecord, 'createdAt' | 'updatedAt'>>(entry: E): E; // also starts the summary when it is due
      setReflectionAICallFn(call: (prompt: string, done: (error: Error | null, text?: string) => void) => void): void; // at load
    };
  }
}
