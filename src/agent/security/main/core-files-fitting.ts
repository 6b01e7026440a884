import { dirname, join } from 'node:path';
import { entriesOf } from '../../../base/files/main/folder-entries';
import { CRITICAL_PATTERNS } from '../shared/core-files';
import { matchFilePattern } from './rules/patterns';

/** The project's core files that a path with wildcards stands for. Both paths are real. */
export function coreFilesFitting(path: string, workDir: string): string[] {
  // "{}" is the place where `find` puts names.
  if (!/[*?[]|\{[^}]/.test(path) || dirname(path) !== workDir) return [];
  const pattern = path.replace(/\[[^\]]*\]/g, '?').replace(/\{[^}]*\}/g, '*');
  const core = entriesOf(workDir).filter((entry) => !entry.isDirectory() && CRITICAL_PATTERNS.test(entry.name));
  return core.map(({ name }) => join(workDir, name)).filter((file) => matchFilePattern(pattern, file));
}
