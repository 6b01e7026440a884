/*
 * Keeps one line on the page about what the running tasks do at the moment. An event of a task
 * becomes a text, which `hear` stores under that task and moves to the end of the map; `draw`
 * takes the last entry, unless a task is still being prepared. Drawings are gathered to one per
 * frame, and while the shown entry has `runs`, an interval redraws it to count the seconds.
 */
import { html, nothing, render } from 'lit-html';
import { byId } from '../../../../base/dom/page/elements';
import { oncePerFrame } from '../../../../base/dom/page/once-per-frame';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { type ProgressText, progressText, THINKS } from '../../shared/progress-text';
import { tasks } from '../tasks/running-tasks';
import type { Task } from '../tasks/task';

interface Progress extends ProgressText {
  since: number;
  /** "第 3/200 步 · " */
  step: string;
}

/** By task, the one that has reported last at the end. */
const progress = new Map<Task, Progress>();
const PREPARES: Progress = { text: '正在识别图片…', thinks: true, since: 0, step: '' };
let clock: ReturnType<typeof setInterval> | undefined;
const drawSoon = oncePerFrame(draw);

export function initProgressLine(): void {
  tasks.onEvent.add(hear);
  tasks.onEnd.add((task) => {
    progress.delete(task);
    drawSoon();
  });
  tasks.onChange.add(drawSoon);
}

function hear(event: AgentProgressEvent, task: Task): void {
  const isOwn = !event.agentId;
  if (isOwn && (event.type === 'error' || event.type === 'confirm_timeout')) progress.delete(task);
  // An event without a text of its own leaves the entry as it was, unless that entry has `waits`:
  // then THINKS takes its place. A stopped task gets no new entry.
  const next = task.isStopped ? null : (progressText(event) ?? (progress.get(task)?.waits && THINKS));
  if (next) show(task, next, stepAt(event, isOwn));
  drawSoon();
}

/**
 * The default for `step` is read from the old entry before the body deletes it.
 */
function show(task: Task, next: ProgressText, step = progress.get(task)?.step ?? ''): void {
  // Setting a key again would leave it at its old place in the Map; deleting it first puts it at
  // the end, where `draw` looks.
  progress.delete(task);
  progress.set(task, { ...next, since: Date.now(), step });
}

/** Undefined: still the same step. */
function stepAt(event: AgentProgressEvent, isOwn: boolean): string | undefined {
  // The turns of a sub-agent don't touch the step shown for its task.
  if (!isOwn) return undefined;
  if (event.type === 'turn_start') return `第 ${event.turns}/${event.maxTurns} 步 · `;
  return ['answer', 'complete', 'start'].includes(event.type) ? '' : undefined;
}

function draw(): void {
  const line = byId('agent-progress')!;
  const [task, now] = tasks.stopPreparing ? [undefined, PREPARES] : ([...progress].at(-1) ?? []);
  line.hidden = !now;
  if (!now?.runs) clearInterval(clock);
  // A running clock is kept over redraws. Once it is cleared it must also be forgotten, or the
  // next run would take the dead one for a live one.
  clock = now?.runs ? (clock ?? setInterval(draw, 1000)) : undefined;
  // What fades out keeps its words.
  if (!now) return;
  const { text, thinks, step, runs, since } = now;
  // 2,700 ms give 2; below one second it is 0, and no time is drawn.
  const seconds = runs ? Math.floor((Date.now() - since) / 1000) : 0;
  const badge = task ? tasks.badgeOf(task) : '';
  render(
    html`<i class="agent-inline-dot"></i>${badge ? html`<span class="agent-badge">${badge}</span>` : nothing}
      <span class="agent-inline-text">${step}${text}</span>
      ${seconds > 0 ? html`<time aria-hidden="true">· ${seconds}s</time>` : nothing}
      ${thinks ? html`<span class="ai-dots"><i></i><i></i><i></i></span>` : nothing}`,
    line,
  );
}
