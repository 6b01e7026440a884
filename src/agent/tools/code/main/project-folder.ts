import { resolve } from 'node:path';
import { isPathInside } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';

/** The real folder of a project in the workspace. Throws for one that leads out of it, by a link, too. */
export function projectFolder(workDir: string, path: unknown): string {
  const folder = resolveRealPath(resolve(workDir, String(path ?? '')));
  if (folder && isPathInside(folder, resolveRealPath(workDir) ?? workDir)) return folder;
  throw new Error(`path 参数越出工作区边界，已拒绝: ${path}`);
}
