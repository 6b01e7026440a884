import type {
  AgentConfirmAnswer,
  AgentProgressEvent,
  AgentRunRequest,
  AgentRunResult,
  ModelMessage,
  ResumableSession,
} from '../../src/shell/bridge/shared/types';
import type { MainContext } from '../../src/shell/start/main/context';
import type { StoreKey, StoreValue } from '../../src/shell/store/shared/keys';

export const SESSION = 'session_1';
/** A conversation, a folder and a model: a task can begin at once. */
export const DATA: { [K in StoreKey]?: StoreValue<K> } = {
  agentCurrentSession: SESSION,
  agentSessions: {
    [SESSION]: {
      id: SESSION,
      name: '会话 1',
      isNamed: true,
      messageCount: 0,
      permissions: {},
      createdAt: '2026-01-01T00:00:00.000Z',
      lastActiveAt: new Date().toISOString(),
    },
  },
  agentCurrentWorkspace: '/projects/shop',
  aiConfig: { baseUrl: 'http://localhost:9/v1', apiKey: '', model: 'test-model' } as StoreValue<'aiConfig'>,
};

/** Where `DATA`'s conversation is stored. */
export const CONVERSATION = `agentChatHistory_${SESSION}`;

export const PROMPT = '整理下载文件夹';
/** What is left of a task that was cut off, but for its id. */
export const ARCHIVE = {
  prompt: PROMPT,
  messages: [{ role: 'user' as const, content: PROMPT }],
  turns: 3,
  workDir: '/projects/shop',
};

type Archive = Partial<ResumableSession> & { taskId: string; prompt: string; messages: ModelMessage[] };

/** How a run ends that somebody has stopped. */
export const STOPPED = { success: false, error: '任务已取消', end: 'cancelled' } as const;
const DONE: AgentRunResult = { success: true, result: '', turns: 1, elapsedTime: 4200 };

/** Stands in the engine's place: notes what the Agent page asks for, and reports what a test has recorded. */
export class RecordedAgent {
  readonly requests: AgentRunRequest[] = [];
  readonly cancelled: (string | undefined)[] = [];
  readonly answers: AgentConfirmAnswer[] = [];
  readonly discarded: string[] = [];
  readonly grants: { category: string; granted: boolean }[] = [];
  /** Of tasks that haven't come to an end, the newest first. */
  archives: Archive[] = [];
  isWorkspaceThere = true;
  /** Stopped runs answer only when the test ends them. */
  stopsLate = false;
  /** Nobody waits for answers any more. */
  isLate = false;
  /** The page hears what runs only after this. */
  tells: Promise<void> = Promise.resolve();
  private readonly running = new Map<AgentRunRequest, (result: AgentRunResult) => void>();
  private context?: MainContext;

  /** For `startApp({ engine })`. */
  readonly register = (context: MainContext): void => {
    this.context = context;
    const { bridge } = context;
    bridge.handle('agent-run', (request) => {
      this.requests.push(request);
      return new Promise((end) => this.running.set(request, end));
    });
    bridge.handle('agent-is-workspace-there', () => this.isWorkspaceThere);
    bridge.handle('agent-cancel', (task) => this.cancel(task?.taskId));
    bridge.handle('agent-confirm-response', (answer) => {
      this.answers.push(answer);
      return { success: !this.isLate };
    });
    bridge.handle('agent-set-session-permission', (grant) => {
      this.grants.push(grant);
      return { success: true };
    });
    bridge.handle('agent-is-running', async () => {
      await this.tells;
      return { running: this.taskIds.length > 0, tasks: this.taskIds };
    });
    bridge.handle('agent-list-resumable-sessions', () => ({
      success: true,
      sessions: this.archives.map(({ messages: _messages, ...session }) => ({
        workDir: null,
        sessionId: null,
        model: 'test-model',
        startedAt: 0,
        turns: 1,
        lastTurnAt: Date.now(),
        sizeKB: 1,
        ...session,
      })),
    }));
    bridge.handle('agent-read-session-archive', (taskId) => {
      const archive = this.archives.find((kept) => kept.taskId === taskId);
      if (!archive) return { success: false, error: '存档不存在' };
      const { prompt, messages, turns = 1, workDir = '', sessionId = null } = archive;
      const meta = {
        type: 'meta' as const,
        taskId,
        prompt,
        workDir: workDir ?? '',
        sessionId,
        model: '',
        startedAt: 0,
      };
      return { success: true, meta, messages, turns };
    });
    bridge.handle('agent-discard-session-archive', (taskId) => {
      this.discarded.push(taskId);
      this.archives = this.archives.filter((archive) => archive.taskId !== taskId);
      return { success: true };
    });
    bridge.handle('agent-forget-conversation', (id, taskIds) => {
      this.archives = this.archives.filter(({ sessionId, taskId }) => sessionId !== id && !taskIds.includes(taskId));
      return { success: true };
    });
    bridge.handle('agent-log', () => ({ success: true }));
  };

  get taskIds(): string[] {
    return [...this.running.keys()].map(({ startMessageId }) => startMessageId!);
  }

  /** Reports events of a task, the one asked for last by default. */
  play(events: readonly AgentProgressEvent[], taskId = this.requests.at(-1)?.startMessageId): void {
    for (const event of events) this.context!.bridge.broadcast('agent-progress', { ...event, taskId });
  }

  /** Answers a request, the latest one by default. */
  end(result: Partial<AgentRunResult> = {}, request = this.requests.at(-1)!): void {
    this.running.get(request)?.({ ...DONE, ...result });
    this.running.delete(request);
  }

  /** The application has ended, and with it all that ran. */
  quit(): void {
    this.running.clear();
  }

  private cancel(taskId?: string): { success: boolean; message: string } {
    this.cancelled.push(taskId);
    for (const request of this.stopsLate ? [] : [...this.running.keys()])
      if (!taskId || request.startMessageId === taskId) this.end(STOPPED, request);
    return { success: true, message: '已取消' };
  }
}
