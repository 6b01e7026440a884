import { buildFileSnapshot } from '../../agent/schedule/main/heartbeat/workspace-snapshot';
import { checkAudit, exportAudit, planRebuild, searchAudit } from '../../agent/security/main/ledger/jobs';
import { findPatterns } from '../../agent/security/main/sensitive/patterns';
import { parseArchiveFile, readArchiveHeads } from '../../agent/tasks/main/archive-jobs';
import { collectDiagnostics } from '../../agent/tasks/main/diagnostics/collect';
import { analyzeDependencies } from '../../agent/tools/code/main/dependencies/dependencies-job';
import { queryFile } from '../../agent/tools/code/main/json/query';
import { reviewCode } from '../../agent/tools/code/main/review/review-job';
import { compareFiles, compareFolders } from '../../agent/tools/files/main/compare';
import { planEdit } from '../../agent/tools/files/main/edit';
import { listFolder } from '../../agent/tools/files/main/file-list-tool';
import { searchFiles } from '../../agent/tools/files/main/file-search-tool';
import { describePath } from '../../agent/tools/files/main/file-stat-tool';
import { globFiles } from '../../agent/tools/files/main/glob-tool';
import { grep, grepFiles } from '../../agent/tools/files/main/grep';
import { officeText } from '../../agent/tools/files/main/office-text';
import { findInFolder, replaceText } from '../../agent/tools/files/main/replace';
import { runScript } from '../../agent/tools/task/main/workflow/script-job';
import { extractPage } from '../../agent/tools/web/main/article-extractor';
import { readPage } from '../../agent/tools/web/main/read-page';
import { type Job, serveJobs } from '../../base/process/main/job-server';

/** What `runJob` runs beside the main process, by the names that it is asked for. */
const JOBS: Record<string, Job> = {
  archive: parseArchiveFile,
  'archive-heads': readArchiveHeads,
  'audit-check': checkAudit,
  'audit-export': exportAudit,
  'audit-rebuild': planRebuild,
  'audit-search': searchAudit,
  'code-review': reviewCode,
  dependencies: analyzeDependencies,
  diagnostics: collectDiagnostics,
  'compare-files': compareFiles,
  'compare-folders': compareFolders,
  'extract-article': extractPage,
  'file-edit': planEdit,
  'file-search': searchFiles,
  'file-stat': describePath,
  glob: globFiles,
  grep,
  'grep-files': grepFiles,
  'json-query': queryFile,
  'list-folder': listFolder,
  'office-text': officeText,
  'read-page': readPage,
  'replace-find': findInFolder,
  'replace-text': replaceText,
  'sensitive-patterns': findPatterns,
  'workflow-script': runScript,
  'workspace-snapshot': buildFileSnapshot,
};

serveJobs(JOBS);
