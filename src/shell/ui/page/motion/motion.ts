import { type Modules, publish } from '../../../start/page/modules';

/** Everything happens at once; completion steps still run. */
export const Motion: Modules['Motion'] = {
  reduce: true,
  staggerIn() {},
  tickTo(element, value, { prefix = '', suffix = '', decimals = 0 } = {}) {
    element.textContent = prefix + value.toFixed(decimals) + suffix;
  },
  completeTask() {},
  flipRemove(item, { onDone } = {}) {
    item.remove();
    onDone?.();
  },
  confetti() {},
  checkinCelebrate() {},
};

publish('Motion', Motion);
