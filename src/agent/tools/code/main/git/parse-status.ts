import { ownValue } from '../../../../../base/data/shared/objects';
import { unquoteGitPath } from './git-path';

interface StatusFiles {
  staged: { path: string; status: string }[];
  unstaged: { path: string; status: string }[];
  untracked: { path: string }[];
  conflicted: { path: string }[];
}

const STATUS_WORDS = {
  M: 'modified',
  A: 'added',
  D: 'deleted',
  R: 'renamed',
  C: 'copied',
  U: 'unmerged',
  T: 'type-changed',
};
const statusCode = (letter: string): string => ownValue(STATUS_WORDS, letter) ?? letter;

/** How many fields stand before the path, by the kind of entry. */
const FIELDS = { 1: 8, 2: 9, u: 10 };

/** Reads `git status --porcelain=v2`. One file can stand in several lists. */
export function parseStatus(output: string): StatusFiles {
  const files: StatusFiles = { staged: [], unstaged: [], untracked: [], conflicted: [] };
  for (const line of output.split('\n')) {
    if (line.startsWith('? ')) files.untracked.push({ path: unquoteGitPath(line.slice(2)) });
    const fields = line.split(' ');
    const before = ownValue(FIELDS, fields[0]);
    if (!before) continue;
    // A renamed file's old path follows behind a tab.
    const path = unquoteGitPath(fields.slice(before).join(' ').split('\t')[0]!);
    const [index = '.', workTree = '.'] = fields[1]!;
    if (index !== '.') files.staged.push({ path, status: statusCode(index) });
    if (workTree !== '.') files.unstaged.push({ path, status: statusCode(workTree) });
    if (/U|DD|AA/.test(index + workTree)) files.conflicted.push({ path });
  }
  return files;
}
