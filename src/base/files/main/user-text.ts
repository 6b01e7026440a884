import { readBusyFile } from './busy';
import { decodeGb18030, encodeGb18030 } from './gb18030';
import { decodeLossless, encodeLossless, type LosslessText, shownText } from './lossless-text';
import { writeUserFileSync } from './user-file';

const MARK = '\uFEFF';

/** A text file of the user's, read so that it can be written back: what isn't changed keeps its bytes. */
export interface UserText extends LosslessText {
  /** `text` is without the mark at the file's beginning, and has its line ends. */
  encoding: 'utf-8' | 'gb18030' | 'utf-16le' | 'utf-16be';
  hasMark: boolean;
}

/** Whether the beginning of a file is no picture, archive or the like: these have such bytes between others. */
export const holdsText = (bytes: Buffer, probe = bytes.length): boolean =>
  wideEncoding(bytes) !== null || !bytes.subarray(0, probe).includes(0);

/** null for an encoding that nobody can tell. */
export function decodeUserText(bytes: Buffer): UserText | null {
  const strays: LosslessText['strays'] = new Map();
  const wide = wideEncoding(bytes);
  if (wide) {
    const text = new TextDecoder(wide).decode(bytes);
    const found: UserText = { text, strays, encoding: wide, hasMark: true };
    return encodeUserText(found).equals(bytes) ? found : null;
  }
  const decoded = decodeLossless(bytes);
  const chinese = decoded?.strays.size === 0 ? null : decodeGb18030(bytes);
  if (chinese !== null) return { text: chinese, strays, encoding: 'gb18030', hasMark: false };
  if (!decoded) return null;
  const hasMark = decoded.text.startsWith(MARK);
  return { ...decoded, text: hasMark ? decoded.text.slice(1) : decoded.text, encoding: 'utf-8', hasMark };
}

export function encodeUserText({ text, strays, encoding, hasMark }: UserText): Buffer {
  const whole = hasMark ? MARK + text : text;
  if (encoding === 'gb18030') {
    const bytes = encodeGb18030(whole);
    // Nobody could tell the encoding of a text with hardly any Chinese in it.
    return decodeUserText(bytes)?.text === whole ? bytes : Buffer.from(whole);
  }
  if (encoding === 'utf-8') return encodeLossless({ text: whole, strays });
  const bytes = Buffer.from(whole, 'utf16le');
  return encoding === 'utf-16le' ? bytes : bytes.swap16();
}

/** Such files say it with their first bytes. */
function wideEncoding(bytes: Buffer): 'utf-16le' | 'utf-16be' | null {
  if (bytes.length < 2 || bytes.length % 2 > 0) return null;
  const start = bytes.readUInt16BE(0);
  return start === 0xfffe ? 'utf-16le' : start === 0xfeff ? 'utf-16be' : null;
}

const endsInCr = (text: string): boolean => text.includes('\r\n') && !/(?<!\r)\n/.test(text);

/**
 * The bytes of a file that gets a new text, in the encoding and with the line ends of the one before. Its mark stands there
 * once, also where the new text brings its own.
 */
export function rewritten(before: UserText, text: string): Buffer {
  const words = before.hasMark && text.startsWith(MARK) ? text.slice(1) : text;
  const isOwn = endsInCr(before.text) && !words.includes('\r');
  return encodeUserText({ ...before, text: isOwn ? words.replaceAll('\n', '\r\n') : words });
}

/** What a text file of the user's says, null when there is none. Throws where it is no text, or can't be read just now. */
export function readUserText(path: string): string | null {
  const found = openUserText(path);
  return found && shownText(found);
}

/** For those who only look: "" also when it can't be read. */
export function safeUserText(path: string): string {
  try {
    return readUserText(path) ?? '';
  } catch {
    return '';
  }
}

function openUserText(path: string): UserText | null {
  let bytes: Buffer;
  try {
    bytes = readBusyFile(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
  const found = holdsText(bytes) ? decodeUserText(bytes) : null;
  if (!found) throw new Error(`${path} 不是能读懂的文本文件`);
  return found;
}

/** Changes a text file of the user's, or begins one. `change` gets its lines ended by LF alone, unless the file mixes them. */
export function changeUserText(path: string, change: (text: string) => string): void {
  const before = openUserText(path) ?? { text: '', strays: new Map(), encoding: 'utf-8', hasMark: false };
  const text = change(endsInCr(before.text) ? before.text.replaceAll('\r\n', '\n') : before.text);
  writeUserFileSync(path, rewritten(before, text));
}
