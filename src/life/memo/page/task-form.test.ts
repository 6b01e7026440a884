// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { addedTask } from '../shared/tasks';
import { bindTaskForm, editTask } from './task-form';

test('what the phone changes in a task while its form is open stays, unless it is changed here, too', async () => {
  const markup = readFileSync(join(import.meta.dirname, 'page.html'), 'utf8');
  // What is inside a template is not part of the document: it has to be appended before
  // bindTaskForm looks for its fields.
  for (const { content } of new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('template'))
    document.body.append(content);
  bindTaskForm(
    () => 'daily',
    () => {},
  );
  const task = addedTask([], { text: '交房租', period: 'monthly', dueDate: '2026-12-31', priority: 'high' }, 1);
  await Store.save('tasks', [task]);
  editTask(task.id);
  // This plays the phone: it changes text, date and time behind the open form.
  await Store.save('tasks', [{ ...task, text: '房租', dueDate: '2027-01-05', time: '20:00' }]);
  document.querySelector<HTMLInputElement>('#task-text')!.value = '交房租和水费';
  document.querySelector<HTMLElement>('#task-add-btn')!.click();
  // The click doesn't wait for the saving, so the store is polled. The text was changed on both
  // sides and the form wins; date and time keep the phone's values, and the priority nobody
  // touched stays high.
  await expect
    .poll(() => Store.load('tasks'))
    .toMatchObject([{ text: '交房租和水费', dueDate: '2027-01-05', time: '20:00', priority: 'high' }]);
});
