/*
 * Connects the pages' requests about tasks, archives, backups, usage and costs to the code that
 * answers them, and starts the clean-up work that follows a launch. One task host, made at
 * registration, serves the task requests and the nightly refresh. Heavier modules are imported
 * only when a request or timer needs them. Listeners, timers and ledgers are tied to the life of
 * the application: quitting stops and flushes them, clearing the data resets what they hold.
 */
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { modelCalled } from '../../../chat/models/main/model-called';
import { bookCall } from '../../../chat/models/shared/costs';
import { notOk } from '../../../shell/bridge/shared/failures';
import { isDateSure } from '../../../shell/recycle/main/expiry';
import type { MainContext } from '../../../shell/start/main/context';
import { isInsideApprovedWorkspace } from '../../security/main/workspace-trust';
import { autonomyLevel } from '../../shared/agent-settings';
import { toolUsed } from '../../tools/main/tool-used';
import { classifyToolCall, UsageLedger } from '../../tools/main/usage-ledger';
import { seedGuidelines } from './guidelines';
import { isWorkspaceThere, TaskHost } from './task-host';

/** The first page has come in. */
const MEMORIES_AFTER_MS = 5000;
const TIDY_AFTER_MS = 30_000;

/**
 * The import runs on first use; later calls get the same loaded module, so calling this for every
 * request costs little.
 */
const engine = () => import('./engine');
const keptFiles = () => import('./kept-files');

/**
 * Set by `registerAgentTasks`. Until then the nightly refresh finds null and does nothing.
 */
let taskHost: TaskHost | null = null;

/** For the scheduler, once a night. */
export async function dailyStateRefresh(): Promise<void> {
  await taskHost?.dailyStateRefresh();
}

/** The agent's tasks, and the pages' way to them. What they run on is loaded with the first task. */
export function registerAgentTasks(context: MainContext): void {
  const { bridge, life, log, store } = context;
  const host = new TaskHost(context);
  taskHost = host;
  bridge.handle('agent-run', (request) => host.run(request));
  bridge.handle('agent-is-workspace-there', isWorkspaceThere);
  // `task` may be missing; the host then gets no id and cancels all running tasks instead of one.
  bridge.handle('agent-cancel', (task) => host.cancel(task?.taskId));
  bridge.handle('agent-confirm-response', (answer) => host.confirm(answer));
  bridge.handle('agent-set-session-permission', ({ category, granted }) => host.setPermission(category, granted));
  bridge.handleFrom('agent-is-running', (asker) => host.state(asker));
  bridge.handle('agent-summarize', async (talk) => (await engine()).summarizeTalk(context, talk));
  bridge.handle('agent-kept-files', async (messageIds) => (await engine()).keptTasks(context, messageIds));
  bridge.handle('agent-rewind-files', async (messageId, replaced) => {
    // Has to settle before the engine touches the files; if it rejects, nothing is rewound and the
    // request fails.
    await host.giveWay();
    return (await engine()).rewindFiles(context, messageId, replaced);
  });
  bridge.handle('agent-export-diagnostics', async (request) =>
    (await engine()).exportDiagnostics(context, host, request),
  );
  bridge.handle('agent-log', ({ level, message, data }) => {
    // The level comes from a page, so only `error` and `warn` are looked up by name; whatever else
    // arrives is written as info. The method is called without its object, so the log's methods
    // must not depend on `this`.
    const write = level === 'error' || level === 'warn' ? log[level] : log.info;
    write(`[Renderer] ${message ?? ''}`, data);
    return { success: true };
  });
  // Whoever wants to be asked again means the tasks that run already, too.
  store.updates.add(({ values }) => {
    // Other keys change often and must not bring the cards back. Only a changed `agentConfig`
    // whose level is now something other than `auto` makes running tasks ask again.
    const isChanged = values.some(({ key }) => key === 'agentConfig');
    if (isChanged && autonomyLevel(store.read('agentConfig') ?? undefined) !== 'auto') host.askAgain();
  });
  registerArchives(context, host);
  registerBackups(context);
  registerUsage(context);
  registerCosts(context);
  life.onCleared.push(() => seedGuidelines(context));
  // Unreferenced timers do not keep the process alive by themselves.
  const timers = [
    setTimeout(() => void tellKeptMemories(context), MEMORIES_AFTER_MS).unref(),
    setTimeout(() => void tidyUp(context), TIDY_AFTER_MS).unref(),
  ];
  // A quit within the first seconds must not be followed by file work; clearing a timer that has
  // already fired does no harm.
  life.onQuit.push(() => timers.forEach(clearTimeout));
}

function registerArchives(context: MainContext, host: TaskHost): void {
  const { bridge } = context;
  // Made anew for each request, with a function for the names, so that the archives of the tasks
  // running at that moment are known and not those at registration.
  const archives = async () => {
    const { Archives } = await keptFiles();
    return new Archives(context, () => host.archiveNames);
  };
  bridge.handle('agent-list-resumable-sessions', async () => (await archives()).list());
  bridge.handle('agent-read-session-archive', async (taskId) => (await archives()).read(taskId));
  bridge.handle('agent-discard-session-archive', async (taskId) => (await archives()).discard(taskId));
  bridge.handle('agent-forget-conversation', async (id, tasks) => {
    // The host lets go of the conversation first; the archives are dealt with only once that has
    // finished.
    await host.forgetConversation(id);
    return (await archives()).forgetConversation(id, tasks);
  });
}

function registerBackups(context: MainContext): void {
  const { bridge, host, userData, now } = context;
  bridge.handle('agent-backup-list', async () => {
    try {
      // Done before listing, so that the page is not offered a backup that has already expired.
      await removeOldBackups(context);
      return { ok: true, items: (await keptFiles()).listBackups(userData) };
    } catch (error) {
      // `items` comes after the spread and is an array in either case, so a page can go through it
      // without looking at `ok`.
      return { ...notOk(error), items: [] };
    }
  });
  bridge.handle('agent-backup-restore', async (backup) => {
    try {
      const { restoreBackup, isRestoreTarget } = await keptFiles();
      // The check is handed to `restoreBackup` as a function, because the target path is known
      // only there.
      const validateTarget = (path: string) => isRestoreTarget(path, userData, isInsideApprovedWorkspace);
      // The await matters: without it a rejected restore would skip this catch and reach the page
      // as a failed call instead of a result that is not ok.
      return await restoreBackup(userData, recordOf(backup), {
        validateTarget,
        now: now(),
        trash: (path) => host.system.trash(path),
      });
    } catch (error) {
      return notOk(error);
    }
  });
}

async function removeOldBackups(context: MainContext): Promise<void> {
  const { cleanupExpiredBackups } = await keptFiles();
  const { store, userData, now } = context;
  // Takes the settings, the time and whether the date can be relied on, since expiry is judged by
  // the clock.
  cleanupExpiredBackups(userData, recordOf(store.read('agentConfig')), now(), isDateSure(context));
}

/** All runs of the application count, those of the scheduler included. */
function registerUsage({ bridge, userData, now, life }: MainContext): void {
  const ledger = new UsageLedger(userData, () => now().getTime());
  const stop = toolUsed.add((tool, args) => {
    const use = classifyToolCall(tool, args);
    // Calls that `classifyToolCall` gives nothing for are not counted.
    if (use) ledger.recordUse(use.kind, use.name);
  });
  life.onQuit.push(() => {
    // Listening ends before the flush, so no use can be recorded after the ledger has been
    // written.
    stop();
    ledger.flush();
  });
  life.onCleared.push(() => ledger.forget());
  bridge.handle('agent-usage-ledger', () => {
    try {
      return { ok: true, entries: ledger.getUsage() };
    } catch (error) {
      return { ...notOk(error), entries: [] };
    }
  });
}

/** Whatever the main process asks models for: tasks, their helpers, scheduled jobs and the memory. */
function registerCosts({ store, now, life }: MainContext): void {
  const stop = modelCalled.add(({ model, baseUrl }, usage) => {
    // A call whose usage is unknown is still booked, with 0 tokens and `usageMissing` true. With a
    // prompt of 120 and a completion of 30 those numbers are booked and the flag is false.
    const { prompt, completion } = usage ?? { prompt: 0, completion: 0 };
    const call = { model, baseUrl, prompt, completion, usageMissing: !usage };
    // The new ledger is worked out from the stored one inside the update, so two calls that end
    // close together are both counted; null, before the first booking, becomes undefined.
    store.update('agentCostStats', (ledger) => bookCall(ledger ?? undefined, call, now().getTime()));
  });
  life.onQuit.push(stop);
}

async function tellKeptMemories(context: MainContext): Promise<void> {
  try {
    // The import is inside the try as well: the timer drops the promise, so a module that fails to
    // load must end in the log and not as an unhandled rejection.
    await (await import('./kept-memories')).tellKeptMemories(context);
  } catch (error) {
    context.log.warn('[main] 整理上次留下的记忆失败:', errorMessage(error));
  }
}

/** Once the start is long over. */
async function tidyUp(context: MainContext): Promise<void> {
  try {
    const { cleanupOldTimelineFiles } = await keptFiles();
    // One after the other. If the timeline files fail, the backups wait for the next start or the
    // next time a page lists them.
    await cleanupOldTimelineFiles(context);
    await removeOldBackups(context);
  } catch (error) {
    context.log.warn('[main] 清理旧文件失败:', errorMessage(error));
  }
}
