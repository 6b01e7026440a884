/*
 * Lists, creates and deletes the user's scheduled jobs, and turns loosely written requests into
 * what the job list takes. check looks a call over without changing anything; implementation
 * passes it to the function for its action. Both build a new job through meantJob, which drops the
 * scheduler's own fields, fits the job and its payload to their schemas and has specOf translate
 * the time. A time that can't be read travels on as text, so that the job list refuses it and
 * refusal can add advice.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import { isRecord, type JsonRecord, ownValue, recordOf } from '../../../../base/data/shared/objects';
import { readQuantity } from '../../../../base/data/shared/quantities';
import { spokenDay } from '../../../../base/data/shared/spoken-days';
import { spokenMoment } from '../../../../base/data/shared/spoken-moments';
import { numberIn } from '../../../../base/data/shared/written-numbers';
import { meantPath } from '../../../../base/files/main/paths';
import type { CronJobInput } from '../../../../shell/bridge/shared/types';
import type { CronJob } from '../../../../shell/store/shared/records';
import { namedArguments, unknownArgument } from '../../main/argument-names';
import { coerceArguments, type InputSchema, validateArguments } from '../../main/arguments';
import type { ToolContext } from '../../main/context';
import type { JobList } from '../../main/job-list';
import { failure, type ToolResult, toolClass } from '../../main/tool';

const DESCRIPTION = `管理用户的定时任务：提醒和周期性的后台任务。
【何时用】用户说“每天八点提醒我……”“每 30 分钟做一次……”“到某个时间跑一下……”时。
【注意】创建任务会请用户确认，这一步绕不过去。后台任务上不了网：用户要每天的新闻、股价这类得上网查的内容时，直接告诉他定时做不到，可以改成到点提醒他来问你。Lorwen没开着时不会触发，两小时内打开才补上：重要的提醒要顺便告诉用户。
【操作】list 列出全部任务；create 创建一个；delete 按 ID 删除一个。`;

/**
 * Serves twice: the model reads it as the description of a job, and meantJob fits each job to it.
 * A field that isn't listed here is therefore refused, not passed along.
 */
const JOB = {
  type: 'object',
  description: 'create 时必填：任务的定义',
  properties: {
    name: { type: 'string', description: '任务名称，如“喝水提醒”“每日复习计划”' },
    type: {
      type: 'string',
      enum: ['at', 'every', 'cron'],
      description: 'at 只跑一次；every 每隔几分钟；cron 按时间表',
    },
    spec: {
      type: 'string',
      description:
        'at：本地时间，如 "2026-03-05T09:00"，也可以写 "30分钟后" 或毫秒时间戳；every：分钟数，1 到 43200；cron：五段表达式（分 时 日 月 周），如 "0 9 * * *" 是每天九点，"30 8 * * 1-5" 是工作日 8:30；日和周都写时要同时符合',
    },
    executor: {
      type: 'string',
      enum: ['notify', 'agent_run'],
      description:
        'notify 弹桌面通知；agent_run 后台跑一个 Agent 任务，只能读文件和客户端里的数据、规划待办、发通知，不能上网、改文件或跑命令',
    },
    payload: {
      type: 'object',
      description:
        'notify：{title, body?}；agent_run：{prompt, workspace?}，workspace 是工作的文件夹，要已经存在，默认用户主目录',
    },
    enabled: { type: 'boolean', description: '是否启用，默认 true' },
  },
} as const;

/**
 * JOB says no more of a payload than that it is an object; its fields are checked here, by
 * executor. An executor without an entry has its payload passed on as given.
 */
const PAYLOADS: Record<string, InputSchema> = {
  notify: { properties: { title: { type: 'string' }, body: { type: 'string' } } },
  agent_run: { properties: { prompt: { type: 'string' }, workspace: { type: 'string' } } },
};

/** What the scheduler itself writes into a job, as `list` shows it. With an id it would change the job of that id. */
const OWN = ['id', 'createdAt', 'lastRunAt', 'nextRunAt', 'runningSince'];

/** Lets the agent look after the user's scheduled jobs. */
export const AutomationTool = toolClass({
  name: 'automation',
  brief:
    '定时提醒和周期任务（「每天八点提醒我喝水」「周五下午三点叫我」）：create、list、delete。job 是 {name, type, spec, executor, payload}：type 为 at 时 spec 写本地时间 "2026-03-05T09:00"，every 写分钟数，cron 写五段表达式；executor 写 notify 弹提醒，payload 为 {title, body}，写 agent_run 到点做一件事，payload 为 {prompt}，它上不了网。',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      action: { type: 'string', enum: ['list', 'create', 'delete'], description: '要做的操作' },
      jobId: { type: 'string', description: 'delete 时必填：任务 ID，list 里能看到' },
      job: JOB,
    },
    required: ['action'],
  },
  // Null means that nothing speaks against the call. Besides returning a failure this can throw,
  // since meantJob does so for unknown fields and for an enabled that isn't a boolean.
  async check({ action, job, jobId }, context) {
    const { jobs } = context;
    if (action === 'create' && !job) return failure('create 操作需要 job 参数');
    if (action === 'create') {
      const meant = meantJob(job, context);
      // Both the job list and its faultIn may be absent. Then no fault is found here and the
      // verdict is left to upsertJob.
      const fault = jobs?.faultIn?.(meant);
      return fault ? refusal(fault, meant) : null;
    }
    if (action !== 'delete') return null;
    if (!jobId) return failure('delete 操作需要 jobId 参数');
    // Without a job list no id is known, so a delete ends in the failure below.
    const known = (await jobs?.listJobs()) ?? [];
    return known.some(({ id }) => id === jobId) ? null : failure(`没有 ID 为 ${jobId} 的定时任务，先用 list 看一看`);
  },
  implementation: (args, context) => {
    const { jobs } = context;
    if (!jobs) return failure('加载定时任务模块失败：这里没有定时任务');
    // The function is called remove because delete is a reserved word. The lookup relies on action
    // being one of the three names in the schema.
    return { list, create, delete: remove }[args.action](jobs, args, context);
  },
});

async function list(store: JobList, _args: JsonRecord): Promise<ToolResult> {
  const jobs = await store.listJobs();
  if (jobs.length === 0) return { success: true, message: '当前没有定时任务', data: { jobs } };
  const lines = jobs.map((job) => `- ${job.name}（${kindOf(job)}，${job.enabled ? '启用' : '禁用'}，ID: ${job.id}）`);
  return { success: true, message: `当前共 ${jobs.length} 个定时任务：\n${lines.join('\n')}`, data: { jobs } };
}

function kindOf({ type, spec }: CronJob): string {
  // The moment is stored as milliseconds in a text. It has to become a number first, as Date would
  // try to read the text as a written date.
  if (type === 'at') return `一次性 ${new Date(Number(spec)).toLocaleString('zh-CN')}`;
  return type === 'every' ? `每 ${spec} 分钟` : `cron ${spec}`;
}

async function create(store: JobList, args: JsonRecord, context: ToolContext): Promise<ToolResult> {
  if (!args.job) return failure('create 操作需要 job 参数');
  // Worked out anew, not taken over from check, so "30分钟后" counts from this call of now().
  const meant = meantJob(args.job, context);
  const { ok, job, error } = await store.upsertJob(meant);
  // The job has to come back as well, because the message needs its stored name and id.
  if (!ok || !job) return refusal(error, meant);
  return { success: true, message: `已创建定时任务「${job.name}」（ID: ${job.id}）`, data: { job } };
}

/** The scheduler knows moments only by their milliseconds; here they may be said in words. */
function refusal(fault: string | undefined, { type, spec }: CronJobInput): ToolResult {
  // A spec of digits was already read as milliseconds, so advice on wording wouldn't help. Any
  // other character means that specOf left the text alone, as with "过几天".
  const isUnread = type === 'at' && /[^\d-]/.test(String(spec));
  const advice = isUnread ? `。没看懂「${spec}」是什么时候，可以写成 2026-03-05T09:00、明天下午3点 或 30分钟后` : '';
  return failure(`创建任务失败：${fault}${advice}`);
}

/** A part of a job, read as the arguments of a call are: what nobody knows would be told as done. */
function fitting(schema: InputSchema, given: JsonRecord): JsonRecord {
  // The order matters: other names for a field are settled first ("message" for body), or the
  // check for unknown names would refuse them. Values are converted last, when their fields are
  // known.
  const named = namedArguments(schema, given);
  const fault = unknownArgument(schema, named);
  if (fault) throw new Error(`创建任务失败：${fault}`);
  return coerceArguments(schema, named);
}

/** What a model asks for, as the scheduler takes it. */
function meantJob(asked: unknown, { workDir, now }: ToolContext): CronJobInput {
  // These have to go before fitting, which would refuse them as unknown. So a job copied from the
  // output of list can be created again, as a new one.
  const wanted = Object.entries(recordOf(asked)).filter(([name]) => !OWN.includes(name));
  // The payload is set aside because its schema depends on the executor, which is known only once
  // the job is fitted.
  const { payload: given, ...job } = fitting(JOB, Object.fromEntries(wanted));
  // Catches what conversion couldn't turn into a boolean, such as "maybe". The other fields are
  // left for the job list to judge.
  const fault = validateArguments({ properties: { enabled: JOB.properties.enabled } }, job);
  if (fault) throw new Error(`创建任务失败：${fault}`);
  const schema = ownValue(PAYLOADS, job.executor);
  const payload = schema && isRecord(given) ? fitting(schema, given) : given;
  const { workspace } = recordOf(payload);
  // The job runs later, so its folder is stored whole: "报告" under /项目 becomes /项目/报告. Without a
  // workspace no field is added.
  const folder = workspace ? { workspace: meantPath(workDir, String(workspace)) } : {};
  // The cast claims more than is known here: a missing name or an odd payload passes through for
  // the job list to refuse.
  return {
    ...job,
    spec: specOf(job, now()),
    payload: isRecord(payload) ? { ...payload, ...folder } : payload,
  } as unknown as CronJobInput;
}

/** The scheduler takes texts, for a moment its milliseconds; what is neither a number nor a time stays for it to refuse. */
function specOf({ type, spec }: JsonRecord, now: Date): string {
  const text = String(spec ?? '').trim();
  // Bare digits are final for each type: milliseconds for at, minutes for every. They mustn't
  // reach the readers of phrases below.
  if (/^-?\d+$/.test(text)) return text;
  if (type === 'at') return String(momentFromNow(text, now) ?? momentIn(text, now) ?? text);
  // "每隔2小时" loses its first two characters, and "2小时" is 120 minutes. A cron expression is passed
  // on as it stands.
  return type === 'every' ? String(spanIn(text.replace(/^每隔?/, ''), '分钟') ?? text) : text;
}

/** How long "2小时" is. "10点30分" is a time of day. */
const spanIn = (text: string, unit: string): number | undefined =>
  text.includes('点') ? undefined : readQuantity(text, { unit }).value;

/**
 * Needs the g flag to strip both ends of one phrase: "再过30分钟后" becomes "30分钟".
 */
const FROM_NOW = /^(?:再?过|in\s)|(?:[之以过]?后|later|from now)$/gi;

/** "30分钟后", "过两个小时", "in 2 hours". */
function momentFromNow(text: string, now: Date): number | null {
  const span = text.replace(FROM_NOW, '').trim();
  // An unchanged text had no word for "from now", so a plain "2小时" isn't a moment. A bare number,
  // as in "30后", lacks a unit and isn't guessed at. "再过一个半小时" gives 5400 seconds.
  const seconds = span === text || numberIn(span) !== null ? undefined : spanIn(span, '秒');
  return seconds === undefined ? null : now.getTime() + seconds * 1000;
}

/**
 * The first group is the day, the second everything from the T on, zone included; the inner groups
 * go unused.
 */
const ISO_TIME = /^(\d{4}-\d{2}-\d{2})(T\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:?\d{2})?)?$/i;

/** "2026-03-05T09:00", with a zone or without, "明天下午3点". "明天" and "明晚" don't say when; a date alone begins at midnight. */
function momentIn(text: string, now: Date): number | null {
  const calendar = { today: localDateStr(now), leans: 'future' as const };
  // A date alone gets a time because Date.parse takes a bare date as midnight UTC, but a date with
  // a time and no zone as local.
  const [, isoDay, isoTime = 'T00:00'] = ISO_TIME.exec(text) ?? [];
  // The day is looked up first, since Date.parse may roll 30 February over into March. An hour
  // such as 25:00 gives NaN, which becomes null so that the text is kept.
  if (isoDay) return spokenDay(isoDay, calendar) ? Date.parse(isoDay + isoTime) || null : null;
  const { days, clock, rest } = spokenMoment(text, calendar);
  const [named] = rest.trim() ? [] : days;
  // A named span whose ends differ is no single day and gives null. With no day named both sides
  // are undefined, thus equal, and the remaining text is tried as a day.
  const day = named?.from === named?.to ? (named?.from ?? spokenDay(rest, calendar)) : null;
  // Both parts are needed: "明天" has no clock time and "10点30分" has no day. There is no zone in the
  // text, so it is read as local time.
  return day && clock?.time ? Date.parse(`${day}T${clock.time}`) : null;
}

async function remove(store: JobList, { jobId }: JsonRecord): Promise<ToolResult> {
  if (!jobId) return failure('delete 操作需要 jobId 参数');
  // The job list has the last word on whether the id exists, so a job that vanished after check
  // still ends as a failure.
  const { ok, error } = await store.deleteJob(String(jobId));
  return ok ? { success: true, message: '已删除定时任务', data: { jobId } } : failure(`删除任务失败：${error}`);
}
