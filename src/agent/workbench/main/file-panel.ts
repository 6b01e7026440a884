/*
 * Lists, creates, renames and deletes entries in workspace folders. The operations take values of
 * unknown type, so they check text and approval of the path before the disk is touched. Renaming
 * and deleting share ownPlace, which resolves the folder above an entry but not the entry, so that
 * a link is changed and not its target. Failures are thrown with texts for the user, and `answer`
 * turns them into a result object for callers that want one.
 */
import { lstat, mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { checkNewName } from '../../../base/files/main/paths';
import { resolveRealPath } from '../../../base/files/main/real-path';
import { notDone } from '../../../shell/bridge/shared/failures';
import type { FileEntry, Success } from '../../../shell/bridge/shared/types';
import { isApprovedRoot, isInsideApprovedWorkspace, isProtectedSystemPath } from '../../security/main/workspace-trust';

const NAME_TAKEN = '已存在同名项';
const OUTSIDE = '路径不在允许的工作区内';
const INCOMPLETE = '参数不完整';
const GONE = '文件夹不在了，可能被改名、移走或删除了';
const NOT_ALLOWED = '没有权限看这个文件夹';
const UNREADABLE: Readonly<Record<string, string>> = { ENOENT: GONE, EACCES: NOT_ALLOWED, EPERM: NOT_ALLOWED };

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** Folders first. A link to a folder is no folder. Rejects what can't be read. */
export async function listFolder(path: unknown): Promise<FileEntry[]> {
  // A path outside the workspace gives an empty list and no error; a folder that can't be read
  // rejects.
  if (!isText(path) || !isInsideApprovedWorkspace(path)) return [];
  const items = await readdir(path, { withFileTypes: true }).catch((error) => {
    throw new Error(UNREADABLE[error.code] ?? error.message);
  });
  // The difference is -1 when `a` alone is a folder, so folder "b" stands before file "a"; at 0
  // the names decide.
  return items
    .filter(({ name }) => !name.startsWith('.'))
    .map((item) => ({ name: item.name, isDirectory: item.isDirectory(), path: join(path, item.name) }))
    .sort((a, b) => Number(b.isDirectory) - Number(a.isDirectory) || a.name.localeCompare(b.name));
}

function checkName(name: string): void {
  if (/[/\\]/.test(name)) throw new Error('名称不能包含路径分隔符');
  checkNewName(name);
}

/** Never over what has that name, also when it came up just now, nor in a folder that is gone. */
export async function createEntry(parent: unknown, name: unknown, isDirectory: unknown): Promise<string> {
  if (!isText(parent) || !isText(name)) throw new Error(INCOMPLETE);
  checkName(name);
  if (!isInsideApprovedWorkspace(parent)) throw new Error(OUTSIDE);
  const path = join(parent, name);
  try {
    // Both calls fail by themselves if the name is taken: mkdir isn't recursive, and 'wx' refuses
    // an existing file. A check beforehand would leave a gap in which another program could create
    // it.
    await (isDirectory ? mkdir(path) : writeFile(path, '', { flag: 'wx' }));
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === 'EEXIST') throw new Error(NAME_TAKEN);
    throw code === 'ENOENT' ? new Error(GONE) : error;
  }
  return path;
}

/**
 * lstat looks at a link itself, so a dangling one still counts as there. File numbers can exceed
 * what a double holds exactly, hence bigint. Any failure gives null, not just absence.
 */
const statusOf = (path: string) => lstat(path, { bigint: true }).catch(() => null);

/** Where an entry stands that may be renamed or deleted. A link is changed itself, whatever lies behind it. */
async function ownPlace(path: string, verb: string, note = ''): Promise<string> {
  const plain = resolve(path);
  const folder = resolveRealPath(dirname(plain));
  if (!folder) throw new Error(OUTSIDE);
  const place = join(folder, basename(plain));
  const isLink = (await statusOf(place))?.isSymbolicLink() ?? false;
  // A link is judged by the folder that holds it, since its target may lie outside; anything else
  // is judged by its own place.
  if (!isInsideApprovedWorkspace(isLink ? folder : place)) throw new Error(OUTSIDE);
  if (!isLink && isProtectedSystemPath(place)) throw new Error(`拒绝${verb}系统要害目录本体${note}`);
  if (!isLink && isApprovedRoot(place)) throw new Error(`这是工作区的根目录，不能在这里${verb}`);
  return place;
}

export async function renameEntry(path: unknown, name: unknown): Promise<string> {
  if (!isText(path) || !isText(name)) throw new Error(INCOMPLETE);
  checkName(name);
  const from = await ownPlace(path, '重命名');
  const to = join(dirname(from), name);
  const [source, taken] = await Promise.all([statusOf(from), statusOf(to)]);
  // Where letter case doesn't count, "A.txt" is "a.txt" itself.
  const isItself = from.toLowerCase() === to.toLowerCase() && source?.ino === taken?.ino && source?.dev === taken?.dev;
  if (taken && !isItself) throw new Error(NAME_TAKEN);
  // rename would replace an existing file without asking, so the check for a taken name has to
  // come first.
  await rename(from, to);
  // Built on the path as it was given: if /w/link leads to /w/real, renaming /w/link/a to b
  // happens in /w/real but returns /w/link/b.
  return join(dirname(resolve(path)), name);
}

/** For good, with all that lies below it. */
export async function deleteEntry(path: unknown): Promise<void> {
  if (!isText(path)) throw new Error(OUTSIDE);
  const place = await ownPlace(path, '删除', '（其子目录不受影响）');
  if (!(await statusOf(place))) throw new Error('路径不存在');
  await rm(place, { recursive: true, maxRetries: 3 });
}

/** Failures are part of the answer. */
export async function answer<T extends object>(work: () => Promise<T>): Promise<Success<T>> {
  try {
    // The fields of the result stand beside `success`, which is why `work` has to give an object.
    return { success: true, ...(await work()) };
  } catch (error) {
    return notDone(error);
  }
}
