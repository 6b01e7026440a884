import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId, setText } from '../../../base/dom/page/elements';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { pointLines, signed } from '../shared/card';
import { applyQuizResult, type QuizGrade, type QuizQuestion } from '../shared/quiz';
import { findCardById, upsertCard } from './cards';

/** Without a grade it was skipped. */
type Result = QuizQuestion & { grade?: QuizGrade };

const FRUITS = { 对: 'lit', 半对: 'half', 错: '' } as const;

/** Moves the cards' mastery, and shows how it went. */
export function showResults(results: readonly Result[]): void {
  const verdicts = results.map(({ grade }) => grade?.verdict);
  const allRight = verdicts.every((verdict) => verdict === '对');
  const someRight = verdicts.includes('对');
  Sfx.play(allRight ? 'levelup' : someRight ? 'chord' : 'soft');
  const fruits = verdicts.map(
    (verdict) => html`<i class="kq-fruit ${verdict ? FRUITS[verdict] : ''}" title=${verdict ?? '跳过'}></i>`,
  );
  render(fruits, byId('kq-fruits')!);
  setText('kq-summary', wordsFor(allRight, someRight || verdicts.includes('半对')));
  const cards = new Set(results.map(({ cardId }) => cardId));
  render(
    [...cards].map((id) =>
      cardResult(
        id,
        results.filter(({ cardId }) => cardId === id),
      ),
    ),
    byId('kq-rows')!,
  );
}

function wordsFor(allRight: boolean, someCounts: boolean): string {
  if (allRight) return '全部答对，稳了 ✨';
  return someCounts ? '答对的部分都算数，瞄一眼要点下次就全对了' : '没关系，看一眼要点，下次就熟了';
}

/** Nothing for a card that was deleted during the quiz. */
function cardResult(id: string, results: readonly Result[]): TemplateResult | typeof nothing {
  const card = findCardById(id);
  if (!card) return nothing;
  const after = applyQuizResult(
    card,
    results.flatMap(({ grade }) => grade?.verdict ?? []),
  );
  upsertCard({ id, ...after });
  return resultRow(card, after.mastery, results);
}

function resultRow({ title, mastery }: KnowledgeCard, after: number, results: readonly Result[]): TemplateResult {
  return html`<section class="kq-row">
    <header><b class="grow">《${title}》</b><span>掌握度 ${mastery} → ${after}（${signed(after - mastery)}）</span></header>
    ${results.map(questionRow)}
  </section>`;
}

function questionRow({ question, answerPoints, grade }: Result): TemplateResult {
  const verdict = grade?.verdict ?? '跳过';
  const tone = { 对: 'success', 半对: 'gold', 错: 'danger', 跳过: '' }[verdict];
  return html`<p class="kq-asked"><span class="tag ${tone}">${verdict}</span>${question}</p>
    ${grade?.comment ? html`<p class="kq-comment">${grade.comment}</p>` : nothing}
    ${
      verdict === '对'
        ? nothing
        : html`<div class="kq-look"><b>再瞄一眼原文</b>${pointLines(answerPoints).map((point) => html`<p>${point}</p>`)}</div>`
    }`;
}
