import { PRESS_MS } from '../../../../base/dom/page/keys';
import type { ComposerAction } from '../../../../shell/ui/page/conversation/composer';
import { showToast } from '../../../../shell/ui/page/toast';
import { beginsWithFolder, isCommand, isKnown, runCommand } from '../commands/run-command';
import { clearSent, composer, giveContentBack, typedContent } from '../composer/input-box';
import { comingPictures } from '../composer/pictures';
import { answerInWords, isAnswering, isJustAnswered } from '../confirm/cards';
import { queueTask } from './queue';
import { MAX_RUNNING, tasks } from './running-tasks';
import { startTask } from './start-task';
import { stopTask } from './stop-task';
import { type TaskContent, textOnly } from './task';
import { addRemark } from './waiting';

const STOPPED = 'Agent 已取消。输入框已保留，可以修改后重新发送。';

/** Pictures and quotes are no remark: they go out as a task of their own. */
const carriesMore = ({ pictures, quotes }: TaskContent): boolean => pictures.length > 0 || quotes.length > 0;

let waitsForPictures = false;

/** Enter, or the button beside the box. */
export function submit(event?: Event): void {
  const coming = comingPictures();
  const isStop = event?.type === 'click' && nextAction().stops;
  if (coming && !isStop) {
    // Enter once more is impatience.
    if (!waitsForPictures)
      void coming.finally(() => {
        waitsForPictures = false;
        submitRest(event);
      });
    waitsForPictures = true;
    return;
  }
  if (tasks.stopPreparing) {
    // Enter once more is impatience.
    if (event?.type === 'click') tasks.stopPreparing();
    return;
  }
  const content = typedContent();
  if (!content.text && !carriesMore(content)) {
    if (!isJustAnswered()) stopFocused();
  } else if (isCommand(content.text)) void obey(content.text);
  else handOver(content);
}

/** What has waited to be sent. Whoever has taken it away meanwhile doesn't want to stop anything. */
function submitRest(event?: Event): void {
  const content = typedContent();
  if (content.text || carriesMore(content)) submit(event);
}

/** To the agent. */
function handOver(content: TaskContent): void {
  const { focused, working } = tasks;
  if (isAnswering() && !carriesMore(content)) {
    clearSent(content);
    answerInWords(content.text);
  } else if (focused && !focused.isResting && !carriesMore(content)) {
    addRemark(content.text, focused);
    clearSent(content);
  } else void send(content, working.length === MAX_RUNNING ? queueTask : startTask);
}

async function obey(command: string): Promise<void> {
  if (!isKnown(command) && (await beginsWithFolder(command))) return handOver(typedContent());
  clearSent(textOnly(command));
  let rest = command;
  try {
    rest = await runCommand(command);
  } finally {
    giveContentBack(textOnly(rest));
  }
}

type Take = (content: TaskContent) => Promise<boolean>;

/** On its way to become a task. `isSent`: false when it was refused. */
let underWay: { text: string; isSent: Promise<boolean> } | undefined;
let hasNext = false;
let stoppedAt = Number.NEGATIVE_INFINITY;

async function send(content: TaskContent, take: Take): Promise<void> {
  // The next press that stops something means this.
  stoppedAt = Number.NEGATIVE_INFINITY;
  if (tasks.isPreparing) return sendNext(content);
  const isSent = take(content).then((isTaken) => {
    if (isTaken) clearSent(content);
    return isTaken;
  });
  underWay = { text: content.text, isSent };
  await isSent.finally(() => {
    underWay = undefined;
  });
}

/** An earlier text is under way, or the conversation is being changed: what stands in the box by then follows. */
async function sendNext({ text }: TaskContent): Promise<void> {
  // Enter once more is impatience.
  if (hasNext || underWay?.text === text) return;
  hasNext = true;
  if (!underWay) showToast('前面的对话还在处理，好了就发送', 'info');
  const isFree = await (underWay?.isSent ?? tasks.prepared.then(() => true)).catch(() => false);
  hasNext = false;
  if (isFree) submitRest();
}

/** Esc in the box. false: nothing runs. */
export function stopFocused(): boolean {
  if (!tasks.isLocked) return false;
  // The second of two quick presses doesn't mean the task that begins in the place of the first.
  const isSecond = performance.now() - stoppedAt < PRESS_MS;
  stoppedAt = performance.now();
  if (isSecond) return true;
  // Whoever stops what they have just sent means that, also when it isn't a task yet.
  if (tasks.stopPreparing) tasks.stopPreparing();
  else void tasks.prepared.then(() => stopTask(tasks.focused, STOPPED));
  return true;
}

/** What `submit` would do now. */
export function nextAction(): ComposerAction {
  if (tasks.stopPreparing) return { label: '停止', title: '不再等图片识别，内容留在输入框里', stops: true };
  if (isAnswering() && !carriesMore(typedContent())) return { label: '回答', title: '回答 Lorwen 的问题' };
  const isForNew = composer.text && tasks.focused?.isResting;
  if (!tasks.isRunning || isForNew || carriesMore(typedContent())) return { label: '发送', title: '发送' };
  if (composer.text) return { label: '插话', title: '排队插话，当前任务结束后自动发送' };
  return { label: '停止', title: '停止当前任务', stops: true };
}
