/** The platform reads this encoding and writes none: its own table, turned round, does that. */
const LEADS = { first: 0x81, last: 0xfe };
/** So many characters of four bytes each belong to the first plane of Unicode; those of the others follow in order. */
const FOUR_BYTE_FIRST_PLANE = 39_420;
const FOUR_BYTE_OTHER_PLANES = 189_000;

/** Characters that any Chinese text is full of, by their bytes: common signs and the first level of GB 2312. */
const isCommon = (lead: number, trail: number): boolean =>
  trail >= 0xa1 && ((lead >= 0xa1 && lead <= 0xa3) || (lead >= 0xb0 && lead <= 0xd7));
const COMMON_SHARE = 0.7;

let table: ReadonlyMap<string, number> | undefined;

function fourBytes(place: number): [number, number, number, number] {
  return [
    0x81 + Math.floor(place / 12_600),
    0x30 + (Math.floor(place / 1260) % 10),
    0x81 + (Math.floor(place / 10) % 126),
    0x30 + (place % 10),
  ];
}

function buildTable(): ReadonlyMap<string, number> {
  const twoBytes: number[] = [];
  for (let lead = LEADS.first; lead <= LEADS.last; lead++)
    for (let trail = 0x40; trail <= 0xfe; trail++) if (trail !== 0x7f) twoBytes.push((lead << 8) | trail);
  const longer = Array.from({ length: FOUR_BYTE_FIRST_PLANE }, (_, place) => fourBytes(place));
  const decoder = new TextDecoder('gb18030');
  const pairs = decoder.decode(Uint8Array.from(twoBytes.flatMap((code) => [code >> 8, code & 0xff])));
  const fours = decoder.decode(Uint8Array.from(longer.flat()));
  const found = new Map<string, number>();
  for (let i = 0; i < fours.length; i++) found.set(fours[i]!, Buffer.from(longer[i]!).readUInt32BE());
  for (let i = 0; i < pairs.length; i++) found.set(pairs[i]!, twoBytes[i]!);
  return found;
}

export function encodeGb18030(text: string): Buffer {
  table ??= buildTable();
  const bytes = Buffer.alloc(text.length * 4);
  let end = 0;
  for (const character of text) {
    const code = character.codePointAt(0)!;
    const known = table.get(character);
    if (code < 0x80) bytes[end++] = code;
    else if (code > 0xffff) for (const byte of fourBytes(code - 0x10000 + FOUR_BYTE_OTHER_PLANES)) bytes[end++] = byte;
    else if (known === undefined) bytes[end++] = 0x3f;
    else end = known > 0xffff ? bytes.writeUInt32BE(known, end) : bytes.writeUInt16BE(known, end);
  }
  return bytes.subarray(0, end);
}

/** null for bytes that are no Chinese text in this encoding, which holds GBK and GB 2312 whole. */
export function decodeGb18030(bytes: Buffer): string | null {
  let [common, others] = [0, 0];
  for (let i = 0; i < bytes.length; i++) {
    if (bytes[i]! < 0x80) continue;
    const [lead, trail] = [bytes[i]!, bytes[i + 1] ?? 0];
    // Emoji and the like have four bytes, and say nothing of the language.
    const isLong = trail >= 0x30 && trail <= 0x39;
    if (isCommon(lead, trail)) common++;
    else if (!isLong) others++;
    i += isLong ? 3 : 1;
  }
  if (common === 0 || common < (common + others) * COMMON_SHARE) return null;
  try {
    const text = new TextDecoder('gb18030', { fatal: true, ignoreBOM: true }).decode(bytes);
    // What wouldn't come back as it was must not be written by it.
    return encodeGb18030(text).equals(bytes) ? text : null;
  } catch {
    return null;
  }
}
