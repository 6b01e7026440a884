import { homedir } from 'node:os';
import { join } from 'node:path';
import type { SkillRecord } from '../../../shell/bridge/shared/types';
import { getZhDescription } from '../shared/skill-descriptions';
import { type SkillFolder, scanSkillsDirectory } from './skill-file';

const SOURCE_LABELS: Record<SkillRecord['source'], string> = {
  workspace: '工作区',
  'lorwen-global': 'Lorwen',
  builtin: '内置',
  external: '外部',
};

let builtinSkillsDir: string | null = null;

/** Where the application's own skills lie; tools outside a started application go without. */
export function setBuiltinSkillsDir(resourcesDir: string): void {
  builtinSkillsDir = join(resourcesDir, 'builtin-skills');
}

export const sourceToLabel = (source: SkillRecord['source']): string => SOURCE_LABELS[source];

/** The user's own skills: what is installed or made. */
export const libraryDir = (userData: string): string => join(userData, 'skills');

/** Of two skills with the same name, the one from the earlier folder counts. */
export function skillFolders(workDir: string | undefined, userData: string | null): SkillFolder[] {
  const folders: SkillFolder[] = [];
  if (workDir) folders.push({ dir: join(workDir, '.claude/skills'), source: 'workspace' });
  if (userData) folders.push({ dir: libraryDir(userData), source: 'lorwen-global' });
  if (builtinSkillsDir) folders.push({ dir: builtinSkillsDir, source: 'builtin' });
  for (const program of ['.claude', '.codex', '.agents'])
    folders.push({ dir: join(homedir(), program, 'skills'), source: 'external' });
  return folders;
}

/** All skills that a task in this folder can use, each name once. Those of other programs come last, and can be left out. */
export function listSkills(workDir: string | undefined, userData: string, withExternal = true): SkillRecord[] {
  const folders = skillFolders(workDir, userData).filter(({ source }) => withExternal || source !== 'external');
  const byName = new Map<string, SkillRecord>();
  for (const { dir, source } of folders)
    for (const skill of scanSkillsDirectory(dir, source)) {
      if (byName.has(skill.name)) continue;
      const description = source === 'builtin' ? getZhDescription(skill.name, skill.description) : skill.description;
      byName.set(skill.name, { ...skill, description, sourceLabel: sourceToLabel(source) });
    }
  return [...byName.values()];
}
