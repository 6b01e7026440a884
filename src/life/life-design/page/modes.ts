import { byId, setText } from '../../../base/dom/page/elements';
import type { Day, ReflectionAnswer } from '../../../shell/store/shared/records';
import type { ReflectionQuestion } from '../../focus/shared/daily-questions';

/** The three questions of the day, and what becomes of the answers. */
export type Guide =
  | { stage: 'idle' }
  | { stage: 'asking'; date: Day; questions: readonly ReflectionQuestion[]; answers: readonly ReflectionAnswer[] }
  | { stage: 'finishing' };

let guide: Guide = { stage: 'idle' };
let isDesigning = false;

/** What the chat page is used for besides the daily chat. One at a time. */
export const modes = {
  get guide(): Guide {
    return guide;
  },
  set guide(next) {
    guide = next;
    document.body.classList.toggle('reflection-active', next.stage !== 'idle');
    const banner = byId('reflection-banner');
    if (banner) banner.hidden = next.stage !== 'asking';
    if (next.stage === 'asking')
      setText('reflection-progress', `第 ${next.answers.length + 1} / ${next.questions.length} 题，你说的话就是回答`);
  },
  /** Life design has the chat's messages and its box. */
  get isDesigning(): boolean {
    return isDesigning;
  },
  set isDesigning(on) {
    isDesigning = on;
    document.body.classList.toggle('life-design-active', on);
  },
};
