import { resolve, sep } from 'node:path';

/** For comparing paths that come in both ways of writing: the letter case counts on no system. */
export const normalizePath = (path: string): string => path.replaceAll('\\', '/').toLowerCase();

/** For others to call, as is `safeResolve`; the application itself asks its path guard. */
export function isInsideWorkDir(fullPath: string, workDir: string): boolean {
  const inner = normalizePath(fullPath);
  const outer = normalizePath(workDir).replace(/(?<=.)\/+$/, '');
  return outer === '/' || inner === outer || inner.startsWith(`${outer}/`);
}

/** Whether a path says itself that it is a folder's. */
export const namesFolder = (path: string): boolean => path.endsWith('/') || path.endsWith(sep);

export function refuseFolderName(path: string): void {
  if (namesFolder(path)) throw new Error(`${path} 是文件夹的写法，请在后面写上文件名`);
}

/** Throws for a path that leaves the workspace. */
export function safeResolve(workDir: string, targetPath: string): string {
  const path = resolve(workDir, targetPath);
  if (!isInsideWorkDir(path, resolve(workDir))) throw new Error('路径必须在工作区内');
  return path;
}
