/*
 * Makes the memo code known to the rest of the program: it registers the page, publishes diary and
 * task functions under fixed names, and announces the diary preview as something to be loaded
 * later. Other code reaches these functions through `modules` instead of importing them.
 */
import { registerLater } from '../../../shell/modules/page/later';
import { publish } from '../../../shell/modules/page/modules';
import { isPetDiary } from '../shared/diaries';
import { calcNextDueDate } from '../shared/due-days';
import { isTaskDueToday, isTaskOverdue } from '../shared/tasks';
import { openDiaryEditModal } from './diary-editor';
import { renderDiaryList } from './diary-list';
import { getDiaries, removeDiaries, saveDiary } from './diary-records';
import { renderItinerary } from './itinerary';
import { registerMemoPage } from './memo';
import { renderTaskList, showTask } from './task-pane';
import {
  addTask,
  changeTask,
  clearCompletedTasks,
  deleteTask,
  generateOverdueRecurringTasks,
  getTasks,
  toggleTask,
} from './task-records';

/**
 * The names in quotes are what callers depend on: a function can be renamed here freely, its
 * published name only together with its callers.
 */
export function registerMemo(): void {
  registerMemoPage();
  publish('getDiaries', getDiaries);
  publish('isPetDiary', isPetDiary);
  publish('saveDiary', saveDiary);
  publish('removeDiaries', removeDiaries);
  publish('getTasks', getTasks);
  publish('addTask', addTask);
  publish('changeTask', changeTask);
  publish('toggleTask', toggleTask);
  publish('deleteTask', deleteTask);
  publish('clearCompletedTasks', clearCompletedTasks);
  publish('calcNextDueDate', calcNextDueDate);
  publish('isTaskOverdue', isTaskOverdue);
  publish('isTaskDueToday', isTaskDueToday);
  publish('generateOverdueRecurringTasks', generateOverdueRecurringTasks);
  // Called without arguments, it redraws the current period with the current filter.
  publish('renderTaskList', renderTaskList);
  publish('showTask', showTask);
  // Without an argument it continues the same visit, so tasks ticked meanwhile keep their place.
  publish('renderItinerary', renderItinerary);
  publish('renderDiaryList', renderDiaryList);
  publish('openDiaryEditModal', openDiaryEditModal);
  registerLater({
    name: '日记预览',
    // The import runs only when load is called, which keeps the preview's code out of the start.
    // The pet diary list, for one, opens cards by the second name below.
    load: () => import('./diary-preview').then(({ registerDiaryPreview }) => registerDiaryPreview()),
    opens: ['showDiaryPreview', 'showDiaryPreviewById'],
  });
}
