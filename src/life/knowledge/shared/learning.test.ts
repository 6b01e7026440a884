/*
 * Checks what learning does to a card: the coach's score and the quiz verdicts are read from a
 * model's free text, then move mastery and add to a log. The parsers answer null for what they
 * can't use, so a malformed reply never becomes a result. Time is given as a small number, which
 * lets the week between two quizzes be tested to the millisecond.
 */
import { expect, test } from 'vitest';
import { normalizeCard } from './card';
import { applyFeynmanResult, buildFeynmanMessage, parseFeynmanScore, scoreInWords } from './feynman';
import { inviteInfo } from './invitation';
import { applyQuizResult, buildGradePrompt, parseQuizGrades, parseQuizQuestions, type Verdict } from './quiz';

/**
 * The fixed id keeps normalizeCard from making a random one; `fields` come last and can replace
 * it.
 */
const card = (fields: object = {}) => normalizeCard({ id: 'a', title: '复利', ...fields }, 0);

test.each<[string, number | null]>([
  ['总评不错\n{"feynmanScore": 85}', 85],
  ['{ "feynmanScore":85 } 再想想 {"feynmanScore": 120}', 85],
  ['{"feynmanScore": 150}', null],
  ['{"feynmanScore": "85"}', 85],
  ['{“feynmanScore”：85.5}', 85],
  ["{'feynmanScore': 85/100,}", 85],
  ['{"feynmanScore": 0～100}', null],
  ['{"feynmanScore": 1000}', null],
  [buildFeynmanMessage(card({ rawText: '底稿' })), null],
  ['讲得不错', null],
  ['{"comment": "讲透了", "feynmanScore": 85}', 85],
  ['**得分：90**', 90],
  ['**得分**: 90/100', 90],
  ['"feynmanScore": 90', 90],
  ['得分：0-100', null],
  ['feynmanScore: 0-100', null],
  ['上次得分：60，这次好多了', null],
])('the score in %s', (reply, score) => {
  // A range such as 0-100 is the form that was asked for, so the coach's own instructions must
  // give null. Scores over 100 are passed over: with 85 and then 120, 85 counts. 1000 isn't read
  // as 100, and 85.5 gives 85.
  expect(parseFeynmanScore(reply)).toBe(score);
});

test.each([
  ['{"feynmanScore": 85}', '得分：85'],
  ['```json\n{"feynmanScore": 85}\n```', '得分：85'],
  ['```json\n{"feynmanScore": 85, "comment": "好"}\n```', '```json\n{"feynmanScore": 85, "comment": "好"}\n```'],
])('the score as people read it: %s', (reply, shown) => {
  // With a comment in the same object the block stays as it is, since putting only the score in
  // its place would lose the comment.
  expect(scoreInWords(`总评不错\n${reply}`)).toBe(`总评不错\n${shown}`);
});

test.each([
  [50, 80, 65],
  [50, 79, 55],
  [50, 40, 55],
  [50, 39, 40],
  [95, 90, 100],
  [5, 10, 0],
])('mastery %i, explained with %i points, becomes %i', (mastery, score, expected) => {
  // The steps lie at 80 and 40, both inclusive: 80 adds 15, 79 and 40 add 5, 39 takes 10. The sum
  // is held within 0 and 100, so 95 + 15 ends at 100.
  expect(applyFeynmanResult(card({ mastery }), score, 7)).toEqual({
    mastery: expected,
    feynmanLog: [{ score, at: 7 }],
  });
});

test('the coach reads the source, else what the card says', () => {
  expect(buildFeynmanMessage(card({ rawText: '字'.repeat(5000) }))).toContain(`底稿：${'字'.repeat(4000)}\n要求`);
  expect(buildFeynmanMessage(card({ points: ['早开始'], summary: '时间' }))).toContain('底稿：· 早开始\n时间\n要求');
  // The line for the draft is there even when it is empty; splitFeynmanMessage needs it to
  // recognise the message.
  expect(buildFeynmanMessage(card()).split('\n')).toHaveLength(5);
});

test.each<[number, Verdict[], number, number]>([
  [50, ['对', '对', '对'], 56, 3],
  [50, ['错', '错', '错'], 46, 0],
  [50, ['对', '半对', '错'], 52, 1.5],
  [98, ['对'], 100, 1],
  [1, ['错'], 0, 0],
  [50, [], 50, 0],
])('mastery %i after %j becomes %i', (mastery, verdicts, expected, correct) => {
  const quizLog = Array.from({ length: 20 }, (_, at) => ({ at, correct: 0, total: 1 }));
  const result = applyQuizResult(card({ mastery, quizLog }), verdicts, 99);
  expect(result.mastery).toBe(expected);
  // The log is full with 20 entries, so the new one pushes out the oldest. A 半对 counts as half: 1
  // + 0.5 + 0 = 1.5. Without verdicts mastery stays, yet an entry is still added.
  expect(result.quizLog).toEqual([...quizLog.slice(1), { at: 99, correct, total: verdicts.length }]);
});

const cards = [card(), card({ id: 'b', title: '番茄' })];
const question = (cardId: string, more = {}) => ({ cardId, question: '为什么？', answerPoints: ['早', '久'], ...more });

test.each<[string, unknown, boolean]>([
  ['one for each card', [question('b'), question('a')], true],
  ['by their numbers', [question('2'), { ...question('a'), cardId: undefined, card: 1 }], true],
  ['one too few', [question('a')], false],
  ['an unknown card', [question('a'), question('x')], false],
  ['no answer points', [question('a'), question('b', { answerPoints: [' '] })], false],
  ['no list', question('a'), false],
])('questions: %s', (_name, reply, isValid) => {
  const questions = parseQuizQuestions(`出好了：\n\`\`\`json\n${JSON.stringify(reply)}\n\`\`\``, cards);
  // Titles come in the order of the reply, not of the cards. One bad question makes the whole
  // reply null, so no card is left out unnoticed.
  expect(questions?.map(({ title }) => title) ?? null).toEqual(isValid ? ['番茄', '复利'] : null);
});

test.each<[string, unknown[], boolean]>([
  [
    'in order',
    [
      { cardId: 'a', verdict: '对', comment: '好' },
      { cardId: 'b', verdict: '半对' },
    ],
    true,
  ],
  [
    'by their numbers',
    [
      { card: 1, verdict: '对', comment: '好' },
      { card: '题2', verdict: '半对' },
    ],
    true,
  ],
  [
    'in another order',
    [
      { cardId: 'b', verdict: '对' },
      { cardId: 'a', verdict: '对' },
    ],
    false,
  ],
  [
    'an unknown verdict',
    [
      { cardId: 'a', verdict: '对' },
      { cardId: 'b', verdict: 'constructor' },
    ],
    false,
  ],
  ['one too many', Array(3).fill({ cardId: 'a', verdict: '对' }), false],
])('grades: %s', (_name, reply, isValid) => {
  const questions = cards.map(({ id, title }) => ({ title, ...question(id) }));
  const grades = parseQuizGrades(JSON.stringify(reply), questions);
  // Grades have to stand in the order of the questions. The verdict "constructor" is a name that
  // plain objects inherit, so a careless lookup would find it. A missing comment becomes an empty
  // text, or 半对 would have "undefined" behind it.
  expect(grades?.map(({ verdict, comment }) => verdict + comment) ?? null).toEqual(isValid ? ['对好', '半对'] : null);
  expect(buildGradePrompt(questions, ['复利要早', ''])).toMatch(
    /参考要点：早；久\n我的回答：复利要早[\s\S]*（未作答）/,
  );
});

test('a quiz about one card, as models answer it: without the brackets of a list', () => {
  const [asked] = parseQuizQuestions(JSON.stringify(question('a')), cards.slice(0, 1)) ?? [];
  expect(asked).toMatchObject({ cardId: 'a', answerPoints: question('a').answerPoints });
  const gradeOf = (verdict: string) =>
    parseQuizGrades(JSON.stringify({ cardId: 'a', verdict }), [asked!])?.map((grade) => grade.verdict);
  // Marks around a verdict are ignored, but the list of choices and 不对 are no verdicts, although
  // both contain one.
  expect(['对', '**错**', '「半对」', '对、半对、错', '不对'].map(gradeOf)).toEqual([
    ['对'],
    ['错'],
    ['半对'],
    undefined,
    undefined,
  ]);
});

test('a week after its last quiz a card waits for the next one', () => {
  const week = 7 * 86_400_000;
  const asked = card({ id: 'c', quizLog: [{ at: 1000 }, { at: 5 }] });
  const waiting = [card(), asked, card({ contentState: 'pending' }), card({ sourceType: 'video_pending' })];
  // Exactly a week is not enough; one millisecond more is. The latest quiz counts, at 1000, though
  // it stands first in the log. Cards that wait for content are never invited.
  expect(inviteInfo(waiting, 1000 + week)).toEqual({ count: 1, ids: ['a'] });
  expect(inviteInfo(waiting, 1001 + week)).toEqual({ count: 2, ids: ['a', 'c'] });
});
