import { readFile, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { recordOf } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { isSafeFileName } from '../../../base/files/main/paths';
import type { ExportPart } from '../../../shell/start/main/context';
import { parseSkillFile, SKILL_FILE, scanSkillsDirectory, updateSkillFrontmatter } from './skill-file';
import { listSkillFiles } from './skill-files';
import { libraryDir } from './skill-folders';

/** Characters of Base64: an export is one text, and the records need room, too. */
const EXPORT_ROOM = 50_000_000;

/** A skill's files by their paths in its folder, as Base64. */
type Packed = Record<string, string>;

/** Where skills that an import has brought wait for their review. */
export const broughtDir = (userData: string): string => join(userData, 'skills-brought');

export const broughtSkills = (userData: string): string[] =>
  scanSkillsDirectory(broughtDir(userData), 'lorwen-global').map(({ name }) => name);

/** Takes the user's own skills to another computer, where they are installed like any others from outside. */
export const carriedSkills = (userData: string): Omit<ExportPart, 'name'> => ({
  async take() {
    const content: Record<string, Packed> = {};
    let [free, left] = [EXPORT_ROOM, 0];
    for (const { path } of scanSkillsDirectory(libraryDir(userData), 'lorwen-global')) {
      const packed = await pack(path);
      const size = Object.values(packed).reduce((sum, text) => sum + text.length, 0);
      if (size > free) left++;
      else {
        content[folderOf(path)] = packed;
        free -= size;
      }
    }
    return { content, left };
  },
  async bring(part) {
    await rm(broughtDir(userData), { recursive: true, force: true });
    const own = scanSkillsDirectory(libraryDir(userData), 'lorwen-global');
    const known = new Set<string>();
    for (const { path } of own) known.add(JSON.stringify(await pack(path)));
    for (const [folder, packed] of Object.entries(recordOf(part))) {
      const files = Object.entries(recordOf(packed)).filter((file): file is [string, string] => isPacked(file));
      if (!isSafeFileName(folder) || known.has(JSON.stringify(Object.fromEntries(files)))) continue;
      const place = join(broughtDir(userData), folder);
      for (const [path, data] of files) replaceFileSync(join(place, path), Buffer.from(data, 'base64'));
      const file = join(place, SKILL_FILE);
      const name = parseSkillFile(file)?.name;
      // Both stay.
      if (own.some((skill) => skill.name === name)) updateSkillFrontmatter(file, { name: `${name}（导入）` });
    }
  },
});

const isPacked = ([path, data]: [string, unknown]): boolean =>
  typeof data === 'string' && path.split('/').every(isSafeFileName);

/** A single file is a folder with nothing else in it, too. */
const isSingle = (path: string): boolean => basename(path) !== SKILL_FILE;
const folderOf = (path: string): string => (isSingle(path) ? basename(path, '.md') : basename(join(path, '..')));

async function pack(path: string): Promise<Packed> {
  if (isSingle(path)) return { [SKILL_FILE]: await readFile(path, 'base64') };
  const folder = join(path, '..');
  const files = listSkillFiles(folder).map(async (file) => [
    file.path,
    await readFile(join(folder, file.path), 'base64'),
  ]);
  return Object.fromEntries(await Promise.all(files));
}
