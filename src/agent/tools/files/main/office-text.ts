import { readFile } from 'node:fs/promises';
import { PdfEncodings } from './pdf-encodings';
import { type Cell, MAX_ROWS, type Sheet } from './workbook';

const MAX_UNPACKED_BYTES = 200 * 1024 * 1024;
const MAX_COLUMN = 40; // characters
const MAX_CELL = 1000; // characters
/** More than the caller shows, and little enough to send. */
const MAX_TEXT = 100_000;

const READERS = { docx: readWordText, xlsx: readWorkbook, pdf: readPdf };

/** A job: the text of a document, its first part when it is long. null for one that unfolds to more than any needs. */
export async function officeText({
  path,
  format,
}: {
  path: string;
  format: keyof typeof READERS;
}): Promise<string | null> {
  if (format !== 'pdf' && (await isBomb(path))) return null;
  return (await READERS[format](path)).trim().slice(0, MAX_TEXT);
}

/** By what an archive says itself. */
async function isBomb(path: string): Promise<boolean> {
  const { openPromise } = (await import('yauzl')).default;
  const archive = await openPromise(path, { lazyEntries: true });
  try {
    let bytes = 0;
    for await (const { uncompressedSize } of archive.eachEntry()) bytes += uncompressedSize;
    return bytes > MAX_UNPACKED_BYTES;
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
  const { openPromise } = (await import('yauzl')).default;
  const { Workbook } = await import('./workbook');
  const archive = await openPromise(path, { lazyEntries: true, autoClose: false });
  try {
    return (await new Workbook(archive).sheets()).flatMap(sheetLines).join('\n');
  } finally {
    archive.close();
  }
}

/** A sheet as a Markdown table under its name. */
function sheetLines({ name, rows: all, rowCount }: Sheet): string[] {
  if (rowCount === 0) return [];
  const rows = all.filter(({ cells }) => cells.length > 0).map(({ cells }) => cells.map(cellText));
  const heading = `## ${name}`;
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
  const note = rowCount > MAX_ROWS ? [`_(已截断：共 ${rowCount} 行，仅显示前 ${MAX_ROWS} 行)_`] : [];
  return [heading, header!, separator, ...others, ...note, ''];
}

const cellText = ({ text, isResult }: Cell): string =>
  isResult ? text : text.replace(/[\r\n|]/g, ' ').slice(0, MAX_CELL);
