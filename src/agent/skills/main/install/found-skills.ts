/*
 * Searches an unpacked archive for folders with a `SKILL.md` and gathers for each its name, text
 * and file list, with programs marked. The review reads these, and the installer copies from
 * `skillDir`.
 */
import { dirname, join } from 'node:path';
import { type Found, walk } from '../../../../base/files/main/folder-entries';
import { safeUserText } from '../../../../base/files/main/user-text';
import { parseSkillText } from '../skill-file';
import { listSkillFiles, startsAsProgram } from '../skill-files';
import type { SkillInfo } from '../skill-review';

export interface FoundPackage extends SkillInfo {
  skillDir: string;
}

const MAX_DEPTH = 3;

/** The skills of an unpacked archive. The library takes an empty file for none. */
export function skillsIn(folder: string): FoundPackage[] {
  const found = [...walk(folder, { enters: mayHoldSkills })];
  return found.flatMap(({ path, entry }) => {
    // The spelling must match exactly. A `SKILL.md` right in the searched folder counts as well.
    if (!entry.isFile() || entry.name !== 'SKILL.md') return [];
    const skillDir = dirname(path);
    const content = safeUserText(path);
    if (!content.trim()) return [];
    const files = listSkillFiles(skillDir).map((file) => ({
      ...file,
      isProgram: startsAsProgram(join(skillDir, file.path)),
    }));
    return { name: parseSkillText(content, path).name, skillDir, content, files };
  });
}

/**
 * Decides which folders are entered: `1/2/3` has three parts and is, `1/2/3/4` is not, so a
 * `SKILL.md` in there stays unfound.
 */
const mayHoldSkills = ({ below, entry }: Found): boolean =>
  below.split('/').length <= MAX_DEPTH && !/^(\.|node_modules$)/.test(entry.name);
