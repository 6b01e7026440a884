import { checkAudit, exportAudit, planRebuild, searchAudit } from '../../agent/security/main/ledger/jobs';
import { findPatterns } from '../../agent/security/main/sensitive/patterns';
import { parseArchiveFile, readArchiveHeads } from '../../agent/tasks/main/archive-jobs';
import { collectDiagnostics } from '../../agent/tasks/main/diagnostics/collect';
import { type Job, serveJobs } from '../../base/process/main/job-server';

/** What `runJob` runs beside the main process, by the names that it is asked for. */
const JOBS: Record<string, Job> = {
  archive: parseArchiveFile,
  'archive-heads': readArchiveHeads,
  'audit-check': checkAudit,
  'audit-export': exportAudit,
  'audit-rebuild': planRebuild,
  'audit-search': searchAudit,
  diagnostics: collectDiagnostics,
  'sensitive-patterns': findPatterns,
};

serveJobs(JOBS);
