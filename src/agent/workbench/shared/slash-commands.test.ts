/*
 * Checks the search in the slash commands and how a typed text finds a skill and its arguments.
 */
import { expect, test } from 'vitest';
import { matchingItems, matchSkill, SLASH_COMMANDS, skillPrompt } from './slash-commands';

test.each([
  ['/c', ['/cost', '/clear', '/compact']],
  ['/s', ['/status', '/skills']],
  ['/md', ['/init', '/memory']],
  ['/压缩', ['/compact']],
  ['/COMPACT', ['/compact']],
  ['/xyz', []],
])('"%s" finds %s', (query, expected) => {
  // Only as many hits as expected are compared, so weaker ones may follow. Where none is expected,
  // one is still taken, so that a stray hit fails the test.
  expect(
    matchingItems(SLASH_COMMANDS, query)
      .slice(0, expected.length || 1)
      .map(({ cmd }) => cmd),
  ).toEqual(expected);
});

test('a bare "/" keeps the order', () => {
  expect(matchingItems(SLASH_COMMANDS, '/')).toEqual(SLASH_COMMANDS);
});

/**
 * "report" begins "Report-Brief" as well: a skill must match by its whole name, in any letter
 * case.
 */
const skills = [{ name: 'report' }, { name: 'Report-Brief' }, { name: '周报' }, { name: '' }];
test.each([
  ['/report-brief src', 'Report-Brief', 'src'],
  ['/REPORT', 'report', ''],
  ['/周报 这周的', '周报', '这周的'],
  ['/周报\n这周的', '周报', '这周的'],
  ['/reportx', undefined, undefined],
  ['report', undefined, undefined],
])('"%s" calls the skill %s', (text, name, args) => {
  const found = matchSkill(skills, text);
  expect([found?.skill.name, found?.args]).toEqual([name, args]);
});

test('a skill hears what is asked of it', () => {
  expect(skillPrompt('周报', '')).toMatch(/「周报」.*请求。$/);
  expect(skillPrompt('周报', '这周的')).toMatch(/\n\n我的要求：\n这周的$/);
});
