import { existsSync, readFileSync } from 'node:fs';
import { shownText } from '../../../../base/files/main/lossless-text';
import { decodeUserText, holdsText, rewritten } from '../../../../base/files/main/user-text';
import { looksForeign, mixesEncodings } from '../shared/encoding';
import { newText } from './new-text';

export interface Rewriting {
  path: string;
  /** As the argument names it. */
  file: string;
  content: string;
}

/** A job: the bytes that a file gets with a new text, in its own encoding. null for a new one. Throws where a text would destroy it. */
export function rewriteFile({ path, file, content }: Rewriting): Uint8Array | null {
  if (!existsSync(path)) return null;
  const bytes = readFileSync(path);
  if (bytes.length === 0) return Buffer.from(newText(path, content));
  const before = holdsText(bytes) ? decodeUserText(bytes) : null;
  if (!before) throw new Error(`${file} 不是文本文件，写进文字就打不开了，没有覆盖。请换一个文件名，或者用脚本来改它`);
  const shown = shownText(before);
  if (looksForeign(shown) || mixesEncodings(shown))
    throw new Error(`${file} 的文字编码认不出来，没有覆盖。请换一个文件名，或者先把它转换为 UTF-8`);
  return rewritten(before, content);
}
