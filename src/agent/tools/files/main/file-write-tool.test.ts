/*
 * Checks what writes of whole files leave on disk, byte by byte where the encoding matters, and
 * what they refuse. Most calls go through the helpers of a workspace, data for the answer and call
 * for a result that may carry an error; one goes straight to the tool to hand over the user's
 * permission. The edit tool runs through the same cases where both must mark new files alike.
 */
import { existsSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { listBackups } from '../../main/file-backups';
import type { Tool } from '../../main/tool';
import { FileEditTool } from './file-edit-tool';
import { FileWriteTool } from './file-write-tool';

const tool = new FileWriteTool();

test('writes a file with its folders, then over it, and keeps the old one in the backups', async () => {
  const { data, path, appDataDir } = workspace();
  expect(await data(tool, { file_path: 'a/b/c.txt', content: '' })).toMatchObject({ size: 0, action: 'created' });
  // Three characters of three bytes each in UTF-8 make the size 9: it counts bytes, not
  // characters.
  expect(await data(tool, { path: 'a/b/c.txt', content: '日记本' })).toEqual({
    file_path: 'a/b/c.txt',
    size: 9,
    action: 'overwritten',
    message: 'Successfully overwritten a/b/c.txt (9 bytes)',
  });
  expect(readFileSync(path('a/b/c.txt'), 'utf8')).toBe('日记本');
  // The first write found no file, so just the second had something to back up.
  expect(listBackups(appDataDir)).toHaveLength(1);
});

test.each<[string, before: Buffer, after: Buffer]>([
  ['GBK', Buffer.from('d0d5c3fb', 'hex'), Buffer.from('bdf0b6ee0a', 'hex')],
  ['lines for Windows', Buffer.from('\uFEFFa\r\nb\r\n'), Buffer.from('\uFEFF金额\r\n')],
])('a file in %s stays one when it is written anew', async (_, before, after) => {
  const { data, path } = workspace({ 'a.csv': before });
  // The text comes with a bare LF. The GBK file takes two bytes a character and keeps its LF, five
  // bytes in all; the other keeps its mark and gets CR LF.
  await data(tool, { file_path: 'a.csv', content: '金额\n' });
  expect(readFileSync(path('a.csv'))).toEqual(after);
});

test('new tables and scripts that Windows would misread begin with a mark, and the answer says so', async () => {
  // An empty file is treated like a new one, and the .git folder makes repo a repository, whose
  // files get no mark.
  const place = workspace({ 'empty.csv': '', 'repo/.git/HEAD': '' });
  const begins = async (tool: Tool, file: string, text: string): Promise<boolean> => {
    const { message } = await place.data<{ message: string }>(tool, {
      file_path: file,
      ...(tool.name === 'file_edit' ? { old_string: '', new_string: text } : { content: text }),
    });
    const isMarked = readFileSync(place.path(file), 'utf8') === `\uFEFF${text}`;
    expect(message.includes('utf-8-sig')).toBe(isMarked);
    return isMarked;
  };
  for (const writer of [tool, new FileEditTool()]) {
    const marked = ['账.CSV', 'empty.csv', 'a.ps1'];
    for (const name of marked) expect(await begins(writer, name, '金额,1\n')).toBe(true);
    for (const name of ['a.bat', 'a.txt', 'repo/a/b.csv']) expect(await begins(writer, name, '金额\n')).toBe(false);
    expect(await begins(writer, 'plain.csv', 'a,1\n')).toBe(false);
    expect(await begins(writer, 'b.ps1', '#!/usr/bin/env pwsh\n"好"')).toBe(false);
    // Emptied so that the edit tool, which is given an empty old_string, does not meet the text of
    // the first writer.
    for (const name of [...marked, 'a.bat', 'a.txt', 'repo/a/b.csv', 'plain.csv', 'b.ps1']) place.add(name, '');
  }
  await begins(tool, 'b.cmd', '\uFEFFecho 好');
  expect(readFileSync(place.path('b.cmd'), 'utf8')).toBe('echo 好');
});

test.each([
  ['账.xlsx', Buffer.from('PK\x03\x04\0'), 'openpyxl'],
  ['新.docx', null, 'python-docx'],
  ['a.pdf', null, '.pdf'],
  ['data.bin', Buffer.from('a\0b'), '不是文本文件'],
  ['taiwan.txt', Buffer.from('a7d5a4a4b0eaa4e5', 'hex'), '编码认不出来'],
])('no text destroys %s', async (name, before, reason) => {
  const { call, path } = workspace(before ? { [name]: before } : {});
  expect((await call(tool, { file_path: name, content: '总结' })).error).toContain(reason);
  // For a file that was not there this is false on both sides: a refusal must not create one
  // either.
  expect(existsSync(path(name)) && readFileSync(path(name))).toEqual(before ?? false);
});

test('refuses what is missing, too long or out of bounds, and core files that the user has not allowed', async () => {
  const { call, context, root } = workspace();
  const errorOf = async (args: Record<string, unknown>) => (await call(tool, args)).error;
  expect(await errorOf({ content: 'a' })).toBe('缺少文件路径参数。收到的参数: ["content"]');
  expect(await errorOf({ path: 'new/', content: 'a' })).toContain('写上文件名');
  expect(await errorOf({ path: 'a' })).toBe('缺少文件内容参数。收到的参数: ["file_path"]');
  // Exactly 5 × 1024 × 1024 characters still pass; one more is refused, though rounding shows it
  // as 5MB as well.
  const content = 'a'.repeat(5 * 1024 * 1024);
  expect(await errorOf({ path: 'a', content })).toBeNull();
  expect(await errorOf({ path: 'a', content: `${content}a` })).toMatch(/^Content too large: 5MB exceeds 5MB limit\./);
  expect(await errorOf({ path: `${root}/a`, content: '' })).toContain('拒绝写入');
  expect(await errorOf({ path: 'Package.json', content: '{}' })).toContain('项目关键文件（Package.json）');
  const allowed = await tool.call({ path: 'package.json', content: '{}' }, context, { forceWrite: true });
  expect(allowed.success).toBe(true);
});
