/*
 * Runs the persona functions against real files in a temporary folder, so that encoding, line
 * ends, links and failing writes are those of the file system. Most cases put `persona.md` there
 * by hand, then compare what loading returns with what the file holds afterwards. The last ones
 * cover carrying a persona over from elsewhere, which builds on the same loading and saving.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { safeRead } from '../../../base/files/main/text-file';
import { DEFAULT_PERSONA, PERSONA_MAX_LENGTH } from '../shared/persona';
import { carriedPersona, loadPersona, savePersona } from './persona-file';

let folder: string;
let file: string;
// Loading alone may write the default, so each test needs a folder of its own.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'persona-'));
  file = join(folder, 'persona.md');
});
afterEach(() => rmSync(folder, { recursive: true }));

const DEFAULT = { ok: true, content: DEFAULT_PERSONA, isDefault: true };

test.each([
  ['no file', null],
  ['a blank file', ' \n\n'],
])('%s: the default, laid down for the user to edit', (_name, content) => {
  // null leaves the file out altogether; the blank one exists and must be overwritten all the
  // same.
  if (content !== null) writeFileSync(file, content);
  expect(loadPersona(folder)).toEqual(DEFAULT);
  expect(readFileSync(file, 'utf8')).toBe(`${DEFAULT_PERSONA}\n`);
});

test('a text edited by hand is cut for use, not in its file', () => {
  // The line breaks around it are trimmed before the cut, so exactly one character is lost.
  const text = `\n${'字'.repeat(PERSONA_MAX_LENGTH + 1)}\n`;
  writeFileSync(file, text);
  expect(loadPersona(folder)).toEqual({ ok: true, content: '字'.repeat(PERSONA_MAX_LENGTH), isDefault: false });
  expect(readFileSync(file, 'utf8')).toBe(text);
});

test('a text of an older editor on Windows is read as it was written', () => {
  // Eight bytes for four characters, where UTF-8 would take twelve: the reader has to notice the
  // other encoding.
  writeFileSync(file, Buffer.from('cbb5bbb0bcf2b6cc', 'hex'));
  expect(loadPersona(folder)).toEqual({ ok: true, content: '说话简短', isDefault: false });
});

test('line ends of Windows are those of a field, and a link stays one', () => {
  const elsewhere = join(folder, 'notes.md');
  writeFileSync(elsewhere, '你像船长。\r\n说话要短。\r\n');
  symlinkSync(elsewhere, file);
  expect(loadPersona(folder).content).toBe('你像船长。\n说话要短。');
  // Saving has to write through the link: replacing `persona.md` itself would leave the old text
  // in `notes.md`.
  savePersona(folder, '你像水手。');
  expect(readFileSync(elsewhere, 'utf8')).toBe('你像水手。\n');
});

test('what cannot be read says so, and stays as it is', () => {
  // A folder in the place of the file makes both reading and writing fail. Loading must then
  // report `unreadable` instead of laying down the default.
  mkdirSync(file);
  expect(loadPersona(folder)).toEqual({ ...DEFAULT, unreadable: true });
  expect(savePersona(folder, '新的')).toEqual({ ok: false, error: expect.stringMatching(/^保存失败：./) });
});

// The limit counts after trimming and is itself allowed; one character more is refused, and a
// refusal leaves the old file alone.
test.each([
  ['  冷静一点 \n', null],
  ['字'.repeat(PERSONA_MAX_LENGTH), null],
  ['字'.repeat(PERSONA_MAX_LENGTH + 1), '人格内容过长（上限 100000 字符）'],
  [' \n', '人格内容不能为空'],
  [7, '人格内容格式不正确'],
])('saves or refuses', (content, error) => {
  writeFileSync(file, '以前的');
  expect(savePersona(folder, content)).toEqual(error ? { ok: false, error } : { ok: true });
  expect(readFileSync(file, 'utf8')).toBe(error ? '以前的' : `${String(content).trim()}\n`);
});

// "你叫小满。" is known and "说话短一点。" was replaced by the user, so only the captain's paragraph is new.
// The second save names that paragraph in what was seen: leaving it out is then a deletion, and
// nothing is added back.
test('what was written into the file by hand meanwhile stays below what was typed', () => {
  const seen = '你叫小满。\n\n说话短一点。';
  writeFileSync(file, '你叫小满。\n\n说话像船长。\n');
  const typed = '你叫小满。\n\n说话短一点，别用感叹号。';
  expect(savePersona(folder, typed, seen)).toEqual({ ok: true, added: '说话像船长。' });
  expect(readFileSync(file, 'utf8')).toBe(`${typed}\n\n说话像船长。\n`);
  expect(savePersona(folder, '都不要了', `${typed}\n\n说话像船长。`)).toEqual({ ok: true });
});

// What was shown lacks "结尾", so saving an edit of it would drop that ending. Without `seen`, as
// when the default is restored, the whole file may be replaced.
test('a file that is too long to be shown whole is only changed by hand, or replaced by the default', () => {
  const whole = `${'字'.repeat(PERSONA_MAX_LENGTH)}\n\n结尾`;
  writeFileSync(file, whole);
  const seen = loadPersona(folder).content;
  expect(savePersona(folder, seen.slice(1), seen)).toEqual({ ok: false, error: expect.stringContaining('没有显示全') });
  expect(readFileSync(file, 'utf8')).toBe(whole);
  expect(savePersona(folder, '你像水手。')).toEqual({ ok: true });
});

// Without a persona of the user's own, the brought text is saved as the persona and no second file
// appears; otherwise it goes into the file beside it.
test.each([
  ['', '导入的', undefined],
  ['自己写的', '自己写的', '导入的'],
])('a persona that is brought speaks only where the user has written none: %j', async (own, speaks, beside) => {
  if (own) savePersona(folder, own);
  await carriedPersona(folder).bring('导入的');
  expect(loadPersona(folder).content).toBe(speaks);
  expect(safeRead(join(folder, 'persona-导入.md')).trim() || undefined).toBe(beside);
  expect(await carriedPersona(folder).take(false)).toEqual({ content: speaks, left: 0 });
});

// Loading has just written the default into the file, yet it must not count as the user's own.
test('the default persona is nothing to take along', async () => {
  expect((await carriedPersona(folder).take(false)).content).toBe('');
});
