import { readFile } from 'node:fs/promises';
import type { CellValue, Row, Worksheet } from 'exceljs';
import { PdfEncodings } from './pdf-encodings';

const MAX_UNPACKED_BYTES = 200 * 1024 * 1024;
const MAX_ROWS = 50;
const MAX_COLUMN = 40; // characters
const MAX_CELL = 1000; // characters
/** More than the caller shows, and little enough to send. */
const MAX_TEXT = 100_000;

const READERS = { docx: readWordText, xlsx: readWorkbook, pdf: readPdf };

/** A job: the text of a document, its first part when it is long. */
export async function officeText({ path, format }: { path: string; format: keyof typeof READERS }): Promise<string> {
  if (format !== 'pdf') await refuseBomb(path);
  return (await READERS[format](path)).trim().slice(0, MAX_TEXT);
}

/** Throws for an archive that says itself that it unfolds to more than any document needs. */
async function refuseBomb(path: string): Promise<void> {
  const { openPromise } = (await import('yauzl')).default;
  const archive = await openPromise(path, { lazyEntries: true });
  try {
    let bytes = 0;
    for await (const { uncompressedSize } of archive.eachEntry()) bytes += uncompressedSize;
    if (bytes > MAX_UNPACKED_BYTES) throw new Error('文件解压后超过 200MB，没有打开');
  } finally {
    archive.close();
  }
}

async function readWordText(path: string): Promise<string> {
  const { extractRawText } = (await import('mammoth')).default;
  return (await extractRawText({ path })).value ?? '';
}

async function readPdf(path: string): Promise<string> {
  const { extractText, getDocumentProxy } = await import('unpdf');
  const tables = { BinaryDataFactory: PdfEncodings, cMapPacked: false, useWorkerFetch: false };
  const document = await getDocumentProxy(new Uint8Array(await readFile(path)), tables);
  return (await extractText(document, { mergePages: true })).text ?? '';
}

async function readWorkbook(path: string): Promise<string> {
  const { Workbook } = (await import('exceljs')).default;
  const workbook = new Workbook();
  await workbook.xlsx.readFile(path);
  return workbook.worksheets.flatMap(sheetLines).join('\n');
}

/** A sheet as a Markdown table under its name. */
function sheetLines(sheet: Worksheet): string[] {
  if (sheet.rowCount === 0) return [];
  const rows = Array.from({ length: Math.min(sheet.rowCount, MAX_ROWS) }, (_, i) => sheet.findRow(i + 1))
    .filter((row) => row !== undefined && row.cellCount > 0)
    .map((row) => textsOf(row!));
  const heading = `## ${sheet.name}`;
  if (rows.length === 0) return [heading];
  const widths: number[] = [];
  for (const row of rows)
    for (const [column, text] of row.entries())
      widths[column] = Math.max(widths[column] ?? 1, Math.min(text.length, MAX_COLUMN));
  const line = (texts: string[]): string => `| ${texts.join(' | ')} |`;
  const [header, ...others] = rows.map((row) =>
    line(row.map((text, column) => text.padEnd(widths[column]!).slice(0, widths[column]))),
  );
  const separator = line(rows[0]!.map((_, column) => '-'.repeat(widths[column]!)));
  const note = sheet.rowCount > MAX_ROWS ? [`_(已截断：共 ${sheet.rowCount} 行，仅显示前 ${MAX_ROWS} 行)_`] : [];
  return [heading, header!, separator, ...others, ...note, ''];
}

const textsOf = (row: Row): string[] =>
  Array.from({ length: row.cellCount }, (_, i) => cellText(row.findCell(i + 1)?.value));

function cellText(value: CellValue | undefined): string {
  if (value === null || value === undefined) return '';
  if (typeof value === 'string') return value.replace(/[\r\n|]/g, ' ').slice(0, MAX_CELL);
  if (typeof value !== 'object') return String(value);
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? '' : value.toISOString().slice(0, 10);
  if ('richText' in value) return cellText(value.richText.map(({ text }) => text ?? '').join(''));
  if ('result' in value) return typeof value.result === 'object' ? cellText(value.result) : String(value.result ?? '');
  return 'text' in value ? cellText(value.text as CellValue) : '';
}
