/*
 * Translates between the editor's fields, the plan that a job stores and the words shown to the
 * user. compileSchedule checks the fields and gives a type with its spec: a cron expression,
 * minutes for 'every', or milliseconds for 'at'. parseSpecToSchedule goes back, trying stepOf
 * before timesOf and falling back to the raw expression. describeJob builds on the same two
 * helpers, so a new form has to be taught to the compiling, the reading and the describing side.
 */
import { localDateStr, localTimeStr } from '../../../base/data/shared/dates';
import { timeName } from '../../../base/data/shared/day-names';
import { roundTo, twoDigits } from '../../../base/data/shared/numbers';
import type { CronJob } from '../../../shell/store/shared/records';
import { cronError, DAYS_IN_MONTH, FIELD_BOUNDS, parseField } from './cron-rules';
import { MAX_INTERVAL } from './job-check';

/** A job's times as the editor's fields hold them. */
export interface Schedule {
  mode: 'daily' | 'weekly' | 'monthly' | 'yearly' | 'interval' | 'once' | 'raw';
  time: string; // "HH:MM"
  weekdays: string[]; // "0" is Sunday
  monthDays: string[];
  month: string;
  day: string;
  intervalNum: string;
  intervalUnit: string; // minutes: "1" or "60"
  date: string; // "YYYY-MM-DD"
  rawSpec: string;
}

/**
 * Just `mode` is certain to be there; the functions below supply defaults or refuse when a field
 * that the mode needs is absent.
 */
export type FriendlySchedule = Pick<Schedule, 'mode'> & Partial<Schedule>;
export type Plan = Pick<CronJob, 'type' | 'spec'>;
type Compiled = ({ ok: true } & Plan) | { ok: false; error: string };

export const WEEKDAY_NAMES = ['日', '一', '二', '三', '四', '五', '六'];

/**
 * Checks the form alone: five fields of word characters and the signs * , / -. Ranges and dates
 * are left to cronError, which runs after it.
 */
const RAW_FORM = /^[\w*,/-]+(\s+[\w*,/-]+){4}$/;

function parseTime(time = ''): { h: number; m: number } | null {
  // The whole match comes first and is skipped. Without a match the empty array leaves both
  // undefined, so null is returned.
  const [, h, m] = /^(\d{1,2}):(\d{1,2})$/.exec(time)?.map(Number) ?? [];
  return h !== undefined && m !== undefined && h < 24 && m < 60 ? { h, m } : null;
}

/** Sorted, each once; null when one of them is out of range, or there is none. */
function numbers(list: readonly string[] = [], min: number, max: number): number[] | null {
  // Duplicates go after the conversion, so "1" and "01" count once. The comparison is numeric, as
  // the default sort would put 15 before 2.
  const values = [...new Set(list.map(Number))].sort((a, b) => a - b);
  return values.length > 0 && values.every((value) => Number.isInteger(value) && value >= min && value <= max)
    ? values
    : null;
}

/** The values of a field that names them one by one or from the first to the last; null for any other. */
function fieldNumbers(field: string, name: keyof typeof FIELD_BOUNDS): number[] | null {
  if (!/^[\w,-]+$/.test(field)) return null;
  try {
    return [...parseField(field, FIELD_BOUNDS[name])].sort((a, b) => a - b);
  } catch {
    return null;
  }
}

/** The plan that a job stores, or what the user has to put right. */
export function compileSchedule(schedule: FriendlySchedule): Compiled {
  const failed = (error: string): Compiled => ({ ok: false, error });
  const cron = (spec: string): Compiled => ({ ok: true, type: 'cron', spec });
  if (schedule.mode === 'interval') return compileInterval(schedule);
  if (schedule.mode === 'once') {
    if (!schedule.date || !schedule.time) return failed('请填写日期和时间');
    // Without an offset the text is read as local time.
    const moment = new Date(`${schedule.date}T${schedule.time}:00`).getTime();
    return Number.isNaN(moment) ? failed('日期时间格式无效') : { ok: true, type: 'at', spec: String(moment) };
  }
  if (schedule.mode === 'raw') {
    // A Chinese input method writes "1，3，5".
    const spec = (schedule.rawSpec ?? '').normalize('NFKC').trim();
    if (!RAW_FORM.test(spec))
      return failed('cron 表达式格式无效（应为空格分隔的 5 段：分 时 日 月 周，支持数字、*、逗号、/）');
    // "0 9 31 4 *" passes the form above but names a day that April lacks.
    const error = cronError(spec);
    return error ? failed(`cron 表达式非法：${error}`) : cron(spec);
  }
  const time = parseTime(schedule.time);
  if (!time) return failed('请选择有效的时间');
  // Cron puts the minute first, and numbers drop leading zeros: "08:30" becomes "30 8".
  const clock = `${time.m} ${time.h}`;
  if (schedule.mode === 'daily') return cron(`${clock} * * *`);
  if (schedule.mode === 'weekly') {
    const days = numbers(schedule.weekdays, 0, 6);
    // An array in a template string is joined with commas, so [1, 3, 5] gives "1,3,5", just what
    // cron expects.
    return days ? cron(`${clock} * * ${days}`) : failed('请至少选择一个星期');
  }
  if (schedule.mode === 'monthly') {
    const days = numbers(schedule.monthDays, 1, 31);
    return days ? cron(`${clock} ${days} * *`) : failed('请至少选择一个日期');
  }
  // Yearly is the mode left over. A missing month becomes '', which Number turns into 0, below the
  // minimum, so it is refused.
  const [month] = numbers([schedule.month ?? ''], 1, 12) ?? [];
  if (!month) return failed('请选择有效月份');
  // The month must be known first, as it sets the highest day: 31 is refused for April, while 29
  // passes for February.
  const [day] = numbers([schedule.day ?? ''], 1, DAYS_IN_MONTH[month - 1]!) ?? [];
  return day ? cron(`${clock} ${day} ${month} *`) : failed('该月份没有这个日期');
}

function compileInterval({ intervalNum = '', intervalUnit }: FriendlySchedule): Compiled {
  // 1.1 times 60 would be 66.00000000000001.
  const minutes = roundTo(Number(intervalNum) * (intervalUnit === '60' ? 60 : 1), 6);
  // Written as a negation so that NaN fails too. 1.5 hours pass as 90 minutes; 1.5 minutes don't.
  if (!(minutes > 0 && Number.isInteger(minutes))) return { ok: false, error: '间隔数值必须是正整数' };
  if (minutes > MAX_INTERVAL) return { ok: false, error: '间隔不能超过 30 天' };
  return { ok: true, type: 'every', spec: String(minutes) };
}

/** A stored plan as the editor shows it: by the expression itself when no other way says it. */
export function parseSpecToSchedule({ type, spec }: Plan): FriendlySchedule {
  // For 'at' and 'every' the spec is a number and no expression, so the raw field stays empty.
  const raw: FriendlySchedule = { mode: 'raw', rawSpec: type === 'cron' ? spec : '' };
  const number = Number.parseInt(spec, 10);
  if (type === 'every') return number > 0 ? interval(number) : raw;
  if (type === 'at') {
    const moment = new Date(number);
    if (!(number > 0) || Number.isNaN(moment.getTime())) return raw;
    return { mode: 'once', date: localDateStr(moment), time: localTimeStr(moment) };
  }
  const fields = spec.trim().split(/\s+/);
  if (fields.length !== 5) return raw;
  const step = stepOf(fields);
  // Steps go first, since timesOf can't read them.
  return step ? interval(step) : (timesOf(fields) ?? raw);
}

function interval(minutes: number): FriendlySchedule {
  // 120 minutes become 2 hours, while 90 stay minutes.
  const isHours = minutes % 60 === 0;
  return {
    mode: 'interval',
    intervalNum: String(isHours ? minutes / 60 : minutes),
    intervalUnit: isHours ? '60' : '1',
  };
}

/** Minutes between the times of an expression that only steps through minutes or hours. */
function stepOf([minute = '', hour = '', ...days]: string[]): number | null {
  const step = (field: string) => Number(/^\*\/(\d+)$/.exec(field)?.[1] ?? 0);
  if (days.some((field) => field !== '*')) return null;
  if (hour === '*') return step(minute) || null;
  return minute === '0' ? step(hour) * 60 || null : null;
}

function timesOf([minute = '', hour = '', day = '', month = '', weekday = '']: string[]): FriendlySchedule | null {
  const [m, otherMinute] = fieldNumbers(minute, 'minute') ?? [];
  const [h, otherHour] = fieldNumbers(hour, 'hour') ?? [];
  // A second minute or hour means several times a day, which one `time` can't hold.
  if (m === undefined || h === undefined || otherMinute !== undefined || otherHour !== undefined) return null;
  const time = `${twoDigits(h)}:${twoDigits(m)}`;
  const [days, months] = [fieldNumbers(day, 'dayOfMonth'), fieldNumbers(month, 'month')];
  if (day === '*' && month === '*') {
    if (weekday === '*') return { mode: 'daily', time };
    const weekdays = fieldNumbers(weekday, 'dayOfWeek');
    return weekdays && { mode: 'weekly', time, weekdays: weekdays.map(String) };
  }
  // No mode holds a weekday together with a date, so "0 9 1 * 1" stays raw.
  if (weekday !== '*' || !days) return null;
  if (month === '*') return { mode: 'monthly', time, monthDays: days.map(String) };
  // The yearly form has room for one month and one day. "0 9 1 3,9 *" ends here, and describeCron
  // words it by itself.
  if (months?.length !== 1 || days.length !== 1) return null;
  return { mode: 'yearly', time, month: String(months[0]), day: String(days[0]) };
}

/** "每周一、三 08:30". */
export function describeJob({ type, spec }: Plan): string {
  const number = Number.parseInt(spec, 10);
  // A spec that isn't a number is shown as it stands.
  if (type === 'at') return Number.isNaN(number) ? spec : `单次 ${timeName(number)}`;
  if (type !== 'every') return type === 'cron' ? describeCron(spec) : String(type ?? '');
  if (!(number > 0)) return '按间隔触发';
  return number % 60 === 0 ? `每 ${number / 60} 小时` : `每 ${number} 分钟`;
}

export function describeCron(spec: string): string {
  const fields = spec.trim().split(/\s+/);
  const [minute, hour = '', day = '', month = ''] = fields;
  const step = fields.length === 5 ? stepOf(fields) : null;
  // Steps of minutes begin anew with each hour, which "every n minutes" would hide.
  if (step && minute === '0' && hour !== '*') return `每 ${step / 60} 小时`;
  const schedule = fields.length === 5 ? timesOf(fields) : null;
  if (schedule) return describeSchedule(schedule);
  const [months, days] = [fieldNumbers(month, 'month'), fieldNumbers(day, 'dayOfMonth')];
  // With stars in place of the date, timesOf yields the clock time alone. So "0 9 1 3,9 *" reads
  // "每年 3、9 月 1 日 09:00".
  const time = fields.length === 5 && fields[4] === '*' && timesOf([minute!, hour, '*', '*', '*'])?.time;
  return time && months && days ? `每年 ${months.join('、')} 月 ${days.join('、')} 日 ${time}` : `cron ${spec}`;
}

/** What a template's card says, and the list of jobs. */
export function describeSchedule(schedule: FriendlySchedule): string {
  const { mode, time = '', weekdays = [], monthDays = [], month, day, intervalNum, intervalUnit } = schedule;
  if (mode === 'interval') return `每 ${intervalNum} ${intervalUnit === '60' ? '小时' : '分钟'}`;
  // All seven weekdays read as daily.
  if (mode === 'daily' || (mode === 'weekly' && weekdays.length === 7)) return `每天 ${time}`;
  if (mode === 'weekly') return `每周${weekdays.map((name) => WEEKDAY_NAMES[Number(name)]).join('、')} ${time}`;
  if (mode === 'monthly') return `每月 ${monthDays.join('、')} 日 ${time}`;
  if (mode === 'yearly') return `每年 ${month} 月 ${day} 日 ${time}`;
  // Raw gives an empty text.
  return mode === 'once' ? `单次 ${time}` : '';
}
