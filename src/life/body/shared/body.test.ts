/*
 * Checks the rules of the shared body code without a page or a store: BMI, merging of records,
 * latest values, trends, goals and the stored plan. Small builders make records, metrics and goals
 * from just the fields that matter to a case. Many expectations use toMatchObject, which compares
 * only the listed fields. The trend tests pass a fixed day as today, so their results don't depend
 * on when they run.
 */
import { expect, test } from 'vitest';
import type { BodyGoals, BodyRecord } from '../../../shell/store/shared/records';
import { calcBMI, readBodyStats } from './body';
import { currentWeight, goalsWarning, readGoals, weightProgress } from './goals';
import { BS_METRICS, latestValues, type MetricKey } from './metrics';
import { trendMessage, trendOf } from './trend';
import { readPlan } from './weekly-plan';

/**
 * All measures start as null and the given ones override them. The cast hides that id and
 * updatedAt are absent unless a test sets them.
 */
const record = (date: string, values: Partial<BodyRecord>) =>
  ({ date, weight: null, bodyFat: null, muscle: null, waist: null, ...values }) as BodyRecord;
/**
 * The result follows the order of BS_METRICS, not that of the arguments.
 */
const metrics = (...keys: MetricKey[]) => BS_METRICS.filter((metric) => keys.includes(metric.key));
/**
 * Without a zone this is local time, so the calendar day is August 30 wherever the tests run.
 */
const today = new Date('2026-08-30T21:00:00');

// 70 / 1.75² is 22.857, rounded to 22.9. Numbers stored as text count as well, and a weight of
// zero counts as missing.
test.each([
  [70, 175, 22.9],
  ['70', '175', 22.9],
  [0, 175, null],
  [70, null, null],
])('%s kg at %s cm: BMI %s', (weight, height, bmi) => {
  expect(calcBMI(weight, height)).toBe(bmi);
});

// Both orders are tried because updatedAt has to decide, not the position in the list. The newer
// weight of 71 wins, while its empty waist takes the 80 of the older record.
test('a restored record stands behind the newer one of its day, and fills its gaps', () => {
  const restored = record('2026-08-01', { id: 'old', weight: 70, waist: 80, updatedAt: '2026-08-01T08:00:00Z' });
  const newer = record('2026-08-01', { id: 'new', weight: 71, updatedAt: '2026-08-01T09:00:00Z' });
  for (const records of [
    [restored, newer],
    [newer, restored],
  ])
    expect(readBodyStats({ records }).records).toMatchObject([{ id: 'new', weight: 71, waist: 80 }]);
});

// The result runs from newest to oldest, and the day with only body fat is passed over. Without a
// height there is no BMI for any record.
test('the latest two values skip records without the metric', () => {
  const records = [
    record('2026-08-01', { weight: 70 }),
    record('2026-08-02', { bodyFat: 20 }),
    record('2026-08-03', { weight: 71.25 }),
  ];
  expect(latestValues(records, 'weight', null)).toEqual([71.25, 70]);
  expect(latestValues(records, 'bmi', null)).toEqual([]);
});

// The scales reach one beyond the values, so weights of 70 to 72 give 69 to 73. The constant body
// fat of 20 still gets a range, 19 to 21, without which its position would be a division by zero.
// Waist has no values and therefore no series.
test('lines share the days of all, each on a scale of its own', () => {
  const records = [
    record('2026-08-01', { weight: 70 }),
    record('2026-08-02', { bodyFat: 20 }),
    record('2026-08-03', { weight: 72 }),
    record('2026-08-05', { weight: 71, bodyFat: 20 }),
  ];
  const trend = trendOf(records, metrics('weight', 'bodyFat', 'waist'), '30', null, today);
  expect(trend.dates).toEqual(['2026-08-01', '2026-08-02', '2026-08-03', '2026-08-05']);
  expect(trend.series).toMatchObject([
    { metric: { key: 'weight' }, low: 69, high: 73 },
    { metric: { key: 'bodyFat' }, low: 19, high: 21 },
  ]);
  // The range counts today: 30 days back from August 30 begin on August 1, 29 days on August 2.
  // That day has no weight, so the first date is August 3.
  expect(trendOf(records, metrics('weight'), '29', null, today).dates).toEqual(['2026-08-03', '2026-08-05']);
});

// Each row is chosen keys, number of days, expected message. BMI fails even with two weights, as
// the height passed below is null.
test.each([
  [[], 2, '请至少勾选一项指标查看趋势'],
  [['weight'], 0, '暂无身体数据，记录后即可查看趋势'],
  [['weight'], 1, '数据不足两条，暂无法绘制趋势'],
  [['bmi'], 2, 'BMI 需要身高和体重数据，请先在上方记录中填写身高'],
  [['weight'], 2, null],
] as [MetricKey[], number, string | null][])('%j over %i days: %s', (keys, days, message) => {
  const records = ['2026-08-20', '2026-08-21'].slice(0, days).map((date) => record(date, { weight: 70 }));
  const chosen = metrics(...keys);
  expect(trendMessage(chosen, trendOf(records, chosen, 'all', null, today))).toBe(message);
});

const goals = (startWeight: number | null, targetWeight: number | null) =>
  readGoals({ goals: { startWeight, targetWeight } as BodyGoals });

// Losing and gaining use the same formula: (75 - 80) / (70 - 80) and (63 - 60) / (66 - 60) are
// both 0.5. At 69 the share would be 1.1 and at 82 it would be -0.2, so both are clamped.
test.each([
  [80, 70, 75, { state: 'running', share: 0.5 }],
  [80, 70, 69, { share: 1 }],
  [80, 70, 82, { share: 0 }],
  [60, 66, 63, { share: 0.5 }],
  [70, 70.04, 70, { state: 'pointless' }],
  [80, null, 75, { state: 'incomplete' }],
  [80, 70, null, { state: 'incomplete' }],
  [null, null, 75, { state: 'none' }],
])('from %s to %s kg, now %s: %j', (start, target, now, progress) => {
  expect(weightProgress(goals(start, target), now)).toMatchObject(progress);
});

// The last row pins the limits as inclusive: 500 kg and 100 kcal are still accepted.
test.each([
  [{}, '请至少填写一个目标值'],
  [{ startWeight: 501 }, '体重请在 1-500 kg 之间'],
  [{ targetBodyFat: 0.5 }, '体脂率请在 1-80% 之间'],
  [{ dailyKcal: 99 }, '热量请在 100-20000 kcal 之间'],
  [{ startWeight: 500, dailyKcal: 100 }, null],
])('goals %j: %s', (values, warning) => {
  expect(goalsWarning(readGoals({ goals: values as BodyGoals }))).toBe(warning);
});

// Newest goes by date, not by position: the record added last is from July and must not win. Zero
// and a missing weight are skipped, which leaves 70.
test('the current weight is the newest one above zero', () => {
  const records = [record('2026-08-01', { weight: 70 }), record('2026-08-02', { weight: 0 }), record('2026-08-03', {})];
  const enteredLate = record('2026-07-01', { weight: 75 });
  expect(currentWeight([...records, enteredLate])).toBe(70);
});

// Text is trimmed and cut to 50 characters, while items without text and null entries vanish. An
// item without an id gets a fixed one, and a day that is no list becomes empty.
test('a stored plan always reads as seven days without empty items', () => {
  const stored = { days: [[{ id: 'a', text: ` ${'深'.repeat(60)}` }, { id: 'b' }, null, { text: '跑步' }], 'x'] };
  const { days } = readPlan(stored);
  expect(days).toEqual([
    [
      { id: 'a', text: '深'.repeat(50) },
      { id: 'tp-0-1002', text: '跑步' },
    ],
    [],
    [],
    [],
    [],
    [],
    [],
  ]);
  // Even a value of the wrong shape yields a full week, which lets withDay rely on a place for
  // each day.
  expect(readPlan([]).days).toHaveLength(7);
});
