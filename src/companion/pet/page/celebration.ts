import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { showToast } from '../../../shell/ui/page/toast';
import { levelupLine } from '../shared/growth';
import { currentMood, planFace, settle } from './mood';
import { say } from './quote';

/** Past a switch of pages, during which no character moves. */
const AFTER_SWITCH_MS = 600;
const STAR_EYES_MS = 2200;

/** Tells of a new level wherever the user is. */
export function celebrateLevel(level: number): void {
  setTimeout(() => {
    const home = byId('welcome-avatar-stage');
    const line = levelupLine(level);
    modules.LorwenAvatar?.setEmotion('98');
    if (home?.offsetParent) modules.LorwenAvatar?.showSpeech(home, line);
    else if (!say(line)) showToast(line);
    modules.LorwenAvatar?.celebrate('pet-page');
    planFace(STAR_EYES_MS, () => {
      modules.LorwenAvatar?.setEmotion(currentMood());
      settle();
    });
  }, AFTER_SWITCH_MS);
}
