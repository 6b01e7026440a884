import { type Dirent, existsSync, lstatSync, readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { changeUserText, readUserText } from '../../../base/files/main/user-text';
import type { SkillRecord } from '../../../shell/bridge/shared/types';
import { type HeaderValue, normalizeTags, parseSimpleYaml, splitSkillText, withHeader } from '../shared/skill-text';

export interface ParsedSkill {
  name: string;
  description: string;
  /** The instructions. */
  content: string;
  tags: string[];
  author: string | string[];
  version: string | string[];
  triggers: string[];
}

export interface SkillFolder {
  dir: string;
  source: SkillRecord['source'];
}

export type FoundSkill = Pick<ParsedSkill, 'name' | 'description' | 'content' | 'triggers'> &
  Pick<SkillFolder, 'source'> & { path: string };

export const SKILL_FILE = 'SKILL.md';

/** What was read last. The agent looks at all skills in each of its turns. */
const known = new Map<string, { stamp: string; skill: ParsedSkill | null }>();
/** Some disks tell times no finer, so that a newer change may leave no trace. */
const SETTLED_MS = 2000;

/** null: no such file, a link, or nothing in it. Throws when it can't be read. */
function readSkill(path: string): ParsedSkill | null {
  const stat = lstatSync(path, { throwIfNoEntry: false });
  if (!stat?.isFile()) return null;
  const stamp = [stat.ino, stat.size, stat.mtimeMs, stat.ctimeMs].join(' ');
  const before = known.get(path);
  if (before?.stamp === stamp) return before.skill;
  const text = readUserText(path) ?? '';
  const skill = text.trim() ? parseSkillText(text, path) : null;
  if (Date.now() - Math.max(stat.mtimeMs, stat.ctimeMs) > SETTLED_MS) known.set(path, { stamp, skill });
  return skill;
}

export function parseSkillText(text: string, path: string): ParsedSkill {
  const { header, body } = splitSkillText(text);
  const values = parseSimpleYaml(header ?? []);
  const textOf = (key: string): string => oneText(values.get(key) ?? '');
  const triggers = values.get('triggers');
  return {
    name: textOf('name') || nameOfFile(path),
    description: textOf('description') || firstLine(body) || '暂无描述',
    content: body.trim(),
    tags: normalizeTags(values.get('tags')),
    author: values.get('author') ?? '',
    version: values.get('version') ?? '',
    triggers: Array.isArray(triggers) ? triggers : [],
  };
}

const oneText = (value: HeaderValue): string => (Array.isArray(value) ? value.join(', ') : value);

function nameOfFile(path: string): string {
  const name = basename(path).replace(/\.md$/, '');
  return (/^skill$/i.test(name) && basename(dirname(path))) || name.trim();
}

const firstLine = (body: string): string =>
  (body.split('\n').find((line) => line.trim()) ?? '').replace(/^#+\s*/, '').trim();

type SkillFileError = { name: null; error: string; filePath: string };

export function parseSkillFile(filePath: string): ParsedSkill | SkillFileError | null {
  try {
    return readSkill(filePath);
  } catch (error) {
    console.warn(`[SkillParser] 解析文件失败 ${filePath}:`, errorMessage(error));
    return { name: null, error: `技能文件解析失败: ${errorMessage(error)}`, filePath };
  }
}

/** A skill is a folder with a SKILL.md, or a single file. Links are neither. */
function skillPath(dir: string, entry: Dirent): string | null {
  if (entry.isDirectory()) return join(dir, entry.name, SKILL_FILE);
  return entry.isFile() && entry.name.endsWith('.md') ? join(dir, entry.name) : null;
}

function* skillsIn(dir: string): Generator<ParsedSkill & { path: string }> {
  if (!existsSync(dir)) return;
  for (const entry of readdirSync(dir, { withFileTypes: true })) {
    const path = skillPath(dir, entry);
    const skill = path && parseSkillFile(path);
    if (skill && skill.name !== null) yield { ...skill, path };
  }
}

/** What a folder holds, in the order in which the system lists it. Never throws. */
export function scanSkillsDirectory(dir: string, source: SkillFolder['source']): Omit<SkillRecord, 'sourceLabel'>[] {
  const found: Omit<SkillRecord, 'sourceLabel'>[] = [];
  try {
    for (const { content: _, ...skill } of skillsIn(dir)) found.push({ ...skill, source });
  } catch (error) {
    console.warn(`[SkillParser] 扫描目录失败 ${dir}:`, errorMessage(error));
  }
  return found;
}

/** The first of that name. A hidden one also hides those of the same name in later folders. */
export function findSkill(
  name: string,
  folders: readonly SkillFolder[],
  hiddenNames: readonly string[] = [],
): FoundSkill | null {
  for (const { dir, source } of folders)
    for (const skill of skillsIn(dir)) {
      if (skill.name !== name) continue;
      const { description, content, triggers, path } = skill;
      return hiddenNames.includes(name) ? null : { name, description, content, triggers, source, path };
    }
  return null;
}

/** Rewrites what is given of a skill's header. */
export function updateSkillFrontmatter(
  filePath: string,
  updates: { name?: string; description?: string; tags?: string[] },
): void {
  if (!existsSync(filePath)) throw new Error(`技能文件不存在：${filePath}`);
  const changes = Object.entries(updates).filter(([, value]) => value !== undefined);
  changeUserText(filePath, (text) => withHeader(text, Object.fromEntries(changes)));
}
