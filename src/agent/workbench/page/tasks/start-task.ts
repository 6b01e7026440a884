import { randomText } from '../../../../base/data/shared/ids';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { AgentProcessEntry } from '../../../../shell/store/shared/records';
import { withQuotes } from '../../../../shell/ui/page/conversation/quotes';
import { showToast } from '../../../../shell/ui/page/toast';
import { stepsOf } from '../../shared/completed-work';
import { recordOfTask, saidSince } from '../../shared/left-tasks';
import { activeModel } from '../composer/model-choice';
import { conversation } from '../conversations/conversation';
import { changeSession, IN_USE } from '../conversations/sessions';
import { replaceWorkspace } from '../workspace/choose';
import { skillTask } from '../workspace/skills';
import { workspace } from '../workspace/workspace';
import { beginWaiting, changeRecord, storeMore, storeTask } from './entries';
import { type Beginning, goesOnWith, goOnWith, type Interrupted, newFor, readArchive } from './interrupted';
import { leftTasks } from './left-tasks';
import { describePictures, lookAgain, seesPictures } from './pictures';
import { taskOfReturned, withdrawPrompt } from './returned-prompt';
import { runTask } from './run-task';
import { MAX_RUNNING, tasks } from './running-tasks';
import { stopTask } from './stop-task';
import { askedText, Task, type TaskContent } from './task';

interface StartOptions {
  /** A task that has waited stands in the conversation already. */
  waiting?: AgentProcessEntry;
  /** Goes on with this one, or with none, whatever the text says. */
  earlier?: Interrupted | null;
  /** From the card of an interrupted task. */
  isRestored?: boolean;
}

/** `added`: what of it an earlier task that goes on hasn't been given. */
interface Given {
  content: TaskContent;
  /** Where it works, whichever folder the disk has as the chosen one. */
  folder: string;
  added: TaskContent;
  description: string;
  /** Its message stands in the conversation. */
  isRepeated: boolean;
}

/**
 * The one way in which tasks begin. The box isn't touched: whoever took the content from there empties it once this gives
 * true. false: refused, and the user was told; the content is to be given back.
 */
export async function startTask(content: TaskContent, options: StartOptions = {}): Promise<boolean> {
  if (tasks.isPreparing) return false;
  const isStarted = await tasks.prepare(() => prepare(content, options));
  // Nothing can be chosen while a task is being prepared.
  if (!isStarted && workspace.path && !(await isThere(workspace.path))) void replaceWorkspace(workspace.path);
  return isStarted;
}

/** Who can't tell lets the task find out. */
const isThere = (path: string): Promise<boolean> =>
  bridge!.ipc.invoke('agent-is-workspace-there', path).catch(() => true);

async function prepare(content: TaskContent, options: StartOptions): Promise<boolean> {
  // Whoever has just clicked another conversation means that one.
  await conversation.opened;
  const { earlier = options.waiting ? null : earlierTask(content.text) } = options;
  const folder = earlier?.workspace ?? options.waiting?.waits?.workspace ?? workspace.path;
  if (!folder) {
    showToast('请先选择工作区：点击上方徽章或输入 /workspace', 'warning');
    return false;
  }
  if (!(await isThere(folder))) {
    if (folder !== workspace.path) showToast(`这个任务的文件夹「${folder}」不在了，没法接着做`, 'warning');
    return false;
  }
  workspace.path = folder;
  if (!earlier) await noteWorkCutOff();
  const added = earlier ? newFor(earlier, content) : content;
  const isNew = !earlier && !options.waiting && added.pictures.length === 0;
  const description =
    isNew && !seesPictures(activeModel()) ? await lookAgain(content.text) : await describePictures(added.pictures);
  if (description === null) return false;
  const archive = earlier && (await readArchive(earlier.id, conversation.id));
  // The main process has no third place, also for memory work.
  if (tasks.list.length === MAX_RUNNING) await stopTask(tasks.list.find(({ isDone }) => isDone));
  const { entries } = conversation;
  const since = earlier ? saidSince(entries, earlier.id) : '';
  const goOn = earlier && ((asked: string) => goOnWith(earlier, archive, { content: added, asked, since }));
  // Whoever asks for the same once more finds their message in the conversation.
  const isAsked = earlier?.typed.trim() === content.text && recordOfTask(entries, earlier.id) !== undefined;
  const isRepeated = isAsked && added.pictures.length + added.quotes.length === 0;
  return begin({ content, folder, added, description, isRepeated }, options, goOn);
}

/** The unfinished task that a text means: that of its own prompt in the box, or the one that stands right above it. */
function earlierTask(text: string): Interrupted | null {
  const { cutOffHere, stopped } = leftTasks;
  const left = [...cutOffHere, ...(stopped?.workspace === workspace.path ? [stopped] : [])];
  const meant = left.find((task) => isNewest(task) && goesOnWith(text, task));
  const earlier = taskOfReturned(text) ?? meant;
  return earlier && !tasks.byId(earlier.id) ? earlier : null;
}

/** What a task had done when the application ended stands in its archive alone; whatever is asked next may be about it. */
async function noteWorkCutOff(): Promise<void> {
  for (const { id } of leftTasks.cutOffHere) {
    const record = recordOfTask(conversation.entries, id);
    if (!record || record.steps.length > 0) continue;
    const archive = await readArchive(id, conversation.id);
    if (archive) changeRecord(record, { steps: stepsOf(archive.messages) });
  }
}

/** Whether nothing was said since the task was asked for or stopped. An older one goes on by its card alone. */
function isNewest(task: Interrupted): boolean {
  const { entries, messages } = conversation;
  const last = messages.findLast(({ role }) => role !== 'system');
  if (!last) return true;
  const work = entries[entries.indexOf(last) + 1];
  const isOwn = work?.type === 'process' && work.messageId === task.id;
  return isOwn || (task.stoppedAt ?? 0) >= last.timestamp;
}

/** false: the disk didn't take its message. */
async function begin(
  { content, folder, added, description, isRepeated }: Given,
  { waiting, isRestored }: StartOptions,
  goOn: ((asked: string) => Beginning) | null,
): Promise<boolean> {
  const shown = withQuotes(askedText(content), content.quotes);
  const task = withQuotes(skillTask(content.text) ?? askedText(content), added.quotes);
  const behind = description && `\n\n${description}`;
  const asked = task + behind;
  const { id, typed, prompt, steps, request } = goOn?.(asked) ?? beginAnew(content.text, asked);
  const about = { prompt, messageId: id };
  const { pictures } = content;
  const record = waiting
    ? beginWaiting(waiting, about)
    : isRepeated
      ? await storeMore(about)
      : await storeTask({ content: shown + behind, displayContent: shown, pictures }, about);
  if (!record) return false;
  const pasted = description ? [] : added.pictures.map(({ dataUrl, mediaType }) => ({ dataUrl, mediaType }));
  const images = [...request.images, ...pasted];
  const place = { conversation: conversation.id, workspace: folder };
  const started = new Task({
    ...place,
    id,
    record,
    steps,
    images,
    content: { ...content, text: typed },
    isRestored,
  });
  withdrawPrompt(id);
  changeSession(conversation.id, { ...IN_USE, lastActiveAt: new Date().toISOString() });
  tasks.add(started);
  void runTask(started, { ...request, images });
  return true;
}

const beginAnew = (typed: string, asked: string): Beginning => ({
  id: `msg_${Date.now()}_${randomText(6)}`,
  typed,
  prompt: asked,
  steps: [],
  request: { prompt: asked, images: [] },
});
