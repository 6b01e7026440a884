/*
 * Fills the welcome area of an empty chat with a title that types itself and one line about open
 * tasks, read from the store at each refresh. Without such tasks the line is hidden.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { getWelcomePhrases, startWelcomeTypewriter } from '../../../shell/ui/page/typewriter';
import { getChatHistory } from './transcript';

/** The greeting that types itself, and what is due. Only an empty transcript shows them. */
export function refreshWelcomeMessage(): void {
  if (getChatHistory().length > 0) return;
  startWelcomeTypewriter(byId('ai-welcome-title'), getWelcomePhrases(), { holdDuration: 5000 });
  const hint = byId('ai-task-hint');
  if (!hint) return;
  hint.textContent = taskHint(Store.load('tasks', []), localDateStr());
  hint.hidden = !hint.textContent;
}

function taskHint(tasks: readonly TaskRecord[], today: string): string {
  const open = tasks.filter(({ completed, dueDate }) => !completed && dueDate);
  // Days are written like "2026-01-31", so comparing the text compares the dates.
  const overdue = open.filter(({ dueDate }) => dueDate! < today).length;
  const due = open.filter(({ dueDate }) => dueDate === today).length;
  // Overdue tasks come first: with 2 overdue and 3 due today, only the 2 are mentioned.
  if (overdue > 0) return `你有 ${overdue} 条逾期任务需要关注`;
  return due > 0 ? `今天还有 ${due} 条任务待完成` : '';
}
