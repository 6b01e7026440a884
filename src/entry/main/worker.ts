/*
 * Answers jobs by their name. Each name in the table stands for a function that imports its module
 * when called, picks one export and passes it the job's data. `later` hands back what that export
 * answers, while `answering` wraps `later` and puts the answer through `limitedAnswer`. The names
 * of exports are checked against their modules, but the cast to `Job` drops the types of
 * parameters and results, so a changed signature in a job's module is not reported here.
 */
import { limitedAnswer } from '../../agent/tools/main/limited-result';
import { type Job, serveJobs } from '../../base/process/main/job-server';

/** A thread reads the code of a job when that is first asked for. */
const later =
  <Exports>(load: () => Promise<Exports>, name: keyof Exports): Job =>
  async (data) =>
    ((await load())[name] as Job)(data);

/** One whose answer is a tool's result. */
const answering =
  <Exports>(load: () => Promise<Exports>, name: keyof Exports): Job =>
  async (data) =>
    limitedAnswer(await later(load, name)(data));

/** What `runJob` runs beside the main process, by the names that it is asked for. */
const JOBS: Record<string, Job> = {
  archive: later(() => import('../../agent/tasks/main/archive-jobs'), 'parseArchiveFile'),
  'archive-heads': later(() => import('../../agent/tasks/main/archive-jobs'), 'readArchiveHeads'),
  'audit-check': later(() => import('../../agent/security/main/ledger/jobs'), 'checkAudit'),
  'audit-export': later(() => import('../../agent/security/main/ledger/jobs'), 'exportAudit'),
  'audit-rebuild': later(() => import('../../agent/security/main/ledger/jobs'), 'planRebuild'),
  'audit-search': later(() => import('../../agent/security/main/ledger/jobs'), 'searchAudit'),
  'code-review': answering(() => import('../../agent/tools/code/main/review/review-job'), 'reviewCode'),
  dependencies: answering(
    () => import('../../agent/tools/code/main/dependencies/dependencies-job'),
    'analyzeDependencies',
  ),
  diagnostics: later(() => import('../../agent/tasks/main/diagnostics/collect'), 'collectDiagnostics'),
  'compare-files': later(() => import('../../agent/tools/files/main/compare'), 'compareFiles'),
  'compare-folders': later(() => import('../../agent/tools/files/main/compare'), 'compareFolders'),
  'copy-by-hash': later(() => import('../../agent/loop/main/file-history-copies'), 'copyByHash'),
  'extract-article': later(() => import('../../agent/tools/web/main/article-extractor'), 'extractPage'),
  'file-edit': later(() => import('../../agent/tools/files/main/edit'), 'planEdit'),
  'file-rewrite': later(() => import('../../agent/tools/files/main/rewrite'), 'rewriteFile'),
  'file-search': later(() => import('../../agent/tools/files/main/file-search-tool'), 'searchFiles'),
  'file-text': later(() => import('../../agent/tools/files/main/file-read-tool'), 'readFileText'),
  'file-stat': later(() => import('../../agent/tools/files/main/file-stat-tool'), 'describePath'),
  glob: later(() => import('../../agent/tools/files/main/glob-tool'), 'globFiles'),
  grep: later(() => import('../../agent/tools/files/main/grep'), 'grep'),
  'grep-files': later(() => import('../../agent/tools/files/main/grep'), 'grepFiles'),
  'heic-to-jpeg': later(() => import('../../chat/models/main/heic-picture'), 'heicToJpeg'),
  'json-query': answering(() => import('../../agent/tools/code/main/json/query'), 'queryFile'),
  'judge-command': later(() => import('../../agent/security/main/commands/judge-command'), 'judgeCommand'),
  'list-folder': later(() => import('../../agent/tools/files/main/file-list-tool'), 'listFolder'),
  'look-at': later(() => import('../../agent/loop/main/file-history-copies'), 'lookAt'),
  'open-list': later(() => import('../../shell/store/main/open-list'), 'openListFile'),
  'office-text': later(() => import('../../agent/tools/files/main/office-text'), 'officeText'),
  'read-page': later(() => import('../../agent/tools/web/main/read-page'), 'readPage'),
  'replace-find': later(() => import('../../agent/tools/files/main/replace'), 'findInFolder'),
  'replace-text': later(() => import('../../agent/tools/files/main/replace'), 'replaceText'),
  'sensitive-patterns': later(() => import('../../agent/security/main/sensitive/patterns'), 'findPatterns'),
  'workflow-fault': later(() => import('../../agent/tools/task/main/workflow/script-job'), 'scriptFault'),
  'workflow-script': later(() => import('../../agent/tools/task/main/workflow/script-job'), 'runScript'),
  'workspace-stamps': later(() => import('../../agent/loop/main/workspace-changes'), 'stampsIn'),
  'workspace-snapshot': later(() => import('../../agent/main/workspace-snapshot'), 'buildFileSnapshot'),
};

// Stands last because `JOBS` is a constant that must be filled before it is handed over. Filling
// it imports none of the jobs' modules, since an entry is only a function waiting for its data. A
// call of `grep`, for example, imports the module `grep`, takes the export `grep` and runs it; a
// later `grep-files` in the same thread finds that module loaded and only picks another export. A
// failed import and an error in the job both reject the promise of that one call. The keys are
// what callers ask for, so a renamed key has to change with them, while an export can be renamed
// here alone.
serveJobs(JOBS);
