import type { Point } from './places';

const TICK_MS = 16;
/** A press that stays within this many pixels is a click, and moves nothing. */
const THRESHOLD = 5;

interface Desk {
  cursor(): Point | null;
  position(): Point;
  move(to: Point): void;
  fit: (place: Point) => Point;
}

/**
 * Lets a window follow the pointer until `end`. The page only tells when the press begins and ends: its own
 * coordinates are worth nothing while it moves, nor on scaled screens.
 */
export function followPointer(desk: Desk): () => void {
  const from = desk.cursor();
  if (!from) return () => {};
  const start = desk.position();
  let last = start;
  let moves = false;
  const follow = (): void => {
    const cursor = desk.cursor();
    if (!cursor) return;
    const [dx, dy] = [cursor.x - from.x, cursor.y - from.y];
    moves ||= Math.hypot(dx, dy) >= THRESHOLD;
    const to = desk.fit({ x: start.x + dx, y: start.y + dy });
    if (!moves || (to.x === last.x && to.y === last.y)) return;
    last = to;
    desk.move(to);
  };
  const timer = setInterval(follow, TICK_MS);
  return () => clearInterval(timer);
}
