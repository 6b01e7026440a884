/*
 * Runs one task from prompt to result and wires together the parts that do the work. The
 * constructor builds secrets, progress events, cards, tool context, gate and task work in order of
 * dependence. `run` waits for the work's answer or for the abort signal of `ending`, whichever
 * comes first. An answer goes through `succeed`, while a stop, a timeout or an error goes through
 * `end`, and the first of these to happen decides the outcome. A sub-agent is another instance
 * with a `parent`, from which it takes clock, secrets and rules, so that limits and permissions of
 * the task hold for it too.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import type { Dispose } from '../../../base/data/shared/disposers';
import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { isEpochOver } from '../../../base/files/main/epoch';
import { orAbort } from '../../../base/process/main/or-abort';
import type {
  AgentConfirmAnswer,
  AgentProgressEvent,
  AgentRunResult,
  GrantCategory,
} from '../../../shell/bridge/shared/types';
import { proxiedFetch } from '../../../shell/settings/main/proxy';
import type { MainContext } from '../../../shell/start/main/context';
import type { SessionGrants } from '../../../shell/store/shared/records';
import { lastAtWork } from '../../main/archive';
import type { RuleEngine } from '../../security/main/rules/rule-engine';
import { auditRecord, getRulesSnapshot } from '../../security/main/security';
import { t1k } from '../../security/shared/audit-text';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { ToolContext } from '../../tools/main/context';
import { fileWriteLock } from '../../tools/main/file-write-lock';
import { jobList } from '../../tools/main/job-list';
import { CANCELLED, RunEnd } from '../../tools/main/run-end';
import type { AgentRuntimeOptions, Runtime } from '../../tools/main/runtime';
import { filesSeenBy } from '../../tools/main/seen-files';
import { TaskClock } from '../../tools/main/task-clock';
import { type LeftProgram, runningIn, scratchFolder, shownProgram } from '../../tools/shell/main/scratch-folder';
import { newestPlan } from '../../tools/task/main/plan/plan';
import { isGrantCategory } from '../shared/grants';
import { type CardContent, Cards } from './cards';
import { Copies } from './copies';
import { ProgressEvents } from './events';
import { Gate } from './gate';
import { Judge } from './judge';
import { memoryDirOf } from './memory-work';
import type { History, Images } from './opening';
import { OWN_TOOLS } from './own-tools';
import { stopWithAll } from './quitting';
import { reviewCall } from './review';
import { forgetTask, Secrets } from './secrets';
import { TaskWork } from './task-work';

/**
 * Zero counts as not given, because the constructor falls back with `||`.
 */
const DEFAULT_TURNS = 25;
/**
 * Five minutes on the task clock; a timeout of 0 also falls back to this.
 */
const DEFAULT_TIMEOUT_MS = 300_000;

/** One run of the agent: model turns and tool calls until there is an answer, a limit is reached or somebody stops it. */
export class AgentRuntime implements Runtime {
  readonly runtimeId = randomUUID();
  readonly maxTurns: number;
  readonly sessionPermissions: SessionGrants;
  private readonly clock: TaskClock;
  /**
   * Its signal goes to the work, the gate, the judge and the tools. The abort reason is a
   * `RunEnd`, from which `run` reads how the task ended.
   */
  private readonly ending = new AbortController();
  private readonly events: ProgressEvents;
  private readonly cards: Cards;
  private readonly secrets: Secrets;
  private readonly fetch: typeof fetch;
  private readonly toolContext: ToolContext;
  /**
   * Taken before the run starts, so that `stillRunning` names only programs that were not there
   * already.
   */
  private readonly runningBefore: readonly LeftProgram[];
  private readonly copies: Copies;
  private readonly gate: Gate;
  private readonly work: TaskWork;
  /**
   * The wrapper tells "not loaded yet" from "loaded, and there are no rules": a bare null would
   * make `rules` ask for a snapshot again and again.
   */
  private snapshot: { rules: RuleEngine | null } | null = null;
  /**
   * 0 means that `run` has not got past its first checks; `elapsed` then reports 0.
   */
  private startedAt = 0;
  private isAtWork = false;
  private isWaiting = false;
  /**
   * Set as soon as `succeed` begins. From then on `end` does nothing, so a late stop or timeout
   * can't turn an answer into an error.
   */
  private hasAnswer = false;
  /**
   * Nothing here sets it back: once the user wants to be asked again, that holds for the rest of
   * the run.
   */
  private asksAgain = false;

  constructor(
    private readonly context: MainContext,
    private readonly options: AgentRuntimeOptions,
  ) {
    this.maxTurns = options.maxTurns || DEFAULT_TURNS;
    // A copy, so that grants given during the run don't change the caller's object. Running
    // sub-agents therefore have to be told of each change.
    this.sessionPermissions = { ...options.sessionPermissions };
    this.fetch = proxiedFetch(context);
    // With a shared clock, a sub-agent that waits for the user pauses the time of the whole task.
    // `parent` can be read here because parameter properties are assigned before the constructor
    // body.
    this.clock = this.parent?.clock ?? new TaskClock();
    // What one run of a task was allowed to send, and the tokens that it uses, count for all of them.
    this.secrets =
      this.parent?.secrets ?? new Secrets(this.taskId, (question, options) => this.askUser(question, options));
    // The type is put back after `hide`, so that hiding secrets in an event can't alter what kind
    // of event it is.
    this.events = new ProgressEvents(
      options.onProgress ?? (() => {}),
      (text) => this.secrets.revealPiece(text),
      (event) => ({ ...this.secrets.hide(event), type: event.type }) as AgentProgressEvent,
      (event) => this.secrets.show(event),
    );
    this.cards = new Cards({ send: this.events.send, onWait: () => this.waitForUser() });
    if (!options.skipAutoRegister) this.addOwnTools();
    // The context's callbacks reach for `this.gate`, which doesn't exist yet, and the gate in turn
    // needs the context. This works only because the callbacks look the gate up when they are
    // called; none may run during construction.
    this.toolContext = this.makeToolContext();
    this.runningBefore = runningIn(this.toolContext.scratchDir!);
    const { toolContext, events, secrets, fetch, maxTurns, taskId } = this;
    this.copies = new Copies({ context, run: options, taskId, toolContext, send: events.send });
    this.gate = this.makeGate();
    // Comes last because it takes the finished context, events and secrets. The gate's `warn`
    // callback uses `this.work`, so it too must not run before this line.
    this.work = new TaskWork({
      context,
      options,
      toolContext,
      events,
      secrets,
      fetch,
      maxTurns,
      signal: this.ending.signal,
      admit: (...call) => this.gate.admit(...call),
    });
  }

  /**
   * False while a card waits for the user, though the run is not over.
   */
  get _running(): boolean {
    return this.isAtWork && !this.isWaiting;
  }

  async run(prompt: string, history: History = [], images: Images = []): Promise<AgentRunResult> {
    // A run that begins during quitting goes through the normal ending, so its statistics are
    // still sent. The next check also catches a `stop` that came before `run`.
    if (this.context.life.quitting || isEpochOver()) this.stop();
    if (this.ending.signal.aborted) return this.result({ success: false, error: CANCELLED, end: 'cancelled' });
    this.startedAt = performance.now();
    this.isAtWork = true;
    const forget = stopWithAll(this.context, this);
    void this.copies.begin();
    // Set on the clock that `waitForUser` pauses. The kind is 'paused', not 'failed', which lets
    // `end` tell the user that progress was saved.
    const stopTimer = this.clock.after(this.options.timeout || DEFAULT_TIMEOUT_MS, () =>
      this.end(new RunEnd('本次任务的时间已用完', 'paused')),
    );
    try {
      // The `await` before returning is needed: without it a rejection would skip the catch block,
      // and the cleanup would run while the work was still going on.
      return await this.succeed(await orAbort(this.work.answer(prompt, history, images), this.ending.signal));
    } catch (error) {
      // If the run was already ended, this call returns at once and the first reason stands. That
      // is why message and kind are read from the signal and not from the caught error.
      this.end(error instanceof RunEnd ? error : new RunEnd(inWords(errorMessage(error)), 'failed'));
      const { message, kind } = this.ending.signal.reason as RunEnd;
      // Only a sub-agent hands over its last text, so that its parent gets the unfinished work:
      // the message, a blank line, then the text. `error` and `summary` keep the message alone.
      const lastWords = this.parent && this.work.loop.lastText;
      const result = lastWords ? `${message}\n\n${lastWords}` : message;
      return this.result({ success: false, error: message, result, summary: message, end: kind });
    } finally {
      // Runs after success and failure alike, before the events are closed. The abort at the end
      // changes nothing for a run that was already ended, since a signal keeps its first reason.
      await this.copies.end();
      stopTimer();
      forget();
      this.isAtWork = false;
      this.events.close();
      // Whatever the run has started and nobody waited for ends with it.
      this.ending.abort(new RunEnd(CANCELLED, 'finished'));
    }
  }

  private async succeed(said: string): Promise<AgentRunResult> {
    // Must come before the first `await`, or a timeout during the steps below could still report
    // an error for a task that has its answer.
    this.hasAnswer = true;
    await this.copies.end();
    // The user's text has its secrets put back and may name programs left open; `said` itself
    // stays as the model wrote it.
    const answer = this.secrets.reveal(said) + this.stillRunning();
    const { loop, calls } = this.work;
    const work = calls.deeds.outcome;
    // Sent before the memory work, so that the user needn't wait for that to see the answer. The
    // statistics follow when it has finished.
    this.events.send({ type: 'complete', message: answer, turns: loop.turns, work });
    this.work.archive?.done();
    await this.work.memory?.taskFinished();
    this.sendStats('complete');
    if (this.options.startMessageId) forgetTask(this.options.startMessageId);
    // A parent gets `said` without the revealed secrets, because it is a model that reads it.
    return this.result({ success: true, result: this.parent ? said : answer, work });
  }

  /** What the user may want to end later. */
  private stillRunning(): string {
    const programs = runningIn(this.toolContext.scratchDir!).filter((program) => !this.runningBefore.includes(program));
    return programs.length > 0 ? `\n\n后台还开着：${programs.map(shownProgram).join('、')}` : '';
  }

  /** Once there is an answer, only the memory work is left to stop. */
  stop(): void {
    this.work.memory?.stop();
    this.end(new RunEnd(CANCELLED, 'cancelled'));
  }

  resolveConfirmation(
    confirmed: boolean,
    { grantSession, answer, leftOut }: Omit<AgentConfirmAnswer, 'confirmed' | 'confirmId'> = {},
  ): void {
    // A yes without text is possible; `askUser` turns it into null, just like a no.
    this.cards.answer(confirmed ? { kind: 'yes', text: answer, leftOut } : { kind: 'no' });
    // Afterwards: it may answer the cards behind this one.
    if (confirmed && isGrantCategory(grantSession)) this.setSessionPermission(grantSession, true);
  }

  /**
   * Unknown categories are ignored. A grant also answers waiting cards that it covers, here and in
   * each running sub-agent; a withdrawal leaves the cards alone.
   */
  setSessionPermission(category: GrantCategory, granted: boolean): void {
    if (!isGrantCategory(category)) return;
    this.sessionPermissions[category] = granted;
    for (const { runtime } of this.options.subAgentPool?.runningAgents.values() ?? [])
      runtime.setSessionPermission(category, granted);
    if (granted) this.cards.answerGranted();
  }

  /**
   * Takes effect at once, because the gate gets its settings from a function that reads this flag.
   */
  askAgain(): void {
    this.asksAgain = true;
    for (const { runtime } of this.options.subAgentPool?.runningAgents.values() ?? []) runtime.askAgain();
  }

  getToolContext(): ToolContext {
    return this.toolContext;
  }

  /** The one way in which a run ends without an answer. Whoever listens has heard all when it returns. */
  private end(reason: RunEnd): void {
    // Only the first ending counts. Later calls, such as the one in `run`'s catch block after a
    // stop, fall through here.
    if (this.hasAnswer || this.ending.signal.aborted) return;
    const { archive, calls, loop } = this.work;
    // Closed before the abort, so that nothing done in reaction to it is written as part of the
    // task. `isSaved` keeps its value and is used just below.
    archive?.close();
    const { kind } = reason;
    // A timeout with a saved archive reads '本次任务的时间已用完，进度已保存'; a failed or cancelled run gets no
    // such addition.
    const message = reason.message + (kind === 'paused' && archive?.isSaved ? '，进度已保存' : '');
    this.ending.abort(new RunEnd(message, kind));
    this.options.subAgentPool?.stopAll();
    // The locks are let go only when cancelling has finished, so that no other run writes to a
    // file while a call of this one may still be at it. Nobody waits for this here.
    void calls.cancel().then(() => fileWriteLock.releaseAll(this.runtimeId));
    const { send, close } = this.events;
    // A cancelled run sends no error event, only its statistics. Both have to go out before
    // `close`.
    if (kind !== 'cancelled') send({ type: 'error', message, end: kind, turn: loop.turns, lastTool: calls.lastTool });
    this.sendStats(kind === 'cancelled' ? 'cancelled' : 'error');
    close();
  }

  private sendStats(status: 'complete' | 'error' | 'cancelled'): void {
    const { loop, calls } = this.work;
    // The counts are copied, so that calls still winding down don't change an event already sent.
    this.events.send({
      type: 'stats',
      status,
      elapsedTime: this.elapsed,
      perfStats: { ...calls.counts },
      turns: loop.turns,
      maxTurns: this.maxTurns,
      memoryLoaded: this.work.prompt.memoryLoaded,
    });
  }

  private get elapsed(): number {
    return this.startedAt === 0 ? 0 : Math.round(performance.now() - this.startedAt);
  }

  private result(outcome: Omit<AgentRunResult, 'turns' | 'elapsedTime'>): AgentRunResult {
    return { ...outcome, turns: this.work.loop.turns, elapsedTime: this.elapsed };
  }

  /**
   * Called when a card starts to wait. The returned function must be called afterwards, or the
   * clock stays paused and `_running` stays false.
   */
  private waitForUser(): Dispose {
    this.isWaiting = true;
    const goOn = this.clock.pause();
    return () => {
      this.isWaiting = false;
      goOn();
    };
  }

  private addOwnTools(): void {
    const { toolRegistry, headlessAutoDeny } = this.options;
    for (const OwnTool of OWN_TOOLS) {
      const tool = new OwnTool();
      // Without a user, tools that need one are not offered. A tool already registered under the
      // same name is kept.
      const needsUser = headlessAutoDeny && getToolMeta(tool.name)?.needsUser;
      if (!needsUser && !toolRegistry.get(tool.name)) toolRegistry.register(tool);
    }
  }

  private makeToolContext(): ToolContext {
    const { options, context, events, ending, clock } = this;
    const { userData } = context;
    // Runs of one session share a scratch folder, while a run without a session gets its own.
    // Programs of an earlier run can thus be found there.
    const sessionId = options.sessionId ?? null;
    return {
      workDir: options.workDir,
      scratchDir: scratchFolder(sessionId ?? this.runtimeId),
      appDataDir: userData,
      memoryDir: memoryDirOf(context),
      experienceDir: join(userData, 'experience'),
      sessionId,
      // From now on: what others write meanwhile is news to it. What it has read before it was cut off may be old.
      _seenFiles: filesSeenBy(
        options.startMessageId,
        sessionId,
        lastAtWork(options.sessionsDir, options.resume?.taskId),
      ),
      apiConfig: options.apiConfig,
      store: context.store,
      now: context.now,
      hiddenSkills: options.hiddenSkills ?? [],
      abortSignal: ending.signal,
      clock,
      fetch: this.fetch,
      trash: (path) => context.host.system.trash(path),
      toolRegistry: options.toolRegistry,
      subAgentPool: options.subAgentPool,
      jobs: jobList(),
      _currentPlan: newestPlan(options.resume?.messages ?? []),
      onProgress: events.send,
      askUser: (question, choices, allowText) => this.askUser(question, choices, { allowText, takesWords: true }),
      checkNeedsConfirmation: (toolName, input) => this.gate.needsConfirmation(toolName, input),
      refusalOf: (toolName, input) => this.gate.refusal(toolName, input),
      requestConfirmation: (...asked) => this.gate.confirm(...asked),
      keepFor: (toolName, input) => this.gate.keepFor(toolName, input),
      maskForModel: (text) => this.secrets.mask(text),
    };
  }

  /** Without `words`, only a press on one of the options is an answer. */
  private async askUser(
    question: string,
    askOptions: string[],
    words: Pick<CardContent, 'allowText' | 'takesWords'> = {},
  ): Promise<string | null> {
    // Nobody is there to ask: the first option counts as the answer, or null when there are none.
    // No card is shown.
    if (this.options.headlessAutoDeny) return askOptions[0] ?? null;
    const answer = await this.cards.ask(
      {
        toolName: 'ask_user',
        args: { question },
        askOptions,
        ...words,
        category: 'read',
        riskLevel: 'low',
        reason: '',
      },
      this.ending.signal,
    );
    // Null stands for a refusal as well as for a yes without text, so callers can't tell the two
    // apart.
    return answer.kind === 'yes' ? (answer.text ?? null) : null;
  }

  private makeGate(): Gate {
    const { options, context, toolContext, secrets, cards, ending } = this;
    const { workDir, requireConfirmWrite = false, requireConfirmExec = false, headlessAutoDeny = false } = options;
    return new Gate({
      toolContext,
      secrets,
      cards,
      audit: auditRecord,
      holder: this.runtimeId,
      signal: ending.signal,
      judge: new Judge({
        workDir,
        scratchDir: toolContext.scratchDir,
        appDataDir: context.userData,
        // A function, so that the snapshot is taken when rules are first needed and not at
        // construction.
        rules: () => this.rules(),
        signal: ending.signal,
        onCacheHit: (command) =>
          auditRecord({
            category: 'command',
            eventType: 'command.cache-hit',
            decision: 'info',
            detail: { command: t1k(command) },
          }),
      }),
      // Read anew through a function, so that a grant or `askAgain` counts during the run.
      // `askAgain` can only tighten: it forces both confirmations, whatever the options say.
      settings: () => ({
        grants: this.sessionPermissions,
        requireConfirmWrite: requireConfirmWrite || this.asksAgain,
        requireConfirmExec: requireConfirmExec || this.asksAgain,
        headless: headlessAutoDeny,
      }),
      copies: this.copies,
      onLate: () => this.end(new RunEnd('等待确认太久，任务已暂停', 'paused')),
      warn: (toolName, args) => this.review(toolName, args),
    });
  }

  /** One snapshot for the whole task: a change counts from the next one on. */
  private rules(): RuleEngine | null {
    // A sub-agent asks its parent, up to the topmost run, so that all of them judge by the same
    // rules even if these change in the meantime.
    this.snapshot ??= { rules: this.parent ? this.parent.rules() : getRulesSnapshot() };
    return this.snapshot.rules;
  }

  private async review(toolName: string, args: JsonRecord): Promise<string> {
    const { context, options, secrets, fetch, work, ending } = this;
    const config = attempt('[Agent] 读取设置', () => context.store.read('agentConfig'));
    // The review needs an explicit `true`; with any other value the warning is empty and no
    // request is made.
    if (recordOf(config).securityReviewEnabled !== true) return '';
    const book = work.bookUtility;
    // A program that asks may name what the model has never seen.
    return reviewCall(work.conversation.messages, toolName, await secrets.mask(args), options.apiConfig, {
      fetch,
      signal: ending.signal,
      book,
    });
  }

  private get parent(): AgentRuntime | undefined {
    return this.options.parent as AgentRuntime | undefined;
  }

  /** What the file history knows the run by; a sub-agent changes files in the name of its task. */
  private get taskId(): string | null {
    // Climbs until a run has an id: a sub-agent of a sub-agent, both without one, gets that of the
    // topmost run, or null if there is none.
    return this.options.startMessageId ?? this.parent?.taskId ?? null;
  }

  shouldRefreshCompact(): boolean {
    return this.work.prompt.isStale;
  }

  async refreshCompact(reason: string): Promise<{ ok: boolean; reason?: string }> {
    // Compacting is refused while the prompt is not stale, even if the caller did not check first.
    if (!this.shouldRefreshCompact()) return { ok: false, reason: '系统状态未变' };
    await this.work.conversation.compact(reason);
    return { ok: true };
  }
}
