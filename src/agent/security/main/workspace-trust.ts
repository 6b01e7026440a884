import { join, parse } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { isPathInside, normPath } from '../../../base/files/main/paths';
import { resolveRealPath } from '../../../base/files/main/real-path';
import type { MainContext } from '../../../shell/start/main/context';

const MAX_STORED = 30;
/** What the Agent page wrote before there was a trust file. */
const LEGACY_KEYS = ['agentCurrentWorkspace', 'agentLastWorkspace'];
const HOME_FOLDERS = ['', 'Desktop', 'Documents', 'Downloads', 'Pictures', 'Music', 'Movies', 'Videos'];

type TrustContext = Pick<MainContext, 'host' | 'store' | 'log' | 'life' | 'userData'>;

/** Folders that the user chose by hand as workspace, oldest first. */
const userPickedRoots = new Set<string>();
/** What bounds the pages' file channels: the folders above, and the workspaces of runs inside them. */
const approvedRoots = new Set<string>();
let protectedFolders: readonly string[] = [];

/** Has to run before any page asks. */
export function registerWorkspaceTrust(context: TrustContext): void {
  const { host, life, userData } = context;
  const home = host.app.path('home');
  protectedFolders = [...HOME_FOLDERS.map((name) => join(home, name)), userData, host.app.pagesDir];
  userPickedRoots.clear();
  approvedRoots.clear();
  life.onCleared.push(() => {
    userPickedRoots.clear();
    approvedRoots.clear();
  });
  let isSeeded = seedApprovedWorkspaceRoots(context);
  life.workspacePicked.add((folder) => {
    isSeeded ||= seedApprovedWorkspaceRoots(context);
    pick(folder);
    if (isSeeded) persistWorkspaceTrust(context);
  });
}

function pick(folder: string): void {
  const root = normPath(folder);
  // Picked again, it is the newest.
  userPickedRoots.delete(root);
  userPickedRoots.add(root);
  approvedRoots.add(root);
}

/** false: the file can't be read just now, and must not be written over. */
function seedApprovedWorkspaceRoots(context: TrustContext): boolean {
  const { store, log } = context;
  try {
    const legacy = store.isLost('workspaceTrust') ? [] : LEGACY_KEYS.map((key) => readOrNull(context, key));
    for (const root of store.read('workspaceTrust') ?? legacy) if (root && typeof root === 'string') pick(root);
  } catch (error) {
    log.warn('[main] workspaceTrust.json 读取失败，按空名单处理:', errorMessage(error));
    return false;
  }
  // Also without any folder: only while there is no file, the old keys count.
  persistWorkspaceTrust(context);
  return true;
}

function readOrNull({ store }: TrustContext, key: string): unknown {
  try {
    return store.read(key);
  } catch {
    return null;
  }
}

function persistWorkspaceTrust({ store, log }: TrustContext): void {
  try {
    store.write('workspaceTrust', [...userPickedRoots].slice(-MAX_STORED));
  } catch (error) {
    log.warn('[main] workspaceTrust 写入失败:', errorMessage(error));
  }
}

/** A link counts as the place that it leads to. */
function isInsideAny(path: unknown, roots: ReadonlySet<string>): boolean {
  const real = resolveRealPath(path);
  return real !== null && [...roots].some((root) => isPathInside(real, resolveRealPath(root) ?? root));
}

export const isUserPickedPath = (path: unknown): boolean => isInsideAny(path, userPickedRoots);

/** Whether the pages' file channels may touch a path. */
export const isInsideApprovedWorkspace = (path: unknown): boolean => isInsideAny(path, approvedRoots);

/** A folder that the user works in, itself: the file panel leaves it as it is. */
export function isApprovedRoot(path: unknown): boolean {
  const real = resolveRealPath(path);
  return real !== null && [...approvedRoots].some((root) => normPath(resolveRealPath(root) ?? root) === normPath(real));
}

/** A run's workspace is opened to the file channels only when the user has picked it or a folder around it. */
export function approveRunWorkspace(workDir: string): void {
  if (isUserPickedPath(workDir)) approvedRoots.add(normPath(workDir));
}

/** Folders that the file panel never renames or deletes, in whatever workspace. What lies in them isn't protected. */
export function isProtectedSystemPath(path: unknown): boolean {
  const real = resolveRealPath(path);
  if (real === null) return true;
  const same = [normPath(path as string), normPath(real)];
  const folders = [parse(real).root, ...protectedFolders].flatMap((folder) => [
    folder,
    resolveRealPath(folder) ?? folder,
  ]);
  return folders.some((folder) => same.includes(normPath(folder)));
}
