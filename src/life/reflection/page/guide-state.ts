/*
 * Keeps the page's one guide state, which setGuide replaces as a whole while it brings the body
 * class, banner and progress text in line.
 */
import { byId, setText } from '../../../base/dom/page/elements';
import type { Day, ReflectionAnswer } from '../../../shell/store/shared/records';
import type { ReflectionQuestion } from '../shared/daily-questions';

/** The three questions of the day, and what becomes of the answers. */
export type Guide =
  | { stage: 'idle' }
  | { stage: 'asking'; date: Day; questions: readonly ReflectionQuestion[]; answers: readonly ReflectionAnswer[] }
  | { stage: 'finishing' };

let guide: Guide = { stage: 'idle' };

export const currentGuide = (): Guide => guide;

export function setGuide(next: Guide): void {
  guide = next;
  document.body.classList.toggle('reflection-active', next.stage !== 'idle');
  const banner = byId('reflection-banner');
  // While finishing, the banner goes but the body class stays.
  if (banner) banner.hidden = next.stage !== 'asking';
  // With one of three answers given, this reads 第 2 / 3 题.
  if (next.stage === 'asking')
    setText('reflection-progress', `第 ${next.answers.length + 1} / ${next.questions.length} 题，你说的话就是回答`);
}
