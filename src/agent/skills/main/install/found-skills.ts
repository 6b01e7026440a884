import { basename, dirname, join } from 'node:path';
import { entriesOf } from '../../../../base/files/main/folder-entries';
import { safeRead } from '../../../../base/files/main/text-file';
import { parseSimpleYaml } from '../../shared/skill-text';
import { listSkillFiles } from '../skill-files';
import type { SkillInfo } from '../skill-review';

export interface FoundPackage extends SkillInfo {
  skillDir: string;
}

const MAX_DEPTH = 3;

/** The skills of an unpacked archive. */
export function skillsIn(folder: string): FoundPackage[] {
  return findSkillMds(folder).map((path) => {
    const skillDir = dirname(path);
    const content = safeRead(path);
    return { name: readSkillName(content) ?? basename(skillDir), skillDir, content, files: listSkillFiles(skillDir) };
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

/** More forgiving than the library's reader: the header may be the end of the file. */
function readSkillName(content: string): string | null {
  const text = content.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n');
  const [, header] = /^---[^\S\n]*\n([\s\S]*?)\n---/.exec(text) ?? [];
  const name = parseSimpleYaml(header?.split('\n') ?? []).get('name');
  return (Array.isArray(name) ? name.join(', ') : name) || null;
}
