import type { Clock, Day, DiaryRecord, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';

export type TaskPeriod = 'daily' | 'weekly' | 'monthly';

declare module '../../../shell/start/page/modules' {
  interface Modules {
    bootstrapMemo(): void;
    getDiaries(): DiaryRecord[]; // the pet's too; newest first
    getTasks(period?: TaskPeriod): TaskRecord[]; // newest first
    addTask(
      text: string,
      period: TaskPeriod,
      dueDate?: Day | null,
      time?: Clock | null,
      priority?: TaskRecord['priority'],
      repeat?: RepeatRule | null,
      source?: string | null,
    ): TaskRecord | null; // doesn't check the text; null: failed
    toggleTask(id: string): boolean; // false: nothing changed
    renderTaskList(period: TaskPeriod): void;
    renderDiaryList(): void;
    renderPetDiaryList(): void;
    openDiaryEditModal(diary: DiaryRecord | null): void; // null: a new one
    closeFocusMode(save: boolean): void;
  }
}
