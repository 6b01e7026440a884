import { lstatSync, readlinkSync, realpathSync } from 'node:fs';
import nodePath, { type PlatformPath } from 'node:path';

/** How files are looked up. Both throw or say no for a missing path, as Node's own do. */
export interface FileLookup {
  realPath(path: string): string;
  isLink(path: string): boolean;
  /** What a link says. */
  linkTarget?(path: string): string;
}

export const NODE_FILES: FileLookup = {
  // The native one also gives the letters as they are on the disk.
  realPath: (path) => realpathSync.native(path),
  isLink(path) {
    try {
      return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
    } catch {
      // Too long a path, or no rights: nobody can tell.
      return true;
    }
  },
  linkTarget: (path) => readlinkSync(path),
};

/**
 * Whether nothing can be called so, as the words of a long text. `name` is looked up by itself: a whole path may be too long
 * for the system, and lead somewhere all the same.
 */
function isNoName(name: string, root: string, files: FileLookup): boolean {
  try {
    files.realPath(root + name);
    return false;
  } catch (error) {
    return ['ENAMETOOLONG', 'EILSEQ'].includes((error as NodeJS.ErrnoException).code!);
  }
}

/**
 * The absolute path behind all links. Of a path that doesn't exist yet, its nearest existing parent is resolved.
 * null for a broken link, a file in the place of a folder, or missing rights.
 */
export function resolveRealPath(
  path: unknown,
  files = NODE_FILES,
  { resolve, join, dirname, basename, parse, sep }: PlatformPath = nodePath,
): string | null {
  if (typeof path !== 'string' || !path) return null;
  const missing: string[] = [];
  for (let at = resolve(path); ; at = dirname(at)) {
    try {
      return join(files.realPath(at), ...missing);
    } catch (error) {
      const isMissing =
        (error as NodeJS.ErrnoException).code === 'ENOENT'
          ? !files.isLink(at)
          : at.split(sep).some((name) => isNoName(name, parse(at).root, files));
      if (!isMissing || dirname(at) === at) return null;
      missing.unshift(basename(at));
    }
  }
}
