/** What stands between the parts of an element, which people see by their places. */
const BETWEEN: Readonly<Record<string, readonly string[]>> = {
  msup: ['^'],
  msub: ['_'],
  msubsup: ['_', '^'],
  mover: ['^'],
  munder: ['_'],
  munderover: ['_', '^'],
  mfrac: ['/'],
};
const ROOTS: Readonly<Record<string, string>> = { msqrt: '√', mroot: '√' };
/** Several signs that count as one where they are raised, lowered or divided. */
const GROUPS = /^(?:mrow|mstyle|mpadded|msqrt|mfrac|mfenced)$/;

/** Frames that a formula has for its look alone. */
export const plainFormula = (tex: string): string =>
  tex.trim().replace(/^\{\\(?:display|text)style\s*([\s\S]*)\}$/, '$1');

interface OpenPart {
  tag: string;
  parts: number;
  /** Where its signs begin. */
  start: number;
}

/** Reads one formula of MathML as a line. Most pages say it in TeX as well, which is taken then. */
export class Formula {
  private signs = '';
  private tex: string;
  private readonly open: OpenPart[] = [];

  constructor({ alttext = '' }: Record<string, string>) {
    this.tex = alttext;
  }

  onopentag(tag: string): void {
    const outer = this.open.at(-1);
    if (outer) this.signs += BETWEEN[outer.tag]?.[outer.parts++ - 1] ?? '';
    this.open.push({ tag, parts: 0, start: this.signs.length });
    this.signs += ROOTS[tag] ?? '';
  }

  ontext(text: string): void {
    if (!this.open.some(({ tag }) => tag.startsWith('annotation'))) this.signs += text.trim();
    else if (this.open.at(-1)!.tag === 'annotation') this.tex ||= text;
  }

  onclosetag(): void {
    const { tag, start } = this.open.pop()!;
    const isPart = BETWEEN[this.open.at(-1)?.tag ?? ''] !== undefined;
    const said = this.signs.slice(start);
    if (isPart && GROUPS.test(tag) && said.length > 1) this.signs = `${this.signs.slice(0, start)}(${said})`;
  }

  text(): string {
    return plainFormula(this.tex) || this.signs;
  }
}
