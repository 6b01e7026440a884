import { Listeners } from '../../../../base/data/shared/listeners';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import type { Task } from './task';

export const MAX_RUNNING = 2;

/** The tasks of the main process, the one started last at the end. */
class RunningTasks {
  readonly onStart = new Listeners<[task: Task]>();
  /** It has answered, and only its sub-agents are at work. */
  readonly onRest = new Listeners<[task: Task]>();
  /** Its reply is there, or it ended without one: nobody waits for it any more. */
  readonly onDone = new Listeners<[task: Task]>();
  /** Whatever a task, its sub-agents and its MCP servers report, once it is counted. */
  readonly onEvent = new Listeners<[event: AgentProgressEvent, task: Task]>();
  /** It runs no more; `stats.status` and `error` say how it ended. */
  readonly onEnd = new Listeners<[task: Task]>();
  /** Tasks began or ended, are stopped or tried again, or one is being prepared. */
  readonly onChange = new Listeners<[]>();
  list: readonly Task[] = [];
  /** Ends what takes long before a task begins: nothing is sent then. */
  stopPreparing?: () => void;
  /** The one that reports, `/cost` and the like speak of: in focus, or the last one that was. */
  latest?: Task;
  private preparing = false;
  /** Settles once what was sent last is a task, or was refused. */
  prepared: Promise<unknown> = Promise.resolve();

  /** Those that have answered only do their memory work, which holds nobody up. */
  get working(): readonly Task[] {
    return this.list.filter(({ isDone }) => !isDone);
  }

  /** The stop button and remarks are meant for it. */
  get focused(): Task | undefined {
    return this.working.at(-1);
  }

  get isRunning(): boolean {
    return this.working.length > 0;
  }

  /** What waits has to wait. */
  get isBusy(): boolean {
    const { working } = this;
    return this.preparing || working.length === MAX_RUNNING || working.some(({ isResting }) => !isResting);
  }

  /** Conversation, history and folder can't be changed now. */
  get isLocked(): boolean {
    return this.isRunning || this.preparing;
  }

  /** What was sent isn't a task yet: pictures are being read, an archive, or the disk has still to take it. One at a time. */
  get isPreparing(): boolean {
    return this.preparing;
  }

  /** Until `act` has ended nothing else begins or changes the conversation. */
  async prepare<T>(act: () => Promise<T>): Promise<T> {
    this.preparing = true;
    this.onChange.emit();
    const preparation = act();
    this.prepared = preparation.catch(() => {});
    try {
      return await preparation;
    } finally {
      this.preparing = false;
      this.onChange.emit();
    }
  }

  byId(id: string): Task | undefined {
    return this.list.find((task) => task.id === id);
  }

  /** "任务A" or "任务B" while two run, else "". */
  badgeOf(task: Task): string {
    const index = this.working.indexOf(task);
    return this.working.length < 2 || index < 0 ? '' : `任务${'AB'[index]}`;
  }

  add(task: Task): void {
    this.list = [...this.list, task];
    this.latest = task;
    this.onStart.emit(task);
    this.onChange.emit();
  }

  rest(task: Task): void {
    task.isResting = true;
    this.onRest.emit(task);
    this.onChange.emit();
  }

  /** It works itself again. */
  wake(task: Task): void {
    if (!task.isResting) return;
    task.isResting = false;
    this.onChange.emit();
  }

  /** Lets those go on who have waited for it. */
  finish(task: Task): void {
    if (task.isDone) return;
    task.isDone = true;
    this.latest = this.focused ?? task;
    this.onDone.emit(task);
    this.onChange.emit();
  }

  remove(task: Task): void {
    if (!this.list.includes(task)) return;
    this.list = this.list.filter((other) => other !== task);
    this.onEnd.emit(task);
    this.finish(task);
    this.onChange.emit();
  }
}

export const tasks = new RunningTasks();
