/*
 * Turns the XML parts of a zipped workbook into rows of shown texts. `sheets` first indexes the
 * archive's entries, then reads the sheet list, the styles and each sheet's raw cells, and last
 * the shared texts, once it is known which of them the cells want. Each of these steps passes its
 * own handlers to `parse`, which streams one part through them. Raw cells become what is shown at
 * the very end, when texts, formats and the date system are all known.
 */
import { posix } from 'node:path';
import { StringDecoder } from 'node:string_decoder';
import { Parser } from 'htmlparser2';
import type { Entry, ZipFile } from 'yauzl';
import { builtInFormat, formattedNumber } from './number-format';

/** Of each sheet; nobody reads on behind them. */
export const MAX_ROWS = 50_000;

/** What a cell shows. A formula's result goes by another rule than a text. */
export interface Cell {
  text: string;
  isResult: boolean;
}

export interface Sheet {
  name: string;
  /** The first ones, with the number that each has; their cells begin with the first column. */
  rows: { number: number; cells: Cell[] }[];
  /** The number of the last row. */
  rowCount: number;
}

interface RawCell {
  /**
   * Counted from 1, as `columnOf` does.
   */
  column: number;
  type: string;
  /**
   * An index into the list that `formats` returns.
   */
  style: number;
  isFormula: boolean;
  /**
   * As the file writes it: for a shared text this is its index, not the text.
   */
  value: string;
}

interface Handlers {
  open?(name: string, attributes: Record<string, string>): void;
  text?(text: string): void;
  close?(name: string): void;
}

/**
 * Reads the sheets of a workbook (Office Open XML) as far as anybody reads on, and counts the rest, so that neither endless
 * rows nor what is said of whole columns takes memory.
 */
export class Workbook {
  /**
   * By their full names in the archive. `sheets` has to fill this before anything is parsed, as
   * `parse` takes a missing name for an absent part.
   */
  private readonly parts = new Map<string, Entry>();

  constructor(private readonly archive: ZipFile) {}

  async sheets(): Promise<Sheet[]> {
    for await (const entry of this.archive.eachEntry()) this.parts.set(entry.fileName, entry);
    const { named, is1904 } = await this.contents();
    const formats = await this.formats();
    const found: { name: string; rows: Map<number, RawCell[]>; rowCount: number }[] = [];
    for (const { name, part } of named) found.push({ name, ...(await this.rowsOf(part)) });
    const cells = found.flatMap(({ rows }) => [...rows.values()].flat());
    // Rows behind `MAX_ROWS` have left no cells, so their texts aren't kept either.
    const texts = await this.sharedTexts(new Set(cells.filter(isShared).map(({ value }) => Number(value))));
    const cellOf = (cell: RawCell | undefined): Cell => {
      if (!cell) return { text: '', isResult: false };
      const text = isShared(cell) ? unescaped(texts.get(Number(cell.value)) ?? '') : plainText(cell, formats, is1904);
      return { text, isResult: cell.isFormula };
    };
    return found.map(({ name, rows, rowCount }) => ({
      name,
      rowCount,
      rows: [...rows].map(([number, raw]) => {
        const byColumn = new Map(raw.map((cell) => [cell.column, cell]));
        // The file may leave out empty cells. With cells in columns 2 and 4 the width is 4, and
        // columns 1 and 3 are filled with empty ones; a row without cells gets width 0.
        const width = Math.max(0, ...byColumn.keys());
        return { number, cells: Array.from({ length: width }, (_, i) => cellOf(byColumn.get(i + 1))) };
      }),
    }));
  }

  /** Nothing for a part that isn't there. Names come without the prefix that some programs write. */
  private async parse(part: string, { open, text, close }: Handlers): Promise<void> {
    const entry = this.parts.get(part);
    if (!entry) return;
    // "x:row" becomes "row". Without a colon, `indexOf` gives -1 and the whole name stays.
    const plain = (name: string): string => name.slice(name.indexOf(':') + 1);
    // XML mode keeps the case of names like `cellXfs`, which the handlers compare, and closes
    // elements such as `<c/>` at once.
    const parser = new Parser(
      {
        onopentag: (name, attributes) => open?.(plain(name), attributes),
        ontext: text,
        onclosetag: (name) => close?.(plain(name)),
      },
      { xmlMode: true },
    );
    // Keeps the bytes of a character that is split between two chunks until the rest arrives.
    const decoder = new StringDecoder('utf8');
    for await (const bytes of await this.archive.openReadStreamPromise(entry)) parser.write(decoder.write(bytes));
    parser.end();
  }

  private async contents(): Promise<{ named: { name: string; part: string }[]; is1904: boolean }> {
    const targets = new Map<string, string>();
    await this.parse('xl/_rels/workbook.xml.rels', {
      // Targets are relative to /xl or begin at the root: "worksheets/sheet1.xml" and
      // "/xl/worksheets/sheet1.xml" both become "xl/worksheets/sheet1.xml", the way entries are
      // named.
      open: (_, { Id = '', Target = '' }) => targets.set(Id, posix.resolve('/xl', Target).slice(1)),
    });
    const named: { name: string; part: string }[] = [];
    let is1904 = false;
    await this.parse('xl/workbook.xml', {
      open(tag, attributes) {
        if (tag === 'workbookPr') is1904 = isTrue(attributes.date1904);
        const id = Object.entries(attributes).find(([name]) => name.endsWith(':id'))?.[1] ?? '';
        // A sheet whose id leads nowhere gets the part "", which `parse` skips, so it stays in the
        // list without rows.
        if (tag === 'sheet') named.push({ name: attributes.name ?? '', part: targets.get(id) ?? '' });
      },
    });
    // `parse` is silent about a missing part, so an archive of another kind is noticed here.
    if (!this.parts.has('xl/workbook.xml')) throw new Error('里面没有工作簿');
    return { named, is1904 };
  }

  /** How each style shows a number. */
  private async formats(): Promise<readonly string[]> {
    const own = new Map<string, string>();
    const formats: string[] = [];
    let isCells = false;
    await this.parse('xl/styles.xml', {
      open(tag, { numFmtId = '', formatCode = '' }) {
        if (tag === 'numFmt') own.set(numFmtId, formatCode);
        if (tag === 'cellXfs') isCells = true;
        // Cells name their style by its position in `cellXfs`. `xf` elements elsewhere, as in
        // `cellStyleXfs`, would shift these positions.
        if (tag === 'xf' && isCells) formats.push(own.get(numFmtId) ?? builtInFormat(Number(numFmtId)));
      },
      close(tag) {
        if (tag === 'cellXfs') isCells = false;
      },
    });
    return formats;
  }

  private async rowsOf(part: string): Promise<{ rows: Map<number, RawCell[]>; rowCount: number }> {
    const rows = new Map<number, RawCell[]>();
    let rowCount = 0;
    let row: RawCell[] | null = null;
    let cell: RawCell | null = null;
    let isValue = false;
    await this.parse(part, {
      open(tag, { r = '', t = 'n', s = '0', ref = '' }) {
        // Merged ranges stand behind the rows in a sheet, so the cells to fill have been collected
        // by now.
        if (tag === 'mergeCell') fillMerged(rows, ref);
        if (tag === 'row') {
          // A row without a number follows the one before it. Rows past the limit are still
          // counted, but with `row` null their cells are passed over.
          rowCount = Number(r) || rowCount + 1;
          row = rowCount <= MAX_ROWS ? [] : null;
          if (row) rows.set(rowCount, row);
        } else if (!row) return;
        else if (tag === 'c') {
          // A cell without a reference stands right after the previous one, or in column 1.
          const column = columnOf(r) || (row.at(-1)?.column ?? 0) + 1;
          cell = { column, type: t, style: Number(s), isFormula: false, value: '' };
          row.push(cell);
        } else if (tag === 'f' && cell) cell.isFormula = true;
        // `v` holds a stored value, `t` a text written in the cell itself.
        isValue = tag === 'v' || tag === 't';
      },
      text(text) {
        // The parser may hand over one text in several pieces.
        if (isValue && cell) cell.value += text;
      },
      close(tag) {
        isValue = false;
        if (tag === 'c') cell = null;
        // What follows the rows can't add cells to the last one.
        if (tag === 'sheetData') row = null;
      },
    });
    return { rows, rowCount };
  }

  /** The texts that cells share, as far as they are wanted. */
  private async sharedTexts(wanted: ReadonlySet<number>): Promise<ReadonlyMap<number, string>> {
    const texts = new Map<number, string>();
    let index = -1;
    let [isText, isReading] = [false, false];
    await this.parse('xl/sharedStrings.xml', {
      open(tag) {
        if (tag === 'si') index++;
        // How a word is read aloud is no part of it.
        if (tag === 'rPh') isReading = true;
        isText = tag === 't' && !isReading && wanted.has(index);
      },
      text(text) {
        // A text with mixed formatting has several `t` elements under one `si`; they are joined.
        if (isText) texts.set(index, (texts.get(index) ?? '') + text);
      },
      close(tag) {
        isText = false;
        if (tag === 'rPh') isReading = false;
      },
    });
    return texts;
  }
}

/** Cells that are merged, such as "A2:B4", all show what the first one holds. */
function fillMerged(rows: ReadonlyMap<number, RawCell[]>, range: string): void {
  const [from = '', to = ''] = range.split(':');
  const [first, last] = [from, to].map((cell) => Number(/\d*$/.exec(cell)![0])) as [number, number];
  // At this point values are still raw, so a shared text is copied as its index. Without a first
  // cell nothing is filled.
  const model = rows.get(first)?.find(({ column }) => column === columnOf(from));
  // For "A2:B4" this visits rows 2 to 4 and changes cells that the file lists there, each keeping
  // its own column.
  for (let number = first; model && number <= Math.min(last, MAX_ROWS); number++)
    for (const cell of rows.get(number) ?? [])
      if (cell.column >= columnOf(from) && cell.column <= columnOf(to))
        Object.assign(cell, model, { column: cell.column });
}

/** Characters that XML can't hold are written by their number. */
const unescaped = (text: string): string =>
  text.replace(/_x([\dA-F]{4})_/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));

const isTrue = (value: string | undefined): boolean => value === '1' || value === 'true';
const isShared = ({ type }: RawCell): boolean => type === 's';

/** "B7" is in column 2. */
function columnOf(reference: string): number {
  const letters = /^[A-Z]*/.exec(reference)![0];
  // "AB12" gives 1 * 26 + 2 = 28. A reference without letters gives 0, which `rowsOf` takes for a
  // missing one.
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0);
}

/**
 * Errors show as nothing. An ISO date loses a time of midnight, and otherwise keeps its minutes:
 * "2031-05-04T14:30:00" becomes "2031-05-04 14:30". Types other than numbers are texts by here,
 * and a number without a known style gets an empty format.
 */
function plainText({ type, value, style }: RawCell, formats: readonly string[], is1904: boolean): string {
  if (value === '' || type === 'e') return '';
  if (type === 'b') return String(isTrue(value));
  if (type === 'd')
    return value
      .replace(/T00:00.*$/, '')
      .slice(0, 16)
      .replace('T', ' ');
  if (type !== 'n') return unescaped(value);
  const number = Number.parseFloat(value);
  if (Number.isNaN(number)) return '';
  return formattedNumber(number, formats[style] ?? '', is1904);
}
