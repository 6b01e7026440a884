import { type Job, serveJobs } from '../../base/process/main/job-server';

/** What `runJob` runs beside the main process, by the names that it is asked for. */
const JOBS: Record<string, Job> = {};

serveJobs(JOBS);
