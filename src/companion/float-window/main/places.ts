import { clamp } from '../../../base/data/shared/numbers';
import type { Bounds, Display } from '../../../shell/host/main/host';
import { GAZE_REACH } from '../shared/gaze';

/** All places are in device-independent pixels, and name the window's top left corner. */
export interface Point {
  x: number;
  y: number;
}

export const SIZE = { width: 132, height: 162 };

/** Between the window and the edges of a screen, and at its first place. */
const MARGIN = 8;
const INSET = 24;

export function isPlace(value: unknown): value is Point {
  const { x, y } = (value ?? {}) as Partial<Point>;
  return Number.isFinite(x) && Number.isFinite(y);
}

function distance({ x, y }: Point, { x: left, y: top, width, height }: Bounds): number {
  return Math.hypot(x - clamp(x, left, left + width), y - clamp(y, top, top + height));
}

function nearest(place: Point, displays: readonly Display[]): Display | undefined {
  return [...displays].sort((a, b) => distance(place, a.bounds) - distance(place, b.bounds))[0];
}

/** The nearest place at which the whole window lies on one screen. */
export function keepInside({ x, y }: Point, displays: readonly Display[]): Point {
  const area = nearest({ x, y }, displays)?.workArea;
  if (!area) return { x: Math.round(x), y: Math.round(y) };
  const within = (at: number, start: number, room: number, size: number): number =>
    Math.round(Math.max(start + MARGIN, Math.min(at, start + room - size - MARGIN)));
  return { x: within(x, area.x, area.width, SIZE.width), y: within(y, area.y, area.height, SIZE.height) };
}

/** At the bottom right of the main screen. undefined: the host knows no screens. */
export function firstPlace(displays: readonly Display[]): Point | undefined {
  const area = (displays.find(({ primary }) => primary) ?? displays[0])?.workArea;
  return area && { x: area.x + area.width - SIZE.width - INSET, y: area.y + area.height - SIZE.height - INSET };
}

/** Whether a place has nothing to do with these screens: a screen it was on is gone. */
export function isOffScreen({ x, y }: Point, displays: readonly Display[]): boolean {
  const bounds = displays.map((display) => display.bounds);
  return (
    x < Math.min(...bounds.map((one) => one.x)) - SIZE.width ||
    x > Math.max(...bounds.map((one) => one.x + one.width)) ||
    y < Math.min(...bounds.map((one) => one.y)) - SIZE.height ||
    y > Math.max(...bounds.map((one) => one.y + one.height))
  );
}

/** Where the pointer is, seen from the middle of the window: as far as the eyes go, and in pixels. */
export function gazeAt(
  cursor: Point,
  window: Point,
  displays: readonly Display[],
): [x: number, y: number, dist: number] {
  const middle = { x: window.x + SIZE.width / 2, y: window.y + SIZE.height / 2 };
  const scale = nearest(middle, displays)?.scaleFactor || 1;
  // Some systems tell the pointer's place in the screen's own pixels.
  const scaled = { x: cursor.x / scale, y: cursor.y / scale };
  const { x, y } = distance(scaled, { ...window, ...SIZE }) === 0 ? scaled : cursor;
  const [dx, dy] = [x - middle.x, y - middle.y];
  return [clamp(dx / GAZE_REACH.x, -1, 1), clamp(dy / GAZE_REACH.y, -1, 1), Math.round(Math.hypot(dx, dy))];
}
