import { randomText } from '../../../base/data/shared/ids';
import { errorMessage } from '../../../base/data/shared/objects';
import { kindOf } from '../../../base/files/main/entry-kind';
import { notDone } from '../../../shell/bridge/shared/failures';
import type {
  AgentConfirmAnswer,
  AgentProgressEvent,
  AgentRunRequest,
  AgentRunResult,
  GrantCategory,
  Success,
} from '../../../shell/bridge/shared/types';
import type { HostWindow } from '../../../shell/host/main/host';
import type { MainContext } from '../../../shell/start/main/context';
import { isGrantCategory } from '../../loop/shared/grants';
import { approveRunWorkspace } from '../../security/main/workspace-trust';
import { OpenCards } from './open-cards';
import { RunningTask } from './running-task';

const MAX_TASKS = 2;
const NOTHING_RUNS = '没有正在运行的 Agent';

/** A folder that was renamed or deleted is never made anew. */
export const isWorkspaceThere = (path: string): boolean => kindOf(path) === 'folder';

/** The tasks that the user has started, and all that reaches them from the windows. */
export class TaskHost {
  readonly running = new Map<string, RunningTask>();
  readonly cards = new OpenCards();
  /** The workspace of the latest task. */
  workDir: string | null = null;
  /** What tasks answered, and how they ended, while the main window couldn't hear it. */
  private unheard: AgentProgressEvent[] = [];
  private isPageLoading = false;

  constructor(private readonly context: MainContext) {
    const leavePage = (): void => {
      this.isPageLoading = true;
      for (const task of this.running.values()) task.withdrawGrants();
    };
    context.life.mainWindow?.on('start-loading', leavePage);
    context.life.pageLeaves.add(leavePage);
  }

  /** Settles when the run has ended. What is refused leaves the others alone. */
  async run(request: AgentRunRequest): Promise<AgentRunResult | { success: false; error: string }> {
    // Nothing waits before the task has its place: two requests never get the same one.
    const id = request.startMessageId || `task_${this.context.now().getTime()}_${randomText(6)}`;
    const refusal = this.refusalOf(id, request);
    if (refusal) return { success: false, error: refusal };
    const task = new RunningTask(id, request);
    this.running.set(id, task);
    this.workDir = request.workDir;
    const endTask = this.context.life.tasks.begin();
    try {
      approveRunWorkspace(request.workDir);
      const { runTask } = await import('./engine');
      return await runTask(this.context, this, task);
    } catch (error) {
      this.context.log.error('[agent-run] 任务执行异常', error);
      return { ...notDone(error), turns: 0, elapsedTime: 0 };
    } finally {
      this.leave(task);
      endTask();
    }
  }

  private refusalOf(id: string, { workDir }: AgentRunRequest): string | null {
    if (this.running.has(id)) return '这个任务已经在运行了';
    if (this.running.size >= MAX_TASKS) return `已有 ${MAX_TASKS} 个任务在并行运行，请等待其中一个完成或取消后再发送`;
    if (typeof workDir !== 'string' || !workDir) return '请先选择一个工作区文件夹';
    return isWorkspaceThere(workDir) ? null : `工作区文件夹「${workDir}」不在了，请重新选择一个`;
  }

  /** Whether a task was stopped and goes on under the same id: what the old run still says means nothing any more. */
  isReplaced(task: RunningTask): boolean {
    return (this.running.get(task.id) ?? task) !== task;
  }

  leave(task: RunningTask): void {
    task.end();
    if (this.running.get(task.id) === task) this.running.delete(task.id);
    if (task.runtime) this.cards.forget(task.runtime);
  }

  /** Of the running tasks; nobody else touches them. */
  get archiveNames(): ReadonlySet<string> {
    return new Set([...this.running.values()].map(({ archiveName }) => archiveName));
  }

  broadcast(event: AgentProgressEvent): void {
    const isLasting = !event.agentId && ['answer', 'complete', 'error', 'stats'].includes(event.type);
    if (isLasting && this.isPageLoading) this.unheard.push(event);
    this.context.bridge.broadcast('agent-progress', event);
  }

  /** A main window that asks has just loaded: it gets what it could not hear, behind the answer. */
  state(asker: HostWindow): { running: boolean; tasks: string[] } {
    const isMain = asker === this.context.life.mainWindow;
    const waiting = isMain ? [...this.cards.events, ...this.unheard] : [];
    const ended = isMain ? this.unheard.map(({ taskId }) => taskId!) : [];
    if (isMain) {
      this.unheard = [];
      this.isPageLoading = false;
    }
    setImmediate(() => {
      for (const event of waiting) this.context.bridge.send(asker, 'agent-progress', event);
    });
    const tasks = [...new Set([...this.running.keys(), ...ended])];
    return { running: tasks.length > 0, tasks };
  }

  /** Ends the memory work of tasks that have answered: the next one takes it up. Settles when nothing is left of them. */
  async giveWay(): Promise<void> {
    const tasks = [...this.running.values()];
    if (!tasks.every(({ isAnswered }) => isAnswered)) return;
    for (const task of tasks) task.stop();
    await this.context.life.tasks.ended();
  }

  /** Ends the memory work about a conversation that is deleted. Settles when nothing of it is written any more. */
  async forgetConversation(sessionId: string): Promise<void> {
    const tasks = [...this.running.values()].filter(
      ({ isAnswered, request }) => isAnswered && request.sessionId === sessionId,
    );
    for (const task of tasks) task.stop();
    await Promise.all(tasks.map(({ ended }) => ended));
  }

  cancel(taskId?: string | null): { success: boolean; message: string } {
    const tasks = [...this.running.values()].filter(({ id }) => !taskId || id === taskId);
    if (tasks.length === 0) return { success: false, message: NOTHING_RUNS };
    for (const task of tasks) {
      task.stop();
      this.leave(task);
    }
    this.context.bridge.send(this.context.life.mainWindow, 'agent-cancel-ack', { taskId: taskId || null });
    return { success: true, message: taskId ? 'Agent 已取消' : '已取消全部运行中的 Agent' };
  }

  confirm({ confirmed, confirmId, grantSession, ...given }: AgentConfirmAnswer): { success: boolean; error?: string } {
    const latest = [...this.running.values()].at(-1);
    if (!confirmId && !latest) return { success: false, error: NOTHING_RUNS };
    const runtime = confirmId ? this.cards.take(confirmId) : latest!.runtime;
    if (!runtime) return { success: false };
    if (!confirmId) this.cards.forget(runtime);
    runtime.resolveConfirmation(confirmed === true, { grantSession, ...given });
    // What a sub-agent was allowed, its task and the other one may do, too.
    if (confirmed === true && isGrantCategory(grantSession))
      for (const task of this.running.values()) if (task.runtime !== runtime) task.grant(grantSession, true);
    return { success: true };
  }

  askAgain(): void {
    for (const task of this.running.values()) task.askAgain();
  }

  setPermission(category: GrantCategory, granted: boolean): Success {
    if (this.running.size === 0) return { success: false, error: NOTHING_RUNS };
    for (const task of this.running.values()) task.grant(category, granted);
    return { success: true };
  }

  /** Whatever the system around them has become, long tasks go on with the present state. For the hour when nobody works. */
  async dailyStateRefresh(): Promise<void> {
    const { log } = this.context;
    for (const { runtime } of [...this.running.values()]) {
      if (!runtime) continue;
      if (runtime._running) log.info('[fresh-compact] 任务运行中，跳过本次每日刷新');
      else if (!runtime.shouldRefreshCompact()) log.info('[fresh-compact] 系统状态未变，无需刷新');
      else
        try {
          const { ok, reason } = await runtime.refreshCompact('每日凌晨 4 点状态刷新');
          log.info(`[fresh-compact] ${ok ? '刷新完成' : `刷新跳过：${reason}`}`);
        } catch (error) {
          log.warn('[fresh-compact] 刷新失败:', errorMessage(error));
        }
    }
  }
}
