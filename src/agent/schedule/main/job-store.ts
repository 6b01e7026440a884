import { randomBytes } from 'node:crypto';
import { fileStamp } from '../../../base/data/shared/dates';
import { newId, randomText } from '../../../base/data/shared/ids';
import { cutText } from '../../../base/data/shared/text';
import type { StoreFiles } from '../../../shell/store/main/store-files';
import type { CronJob, CronRun } from '../../../shell/store/shared/records';

const RUNS_LIMIT = 200;
const MAX_PROMPT = 8192; // characters, like the others
const MAX_RESULT = 500;
const MAX_DETAIL = 65_536;

export type JobFiles = Pick<StoreFiles, 'read' | 'update'>;

/** The user's scheduled jobs and what became of them. Each change is on the disk when it returns. */
export class JobStore {
  constructor(private readonly files: JobFiles) {}

  /** In order of creation. */
  get jobs(): readonly CronJob[] {
    return this.files.read('cronJobs') ?? [];
  }

  /** Newest first. */
  get runs(): readonly CronRun[] {
    return this.files.read('cronRuns') ?? [];
  }

  find(id: unknown): CronJob | undefined {
    return this.jobs.find((job) => job.id === id);
  }

  add(job: Omit<CronJob, 'id'>, now: Date): CronJob {
    const stamp = fileStamp(now).replace('-', '_');
    const id = newId(
      () => `cj_${stamp}_${randomText(6)}`,
      (taken) => this.find(taken) !== undefined,
    );
    const record = { id, ...job } as CronJob;
    this.files.update('cronJobs', (jobs) => [...(jobs ?? []), record]);
    return record;
  }

  /** null removes the job. Nothing happens when it has gone meanwhile. */
  change(id: string, change: (job: CronJob) => CronJob | null): void {
    this.changeAll((job) => (job.id === id ? change(job) : job));
  }

  changeAll(change: (job: CronJob) => CronJob | null): void {
    this.files.update('cronJobs', (jobs) => jobs?.map(change).filter((job) => job !== null) ?? null);
  }

  /** One that is there already isn't added again: the application may have ended before the job moved on. */
  addRun(run: CronRun): void {
    const isSame = ({ jobId, status, startedAt }: CronRun) =>
      jobId === run.jobId && status === run.status && startedAt === run.startedAt;
    this.files.update('cronRuns', (runs) => (runs?.some(isSame) ? runs : [run, ...(runs ?? [])].slice(0, RUNS_LIMIT)));
  }

  /** Only that it ran, and how it ended, is still known. */
  forgetWords(runId: string): void {
    if (!this.runs.some(({ id }) => id === runId)) return;
    const forget = ({ prompt: _, detail: __, ...run }: CronRun): CronRun => ({ ...run, result: '' });
    this.files.update('cronRuns', (runs) => runs?.map((run) => (run.id === runId ? forget(run) : run)) ?? null);
  }

  clearRuns(): void {
    this.files.update('cronRuns', () => []);
  }
}

export function makeRun({ prompt, detail, ...run }: Omit<CronRun, 'id'>): CronRun {
  return {
    id: `run_${run.finishedAt}_${randomBytes(3).toString('hex')}`,
    ...run,
    result: cutText(run.result, MAX_RESULT),
    ...(prompt !== undefined && { prompt: cutText(prompt, MAX_PROMPT) }),
    ...(detail !== undefined && { detail: cutText(detail, MAX_DETAIL) }),
  };
}
