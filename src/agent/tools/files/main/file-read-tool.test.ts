/*
 * Runs the read tool on small workspaces built from file names and contents. The cases cover how
 * encodings are reported, the reasons for refusing a file, and that the parts of a long text add
 * up to the whole.
 */
import { symlinkSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { FileReadTool } from './file-read-tool';

const tool = new FileReadTool();
/**
 * Two bytes a character, so the first three bytes used below are one and a half characters.
 */
const GBK = Buffer.from('c4e3bac3cac0bde7', 'hex'); // 你好世界

// Sizes count bytes on disk: the mark takes 3, the two characters 6 and the line break 2, which
// makes 11. The exact message for 33 bytes also proves that three stray bytes bring no warning
// about the encoding.
test.each<[string, string | Uint8Array, object]>([
  ['a text with a byte-order mark', '\uFEFF日记\r\n', { content: '日记\r\n', size: 11 }],
  ['an empty file', '', { content: '', message: 'Successfully read a.txt (0 bytes)' }],
  ['10 MB', 'a'.repeat(10 * 1024 * 1024), { size: 10 * 1024 * 1024 }],
  [
    'three stray bytes',
    Buffer.concat([Buffer.from('日记'.repeat(5)), GBK.subarray(0, 3)]),
    { message: 'Successfully read a.txt (33 bytes)' },
  ],
  [
    'few characters of another encoding',
    Buffer.concat([Buffer.from('a'.repeat(2500)), GBK]),
    { message: expect.stringContaining('非 UTF-8 编码') },
  ],
  ['another encoding', Buffer.concat(Array(300).fill(GBK)), { message: expect.stringContaining('非 UTF-8 编码') }],
])('reads %s', async (_, content, data) => {
  expect(await workspace({ 'a.txt': content }).data(tool, { file_path: 'a.txt' })).toMatchObject(data);
});

test('says why a file is not read', async () => {
  const { call, path } = workspace({
    'a.bin': 'PNG\0',
    'big.pdf': 'a'.repeat(10 * 1024 * 1024 + 1),
    '.env': 'KEY=1',
    'docs/a.txt': '',
  });
  // The link's own name is harmless, so the refusal shows that its target is what counts.
  symlinkSync(path('.env'), path('link'));
  const errorOf = async (file_path: string) => (await call(tool, { file_path })).error;
  expect(await errorOf('b.txt')).toBe('File not found: b.txt');
  expect(await errorOf('docs')).toBe('Not a file: docs');
  expect(await errorOf('a.bin')).toBe('二进制文件: a.bin 不能作为文本读取。请用 file_stat 查看文件元信息');
  expect(await errorOf('big.pdf')).toMatch(/^File too large: 10MB exceeds 10MB limit\./);
  expect(await errorOf('link')).toMatch(/^\[PathGuard\] 拒绝读取/);
});

test('a long text comes in parts that join, from the first on', async () => {
  // About 137,000 characters, enough to be split.
  const text = Array.from({ length: 3000 }, (_, line) => `${line} ${'字'.repeat(40)}\n`).join('');
  const { data } = workspace({ '书.txt': text });
  const first = (await data(tool, { file_path: '书.txt' })) as { content: string; parts: number };
  expect(first).toMatchObject({ part: 1, message: expect.stringContaining('用 part: 2 接着读') });
  // Parts are counted from 1 and the first is already read, so index 0 asks for part 2.
  const others = Array.from({ length: first.parts - 1 }, (_, i) => data(tool, { file_path: '书.txt', part: i + 2 }));
  const joined = [first, ...(await Promise.all(others))].map((read) => (read as typeof first).content).join('');
  expect(joined).toBe(text);
});
