import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { PRESS_MS } from '../../../base/dom/page/keys';
import { modules } from '../../../shell/modules/page/modules';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { questionsAnswered } from '../../../shell/ui/page/dialogs';
import { KeptTyping } from '../../../shell/ui/page/kept-typing';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';
import {
  buildGradePrompt,
  buildQuizPrompt,
  MAX_ANSWER,
  ONLY_LIST,
  parseQuizGrades,
  parseQuizQuestions,
  QUIZ_MAX,
  type QuizGrade,
  type QuizQuestion,
} from '../shared/quiz';
import { type Asked, askModel, getDistillConfig, NO_MODEL } from './models';
import { showResults } from './quiz-results';

type Answered = { questions: readonly QuizQuestion[]; answers: readonly string[] };
type Round = { phase: 'gen' } | ({ phase: 'answer' | 'grade' } & Answered) | { phase: 'result' };

/** The quiz in the window. Each step is an object of its own: who comes back from a wait to another one is too late. */
let round: Round | null = null;

const dialog = new Dialog('knowledge-quiz-modal', {
  // A turned wheel is too small a gesture to give up the questions, and a click beside them to give up the answers.
  close: (reason) => reason !== 'wheel' && !(reason === 'click' && round?.phase === 'grade') && dialog.close(),
  // While they are graded the answers can still get lost.
  holdsText: () =>
    round?.phase === 'grade' ||
    (round?.phase === 'answer' && [...round.answers, answerBox().value.trim()].some(Boolean)),
  onLoss: () => {
    round = null;
    unfinished.soon();
  },
  onClosed: () => {
    unfinished.flush();
    round = null;
  },
});
const answerBox = (): HTMLTextAreaElement => byId('kq-answer', HTMLTextAreaElement)!;

/** Until the grades are there: `text` is the answer to the first question that `answers` has none for. */
const unfinished = new KeptTyping('knowledge-quiz-modal', (): (Answered & { text: string }) | undefined => {
  if (round?.phase !== 'answer' && round?.phase !== 'grade') return;
  const { phase, questions } = round;
  const given = phase === 'grade' ? round.answers : [...round.answers, answerBox().value];
  if (given.some((answer) => answer.trim())) return { questions, answers: given.slice(0, -1), text: given.at(-1)! };
});

function enter<Step extends Round>(step: Step): Step {
  round = step;
  for (const section of dialog.element.querySelectorAll<HTMLElement>('[data-phase]'))
    section.hidden = section.dataset.phase !== step.phase;
  return step;
}

function giveUp(notice: string): void {
  showToast(notice, 'error');
  dialog.close();
}

/** Asks one question about each card. */
export async function startRound(cards: readonly KnowledgeCard[]): Promise<void> {
  if (cards.length === 0 || cards.length > QUIZ_MAX) return showToast(`挑 1~${QUIZ_MAX} 张卡来考`, 'warning');
  if (!getDistillConfig()) return showToast(NO_MODEL, 'error');
  const step = enter({ phase: 'gen' });
  setText('kq-gen-note', `正在给 ${cards.length} 张卡出题…（第 1 次模型调用）`);
  dialog.open(dialog.element);
  const asked = await askModel(buildQuizPrompt(cards), ONLY_LIST, (reply) => parseQuizQuestions(reply, cards));
  if (round !== step) return;
  if (asked.ok) showQuestion(asked.data, []);
  else giveUp(`出题失败：${asked.error}`);
}

/** Goes on with the answers that were neither graded nor given up. False: there are none. */
export function resumeRound(): boolean {
  const last = unfinished.last;
  if (!last) return false;
  dialog.open();
  showQuestion(last.questions, last.answers, last.text);
  showToast('上次没答完的还在，接着答吧', 'info');
  return true;
}

/** The first one without an answer. */
function showQuestion(questions: readonly QuizQuestion[], answers: readonly string[], text = ''): void {
  enter({ phase: 'answer', questions, answers });
  const { title, question } = questions[answers.length]!;
  const number = answers.length + 1;
  setText('kq-progress', `第 ${number} / ${questions.length} 题`);
  setText('kq-card-title', `《${title}》`);
  setText('kq-question', question);
  const next = number === questions.length ? '交卷' : '下一题';
  setText('kq-next-btn', next);
  answerBox().placeholder = `凭印象写，写不全也没关系（Ctrl+Enter ${next}）`;
  answerBox().value = text;
  unfinished.soon();
  answerBox().focus();
  askedAt = performance.now();
}

/** "" skips the question. */
function answer(text: string): void {
  if (round?.phase !== 'answer') return;
  const { questions } = round;
  const answers = [...round.answers, text];
  if (answers.length === questions.length) {
    if (!text) Sfx.soft();
    void grade(questions, answers);
    return;
  }
  Sfx.play(text ? 'tick' : 'soft');
  showQuestion(questions, answers);
}

/** Right after a question has come up nobody means to skip it: it is the second of two quick presses. */
let askedAt = 0;

function answerTyped(): void {
  const text = answerBox().value.trim().slice(0, MAX_ANSWER);
  if (text || performance.now() - askedAt > PRESS_MS) answer(text);
}

async function grade(questions: readonly QuizQuestion[], answers: readonly string[]): Promise<void> {
  const step = enter({ phase: 'grade', questions, answers });
  unfinished.soon();
  const isAnswered = (_: unknown, index: number): boolean => answers[index] !== '';
  const answered = questions.filter(isAnswered);
  setText('kq-grade-note', answered.length > 0 ? '正在判卷…（第 2 次模型调用）' : '本局全部跳过，直接结算');
  const graded = await askGrades(answered, answers.filter(isAnswered));
  // Whoever is being asked whether to give up the answers decides first.
  await questionsAnswered();
  if (round !== step) return;
  if (!graded.ok) {
    showToast(`判卷失败：${graded.error}。答案都还在，可以再交一次`, 'error');
    showQuestion(questions, answers.slice(0, -1), answers.at(-1));
    return;
  }
  const left = [...graded.data];
  await showResults(
    questions.map((question, index) => {
      const answer = answers[index]!;
      return { ...question, answer, grade: answer ? left.shift() : undefined };
    }),
  );
  unfinished.soon();
  if (round !== step) return;
  enter({ phase: 'result' });
  byId('kq-done-btn')?.focus({ preventScroll: true });
}

async function askGrades(questions: QuizQuestion[], answers: string[]): Promise<Asked<QuizGrade[]>> {
  if (questions.length === 0) return { ok: true, data: [] };
  return askModel(buildGradePrompt(questions, answers), ONLY_LIST, (reply) => parseQuizGrades(reply, questions));
}

export function startQuiz(): void {
  answerBox().addEventListener('input', () => unfinished.soon());
  onClick('kq-next-btn', answerTyped);
  onClick('kq-skip-btn', () => answer(''));
  onClick('kq-again-btn', () => {
    dialog.close();
    modules.KnowledgeAttach?.openPicker('quiz');
  });
}
