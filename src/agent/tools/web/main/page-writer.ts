import type { Article } from './article';
import { BLOCK_TAGS, type Block, isBlock, LINE_END, type Part, STRUCK } from './page-tree';
import { type Cell, gridOf } from './table-grid';

/** Puts words, marks and line breaks together: white space collapses, and marks stand close to their words. */
class TextWriter {
  private readonly written: string[] = [];
  private breaks = 0;
  private hasSpace = false;
  private readonly opened: string[] = [];
  /** Plain text can't show that something no longer holds. */
  private isLeftOut = false;

  constructor(private readonly isPlain: boolean) {}

  /** At most one empty line. */
  break(lines: number): void {
    this.breaks = Math.max(this.breaks, this.isPlain ? 1 : lines);
  }

  endLine(): void {
    this.breaks = Math.min(this.breaks + 1, this.isPlain ? 1 : 2);
  }

  words(text: string): void {
    if (this.isLeftOut) return;
    const said = text.trim();
    if (said === '' || /^\s/.test(text)) this.hasSpace = true;
    if (said === '') return;
    this.put(said);
    this.hasSpace = /\s$/.test(text);
  }

  /** Text that keeps its form. */
  put(text: string): void {
    if (this.written.length > 0)
      this.written.push(this.breaks > 0 ? '\n'.repeat(this.breaks) : this.hasSpace ? ' ' : '');
    if (this.opened.length > 0) this.written.push(...this.opened.splice(0));
    this.written.push(text);
    this.breaks = 0;
    this.hasSpace = false;
  }

  /** What begins a line stands before all other marks. */
  open(mark: string): void {
    this.isLeftOut = this.isPlain && mark === STRUCK[0].open;
    if (this.isPlain) return;
    const words = this.opened.findIndex((open) => !isLineMark(open));
    this.opened.splice(isLineMark(mark) && words >= 0 ? words : this.opened.length, 0, mark);
  }

  /** Marks around nothing disappear. */
  close(mark: string): void {
    if (mark === STRUCK[1].close) this.isLeftOut = false;
    if (this.isPlain) return;
    const unused = this.opened.findLastIndex((open) => isLineMark(open) === (mark === ''));
    if (unused >= 0) this.opened.splice(unused, 1);
    else this.written.push(mark);
  }

  text(): string {
    return this.written.join('');
  }
}

const isLineMark = (mark: string): boolean => mark.endsWith(' ');

const SPACED = /^(p|h[1-6]|table|pre|blockquote|ul|ol|dl|figure)$/;
/** A cell with more text, or with so much that it is half of the page, belongs to a table that lays out a page. */
const MAX_CELL = 500;
const LARGE_CELL = 100;
/** How many marks may stand between a picture and the words beside it. */
const FAR = 8;

/** Writes an article as Markdown, or as plain paragraphs, one a line. */
export class PageWriter {
  readonly pictures: string[] = [];

  constructor(
    private readonly article: Article,
    private readonly isPlain = false,
  ) {}

  write(): string {
    return this.textOf(this.article.block).trim();
  }

  private textOf(block: Block): string {
    const text = new TextWriter(this.isPlain);
    this.addParts(block, text);
    return text.text();
  }

  private addParts(block: Block, text: TextWriter): void {
    const isBare = this.article.bare.has(block);
    for (const [i, part] of block.parts.entries())
      if (isBlock(part)) this.addBlock(part, text);
      else if (!isBare) this.addPart(part, text, isInSentence(block.parts, i));
  }

  private addPart(part: Exclude<Part, Block>, text: TextWriter, isInSentence: boolean): void {
    if (typeof part === 'string') text.words(part);
    else if ('picture' in part) {
      // A formula illustrates nothing.
      if (part.picture && !part.sign?.isWord) this.pictures.push(part.picture);
      if (part.sign?.isWord || (part.picture && isInSentence)) text.words(part.sign?.text ?? '');
    } else if (part === LINE_END) text.endLine();
    else if (part.open !== undefined) text.open(part.open);
    else if (part.close !== undefined) text.close(part.close);
  }

  private addBlock(block: Block, text: TextWriter): void {
    if (this.article.without.has(block)) {
      if (block.leftover === 'frame' || block.leftover === 'gallery') this.addPictures(block);
      return;
    }
    const isSpaced = SPACED.test(block.tag) && !/^(li|dd)$/.test(block.parent?.tag ?? '');
    const lines = isSpaced ? 2 : BLOCK_TAGS.has(block.tag) ? 1 : 0;
    if (lines > 0) text.break(lines);
    if (block.tag === 'button') text.words(' ');
    if (block.tag === 'pre') this.addCode(block, text);
    else if (block.tag === 'table') this.addTable(block, text);
    else this.addParts(block, text);
    if (block.tag === 'button') text.words(' ');
    if (lines > 0) text.break(lines);
  }

  /** Pictures stay when their captions go. */
  private addPictures(block: Block): void {
    for (const part of block.parts)
      if (isBlock(part)) this.addPictures(part);
      else if (typeof part === 'object' && 'picture' in part && part.picture) this.pictures.push(part.picture);
  }

  private addCode(block: Block, text: TextWriter): void {
    const code = this.codeOf(block).replace(/^(\r?\n)+|\s+$/g, '');
    if (code) text.put(this.isPlain ? code : `\`\`\`\n${code}\n\`\`\``);
  }

  private codeOf(block: Block): string {
    let code = '';
    for (const part of block.parts)
      if (typeof part === 'string') code += part;
      else if (isBlock(part) && !this.article.without.has(part)) {
        const isLine = BLOCK_TAGS.has(part.tag);
        if (isLine && code && !code.endsWith('\n')) code += '\n';
        code += this.codeOf(part);
        if (isLine && !code.endsWith('\n')) code += '\n';
      }
    return code;
  }

  private addTable(table: Block, text: TextWriter): void {
    const rows = this.rowsOf(table);
    const grid = rows && gridOf(rows.map((row) => row.map((cell) => this.cellOf(cell))));
    if (!grid) {
      this.addParts(table, text);
      return;
    }
    for (const caption of table.parts.filter(isBlock)) if (caption.tag === 'caption') this.addBlock(caption, text);
    grid.forEach((cells, i) => {
      text.break(1);
      text.put(this.isPlain ? cells.join(' | ') : `| ${cells.join(' | ')} |`);
      if (i > 0 || this.isPlain) return;
      text.break(1);
      text.put(`|${' --- |'.repeat(cells.length)}`);
    });
  }

  private cellOf(block: Block): Cell {
    const text = this.textOf(block).replace(/\s+/g, ' ').trim() || signsIn(block).join(' ');
    return { text: this.isPlain ? text : text.replaceAll('|', '\\|'), ...block.covers };
  }

  /** The cells of a table that holds data; null when it only lays out the page. */
  private rowsOf(table: Block): Block[][] | null {
    const rows: Block[][] = [];
    const longest = Math.min(MAX_CELL, Math.max(LARGE_CELL, pageOf(table).plain / 2));
    const collect = (block: Block): boolean =>
      block.parts.filter(isBlock).every((part) => {
        if (this.article.without.has(part)) return true;
        if (part.tag === 'tr') rows.push([]);
        if (part.tag === 'td' || part.tag === 'th') {
          rows.at(-1)?.push(part);
          return part.plain <= longest && !holdsMore(part);
        }
        return collect(part);
      });
    const isData = collect(table) && rows.length > 1 && rows.some((row) => row.length > 1);
    return isData ? rows : null;
  }
}

/** Of a cell without words. */
const signsIn = (block: Block): string[] =>
  block.parts.flatMap((part) => {
    if (isBlock(part)) return signsIn(part);
    return typeof part === 'object' && 'picture' in part ? (part.sign?.text ?? []) : [];
  });

/** Whether words stand on both sides of a picture, in its line. */
function isInSentence(parts: readonly Part[], place: number): boolean {
  const part = parts[place]!;
  if (typeof part === 'string' || !('picture' in part) || !part.picture) return false;
  const isSaid = (beside: readonly Part[]): boolean => {
    const words = beside.find((other) =>
      typeof other === 'string' ? other.trim() : other === LINE_END || isBlock(other),
    );
    return typeof words === 'string';
  };
  return isSaid(parts.slice(Math.max(0, place - FAR), place).reverse()) && isSaid(parts.slice(place + 1, place + FAR));
}

function pageOf(block: Block): Block {
  let page = block;
  while (page.parent) page = page.parent;
  return page;
}

/** Whether a cell holds what has no place in a line. */
const holdsMore = (block: Block): boolean =>
  block.parts.some((part) => isBlock(part) && (/^(table|pre|h[1-6])$/.test(part.tag) || holdsMore(part)));
