import { win32 } from 'node:path';
import type { FileLookup } from '../../../base/files/main/real-path';

const { dirname, join, parse, resolve } = win32;

/** `\\host\share` and its kin. `\\?\C:\` is a disk of this machine. */
const REMOTE = /^[\\/]{2,}(?![.?][\\/](?:[a-z]:|volume\{))[^\\/\s]/i;
const MAX_LINKS = 40;

const shareOf = (path: string): string => parse(resolve(path)).root.toLowerCase();

/** Shares that a drive letter has led to: the user is signed in there. */
const mappedShares = new Set<string>();

/** Windows signs the user in at another machine for as little as a look at a path there. So it is told beforehand. */
export class OtherMachines {
  private readonly ownShares: readonly string[];

  /** `ownFolders` may lie on another machine, and whatever is on their shares may be looked at. */
  constructor(
    private readonly files: FileLookup,
    ownFolders: readonly (string | null | undefined)[],
  ) {
    this.ownShares = ownFolders.flatMap((folder) => (folder && REMOTE.test(folder) ? [shareOf(folder)] : []));
  }

  isNamedBy(path: string): boolean {
    const share = shareOf(path);
    const isRemote = REMOTE.test(path) || REMOTE.test(share);
    return isRemote && !this.ownShares.includes(share) && !mappedShares.has(share);
  }

  /** Also by a link on its way, which a cloned project may bring along. */
  isReachedBy(path: string, linksLeft = MAX_LINKS): boolean {
    if (this.isNamedBy(path)) return true;
    const absolute = resolve(path);
    let at = parse(absolute).root;
    const names = absolute.slice(at.length).split('\\');
    for (const [i, name] of names.entries()) {
      at = join(at, name);
      const target = this.targetOf(at);
      if (target === null) continue;
      return linksLeft > 0 && this.isReachedBy(resolve(dirname(at), target, ...names.slice(i + 1)), linksLeft - 1);
    }
    return false;
  }

  /** `real`: where the path has led. */
  remember(path: string, real: string): void {
    if (REMOTE.test(real) && !REMOTE.test(resolve(path))) mappedShares.add(shareOf(real));
  }

  private targetOf(path: string): string | null {
    try {
      return (this.files.isLink(path) && this.files.linkTarget?.(path)) || null;
    } catch {
      return null;
    }
  }
}
