import { DAY_MS } from '../../../base/data/shared/dates';
import { isRecord } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import type { CronJob } from '../../../shell/store/shared/records';
import { cronError, nextCronTime, startOfMinute, storedCron } from './cron-rules';

export const MAX_INTERVAL = 43_200; // minutes: 30 days
/** What lies further ahead wasn't counted in milliseconds. */
const LATEST_MS = 100 * 366 * DAY_MS;

/** What is wrong with a job but for its times, whoever made it; "" when nothing is. */
export function jobError(job: unknown): string {
  if (!isRecord(job)) return 'job 必须是对象';
  const { name, type, spec, executor, payload } = job;
  if (!trimmed(name)) return 'name 不能为空';
  if (type !== 'at' && type !== 'every' && type !== 'cron') return 'type 必须是 at/every/cron 之一';
  if (!trimmed(spec)) return 'spec 不能为空';
  if (executor !== 'notify' && executor !== 'agent_run') return 'executor 必须是 notify/agent_run 之一';
  if (!isRecord(payload)) return 'payload 必须是对象';
  if (executor === 'notify' && !trimmed(payload.title)) return 'notify 执行器需要 payload.title';
  if (executor === 'agent_run' && !trimmed(payload.prompt)) return 'agent_run 执行器需要 payload.prompt';
  return '';
}

/** Why a job would never come at the times that somebody sets; "" when it will. */
export function planError({ type, spec: given }: Pick<CronJob, 'type' | 'spec'>, now: number): string {
  const spec = given.trim();
  if (type === 'at') return momentError(spec, now);
  if (type === 'every') {
    if (!/^\d+$/.test(spec) || Number(spec) === 0) return 'every 任务的间隔分钟数必须是正整数';
    return Number(spec) > MAX_INTERVAL ? 'every 任务的间隔不能超过 30 天' : '';
  }
  const error = cronError(spec) || (dueAfter({ type, spec }, now) === null ? `四年之内都不会到：${spec}` : '');
  return error && `cron 表达式非法：${error}`;
}

function momentError(spec: string, now: number): string {
  const moment = Number(spec);
  if (!/^-?\d+$/.test(spec) || moment > now + LATEST_MS) return 'at 任务的时间戳无效（应为毫秒数字）';
  // The minute under way still counts: the job comes at once.
  if (moment >= startOfMinute(now)) return '';
  return `这个时间已经过去了：${new Date(moment).toLocaleString('zh-CN')}，现在是 ${new Date(now).toLocaleString('zh-CN')}`;
}

/** When a job is due next, counted from a moment; null: never. The moment of a one-time job may have passed. */
export function dueAfter({ type, spec }: Pick<CronJob, 'type' | 'spec'>, from: number): number | null {
  if (type === 'cron') {
    const cron = storedCron(spec);
    return (cron && nextCronTime(cron, new Date(from))?.getTime()) ?? null;
  }
  const number = Number.parseInt(spec, 10);
  if (type === 'at') return Number.isNaN(number) ? null : number;
  return number > 0 ? from + number * 60_000 : null;
}
