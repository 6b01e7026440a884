/*
 * Runs the library and the folder scan on real temporary folders, since the rules under test
 * concern names, links and moves on disk. Each test builds its own tree, acts through the library
 * or the scan, and then compares the skills' names or the folders left behind. A skill's name and
 * its folder's name often differ here on purpose.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { findSkill, scanSkillsDirectory } from './skill-file';
import { listSkills } from './skill-folders';
import { SkillLibrary } from './skill-library';

/**
 * The description is a list, which the parser joins to "草稿, 二".
 */
const skill = (name: string, body = '做事') => `---\nname: ${name}\ndescription: [草稿, 二]\n---\n${body}`;

function folderWith(files: Record<string, string>) {
  const root = mkdtempSync(join(tmpdir(), 'lorwen-skills-'));
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), content);
  }
  return root;
}
const libraryWith = (files: Record<string, string>) => {
  const root = folderWith(files);
  const names = () => scanSkillsDirectory(join(root, 'skills'), 'lorwen-global').map(({ name }) => name);
  // Sorted, because a scan keeps the order in which the system lists the folder.
  return { root, library: new SkillLibrary(root), names: () => names().sort() };
};

afterEach(() => vi.unstubAllEnvs());

// Without a header, `a` is named by its folder and described by its first line less the "#".
// `notes-skill.md` has an empty name in its header and so takes that of the file. A file of blanks
// counts as no skill.
test('a folder or a single file is a skill, a link is none', () => {
  const root = folderWith({
    'a/SKILL.md': '# 写诗 \n做',
    'b/skill.md': 'x',
    'notes-skill.md': skill(''),
    'empty.md': ' \n',
    'c.txt': 'x',
  });
  symlinkSync(join(root, 'a'), join(root, 'link'));
  mkdirSync(join(root, 'd'));
  // The link itself is examined, not its target, so it is refused whether or not that file exists.
  symlinkSync('/etc/hostname', join(root, 'd/SKILL.md'));
  const found = scanSkillsDirectory(root, 'external').map(({ name, description }) => [name, description]);
  expect(found.sort()).toEqual([
    ['a', '写诗'],
    ['notes-skill', '草稿, 二'],
  ]);
  expect(scanSkillsDirectory(join(root, 'gone'), 'external')).toEqual([]);
});

test('the first folder with a name counts, and a hidden name hides them all', () => {
  const home = folderWith({ '.claude/skills/x/SKILL.md': skill('周报', '别家的'), '.codex/skills/pdf.md': 'x' });
  // `homedir()` goes by HOME on Linux and macOS and by USERPROFILE on Windows; both are set so
  // that the external folders are those of this test.
  vi.stubEnv('HOME', home);
  vi.stubEnv('USERPROFILE', home);
  const { root } = libraryWith({ 'skills/w.md': skill('周报', '自己的') });
  const listed = listSkills(undefined, root).map(({ name, sourceLabel }) => [name, sourceLabel]);
  expect(listed).toEqual([
    ['周报', 'Lorwen'],
    ['pdf', '外部'],
  ]);
  const folders = [join(root, 'skills'), join(home, '.claude/skills')].map((dir) => ({
    dir,
    source: 'external' as const,
  }));
  expect(findSkill('周报', folders)?.content).toBe('自己的');
  // The search ends at the first match: a hidden name doesn't fall through to the second folder.
  expect(findSkill('周报', folders, ['周报'])).toBeNull();
  expect(findSkill('PDF', folders)).toBeNull();
});

test('a skill is changed by its name, wherever it lies', () => {
  const { root, library, names } = libraryWith({
    'skills/weekly/SKILL.md': skill('周报'),
    'skills/周报/SKILL.md': skill('日报'),
    'skills/one.md': skill('单个'),
  });
  // Takes the folder `weekly`, whose skill has this name, and not the folder `周报`, which holds
  // another.
  library.delete('周报');
  expect(names()).toEqual(['单个', '日报']);
  // An empty new name keeps the old one, and with it the folder `周报`.
  expect(library.edit({ oldName: '日报', newName: '', description: '新' })).toBe('日报');
  expect(library.edit({ oldName: '单个', newName: ' 两个 ' })).toBe('两个');
  expect(readdirSync(join(root, 'skills')).sort()).toEqual(['两个.md', '周报']);
  expect(() => library.edit({ oldName: '两个', newName: '日报' })).toThrow('已存在同名技能');
  // No skill has this name any more, but the folder `周报` still exists, and that is enough to
  // refuse.
  expect(() => library.edit({ oldName: '两个', newName: '周报' })).toThrow('已存在同名技能');
  expect(names()).toEqual(['两个', '日报']);
  // No skill matches, so the name would serve as a folder's name and is checked before the disk
  // is.
  for (const name of ['../x', '..', ' ', 'a\\b']) expect(() => library.delete(name)).toThrow('名称包含非法字符');
  expect(() => library.delete('没有')).toThrow('技能不存在');
});

test('a folder that another skill has is never taken', async () => {
  const { root, library, names } = libraryWith({ 'skills/weekly/SKILL.md': skill('我的周报', '自己写的') });
  // Only works out a path and creates nothing, so `weekly-2` is still free for the installation
  // below.
  const made = library.fileFor('weekly', skill('weekly'));
  expect(made).toBe(join(root, 'skills/weekly-2/SKILL.md'));
  expect(library.harmOf('weekly')).toBeNull();
  expect(() => library.delete('weekly')).toThrow('技能不存在');
  await library.install('weekly', folderWith({ 'SKILL.md': skill('weekly') }));
  expect(names()).toEqual(['weekly', '我的周报']);
  // The name within the text decides, not the folder name "x".
  expect(library.fileFor('x', skill('我的周报'))).toBe(join(root, 'skills/weekly/SKILL.md'));
});

test('a skill can have a name that no folder on Windows has', async () => {
  const { root, library, names } = libraryWith({});
  await library.install('PDF: 处理', folderWith({ 'SKILL.md': skill('PDF: 处理') }));
  expect(library.edit({ oldName: 'PDF: 处理', newName: '怎么做?' })).toBe('怎么做?');
  // Only the folder's name has "?" replaced by "_"; the file keeps the name as given.
  expect([names(), readdirSync(join(root, 'skills'))]).toEqual([['怎么做?'], ['怎么做_']]);
});

test('a skill that the user put there can be renamed and deleted, whatever it calls itself', () => {
  const { library, names } = libraryWith({ 'skills/a/SKILL.md': skill('写作/润色'), 'skills/b.md': skill('..') });
  // The old name could never be a folder's, but the search by the skills' own names comes first,
  // so it isn't checked as one.
  expect(library.edit({ oldName: '写作/润色', newName: '润色' })).toBe('润色');
  library.delete('..');
  expect(names()).toEqual(['润色']);
});

test('an update that fails leaves the old skill as it was, and one that a crash cut off is taken back', async () => {
  const { root, library, names } = libraryWith({ 'skills/w/SKILL.md': skill('周报', '旧'), 'skills/w/old.txt': 'x' });
  // Copying fails before the old folder is touched.
  await expect(library.install('周报', join(root, 'gone'))).rejects.toThrow();
  expect(existsSync(join(root, 'skills/w/old.txt'))).toBe(true);

  const next = folderWith({ 'SKILL.md': skill('周报', '新'), 'ref/a.md': 'a' });
  symlinkSync('ref/a.md', join(next, 'inside.md'));
  symlinkSync('/etc/passwd', join(next, 'outside'));
  // From `ref`, two steps up lead one level above the skill's folder, so this link is dropped like
  // the absolute one.
  symlinkSync('../../etc/passwd', join(next, 'ref/outside'));
  await library.install('周报', next);
  // The folder keeps its name `w` but is replaced whole, not merged: `old.txt` is gone.
  expect(readdirSync(join(root, 'skills/w')).sort()).toEqual(['SKILL.md', 'inside.md', 'ref']);
  expect(readdirSync(join(root, 'skills/w/ref'))).toEqual(['a.md']);
  expect(readFileSync(join(root, 'skills/w/SKILL.md'), 'utf8')).toContain('新');

  // Rebuilds the moment between the two moves of a swap, when the old skill is away and the new
  // one not yet in place.
  mkdirSync(join(root, 'skills-replaced/old'), { recursive: true });
  renameSync(join(root, 'skills/w'), join(root, 'skills-replaced/old/w'));
  library.recover();
  expect([names(), existsSync(join(root, 'skills-replaced'))]).toEqual([['周报'], false]);
});

test('a rename is taken back when the text can’t be rewritten', () => {
  // `SKILL.md` is a folder here: it exists, so the edit begins and moves `a` to `b`, but its text
  // can't be read, and the move must be undone.
  const { root, library } = libraryWith({ 'skills/a/SKILL.md/x': '' });
  expect(() => library.edit({ oldName: 'a', newName: 'b' })).toThrow();
  expect(readdirSync(join(root, 'skills'))).toEqual(['a']);
});
