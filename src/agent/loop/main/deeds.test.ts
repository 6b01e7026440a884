/*
 * Plays a list of calls with their fates into a fresh `Deeds` and compares the outcome: whether
 * the work counts as done, and the sentences for what stayed undone.
 */
import { expect, test } from 'vitest';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { Deeds, type Fate } from './deeds';

const edit = (path: string): [string, JsonRecord] => ['file_edit', { path }];
const move: [string, JsonRecord] = ['file_move', { source: 'a.txt', destination: 'b.txt' }];
const bash: [string, JsonRecord] = ['bash', { command: 'npm test' }];

// An unclear fate adds no sentence but holds `isDone` at false until a clear one follows: `npm
// test` unclear, then done, gives true. The failed edit of `a.txt` goes once `./a.txt` is written,
// which needs both spellings to come out as one path. A `dry_run` of 'false', a string, still
// counts as real work.
test.each<[string, [string, JsonRecord, Fate][], boolean, string[]]>([
  ['nothing was called', [], false, []],
  ['it only looked', [['file_list', {}, 'done']], false, []],
  ['a preview', [['file_delete', { path: 'a', dry_run: true }, 'done']], false, []],
  ['no preview', [['file_delete', { path: 'a', dry_run: 'false' }, 'done']], true, []],
  ['done', [[...edit('a.txt'), 'done']], true, []],
  [
    'an edit failed',
    [
      [...edit('a.txt'), 'done'],
      [...edit('b.txt'), 'failed'],
    ],
    false,
    ['修改 b.txt（没有成功）'],
  ],
  [
    'and was done in another way',
    [
      [...edit('a.txt'), 'failed'],
      ['file_write', { path: './a.txt' }, 'done'],
    ],
    true,
    [],
  ],
  ['the user said no', [['file_delete', { path: 'a.txt' }, 'refused']], false, ['删除 a.txt（你没有同意）']],
  ['a move failed', [[...move, 'failed']], false, ['把 a.txt 改名为 b.txt（没有成功）']],
  [
    'a mark of a page tells nothing',
    [['browser', { action: 'click', text: '[e12]' }, 'failed']],
    false,
    ['在网页上点击（没有成功）'],
  ],
  [
    'the tests fail last',
    [
      [...edit('a.txt'), 'done'],
      [...bash, 'unclear'],
    ],
    false,
    [],
  ],
  [
    'and pass in the end',
    [
      [...bash, 'unclear'],
      [...bash, 'done'],
    ],
    true,
    [],
  ],
])('%s', (_name, calls, isDone, undone) => {
  const deeds = new Deeds('/work');
  // Order matters, as a later call drops earlier failures about the same target.
  for (const call of calls) deeds.note(...call);
  expect(deeds.outcome).toEqual({ isDone, undone });
});
