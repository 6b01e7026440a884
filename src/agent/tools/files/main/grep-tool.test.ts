/*
 * Drives the content search through its tool, on workspaces built for the purpose. The table and
 * two later tests share one workspace, to which those tests add files, so the table's first count
 * relies on running before them; the others make their own. The later tests deal with scale and
 * time: how the parts of a large search are joined, and what is said when some files could not be
 * searched to the end.
 */
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { FileSearchTool } from './file-search-tool';
import { GrepTool } from './grep-tool';

const tool = new GrepTool();
/**
 * Of the files with alpha, five are found without a path: a.ts, SCRIPT.PY, b.py, .hidden and
 * gbk.csv. The rest are a dependency, files for secrets, a picture and one of more than 50 MB.
 */
const { add, data, call } = workspace({
  'a.ts': 'one\ntwo alpha\nalpha\r\nfour',
  'src/SCRIPT.PY': 'alpha',
  'src/b.py': '\uFEFFalpha',
  'paths.ini': 'C:\\r;\r\n',
  'src/.hidden': 'alpha',
  'node_modules/a.ts': 'alpha',
  '.env': 'alpha',
  '.netrc': 'password alpha',
  '.npmrc': 'token=alpha',
  'big.log': `alpha${' '.repeat(50 * 1024 * 1024)}`,
  'photo.jpg': Buffer.from('alpha\0alpha'),
  'gbk.csv': Buffer.from('616c706861bac3cac0bde7', 'hex'),
});

// A type is put in lower case, but its endings are tested as they stand, so PY finds src/b.py and
// not src/SCRIPT.PY. With context 1 the two neighbouring matches of a.ts give two overlapping
// blocks, not one merged.
test.each<[string, object, object]>([
  [
    'names files, also in other encodings, without secrets, dependencies and pictures, and says what was too large',
    { pattern: 'alpha' },
    { numFiles: 5, truncated: true, content: expect.stringMatching(/^找到 5 个文件（big.log 太大/) },
  ],
  ['counts lines', { pattern: '^alpha', path: 'a.ts', output_mode: 'count' }, { content: 'a.ts:1', numMatches: 1 }],
  [
    'gives each match its own surroundings',
    { pattern: 'alpha', glob: '*.TS', output_mode: 'content', context: 1 },
    { numLines: 2, content: 'a.ts:1-one\n2:two alpha\n3-alpha\r\na.ts:2-two alpha\n3:alpha\r\n4-four' },
  ],
  [
    'finds what stands at the end of a CR LF line',
    { pattern: '^alpha$', path: 'a.ts', output_mode: 'content', line_numbers: false },
    { content: 'a.ts:alpha\r' },
  ],
  ['takes expressions as grep does', { pattern: '(?i)TWO[[:space:]]+[[:alpha:][:digit:]]+$' }, { filenames: ['a.ts'] }],
  ['finds nothing behind it', { pattern: 'alpha.$', path: 'a.ts' }, { numFiles: 0 }],
  ['takes no folder for a CR', { pattern: 'C:\\\\r;$' }, { filenames: ['paths.ini'] }],
  ['finds the CR itself', { pattern: 'alpha\\r$' }, { filenames: ['a.ts'] }],
  ['looks into a login only when it is named', { pattern: 'alpha', path: '.npmrc' }, { numFiles: 1 }],
  ['filters by type', { pattern: 'ALPHA', type: 'PY', case_insensitive: true }, { filenames: ['src/b.py'] }],
  ['filters by alternatives', { pattern: 'alpha', glob: '*.{ts,md}' }, { filenames: ['a.ts'] }],
  [
    'stops in mid-file',
    { pattern: 'alpha', path: 'a.ts', output_mode: 'content', head_limit: 1 },
    { numLines: 1, truncated: true },
  ],
  ['searches a large file that is named', { pattern: 'alpha', path: 'big.log' }, { filenames: ['big.log'] }],
  ['says when there is nothing', { pattern: 'beta', glob: '*.ts' }, { content: '未找到匹配文件', truncated: false }],
])('%s', async (_, args, result) => {
  expect(await data(tool, { ...args })).toMatchObject(result);
});

test('what a search can’t find is told: texts in documents, and what goes over several lines', async () => {
  const { data } = workspace({ 'a.md': '一\n二', '账/预算.XLSX': 'PK\0', '账/合同.pdf': '%PDF' });
  const told = expect.stringMatching(/另有 2 个文件没有看：.*预算\.XLSX.*要用 file_read/);
  // Skipped documents are told in words and leave truncated false; a search cut short would set
  // it.
  expect(await data(tool, { pattern: '预算' })).toMatchObject({ numFiles: 0, truncated: false, content: told });
  expect(await data(new FileSearchTool(), { query: '预算' })).toMatchObject({ total_files_found: 0, message: told });
  const named = await data(tool, { pattern: '预算', path: '账/合同.pdf', output_mode: 'content' });
  expect(named).toMatchObject({ content: expect.stringContaining('要用 file_read') });
  expect(await data(tool, { pattern: '一\\n二' })).toMatchObject({ content: expect.stringContaining('一行一行') });
});

test('many files are searched side by side, and what was not searched is told', async () => {
  // Each of ten folders gets 501 files, and every seventh file holds beta. In many/3 these are the
  // numbers 63, 133 and so on up to 4963, 71 in all.
  for (let i = 0; i < 5010; i++) add(`many/${i % 10}/f${i}.txt`, i % 7 === 0 ? 'x beta' : 'x');
  const { filenames } = await data<{ filenames: string[] }>(tool, { pattern: 'beta', path: 'many/3', head_limit: 0 });
  expect(filenames).toHaveLength(71);
  const all = await data(tool, { pattern: 'gamma', path: 'many' });
  // The list ends once it has gone over 5000, hence 5001 of the 5010.
  expect(all).toMatchObject({ truncated: true, content: expect.stringContaining('只搜索了前 5001 个') });
  const first = await data<{ filenames: string[] }>(tool, { pattern: 'beta', path: 'many', head_limit: 300 });
  const whole = await data<{ filenames: string[] }>(tool, { pattern: 'beta', path: 'many', head_limit: 0 });
  // The files are searched in several jobs; a limit must cut their joined list as if one search
  // had run from the front.
  expect(first.filenames).toEqual(whole.filenames.slice(0, 300));
});

test('of a line as long as its file the place is shown, and other files beside it', async () => {
  const { data } = workspace({ 'a.min.js': `${'x;'.repeat(500_000)}alpha()${'y;'.repeat(500_000)}`, 'b.js': 'alpha' });
  const { content } = await data<{ content: string }>(tool, { pattern: 'alpha', output_mode: 'content' });
  expect(content).toMatch(/^a\.min\.js:1:….*alpha\(\).*共 2000007 字）\nb\.js:1:alpha$/);
  expect(content.length).toBeLessThan(3000);
});

test('a long line is searched in no time, and one that never ends is named beside what was found elsewhere', async () => {
  const { add, call, data } = workspace({ 'a.txt': 'x.js', 'z.txt': 'aab' });
  add('data.json', `{"a":"${'x'.repeat(900_000)}"}`);
  expect(await data(tool, { pattern: '.*(php|js)$' })).toMatchObject({ filenames: ['a.txt'], truncated: false });
  // Sixty a's can be split among the nested repeats in 2^59 ways, and the c at the end makes each
  // of them fail.
  add('trap.txt', `${'a'.repeat(60)}c`);
  const found = { truncated: true, content: expect.stringContaining('trap.txt') };
  expect(await data(tool, { pattern: '^(a+)+b$' })).toMatchObject({ ...found, filenames: ['z.txt'] });
  const nothing = await call(tool, { pattern: '^(a+)+d$', glob: 'trap.*' });
  // Without a single hit the search ends in an error, so that an unfinished look is not read as
  // nothing there.
  expect(nothing.error).toMatch(/其他文件里没有找到.*trap\.txt/);
  expect(await data(new FileSearchTool(), { query: '^(a+)+b$', regex: true })).toMatchObject({
    total_files_found: 1,
    message: expect.stringContaining('trap.txt'),
  });
});

test('an expression that never ends costs ten seconds of a thread and nothing else', async () => {
  add('trap.txt', `${'a'.repeat(60)}b`);
  // Not awaited yet: the next search must finish while this one is still busy.
  const result = call(tool, { pattern: '^(a+)+$', path: 'trap.txt' });
  expect(await data(tool, { pattern: 'alpha', path: 'a.ts' })).toMatchObject({ numFiles: 1 });
  expect((await result).error).toContain('已停止');
  expect((await call(tool, { pattern: '(' })).error).toMatch(/^正则表达式语法错误: /);
});
