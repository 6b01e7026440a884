/** Names of the encodings that a PDF may use without bringing their tables along, and how their bytes are read. */
const DECODERS: readonly [name: RegExp, encoding: string][] = [
  [/^GB/, 'gb18030'],
  [/B5/, 'big5'],
  [/RKSJ/, 'shift_jis'],
  [/^EUC-/, 'euc-jp'],
  [/^KSC/, 'euc-kr'],
];

/**
 * Gives the PDF reader the tables of East Asian encodings, which invoices and older documents rely on. Only text is read
 * with them, so the number of a glyph may simply be its character.
 */
export class PdfEncodings {
  private isUsed = false;

  async fetch({ kind, filename }: { kind: string; filename: string }): Promise<Uint8Array> {
    const table = kind === 'cMapUrl' ? this.tableOf(filename) : null;
    if (table === null) throw new Error(`没有 ${filename}`);
    return new TextEncoder().encode(`/WMode ${filename.endsWith('-V') ? 1 : 0} def\n${table}\nendcmap`);
  }

  private tableOf(name: string): string | null {
    // Fonts with glyph numbers of their own would read as other characters.
    if (/^Adobe-\w+-UCS2$/.test(name))
      return this.isUsed ? `${TWO_BYTES} beginbfrange <0000> <ffff> <0000> endbfrange` : null;
    this.isUsed = true;
    if (/^Uni.*-(?:UCS2|UTF16)-/.test(name)) return `${TWO_BYTES} begincidrange <0000> <ffff> 0 endcidrange`;
    const encoding = DECODERS.find(([names]) => names.test(name))?.[1];
    if (!encoding) return null;
    const decoder = new TextDecoder(encoding);
    return tableFrom((bytes) => decoder.decode(Uint8Array.from(bytes)));
  }
}

const TWO_BYTES = 'begincodespacerange <0000> <ffff> endcodespacerange';

const hex = (code: number): string => `<${code.toString(16).padStart(code > 0xff ? 4 : 2, '0')}>`;

/** All characters of one and two bytes. */
function tableFrom(decode: (bytes: number[]) => string): string {
  const characterOf = (...bytes: number[]): number | null => {
    const [character = '', ...more] = decode(bytes);
    const code = character.codePointAt(0)!;
    return more.length > 0 || code === 0xfffd || code > 0xffff ? null : code;
  };
  const spaces: string[] = [];
  const characters: string[] = [];
  for (let first = 0; first <= 0xff; first++) {
    const single = characterOf(first);
    if (single !== null) {
      spaces.push(`${hex(first)} ${hex(first)}`);
      characters.push(`${hex(first)} ${single}`);
      continue;
    }
    const before = characters.length;
    for (let second = 0x40; second <= 0xfe; second++) {
      const code = characterOf(first, second);
      if (code !== null) characters.push(`${hex(first * 256 + second)} ${code}`);
    }
    if (characters.length > before) spaces.push(`${hex(first * 256)} ${hex(first * 256 + 0xff)}`);
  }
  return `begincodespacerange ${spaces.join(' ')} endcodespacerange begincidchar ${characters.join(' ')} endcidchar`;
}
