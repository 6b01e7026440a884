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
 * The absolute path behind all links. Of a path that doesn't exist yet, its nearest existing parent is resolved.
 * null for a broken link, a file in the place of a folder, or missing rights.
 */
export function resolveRealPath(path: unknown, files = NODE_FILES, style: PlatformPath = nodePath): string | null {
  if (typeof path !== 'string' || !path) return null;
  const whole = style.resolve(path);
  for (let at = whole; ; ) {
    try {
      return style.join(files.realPath(at), whole.slice(at.length));
    } catch (error) {
      const above = withoutMissing(at, error as NodeJS.ErrnoException, files, style);
      if (above === null || above === at) return null;
      at = above;
    }
  }
}

/** Every system takes such a name. */
const PLAIN_NAME = /^[\x20-\x7e]{0,100}$/;

/**
 * A path without what surely isn't there: its last name, or all that begins with a name that nothing can have, as the words
 * of a long text. null where that can't be told.
 */
function withoutMissing(
  path: string,
  { code }: NodeJS.ErrnoException,
  files: FileLookup,
  { dirname, parse, sep }: PlatformPath,
): string | null {
  if (code === 'ENOENT') return files.isLink(path) ? null : dirname(path);
  const { root } = parse(path);
  const names = path.slice(root.length).split(sep);
  // Each by itself: a path that is too long as a whole may lead somewhere all the same.
  const first = names.findIndex((name) => !PLAIN_NAME.test(name) && isNoName(root + name, files));
  return first < 0 ? null : root + names.slice(0, first).join(sep);
}

function isNoName(entry: string, files: FileLookup): boolean {
  try {
    files.realPath(entry);
    return false;
  } catch (error) {
    return ['ENAMETOOLONG', 'EILSEQ'].includes((error as NodeJS.ErrnoException).code!);
  }
}
