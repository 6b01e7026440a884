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
