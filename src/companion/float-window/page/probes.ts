/*
 * Builds the two objects through which the hover and the theater can be read and driven by hand.
 * Both work on the page's live objects, not on copies, so what is set here changes what the
 * companion does next. Showing and checking go through functions that the page hands in.
 */
import { steadyNow } from '../../../base/data/shared/steady-time';
import type { FloatBehavior, Ms } from '../../../shell/store/shared/records';
import { GAZE_REACH } from '../shared/gaze';
import { FloatHover, HOVER } from '../shared/hover';
import { type Bucket, type FloatTheater, PACE, SCENES, type Scene, type Stage, sceneTime } from '../shared/theater';
import type { Situation } from './situation';

type Clock = () => Ms;

/** How the pointer is understood, for whoever tries it out in the developer tools. Without a clock, the real one counts. */
export const hoverProbe = (hover: FloatHover) => ({
  setNow: (clock?: Clock) => {
    hover.now = clock ?? steadyNow;
  },
  // Puts the fields of a new FloatHover into the old one, as the page keeps its reference to that.
  // The clock stays, so one set by setNow outlasts the reset.
  reset: () => void Object.assign(hover, new FloatHover(), { now: hover.now }),
  analyze: () => hover.analyze(),
  state: () => hover.state(),
  consts: () => ({ ...HOVER, GAZE_RX: GAZE_REACH.x, GAZE_RY: GAZE_REACH.y }),
});

interface House {
  theater: FloatTheater;
  situation: Situation;
  stage(): Stage;
  show(scene: Scene): void;
  check(): void;
}

/** The same for its scenes, which nobody wants to wait for. `setNow` moves the calendar, not the pauses. */
export function theaterProbe({ theater, situation, stage, show, check }: House) {
  const change = (part: Partial<FloatBehavior>): void => {
    // Makes a new object and leaves the old one as it was. The change is neither stored nor sent
    // from here, and the next settings to arrive replace it.
    situation.behavior = { ...situation.behavior, ...part };
  };
  const hourCount = (): number => theater.hourCount(steadyNow());
  return {
    forcePlay: (bucket: Bucket): string | null => {
      // Names the bucket itself and doesn't go through check(); null means that no scene came of
      // it.
      const scene = theater.play(steadyNow(), bucket, stage());
      if (scene) show(scene);
      return scene?.face ?? null;
    },
    forceTick: check,
    forceNext: () => {
      theater.nextPlayAt = 0;
    },
    reset: () => theater.reset(),
    setNow: (clock?: Clock) => {
      theater.dateOf = () => new Date(clock?.() ?? Date.now());
    },
    setLiveliness: (liveliness: FloatBehavior['liveliness']) => change({ liveliness }),
    setEnabled: (on: boolean) => change({ theater: on }),
    setTimeAware: (on: boolean) => change({ timeAware: on }),
    bucketNow: () => sceneTime(theater.dateOf(steadyNow()), stage().isBusy),
    buckets: () => SCENES,
    calmIds: () => ['02', '35', '32', '30', '04', '06'],
    hourCount,
    capNow: () => PACE[situation.behavior.liveliness].perHour,
    state: () => {
      const { liveliness, theater: enabled } = situation.behavior;
      return { nextPlayAt: theater.nextPlayAt, hourCount: hourCount(), liveliness, enabled };
    },
  };
}
