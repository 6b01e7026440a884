import { publish } from '../../../shell/start/page/modules';
import { isPetDiary } from '../shared/diaries';
import { calcNextDueDate, isTaskDueToday, isTaskOverdue } from '../shared/tasks';
import { getDiaries, saveDiary } from './diary-records';
import {
  addTask,
  clearCompletedTasks,
  deleteTask,
  generateOverdueRecurringTasks,
  getTasks,
  toggleTask,
} from './task-records';

export function registerMemo(): void {
  publish('getDiaries', getDiaries);
  publish('isPetDiary', isPetDiary);
  publish('saveDiary', saveDiary);
  publish('getTasks', getTasks);
  publish('addTask', addTask);
  publish('toggleTask', toggleTask);
  publish('deleteTask', deleteTask);
  publish('clearCompletedTasks', clearCompletedTasks);
  publish('calcNextDueDate', calcNextDueDate);
  publish('isTaskOverdue', (task) => isTaskOverdue(task));
  publish('isTaskDueToday', (task) => isTaskDueToday(task));
  publish('generateOverdueRecurringTasks', generateOverdueRecurringTasks);
}
