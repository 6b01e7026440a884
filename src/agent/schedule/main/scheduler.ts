import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import { inPresentEpoch, isEpochOver } from '../../../base/files/main/epoch';
import type { CronJobInput } from '../../../shell/bridge/shared/types';
import type { Log } from '../../../shell/log/main/log';
import type { CronJob, CronRun } from '../../../shell/store/shared/records';
import type { JobList } from '../../tools/main/job-list';
import { cronError, storedCron } from '../shared/cron-rules';
import { withNewReview } from '../shared/daily-review';
import { dueAfter, jobError, planError } from '../shared/job-check';
import { CATCH_UP_MS, correctedDue, dueAfterMissed, dueAfterRun, isMissed } from './due-times';
import { CronHooks } from './hooks';
import { folderError, folderOf } from './job-folder';
import { type JobFiles, JobStore, makeRun } from './job-store';
import { LateWrites } from './late-writes';

const IDLE_MS = 30_000;
const BUSY_MS = 5000;
const FIRST_SCAN_MS = 1500;
const MAX_AGENTS = 2;
/** Scans that lie further apart mean that the computer slept, or that its clock was set. */
const LONGEST_GAP_MS = 2 * IDLE_MS;

const HAS_OWN_ZONE = process.env.TZ !== undefined;

const MISSED = '超过补跑窗口（2 小时），本次触发已错过，已跳到下一轮';
const INTERRUPTED = '应用上次退出时任务仍在运行，已按中断处理（窗口内将自动补跑）';
const ASLEEP = '任务运行时电脑睡着了，已按中断处理（窗口内将自动补跑）';

export interface Outcome {
  status: 'success' | 'failed';
  /** One line. */
  result: string;
  detail: string;
}

interface SchedulerOptions {
  files: JobFiles;
  log: Log;
  now(): Date;
  /** Carries out a job; a rejection is a failed run. */
  execute(job: CronJob): Promise<Outcome>;
  /** Runs that fail now were stopped, and are done again after the next start. */
  isQuitting(): boolean;
  /** A run has ended, and the disk has its record; or a job was missed that doesn't come again soon. */
  onRun(job: CronJob, run: CronRun): void;
}

/**
 * Runs the user's jobs when they are due, or as soon as the computer is awake within two hours; says so when it was not.
 * Only a job's stored `nextRunAt` decides. Whatever moment the application ends at, the next start goes on from there.
 */
export class Scheduler implements JobList {
  private readonly store: JobStore;
  private readonly late: LateWrites;
  private readonly hooks: CronHooks;
  private readonly running = new Map<string, CronJob['executor']>();
  private timer: NodeJS.Timeout | undefined;
  private isStarted = false;
  private lastScan = { time: 0, offset: 0 };
  /** How often the computer slept, or its clock was set. */
  private gaps = 0;

  constructor(private readonly options: SchedulerOptions) {
    this.store = new JobStore(options.files);
    this.late = new LateWrites(options.log);
    this.hooks = new CronHooks(options.log, CATCH_UP_MS);
  }

  private get now(): number {
    return this.options.now().getTime();
  }

  start(): void {
    if (this.isStarted) return;
    this.isStarted = true;
    this.options.log.info(`[cron-manager] 启动：补跑窗口 ${CATCH_UP_MS / 60_000} 分钟，并发上限 ${MAX_AGENTS}`);
    const { now } = this;
    this.lastScan = { time: now, offset: offsetAt(now) };
    this.late.add(() => this.endInterrupted());
    this.late.add(() => this.store.changeAll(withNewReview));
    this.late.add(() => this.correctTimes(now, true));
    this.late.add(() => this.tellUnusable());
    this.wait(FIRST_SCAN_MS);
  }

  /** Runs under way go on. */
  stop(): void {
    if (!this.isStarted) return;
    this.isStarted = false;
    clearTimeout(this.timer);
    this.options.log.info('[cron-manager] 关闭');
  }

  /** The computer is awake again. */
  wake(): void {
    this.options.log.info('[cron-manager] 系统唤醒，立即扫描定时任务');
    this.gaps++;
    this.scan();
  }

  registerHook(spec: string, handler: () => unknown): boolean {
    return this.hooks.register(spec, handler, this.now);
  }

  scan(): void {
    if (this.isStarted) inPresentEpoch(() => this.scanNow());
  }

  private scanNow(): void {
    try {
      // Node keeps the time zone that it started with, unless it is made to look again.
      if (!HAS_OWN_ZONE) delete process.env.TZ;
      this.late.tryAgain();
      const { now } = this;
      this.lookAtClock(now);
      this.leaveDone(now);
      for (const job of this.due(now)) if (isMissed(job, now)) this.skipMissed(job, now);
      for (const job of this.due(now)) if (this.hasRoomFor(job)) void this.run(job);
      this.hooks.scan(now);
    } catch (error) {
      this.options.log.warn('[cron-manager] tick 异常:', errorMessage(error));
    }
    this.wait();
  }

  private wait(ms = this.running.size > 0 ? BUSY_MS : IDLE_MS): void {
    clearTimeout(this.timer);
    if (this.isStarted) this.timer = setTimeout(() => this.scan(), ms).unref();
  }

  /** Earliest first. */
  private due(now: number): CronJob[] {
    return this.store.jobs
      .filter(({ enabled, nextRunAt }) => enabled && nextRunAt && nextRunAt > 0 && nextRunAt <= now)
      .filter(({ id }) => !this.running.has(id) && !this.late.concern(id))
      .sort((a, b) => a.nextRunAt! - b.nextRunAt!);
  }

  /** Jobs from a backup don't know what has run since. */
  private leaveDone(now: number): void {
    for (const job of this.due(now)) {
      const hasRun = ({ jobId, startedAt, status }: CronRun) =>
        jobId === job.id && startedAt >= job.nextRunAt! && startedAt <= now && isEnd(status);
      const run = this.store.runs.find(hasRun);
      if (run) this.late.add(() => this.moveOn(job, run), job.id);
    }
  }

  /** A notice is told at once, and holds nobody up. */
  private hasRoomFor({ executor }: CronJob): boolean {
    const agents = [...this.running.values()].filter((other) => other !== 'notify');
    return executor === 'notify' || agents.length < MAX_AGENTS;
  }

  private lookAtClock(time: number): void {
    const { lastScan } = this;
    const offset = offsetAt(time);
    this.lastScan = { time, offset };
    const isGap = time < lastScan.time || time - lastScan.time > LONGEST_GAP_MS;
    if (isGap) this.gaps++;
    const isNewZone = offset !== lastScan.offset;
    if (isGap || isNewZone) this.late.add(() => this.correctTimes(time, isNewZone));
  }

  private correctTimes(now: number, isNewZone: boolean): void {
    this.store.changeAll((job) => {
      const nextRunAt = job.enabled ? correctedDue(job, now, isNewZone) : job.nextRunAt;
      return nextRunAt === job.nextRunAt ? job : { ...job, nextRunAt };
    });
  }

  /** A restored or hand-written job may never come; its row only shows no time. */
  private tellUnusable(): void {
    for (const { id, type, spec } of this.store.jobs) {
      const error = type === 'cron' && !storedCron(spec) ? cronError(spec) : '';
      if (error) this.options.log.warn(`[cron-manager] 任务 ${id} cron 表达式非法: ${error}`);
    }
  }

  private skipMissed(job: CronJob, now: number): void {
    const { id, name, executor } = job;
    this.options.log.warn(`[cron-manager] 任务 ${id}（${name}）触发错过超过窗口，快进 nextRunAt`);
    const times = { startedAt: job.nextRunAt!, finishedAt: now };
    const run = makeRun({ jobId: id, jobName: name, executor, ...times, status: 'missed', result: MISSED });
    this.late.add(() => this.store.addRun(run));
    const nextRunAt = dueAfterMissed(job, now);
    this.late.add(() => this.store.change(id, (stored) => ({ ...stored, nextRunAt })), id);
    // One that comes again soon is no loss.
    if (nextRunAt === null || nextRunAt > now + CATCH_UP_MS) this.options.onRun(job, run);
  }

  private async run(job: CronJob): Promise<void> {
    const { id, name, executor } = job;
    const { log } = this.options;
    const startedAt = this.now;
    const { gaps } = this;
    this.running.set(id, executor);
    let outcome: Outcome;
    try {
      this.markRunning(id, startedAt);
      log.info(`[cron-manager] 派发任务 ${id}（${name}），执行器 ${executor}`);
      outcome = await this.options.execute(job);
    } catch (error) {
      const message = inWords(errorMessage(error));
      log.error(`[cron-manager] 任务 ${id} 执行失败:`, message);
      outcome = { status: 'failed', result: message, detail: message };
    } finally {
      this.running.delete(id);
      this.wait();
    }
    if (isEpochOver()) return;
    if (outcome.status === 'failed') {
      if (this.options.isQuitting()) return;
      this.lookAtClock(this.now);
      if (this.gaps !== gaps) {
        this.late.add(() => this.interrupt(job, startedAt, ASLEEP), id);
        return;
      }
    }
    this.finish(job, startedAt, outcome);
  }

  /** A run without its mark is only done again when the application dies. */
  private markRunning(id: string, runningSince: number): void {
    try {
      this.store.change(id, (job) => ({ ...job, runningSince }));
    } catch (error) {
      this.options.log.error(`[cron-manager] 任务 ${id} 的开始没能记下:`, errorMessage(error));
    }
  }

  private finish(job: CronJob, startedAt: number, { status, result, detail }: Outcome): void {
    const finishedAt = this.now;
    const run = makeRun({
      jobId: job.id,
      jobName: job.name,
      executor: job.executor,
      ...(job.executor === 'agent_run' && { prompt: job.payload.prompt, workspace: folderOf(job) }),
      startedAt,
      finishedAt,
      status,
      result,
      detail: detail || result,
    });
    this.late.add(() => this.store.addRun(run));
    this.late.add(() => this.moveOn(job, run), job.id);
    this.options.onRun(job, run);
  }

  /** One-time jobs end here, unless they have failed, or the user has moved them meanwhile. */
  private moveOn(ran: CronJob, { startedAt, finishedAt, status }: CronRun): void {
    this.store.change(ran.id, (job) => {
      const isMoved = job.type !== ran.type || job.spec !== ran.spec || Number(job.spec) > startedAt;
      if (job.type === 'at' && !isMoved && status === 'success') {
        this.options.log.info(`[cron-manager] 一次性任务 ${job.id} 已完成并删除`);
        return null;
      }
      const after = { ...job, lastRunAt: startedAt, runningSince: null };
      return { ...after, nextRunAt: job.type === 'at' && !isMoved ? null : dueAfterRun(after, finishedAt) };
    });
  }

  /** Leaves a job due whose run came to no end. */
  private interrupt({ id, name, executor }: CronJob, startedAt: number, result: string): void {
    const times = { startedAt, finishedAt: this.now };
    this.store.addRun(makeRun({ jobId: id, jobName: name, executor, ...times, status: 'interrupted', result }));
    this.store.change(id, (job) => ({ ...job, runningSince: null }));
  }

  /** The application has ended during these runs, or right after them. */
  private endInterrupted(): void {
    for (const job of this.store.jobs) {
      const { id, runningSince } = job;
      if (!runningSince || this.running.has(id)) continue;
      const isDone = ({ jobId, startedAt, status }: CronRun) =>
        jobId === id && startedAt === runningSince && isEnd(status);
      const run = this.store.runs.find(isDone);
      if (run) this.moveOn(job, run);
      else {
        this.options.log.warn(`[cron-manager] 对账：任务 ${id} 上次运行被中断`);
        this.interrupt(job, runningSince, INTERRUPTED);
      }
    }
  }

  listJobs(): readonly CronJob[] {
    return this.store.jobs;
  }

  async upsertJob(input: CronJobInput): Promise<{ ok: true; job: CronJob } | { ok: false; error: string }> {
    return input?.id ? this.changeJob(input as Partial<CronJob>) : this.createJob(input);
  }

  faultIn(input: CronJobInput): string | null {
    return jobError(input) || planError(input as CronJob, this.now) || folderError(input as CronJob) || null;
  }

  private createJob(input: CronJobInput) {
    const error = this.faultIn(input);
    if (error) return { ok: false as const, error };
    const { name, type, spec, enabled, executor, payload } = input as CronJob;
    const plan = { type, spec: spec.trim() };
    const job = this.store.add(
      {
        name: name.trim(),
        ...plan,
        enabled: enabled !== false,
        executor,
        payload,
        createdAt: this.now,
        lastRunAt: null,
        nextRunAt: dueAfter(plan, this.now),
        runningSince: null,
      } as CronJob,
      this.options.now(),
    );
    return { ok: true as const, job };
  }

  private changeJob(input: Partial<CronJob>) {
    const stored = this.store.find(input.id);
    if (!stored) return { ok: false as const, error: '任务不存在' };
    const { createdAt, runningSince } = stored;
    const job = { ...stored, ...input, createdAt, runningSince } as CronJob;
    const isSamePlan = job.type === stored.type && job.spec === stored.spec;
    const isSwitched = job.enabled !== stored.enabled;
    // What has passed, or came from an earlier version, can still get another name.
    const isPlanned = !isSamePlan || (job.type === 'at' && job.enabled && isSwitched);
    const error =
      jobError(job) ||
      (isPlanned && planError(job, this.now)) ||
      (folderOf(job) !== folderOf(stored) && folderError(job));
    if (error) return { ok: false as const, error };
    const keepsTime = isSamePlan && !isSwitched && (job.type === 'at' || (job.type === 'cron' && stored.nextRunAt));
    if (job.enabled) job.nextRunAt = keepsTime ? stored.nextRunAt : dueAfter(job, this.now);
    this.store.change(job.id, () => job);
    return { ok: true as const, job };
  }

  async deleteJob(jobId: string): Promise<{ ok: true } | { ok: false; error: string }> {
    if (!this.store.find(jobId)) return { ok: false, error: '任务不存在' };
    this.store.change(jobId, () => null);
    return { ok: true };
  }

  listRuns(jobId?: string): readonly CronRun[] {
    return jobId ? this.store.runs.filter((run) => run.jobId === jobId) : this.store.runs;
  }

  /** The user has deleted what this run has said. */
  forgetWords(runId: string): void {
    this.late.add(() => this.store.forgetWords(runId));
  }

  clearRuns(): void {
    this.store.clearRuns();
    this.options.log.info('[cron-manager] 执行记录已清空');
  }
}

const isEnd = (status: CronRun['status']): boolean => status === 'success' || status === 'failed';

const offsetAt = (time: number): number => new Date(time).getTimezoneOffset();
