import { recordOf } from '../../../base/data/shared/objects';
import type { FloatBehavior } from '../../../shell/store/shared/records';

/** How the companion on the desktop behaves, whatever part of it is stored. */
export function readFloatBehavior(stored: unknown): FloatBehavior {
  const { interact, theater, liveliness, timeAware, gazeFollow, focusQuiet } = recordOf(stored);
  const { poke, pokeCombo, hold, approach, tease } = recordOf(interact);
  return {
    interact: {
      poke: poke !== false,
      pokeCombo: pokeCombo !== false,
      hold: hold !== false,
      approach: approach !== false,
      tease: tease !== false,
    },
    theater: theater !== false,
    liveliness: liveliness === 'quiet' || liveliness === 'drama' ? liveliness : 'normal',
    timeAware: timeAware !== false,
    gazeFollow: gazeFollow !== false,
    focusQuiet: focusQuiet !== false,
  };
}

/** What `patch` doesn't name stays; what it names with a value that is none becomes the default. */
export function changeFloatBehavior(behavior: FloatBehavior, patch: unknown): FloatBehavior {
  const changes = recordOf(patch);
  const interact = { ...behavior.interact, ...recordOf(changes.interact) };
  return readFloatBehavior({ ...behavior, ...changes, interact });
}
