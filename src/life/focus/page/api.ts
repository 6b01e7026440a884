import type { Day, Ms, PomodoroRound, ReflectionRecord } from '../../../shell/store/shared/records';
import type { PomodoroStats } from '../shared/focus-stats';

declare module '../../../shell/start/page/modules' {
  interface Modules {
    PomodoroTimer: {
      start(minutes: number): void; // ends a running round
      stats(history: PomodoroRound[], now?: Ms): PomodoroStats;
      beadState(todayCount: number): { lit: number; full: boolean };
    };
    ReflectionModule: {
      getTodayDate(): Day;
      getReflectionByDate(date: Day): ReflectionRecord | null;
      pickDailyQuestions(date?: Day): { id: string; category: string; text: string }[]; // three, the same for one date
      saveReflection<E extends Omit<ReflectionRecord, 'createdAt' | 'updatedAt'>>(entry: E): E; // also starts the summary when it is due
      setReflectionAICallFn(call: (prompt: string, done: (error: Error | null, text?: string) => void) => void): void; // at load
    };
    renderReflectionList(): void;
  }
}
