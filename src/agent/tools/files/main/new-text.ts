import { dirname } from 'node:path';
import { isInRepository } from '../../../../base/files/main/in-repository';

const MARK = '\uFEFF';
/** On a Chinese Windows their programs take a text without the mark for one in GBK. */
const NEEDS_MARK = /\.(?:csv|ps1)$/i;
/** To cmd the mark is a part of the first command. */
const BEARS_NO_MARK = /\.(?:bat|cmd)$/i;

/** What a new file holds: tables and scripts that Windows would misread begin with a byte-order mark. */
export function newText(path: string, text: string): string {
  const plain = text.startsWith(MARK) ? text.slice(1) : text;
  if (BEARS_NO_MARK.test(path)) return plain;
  const needsMark = NEEDS_MARK.test(path) && /\P{ASCII}/u.test(plain) && !plain.startsWith('#!');
  return needsMark && !isInRepository(dirname(path)) ? MARK + plain : text;
}

/** For the answer of the tool that has written a text: a script has to know of the mark. */
export const noteOnMark = (path: string, written: Uint8Array): string =>
  NEEDS_MARK.test(path) && Buffer.from(written.subarray(0, 3)).toString() === MARK
    ? '。文件开头有 BOM，这样在 Windows 上打开中文不会乱码；用脚本读它时，编码写 utf-8-sig'
    : '';
