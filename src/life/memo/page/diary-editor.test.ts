// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { writePlainText } from '../../../base/dom/page/plain-text';
import { Store } from '../../../shell/store/page/store';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { editorText, initDiaryEditor, openDiaryEditModal, suggestText } from './diary-editor';

/**
 * Plays a user at the diary editor: types, chooses days and saves through the page's own controls,
 * then compares the editor's text with the diaries in the Store. A change from another device is a
 * direct write to the Store. Each test begins with one stored diary, open in the editor.
 */
const WRITTEN: DiaryRecord = { id: 'diary_1_1', date: '2025-06-03', content: '原文', timestamp: 1 };

const byId = (id: string): HTMLElement => document.getElementById(id)!;
/**
 * Leaves out the times, which differ from run to run.
 */
const stored = (): object[] => Store.load('diaries')!.map(({ id, date, content }) => ({ id, date, content }));
const open = (): void => openDiaryEditModal(Store.load('diaries')![0]!);

function type(text: string): void {
  // Writing the text alone tells the editor nothing; the input event starts the count and the
  // autosave.
  writePlainText(byId('diary-text'), text);
  byId('diary-text').dispatchEvent(new Event('input'));
}

/** The text that the editor shows then. */
function choose(date: string): string {
  const day = byId('diary-date') as HTMLInputElement;
  day.value = date;
  // The editor changes the day within this call, so its text can be read right after.
  day.dispatchEvent(new Event('change'));
  return editorText();
}

async function fromPhone(content: string): Promise<void> {
  await Store.save('diaries', [{ ...WRITTEN, content, updatedAt: Date.now() }]);
}

async function save(): Promise<void> {
  byId('diary-save-btn').click();
  // The click makes the panel inert at once, and it is released when storing has ended either way.
  await expect.poll(() => byId('diary-edit-modal').querySelector('.modal-content')).toHaveProperty('inert', false);
}

beforeAll(() => {
  for (const feature of ['life/memo', 'shell/ui']) {
    const markup = readFileSync(join(import.meta.dirname, '../../..', feature, 'page/page.html'), 'utf8');
    for (const { content } of new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('template'))
      document.body.append(content);
  }
  initDiaryEditor(() => {});
});

beforeEach(async () => {
  await Store.save('diaries', [WRITTEN]);
  open();
});

test('a diary that the phone changes while one types stays, and so does the typed text', async () => {
  type('原文，加一句');
  await fromPhone('手机上写的');
  // The editor began from 原文 but the diary now holds 手机上写的, so `saveText` stores the typed text
  // without the old id.
  await save();
  expect(stored()).toEqual([
    { id: expect.not.stringMatching(WRITTEN.id), date: WRITTEN.date, content: '原文，加一句' },
    { ...WRITTEN, timestamp: undefined, content: '手机上写的' },
  ]);
});

test('as long as nothing is typed, the editor follows the phone', async () => {
  // The text still equals `untouched`, so `followDiary` loads the new one and takes it as the
  // original; the later save then updates the same diary.
  await fromPhone('手机上写的');
  expect(editorText()).toBe('手机上写的');
  type('手机上写的，加一句');
  await save();
  expect(stored()).toMatchObject([{ id: WRITTEN.id, content: '手机上写的，加一句' }]);
});

test('a draft outlives a newer text of its diary, which stays when the draft is saved', async () => {
  type('改到一半');
  window.dispatchEvent(new Event('blur'));
  byId('diary-cancel-btn').click();
  await fromPhone('手机上写的');
  // The draft remembers that it began from 原文, which no longer matches the stored text: hence the
  // note, and two diaries after saving.
  open();
  expect(editorText()).toBe('改到一半');
  expect(byId('diary-draft-status').textContent).toContain('两份都会留下');
  await save();
  expect(stored()).toMatchObject([{ content: '改到一半' }, { id: WRITTEN.id, content: '手机上写的' }]);
});

test('another day that was chosen for a diary is still chosen when the editor opens again', async () => {
  // A written diary takes its text along; the draft stays under its old day and only notes where
  // it moved.
  choose('2025-06-01');
  byId('diary-cancel-btn').click();
  open();
  expect(byId('diary-date')).toHaveProperty('value', '2025-06-01');
  await save();
  expect(stored()).toMatchObject([{ id: WRITTEN.id, date: '2025-06-01', content: WRITTEN.content }]);
});

test('what is written in focus mode belongs to its diary, also when another one opens over it', async () => {
  const other = { ...WRITTEN, id: 'diary_1_2', date: '2025-06-04', content: '另一篇' };
  await Store.save('diaries', [WRITTEN, other]);
  byId('diary-focus-btn').click();
  const focused = byId('diary-focus-text') as HTMLTextAreaElement;
  focused.value = '原文，在专注模式里接着写';
  focused.dispatchEvent(new Event('input'));
  // The pending draft is flushed before the place changes, otherwise the focus mode text would be
  // kept under the other diary.
  openDiaryEditModal(other);
  expect([editorText(), byId('diary-focus-overlay').classList.contains('show')]).toEqual(['另一篇', false]);
  type('另一篇，加一句');
  await save();
  expect(stored()).toMatchObject([{ content: '另一篇，加一句' }, { content: '原文' }]);
  openDiaryEditModal(WRITTEN);
  expect(editorText()).toBe('原文，在专注模式里接着写');
});

test('a text that a model has written is stored by the user alone; otherwise the own one is there again', async () => {
  type('自己写的');
  suggestText('模型写的');
  expect(editorText()).toBe('模型写的');
  await expect.poll(() => Store.load('diaryDrafts')).toMatchObject([{ text: '自己写的' }]);
  // Lets `storeDraft` finish: it must not report a saved draft, as the editor no longer shows the
  // text it stored.
  await new Promise((done) => setTimeout(done));
  expect(byId('diary-draft-status').textContent).not.toContain('已保存');
  // The model's unchanged text is skipped here, so the stored draft still holds the user's words.
  window.dispatchEvent(new Event('blur'));
  open();
  expect(editorText()).toBe('自己写的');

  suggestText('模型写的');
  byId('diary-draft-discard').click();
  await expect.poll(() => editorText()).toBe('自己写的');

  suggestText('模型写的');
  // Once edited, the text is kept as a draft, with the user's earlier words beside it for the
  // discard button.
  type('模型写的，改了改');
  expect(byId('diary-draft-discard').hidden).toBe(false);
  window.dispatchEvent(new Event('blur'));
  open();
  expect(editorText()).toBe('模型写的，改了改');
  byId('diary-draft-discard').click();
  await expect.poll(() => editorText()).toBe('自己写的');
  suggestText('模型又写的');
  await save();
  expect(stored()).toMatchObject([{ id: WRITTEN.id, content: '模型又写的' }]);
});

// A text that contains the day's diary updates it, an unchanged one writes nothing, and one
// without it becomes a second diary.
test.each([
  ['原文，补一句', [{ id: WRITTEN.id, content: '原文，补一句' }]],
  ['原文', [{ id: WRITTEN.id, content: '原文' }]],
  ['晚上又写的', [{ content: '晚上又写的' }, { id: WRITTEN.id, content: '原文' }]],
])('a day shows its only diary also to whoever writes a new one: saved as %j', async (text, diaries) => {
  openDiaryEditModal(null);
  expect(choose(WRITTEN.date)).toBe('原文');
  if (text !== '原文') type(text);
  await save();
  expect(stored()).toMatchObject(diaries);
  expect(stored()).toHaveLength(diaries.length);
});

test('words that were typed before their day was chosen go along with it, behind what each day holds', async () => {
  openDiaryEditModal(null);
  type('昨晚去看了电影');
  // The blank line joins the words to what the day holds. On the next move the leading 原文 is cut
  // off again, so only the words travel on.
  expect(choose(WRITTEN.date)).toBe('原文\n\n昨晚去看了电影');
  expect(choose('2025-06-01')).toBe('昨晚去看了电影');
  byId('diary-cancel-btn').click();
  openDiaryEditModal(null);
  // Each move clears the draft of the day it leaves, so neither today nor 2025-06-03 keeps a copy.
  expect(editorText()).toBe('');
  expect(choose(WRITTEN.date)).toBe('原文');
  expect(choose('2025-06-01')).toBe('昨晚去看了电影');
  type('昨晚去看了电影，很好看');
  // This draft was found by looking through the days, not carried along, so it stays with
  // 2025-06-01.
  expect(choose(WRITTEN.date)).toBe('原文');
});

test('what was changed in a diary that is deleted elsewhere is there for a new one of its day', async () => {
  type('改到一半');
  window.dispatchEvent(new Event('blur'));
  byId('diary-cancel-btn').click();
  // With its diary gone, the draft's id matches nothing, and `findDraft` offers it to a new diary
  // of that day.
  await Store.save('diaries', []);
  openDiaryEditModal(null);
  expect(choose(WRITTEN.date)).toBe('改到一半');
});

test('a new diary has its own draft first, and that of a deleted one of its day afterwards', async () => {
  openDiaryEditModal(null);
  choose(WRITTEN.date);
  type('新写的一篇');
  open();
  type('改到一半');
  await Store.save('diaries', []);
  openDiaryEditModal(null);
  expect(choose(WRITTEN.date)).toBe('新写的一篇');
  // Saving removes only the new diary's own draft, which makes room for the one of the deleted
  // diary.
  await save();
  openDiaryEditModal(null);
  expect(choose(WRITTEN.date)).toBe('改到一半');
});
