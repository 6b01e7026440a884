import type { CronJobInput } from '../../../shell/bridge/shared/types';
import type { CronJob } from '../../../shell/store/shared/records';

/** The user's scheduled jobs, as the agent's tools reach them. */
export interface JobList {
  listJobs(): readonly CronJob[] | Promise<readonly CronJob[]>;
  /** A job without an id is created. The scheduler checks it, whatever its shape. */
  upsertJob(job: CronJobInput): Promise<{ ok: boolean; job?: CronJob; error?: string }>;
  /** Why a new job would be refused, or null. */
  faultIn?(job: CronJobInput): string | null;
  deleteJob(jobId: string): Promise<{ ok: boolean; error?: string }>;
}

let open: (() => JobList) | undefined;

/** Whoever keeps the jobs stands above the tools, and says here where they are. */
export function setJobList(get: () => JobList): void {
  open = get;
}

/** Undefined where there is no scheduler. */
export const jobList = (): JobList | undefined => open?.();
