/*
 * Hands a folder's Markdown files to the pages, or replaces a workspace's memories with the files
 * they send. `memoryBundle` checks the folder before it looks at the action, and turns every throw
 * below it into a refusal. A write goes in a fixed order: copy aside what would be lost, write the
 * new files beside their places, move them in, remove the others, rebuild the index.
 */
import { existsSync, mkdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join, resolve, sep } from 'node:path';
import { fileStamp } from '../../../../base/data/shared/dates';
import { errorMessage, recordOf, recordsOf } from '../../../../base/data/shared/objects';
import { moveFileSync, removeFileSync, replaceFileSync, writeWholeSync } from '../../../../base/files/main/atomic';
import { isPathInside, isSafeFileName } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { dropAside, newAside } from '../../../../base/files/main/unfinished';
import { readUserText } from '../../../../base/files/main/user-text';
import type { MemoryBundleFile, Ok } from '../../../../shell/bridge/shared/types';
import { isInsideApprovedWorkspace } from '../../../security/main/workspace-trust';
import { ownFolder } from '../../../tools/main/own-folder';
import { INDEX_FILE, parseFrontmatter } from '../../shared/workspace-memory';
import { markdownFiles, memoryFolder, updateMemoryIndex } from './memory-scan';

type Answer = Ok<{ files: MemoryBundleFile[]; exists: boolean } | { written: number }>;

const refuse = (error: string): Answer => ({ ok: false, error });

/** Reads the Markdown files of a folder for the pages, or replaces the memories of a workspace. */
export function memoryBundle(request: unknown, userData: string): Answer {
  const { action, dirPath, files } = recordOf(request);
  if (!dirPath || typeof dirPath !== 'string') return refuse('缺少 dirPath');
  try {
    const real = resolveRealPath(dirPath);
    // Real paths are compared, so a link in the data folder that leads elsewhere doesn't count as
    // inside it.
    const isOwn = isPathInside(real, resolveRealPath(userData) ?? userData);
    if (!isOwn && !isInsideApprovedWorkspace(dirPath)) return refuse('非法的记忆目录');
    if (action === 'read') return readBundle(dirPath);
    if (action !== 'write') return refuse(`未知 action: ${action}`);
    // Stricter than reading: a folder that is merely inside the app's data can be read, but not
    // written.
    const folder = isInsideApprovedWorkspace(dirPath) ? writableFolder(dirPath) : null;
    return folder ? writeBundle(folder, files) : refuse('记忆写入仅限工作区的 .lorwen/memory 目录');
  } catch (error) {
    console.warn('memory-bundle 失败:', errorMessage(error));
    return refuse(errorMessage(error));
  }
}

function readBundle(folder: string): Answer {
  // A missing folder is no failure; `exists` lets the pages tell it from an empty one.
  if (!existsSync(folder)) return { ok: true, files: [], exists: false };
  const files = markdownFiles(folder).flatMap((filename) => {
    const path = join(folder, filename);
    const content = readText(path);
    return content === null ? [] : { filename, content, mtime: statSync(path).mtimeMs };
  });
  return { ok: true, files, exists: true };
}

/** null for what is no text. */
function readText(path: string): string | null {
  // Caught for each file, so one that can't be read drops out of the list and the rest still
  // arrive.
  try {
    return readUserText(path);
  } catch (error) {
    console.warn('memory-bundle 读不了:', errorMessage(error));
    return null;
  }
}

function writableFolder(dirPath: string): string | null {
  const path = resolve(dirPath);
  // "/work/app/.lorwen/memory/" resolves without its last slash, and two steps up give
  // "/work/app", from which `memoryFolder` gets the folder. The leading separator keeps out
  // "x.lorwen/memory"; upper and lower case count as the same.
  return path.toLowerCase().endsWith(join(sep, '.lorwen', 'memory')) ? memoryFolder(dirname(dirname(path))) : null;
}

interface NewFile {
  filename: string;
  content: string;
}

/** Memories that others are about to replace stay in a folder of their own: nobody else has them. */
function keepReplaced(folder: string, files: readonly NewFile[]): void {
  const aside = ownFolder(dirname(dirname(folder)), 'memory-replaced');
  // Thrown before any memory is touched, so the write ends with everything as it was.
  if (!aside) throw new Error('工作区的 .lorwen/memory-replaced 是一个指向别处的链接');
  // Taken once, so that all files of one replacement lie in the same folder.
  const stamp = fileStamp(new Date());
  for (const name of markdownFiles(folder)) {
    const old = readFileSync(join(folder, name));
    // Only the same name with the same bytes needs no copy. A file that is changed, renamed or no
    // longer sent gets one.
    const isKept = files.some(({ filename, content }) => filename === name && old.equals(Buffer.from(content)));
    // The index is left out because it is made again from the memories.
    if (name !== INDEX_FILE && !isKept) replaceFileSync(join(aside, stamp, name), old);
  }
}

/** Afterwards the folder holds these memories and no others. What is new is there before anything old goes. */
function writeBundle(folder: string, files: unknown): Answer {
  const isValid = ({ filename, content }: NewFile): boolean =>
    isSafeFileName(filename) && filename.endsWith('.md') && typeof content === 'string';
  const valid = recordsOf<NewFile>(files).filter(isValid);
  // Only a list that was sent empty clears the folder. One with nothing but invalid entries, or no
  // list at all, is refused, so a malformed request can't delete everything.
  const isEmptied = Array.isArray(files) && files.length === 0;
  if (valid.length === 0 && !isEmptied) return refuse('没有收到有效的记忆文件，原有记忆保持不变');

  mkdirSync(folder, { recursive: true });
  keepReplaced(folder, valid);
  const asides = valid.map(({ filename }) => newAside(join(folder, filename)));
  try {
    // All are written before the first is moved: if the disk fills up here, the old files are
    // still in place.
    for (const [i, { content }] of valid.entries()) writeWholeSync(asides[i]!, content);
    for (const [i, { filename }] of valid.entries()) moveFileSync(asides[i]!, join(folder, filename));
  } finally {
    // Runs after a failure too, so that no half-finished files stay behind.
    asides.forEach(dropAside);
  }
  removeOthers(folder, new Set(valid.map(({ filename }) => filename)));

  const memories = valid.filter(({ filename }) => filename !== INDEX_FILE);
  // Has to follow the removal, which also takes an index that wasn't among the files sent.
  updateMemoryIndex(
    folder,
    memories.map(({ filename, content }) => {
      const { frontmatter } = parseFrontmatter(content);
      // A missing or blank name falls back to the file's: "tea.md" becomes "tea".
      const name = frontmatter.get('name')?.trim() || filename.slice(0, -'.md'.length);
      return { filename, name, description: frontmatter.get('description')?.trim() ?? '' };
    }),
  );
  return { ok: true, written: valid.length };
}

function removeOthers(folder: string, kept: ReadonlySet<string>): void {
  for (const name of markdownFiles(folder).filter((name) => !kept.has(name)))
    try {
      // A file that can't be deleted is logged and stays; the others still go, and the write
      // counts as done.
      removeFileSync(join(folder, name));
    } catch (error) {
      console.warn('memory-bundle 删除旧文件失败:', name, errorMessage(error));
    }
}
