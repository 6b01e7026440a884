/*
 * Stands in for the animated layer with the same members, so that callers needn't know which one
 * they have. Whatever has a result still reaches it: pages switch, items come and go, numbers get
 * their last value, and the `onDone` of closing and removing runs within the call. Pure decoration
 * does nothing.
 */
import type { MotionLayer } from './motion';
import { numberText } from './numbers';
import { switchAtOnce } from './page-switch';
import { plainToast } from './toasts';

const CELEBRATED_MS = 2000;
const nothing = (): void => {};

/** The same members without any movement, for a web view in which the animation library doesn't start. */
export const stillMotion: MotionLayer = {
  reduce: false,
  forceReduce: null,
  isBusy: false,
  pageTo(prev, next, dir = 0, options = {}) {
    const settings = typeof options === 'function' ? { onDone: options } : options;
    // The switch takes over the callbacks here. With no next page, or the same one, only
    // `rearrange` and then `onDone` are left to run.
    if (next && next !== prev) return switchAtOnce({ ...settings, prev, next, dir });
    settings.rearrange?.();
    settings.onDone?.();
  },
  modal: nothing,
  drawer: nothing,
  confirm: nothing,
  closeModal: (_layer, _panel, onDone) => onDone?.(),
  closeDrawer: (_layer, _panel, onDone) => onDone?.(),
  toast: plainToast,
  setSpeed: nothing,
  // Elements rest where their own style puts them; numbers get their last value.
  play(steps) {
    for (const { target, to, forever, onUpdate } of steps) {
      if (forever) continue;
      // Only a plain record takes the values of `to`; an element or a list has another prototype
      // and is left alone.
      if (Object.getPrototypeOf(target) === Object.prototype) Object.assign(target, to);
      onUpdate?.();
    }
    return { kill: nothing };
  },
  staggerIn: nothing,
  tickTo(element, value, options = {}) {
    if (element) element.textContent = numberText(value, options);
  },
  completeTask: nothing,
  undoTask: nothing,
  confetti: nothing,
  flipRemove(item, { onDone } = {}) {
    item.remove();
    onDone?.();
  },
  flipAdd(list, item, { prepend = true } = {}) {
    if (prepend) list.prepend(item);
    else list.append(item);
  },
  checkinCelebrate(overlay) {
    if (!overlay) return;
    Object.assign(overlay.style, { visibility: 'visible', opacity: '1' });
    // Without an animation to end it, a timer hides the overlay again after two seconds.
    setTimeout(() => Object.assign(overlay.style, { visibility: 'hidden', opacity: '0' }), CELEBRATED_MS);
  },
  hoverLift: Object.assign(() => [], { unbind: nothing }),
  bgmIcon: { init: nothing, play: nothing, pause: nothing },
};
