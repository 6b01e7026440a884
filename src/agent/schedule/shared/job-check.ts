import { isRecord } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import type { CronJob } from '../../../shell/store/shared/records';
import { cronError, nextCronTime, parseCron } from './cron-rules';

export const MAX_INTERVAL = 43_200; // minutes: 30 days

/** What is wrong with a job, whoever made it; "" when it can be stored. */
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
  return specError(type, trimmed(spec));
}

function specError(type: CronJob['type'], spec: string): string {
  if (type === 'at') return /^-?\d+$/.test(spec) ? '' : 'at 任务的时间戳无效（应为毫秒数字）';
  if (type === 'every') {
    if (!/^\d+$/.test(spec) || Number(spec) === 0) return 'every 任务的间隔分钟数必须是正整数';
    return Number(spec) > MAX_INTERVAL ? 'every 任务的间隔不能超过 30 天' : '';
  }
  const error = cronError(spec);
  return error && `cron 表达式非法：${error}`;
}

/** When a job is due next, counted from a moment; null: never. The moment of a one-time job may have passed. */
export function dueAfter({ type, spec }: Pick<CronJob, 'type' | 'spec'>, from: number): number | null {
  if (type === 'cron')
    return cronError(spec) ? null : (nextCronTime(parseCron(spec), new Date(from))?.getTime() ?? null);
  const number = Number.parseInt(spec, 10);
  if (type === 'at') return Number.isNaN(number) ? null : number;
  return number > 0 ? from + number * 60_000 : null;
}
