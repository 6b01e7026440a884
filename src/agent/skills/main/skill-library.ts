import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { cp, lstat, readlink, realpath } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { randomText } from '../../../base/data/shared/ids';
import { visibleName } from '../../../base/data/shared/visible-text';
import { whenFree } from '../../../base/files/main/busy';
import { isPathInside, normPath } from '../../../base/files/main/paths';
import { parseSkillFile, parseSkillText, scanSkillsDirectory, updateSkillFrontmatter } from './skill-file';
import { libraryDir, listSkills } from './skill-folders';

interface SkillEdit {
  oldName: string;
  newName: string;
  description?: string;
  tags?: string[];
}

interface Entry {
  /** The skill's folder, or its single file. */
  path: string;
  /** The SKILL.md, or the same single file. */
  file: string;
}

const remove = (path: string): void => whenFree(() => rmSync(path, { recursive: true, force: true }));
const move = (from: string, to: string): void => whenFree(() => renameSync(from, to));

/** The user's own skills. Names come from outside: none leads out of the library's folder. */
export class SkillLibrary {
  readonly dir: string;
  /** On the same disk as the library, but not in it: there half a skill would be taken for one. */
  private readonly aside: string;

  constructor(private readonly userData: string) {
    this.dir = libraryDir(userData);
    this.aside = join(userData, 'skills-replaced');
  }

  /** Gives back what an installation that broke off had moved away. */
  recover(): void {
    const old = join(this.aside, 'old');
    for (const name of existsSync(old) ? readdirSync(old) : [])
      if (!existsSync(join(this.dir, name))) {
        mkdirSync(this.dir, { recursive: true });
        move(join(old, name), join(this.dir, name));
      }
    remove(this.aside);
  }

  /** The folder that a new skill of this name gets. */
  resolveUserSkillDir(name: unknown): string {
    if (typeof name !== 'string' || !name) throw new Error('技能名称无效');
    const folder = join(this.dir, folderOf(name));
    if (!isPathInside(folder, this.dir)) throw new Error('非法的技能路径');
    return folder;
  }

  private findNamed(name: string): Entry | null {
    const file = scanSkillsDirectory(this.dir, 'lorwen-global').find((skill) => skill.name === name)?.path;
    return file ? { path: dirname(file) === this.dir ? file : dirname(file), file } : null;
  }

  /** The skill that calls itself so, else a folder of that name that is no other skill's. */
  private find(name: string): Entry | null {
    const named = this.findNamed(name);
    if (named) return named;
    const path = this.resolveUserSkillDir(name);
    const file = join(path, 'SKILL.md');
    return existsSync(path) && !parseSkillFile(file)?.name ? { path, file } : null;
  }

  /** What an installation under this name would do to a skill that the user has; null for nothing. */
  harmOf(name: string): string | null {
    if (visibleName(name) !== name) return '名字里藏着看不见的字符，看起来可能和别的技能一样';
    if (this.findNamed(name)) return '技能库里已经有同名的技能，安装后它会被替换';
    const other = listSkills(undefined, this.userData).find((skill) => skill.name === name);
    return other ? `和一个${other.sourceLabel}技能同名，安装后用的就是这一个了` : null;
  }

  /** Where a text belongs that the agent wrote: in the place of the skill with its name, if there is one, else in a folder of its own. */
  fileFor(folderName: string, content: string): string {
    const place = this.resolveUserSkillDir(folderName);
    const { name } = parseSkillText(content, join(place, 'SKILL.md'));
    return this.findNamed(name)?.file ?? join(free(place), 'SKILL.md');
  }

  /** Copies a skill's folder into the library. The old one of that name stays until the new one is whole. */
  async install(name: string, skillDir: string): Promise<string> {
    const place = this.resolveUserSkillDir(name);
    const fresh = join(this.aside, 'new', randomText(10));
    try {
      await copySkill(skillDir, fresh);
      const old = this.findNamed(name);
      const isFile = old !== null && old.path === old.file;
      const target = old && !isFile ? old.path : free(place);
      mkdirSync(this.dir, { recursive: true });
      this.swap(fresh, target);
      if (isFile) remove(old.path);
      return target;
    } finally {
      remove(fresh);
    }
  }

  private swap(fresh: string, target: string): void {
    const old = join(this.aside, 'old', basename(target));
    const isReplaced = existsSync(target);
    if (isReplaced) {
      remove(old);
      mkdirSync(dirname(old), { recursive: true });
      move(target, old);
    }
    try {
      move(fresh, target);
    } catch (error) {
      if (isReplaced) move(old, target);
      throw error;
    }
    remove(old);
  }

  delete(name: string): string {
    const entry = this.find(name);
    if (!entry) throw new Error('技能不存在');
    remove(entry.path);
    return entry.path;
  }

  /** Gives the skill's name afterwards. */
  edit({ oldName, newName, description, tags }: SkillEdit): string {
    const entry = this.find(oldName);
    if (!entry) throw new Error('技能不存在');
    if (!existsSync(entry.file)) throw new Error('技能文件不存在');
    const name = (newName || oldName).trim();
    if (!name) throw new Error('技能名称不能为空');
    const isFile = entry.path === entry.file;
    const folder = name === oldName ? entry.path : join(this.dir, folderOf(name));
    const target = isFile && name !== oldName ? `${folder}.md` : folder;
    const isOther = (path: string): boolean => normPath(path).toLowerCase() !== normPath(entry.path).toLowerCase();
    const other = name === oldName ? null : this.findNamed(name);
    const taken = [folder, target].some((path) => isOther(path) && existsSync(path));
    if (taken || (other && other.path !== entry.path)) throw new Error('已存在同名技能');

    if (target !== entry.path) move(entry.path, target);
    try {
      updateSkillFrontmatter(isFile ? target : join(target, 'SKILL.md'), { name, description, tags });
    } catch (error) {
      if (target !== entry.path) move(target, entry.path);
      throw error;
    }
    return name;
  }
}

function free(place: string): string {
  let path = place;
  for (let copy = 2; existsSync(path); copy++) path = `${place}-${copy}`;
  return path;
}

/** The library may move to Windows, which knows no "PDF: 处理". The skill keeps its name, since that stands in its file. */
function folderOf(name: string): string {
  const plain = name.trim();
  if (/^[. ]*$/.test(plain) || /[/\\\0]/.test(plain)) throw new Error('名称包含非法字符');
  return plain.replace(/[<>:"|?*\p{Cc}]|\.$/gu, '_');
}

/** Links stay links; those that lead out of the skill are dropped. */
async function copySkill(from: string, to: string): Promise<void> {
  const root = await realpath(from);
  const staysInside = async (path: string): Promise<boolean> => {
    if (!(await lstat(path)).isSymbolicLink()) return true;
    const target = await readlink(path);
    if (isAbsolute(target) || !isPathInside(resolve(dirname(path), target), root)) return false;
    return isPathInside(await realpath(path).catch(() => null), root);
  };
  await cp(root, to, { recursive: true, verbatimSymlinks: true, filter: staysInside });
}
