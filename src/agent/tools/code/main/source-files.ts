import { statSync } from 'node:fs';
import { join } from 'node:path';
import { entriesOf } from '../../../../base/files/main/folder-entries';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import type { PathGuard } from '../../../security/main/path-guard';

export interface SourceFile {
  /** Of a link, where it leads. */
  path: string;
  /** From the folder where the walk began, with "/" between the names. */
  below: string;
}

interface SourceOptions {
  guard: PathGuard;
  extensions: RegExp;
  passesOver(name: string): boolean;
}

/**
 * The code files below a folder, in the order of the file system. Links are followed to what may be read; a folder that
 * several lead to is walked once.
 */
export function* sourceFiles(folder: string, options: SourceOptions): Generator<SourceFile> {
  const { guard, extensions, passesOver } = options;
  const seen = new Set<string>();
  /** Where a link leads; null where nobody may look. */
  const behind = (link: string): string | null => {
    const { allowed, canonicalPath } = guard.check(link, 'read');
    return allowed ? canonicalPath : null;
  };
  function* filesIn(folder: string, prefix: string): Generator<SourceFile> {
    const real = resolveRealPath(folder);
    if (!real || seen.has(real)) return;
    seen.add(real);
    for (const entry of entriesOf(folder)) {
      if (passesOver(entry.name)) continue;
      const isLink = entry.isSymbolicLink();
      const named = join(folder, entry.name);
      const path = isLink ? behind(named) : guard.isBlockedEntry(named, entry.isDirectory()) ? null : named;
      if (!path) continue;
      const stats = isLink ? statSync(path, { throwIfNoEntry: false }) : entry;
      if (stats?.isDirectory()) yield* filesIn(path, `${prefix}${entry.name}/`);
      else if (stats?.isFile() && extensions.test(entry.name)) yield { path, below: prefix + entry.name };
    }
  }
  yield* filesIn(folder, '');
}
