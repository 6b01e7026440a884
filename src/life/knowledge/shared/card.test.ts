/*
 * Checks how stored cards are made whole and what is then read from them. Raw objects go through
 * normalizeCard first, and the resulting card goes to the search or to the text that quotes it.
 * Time is passed in where a result depends on it, so defaults can be compared exactly.
 */
import { expect, test } from 'vitest';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { matches, normalizeCard } from './card';
import { cardToQuoteText } from './quote';

const read = (stored: object): Partial<KnowledgeCard> => normalizeCard(stored, 1000);
const many = Array.from({ length: 25 }, (_, at) => ({ at }));

test('whatever an earlier version or the phone has stored becomes a whole card', () => {
  // A bare string holds no fields, so every default shows. The next review is a day after
  // creation: 1000 + 86,400,000 ms. The id ends in random characters, hence the pattern.
  expect(normalizeCard('x', 1000)).toEqual({
    id: expect.stringMatching(/^kcard_1000_[0-9a-z]{6}$/),
    title: '未命名卡片',
    points: [],
    summary: '',
    tags: [],
    sourceType: 'text',
    sourceUrl: '',
    rawText: '',
    imageDescs: [],
    contentState: 'full',
    createdAt: 1000,
    updatedAt: 1000,
    stage: 0,
    nextReviewAt: 86_401_000,
    reviewedCount: 0,
    status: 'active',
    mastery: 0,
    feynmanLog: [],
    curiosityHook: '',
    myLink: '',
    quizLog: [],
  });
  const odd = { points: ['a', '', ' ', 7], tags: [...'abcde'], mastery: 130, stage: 9, status: 'x', extra: 1 };
  expect(read(odd)).toMatchObject({ points: ['a'], tags: ['a', 'b', 'c'], mastery: 100, stage: 5, status: 'active' });
  expect(read(odd)).not.toHaveProperty('extra');
  const long = read({
    feynmanLog: [null, ...many],
    quizLog: many,
    curiosityHook: '问'.repeat(45),
    myLink: '我'.repeat(40),
  });
  // The null goes before the log is cut, so it takes no place: of 25 entries the last 20 stay.
  expect([long.feynmanLog, long.quizLog]).toEqual([many.slice(5), many.slice(5)]);
  expect([long.curiosityHook?.length, long.myLink?.length]).toEqual([40, 30]);
});

test('a card is found by its title, points, summary and tags alone', () => {
  const card = normalizeCard({
    title: 'Deep Work',
    points: ['专注'],
    summary: '少即是多',
    tags: ['效率'],
    rawText: '底稿',
  });
  // The queries are in lower case because matches lowers only the card's text.
  const found = ['deep w', '专注', '少即', '效率', '', '底稿'].filter((query) => matches(card, query));
  expect(found).toEqual(['deep w', '专注', '少即', '效率', '']);
});

test('the chat and the agent get what a card has', () => {
  const card = { title: '复利', points: [' 早开始 ', '别中断'], summary: ' 时间的朋友 ', sourceUrl: 'https://e.com' };
  expect(cardToQuoteText(normalizeCard({ ...card, myLink: '攒钱' }))).toBe(
    '【知识卡·复利】\n· 早开始\n· 别中断\n一句话：时间的朋友\n原文：https://e.com\n与我：攒钱',
  );
  expect(cardToQuoteText(normalizeCard({ title: '复利' }))).toBe('【知识卡·复利】');
  const source = { title: '复利', rawText: '利息再生利息' };
  expect(cardToQuoteText(normalizeCard(source))).toBe('【知识卡·复利】\n利息再生利息');
  // A single point is enough to keep the source out of the quote.
  expect(cardToQuoteText(normalizeCard({ ...source, points: ['早开始'] }))).toBe('【知识卡·复利】\n· 早开始');
});
