/*
 * Tests the file panel's listing, creating, renaming and deleting on a real temporary folder.
 * Before each test a new tree is built with a home folder, a project inside it, and a folder
 * outside that a link in the home folder points to. Both the home folder and the project are then
 * picked as workspaces, which is what the panel's checks of a path go by. Refusals are tested
 * together with the unchanged state of the disk.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { Lifecycle, type MainContext } from '../../../shell/start/main/context';
import { registerWorkspaceTrust } from '../../security/main/workspace-trust';
import { answer, createEntry, deleteEntry, listFolder, renameEntry } from './file-panel';

let root: string;
/** The home folder is a workspace, and so is a project in it. */
const at = (...names: string[]): string => join(root, 'home', ...names);

beforeEach(() => {
  // The temporary folder can itself lie behind a link, as on macOS; resolving it first keeps the
  // expected paths equal to resolved ones.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-panel-')));
  // `../other` climbs out of the home folder, so that file lies outside both workspaces. Each file
  // contains its own relative path.
  const files = ['a.txt', 'B.txt', '.hidden', 'Documents/letter.txt', 'project/main.js', '../other/secret.txt'];
  for (const file of files) {
    mkdirSync(dirname(at(file)), { recursive: true });
    writeFileSync(at(file), file);
  }
  symlinkSync(join(root, 'other'), at('way-out'));
  const life = new Lifecycle();
  const host = { app: { path: () => at(), pagesDir: join(root, 'app') } };
  const store = { read: () => null, write() {}, isLost: () => false };
  const log = { info() {}, warn() {}, error() {} };
  registerWorkspaceTrust({ host, life, log, store, userData: join(root, 'data') } as unknown as MainContext);
  life.workspacePicked.emit(at());
  life.workspacePicked.emit(at('project'));
});

test('a folder shows its folders first, no hidden files, and nothing that lies outside', async () => {
  const items = await listFolder(at());
  const names = items.map(({ name, isDirectory }) => name + (isDirectory ? '/' : ''));
  // Upper and lower case are sorted together, so `a.txt` precedes `B.txt`. The link counts as no
  // directory although its target is one.
  expect(names).toEqual(['Documents/', 'project/', 'a.txt', 'B.txt', 'way-out']);
  // A path outside, a link to it and a missing path give an empty list; only a folder that is gone
  // inside the workspace is an error.
  for (const path of [join(root, 'other'), at('way-out'), '', null]) expect(await listFolder(path)).toEqual([]);
  await expect(listFolder(at('gone'))).rejects.toThrow('文件夹不在了');
});

const OUTSIDE = '路径不在允许的工作区内';
const TAKEN = '已存在同名项';
const SEPARATOR = '名称不能包含路径分隔符';

// `.` and `..` contain no separator, so they fail as names that exist already.
test.each([
  ['over a file', () => createEntry(at(), 'a.txt', false), TAKEN],
  ['a folder over a file', () => createEntry(at(), 'a.txt', true), TAKEN],
  ['the folder itself', () => createEntry(at(), '.', false), TAKEN],
  ['the folder above', () => createEntry(at('project'), '..', true), TAKEN],
  ['elsewhere by its name', () => createEntry(at(), '../x', false), SEPARATOR],
  ['behind a link', () => createEntry(at('way-out'), 'x', false), OUTSIDE],
  ['in a folder that is gone', () => createEntry(at('gone'), 'x', false), '文件夹不在了，可能被改名、移走或删除了'],
  ['without a name', () => createEntry(at(), '', false), '参数不完整'],
  ['with one that no disk takes', () => createEntry(at(), '名'.repeat(300), false), '名字太长了'],
  ['renamed onto another', () => renameEntry(at('a.txt'), 'B.txt'), TAKEN],
  ['renamed behind a link', () => renameEntry(at('way-out', 'secret.txt'), 'x'), OUTSIDE],
  ['a home folder renamed', () => renameEntry(at('Documents'), 'x'), '拒绝重命名系统要害目录本体'],
  ['a home folder deleted', () => deleteEntry(at('Documents')), '拒绝删除系统要害目录本体（其子目录不受影响）'],
  ['a workspace deleted', () => deleteEntry(at('project')), '这是工作区的根目录，不能在这里删除'],
  ['a workspace by a detour', () => deleteEntry(at('project', 'x', '..')), '这是工作区的根目录，不能在这里删除'],
  ['deleted behind a link', () => deleteEntry(at('way-out', 'secret.txt')), OUTSIDE],
  ['deleted twice', () => deleteEntry(at('gone')), '路径不存在'],
])('refused: %s', async (_, act, error) => {
  // The whole tree is compared, including the folder outside, so a refusal that had already
  // changed a name or made a file would be noticed.
  const before = readdirSync(root, { recursive: true });
  expect(await answer(async () => ({ done: await act() }))).toEqual({ success: false, error });
  expect(readdirSync(root, { recursive: true })).toEqual(before);
});

test('files and folders are made, renamed and deleted; of a link only the link', async () => {
  expect(await createEntry(at(), 'new', true)).toBe(at('new'));
  expect(await createEntry(at('new'), 'x.md', false)).toBe(at('new', 'x.md'));
  // Only the case changes. On a disk that ignores case the new name already exists, as the same
  // file, and that must not count as taken.
  expect(await renameEntry(at('a.txt'), 'A.txt')).toBe(at('A.txt'));
  expect(readFileSync(at('A.txt'), 'utf8')).toBe('a.txt');
  await deleteEntry(at('new'));
  await deleteEntry(at('Documents', 'letter.txt'));
  await deleteEntry(at('way-out'));
  // `existsSync` follows links. As the file behind it still exists, false for `way-out` means that
  // the link itself is gone.
  expect([at('new'), at('way-out'), join(root, 'other', 'secret.txt')].map(existsSync)).toEqual([false, false, true]);
});
