/*
 * Tells the companion about the user's measurements, goals and weekly training plan, as lines for
 * the prompt. Each way in reads `bodyStats` afresh. `now` and `during` put the records in order of
 * date first and take the newest from the end, so `course` has to be handed them oldest first too.
 */
import { addDays, localDateStr } from '../../../../../base/data/shared/dates';
import { byDate, calcBMI, MEASURES, type Measure, readBodyStats } from '../../../../../life/body/shared/body';
import { readGoals } from '../../../../../life/body/shared/goals';
import { PLAN_DAYS, readPlan } from '../../../../../life/body/shared/weekly-plan';
import type { BodyRecord, BodyStats, Day } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import { type Area, searchable } from '../area';
import { dayText, listed } from '../telling';

const EARLIER_DAYS = 30;
const SHOWN_OF_PERIOD = 10;
const NAMES: Readonly<Record<Measure, readonly [name: string, unit: string]>> = {
  weight: ['体重', 'kg'],
  bodyFat: ['体脂率', '%'],
  muscle: ['肌肉量', 'kg'],
  waist: ['腰围', 'cm'],
};

/**
 * The caller has to check that the record holds this measure, else the missing value would be
 * printed as a word.
 */
const measured = (record: BodyRecord, measure: Measure): string => {
  const [name, unit] = NAMES[measure];
  return `${name} ${record[measure]}${unit}`;
};

/**
 * Only null and undefined count as not measured, so a 0 would be told. An empty note drops out
 * along with its space.
 */
function recordText(record: BodyRecord, today: Day): string {
  const values = MEASURES.filter((measure) => record[measure] != null).map((measure) => measured(record, measure));
  return [dayText(record.date, today), ...values, record.note].filter(Boolean).join(' ');
}

/** The newest value, the one of a month ago and the first. Its day is told unless it is `toldDay`. */
function course(
  records: readonly BodyRecord[],
  measure: Measure,
  { today, now }: UserRecords,
  toldDay: Day | undefined,
): string {
  const all = records.filter((record) => record[measure] != null);
  const [newest, first] = [all.at(-1), all[0]];
  if (!newest || !first) return '';
  const monthAgo = localDateStr(addDays(now, -EARLIER_DAYS));
  // On 10 April the limit is 11 March. With values of 1 January, 1 March and 20 March, the newest
  // is that of 20 March, compared with 1 March and 1 January. A lone value is its own first and is
  // compared with nothing.
  const earlier = [all.findLast(({ date }) => date <= monthAgo), first].filter((record) => record && record !== newest);
  // The one of a month ago may be the first as well; the Set keeps it from being told twice.
  const told = [...new Set(earlier)].map((record) => `${dayText(record!.date, today)} ${record![measure]}`);
  const compared = told.length > 0 ? `（${told.join('，')}）` : '';
  const day = newest.date === toldDay ? '' : `${dayText(newest.date, today)} `;
  return `${day}${measured(newest, measure)}${compared}`;
}

function goals(stats: BodyStats): string {
  const { targetWeight, targetBodyFat, dailyKcal } = readGoals(stats);
  return [
    targetWeight && `目标体重 ${targetWeight}kg`,
    targetBodyFat && `目标体脂率 ${targetBodyFat}%`,
    dailyKcal && `每天 ${dailyKcal} 千卡`,
  ]
    .filter(Boolean)
    .join('，');
}

export const body: Area = {
  title: '身体数据',
  permission: 'exercise',

  now(records) {
    const stats = readBodyStats(records.read('bodyStats'));
    const all = byDate(stats.records);
    // The last record may hold no weight, so the last one that does is looked for.
    const bmi = calcBMI(all.findLast(({ weight }) => weight != null)?.weight, stats.heightCm);
    // The place in `days` picks the weekday's name, so empty days may only be dropped after the
    // map.
    const plan = readPlan(records.read('weeklyTrainingPlan'))
      .days.map((items, day) => items.length > 0 && `${PLAN_DAYS[day]} ${items.map(({ text }) => text).join('、')}`)
      .filter(Boolean);
    // A record with nothing but a note doesn't count here, as this day heads the measured values.
    const newest = all.findLast((record) => MEASURES.some((measure) => record[measure] != null))?.date;
    const courses = MEASURES.map((measure) => course(all, measure, records, newest)).filter(Boolean);
    return [
      courses.length > 0 && `${dayText(newest!, records.today)} 量的：${courses.join('；')}`,
      [stats.heightCm && `身高 ${stats.heightCm}cm`, bmi && `BMI ${bmi}`, goals(stats)].filter(Boolean).join('，'),
      plan.length > 0 && `每周训练计划：${plan.join('；')}`,
    ];
  },

  during(records, period) {
    if (period.from > records.today) return [];
    // Earlier records stay in, since the last one before the period is told when the period itself
    // has none.
    const all = byDate(readBodyStats(records.read('bodyStats')).records).filter(({ date }) => date <= period.to);
    const told = all.map((record) => recordText(record, records.today)).reverse();
    // Nothing later than the period is left and `told` has the newest first, so its first `count`
    // entries are those of the period: with 12 records, 3 of them inside, the first 3.
    const count = all.filter(({ date }) => date >= period.from).length;
    if (count > 0) return [`${period.name}的身体数据：${listed(told.slice(0, count), SHOWN_OF_PERIOD, '次')}`];
    return [told.length > 0 && `${period.name}没有量身体数据，在那之前最近的一次：${told[0]}`];
  },

  byWords(records) {
    const noted = readBodyStats(records.read('bodyStats')).records.filter(({ note }) => note);
    return searchable(
      noted,
      ({ note }) => note ?? '',
      ([record]) => `身体数据 ${recordText(record!, records.today)}`,
    );
  },
};
