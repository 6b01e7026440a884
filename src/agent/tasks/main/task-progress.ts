import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import type { Runtime } from '../../tools/main/runtime';
import { FileChanges } from './file-changes';
import { logAgentProgress, type ProgressSource } from './progress-log';
import type { RunningTask } from './running-task';
import type { TaskHost } from './task-host';
import { appendToTimeline } from './timeline';

/** Carries what a task, its sub-agents and its MCP servers tell to the windows, the log and the task's journal. */
export class TaskProgress {
  readonly changes: FileChanges;
  private startedAt = 0; // ms

  constructor(
    private readonly context: MainContext,
    private readonly host: TaskHost,
    private readonly task: RunningTask,
  ) {
    this.changes = new FileChanges(task.request.workDir);
  }

  /** Of the task itself. `logged`: the same as it may stand in files. */
  readonly own = (event: AgentProgressEvent, logged: AgentProgressEvent): Promise<void> => {
    const counted = this.changes.onEvent(event);
    if (event.type === 'complete') this.task.isAnswered = true;
    if (event.type === 'start') this.startedAt = this.context.now().getTime();
    const added = event.type === 'complete' ? this.outcome() : {};
    const kept = this.forward({ ...event, ...added }, { ...logged, ...added }, this.task.runtime);
    if (kept) appendToTimeline(this.context, kept);
    return counted;
  };

  readonly ofSubAgent = (
    event: AgentProgressEvent,
    logged: AgentProgressEvent,
    runtime: Runtime | undefined,
  ): Promise<void> => {
    const counted = this.changes.onEvent(event);
    this.forward(event, logged, runtime, 'subagent');
    return counted;
  };

  /** `isNews`: the user hasn't heard of this server's state yet. */
  ofMcp(event: AgentProgressEvent, isNews: boolean): void {
    if (isNews) this.host.broadcast({ ...event, taskId: this.task.id });
    logAgentProgress(this.context.log, event, 'mcp');
  }

  private outcome() {
    const elapsedMs = this.context.now().getTime() - this.startedAt;
    return { ...(this.startedAt > 0 && { elapsedMs }), filesChanged: this.changes.summary() };
  }

  /** Gives the event as files may keep it; null when it comes from a run that was replaced. */
  private forward(
    event: AgentProgressEvent,
    logged: AgentProgressEvent,
    runtime: Runtime | null | undefined,
    source?: ProgressSource,
  ): AgentProgressEvent | null {
    if (this.host.isReplaced(this.task)) return null;
    const taskId = this.task.id;
    const sent = { ...event, taskId };
    this.host.cards.follow(sent, runtime);
    this.host.broadcast(sent);
    const kept = { ...logged, taskId };
    logAgentProgress(this.context.log, kept, source);
    return kept;
  }
}
