import { isPathInside, meantPath } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { guardFromContext } from '../../../security/main/path-guard';
import type { ToolContext } from '../../main/context';
import { checkWorkspace } from '../../main/guarded-path';

/** The real folder of a project in the workspace. Throws for one that leads out of it, by a link, too. */
export function projectFolder(context: ToolContext, path: unknown): string {
  const { workDir } = context;
  checkWorkspace(workDir);
  const { canonicalPath: folder } = guardFromContext(context).getAccessLevel(meantPath(workDir, String(path ?? '')));
  if (folder && isPathInside(folder, resolveRealPath(workDir) ?? workDir)) return folder;
  throw new Error(`path 参数越出工作区边界，已拒绝: ${path}`);
}
