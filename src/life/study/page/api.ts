import type { Day, StudyGoal } from '../../../shell/store/shared/records';

declare module '../../../shell/start/page/modules' {
  interface Modules {
    bootStudy(): void;
    getGoals(): StudyGoal[];
    addGoal(title: string, total: number, unit: string, category: string, deadline?: Day | null): StudyGoal | false; // false: refused
    updateGoalProgress(id: string, completed: number): StudyGoal | false; // completed: the new total done
    deleteGoal(id: string): boolean; // into the recycle bin
    renderGoalList(): void;
    renderGoalStats(): void;
  }
}
