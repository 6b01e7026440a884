/*
 * Reads the repeat rule of a task as a model words it, in English or Chinese, and splits a rule
 * that names several days into one task per day. `forEachDay` calls `repeatOf` only to learn
 * whether the days are those of a month; its copies carry a raw rule, not a finished `RepeatRule`.
 * Wording that gives no period or interval throws `Unclear`, while null means that the task comes
 * once.
 */
import { WEEKDAYS } from '../../../base/data/shared/dates';
import { type JsonRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import type { RepeatRule } from '../../../shell/store/shared/records';
import { amountOf, saidIn, trimmedText, Unclear } from './fields';

/** The lists of tasks, and what one can repeat by. */
export const PERIODS = { daily: '日', weekly: '周', monthly: '月' };
export type Period = keyof typeof PERIODS;

export const periodIn = (value: unknown): Period | null => (ownValue(PERIODS, value) ? (value as Period) : null);

function periodNamed(rhythm: string): Period {
  if (rhythm.endsWith('月')) return 'monthly';
  return /[天日]$/.test(rhythm) ? 'daily' : 'weekly';
}

/** How models write that a task comes only once. */
const ONCE = /^(?:once|never|no|不重复|仅?一次)$/;

/** "weekly", or "每两周". */
const EVERY = /^每?(.*?)个?(?:天|日|周|星期|礼拜|月)$/;

export function repeatOf(value: unknown): RepeatRule | null {
  const rule: JsonRecord = typeof value === 'string' ? { type: value } : recordOf(value);
  const rhythm = saidIn(rule.type ?? rule.frequency ?? rule.unit).toLowerCase();
  if (!rhythm || ONCE.test(rhythm)) return null;
  const [, count] = EVERY.exec(rhythm) ?? [];
  // "每周" leaves an empty count, which still proves that EVERY matched; undefined means that it did
  // not, and then only the keys of PERIODS are left.
  const type = periodIn(rhythm) ?? (count === undefined ? null : periodNamed(rhythm));
  if (!type) throw new Unclear('只能按天、按周或按月重复');
  // `||`, not `??`: the empty count of "每周" has to become 1.
  const interval = amountOf(rule.interval || count || 1, { decimals: 0, min: 1 });
  if (!interval) throw new Unclear('没说清楚多久重复一次');
  return { type, interval };
}

/**
 * Sunday first: the place in this list is the index into WEEKDAYS.
 */
const ENGLISH = ['su', 'mo', 'tu', 'we', 'th', 'fr', 'sa'];

/** "周一", "1号": as `dueDate` understands it. */
function dayNamed(day: unknown, isOfMonth: boolean): string {
  const text = trimmedText(day).toLowerCase();
  if (isOfMonth) return /^\d+$/.test(text) ? `${text}号` : text;
  // Sunday may be 0 or 7, since 7 % 7 is 0; "Wednesday" is found by "we". Anything else, such as
  // "周一", gives -1 and stays as it is.
  const weekday = /^[0-7]$/.test(text) ? Number(text) % 7 : ENGLISH.indexOf(text.slice(0, 2));
  return weekday < 0 ? text : `周${WEEKDAYS[weekday]}`;
}

/** A rule comes once in its time: "每周一三跑步" are two tasks. */
export function forEachDay(task: JsonRecord): JsonRecord[] {
  const rule = recordOf(task.repeat);
  // "days": ["周一", "周三"], "weekday": "周一", "days": "周一、周三".
  const [, named = []] =
    Object.entries(rule).find(([name, value]) => Array.isArray(value) || name.includes('day')) ?? [];
  const days = [named]
    .flat()
    .flatMap((day) => saidIn(day).split(/[\s,，、]+/))
    .filter(Boolean);
  if (days.length === 0) return [task];
  const isOfMonth = repeatOf(rule)?.type === 'monthly';
  // A daily rule that names days becomes weekly, or each copy would come every day.
  const repeat = { ...rule, type: isOfMonth ? 'monthly' : 'weekly' };
  return days.map((day) => ({ ...task, dueDate: dayNamed(day, isOfMonth), repeat }));
}
