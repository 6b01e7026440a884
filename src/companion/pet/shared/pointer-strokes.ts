interface Place {
  x: number;
  y: number;
}

/** The least way between two samples of the pointer, in pixels, that counts as a stroke. */
export const LEAST_STROKE = 45;

interface Stroke {
  axis: 'x' | 'y';
  forward: boolean;
}

/** One clear movement, along its longer axis. */
function strokeOf(from: Place, to: Place): Stroke | null {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const axis = Math.abs(dx) >= LEAST_STROKE && Math.abs(dx) >= Math.abs(dy) ? 'x' : 'y';
  const way = axis === 'x' ? dx : dy;
  return Math.abs(way) >= LEAST_STROKE ? { axis, forward: way > 0 } : null;
}

/** How many strokes a pointer made on its way, and how often it turned back: many of both are a wave. */
export function countStrokes(way: readonly Place[]): { strokes: number; turns: number } {
  const strokes = way.slice(1).flatMap((place, i) => strokeOf(way[i]!, place) ?? []);
  const turns = strokes.slice(1).filter(({ axis, forward }, i) => {
    const before = strokes[i]!;
    return axis === before.axis && forward !== before.forward;
  });
  return { strokes: strokes.length, turns: turns.length };
}
