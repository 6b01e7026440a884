import { expect, test } from 'vitest';
import { type DraftPlace, draftText, withDraft } from './drafts';

const DAY_MS = 86_400_000;
const now = new Date(2025, 5, 3, 12).getTime();

test('each place has its own draft, kept for 30 days after it was typed, whatever day it is about', () => {
  const new2020: DraftPlace = { date: '2020-01-01', diaryId: null };
  const edit: DraftPlace = { date: '2020-01-01', diaryId: 'diary_1_1' };
  let drafts = withDraft([], new2020, '往事', now);
  drafts = withDraft(drafts, edit, '改动', now + DAY_MS);
  expect([draftText(drafts, new2020, 0, now), draftText(drafts, edit, 0, now)]).toEqual(['往事', '改动']);
  expect(draftText(drafts, edit, now + 2 * DAY_MS, now + 2 * DAY_MS)).toBe('');
  // The phone's clock may be ahead.
  expect(draftText(drafts, edit, now + 9 * DAY_MS, now + DAY_MS)).toBe('改动');
  drafts = withDraft(drafts, edit, ' \n', now + 2 * DAY_MS);
  expect(draftText(drafts, edit, 0, now)).toBe('');
  expect(withDraft(drafts, edit, '', now + 30 * DAY_MS)).toHaveLength(1);
  expect(withDraft(drafts, edit, '', now + 32 * DAY_MS)).toEqual([]);
});
