/** Encodings that GB18030 holds whole, with characters that they lack. */
const CHINESE = /^(gbk|gb_?2312|x-gbk|cp936|euc-cn|gb18030)$/i;

const HEAD_BYTES = 4096;

/** The text of a page, in whatever encoding it came. The last character may be cut off. */
export function decodeText(bytes: Uint8Array, contentType = ''): string {
  const mark = encodingOfMark(bytes);
  if (mark) return new TextDecoder(mark).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: true });
  } catch {}
  const text = new TextDecoder().decode(bytes, { stream: true });
  if (isMostlyWhole(text)) return text;
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, HEAD_BYTES));
  const named = [contentType, ...(head.match(/<meta\b[^>]*>|<\?xml\b[^>]*>/gi) ?? [])].flatMap(
    (text) => /(?:charset|encoding)\s*=\s*["']?\s*([\w.:-]+)/i.exec(text)?.[1] ?? [],
  );
  for (const name of named) {
    // The bytes have shown that they are no UTF-8, whatever the page says.
    if (/^(utf-?8|utf-?16.*|(us-)?ascii)$/i.test(name)) continue;
    try {
      return new TextDecoder(CHINESE.test(name) ? 'gb18030' : name).decode(bytes);
    } catch {}
  }
  return new TextDecoder('gb18030').decode(bytes);
}

export const textOf = async (response: Response): Promise<string> =>
  decodeText(new Uint8Array(await response.arrayBuffer()), response.headers.get('content-type') ?? '');

/** Programs cut texts within a character. Another encoding would leave hardly any of its letters whole. */
function isMostlyWhole(text: string): boolean {
  const foreign = text.match(/[^\0-\x7f]/g) ?? [];
  return foreign.filter((letter) => letter === '\ufffd').length < foreign.length / 3;
}

function encodingOfMark([first, second, third]: Uint8Array): string | null {
  if (first === 0xef && second === 0xbb && third === 0xbf) return 'utf-8';
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  return first === 0xfe && second === 0xff ? 'utf-16be' : null;
}

const BINARY_TYPE =
  /^(image\/(?!svg)|audio\/|video\/|font\/|application\/(pdf|zip|gzip|x-(gzip|tar|7z|rar)|vnd\.(rar|ms-|openxml)|msword|java-archive))/i;

const SIGNATURES: readonly [start: string, type: string][] = [
  ['%PDF-', 'application/pdf'],
  ['PK\u0003\u0004', 'application/zip'],
  ['\u001f\u008b', 'application/gzip'],
  ['\u0089PNG', 'image/png'],
  ['\u00ff\u00d8\u00ff', 'image/jpeg'],
  ['GIF8', 'image/gif'],
];

/** The type of content that is no text; null for what can be read. */
export function binaryType(bytes: Uint8Array, contentType = ''): string | null {
  const type = contentType.split(';', 1)[0]!.trim().toLowerCase();
  if (BINARY_TYPE.test(type)) return type;
  const start = String.fromCharCode(...bytes.subarray(0, 1024));
  const signature = SIGNATURES.find(([first]) => start.startsWith(first));
  if (signature) return signature[1];
  // Only escape sequences of Japanese mail and terminals use a control character beside white space.
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these tell text from other bytes
  return !encodingOfMark(bytes) && /[\0-\x08\x0e-\x1a\x1c-\x1f]/.test(start)
    ? type || 'application/octet-stream'
    : null;
}
