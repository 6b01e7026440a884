import { addDays, localDateStr } from '../../../base/data/shared/dates';
import { roundTo } from '../../../base/data/shared/numbers';
import type { BodyRecord, Day } from '../../../shell/store/shared/records';
import { type Metric, metricOf } from './metrics';

interface TrendPoint {
  date: Day;
  value: number;
}

export interface TrendSeries {
  metric: Metric;
  points: TrendPoint[];
  /** Each line has a scale of its own: the units differ. */
  low: number;
  high: number;
}

export interface Trend {
  series: TrendSeries[];
  /** Every day on which some line has a point. */
  dates: Day[];
}

/** "30", "90" or "all": the days up to today. */
type TrendRange = string;

const ROOM = 0.05;
/** Of the four between the lines of the grid. */
const STEPS = [0.1, 0.2, 0.5, 1, 2, 5, 10, 20, 50];

/** Records: oldest first. */
export function trendOf(
  records: readonly BodyRecord[],
  metrics: readonly Metric[],
  range: TrendRange,
  heightCm: number | null,
  today: Date,
): Trend {
  const start = range === 'all' ? '' : localDateStr(addDays(today, 1 - (Number(range) || 30)));
  const inRange = records.filter((record) => record.date >= start);
  const series = metrics.flatMap((metric) => {
    const points = inRange.flatMap((record) => {
      const value = metricOf(record, metric.key, heightCm);
      return value === null ? [] : [{ date: record.date, value }];
    });
    return points.length > 0 ? [{ metric, points, ...scaleOf(points) }] : [];
  });
  const dates = new Set(series.flatMap((line) => line.points.map((point) => point.date)));
  return { series, dates: [...dates].sort() };
}

/** Room around the values, up to round ones. A single value stands in the middle. */
function scaleOf(points: readonly TrendPoint[]): { low: number; high: number } {
  const values = points.map((point) => point.value);
  const [min, max] = [Math.min(...values), Math.max(...values)];
  const room = max === min ? 1 : (max - min) * ROOM;
  const [low, high] = [min - room, max + room];
  const foot = (step: number): number => roundTo(Math.floor(low / step) * step, 1);
  const step = max > min && STEPS.find((size) => foot(size) + 4 * size >= high);
  return step ? { low: foot(step), high: roundTo(foot(step) + 4 * step, 1) } : { low, high };
}

/** Why there is no chart to see; null when there is. */
export function trendMessage(metrics: readonly Metric[], { dates }: Trend): string | null {
  if (metrics.length === 0) return '请至少勾选一项指标查看趋势';
  if (dates.length >= 2) return null;
  if (metrics.length === 1 && metrics[0]!.key === 'bmi') return 'BMI 需要身高和体重数据，请先在上方记录中填写身高';
  return dates.length === 1 ? '数据不足两条，暂无法绘制趋势' : '暂无身体数据，记录后即可查看趋势';
}
