/*
 * Wires the scheduler and the heartbeat into the application: where they get their time and files,
 * how a job is carried out, and how its result reaches the user. A run goes from `execute` to
 * `onRun`, which hands the page an agent's conversation first, then its notices, then word of a
 * failure. Pages reach both parts through bridge handlers, and quitting stops both.
 */
import { timeName } from '../../../base/data/shared/day-names';
import { runJob } from '../../../base/process/main/jobs';
import { notDone } from '../../../shell/bridge/shared/failures';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import type { CronJob, CronRun } from '../../../shell/store/shared/records';
import { isUserPickedPath } from '../../security/main/workspace-trust';
import { dailyStateRefresh } from '../../tasks/main/register';
import { setJobList } from '../../tools/main/job-list';
import { conversationIdOf, runOfHistory } from '../shared/run-conversation';
import { type Files, Heartbeat } from './heartbeat/heartbeat';
import { NoteConsent } from './heartbeat/note-consent';
import { workTimes } from './heartbeat/work-times';
import { MainPage } from './main-page';
import { reminders } from './reminders';
import { type Outcome, Scheduler } from './scheduler';
import type { Notify } from './unwatched-run';

const SNAPSHOT_MS = 60_000;
const MAX_SHOWN = 100; // characters of a notice in the history

type Notice = Extract<AgentProgressEvent, { type: 'notify' }>;

/** What the agent does at its times. */
export function registerSchedule(context: MainContext): void {
  const { host, log, store, now, life } = context;
  const page = new MainPage(context);
  const remind = reminders(page);
  // By job id, what the agent of its latest run has said. A new run puts a fresh list here, so
  // notices of an earlier one aren't told again.
  const notices = new Map<string, Notice[]>();
  const scheduler = new Scheduler({
    files: store,
    log,
    now,
    execute(job) {
      const own: Notice[] = [];
      notices.set(job.id, own);
      // Only collected here; tellOfRun sends them when the run has ended.
      const later: Notify = (title, body = '') => own.push({ type: 'notify', title, body });
      return execute(context, page, job, { remind, later });
    },
    isQuitting: () => life.quitting,
    onRun(job, run) {
      tellOfRun(page, job, run, notices.get(job.id));
      // Runs stand newest first, so index 1 is the one before, provided this run is already in the
      // list. After a failed run neither a further failure nor a missed time is told.
      const wasBroken = scheduler.listRuns(job.id)[1]?.status === 'failed';
      if (!wasBroken) tellOfFailure(page, remind, job, run);
    },
  });
  answerPages(context, scheduler);
  // When the conversation of a run is gone from the store, the run's prompt and detail go too. The
  // key alone doesn't tell a change from a removal, hence the read.
  store.updates.add(({ values }) => {
    for (const { key } of values) {
      const runId = runOfHistory(key);
      if (runId && !store.read(key as `agentChatHistory_${string}`)) scheduler.forgetWords(runId);
    }
  });
  // Tools get a function that returns this scheduler, the same one that the pages use.
  setJobList(() => scheduler);
  scheduler.start();
  scheduler.registerHook('0 4 * * *', () => void dailyStateRefresh());
  // Calling what `on` returned takes the listener off again, which happens on quitting.
  const stopWaking = host.app.on('resume', () => scheduler.wake());
  const heartbeat = startHeartbeat(context, page);
  life.onQuit.push(() => {
    stopWaking();
    scheduler.stop();
    heartbeat.stop();
  });
}

function startHeartbeat(context: MainContext, page: MainPage): Heartbeat {
  const { store, log, now, life, bridge } = context;
  const notify = notifier(page);
  // The page is asked about a note here; its reply comes back through 'note-answer' below.
  const consent = new NoteConsent(store, (note) => page.send('note-found', note));
  const heartbeat = new Heartbeat({
    store,
    log,
    now,
    notify,
    isPicked: isUserPickedPath,
    consent,
    isQuitting: () => life.quitting,
    wasAtWork: workTimes(life.tasks, store),
    snapshot: (workspace) => runJob('workspace-snapshot', workspace, { timeoutMs: SNAPSHOT_MS }) as Promise<Files>,
    // Imported when the first note is run, so the module isn't loaded at the start.
    runNote: async (task) => (await import('./heartbeat/note-task')).runNoteTask(context, task, notify),
  });
  bridge.handle('note-answer', (workspace, id, isYes) => {
    // Only a literal true counts as a yes, since the value comes from the page. When the consent
    // doesn't accept the answer, the page is told that the note has changed.
    if (!consent.answer(workspace, id, isYes === true)) return notDone('笺已经变了');
    // A yes starts a beat for that workspace at once; the page gets its answer without waiting for
    // it.
    if (isYes) void heartbeat.beat(workspace);
    return { success: true };
  });
  heartbeat.start();
  return heartbeat;
}

const notifier =
  (page: MainPage): Notify =>
  (title, body = '') =>
    page.send('agent-progress', { type: 'notify', title, body });

/** `later`: for what an agent says while it works. */
async function execute(
  context: MainContext,
  page: MainPage,
  job: CronJob,
  { remind, later }: { remind: Notify; later: Notify },
): Promise<Outcome> {
  if (job.executor === 'agent_run') return (await import('./agent-job')).runAgentJob(context, job, later);
  // Both known executors are handled by now or just below, so the type is narrowed to nothing; the
  // cast is there to name the unknown one in the error.
  if (job.executor !== 'notify') throw new Error(`未知执行器：${(job as CronJob).executor}`);
  // Without a window nobody would see the reminder, so this must not return a success.
  if (!page.isOpen) throw new Error('无可用窗口，无法发送通知');
  const shown = job.payload.title || 'Lorwen定时提醒';
  // The agent may have given a number.
  const body = String(job.payload.body ?? '');
  // The reminder may be joined with others that are due at the same moment; the result below still
  // speaks of this job alone.
  remind(shown, body);
  return {
    status: 'success',
    result: body ? `${shown}：${body.slice(0, MAX_SHOWN)}` : shown,
    detail: body ? `${shown}\n\n${body}` : shown,
  };
}

/**
 * A conversation is made of it at once; those that get lost are made at the next start. The agent's notices lead there,
 * so they come only now.
 */
function tellOfRun(page: MainPage, job: CronJob, run: CronRun, notices: readonly Notice[] = []): void {
  const { id: runId, jobId, jobName, detail, workspace, startedAt, finishedAt, status } = run;
  // A conversation needs something to show: notify jobs, missed or interrupted runs and runs
  // without detail get none, and notices collected for them aren't sent.
  if (job.executor !== 'agent_run' || !detail || (status !== 'success' && status !== 'failed')) return;
  const { prompt } = job.payload;
  const about = { runId, jobId, jobName, prompt, workspace };
  // Goes ahead of the notices, because they point to the conversation made from it.
  page.send('cron-agent-session', { ...about, output: detail, status, startedAt, finishedAt });
  const conversation = conversationIdOf(runId);
  for (const notice of notices) page.send('agent-progress', { ...notice, conversation });
}

/** Whoever relies on a job hears that it didn't come; of one that goes on failing, once. */
function tellOfFailure(page: MainPage, remind: Notify, { type }: CronJob, run: CronRun): void {
  const { id, jobName, executor, status, startedAt, result } = run;
  if (status === 'missed') {
    // A job of type 'at' has no further time, so its user is told to choose a new one.
    const next = type === 'at' ? '还需要的话，可以重新选个时间。' : '下一次会照常来。';
    remind(`「${jobName}」错过了时间`, `本来定在 ${timeName(startedAt)}，那时我没在运行。${next}`);
  }
  if (status !== 'failed') return;
  // Only an agent's run has a conversation that the notice can lead to.
  const conversation = executor === 'agent_run' ? conversationIdOf(id) : undefined;
  page.send('agent-progress', { type: 'notify', title: `「${jobName}」没能完成`, body: result, conversation });
}

function answerPages({ bridge }: MainContext, scheduler: Scheduler): void {
  // Adds the `success` that pages look for and keeps the scheduler's own fields: { ok: false,
  // error } becomes { success: false, ok: false, error }.
  const outcome = <T extends { ok: true }>(result: T | { ok: false; error: string }) =>
    result.ok ? { success: true as const, ...result } : { success: false as const, ...result };
  // For scheduler methods that answer directly. Spreading undefined adds no fields, so work
  // without a result gives a plain success.
  const answer = <T>(work: () => T) => {
    try {
      return { success: true as const, ...work() };
    } catch (error) {
      return notDone(error);
    }
  };
  bridge.handle('cron-list', () => answer(() => ({ jobs: [...scheduler.listJobs()] })));
  // These return promises: a refusal arrives as a value and goes through `outcome`, a rejection
  // through notDone.
  bridge.handle('cron-upsert', (job) => scheduler.upsertJob(job).then(outcome, notDone));
  bridge.handle('cron-delete', (jobId) => scheduler.deleteJob(jobId).then(outcome, notDone));
  bridge.handle('cron-runs', (jobId) => answer(() => ({ runs: [...scheduler.listRuns(jobId)] })));
  bridge.handle('cron-clear-runs', () => answer(() => scheduler.clearRuns()));
}
