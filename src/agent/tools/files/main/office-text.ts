/*
 * Turns a Word, Excel or PDF document into plain text and returns the one part that was asked for.
 * The format picks a reader, and each reader loads its parsing library only when it runs. The two
 * zip formats are measured first, by the sizes their archive declares, so an oversized one never
 * reaches its reader. Nothing is kept between calls: asking for the next part reads and converts
 * the whole document again.
 */
import { readFile } from 'node:fs/promises';
import { withUsualSigns } from '../shared/look-alikes';
import { partOf, type TextPart } from '../shared/text-part';
import { PdfEncodings } from './pdf-encodings';
import { wordText } from './word-text';
import { type Cell, MAX_ROWS, type Sheet } from './workbook';

const MAX_UNPACKED_BYTES = 200 * 1024 * 1024;
/** Shorter cells are filled up to the width of the longest, but no further. */
const MAX_COLUMN = 40; // characters
const MAX_CELL = 1000; // characters

const READERS = { docx: readWordText, xlsx: readWorkbook, pdf: readPdf };

interface DocumentRequest {
  path: string;
  format: keyof typeof READERS;
  part: number;
}

/** A job: one part of a document's text. null for one that unfolds to more than any needs. */
export async function officeText({ path, format, part }: DocumentRequest): Promise<TextPart | null> {
  // A PDF is no zip archive, so yauzl could not list it; there only the time and memory limits of
  // the job apply.
  if (format !== 'pdf' && (await isBomb(path))) return null;
  return partOf((await READERS[format](path)).trim(), part);
}

/** By what an archive says itself. */
async function isBomb(path: string): Promise<boolean> {
  const { openPromise } = (await import('yauzl')).default;
  const archive = await openPromise(path, { lazyEntries: true });
  try {
    let bytes = 0;
    // Only the archive's directory is read here, nothing is unpacked. A sum of exactly 200 MB
    // still passes.
    for await (const { uncompressedSize } of archive.eachEntry()) bytes += uncompressedSize;
    return bytes > MAX_UNPACKED_BYTES;
  } finally {
    archive.close();
  }
}

async function readWordText(path: string): Promise<string> {
  const { convertToHtml, images } = (await import('mammoth')).default;
  // By default mammoth embeds every picture in the HTML as base64; this converter never reads the
  // picture.
  const convertImage = images.imgElement(async () => ({ src: '' }));
  return wordText((await convertToHtml({ path }, { convertImage })).value);
}

async function readPdf(path: string): Promise<string> {
  const { extractText, getDocumentProxy } = await import('unpdf');
  // `PdfEncodings` writes its tables as plain CMap text, hence not packed, and they have to come
  // through that class instead of being fetched by a worker.
  const tables = { BinaryDataFactory: PdfEncodings, cMapPacked: false, useWorkerFetch: false };
  const document = await getDocumentProxy(new Uint8Array(await readFile(path)), tables);
  return withUsualSigns((await extractText(document, { mergePages: true })).text ?? '');
}

async function readWorkbook(path: string): Promise<string> {
  const { openPromise } = (await import('yauzl')).default;
  const { Workbook } = await import('./workbook');
  // yauzl would otherwise close the file after listing the last entry, while entries may still
  // have to be read; `finally` closes it instead.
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
  // Rows without cells drop out, so the first row that has some becomes the header.
  const rows = all.filter(({ cells }) => cells.length > 0).map(({ cells }) => cells.map(cellText));
  const heading = `## ${name}`;
  if (rows.length === 0) return [heading];
  // With cells of 3 and 60 characters a column is 40 wide: the short one is padded to 40, the long
  // one keeps its 60. The least is 1, so the separator has a dash for every header cell.
  const widths: number[] = [];
  for (const row of rows)
    for (const [column, text] of row.entries())
      widths[column] = Math.max(widths[column] ?? 1, Math.min(text.length, MAX_COLUMN));
  const line = (texts: string[]): string => `| ${texts.join(' | ')} |`;
  const [header, ...others] = rows.map((row) => line(row.map((text, column) => text.padEnd(widths[column]!))));
  const separator = line(rows[0]!.map((_, column) => '-'.repeat(widths[column]!)));
  const note = rowCount > MAX_ROWS ? [`_(已截断：共 ${rowCount} 行，仅显示前 ${MAX_ROWS} 行)_`] : [];
  return [heading, header!, separator, ...others, ...note, ''];
}

/**
 * A line break or a bar inside a cell would break up the table row, so both become spaces.
 */
const cellText = ({ text, isResult }: Cell): string =>
  isResult ? text : text.replace(/[\r\n|]/g, ' ').slice(0, MAX_CELL);
