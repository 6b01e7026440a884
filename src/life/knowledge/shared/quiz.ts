/*
 * Builds the two prompts of a quiz on knowledge cards, reads the model's replies to them and works
 * out what the verdicts do to a card. The steps build on each other: parsed questions go into the
 * grading prompt, and the grades read from its reply supply the verdicts for the last step. Both
 * parsers take all or nothing, so a wrong number of items or a single unusable one gives null.
 * Nothing is stored or sent here.
 */
import { clamp } from '../../../base/data/shared/numbers';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { cutText, trimmed } from '../../../base/data/shared/text';
import { objectsIn, plainText } from '../../../chat/models/shared/json-reply';
import type { KnowledgeCard, Ms } from '../../../shell/store/shared/records';
import { essence, logged, moveMastery } from './card';

/** Cards in one quiz, each with one question. */
export const QUIZ_MAX = 5;
export const MAX_ANSWER = 2000;
/**
 * Bounds the text of each card, not the whole prompt.
 */
const MAX_MATERIAL = 1200;

const VERDICT_DELTA = { 对: 3, 半对: 1, 错: -2 } as const;
const MARKS = { 对: 1, 半对: 0.5, 错: 0 } as const;
export type Verdict = keyof typeof VERDICT_DELTA;
/** How far one quiz moves a card. */
const CHANGE = { min: -4, max: 6 };

export interface QuizQuestion {
  cardId: string;
  title: string;
  question: string;
  answerPoints: string[];
}

export interface QuizGrade {
  cardId: string;
  verdict: Verdict;
  comment: string;
}

/**
 * Speaks of an earlier output that couldn't be parsed, so it only makes sense in a repeated
 * request.
 */
export const ONLY_LIST = '注意：上一次输出无法解析，请严格只输出 JSON 数组本身。';

export function buildQuizPrompt(cards: readonly KnowledgeCard[]): string {
  const material = cards.map(
    (card, index) => `【卡${index + 1}】\n标题：${card.title}\n${cutText(essence(card, '一句话：'), MAX_MATERIAL)}`,
  );
  return [
    `你来出题。下面有 ${cards.length} 张知识卡，每张出一道问答题，一共 ${cards.length} 道。考的是懂没懂，不是记没记住：别照搬要点的原话，换个角度问，比如为什么、怎么用、要是换一种情况会怎样。`,
    ...material,
    '只输出一个 JSON 数组，不要别的文字，也不要代码块。每张卡一项，顺序和上面一样。answerPoints 只写答完这个问题必须说到的，问题没问的不写：\n[{"card":1,"question":"不超过60字的问题","answerPoints":["1到4条答案要点，每条不超过30字"]}]',
  ].join('\n\n');
}

/** Which of several a reply speaks of: by its number from 1, or by the id of its card. */
function placeIn(ids: readonly string[], { card, cardId = card }: JsonRecord): number {
  // An exact id goes before a number. "卡2" is no id, so its digits give 2 and the place 1; without
  // a single run of one or two digits the result is -1, where no card is found.
  const place = ids.indexOf(String(cardId));
  return place >= 0 ? place : Number(/^\D*(\d{1,2})\D*$/.exec(String(cardId))?.[1] ?? 0) - 1;
}

/** null: not every card has got its question. */
export function parseQuizQuestions(reply: string, cards: readonly KnowledgeCard[]): QuizQuestion[] | null {
  const items = objectsIn(reply);
  if (items?.length !== cards.length) return null;
  const ids = cards.map(({ id }) => id);
  const questions = items.flatMap((item): QuizQuestion[] => {
    const card = cards[placeIn(ids, item)];
    if (!card) return [];
    const question = cutText(plainText(item.question), 120);
    const points: unknown[] = Array.isArray(item.answerPoints) ? item.answerPoints : [];
    // This limit and the one for the question are twice what the prompt asks for, so a text
    // slightly too long is kept. Blank points go before the first four are taken, so that they use
    // up no place.
    const answerPoints = points.map((point) => cutText(plainText(point), 60)).filter(Boolean);
    if (!question || answerPoints.length === 0) return [];
    return [{ cardId: card.id, title: card.title, question, answerPoints: answerPoints.slice(0, 4) }];
  });
  return questions.length === cards.length ? questions : null;
}

/**
 * Answers belong to questions by index alone. One that is blank after trimming is sent as "（未作答）",
 * so the model still has something to grade.
 */
export function buildGradePrompt(questions: readonly QuizQuestion[], answers: readonly string[]): string {
  const material = questions.map(({ question, answerPoints }, index) =>
    [
      `【题${index + 1}】`,
      `问题：${question}`,
      `参考要点：${answerPoints.join('；')}`,
      `我的回答：${cutText(trimmed(answers[index]), MAX_ANSWER) || '（未作答）'}`,
    ].join('\n'),
  );
  return [
    '你来判卷。回答了问题本身就判「对」，要点只供参考，没说到也不扣；只答了一部分，或者有一处说错，判「半对」；没答上来或者答反了，判「错」。意思对了就算，不抠字眼。',
    ...material,
    '只输出一个 JSON 数组，不要别的文字，也不要代码块。每道题一项，顺序和上面一样：\n[{"card":1,"verdict":"对、半对、错三选一","comment":"不超过40字的点评，多鼓励，不打击"}]',
  ].join('\n\n');
}

/** Also in quotes or bold; nothing for any other word. */
const verdictIn = (value: unknown): Verdict | undefined =>
  /^\P{L}*(半?对|错)\P{L}*$/u.exec(String(value))?.[1] as Verdict | undefined;

/** null: the grades don't belong to the questions one by one. */
export function parseQuizGrades(reply: string, questions: readonly QuizQuestion[]): QuizGrade[] | null {
  const items = objectsIn(reply);
  if (items?.length !== questions.length) return null;
  const ids = questions.map(({ cardId }) => cardId);
  const grades = items.flatMap((item, index): QuizGrade[] => {
    const { cardId } = questions[index]!;
    // A grade must also stand where its question stands: one marked 2 in the first place gives 1
    // against index 0, and the whole reply is refused.
    const verdict = placeIn(ids, item) === index && verdictIn(item.verdict);
    return verdict ? [{ cardId, verdict, comment: cutText(plainText(item.comment), 60) }] : [];
  });
  return grades.length === questions.length ? grades : null;
}

export function applyQuizResult(
  card: KnowledgeCard,
  verdicts: readonly Verdict[],
  at: Ms = Date.now(),
): Pick<KnowledgeCard, 'mastery' | 'quizLog'> {
  // Three times 对 adds up to 9, which is clamped to 6; three times 错 gives -6, clamped to -4. The
  // log takes the marks unclamped: 对 and 半对 are 1.5 of 2.
  const sum = (points: Readonly<Record<Verdict, number>>): number =>
    verdicts.reduce((total, verdict) => total + points[verdict], 0);
  return {
    mastery: moveMastery(card, clamp(sum(VERDICT_DELTA), CHANGE.min, CHANGE.max)),
    quizLog: logged(card.quizLog, { at, correct: sum(MARKS), total: verdicts.length }),
  };
}
