/*
 * Pins down how the memory bank takes in, drops and picks memories. Most cases build a bank with
 * the `memory` helper, pass it through `withMemory` or `selectMemoriesForContext` and compare the
 * contents that come out. The expected orders follow from the score, ten per point of importance
 * minus one per day of age, so ages and importances here are chosen to land just on one side of a
 * limit.
 */
import { expect, test } from 'vitest';
import type { MemoryEntry } from '../../../shell/store/shared/records';
import { selectMemoriesForContext, withMemory, withTurningPoints } from './memories';

const NOW = Date.parse('2026-03-07T12:00:00Z');
/**
 * The content doubles as the id, so memories within one bank need different contents.
 */
const memory = (content: string, fields: Partial<MemoryEntry> = {}): MemoryEntry => ({
  id: content,
  type: 'fact',
  content,
  valence: 'neutral',
  importance: 3,
  emotion_tags: [],
  created_at: NOW,
  ...fields,
});

const TOGETHER = '用户和男朋友小陈在一起三年了，感情很稳定';
test.each([
  ['咖啡', '咖啡', ['咖啡']],
  ['咖啡', '用户最近戒了咖啡，改喝茶', ['咖啡', '用户最近戒了咖啡，改喝茶']],
  [TOGETHER, `${TOGETHER}。`, [TOGETHER]],
  [TOGETHER, '用户和男朋友小陈在一起三年了', [TOGETHER]],
  ['用户和男朋友小陈在一起三年了', TOGETHER, [TOGETHER]],
  [
    TOGETHER,
    '用户和男朋友小陈在一起三年了，昨晚分手，很难过',
    [TOGETHER, '用户和男朋友小陈在一起三年了，昨晚分手，很难过'],
  ],
  ['用户养了 1 只猫', '用户养了 2 只猫', ['用户养了 1 只猫', '用户养了 2 只猫']],
  ['咖啡', '  ', ['咖啡']],
])('knowing "%s", and told "%s", she remembers %j', (known, content, remembered) => {
  const bank = [memory(known)];
  // `withMemory` gives null for blank content or something already known; the bank then counts as
  // unchanged.
  expect((withMemory(bank, { content }, NOW)?.bank ?? bank).map((entry) => entry.content)).toEqual(remembered);
});

test('of two that begin alike the newer one comes first, however much the older one weighs', () => {
  // Leaving out what all share, the scores are 45, 20 and 30. The second begins with the same 15
  // characters as the first and is newer, so it is lifted to 45. That tie goes to the newer one,
  // and 30 misses the limit of 2.
  const bank = [
    memory(TOGETHER, { importance: 5, created_at: NOW - 5 * 86_400_000 }),
    memory('用户和男朋友小陈在一起三年了，昨晚分手', { importance: 2 }),
    memory('喜欢下雪'),
  ];
  const contents = selectMemoriesForContext(bank, 'neutral', 2).map(({ content }) => content);
  expect(contents).toEqual(['用户和男朋友小陈在一起三年了，昨晚分手', TOGETHER]);
});

test('what the model sends is brought into form', () => {
  const draft = { content: '字'.repeat(200), importance: 9, emotion_tags: ['a', 2, 'b', 'c', 'd', 'e', 'f'] };
  expect(withMemory([], draft, NOW, () => 0)?.added).toEqual({
    ...memory('字'.repeat(150), { id: `mem_${NOW}_000000`, type: 'experience', importance: 5 }),
    emotion_tags: ['a', 'b', 'c', 'd', 'e'],
  });
  const importance = (value: unknown): unknown =>
    withMemory([], { content: '好', importance: value }, NOW)?.added.importance;
  // 0 counts as not given and becomes 3, whereas -2 is a number and is clamped to 1.
  expect([-2, 0, undefined, '4'].map(importance)).toEqual([1, 3, 3, 4]);
});

test('a full bank loses its weakest memory: ten days weigh as much as one point', () => {
  const bank = Array.from({ length: 50 }, (_, n) => memory(`第${n}件`, { created_at: NOW - 86_400_000 }));
  // 40 minus 12 days is 28, just below the 30 minus 1 of the others.
  bank[7] = memory('旧的', { importance: 4, created_at: NOW - 12 * 86_400_000 });
  const { bank: after } = withMemory(bank, { content: '新的' }, NOW)!;
  expect(after).toHaveLength(50);
  expect(after[0]?.content).toBe('新的');
  expect(after.some(({ content }) => content === '旧的')).toBe(false);
});

test('a turning point that the bank has no more room for stays, once', () => {
  // 50 minus 70 days is -20, against 30 for the rest, so even the highest importance is crowded
  // out.
  const loss = memory('爸爸去世了', { importance: 5, created_at: NOW - 70 * 86_400_000 });
  const bank = [loss, ...Array.from({ length: 49 }, (_, n) => memory(`第${n}件`))];
  const { crowdedOut } = withMemory(bank, { content: '新的' }, NOW)!;
  expect(withTurningPoints([], crowdedOut)).toEqual([loss]);
  // The known double gives way to the crowded-out memory, which goes to the end.
  expect(withTurningPoints([memory('爸爸去世了'), memory('搬到上海')], crowdedOut)).toEqual([memory('搬到上海'), loss]);
  expect(withTurningPoints([], [memory('小事')])).toEqual([]);
});

test('what was said a moment ago isn’t the first to go', () => {
  // All 50 outweigh the two new ones by 40 points. These survive because the ten newest are set
  // aside before the weakest is dropped.
  const strong = Array.from({ length: 50 }, (_, n) => memory(`第${n}件`, { importance: 5, created_at: NOW - n - 1 }));
  const bank = ['妹妹叫小雨', '喜欢蓝色'].reduce(
    (known, content, n) => withMemory(known, { content, importance: 1 }, NOW + n)!.bank,
    strong,
  );
  expect(bank).toHaveLength(50);
  expect(bank.map(({ content }) => content)).toEqual(expect.arrayContaining(['妹妹叫小雨', '喜欢蓝色']));
});

test.each([
  ['sad', '开心'],
  ['distress', '扛过来'],
  ['neutral', '重要'],
] as const)('in a %s mood she thinks of %s first', (signal, first) => {
  // Neutral compares 50, 30 and 20. Sadness lifts the happy moment to 330, distress the tough time
  // to 220.
  const bank = [
    memory('重要', { importance: 5 }),
    memory('开心', { type: 'happy_moment', valence: 'positive' }),
    memory('扛过来', { type: 'tough_time', importance: 2 }),
  ];
  expect(selectMemoriesForContext(bank, signal, 1).map(({ content }) => content)).toEqual([first]);
});
