/*
 * Draws the page of scheduled jobs: template cards, the job list and the recent runs. The first
 * showJobs call binds the buttons, subscribes to changes and draws the cards; later calls just
 * draw both lists again. Jobs come synchronously from the Store, while runs are asked for over the
 * bridge. Edits go out over the bridge too, and a successful one isn't drawn by its handler: the
 * subscription to 'cronJobs' does that.
 */
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { timeName } from '../../../base/data/shared/day-names';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import { emptyNote } from '../../../shell/settings/page/empty-note';
import { Store } from '../../../shell/store/page/store';
import type { CronJob, CronRun } from '../../../shell/store/shared/records';
import { whileBusy } from '../../../shell/ui/page/busy';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { showToast } from '../../../shell/ui/page/toast';
import { describeJob, describeSchedule } from '../shared/cron-format';
import { type Changed, failureOf } from './failure-of';
import { openEditor } from './job-editor';
import { durationOf, showRun, statusOf } from './run-detail';
import { CRON_PRESETS } from './templates';

/**
 * The rest of the answer is cut off before rendering: of 80 runs the first 50 get a row.
 */
const SHOWN_RUNS = 50;
const MAX_RESULT = 100; // characters

/**
 * Set before anything is bound and never reset, so handlers and subscriptions are added once
 * however often the page is opened.
 */
let isBound = false;
/**
 * Stays true once the user has asked for all cards. showJobList reads it, as its toggle would
 * otherwise fold the cards again at the next redraw.
 */
let showsAllTemplates = false;

/** Whenever the page is shown. */
export async function showJobs(): Promise<void> {
  if (!isBound) {
    isBound = true;
    onClick('cron-add', () => openEditor());
    onClick('cron-templates-all', () => {
      showsAllTemplates = true;
      byId('cron-templates')!.classList.remove('few');
    });
    onClick('cron-runs-refresh', () => void whileBusy(byId('cron-runs-refresh')!, showRunList));
    onClick('cron-runs-clear', () => void clearRuns());
    showTemplates();
    // Jobs run and end while the user looks at them. A run is recorded before its job moves on.
    // Runs hold all that they have made: nobody reads them for a page that isn't seen.
    const showAnew = (): unknown => byId('cron-jobs-list')!.offsetParent && void showLists();
    // offsetParent is null while the list or an element around it isn't displayed, so a hidden
    // page skips the work. Nothing is lost by that: showJobs draws both lists when the page is
    // shown again.
    Store.on('cronJobs', showAnew);
    // What was "明天 09:00" is today by then.
    onNewDay(showAnew);
  }
  await showLists();
}

/**
 * The jobs are on the page when this returns; the promise stands for the runs alone.
 */
function showLists(): Promise<void> {
  showJobList();
  return showRunList();
}

function showTemplates(): void {
  const card = (template: (typeof CRON_PRESETS)[number]) => html`<button
    class="cron-template"
    type="button"
    @click=${() => openEditor({ template })}
  >
    <b>${template.label}</b>
    <span>${template.desc}</span>
    <span class="cron-template-time">🕘 ${describeSchedule(template.schedule)}</span>
  </button>`;
  render(CRON_PRESETS.map(card), byId('cron-template-cards')!);
}

function showJobList(): void {
  const jobs = Store.load('cronJobs', []);
  // The second argument sets the class outright. With no jobs it is false and 'few' goes; with
  // three jobs it is true until all templates are asked for.
  byId('cron-templates')!.classList.toggle('few', jobs.length > 0 && !showsAllTemplates);
  // Keyed by id, so that a row's elements stay with their job when others are added or removed.
  const rows = repeat(jobs, ({ id }) => id, jobRow);
  render(jobs.length > 0 ? rows : emptyNote('暂无定时任务'), byId('cron-jobs-list')!);
}

/**
 * The order of the tests matters. A known next time wins over the rest; without one, a job that is
 * off or that repeats gets a dash. What remains is a one-time job still switched on, where
 * lastRunAt tells a failed attempt from a missed one.
 */
function nextText({ type, enabled, nextRunAt, lastRunAt }: CronJob): string {
  if (nextRunAt) return timeName(nextRunAt);
  if (!enabled || type !== 'at') return '—';
  return lastRunAt ? '没有了，上次没能完成' : '已错过';
}

function jobRow(job: CronJob) {
  const { id, name, enabled, executor } = job;
  const toggle = ({ currentTarget }: Event) => void setEnabled(id, (currentTarget as HTMLInputElement).checked);
  // `live` compares with the checkbox as it stands in the page. A click has already flipped it, so
  // after a failed save `enabled` is unchanged for lit, and without `live` the redraw would leave
  // the wrong state on show.
  return html`<div class="list-row cron-job ${enabled ? '' : 'off'}">
    <div class="settings-entry-about">
      <div class="settings-entry-name">
        ${name}<span class="tag">${executor === 'notify' ? '通知' : 'Agent 执行'}</span>
      </div>
      <p class="hint">${describeJob(job)} · 下次：${nextText(job)}</p>
    </div>
    <button class="btn btn-sm btn-quiet" type="button" aria-label=${nameInRow('编辑', name)} @click=${() => openEditor({ job })}>编辑</button>
    <button class="btn btn-sm btn-quiet btn-danger" type="button" aria-label=${nameInRow('删除', name)} @click=${() => void remove(id)}>删除</button>
    <label class="switch" title=${enabled ? '启用' : '禁用'}>
      <input type="checkbox" aria-label=${nameInRow('启用', name)} .checked=${live(enabled)} @change=${toggle} />
    </label>
  </div>`;
}

/** Tells the user of a failure; true when there was none. */
async function succeeded(request: Promise<Changed>, failed: string): Promise<boolean> {
  const failure = await failureOf(request);
  if (failure !== null) showToast(`${failed}：${failure}`, 'error');
  return failure === null;
}

async function setEnabled(id: string, enabled: boolean): Promise<void> {
  // Drawing again after a failure puts the switch back to what the Store holds.
  if (!(await succeeded(bridge!.ipc.invoke('cron-upsert', { id, enabled }), '更新失败'))) showJobList();
}

async function remove(id: string): Promise<void> {
  if (!(await showConfirm('确定要删除这个定时任务吗？'))) return;
  if (await succeeded(bridge!.ipc.invoke('cron-delete', id), '删除失败')) showToast('已删除');
}

/**
 * An answer without success and a rejected call both end as a note in the list, so callers may
 * leave the promise unawaited.
 */
async function showRunList(): Promise<void> {
  const list = byId('cron-runs-list')!;
  try {
    const answer = await bridge!.ipc.invoke('cron-runs');
    if (!answer.success) render(emptyNote(`加载失败：${answer.error}`), list);
    else if (answer.runs.length === 0) render(emptyNote('暂无执行记录'), list);
    else
      render(
        repeat(answer.runs.slice(0, SHOWN_RUNS), ({ id }) => id, runRow),
        list,
      );
  } catch (error) {
    render(emptyNote(`加载失败：${errorMessage(error)}`), list);
  }
}

function runRow(run: CronRun) {
  const { mark, look } = statusOf(run);
  // Compared with null further down, since 0 is a real duration: a run of 300 ms shows "0s".
  const seconds = durationOf(run);
  return html`<button class="list-row cron-run" type="button" title="点击查看完整输出" @click=${() => showRun(run)}>
    <span class="cron-run-mark ${look}">${mark}</span>
    <span class="cron-run-name grow">${run.jobName}</span>
    <span class="hint">${timeName(run.startedAt)}</span>
    <span class="hint cron-run-duration">${seconds === null ? '—' : `${seconds}s`}</span>
    ${run.result ? html`<span class="hint cron-run-result">${run.result.slice(0, MAX_RESULT)}</span>` : nothing}
  </button>`;
}

async function clearRuns(): Promise<void> {
  if (!(await showConfirm('确定要清空所有执行记录吗？此操作不可恢复。', '清空执行记录'))) return;
  if (!(await succeeded(bridge!.ipc.invoke('cron-clear-runs'), '清空失败'))) return;
  showToast('记录已清空');
  // Runs aren't read from the Store, so the emptied list has to be asked for here.
  await showRunList();
}
