import { basename, dirname, join } from 'node:path';
import { NODE_FILES } from '../../../base/files/main/real-path';
import type { FileOperation } from '../shared/path-denials';
import type { PathGuard } from './path-guard';

/** A file or folder that a call touches. */
export interface TargetPath {
  /** Absolute, behind all links. Of what is deleted or moved only its folder is: a link goes, not what it names. */
  path: string;
  operation: FileOperation;
  /** Of what is moved, where it goes. */
  movedTo?: string;
  /** Lies in a folder that is deleted or moved as a whole: locked and kept like any other, but judged with its folder. */
  withFolder?: true;
}

/** `guard` knows which paths may be looked up at all; others stay as they are, to be refused. */
export function realTarget({ path, ...target }: TargetPath, guard: PathGuard): TargetPath {
  const realPath = (place: string): string | null => guard.getAccessLevel(place).canonicalPath;
  if (target.operation !== 'delete') return { ...target, path: realPath(path) ?? path };
  const folder = realPath(dirname(path));
  if (folder === null) return { ...target, path };
  const entry = join(folder, basename(path));
  // What is no link gets the letters that it has on the disk, whatever case was written.
  return { ...target, path: NODE_FILES.isLink(entry) ? entry : (realPath(entry) ?? entry) };
}
