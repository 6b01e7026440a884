/*
 * Tells the type checker which functions of the memo feature can be called through the shared
 * `modules` object. The imports are types only, so they vanish at run time and load none of the
 * files they name.
 */
import type * as diaryRules from '../shared/diaries';
import type * as dueDays from '../shared/due-days';
import type * as taskRules from '../shared/tasks';
import type * as editor from './diary-editor';
import type * as diaryList from './diary-list';
import type * as preview from './diary-preview';
import type * as diaries from './diary-records';
import type * as itinerary from './itinerary';
import type * as taskPane from './task-pane';
import type * as tasks from './task-records';

export type TaskPeriod = 'daily' | 'weekly' | 'monthly';

/**
 * Merges into the existing `Modules` interface. `Pick` takes the signatures from the functions
 * themselves, so a renamed export fails to compile here. The functions still have to be assigned
 * to `modules` at run time.
 */
declare module '../../../shell/modules/page/modules' {
  interface Modules
    extends Pick<typeof diaries, 'getDiaries' | 'saveDiary' | 'removeDiaries'>,
      Pick<typeof diaryList, 'renderDiaryList'>,
      Pick<typeof editor, 'openDiaryEditModal'>,
      Pick<typeof preview, 'showDiaryPreview' | 'showDiaryPreviewById'>,
      Pick<typeof diaryRules, 'isPetDiary'>,
      Pick<typeof dueDays, 'calcNextDueDate'>,
      Pick<typeof taskRules, 'isTaskOverdue' | 'isTaskDueToday'>,
      Pick<
        typeof tasks,
        | 'getTasks'
        | 'addTask'
        | 'changeTask'
        | 'toggleTask'
        | 'deleteTask'
        | 'clearCompletedTasks'
        | 'generateOverdueRecurringTasks'
      >,
      Pick<typeof taskPane, 'renderTaskList' | 'showTask'>,
      Pick<typeof itinerary, 'renderItinerary'> {}
}
