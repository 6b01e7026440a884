import type { Day, StudyGoal } from '../../../shell/store/shared/records';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    getGoals(): StudyGoal[];
    addGoal(
      title: string,
      total: number | string,
      unit: string,
      category: string,
      deadline?: Day | null,
    ): StudyGoal | false; // false: refused
    updateGoalProgress(id: string, completed: number | string): StudyGoal | false; // completed: the new total done
    updateGoalSubtargets(id: string, daily: number | string, weekly: number | string): StudyGoal | false;
    editGoal(
      id: string,
      title: string,
      total: number | string,
      unit: string,
      category: string,
      deadline?: Day | null,
    ): StudyGoal | false;
    deleteGoal(id: string): boolean; // into the recycle bin
    filterGoals(category: string): void; // "全部" or "": all
    renderGoalList(): void;
    renderGoalStats(): void;
  }
}
