/*
 * Drives the queue of cards with fake timers and notes in one list, in order, what it sends and
 * when the wait of the run begins and ends. Answers are promises, so the tests ask first, then act
 * on the queue, and await the answers afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type CardContent, Cards, CONFIRM_LIMIT_MS } from './cards';

afterEach(() => vi.useRealTimers());

const card = (toolName: string, more: Partial<CardContent> = {}): CardContent => ({
  toolName,
  args: {},
  category: 'exec',
  riskLevel: 'medium',
  reason: '会执行终端命令',
  ...more,
});

function setUp() {
  vi.useFakeTimers();
  const sent: string[] = [];
  const ids: string[] = [];
  const cards = new Cards({
    send(event) {
      if ('confirmId' in event) ids.push(event.confirmId);
      sent.push(`${event.type} ${'toolName' in event ? event.toolName : ''}`.trim());
    },
    onWait() {
      sent.push('wait');
      return () => sent.push('go on');
    },
  });
  return { cards, sent, ids, never: new AbortController().signal };
}

test('one card is open at a time, under an id of its own', async () => {
  const { cards, sent, ids, never } = setUp();
  const answers = [cards.ask(card('bash'), never), cards.ask(card('file_write'), never)];
  expect(sent).toEqual(['wait', 'confirm_request bash']);
  cards.answer({ kind: 'yes' });
  cards.answer({ kind: 'no' });
  // The queue is empty by now, so this third answer does nothing and isn't kept for a later card.
  cards.answer({ kind: 'yes' });
  expect(await Promise.all(answers)).toEqual([{ kind: 'yes' }, { kind: 'no' }]);
  expect(sent.slice(2)).toEqual(['confirm_request file_write', 'go on']);
  expect(new Set(ids).size).toBe(2);
});

test('a confirmation expires after ten minutes, a question never', async () => {
  const { cards, sent, never } = setUp();
  const question = cards.ask(card('ask_user', { askOptions: ['a', 'b'] }), never);
  const confirmation = cards.ask(card('bash'), never);
  // Only an open confirmation has a timer: the question sets none, and the card behind it starts
  // its ten minutes once it opens. So bash still waits after a hundred times the limit.
  vi.advanceTimersByTime(100 * CONFIRM_LIMIT_MS);
  cards.answer({ kind: 'yes', text: 'b' });
  expect(await question).toEqual({ kind: 'yes', text: 'b' });
  vi.advanceTimersByTime(CONFIRM_LIMIT_MS);
  expect(await confirmation).toEqual({ kind: 'late' });
  expect(sent.slice(-2)).toEqual(['confirm_timeout bash', 'go on']);
});

test('what the user allows meanwhile answers the cards that it covers, wherever they wait', async () => {
  const { cards, sent, never } = setUp();
  let isAllowed = false;
  const answers = [true, false, true].map((isCovered, at) =>
    cards.ask(card(`${at}`), never, () => isCovered && isAllowed),
  );
  // The cards were queued while this was false; asked now, 0 and 2 would get their yes at once
  // without opening.
  isAllowed = true;
  cards.answerGranted();
  expect(sent).toEqual(['wait', 'confirm_request 0', 'confirm_withdrawn', 'confirm_request 1']);
  cards.answer({ kind: 'no' });
  expect(await Promise.all(answers)).toEqual([{ kind: 'yes' }, { kind: 'no' }, { kind: 'yes' }]);
});

test('a card goes when whoever asked has ended; one that was never shown needs no word', async () => {
  const { cards, sent, never } = setUp();
  const [first, third] = [new AbortController(), new AbortController()];
  const answers = [
    cards.ask(card('claude_code'), first.signal),
    cards.ask(card('bash'), never),
    cards.ask(card('file_write'), third.signal),
  ];
  // The third still waits, so no event tells of it; the first is open, so its end is announced
  // before the next card opens.
  third.abort();
  first.abort();
  expect(sent).toEqual(['wait', 'confirm_request claude_code', 'confirm_withdrawn', 'confirm_request bash']);
  cards.answer({ kind: 'yes' });
  expect(await Promise.all(answers)).toEqual([{ kind: 'gone' }, { kind: 'yes' }, { kind: 'gone' }]);
  // A signal that has already aborted fires no event, so ask must look at it before it queues the
  // card.
  expect(await cards.ask(card('bash'), third.signal)).toEqual({ kind: 'gone' });
});
