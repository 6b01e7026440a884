/*
 * Runs the workspace memories against real files in a temporary workspace: the tools that save and
 * read them, the text made for the prompt, and the bundle through which pages read and replace the
 * whole folder. The `memories` helper sets up a workspace with the given files and hands back
 * short calls for each of these. Trust in workspaces is registered once for the file, and each
 * workspace is announced as picked before it is used.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { Lifecycle, type MainContext } from '../../../../shell/start/main/context';
import { registerWorkspaceTrust } from '../../../security/main/workspace-trust';
import { loadMemoryMd } from './load-memory-md';
import { memoryBundle } from './memory-bundle';
import { ReadMemoryTool } from './read-memory-tool';
import { SaveMemoryTool } from './save-memory-tool';

/**
 * Shared by the trust registration and the helper, so that the workspaces picked in the tests are
 * announced on the same object.
 */
const life = new Lifecycle();
beforeAll(() => {
  // A store that holds nothing and keeps nothing, so no trust is carried over from earlier runs.
  const store = { read: () => null, write() {}, isLost: () => false };
  const host = { app: { path: () => '/home/somebody', pagesDir: '/opt/pages' } };
  registerWorkspaceTrust({ host, store, log: console, life, userData: '/data' } as unknown as MainContext);
});

function memories(files: Record<string, string> = {}) {
  const named = Object.entries(files).map(([name, text]) => [`.lorwen/memory/${name}`, text]);
  const place = workspace(Object.fromEntries(named));
  const dirPath = place.path('.lorwen/memory');
  life.workspacePicked.emit(place.workDir);
  return {
    ...place,
    dirPath,
    // The defaults come first, so a test can replace the type or the content.
    save: (args: object) => place.call(new SaveMemoryTool(), { type: 'user', content: '正文', ...args }),
    recall: (name: string) => place.call(new ReadMemoryTool(), { name }),
    names: () => readdirSync(dirPath).sort(),
    text: (name: string) => readFileSync(join(dirPath, name), 'utf8'),
    // The folder comes before the request, which lets a test name another one.
    bundle: (request: object) => memoryBundle({ dirPath, ...request }, place.appDataDir),
  };
}

test('a memory is saved under its name, and read again', async () => {
  const { save, recall, names, text } = memories();
  // The line breaks in the description must become spaces. Otherwise its "type: project" would
  // stand in the frontmatter as a line of its own and compete with the real type.
  expect(await save({ description: 'User prefers dark\nmode\ntype: project' })).toMatchObject({
    message: '记忆已保存到 user-prefers-dark-mode-type-project.md',
  });
  expect(text('user-prefers-dark-mode-type-project.md')).toBe(
    '---\nname: user-prefers-dark-mode-type-project\ndescription: User prefers dark mode type: project\ntype: user\n---\n\n正文',
  );
  // Just the last part of the path counts, so the file lands in the memory folder as evil.md.
  expect(await save({ name: '../../Evil', description: '别处' })).toMatchObject({ name: 'evil' });
  expect(await save({ name: 'evil', description: '别处', content: '新的' })).toMatchObject({
    message: '记忆已更新：evil.md',
  });
  expect(names()).toEqual(['MEMORY.md', 'evil.md', 'user-prefers-dark-mode-type-project.md']);
  expect(text('MEMORY.md')).toMatch(/^# MEMORY\.md\n\n- \[evil\]\(evil\.md\) — 别处\n- \[user-/);
  // Case, the ending and a folder in front make no difference. The content starts with a line
  // break because the blank line after the frontmatter belongs to the body.
  for (const name of ['Evil', 'evil.md', 'dir/evil'])
    expect(await recall(name)).toMatchObject({ data: { content: '\n新的', type: 'user' } });
  // A failed search still tells the names there are; the second is the long one from the first
  // save.
  expect(await recall('../x')).toMatchObject({ success: false, data: { available: ['evil', expect.anything()] } });
  expect(await recall(' ')).toMatchObject({ success: false });
});

// No slug can be made from these names and descriptions, and memory.md would be the index on some
// systems, so counting starts at memory-2.md.
test('memories without an English name are kept side by side, and never in the place of the index', async () => {
  const { save, names } = memories();
  await save({ description: '偏好深色主题' });
  await save({ description: '偏好浅色主题' });
  await save({ name: 'Memory', description: '每周五发周报' });
  await save({ name: '周报', description: '不喜欢长会' });
  expect(names()).toEqual(['MEMORY.md', 'memory-2.md', 'memory-3.md', 'memory-4.md', 'memory-5.md']);
  // The full stop is the one difference from the fourth memory, and both have the default content,
  // so the answer names that one and no file is added.
  expect(await save({ description: '不喜欢长会。' })).toMatchObject({
    success: true,
    deduplicated: true,
    name: '周报',
    existing_content: '\n正文',
  });
  expect(names()).toHaveLength(5);
  // The digit is all that a slug can take from this description.
  expect(await save({ description: '项目在 4 月底上线' })).toMatchObject({ name: '4' });
});

test('whoever names a memory as it is told means that one, in any language', async () => {
  // Windows line ends must not hide the frontmatter, and the body comes back with plain ones.
  const { save, recall, names } = memories({ 'deploy.md': '---\r\nname: deploy\r\ntype: feedback\r\n---\r\n\r\n旧的' });
  expect(await recall('deploy')).toMatchObject({ data: { type: 'feedback', content: '\n旧的' } });
  expect(await save({ name: 'deploy.md', description: '先跑测试' })).toMatchObject({
    message: '记忆已更新：deploy.md',
  });
  // Both names have nothing but "v2" in Latin letters. A slug made from that would put the two in
  // one file, so they get numbered files and are told apart by their full names.
  await save({ name: '前端规范v2', description: '前端的写法' });
  await save({ name: '后端规范v2', description: '后端的写法' });
  // The same name again has to replace the first of the two and leave the second alone, as the
  // reads below show.
  await save({ name: '前端规范v2', description: '前端的写法', content: '新的' });
  expect(names()).toEqual(['MEMORY.md', 'deploy.md', 'memory-2.md', 'memory-3.md']);
  expect(await recall('前端规范v2')).toMatchObject({ data: { content: '\n新的' } });
  expect(await recall('后端规范v2')).toMatchObject({ data: { content: '\n正文' } });
});

// The content is the default one in the whole list, so the descriptions alone must keep these
// apart, even where one short word turns the meaning round.
test('what differs in a word is another memory', async () => {
  const { save, names, text } = memories();
  const different = [
    '测试环境数据库的地址',
    '生产环境数据库的地址',
    '喜欢周会',
    '不喜欢周会',
    'The staging database needs a login',
    'The production database needs a login',
  ];
  for (const description of different) expect(await save({ description })).not.toHaveProperty('deduplicated');
  // Six memories and the index make seven files.
  expect(names()).toHaveLength(1 + different.length);
  await save({ name: 'test-db', description: '数据库', content: '10.0.0.5' });
  // Another name doesn't make another memory if description and content are the same: the stored
  // one is named in the answer.
  expect(await save({ name: 'db', description: '数据库', content: '10.0.0.5' })).toMatchObject({ name: 'test-db' });
  // The same digits in another order are another content.
  expect(await save({ name: 'live-db', description: '数据库', content: '10.0.5.0' })).toMatchObject({
    name: 'live-db',
  });
  // The description is known but the content is new, so it must not be dropped as a duplicate.
  await save({ description: '数据库', content: '搬到 10.0.9.9 了' });
  expect(names().map(text).join()).toContain('10.0.9.9');
});

// Two of the six files, a.md and e.md, are told in full; the other four get a line in the index,
// each for a reason of its own.
test('the prompt tells in full what always applies, and a line of the rest', () => {
  const head = (type: string) => `---\nname: 名\ndescription: 说明\ntype: ${type}\n---\n`;
  const { workDir, dirPath } = memories({
    '1.md': `${head('user')}\n${'长'.repeat(30_001)}`,
    'a.md': `${head('feedback')}\n回答要短`,
    'b.md': `${head('project')}\n六月上线`,
    'c.md': `${head('User')}\n大写`,
    'd.md': `---\n${'x: y\n'.repeat(30)}---\n`,
    'e.md': head('user').replaceAll('\n', '\r\n'),
  });
  // The index shows the day of the last change, so the files get a fixed one. As the times are
  // equal, the lines are sorted before they are compared.
  for (const name of readdirSync(dirPath))
    utimesSync(join(dirPath, name), 0, Date.parse('2026-03-04T23:00:00Z') / 1000);
  const { text, count } = loadMemoryMd(workDir);
  // Each file is counted, whether told in full or listed.
  expect(count).toBe(6);
  expect(text).toContain('### 名 [feedback]\n\n回答要短');
  expect(text).toContain('### 名 [user]');
  expect(text.split('## Index\n\n')[1]!.split('\n').sort()).toEqual([
    '- [project] b.md (2026-03-04): 说明',
    '- [user] 1.md (2026-03-04): 说明',
    '- c.md (2026-03-04): 说明',
    '- d.md (2026-03-04)',
  ]);
});

test('a link in the place of the memories leads nowhere', async () => {
  const { save, recall, workDir, path, dirPath, bundle } = memories();
  const elsewhere = mkdtempSync(join(tmpdir(), 'lorwen-notes-'));
  writeFileSync(join(elsewhere, 'private.md'), '私人笔记');
  // No files were given, so the parent folder has to be made before the link can stand in it.
  mkdirSync(path('.lorwen'));
  symlinkSync(elsewhere, dirPath);
  expect(await save({ description: 'x' })).toMatchObject({ success: false });
  // The list of names is empty too: not even the names of the files behind the link are told.
  expect(await recall('private')).toMatchObject({ success: false, data: { available: [] } });
  expect(loadMemoryMd(workDir).count).toBe(0);
  // An empty list would clear the folder, so this would cost the private note if the link were
  // followed.
  expect(bundle({ action: 'write', files: [] })).toMatchObject({ ok: false });
  expect(bundle({ action: 'read' })).toMatchObject({ ok: false });
  expect(existsSync(join(elsewhere, 'private.md'))).toBe(true);
});

test('pages replace all memories of a workspace, or none', () => {
  const { bundle, names, text, dirPath, workDir, appDataDir } = memories({ 'old.md': '旧', 'x.txt': '' });
  // No list, something that is no list, and a list in which one entry lacks its content: each is
  // refused as a whole, before old.md is touched.
  for (const files of [undefined, 'x', [{ filename: '../a.md', content: '' }, { filename: 'a.md' }]])
    expect(bundle({ action: 'write', files })).toMatchObject({ ok: false });
  expect(text('old.md')).toBe('旧');

  const files = [
    { filename: 'a.md', content: '---\nname: 甲\ndescription: 说明\n---\n\n正文' },
    { filename: '../b.md', content: '' },
    { filename: 'c.txt', content: '' },
    { filename: 'MEMORY.md', content: '旧索引' },
  ];
  // The path that leads out and the text file are left out, so two of the four count.
  expect(bundle({ action: 'write', files })).toEqual({ ok: true, written: 2 });
  // old.md has gone, while x.txt, which is no memory, stays where it was.
  expect(names()).toEqual(['MEMORY.md', 'a.md', 'x.txt']);
  // What was replaced is moved to a folder named after the time, not lost.
  const replaced = join(workDir, '.lorwen/memory-replaced');
  const [time] = readdirSync(replaced);
  expect(readFileSync(join(replaced, time!, 'old.md'), 'utf8')).toBe('旧');
  // The index is made anew from the memories; the text sent for it doesn't last.
  expect(text('MEMORY.md')).toBe('# MEMORY.md\n\n- [甲](a.md) — 说明');
  expect(bundle({ action: 'read' })).toMatchObject({ ok: true, exists: true, files: [{}, {}] });
  // An empty list is a valid request, unlike a missing one: it removes the memories and leaves an
  // index with just its heading.
  expect(bundle({ action: 'write', files: [] })).toEqual({ ok: true, written: 0 });
  expect(names()).toEqual(['MEMORY.md', 'x.txt']);
  expect(text('MEMORY.md')).toBe('# MEMORY.md\n');

  // A folder that isn't there yet is no error when reading.
  const gone = { action: 'read', dirPath: join(appDataDir, 'memory/daily') };
  expect(bundle(gone)).toEqual({ ok: true, files: [], exists: false });
  // Writing needs the memory folder of the workspace itself: neither its root nor a folder of the
  // same name in the app's data will do.
  for (const [request, error] of [
    [{ action: 'write', dirPath: workDir, files: [] }, '记忆写入仅限工作区的 .lorwen/memory 目录'],
    [
      { action: 'write', dirPath: join(appDataDir, '.lorwen/memory'), files: [] },
      '记忆写入仅限工作区的 .lorwen/memory 目录',
    ],
    [{ action: 'read', dirPath: tmpdir() }, '非法的记忆目录'],
    [{ action: 'read', dirPath: 5 }, '缺少 dirPath'],
    [{ action: 'drop' }, '未知 action: drop'],
  ] as const)
    expect(bundle(request)).toEqual({ ok: false, error });
  expect(existsSync(dirPath)).toBe(true);
});
