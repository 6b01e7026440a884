interface Animated {
  /** `now` in ms; on a hidden page only the time is kept. */
  tick(now: number, hidden: boolean): void;
}

/** All running characters of the page share one frame request. Without any, the page spends no time on them. */
const running = new Set<Animated>();
const reported = new WeakSet<Animated>();
let request: number | null = null;

export function join(one: Animated): void {
  running.add(one);
  schedule();
}

export function leave(one: Animated): void {
  running.delete(one);
  if (running.size > 0 || request === null) return;
  cancelAnimationFrame(request);
  request = null;
}

function schedule(): void {
  if (request === null && running.size > 0) request = requestAnimationFrame(frame);
}

function frame(now: number): void {
  request = null;
  for (const one of [...running]) {
    // An earlier one's tick may have ended it.
    if (running.has(one)) tickGuarded(one, now);
  }
  schedule();
}

/** One broken character costs only itself. */
function tickGuarded(one: Animated, now: number): void {
  try {
    one.tick(now, document.hidden);
  } catch (error) {
    if (!reported.has(one)) console.error('[LWEngine] 动画帧出错:', error);
    reported.add(one);
  }
}
