import type { Clock, Day, DiaryRecord, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import type { TaskStatus } from '../shared/task-groups';

export type TaskPeriod = 'daily' | 'weekly' | 'monthly';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    getDiaries(): DiaryRecord[]; // the pet's too; newest first
    isPetDiary(diary: DiaryRecord): boolean;
    saveDiary(date: Day, content: string, editingId?: string | null): boolean; // editingId: the diary to change; false: failed
    getTasks(period?: TaskPeriod): TaskRecord[]; // newest first
    addTask(
      text: string,
      period: TaskPeriod,
      dueDate?: Day | null,
      time?: Clock | null,
      priority?: TaskRecord['priority'],
      repeat?: RepeatRule | null,
      source?: TaskRecord['source'],
    ): TaskRecord | null; // doesn't check the text; null: failed
    toggleTask(id: string): boolean; // false: nothing changed
    deleteTask(id: string): boolean; // into the recycle bin; false: nothing changed
    clearCompletedTasks(): { success: true; count: number } | { success: false; message: string }; // of all periods
    calcNextDueDate(dueDate: Day | null, repeat: RepeatRule | null): Day | null;
    isTaskOverdue(task: TaskRecord): boolean;
    isTaskDueToday(task: TaskRecord): boolean;
    generateOverdueRecurringTasks(): void; // nobody calls it by itself
    renderTaskList(period?: string, status?: TaskStatus, stagger?: boolean): void; // what is left out stays as chosen
    renderItinerary(): void;
    renderDiaryList(keyword?: string): void;
    openDiaryEditModal(diary: DiaryRecord | null): void; // null: a new one
    closeFocusMode(save: boolean): void;
    showDiaryPreview(diary: DiaryRecord): void;
    showDiaryPreviewById(id: string): void; // nothing happens when there is none
  }
}
