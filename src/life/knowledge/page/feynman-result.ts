/*
 * Shows the outcome of an explain-back as a card at the end of the chat, with a ring that moves
 * from the old mastery to the new one. The score picks the grade, and the grade picks the words,
 * the sound and whether there is confetti. Everything is added straight to the page and nothing is
 * stored.
 */
import { byId, el } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';
import { signed } from '../shared/card';
import { type Grade, gradeOf } from '../shared/feynman';
import { masteryRing, ringDash } from './mastery-ring';

const WORDS: Readonly<Record<Grade, string>> = {
  great: '讲透了！这个知识点真正属于你了',
  plain: '有印象，再讲一遍会更牢',
  weak: '没关系，看一眼原文再讲一次',
};
const SOUNDS = { great: 'levelup', plain: 'tick', weak: 'soft' } as const;

/** Closes an explain-back in the chat. The transcript doesn't keep it. */
export function showFeynmanResult({ title, mastery }: KnowledgeCard, score: number, now: number): void {
  // Without the chat's list in the page, a toast carries the same numbers.
  const list = byId('ai-messages');
  if (!list) {
    showToast(`费曼 ${score} 分 · 掌握度 ${mastery} → ${now}`);
    return;
  }
  const grade = gradeOf(score);
  // Drawn with the mastery from before the score, so `mastery` must come from the old card. The
  // arc later grows from there, whereas the number counts up from 0.
  const ring = el('span', { class: 'feynman-ring' }, masteryRing(mastery), el('b', {}, '0'));
  const card = el(
    'div',
    { class: `card feynman-result ${grade}` },
    ring,
    el(
      'div',
      {},
      el('p', { class: 'feynman-head' }, el('span', { class: 'tag' }, '🗣️ 费曼讲完'), `《${title}》`),
      el('p', { class: 'feynman-change' }, `掌握度 ${mastery} → ${now}`, el('b', {}, signed(now - mastery))),
      el('p', { class: 'hint' }, WORDS[grade]),
    ),
  );
  list.append(card);
  modules.ChatInternals?.scrollToBottom();
  Sfx.play(SOUNDS[grade]);
  // Needs the ring in the page already, like the scrolling above. Going from 0 to 15, the number
  // ends at 15 and the line beside it shows the signed difference of 15.
  Motion.tickTo(ring.querySelector('b'), now, { duration: 0.6 });
  // The old arc has to be painted once, or it doesn't grow.
  requestAnimationFrame(() =>
    requestAnimationFrame(() => ring.querySelector('.kmr-val')?.setAttribute('stroke-dasharray', ringDash(now))),
  );
  if (grade === 'great') Motion.confetti(card, ring);
}
