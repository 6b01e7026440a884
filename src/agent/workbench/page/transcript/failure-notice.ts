/*
 * Builds the notice for a task that wasn't finished, with one button that either resumes the task
 * or repeats it. Whether an archive of its progress can be read decides between the two. That
 * answer comes later, so the button is labelled as a retry at first, and an early click waits for
 * the same promise. A start of this task by another route removes the button too.
 */
import { cutText } from '../../../../base/data/shared/text';
import { el } from '../../../../base/dom/page/elements';
import { messageElement } from '../../../../shell/ui/page/conversation/message';
import { Router } from '../../../../shell/ui/page/router';
import { textButton } from '../../../../shell/ui/page/text-button';
import { showToast } from '../../../../shell/ui/page/toast';
import { clearSent, composer, typedContent } from '../composer/input-box';
import { interruptedOf, readArchive } from '../tasks/interrupted';
import { leftTasks } from '../tasks/left-tasks';
import { isReturnedPrompt, withdrawPrompt } from '../tasks/returned-prompt';
import { tasks } from '../tasks/running-tasks';
import { startTask } from '../tasks/start-task';
import { submit } from '../tasks/submit';
import type { Task } from '../tasks/task';

const SUMMARY_LENGTH = 120;

/** Says why a task wasn't finished, and offers to go on with it, or to begin it anew. Stored nowhere. */
export function failureNotice(task: Task): HTMLElement {
  const reason = task.error?.trim() || '未知原因';
  // The summary is the first line, shortened. For a reason of two lines, "A" and "B", it is "A",
  // which differs from the reason, so a button for the details follows; one short line gets none.
  const summary = cutText(reason.split('\n')[0]!, SUMMARY_LENGTH, '…');
  const hasProgress = readArchive(task.id, task.facts.conversation).then((archive) => archive !== null);
  const again = textButton('重试', async () => {
    if (tasks.isLocked) showToast('Agent 正在运行中，请等待完成', 'warning');
    else if (await ((await hasProgress) ? goOn(task) : retry(task))) again.remove();
  });
  void hasProgress.then((isThere) => {
    if (isThere) again.textContent = '继续';
  });
  // Whatever goes on with it, it goes on once.
  const leave = tasks.onStart.add(({ id }) => {
    if (id !== task.id) return;
    again.remove();
    leave();
  });
  const parts = [el('b', {}, '任务未完成'), el('p', {}, summary)];
  const settings = textButton('检查模型设置', () => Router.navigateTo('settings', 'models'));
  const waysOn = [...(reason === summary ? [] : details(reason)), again, ...(task.end === 'refused' ? [settings] : [])];
  return messageElement('notice', undefined, ...parts, ...waysOn);
}

function details(reason: string): HTMLElement[] {
  const whole = el('pre', { hidden: true }, reason);
  const flip = (): void => {
    whole.hidden = !whole.hidden;
    button.textContent = whole.hidden ? '详情' : '收起';
  };
  const button = textButton('详情', flip, 'btn-quiet');
  return [button, whole];
}

/** What the user has typed since then is said to it. */
async function goOn(task: Task): Promise<boolean> {
  const typed = typedContent();
  // A prompt that was put back into the box is the task's own text and nothing new to say, so it
  // is left out while the rest of the typed content stays. With no text left, 继续 is sent.
  const said = isReturnedPrompt() ? { ...typed, text: '' } : typed;
  if (!(await startTask({ ...said, text: said.text || '继续' }, { earlier: interruptedOf(task) }))) return false;
  // Cleared after a successful start, so that a refused one leaves the typed content in the box.
  clearSent(said);
  return true;
}

/** What the user has typed since then goes before. */
async function retry({ id, facts }: Task): Promise<boolean> {
  if (composer.text && !isReturnedPrompt()) {
    submit();
    return true;
  }
  if (!(await startTask(facts.content, { earlier: null }))) return false;
  // The returned prompt and the stored remains are given up once the new start has succeeded;
  // before that they are still needed.
  withdrawPrompt(id);
  await leftTasks.drop(id);
  return true;
}
