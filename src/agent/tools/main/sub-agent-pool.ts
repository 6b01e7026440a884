import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { AgentProgressEvent, AgentRunResult } from '../../../shell/bridge/shared/types';
import type { ToolContext } from './context';
import { CANCELLED } from './run-end';
import type { CreateRuntime, Runtime } from './runtime';

const DEFAULT_CONCURRENCY = 3;
const DEFAULT_TIMEOUT_MS = 1_800_000;
const DEFAULT_PROMPT = '你这次只负责一个子任务：做好交给你的这一件事，别的都不用管，做完用几句话汇报结果。';

const STEP_FAILED = '【上一步没有做成，没有结果】\n离了它做不了的部分不要编，在汇报里说清楚。';

export interface SubAgentTask {
  prompt: string;
  systemPrompt?: string;
  maxTurns?: number;
  timeout?: number; // ms
  history?: { role: 'user' | 'assistant'; content: string }[];
}

interface SubAgentPoolOptions {
  createRuntime: CreateRuntime;
  /** How many a parallel batch keeps running; all that run in the pool count. 3 unless given. */
  maxConcurrency?: number;
  /** Hears all events of all sub-agents, and each as it may stand in files. */
  onProgress?(event: AgentProgressEvent, logged: AgentProgressEvent): unknown;
}

interface PipelineResult {
  success: boolean;
  /** Of the last step; null when it failed. */
  result: string | null;
  /** Which steps have failed, and why, with their last words. */
  errors: string[];
  /** The last that a step has found out. */
  found: { step: number; result: string } | null;
}

interface Outcome {
  id: string;
  task: SubAgentTask;
  result: AgentRunResult;
}

/** A sub-agent whose result nobody has got yet. */
interface Open {
  task: SubAgentTask;
  ended: Promise<Outcome>;
  /** A call waits for it. */
  isAwaited: boolean;
}

/** The sub-agents of one task. They work in its folder, each with a loop of its own. */
export class SubAgentPool {
  readonly maxConcurrency: number;
  readonly runningAgents = new Map<string, { runtime: Runtime; task: SubAgentTask; startTime: number }>();
  readonly completedAgents = new Map<string, { result: AgentRunResult; elapsed: number }>();
  private readonly open = new Map<string, Open>();
  private stopping = new AbortController();
  private agentCounter = 0;

  constructor(private readonly options: SubAgentPoolOptions) {
    this.maxConcurrency = options.maxConcurrency || DEFAULT_CONCURRENCY;
  }

  /** Fires with the next `stopAll`: for work that would start more of them. */
  get stopSignal(): AbortSignal {
    return this.stopping.signal;
  }

  /** Starts one that no call waits for, and gives its id: a taken one is counted up. */
  startAgent(agentId: string, task: SubAgentTask, parentContext: ToolContext): string {
    return this.start(agentId, task, parentContext, false);
  }

  /** Never rejects. */
  async runSingle(agentId: string, task: SubAgentTask, parentContext: ToolContext): Promise<AgentRunResult> {
    try {
      const id = this.start(agentId, task, parentContext, true);
      const { result } = await this.open.get(id)!.ended;
      this.open.delete(id);
      return result;
    } catch (error) {
      return failure(errorMessage(error));
    }
  }

  /** Gives one result for each task, in their order. */
  async runParallel(
    tasks: readonly SubAgentTask[],
    parentContext: ToolContext,
  ): Promise<(AgentRunResult & { agentId: string })[]> {
    const stopped = this.stopSignal;
    const runs: Promise<AgentRunResult & { agentId: string }>[] = [];
    for (const task of tasks) {
      while (this.runningAgents.size >= this.maxConcurrency) await this.oneEnds();
      const agentId = `agent-${++this.agentCounter}`;
      const run = stopped.aborted ? failure(CANCELLED) : this.runSingle(agentId, task, parentContext);
      runs.push(Promise.resolve(run).then((result) => ({ agentId, ...result })));
    }
    return Promise.all(runs);
  }

  /**
   * One after the other; each reads what the one before it found out, or that it found out nothing. A failed one doesn't end
   * the chain.
   */
  async runPipeline(tasks: readonly SubAgentTask[], parentContext: ToolContext): Promise<PipelineResult> {
    const stopped = this.stopSignal;
    const errors: string[] = [];
    let found: PipelineResult['found'] = null;
    let result: string | null = null;
    let before = '';
    for (const [place, task] of tasks.entries()) {
      if (stopped.aborted) return { success: false, result: null, errors: [CANCELLED], found };
      const prompt = [task.prompt, before].filter(Boolean).join('\n\n');
      const outcome = await this.runSingle(`pipe-${++this.agentCounter}`, { ...task, prompt }, parentContext);
      const { success, result: text = '', error = '未知错误' } = outcome;
      result = success ? text : null;
      before = success ? text && `【上一步的结果】\n${text}` : STEP_FAILED;
      if (result) found = { step: place + 1, result };
      if (!success) errors.push(`第 ${place + 1} 步：${text || error}`);
    }
    return { success: errors.length === 0, result, errors, found };
  }

  /** The next result that no call waits for, each handed out once; nulls when there is none to come. */
  async waitForOne(): Promise<Outcome | { id: null; result: null }> {
    const left = [...this.open.values()].filter(({ isAwaited }) => !isAwaited);
    if (left.length === 0) return { id: null, result: null };
    const outcome = await Promise.race(left.map(({ ended }) => ended));
    // Somebody else may have been waiting, too.
    return this.open.delete(outcome.id) ? outcome : this.waitForOne();
  }

  /** Those that no call waits for: what they found out is still to be told. */
  unclaimed(): { id: string; task: SubAgentTask }[] {
    return [...this.open].flatMap(([id, { task, isAwaited }]) => (isAwaited ? [] : [{ id, task }]));
  }

  /** Their results. Waits until all have ended. */
  async takeUnclaimed(): Promise<Outcome[]> {
    const outcomes: Outcome[] = [];
    for (;;) {
      const outcome = await this.waitForOne();
      if (outcome.id === null) return outcomes;
      outcomes.push(outcome);
    }
  }

  getStatus() {
    const { maxConcurrency, runningAgents, completedAgents, agentCounter } = this;
    return {
      maxConcurrency,
      running: runningAgents.size,
      completed: completedAgents.size,
      total: agentCounter,
      agents: [...runningAgents].map(([id, { task, startTime }]) => {
        return { id, prompt: cutText(task.prompt, 80), elapsed: Date.now() - startTime };
      }),
    };
  }

  /** Ends what runs, and the batches, chains and scripts that would go on. */
  stopAll(): void {
    const { stopping } = this;
    this.stopping = new AbortController();
    stopping.abort(new Error(CANCELLED));
    const running = [...this.runningAgents.values()];
    this.runningAgents.clear();
    for (const { runtime } of running) runtime.stop();
  }

  private start(agentId: string, asked: SubAgentTask, parentContext: ToolContext, isAwaited: boolean): string {
    const { apiConfig, workDir, hiddenSkills, abortSignal } = parentContext;
    if (abortSignal.aborted) throw new Error(CANCELLED);
    const id = this.freeId(agentId);
    const task = { ...asked, prompt: String(asked.prompt) };
    const { onProgress } = this.options;
    const runtime = this.options.createRuntime({
      apiConfig,
      workDir,
      hiddenSkills: [...hiddenSkills],
      maxTurns: task.maxTurns,
      systemPrompt: task.systemPrompt || DEFAULT_PROMPT,
      timeout: task.timeout || DEFAULT_TIMEOUT_MS,
      onProgress: (event, logged) => onProgress?.({ agentId: id, ...event }, { agentId: id, ...logged }),
    });
    this.runningAgents.set(id, { runtime, task, startTime: Date.now() });
    this.open.set(id, { task, isAwaited, ended: this.run(id, runtime, task) });
    return id;
  }

  private async run(id: string, runtime: Runtime, task: SubAgentTask): Promise<Outcome> {
    const startTime = Date.now();
    const elapsed = (): number => Date.now() - startTime;
    const result = await runtime
      .run(task.prompt, task.history ?? [])
      .catch((error) => ({ ...failure(errorMessage(error)), elapsedTime: elapsed() }));
    this.completedAgents.set(id, { result, elapsed: elapsed() });
    this.runningAgents.delete(id);
    return { id, task, result };
  }

  /** Ids carry the time; two can be made within one millisecond. */
  private freeId(agentId: string): string {
    let id = agentId;
    for (let n = 2; this.open.has(id) || this.completedAgents.has(id); n++) id = `${agentId}-${n}`;
    return id;
  }

  private async oneEnds(): Promise<void> {
    const running = [...this.runningAgents.keys()].flatMap((id) => this.open.get(id)?.ended ?? []);
    await Promise.race(running);
  }
}

const failure = (error: string): AgentRunResult => ({ success: false, error, turns: 0, elapsedTime: 0 });
