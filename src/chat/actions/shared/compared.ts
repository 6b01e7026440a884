/*
 * Compares what a user said with what a proposed action holds, and words each contradiction as one
 * line. `saidIn` draws a day, a time and a number from the words, keeping each only where it is
 * unambiguous; `differences` reads the action's fields into the same form and compares. A part
 * missing from the words gives no line for it. `inOwnUnit` uses the same reading to mend a weight.
 */
import { timeIn } from '../../../base/data/shared/clock-times';
import { localDateStr } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { QUANTITIES, readQuantity } from '../../../base/data/shared/quantities';
import type { Calendar } from '../../../base/data/shared/spoken-days';
import { spokenMoment } from '../../../base/data/shared/spoken-moments';
import { festivalsAround } from '../../../life/calendar/shared/festivals';
import type { ChatAction } from './actions';
import { amountOf, clockOf, dayOf, dueDayOf, trimmedText } from './fields';

/** One price says nothing of the sum: "奶茶15一杯，三杯". */
const IS_PART = /一[杯份个张斤盒瓶]|每|AA|折|平分|分摊|人均/i;
/**
 * A comma or full stop ends the stretch after "收到", so "收到快递了，运费12" isn't taken for income.
 */
const EARNED = /[赚挣]|收到[^，,。；]{0,8}(?:钱|款|元|块|红包|转账|工资|\d)/;
const NUMBER = /\d[\d.,]*\s*[千万]?/g;
const JIN = /^\s*斤/;

const both = (said: string, shown: string): string => `你说的是「${said}」，这里是「${shown}」`;

/** What the user's own words hold: each only where they say it once. */
interface Said {
  day?: string;
  time?: string;
  /** As it was written: "128斤" is no 128. */
  number?: string;
}

function saidIn(words: string, now: Date, leans: Calendar['leans']): Said {
  const today = localDateStr(now);
  const { days, clock, rest } = spokenMoment(words, { today, leans, festivals: festivalsAround(today) });
  const [day] = days;
  // A span of days, or two days, leaves the day out.
  const isOneDay = days.length === 1 && day!.from === day!.to;
  // Numbers are counted in what is left without days and times: "12月30日午饭35" has just the 35.
  const numbers = [...rest.matchAll(NUMBER)];
  const [number] = numbers;
  // `NUMBER` stops before the unit, so the text right behind it is looked at.
  const unit = number && JIN.test(rest.slice(number.index + number[0].length)) ? '斤' : '';
  return {
    ...(isOneDay && { day: day!.from }),
    ...(clock?.time && !timeIn(rest) && { time: clock.time }),
    ...(numbers.length === 1 && { number: number![0].trim() + unit }),
  };
}

/** A weight in 斤 that a model has copied as the number alone. */
export function inOwnUnit(action: ChatAction, words: string, now: Date): ChatAction {
  const { number = '' } = action.type === 'add_body_record' ? saidIn(words, now, 'past') : {};
  // For "128斤" a weight of 128 becomes "128斤", while 64 differs from the spoken number and is
  // kept.
  return number.endsWith('斤') && trimmedText(action.weight) === number.slice(0, -1)
    ? { ...action, weight: number }
    : action;
}

/** Where an action says something else than its user did, both in one line. In doubt nothing is compared. */
export function differences(action: ChatAction, words: string, now: Date): string[] {
  const isChanged = action.type === 'update_task';
  // A batch holds several tasks, so one spoken day or time can't be held against it.
  const isTask = isChanged || (action.type === 'add_task' && !Array.isArray(action.tasks));
  const isBill = action.type === 'add_transaction';
  // A day without a clear direction is read as coming for tasks and as past for records.
  const { day, time, number } = saidIn(words, now, isTask ? 'future' : 'past');
  const found: (string | false | undefined)[] = [];
  const name = (date: string): string => dayName(date, localDateStr(now));
  if (isTask) {
    const date = (isChanged ? action.new_dueDate : action.dueDate) ?? action.date;
    const due = dueDayOf(date, now);
    const clock = clockOf(isChanged ? action.new_time : action.time, date);
    // Of a task that is there, the user may name the old ones.
    found.push(day && due !== day && (due || !isChanged) && both(name(day), due ? name(due) : '没有日期'));
    // A change without a new time gives no line, but a new task without the spoken time does.
    found.push(time && clock !== time && (clock || !isChanged) && both(time, clock || '没有时间'));
  } else if (isBill || ['add_diary', 'add_body_record', 'record_mood'].includes(action.type)) {
    const date = dayOf(action.date, now);
    found.push(day && date !== day && both(name(day), name(date)));
  }
  const amount = isBill ? action.amount : action.type === 'update_transaction' ? action.new_amount : undefined;
  // For "奶茶15一杯，买了3杯" the price of one is no sum, so nothing is compared.
  const sum = number && !IS_PART.test(words) ? readQuantity(number, QUANTITIES.money).value : undefined;
  const shown = amount === undefined ? null : amountOf(amount, QUANTITIES.money);
  found.push(sum !== undefined && shown !== null && shown !== sum && both(`${sum}`, `${shown}`));
  const weight = number && action.type === 'add_body_record' && readQuantity(number, QUANTITIES.weight).value;
  const weighed = amountOf(action.weight, QUANTITIES.weight);
  // Both weights must be readable and above zero in effect: null, undefined and 0 give no line.
  // "128斤" is compared as 64 kg.
  found.push(!!weight && !!weighed && weight !== weighed && both(`${weight} kg`, `${weighed} kg`));
  const isExpense = isBill && !/income|收入/i.test(trimmedText(action.txn_type));
  // Words of earning contradict a bill only if its type doesn't say income; a missing type counts
  // as an expense.
  found.push(isExpense && EARNED.test(words) && both('收入', '支出'));
  return found.filter((line) => typeof line === 'string' && line !== '') as string[];
}
