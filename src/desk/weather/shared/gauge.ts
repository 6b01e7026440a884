import { clamp } from '../../../base/data/shared/numbers';
import type { ForecastHour, Reading } from '../../../shell/store/shared/records';

/** °C at the ends of the scale. */
const COLDEST = -10;
const HOTTEST = 45;

/** The half circle of the gauge, in pixels of its box. */
export const GAUGE = { width: 168, height: 96, x: 84, y: 86, radius: 64 } as const;

/** Where a temperature stands on the scale, from 0 to 1; a missing one at its beginning. */
export const fractionOf = (temp: Reading): number =>
  temp === '--' ? 0 : clamp((temp - COLDEST) / (HOTTEST - COLDEST), 0, 1);

/** Degrees by which the needle, which lies to the right, is turned to a temperature. */
export const turnOf = (temp: Reading): number => 180 + fractionOf(temp) * 180;

/** A point of the gauge in the direction of the needle. */
export function pointAt(turn: number, radius: number = GAUGE.radius): { x: number; y: number } {
  const angle = (turn * Math.PI) / 180;
  return { x: GAUGE.x + radius * Math.cos(angle), y: GAUGE.y + radius * Math.sin(angle) };
}

/** An arc from the left end of the scale to a fraction of it. */
export function arcPath(fraction: number): string {
  const { radius } = GAUGE;
  const start = pointAt(180);
  const end = pointAt(180 + fraction * 180);
  return `M${start.x.toFixed(2)} ${start.y.toFixed(2)}A${radius} ${radius} 0 0 1 ${end.x.toFixed(2)} ${end.y.toFixed(2)}`;
}

const MAJOR = new Set([0, 5, 10]);

export const ticks = (fraction: number) =>
  Array.from({ length: 11 }, (_, index) => ({
    from: pointAt(180 + index * 18, 68),
    to: pointAt(180 + index * 18, MAJOR.has(index) ? 60 : 63),
    isMajor: MAJOR.has(index),
    isLit: index <= Math.round(fraction * 10),
  }));

/** A day's span on the whole scale, in per cent. */
export function rangeOf(min: Reading, max: Reading): { left: string; width: string } {
  const left = fractionOf(min);
  return { left: `${(left * 100).toFixed(1)}%`, width: `${(Math.max(0, fractionOf(max) - left) * 100).toFixed(1)}%` };
}

/** Pixels. `hour` is also the width of the cells under the curve. */
export const CURVE = { hour: 48, height: 78, inset: 10 } as const;

export interface Curve {
  width: number;
  line: string;
  area: string;
  dots: { x: number; y: number }[];
}

/** The temperatures of the coming hours, each over the middle of its cell; hours without one are passed over. null: there is nothing to draw. */
export function curveOf(hours: readonly ForecastHour[]): Curve | null {
  const temps = hours.map(({ temp }) => temp);
  const known = temps.filter((temp) => temp !== '--');
  if (known.length === 0) return null;
  const { hour, height, inset } = CURVE;
  const low = Math.min(...known) - 1;
  const high = Math.max(...known) + 1;
  const tenth = (value: number): number => Number(value.toFixed(1));
  const dots = temps.flatMap((temp, index) => {
    if (temp === '--') return [];
    const y = tenth(height - inset - ((temp - low) / (high - low)) * (height - 2 * inset));
    return [{ x: (index + 0.5) * hour, y }];
  });
  const line = `M${dots.map(({ x, y }) => `${x} ${y}`).join('L')}`;
  return {
    width: hours.length * hour,
    line,
    area: `${line}L${dots.at(-1)!.x} ${height}L${dots[0]!.x} ${height}Z`,
    dots,
  };
}
