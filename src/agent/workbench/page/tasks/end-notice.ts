/*
 * Shows a notice when a task ends while the user looks elsewhere, unless the task was stopped;
 * clicking it opens the agent page.
 */
import { cutText } from '../../../../base/data/shared/text';
import { showNotice } from '../../../../shell/ui/page/notices';
import { Router } from '../../../../shell/ui/page/router';
import { composer } from '../composer/input-box';
import { tasks } from './running-tasks';
import { askedText, type Task } from './task';

const MAX_TASK = 60;

/** Whoever looks elsewhere hears that a task has ended. */
export function tellEnds(): void {
  tasks.onDone.add((task) => {
    if (!task.isStopped) tellElsewhere(task.hasReply ? 'Lorwen 做完了' : 'Lorwen 停下来了，没有做完', task);
  });
}

export function tellElsewhere(title: string, { facts }: Task): void {
  // offsetParent is null while the input box is hidden by display: none, so a focused window
  // showing another page still gets the notice.
  const isInSight = document.hasFocus() && composer.box.offsetParent !== null;
  if (isInSight) return;
  void showNotice(title, cutText(askedText(facts.content), MAX_TASK, '…'), () => Router.navigateTo('agent'));
}
