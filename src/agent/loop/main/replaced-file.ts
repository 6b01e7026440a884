import { readFile, stat } from 'node:fs/promises';
import { sizeText } from '../../../base/data/shared/numbers';
import { linesOf } from '../../../base/data/shared/text';
import { kindOf } from '../../../base/files/main/entry-kind';
import { decodeUserText, holdsText } from '../../../base/files/main/user-text';
import type { ReplacedFile } from '../../../shell/bridge/shared/types';
import { changedLines } from '../../tools/files/shared/line-changes';

/** What is larger, or can't be read, is told by its size. */
const MAX_BYTES = 2 * 1024 * 1024;

/** What the user loses when `content` takes the place of a whole file; undefined where nothing is there. */
export async function replacedFile(path: string, content: string): Promise<ReplacedFile | undefined> {
  if (kindOf(path) !== 'file') return undefined;
  const { size } = await stat(path);
  if (size === 0) return undefined;
  const bytes = size <= MAX_BYTES ? await readFile(path).catch(() => null) : null;
  const decoded = bytes && holdsText(bytes) ? decodeUserText(bytes) : null;
  if (!decoded || decoded.strays.size > 0) return { amount: sizeText(size), changes: changedLines('', content) };
  return { amount: `${linesOf(decoded.text).length} 行`, changes: changedLines(decoded.text, content) };
}
