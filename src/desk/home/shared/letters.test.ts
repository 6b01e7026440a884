/*
 * Checks that the newest changelog entry matches the version in package.json, and that letterOf
 * parts the sign-off from the paragraphs.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { CHANGELOG, letterOf } from './letters';

test('the release that ships has its letter', () => {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'));
  expect(CHANGELOG[0].version).toBe(`v${version}`);
});

// A single line break stays within its paragraph. Without an empty line the whole text is the
// sign-off.
test.each([
  ['你好\n呀\n\n——  Lorwen ✦', ['你好\n呀'], 'Lorwen ✦'],
  ['只有一句', [], '只有一句'],
])('a letter ends with its sign-off: %j', (text, paragraphs, signOff) => {
  expect(letterOf(text)).toEqual({ paragraphs, signOff });
});
