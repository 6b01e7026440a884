/*
 * Collects timers and movements so that one stop ends them all. Each start adds a function that
 * undoes it, and a part is a scene whose stop is added to its parent.
 */
import { Motion } from '../../../../shell/ui/page/motion/motion';
import type { MotionStep } from '../../../../shell/ui/page/motion/play';

/** Timers and movements that end together. */
export class Scene {
  private stops = new Set<() => void>();

  after(ms: number, act: () => void): void {
    const timer = setTimeout(() => {
      // A timer that has fired needs no stop any more.
      this.stops.delete(stop);
      act();
    }, ms);
    const stop = (): void => clearTimeout(timer);
    this.stops.add(stop);
  }

  every(ms: number, act: () => void): void {
    const timer = setInterval(act, ms);
    this.stops.add(() => clearInterval(timer));
  }

  play(...steps: MotionStep[]): void {
    const moves = Motion.play(steps);
    this.stops.add(() => moves.kill());
  }

  /** It ends with this one, or before. */
  part(): Scene {
    const part = new Scene();
    this.stops.add(() => part.stop());
    return part;
  }

  stop(): void {
    // Copied and cleared first, so each stop runs once.
    const stops = [...this.stops];
    this.stops.clear();
    for (const stop of stops) stop();
  }
}
