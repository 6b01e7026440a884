/*
 * Closes a quiz: groups the results by card, stores each card's new mastery, and then draws the
 * fruits, the summary and one section for each card. The drawing waits until the outcome of
 * storing is known, because the rows show either the change or that it wasn't recorded.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId, setText } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { pointLines, signed } from '../shared/card';
import { applyQuizResult, type QuizGrade, type QuizQuestion } from '../shared/quiz';
import { findCardById, upsertCard } from './cards';

/** Without a grade it was skipped. */
type Result = QuizQuestion & { answer: string; grade?: QuizGrade };

const FRUITS = { 对: 'lit', 半对: 'half', 错: '' } as const;

/** Moves the cards' mastery, and shows how it went once the disk has that. */
export async function showResults(results: readonly Result[]): Promise<void> {
  // Several questions may belong to one card. It still gets a single move, worked out from all its
  // verdicts together.
  const ids = [...new Set(results.map(({ cardId }) => cardId))];
  const { answer: moves, kept } = keeping(() =>
    ids.flatMap((id) =>
      moveCard(
        id,
        results.filter(({ cardId }) => cardId === id),
      ),
    ),
  );
  const isKept = await kept;
  // A skipped question stays in as undefined, so it rules out a perfect round: one 对 and one skip
  // make allRight false and someRight true, which plays 'chord'.
  const verdicts = results.map(({ grade }) => grade?.verdict);
  const allRight = verdicts.every((verdict) => verdict === '对');
  const someRight = verdicts.includes('对');
  Sfx.play(allRight ? 'levelup' : someRight ? 'chord' : 'soft');
  const fruits = verdicts.map(
    (verdict) => html`<i class="kq-fruit ${verdict ? FRUITS[verdict] : ''}" title=${verdict ?? '跳过'}></i>`,
  );
  render(fruits, byId('kq-fruits')!);
  // 半对 counts for the words but not for the sound: a round of 半对 and 错 plays 'soft', yet is told
  // that its correct parts count.
  setText('kq-summary', wordsFor(allRight, someRight || verdicts.includes('半对')));
  render(
    moves.map((move) => resultRow(move, isKept)),
    byId('kq-rows')!,
  );
}

function wordsFor(allRight: boolean, someCounts: boolean): string {
  if (allRight) return '全部答对，稳了 ✨';
  return someCounts ? '答对的部分都算数，瞄一眼要点下次就全对了' : '没关系，看一眼要点，下次就熟了';
}

interface Move {
  /** As it was. */
  card: KnowledgeCard;
  mastery: number;
  results: readonly Result[];
}

/** Nothing for a card that was deleted during the quiz. */
function moveCard(id: string, results: readonly Result[]): Move[] {
  const card = findCardById(id);
  if (!card) return [];
  // Skipped questions drop out here, as flatMap removes the empty array: 对, a skip and 错 hand on
  // two verdicts.
  const after = applyQuizResult(
    card,
    results.flatMap(({ grade }) => grade?.verdict ?? []),
  );
  upsertCard({ id, ...after });
  return [{ card, mastery: after.mastery, results }];
}

/**
 * With 40 before and 55 after, the row shows both and the difference of 15. If storing failed, it
 * shows only the 40 and says so.
 */
function resultRow({ card: { title, mastery: before }, mastery, results }: Move, isKept: boolean): TemplateResult {
  const move = isKept ? `${before} → ${mastery}（${signed(mastery - before)}）` : `${before}（这次没能记下）`;
  return html`<section class="kq-row">
    <header><b class="grow">《${title}》</b><span>掌握度 ${move}</span></header>
    ${results.map(questionRow)}
  </section>`;
}

/**
 * The suggested points are left out only for 对, so a skipped question shows them too.
 */
function questionRow({ question, answer, answerPoints, grade }: Result): TemplateResult {
  const verdict = grade?.verdict ?? '跳过';
  const tone = { 对: 'success', 半对: 'gold', 错: 'danger', 跳过: '' }[verdict];
  return html`<p class="kq-asked"><span class="tag ${tone}">${verdict}</span>${question}</p>
    ${answer ? html`<p class="kq-mine">你答的：${answer}</p>` : nothing}
    ${grade?.comment ? html`<p class="kq-comment">${grade.comment}</p>` : nothing}
    ${
      verdict === '对'
        ? nothing
        : html`<div class="kq-look"><b>可以这样答</b>${pointLines(answerPoints).map((point) => html`<p>${point}</p>`)}</div>`
    }`;
}
