import { dirname, join } from 'node:path';
import { entriesOf } from '../../../../base/files/main/folder-entries';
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
  return findSkillMds(folder).flatMap((path) => {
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

function findSkillMds(folder: string, depth = 0): string[] {
  return entriesOf(folder).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isFile()) return entry.name === 'SKILL.md' ? [path] : [];
    const isEntered = entry.isDirectory() && depth < MAX_DEPTH && !/^(\.|node_modules$)/.test(entry.name);
    return isEntered ? findSkillMds(path, depth + 1) : [];
  });
}
