/*
 * Checks what `file_read` makes of documents, workbooks and PDFs: text, tables, parts and
 * refusals. The inputs are built here, by ExcelJS, as zipped XML written by hand or as a plain PDF
 * string, so that odd structures can be produced on purpose. All tests share one workspace and
 * therefore use different file names; only the PDF cases replace the same file one after another.
 */
import { createWriteStream, readFileSync, writeFileSync } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import ExcelJS from 'exceljs';
import { expect, test } from 'vitest';
import { ZipFile } from 'yazl';
import { workspace } from '../../../../../testing/tool-run';
import { resultText } from '../../main/result-text';
import { withUsualSigns } from '../shared/look-alikes';
import { FileReadTool } from './file-read-tool';

const { call, data, add, path } = workspace();
const read = (file_path: string, part = 1) =>
  data<{ content: string; message: string; truncated: boolean }>(new FileReadTool(), { file_path, part });

/**
 * `end` closes the list of entries, so it comes after the last `addBuffer`. Awaiting the pipeline
 * makes sure that the archive is complete on disk before a test reads it.
 */
async function addArchive(name: string, parts: Record<string, string>): Promise<void> {
  const zip = new ZipFile();
  for (const [part, text] of Object.entries(parts)) zip.addBuffer(Buffer.from(text), part);
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(path(name)));
}

/**
 * Paragraphs are put into the XML unescaped. A text with `&` or `<` would break the document, but
 * this also lets a test slip in markup of its own.
 */
function addWordDocument(name: string, paragraphs: string[]): Promise<void> {
  const type = 'application/vnd.openxmlformats';
  return addArchive(name, {
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="${type}-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="${type}-officedocument.wordprocessingml.document.main+xml"/></Types>`,
    '_rels/.rels':
      '<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="r" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>',
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${paragraphs.map((text) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`).join('')}</w:body></w:document>`,
  });
}

test('a word-processor document gives its text, a long one in parts', async () => {
  await addWordDocument('report.DOCX', ['第一段', '第二段']);
  expect(await read('report.DOCX')).toMatchObject({ content: '第一段\n\n第二段', format: 'docx', truncated: false });
  const clauses = Array.from({ length: 2500 }, (_, i) => `第 ${i + 1} 条 甲方和乙方约定如下，双方都要照办。`);
  await addWordDocument('long.docx', clauses);
  const parts = [await read('long.docx')];
  // The single `\d` also expects fewer than ten parts.
  expect(parts[0]).toMatchObject({ truncated: true, message: expect.stringMatching(/共 \d 部分；用 part: 2 接着读$/) });
  // Parts count from 1, so with one part read the next number is 2. The loop ends at the first
  // part that isn't cut.
  while (parts.at(-1)!.truncated) parts.push(await read('long.docx', parts.length + 1));
  // The parts are joined with nothing between them, so the blank lines between clauses must
  // survive inside the parts, even where a cut falls.
  expect(
    parts
      .map(({ content }) => content)
      .join('')
      .split('\n\n'),
  ).toEqual(clauses);
  // Nothing of a part is left out on its way to the model.
  for (const part of parts) expect(resultText({ success: true, data: part })).not.toContain('没有放进来');
});

test('a workbook gives a table for each sheet', async () => {
  const book = new ExcelJS.Workbook();
  const sheet = book.addWorksheet('账本');
  sheet.addRow(['日期', '金额', '备注']);
  // A formula counts by its result. The bar and the line break would tear the table apart, so the
  // text is expected as `a b c`.
  sheet.addRow([new Date('2026-03-05T00:00:00Z'), { formula: '1+1', result: 2 }, 'a|b\nc']);
  sheet.addRow([]);
  // An error value leaves its cell empty, and a hyperlink shows only its text.
  sheet.addRow([true, { error: '#N/A' }, { text: 'x'.repeat(45), hyperlink: 'https://example.com' }]);
  book.addWorksheet('空');
  const long = book.addWorksheet('长');
  for (let i = 1; i <= 120; i++) long.addRow([i]);
  await book.xlsx.writeFile(path('book.xlsx'));
  const { content } = await read('book.xlsx');
  const [first, second] = content.split('\n\n');
  // The empty row leaves no line. Columns are padded to 40 characters at most, while the 45
  // letters still stand in full.
  expect(first!.split('\n')).toEqual([
    '## 账本',
    `| 日期         | 金额 | ${'备注'.padEnd(40)} |`,
    `| ---------- | -- | ${'-'.repeat(40)} |`,
    `| 2026-03-05 | 2  | ${'a b c'.padEnd(40)} |`,
    `| true       |    | ${'x'.repeat(45)} |`,
  ]);
  // The second block is already the third sheet, so the empty one gives nothing. The first row
  // serves as the heading, and `120` makes the column three wide.
  expect(second).toMatch(/^## 长\n\| 1 {3}\|\n\| --- \|\n\| 2 {3}\|/);
  expect(second).toMatch(/\| 119 \|\n\| 120 \|$/);
});

test('cells read as the workbook shows them', async () => {
  const book = new ExcelJS.Workbook();
  const sheet = book.addWorksheet('表');
  // Two rows need a word. 1.5 days are 36 hours. For `0\.0,"万"` the comma turns 12345 into 12.345,
  // rounded to 12, whose digits fill the places around the escaped dot: `1.2万`.
  const cells: [value: number | Date | string, format: string, shown: string][] = [
    [new Date('1899-12-30T09:30:00Z'), 'h:mm', '09:30'],
    [1.5, '[h]:mm', '36:00'],
    [new Date('2026-03-05T14:30:00Z'), 'yyyy-mm-dd hh:mm', '2026-03-05 14:30'],
    [123, '000000', '000123'],
    [0.125, '0.0%', '12.5%'],
    [-1234.5, '"¥"#,##0.00', '-¥1,234.50'],
    [13800138000, '000-0000-0000', '138-0013-8000'],
    [1500, '0.0,"千"', '1.5千'],
    [12345, '0\\.0,"万"', '1.2万'],
    [12345, '0!.0,"万!."', '1.2万!.'],
    [0.1 + 0.2, 'General', '0.3'],
    ['000123', '@', '000123'],
  ];
  for (const [i, [value, numFmt]] of cells.entries()) Object.assign(sheet.getCell(i + 1, 1), { value, numFmt });
  await book.xlsx.writeFile(path('cells.xlsx'));
  // Headings and rules are dropped. The first cell stays, though it is the table's heading row, so
  // the lines match the list one to one.
  const lines = (await read('cells.xlsx')).content.split('\n').filter((line) => !/^(?:#|\| -+ \|$)/.test(line));
  expect(lines.map((line) => line.slice(2, -2).trim())).toEqual(cells.map(([, , shown]) => shown));
});

test('tables of a document keep their columns', async () => {
  const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
  const row = (...cells: string[]) => `<w:tr>${cells.map((cell) => `<w:tc>${cell}</w:tc>`).join('')}</w:tr>`;
  const rows = [row(...['品名', '价格'].map(paragraph)), row(paragraph('茶') + paragraph('绿茶'), paragraph(''))];
  // The text closes the paragraph that the helper has opened, adds the table and opens another
  // paragraph for the helper to close.
  await addWordDocument('table.docx', [`报价</w:t></w:r></w:p><w:tbl>${rows.join('')}</w:tbl><w:p><w:r><w:t>完`]);
  expect((await read('table.docx')).content).toBe('报价\n\n| 品名 | 价格 |\n| 茶 绿茶 |  |\n\n完');
});

test('signs that only look like characters are those characters; others stay', () => {
  // Unicode's NFKC normalization would also turn `①` into `1` and full-width letters into plain
  // ones, so it can't simply be applied to the whole text.
  expect(withUsualSigns('⾦额 ⻓期 ⻅⾯ ① （１）Ａ')).toBe('金额 长期 见面 ① （１）Ａ');
});

test('many rows, and what is said of whole columns, take neither time nor memory', async () => {
  // These rows carry no numbers or cell names, so their place has to be counted from the row
  // before.
  const rows = '<row><c><v>1</v></c></row>'.repeat(300_000);
  // The workbook is written by hand to combine prefixed tags, an absolute target, a shared text in
  // two runs with a reading aid, and ranges down to row 1048576 that hold no cells.
  await addArchive('lists.xlsx', {
    'xl/workbook.xml': `<workbook><sheets><sheet name="选项" r:id="r1"/></sheets>
      <definedNames><definedName name="all">选项!$A$1:$C$1048576</definedName></definedNames></workbook>`,
    'xl/_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="/xl/worksheets/one.xml"/></Relationships>',
    'xl/sharedStrings.xml':
      '<sst><si><t>不用</t></si><si><r><t>合</t></r><r><t>并</t></r><rPh><t>hé</t></rPh></si></sst>',
    'xl/worksheets/one.xml': `<x:worksheet><x:sheetData><x:row r="1"><x:c r="A1" t="s"><x:v>1</x:v></x:c><x:c r="B1"/><x:c r="D1" t="inlineStr"><x:is><x:t>是</x:t></x:is></x:c></x:row>
      ${rows}</x:sheetData><x:mergeCells><x:mergeCell ref="A1:B1"/></x:mergeCells>
      <x:dataValidations><x:dataValidation type="list" sqref="B1:E1048576"/></x:dataValidations></x:worksheet>`,
  });
  const first = await read('lists.xlsx');
  // Index 1 is the second shared text, `合并` without its reading aid. The merged range repeats it
  // in B, and C, which the row skips, stays as an empty column.
  expect(first.content).toMatch(/^## 选项\n\| 合并 \| 合并 \| {3}\| 是 \|\n.*\n\| 1 {2}\|\n/);
  // The last part is taken from the message, so the test doesn't depend on how large a part is.
  const [, last] = /共 (\d+) 部分/.exec(first.message)!;
  // The 300000 repeated rows and the first one, without those that only the ranges mention.
  expect((await read('lists.xlsx', Number(last))).content).toContain('共 300001 行');
});

/**
 * No font file is embedded, so the characters can be found only through the named encoding.
 */
const CHINESE =
  '<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 2>>' +
  '/FontDescriptor<</Type/FontDescriptor/FontName/STSong-Light/Flags 4>>>>';
const chineseFont = (encoding: string): string =>
  `<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/${encoding}/DescendantFonts[${CHINESE}]>>`;

// Both invoices hold the same words, once as two-byte Unicode and once in GBK, where `1` takes a
// single byte: `0031` against `31`.
test.each([
  ['Latin letters', '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>', '(Hello PDF)', 'Hello PDF'],
  ['an invoice', chineseFont('UniGB-UCS2-H'), '<53D1796800200031003000305143>', '发票 100元'],
  ['an older invoice', chineseFont('GBK-EUC-H'), '<B7A2C6B120313030D4AA>', '发票 100元'],
])('a PDF gives its text: %s', async (_, font, written, content) => {
  const text = `BT /F 12 Tf 10 50 Td ${written} Tj ET`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
    `<</Length ${text.length}>>stream\n${text}\nendstream`,
    font,
  ];
  const body = objects.map((object, i) => `${i + 1} 0 obj${object}endobj\n`).join('');
  // There is no cross-reference table, so the reader has to find the objects by itself.
  add('a.pdf', `%PDF-1.4\n${body}trailer<</Root 1 0 R>>`);
  expect(await read('a.pdf')).toMatchObject({ content, format: 'pdf' });
});

test('a document without text isn’t taken for an empty one', async () => {
  await addWordDocument('scan.docx', ['']);
  // The read succeeds with empty content, and the message has to mention a scan as the possible
  // reason.
  expect(await read('scan.docx')).toMatchObject({ content: '', message: expect.stringContaining('扫描件') });
});

test('damaged and empty documents, and those that unfold without end, are refused', async () => {
  const errorOf = async (file_path: string) => (await call(new FileReadTool(), { file_path })).error;
  add('bad.docx', 'no archive');
  expect(await errorOf('bad.docx')).toMatch(
    /^无法解析 bad\.docx：\[OfficeExtract\] 解析失败: .+。文件可能已损坏或格式不受支持$/,
  );
  add('empty.xlsx', '');
  expect(await errorOf('empty.xlsx')).toContain(`[OfficeExtract] 文件为空: ${path('empty.xlsx')}。`);
  await addWordDocument('bomb.docx', ['a']);
  // In a zip's central directory the unpacked size stands 24 bytes after the start of an entry.
  // Only that number is raised, to 201 MB; the content itself stays tiny.
  const bytes = readFileSync(path('bomb.docx'));
  // What the list of contents says of the first part.
  bytes.writeUInt32LE(201 * 1024 * 1024, bytes.indexOf('PK\u0001\u0002') + 24);
  writeFileSync(path('bomb.docx'), bytes);
  // The lookahead makes sure that the size is given as the reason, without the hint at a damaged
  // file that other failures carry.
  expect(await errorOf('bomb.docx')).toMatch(/文件太大: 解压后超过 200MB，没有打开。(?!.*损坏)/);
});
