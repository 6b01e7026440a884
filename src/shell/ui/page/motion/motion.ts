import { gsap } from 'gsap';
import { publish } from '../../../modules/page/modules';
import { checkinCelebrate } from './celebrate';
import { reducedMotion } from './core';
import { hoverLift } from './hover-lift';
import { closeDrawer, closeModal, confirm, drawer, modal } from './layers';
import { flipAdd, flipRemove, staggerIn } from './lists';
import { tickTo } from './numbers';
import { isBusy, pageTo } from './page-switch';
import { play } from './play';
import { bgmIcon } from './record-icon';
import { stillMotion } from './still';
import { completeTask, confetti, undoTask } from './tasks';
import { toast } from './toasts';

/** Durations are seconds. */
const animated = {
  /** Reduced motion: set values without animating. */
  get reduce(): boolean {
    return reducedMotion.now;
  },
  /** Overrides the system's preference; null follows it. */
  get forceReduce(): boolean | null {
    return reducedMotion.forced;
  },
  set forceReduce(value) {
    reducedMotion.forced = value;
  },
  /** A page switch is running. */
  get isBusy(): boolean {
    return isBusy();
  },
  pageTo,
  modal,
  closeModal,
  drawer,
  closeDrawer,
  confirm,
  toast,
  /** Of every animation; 0 is the normal speed. */
  setSpeed(factor: number): void {
    const root = gsap.globalTimeline;
    const now = root.time();
    root.timeScale(factor || 1);
    // Else the library's clock jumps: what runs skips its end, and what starts now waits for the old time.
    root.startTime(gsap.ticker.time - now / root.timeScale());
  },
  play,
  staggerIn,
  tickTo,
  completeTask,
  undoTask,
  confetti,
  flipRemove,
  flipAdd,
  checkinCelebrate,
  hoverLift,
  bgmIcon,
};

export type MotionLayer = typeof animated;

function libraryStarts(): boolean {
  try {
    gsap.set({ value: 0 }, { value: 1 });
    return true;
  } catch (error) {
    console.warn('[Motion] 动画库不可用，改为无动画:', error);
    return false;
  }
}

/** The one animation layer. Whatever moves goes through it, and it follows the system's wish for less motion. */
export const Motion: MotionLayer = libraryStarts() ? animated : stillMotion;

publish('Motion', Motion);
