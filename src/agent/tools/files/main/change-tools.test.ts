import { existsSync, lstatSync, readdirSync, readFileSync, renameSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { PathGuard } from '../../../security/main/path-guard';
import { realTarget } from '../../../security/main/target-path';
import { ToolRegistry } from '../../main/registry';
import { targetPaths } from '../../main/target-paths';
import { DeleteTool } from './delete-tool';
import { MkdirTool } from './mkdir-tool';
import { MoveTool } from './move-tool';

const disks = vi.hoisted(() => ({ differ: false, full: false }));
vi.mock('node:fs/promises', async (load) => {
  const fs = await load<typeof import('node:fs/promises')>();
  const rename: typeof fs.rename = (from, to) =>
    disks.differ ? Promise.reject(Object.assign(new Error('EXDEV'), { code: 'EXDEV' })) : fs.rename(from, to);
  const readdir = ((path: string, options: object) =>
    path.endsWith('locked') ? Promise.reject(new Error('EACCES')) : fs.readdir(path, options)) as typeof fs.readdir;
  const cp: typeof fs.cp = async (from, to, options) => {
    await fs.cp(from, to, options);
    if (disks.full) throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' });
  };
  return { ...fs, cp, rename, readdir };
});

test('file_delete previews, then puts into the trash, or deletes for good where there is none', async () => {
  const { call, path, context, root } = workspace({ 'a/b/1': '', 'a/b/2': '', 'b.txt': '', 'c/d': '' });
  symlinkSync(path('b.txt'), path('a/link'));
  const remove = (args: object) => call(new DeleteTool(), { ...args });
  expect(await remove({ path: 'a', dry_run: true })).toMatchObject({ total: 3, type: 'directory' });
  expect((await remove({ path: 'a', recursive: false })).error).toBe('删除目录需要设置 recursive: true');
  expect(await remove({ path: 'a' })).toMatchObject({ message: '已删除（回收站不可用，永久删除）: a' });
  expect(existsSync(path('a'))).toBe(false);
  expect(existsSync(path('b.txt'))).toBe(true);

  Object.assign(context, { trash: async (gone: string) => renameSync(gone, `${root}/trash`) });
  expect(await remove({ path: 'c' })).toMatchObject({ message: '已移入回收站: c（可从系统回收站恢复）' });
  expect(existsSync(`${root}/trash/d`)).toBe(true);
  Object.assign(context, { trash: () => Promise.reject(new Error('EBUSY')) });
  expect((await remove({ path: 'b.txt' })).error).toBe('删除失败: EBUSY');
  expect(existsSync(path('b.txt'))).toBe(true);
});

test('a folder that nobody may look into hides no others', async () => {
  const { call, path } = workspace({ 'a/locked/1': '', 'a/z/2': '' });
  expect(await call(new DeleteTool(), { path: 'a', dry_run: true })).toMatchObject({ files: [path('a/z/2')] });
});

test('a link is deleted or moved itself, wherever it leads', async () => {
  const { call, path, root, appDataDir } = workspace({ 'a.txt': 'a' });
  symlinkSync(appDataDir, path('out'));
  symlinkSync(path('a.txt'), path('in'));
  expect(await call(new DeleteTool(), { path: 'out' })).toMatchObject({ success: true, type: 'file' });
  expect(await call(new MoveTool(), { source: 'in', destination: 'sub/in' })).toMatchObject({ operation: '移动' });
  expect(lstatSync(path('sub/in')).isSymbolicLink()).toBe(true);
  expect(readdirSync(root)).toEqual(['user-data', 'work']);
  expect(readdirSync(path('.'))).toEqual(['a.txt', 'sub']);
});

test.each(['', '.', 'a/..', '../work'])('the workspace itself stays: "%s"', async (path) => {
  const { call, workDir } = workspace({ 'a/b': '' });
  expect((await call(new DeleteTool(), { path })).error).toContain('整个工作区');
  expect((await call(new MoveTool(), { source: path, destination: 'b' })).error).toContain('整个工作区');
  expect(readdirSync(workDir)).toEqual(['a']);
});

test('what lies out of bounds is neither deleted nor moved', async () => {
  const { call, appDataDir, root, context } = workspace({ '.env': '', 'a.txt': '' });
  const paths = ['.env', appDataDir, `${root}/other`];
  for (const path of paths) {
    expect((await call(new DeleteTool(), { path })).error).toContain('[PathGuard] 拒绝删除');
    expect((await call(new MoveTool(), { source: path, destination: 'b' })).error).toContain('[PathGuard] 拒绝删除');
  }
  expect((await call(new MoveTool(), { source: 'a.txt', destination: `${root}/b` })).error).toContain('拒绝写入');
  // Nobody counts the files of a whole disk for that.
  const toolRegistry = new ToolRegistry();
  expect(await targetPaths('file_delete', { path: root }, { ...context, toolRegistry })).toHaveLength(1);
});

test('file_mkdir makes a folder once', async () => {
  const { call } = workspace({ file: '' });
  const make = (path: string, recursive = true) => call(new MkdirTool(), { path, recursive });
  expect((await make('a/b/c', false)).error).toBe('父目录不存在（设置 recursive: true 可自动创建）: a/b/c');
  expect(await make('a/b/c')).toMatchObject({ created: true, message: '已创建目录: a/b/c' });
  expect(await make('a/b')).toMatchObject({ already_exists: true, message: '目录已存在: a/b' });
  expect((await make('file')).error).toBe('路径已存在且不是目录: file');
  expect((await make('file/a')).error).toMatch(/拒绝写入|创建目录失败/);
});

test('file_move renames and moves, also to another disk, and never overwrites', async () => {
  const { call, path, add } = workspace({ 'a/b.txt': 'b', 'c.txt': 'c' });
  symlinkSync('b.txt', path('a/link'));
  const move = (source: string, destination: string, more = {}) =>
    call(new MoveTool(), { source, destination, ...more });
  expect(await move('c.txt', 'c.md')).toMatchObject({ operation: '重命名', message: '已重命名: c.txt → c.md' });
  expect((await move('c.md', 'a/b.txt')).error).toContain('a/b.txt 已经有了');
  expect((await move('a', 'a/new/a')).error).toContain('移到它自己里面');
  expect(existsSync(path('a/new'))).toBe(false);
  expect((await move('x', 'y')).error).toBe('源路径不存在: x');
  expect((await move('c.md', 'new/old/c.md', { create_dirs: false })).error).toContain('目标目录不存在: new/old（');
  expect(await move('c.md', 'archive/')).toMatchObject({ to: join('archive', 'c.md'), operation: '移动' });
  expect(await move('archive/c.md', './')).toMatchObject({ to: 'c.md' });
  expect(await move('archive/', 'old/')).toMatchObject({ to: 'old/', operation: '重命名' });
  expect(await move('c.md', 'old')).toMatchObject({ to: join('old', 'c.md') });
  add('c.md', 'another');
  expect((await move('c.md', 'old')).error).toContain(`${join('old', 'c.md')} 已经有了`);
  Object.assign(disks, { differ: true, full: true });
  expect((await move('a', 'moved/a')).error).toBe('ENOSPC');
  expect(['a/b.txt', 'moved/a'].map((name) => existsSync(path(name)))).toEqual([true, false]);
  disks.full = false;
  expect(await move('a', 'moved/a')).toMatchObject({ success: true });
  disks.differ = false;
  expect(existsSync(path('a'))).toBe(false);
  expect(lstatSync(path('moved/a/link')).isSymbolicLink()).toBe(true);
  expect(readFileSync(path('moved/a/link'), 'utf8')).toBe('b');
});

test.runIf(process.platform === 'win32')('nothing gets a name that Windows would hide', async () => {
  const { call, path } = workspace({ a: '' });
  for (const name of ['会议 10:30.md', 'new./x', 'nul']) {
    expect((await call(new MoveTool(), { source: 'a', destination: name })).error).toContain('要换个名字');
    expect((await call(new MkdirTool(), { path: name })).error).toContain('要换个名字');
  }
  expect(readdirSync(path('.'))).toEqual(['a']);
});

test.skipIf(process.platform === 'win32')(
  'what goes is named as the disk has it, also where any letter case finds it',
  () => {
    const guard = new PathGuard({
      platform: 'darwin',
      files: { realPath: (path) => path.replace('readme', 'README'), isLink: () => false },
    });
    const target = { path: '/w/readme.md', operation: 'delete' } as const;
    expect(realTarget(target, guard).path).toBe('/w/README.md');
  },
);
