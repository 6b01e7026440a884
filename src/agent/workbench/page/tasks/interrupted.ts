import { bridge } from '../../../../shell/bridge/page/bridge';
import type { AgentRunRequest } from '../../../../shell/bridge/shared/types';
import type { AgentProcessStep, Ms } from '../../../../shell/store/shared/records';
import { completedWork } from '../../shared/completed-work';
import { isBareContinuation, isContinuation } from '../../shared/continuing';
import { skillTask } from '../workspace/skills';
import type { Asked } from './request';
import { askedText, type Task, type TaskContent } from './task';

type Resume = NonNullable<AgentRunRequest['resume']>;

/** A task that was stopped, has failed or was cut off, and can be gone on with. */
export interface Interrupted {
  id: string;
  /** What the user had typed. */
  typed: string;
  /** All that the model was asked. */
  prompt: string;
  workspace: string | null;
  steps: readonly AgentProcessStep[];
  /** Pictures that went out with it, as long as they are kept. */
  images?: AgentRunRequest['images'];
  /** What the user gave with the text, likewise. */
  pictures?: TaskContent['pictures'];
  quotes?: TaskContent['quotes'];
  stoppedAt?: Ms;
}

export const interruptedOf = ({ facts, record, steps }: Task): Interrupted => ({
  id: facts.id,
  typed: askedText(facts.content),
  prompt: record.prompt,
  workspace: facts.workspace,
  steps,
  images: facts.images,
  pictures: facts.content.pictures,
  quotes: facts.content.quotes,
});

/** Whether this text asks to go on with the task. */
export const goesOnWith = (text: string, task: Interrupted): boolean =>
  isContinuation(text) || text === task.typed.trim();

/** What of it the task wasn't given before. */
export function newFor({ pictures = [], quotes = [] }: Interrupted, content: TaskContent): TaskContent {
  const known: readonly unknown[] = [...pictures, ...quotes];
  const isNew = (one: unknown): boolean => !known.includes(one);
  return { ...content, pictures: content.pictures.filter(isNew), quotes: content.quotes.filter(isNew) };
}

/** Whether more is asked for than to go on. */
function addsToIt({ text, pictures, quotes }: TaskContent, { typed }: Interrupted): boolean {
  if (pictures.length > 0 || quotes.length > 0) return true;
  return !isBareContinuation(text) && (text !== typed.trim() || isContinuation(text));
}

/** The model's side of the task as it was after its last whole turn; null: the main process has none. */
export async function readArchive(taskId: string, sessionId: string): Promise<Resume | null> {
  const answer = await bridge!.ipc.invoke('agent-read-session-archive', taskId).catch(() => null);
  if (!answer?.success || answer.messages.length === 0) return null;
  const { meta, messages, turns } = answer;
  return { taskId, messages, turns: turns || 0, prompt: meta.prompt, sessionId };
}

export async function discardArchive(taskId: string): Promise<void> {
  await bridge!.ipc
    .invoke('agent-discard-session-archive', taskId)
    .catch((error) => console.warn('[Agent] 删除存档失败:', error));
}

const DONE_BEFORE =
  '【任务恢复提示】本次任务此前已中断，以下操作已经完成。请勿重复执行这些操作，请直接基于这些结果继续完成剩余步骤：';
const LEFT_TO_DO = '【剩余工作提示】请继续完成上述原任务目标中尚未执行的部分，不要重复任何已完成的操作。';
const RULE =
  '【恢复任务强制规则】如果用户消息包含【任务恢复提示】，说明任务此前已中断，提示中列出的操作已经完成。你必须严格基于这些已完成结果继续，严禁重新执行任何已完成的操作（包括重新读取文件、重新创建已存在的文件、重新执行命令）。只执行剩余未完成的步骤。';

/** A task without an archive is told what it has done. */
function goOnByPrompt(prompt: string, steps: readonly AgentProcessStep[]): Pick<Asked, 'prompt' | 'rule'> {
  const done = completedWork(steps);
  return done ? { prompt: [prompt, DONE_BEFORE, done, LEFT_TO_DO].join('\n\n'), rule: RULE } : { prompt };
}

/** How a task begins: what the user is taken to have typed, all that it is about, and what the model is told now. */
export interface Beginning {
  id: string;
  typed: string;
  prompt: string;
  steps: readonly AgentProcessStep[];
  request: Asked & { images: NonNullable<AgentRunRequest['images']> };
}

/** What was quoted and shown with the first text stays with it, whether the new one takes its place or follows. */
function withMore({ typed, prompt }: Interrupted, text: string, asked: string): string {
  const first = `\n\n${skillTask(typed) ?? typed.trim()}`;
  const whole = `\n\n${prompt}`;
  if (!text.startsWith(typed.trim()) || !whole.includes(first)) return `${prompt}\n\n${asked}`;
  return whole.replace(first, () => `\n\n${asked}`).slice(2);
}

const GO_ON = '现在接着做原来的任务。';

/** `asked` is the whole text of `content`; `since` is what was said after the task had stopped. */
export function goOnWith(
  task: Interrupted,
  archive: Resume | null,
  { content, asked, since }: { content: TaskContent; asked: string; since: string },
): Beginning {
  const adds = addsToIt(content, task);
  const known = { id: task.id, typed: adds ? content.text : task.typed };
  if (archive) {
    const told = adds ? asked : since ? GO_ON : archive.prompt;
    const request = { prompt: [since, told].filter(Boolean).join('\n\n'), resume: archive, images: [] };
    return { ...known, prompt: task.prompt, steps: [], request };
  }
  const prompt = adds ? withMore(task, content.text, asked) : task.prompt;
  const request = { ...goOnByPrompt(prompt, task.steps), images: task.images ?? [] };
  return { ...known, prompt, steps: task.steps, request };
}
