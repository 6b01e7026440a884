/*
 * Checks that characters which hide or reorder text are spelled out, while those that a script or
 * an emoji needs survive. One table expects changed texts, the other the same text back; the
 * single tests cover gaps, odd blanks and signs between right-to-left names.
 */
import { expect, test } from 'vitest';
import { asCommand, visibleLines, visibleText } from './visible-text';

// Of 90 accents the first four stay on their letter, so 86 are counted.
test.each([
  [
    'a harmless text in quotes',
    "echo '好 \u202E\u2066'\u2069\u2066 ; touch x",
    "echo '好 ‹U+202E›‹U+2066›'‹U+2069›‹U+2066› ; touch x",
  ],
  ['a word that only looks like one', 'r\u200Dm \uFE0Fa\u00ADb', 'r‹U+200D›m ‹U+FE0F›a‹U+00AD›b'],
  ['a line drawn over another', 'ls\rrm a\u001B[2K\u2028x', 'ls‹U+000D›rm a‹U+001B›[2K‹U+2028›x'],
  ['a circle around its neighbours', 'rm a\u20DD', 'rm a‹U+20DD›'],
  ['letters without a look', 'a\u3164b\u2800c\u{E0041}', 'a‹U+3164›b‹U+2800›c‹U+E0041›'],
  ['a heap of marks that covers its neighbours', `a${'\u0301'.repeat(90)}b`, `a${'\u0301'.repeat(4)}‹86 个附加符号›b`],
  ['a command far to the right', `ls${'\u3000'.repeat(300)}; rm a`, 'ls ‹300 个空格› ; rm a'],
])('%s shows what it is', (_what, text, shown) => {
  expect(visibleText(text)).toBe(shown);
});

test.each([
  '👨‍👩‍👧‍👦 ❤️ 1️⃣ 🏳️‍🌈 👩🏽‍💻 🏴󠁧󠁢󠁥󠁮󠁧󠁿 🇨🇳',
  'می‌خواهم.txt',
  'דוח שנתי.pdf',
  'क्‍ष',
  '邉󠄂さん',
  'café\tnaïve\n　　第一段。',
])('%s stays as it is', (text) => {
  expect(visibleText(text)).toBe(text);
});

test('no gap hides what stands below', () => {
  // The first of the 61 breaks ends "npm test"; 60 empty lines remain.
  expect(visibleLines(`npm test${'\n'.repeat(61)}touch x`)).toEqual(['npm test', '… 60 行空行 …', 'touch x']);
  expect(visibleLines('a\r\n\r\n\r\nb')).toEqual(['a', '', '', 'b']);
});

test('a blank that belongs to a name is told from one that ends it', () => {
  expect(asCommand('./run\u00A0tests　x')).toBe('./run‹U+00A0›tests　x');
});

test('between names that run to the left the signs of a command keep their direction', () => {
  // The last ">" stays bare: Latin letters stand between it and the Hebrew name.
  expect(asCommand('cat א > ב && cat a > b')).toBe('cat א \u200E>\u200E ב \u200E&&\u200E cat a > b');
});
