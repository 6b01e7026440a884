/*
 * Draws the dialog in which a scheduled job is made or changed, and sends the result to the main
 * process. One module-level `form` holds the value of each field; input events go through
 * `change`, which replaces it and draws the whole dialog again. `editor` reads and writes that
 * same value. On submit, `store` has `jobOf` check the fields and build the request, then leaves
 * in `willCome` what the closing message needs to know.
 */
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { byId } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { CronJobInput, CronWork } from '../../../shell/bridge/shared/types';
import { Store } from '../../../shell/store/page/store';
import type { CronJob } from '../../../shell/store/shared/records';
import { panelOf } from '../../../shell/ui/page/dialog';
import { showAlert } from '../../../shell/ui/page/dialogs';
import { type Edit, RecordForm } from '../../../shell/ui/page/record-form';
import { compileSchedule, parseSpecToSchedule, type Schedule, WEEKDAY_NAMES } from '../shared/cron-format';
import { failureOf } from './failure-of';
import type { Template } from './templates';

/** What stands in the fields; those that are hidden keep theirs. */
interface Form extends Schedule {
  name: string;
  executor: CronJob['executor'];
  title: string;
  body: string;
  prompt: string;
}

/**
 * The keys count as well as the values: `jobOf` looks up changed fields here to tell whether the
 * plan was touched. An edit of a schedule field without a key here would not be sent.
 */
const SCHEDULE: Schedule = {
  mode: 'daily',
  time: '09:00',
  weekdays: ['1'],
  monthDays: ['1'],
  month: '1',
  day: '1',
  intervalNum: '30',
  intervalUnit: '1',
  date: '',
  rawSpec: '',
};
const NEW_FORM: Form = { ...SCHEDULE, name: '', executor: 'notify', title: '', body: '', prompt: '' };

const MODES: readonly [Schedule['mode'], label: string][] = [
  ['daily', '每天'],
  ['weekly', '每周'],
  ['monthly', '每月'],
  ['yearly', '每年'],
  ['interval', '间隔'],
  ['once', '单次'],
  ['raw', '高级'],
];
/**
 * Monday first, while the values stay cron's own weekday numbers, with 0 for Sunday.
 */
const WEEK = ['1', '2', '3', '4', '5', '6', '0'];
const upTo = (count: number): string[] => Array.from({ length: count }, (_, i) => String(i + 1));

/**
 * Starts as the shared `NEW_FORM` and may be that object again for each new job, so it must be
 * replaced, not altered in place; otherwise one job's input would show up in the next.
 */
let form = NEW_FORM;

/** What the Agent's job or a template says, as it stands in the fields. */
function shownAs({ name, executor, payload }: CronWork & { name: string }): Partial<Form> {
  // The two kinds of payload have different fields; the wide type lets all three be read, and
  // those that are absent come out undefined.
  const { title, body, prompt }: Partial<Record<keyof Form, unknown>> = { ...payload };
  // The Agent may have given a number, or null for what it didn't need.
  const textOf = (value: unknown): string => String(value ?? '');
  // Null and undefined become '', a number 5 becomes '5', so that `trim` works on each of them
  // later.
  return { name, executor, title: textOf(title), body: textOf(body), prompt: textOf(prompt) };
}

const editor = new RecordForm<CronJob, Form>({
  id: 'cron-modal',
  keys: ['cronJobs'],
  find: (id) => Store.load('cronJobs', []).find((job) => job.id === id),
  texts: { name: 'line', title: 'line', body: 'text', prompt: 'text' },
  first: () => byId('cron-name')!,
  shown: () => show(),
  // Later spreads win: the defaults fill whatever the job and its parsed plan don't name.
  show: (job) => (job ? { ...NEW_FORM, ...shownAs(job), ...parseSpecToSchedule(job) } : NEW_FORM),
  read: () => form,
  write: change,
});

/** Without a job a new one is made, from the template if there is one. */
export function openEditor({ job, template }: { job?: CronJob; template?: Template } = {}): void {
  const start = template && { ...shownAs(template), ...template.schedule };
  void editor.open(job?.id ?? '', start);
}

/**
 * `editor` writes through this too, so each new value is drawn at once, whether it was typed or
 * loaded.
 */
function change(values: Partial<Form>): void {
  form = { ...form, ...values };
  show();
}

/**
 * List fields such as `weekdays` drop out as `never`, so `typed` can't put an input's text where
 * an array belongs.
 */
type TextField = { [K in keyof Form]: Form[K] extends string ? K : never }[keyof Form];
const typed =
  (field: TextField) =>
  ({ currentTarget }: Event): void =>
    change({ [field]: (currentTarget as HTMLInputElement).value });

/**
 * Can run any number of times: lit-html touches only the parts whose values differ, so an input
 * that stays keeps its focus while the user types.
 */
function show(): void {
  const { name, executor, mode } = form;
  const tab = (value: Form['executor'], label: string) =>
    html`<button type="button" class=${executor === value ? 'active' : ''} aria-pressed=${executor === value} @click=${() => change({ executor: value })}>${label}</button>`;
  const modeButton = ([value, label]: (typeof MODES)[number]) =>
    html`<button type="button" class=${mode === value ? 'active' : ''} aria-pressed=${mode === value} title=${value === 'raw' ? '直接编辑 cron 表达式' : ''} @click=${() => change({ mode: value })}>${label}</button>`;
  render(
    html`<div class="modal-head">
        <h2 id="cron-modal-title" class="modal-title">${editor.id ? '编辑定时任务' : '新建定时任务'}</h2>
      </div>
      <div class="segments cron-tabs">${tab('notify', '定时提醒')}${tab('agent_run', '定时Agent任务')}</div>
      <div class="field">
        <label for="cron-name">任务名称</label>
        <input id="cron-name" class="input" placeholder="如：喝水提醒" autocomplete="off" .value=${name} @input=${typed('name')} />
      </div>
      <div class="field">
        <label id="cron-mode-label">重复方式</label>
        <div class="segments cron-tabs" role="group" aria-labelledby="cron-mode-label">${MODES.map(modeButton)}</div>
      </div>
      <div class="cron-when">${when()}</div>
      ${executor === 'notify' ? notice() : instruction()}
      <div class="modal-actions">
        <button class="btn" type="button" data-close>取消</button>
        <button id="cron-save" class="btn btn-primary" type="submit">${editor.id ? '保存修改' : '创建'}</button>
      </div>`,
    panelOf(byId('cron-modal')!)!,
  );
}

/**
 * `live` compares with what the input really holds instead of the value drawn last, so the field
 * is set right even if its text was altered without an event.
 */
const timeField = () =>
  html`<div class="field">
    <label for="cron-time">时间</label>
    <input id="cron-time" class="input" type="text" data-holds="time" autocomplete="off" .value=${live(form.time)} @input=${typed('time')} />
  </div>`;

/** Buttons of which any number can be pressed. */
function choices(field: 'weekdays' | 'monthDays', values: readonly string[], label: (value: string) => string) {
  // Taken at drawing time, which is current enough because every flip draws again. With ['1', '3']
  // chosen, pressing 3 gives ['1'], then pressing 5 gives ['1', '5']. The order is that of the
  // presses, and the list can become empty.
  const chosen = form[field];
  const flip = (value: string) =>
    change({ [field]: chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value] });
  return values.map(
    (value) =>
      html`<button type="button" class="cron-choice ${chosen.includes(value) ? 'active' : ''}" aria-pressed=${chosen.includes(value)} @click=${() => flip(value)}>${label(value)}</button>`,
  );
}

/** Whoever chooses the 31st may mean the end of each month. */
function rareDays() {
  // Every month has 28 days, so only later ones can be skipped. ['31', '5', '30'] leaves 31 and
  // 30, shown as 30、31; the sort works on a copy and leaves the form's order alone.
  const days = form.monthDays.map(Number).filter((day) => day > 28);
  if (days.length === 0) return nothing;
  return html`<p class="hint">没有 ${days.sort((a, b) => a - b).join('、')} 日的月份会跳过</p>`;
}

/** The fields of the chosen way to repeat. */
function when() {
  const { mode, month, day, intervalNum, intervalUnit, date, rawSpec } = form;
  if (mode === 'daily') return timeField();
  if (mode === 'weekly')
    return html`<div class="field">
        <label>星期（可多选）</label>
        <div class="cron-week">${choices('weekdays', WEEK, (value) => `周${WEEKDAY_NAMES[Number(value)]}`)}</div>
      </div>
      ${timeField()}`;
  if (mode === 'monthly')
    return html`<div class="field">
        <label>日期（可多选）</label>
        <div class="cron-month">${choices('monthDays', upTo(31), (value) => value)}</div>
        ${rareDays()}
      </div>
      ${timeField()}`;
  // The months are inserted after the select's `.value` is set on the first drawing, so
  // `?selected` has to mark the right one.
  if (mode === 'yearly')
    return html`<div class="cron-line">
        每年
        <select class="input" aria-label="月" .value=${month} @change=${typed('month')}>
          ${upTo(12).map((value) => html`<option ?selected=${value === month}>${value}</option>`)}
        </select>
        月
        <input class="input" type="text" data-holds="whole" data-unit="日" min="1" max="31" inputmode="numeric" autocomplete="off" aria-label="日" .value=${live(day)} @input=${typed('day')} />
        日
      </div>
      ${timeField()}`;
  // The unit's value is its length in minutes, '1' or '60'; it also decides which kind of number
  // the field beside it holds.
  if (mode === 'interval')
    return html`<div class="cron-line">
      每
      <input class="input" type="text" data-holds=${intervalUnit === '60' ? 'number' : 'whole'} data-unit=${intervalUnit === '60' ? '小时' : '分钟'} min="1" inputmode="numeric" autocomplete="off" aria-label="间隔" .value=${live(intervalNum)} @input=${typed('intervalNum')} />
      <select class="input" aria-label="单位" .value=${intervalUnit} @change=${typed('intervalUnit')}>
        <option value="1">分钟</option>
        <option value="60">小时</option>
      </select>
      一次
    </div>`;
  // The date is taken on both `input` and `change`; getting the same value twice only draws again.
  if (mode === 'once')
    return html`<div class="field">
        <label for="cron-date">日期</label>
        <input id="cron-date" class="input" type="text" data-holds="date" autocomplete="off" .value=${live(date)} @input=${typed('date')} @change=${typed('date')} />
      </div>
      ${timeField()}`;
  return html`<div class="field">
    <label for="cron-raw">cron 表达式（分 时 日 月 周）</label>
    <input id="cron-raw" class="input" placeholder="如：*/10 * * * *（每 10 分钟）" autocomplete="off" .value=${rawSpec} @input=${typed('rawSpec')} />
    <p class="hint">支持数字、*、逗号列表、范围和 / 步进；如 30 9 * * 1-5 = 周一到周五 9:30</p>
  </div>`;
}

const notice = () =>
  html`<div class="field">
      <label for="cron-title">提醒标题</label>
      <input id="cron-title" class="input" placeholder="如：该喝水了" autocomplete="off" .value=${form.title} @input=${typed('title')} />
    </div>
    <div class="field">
      <label for="cron-body">提醒内容（可选）</label>
      <textarea id="cron-body" class="input" rows="2" placeholder="站起来活动一下" .value=${form.body} @input=${typed('body')}></textarea>
    </div>`;

const instruction = () =>
  html`<div class="field">
    <label for="cron-prompt">Agent 要执行的指令</label>
    <textarea id="cron-prompt" class="input" rows="4" placeholder="如：总结今天的对话内容" .value=${form.prompt} @input=${typed('prompt')}></textarea>
    <p class="hint">到点执行时，Agent 能读你在 Lorwen 里的记录，但不能上网，也不能运行命令或修改文件</p>
  </div>`;

/** What a job needs and the form doesn't hold. */
function missingIn({ name, executor, title, prompt }: Form): string {
  // Names just the first gap, or '' if there is none. Spaces alone count as nothing, since `jobOf`
  // trims the texts. A notice may go without a body.
  if (!name.trim()) return '请输入任务名称';
  if (executor === 'notify' && !title.trim()) return '请输入提醒标题';
  return executor === 'agent_run' && !prompt.trim() ? '请输入 Agent 要执行的指令' : '';
}

/** What the form makes; a text says what is missing. Times that nobody has touched stay as they are stored. */
function jobOf({ id, record, values, changes }: Edit<CronJob, Form>): CronJobInput | string {
  const plan = compileSchedule(values);
  const missing = missingIn(values) || (plan.ok ? '' : plan.error);
  // A missing text is told before a faulty plan. The second test adds no case, but lets TypeScript
  // know that `plan` has a type and spec below.
  if (missing || !plan.ok) return missing;
  const { executor } = values;
  const [name, title, body, prompt] = [values.name, values.title, values.body, values.prompt].map((text) =>
    text.trim(),
  );
  // The form doesn't show all of a job, such as the folder it works in.
  const kept = record?.executor === executor ? record.payload : {};
  // The form's texts win over the kept ones. When the executor has changed, nothing is kept, so an
  // agent's job doesn't carry the old notice's title.
  const payload = { ...kept, ...(executor === 'notify' ? { title, body } : { prompt }) };
  // Renaming a job changes only `name`, so no plan is sent; the scheduler then merges in the
  // stored type and spec and sees the same plan. Changing `time` from 09:00 to 10:00 sends both.
  const isPlanned = !id || Object.keys(changes).some((field) => field in SCHEDULE);
  const { type, spec } = plan;
  const when = isPlanned ? { type, spec } : {};
  // The id makes the scheduler change a job instead of creating one. `enabled` goes along only
  // with a new job, so editing one that is switched off doesn't switch it on.
  return { name, ...when, executor, payload, ...(id ? { id } : { enabled: true }) } as CronJobInput;
}

/** Whether the job that was stored last will come: its time may have passed, or it is switched off. */
let willCome = true;

/**
 * Gives false once the user has been told why nothing was stored, true when the main process has
 * accepted the job.
 */
async function store(edit: Edit<CronJob, Form>): Promise<boolean> {
  const input = jobOf(edit);
  const refuse = (reason: string): boolean => {
    void showAlert(reason);
    return false;
  };
  if (typeof input === 'string') return refuse(input);
  const request = bridge!.ipc.invoke('cron-upsert', input);
  const failure = await failureOf(request);
  if (failure !== null) return refuse(`${edit.id ? '保存' : '创建'}失败：${failure}`);
  // The same promise again, not a second request. It can't reject here, because `failureOf` has
  // already turned a rejection into a reason.
  const answer = await request;
  // A one-time job that has run and failed has no `nextRunAt`; renaming it succeeds, yet this
  // becomes false.
  willCome = answer.success && answer.job.enabled && answer.job.nextRunAt !== null;
  return true;
}

byId('cron-modal')!.addEventListener('submit', (event) => {
  event.preventDefault();
  // For an edit this is a function, because `willCome` is only known after `store` has its answer.
  // A new job is sent enabled, so its text is fixed.
  const done = editor.id ? () => (willCome ? '任务已更新，新计划已生效' : '任务已更新') : '任务已创建';
  void editor.save(store, done);
});
