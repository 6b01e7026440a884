/*
 * Checks where drafts are found, when they expire and which original text they are compared with.
 * Times are counted from one fixed noon.
 */
import { expect, test } from 'vitest';
import { type DraftPlace, draftAt, originalOf, withDraft } from './drafts';

const DAY_MS = 86_400_000;
const now = new Date(2025, 5, 3, 12).getTime();

test('each place has its own draft, kept for 30 days after it was typed, whatever day it is about', () => {
  const new2020: DraftPlace = { date: '2020-01-01', diaryId: null };
  const edit: DraftPlace = { date: '2020-01-01', diaryId: 'diary_1_1' };
  let drafts = withDraft([], new2020, { text: '往事' }, now);
  drafts = withDraft(drafts, edit, { text: '改动' }, now + DAY_MS);
  expect([draftAt(drafts, new2020)?.text, draftAt(drafts, edit)?.text]).toEqual(['往事', '改动']);
  // A draft with a diary id is found by that id alone, so another date makes no difference.
  expect(draftAt(drafts, { ...edit, date: '2020-01-02' })?.text).toBe('改动');
  drafts = withDraft(drafts, edit, { text: ' \n' }, now + 2 * DAY_MS);
  expect(draftAt(drafts, edit)).toBeUndefined();
  // The remaining draft was saved at `now`. After exactly 30 days it is not yet older than the
  // limit and stays; after 32 it goes.
  expect(withDraft(drafts, edit, { text: '' }, now + 30 * DAY_MS)).toHaveLength(1);
  expect(withDraft(drafts, edit, { text: '' }, now + 32 * DAY_MS)).toEqual([]);
});

test('a draft of an earlier edition takes no newer text of its diary away', () => {
  const edit: DraftPlace = { date: '2025-06-03', diaryId: 'diary_1_1' };
  const drafts = ['旧的', '新的'].map((text, day) => ({ ...edit, date: `2025-06-0${day}`, text, savedAt: now + day }));
  const draft = draftAt(drafts, edit)!;
  expect(draft.text).toBe('新的');
  // The newer draft was saved at `now + 1` and has no original. A diary changed at `now` still
  // counts as its original; one changed at `now + 2` gives an empty text.
  expect([originalOf(draft, '原文'), originalOf(draft, '原文', now), originalOf(draft, '手机上写的', now + 2)]).toEqual(
    ['原文', '原文', ''],
  );
});
