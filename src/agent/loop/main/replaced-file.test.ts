/*
 * Runs one replacement text against files of different kinds and checks what is reported as lost:
 * changed lines where the old text can be read, the size where it can't, and nothing where there
 * was no content.
 */
import { mkdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../testing/tool-run';
import { replacedFile } from './replaced-file';

const { path } = workspace({
  'a.md': '\r\n一\r\n二\r\n三\r\n',
  'empty.md': '',
  'a.png': Buffer.from([0x89, 0, 0xff]),
  'gbk.txt': Buffer.from('c4e3bac3', 'hex'),
});
mkdirSync(path('folder'));

test.each<[string, object | undefined]>([
  ['a.md', { amount: '4 行', changes: [{ before: '二', after: '2' }] }],
  ['empty.md', undefined],
  ['new.md', undefined],
  ['folder', undefined],
  ['a.png', { amount: '3 B', changes: ['一', '2', '三'].map((after) => ({ before: null, after })) }],
  [
    'gbk.txt',
    {
      amount: '1 行',
      changes: [{ before: '你好', after: '' }, ...['一', '2', '三'].map((after) => ({ before: null, after }))],
    },
  ],
])('what is lost of %s', async (name, lost) => {
  // The leading newline meets the blank first line of a.md, so only 二 against 2 counts as changed
  // there, although that file ends its lines with CRLF.
  const found = await replacedFile(path(name), '\n一\n2\n三');
  if (lost) expect(found).toMatchObject(lost);
  else expect(found).toBeUndefined();
});
