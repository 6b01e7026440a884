/*
 * Ticks the registered instances once per animation frame and stops asking for frames when none is
 * left.
 */
import { attempt } from '../../../base/data/shared/attempt';

interface Ticking {
  /** `now` in ms. */
  tick(now: number): void;
}

const running = new Set<Ticking>();
let isPending = false;

/** All running instances share one frame request. */
export const ticker = {
  add(one: Ticking): void {
    running.add(one);
    request();
  },
  remove(one: Ticking): void {
    running.delete(one);
  },
};

function request(): void {
  if (isPending || running.size === 0) return;
  isPending = true;
  requestAnimationFrame(frame);
}

function frame(now: number): void {
  // Cleared before the ticks, so that an `add` during a tick can request the next frame. The
  // closing `request` then finds it pending and doesn't ask twice.
  isPending = false;
  for (const one of running) attempt('[FeelPals] 动画帧', () => one.tick(now));
  request();
}
