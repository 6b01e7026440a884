import { modules } from '../../../shell/modules/page/modules';

let waiting = false;

/** Runs the pass over all achievements once the current event is over, however much has grown in it. */
export function checkAchievementsSoon(): void {
  if (waiting) return;
  waiting = true;
  setTimeout(() => {
    waiting = false;
    try {
      modules.ChallengeStore?.checkGlobalAchievements();
    } catch (error) {
      console.warn('[LifeSim] achievement check failed', error);
    }
  });
}
