/*
 * Checks that containment ignores letter case, slash style and trailing slashes, that a sibling
 * folder with the same beginning stays outside, and that climbing out of the workspace throws.
 */
import { expect, test } from 'vitest';
import { isInsideWorkDir, safeResolve } from './path-utils';

test.each([
  ['C:\\Texts\\Notes\\a.txt', 'c:/texts/', true],
  ['c:/a', 'C:\\', true],
  ['/home/u/ws2/x', '/home/u/ws', false],
  ['/home/u/WS', '/home/u/ws/', true],
  ['/anything', '/', true],
])('%s in %s: %s', (path, workDir, isInside) => {
  expect(isInsideWorkDir(path, workDir)).toBe(isInside);
});

test('a path that leaves the workspace is refused', () => {
  expect(safeResolve('/ws', 'src/../a.txt')).toMatch(/ws.a\.txt$/);
  expect(() => safeResolve('/ws', '../notes.txt')).toThrow('路径必须在工作区内');
});
