/*
 * Lists a folder, or everything below it, as names, paths, types and sizes. The tool resolves and
 * checks the folder, then hands the walk to `listFolder`, which runs as the `list-folder` job. The
 * two share `MAX_ITEMS`: the job gathers one item beyond it, and the tool cuts that item off and
 * tells the model that there is more.
 */
import { readdirSync, statSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { sep } from 'node:path';
import { PathGuard } from '../../../security/main/path-guard';
import { readBeside } from '../../main/read-beside';
import { toolClass } from '../../main/tool';
import { isPassedEntry, type SearchRoot, searchRoot, walkReadable } from './walk';

/** Far more than a model reads: a whole disk would fill the memory. */
const MAX_ITEMS = 20_000;
const LIST_MS = 30_000;

interface ListedItem {
  name: string;
  path: string;
  type: 'directory' | 'file';
  size: number | null; // bytes
}

export const FileListTool = toolClass({
  name: 'file_list',
  description: 'List files and directories in a given path. Returns file names, types, and sizes.',
  inputSchema: {
    type: 'object',
    properties: {
      dir_path: {
        type: 'string',
        description: 'Directory path relative to the workspace root ("." for the root itself), e.g. "src" or "."',
      },
      recursive: {
        type: 'boolean',
        description: 'Whether to list files recursively in subdirectories. Default: false',
      },
    },
  },
  async implementation(args, context) {
    const dir_path = args.dir_path ?? '.';
    const recursive = args.recursive === true;
    const root = searchRoot(context, dir_path);
    // Any failure to look at the folder ends as "not found", a missing permission included.
    const stats = await stat(root.folder).catch(() => null);
    if (!stats) throw new Error(`Directory not found: ${dir_path}`);
    if (!stats.isDirectory()) throw new Error(`Not a directory: ${dir_path}`);
    const listed = await readBeside<ListedItem[]>('list-folder', { root, recursive }, context, LIST_MS);
    // With 20,001 items from the job, 20,000 are shown and the message says that others were left
    // out.
    const files = listed.slice(0, MAX_ITEMS);
    const more = listed.length > MAX_ITEMS ? `，还有更多没有列出：请列更小的目录，或用 glob 查找` : '';
    const message = `Listed ${files.length} items in ${dir_path}${recursive ? ' (recursive)' : ''}${more}`;
    return { dir_path, total_count: files.length, files, message };
  },
});

/** A job. */
export function listFolder({ root, recursive }: { root: SearchRoot; recursive: boolean }): ListedItem[] {
  const items: ListedItem[] = [];
  // Reading the top folder here makes a failure throw out of the job instead of passing for an
  // empty list.
  const entries = readdirSync(root.folder, { withFileTypes: true });
  const options = { guard: new PathGuard(root.guard), passesOver: isPassedEntry, isFlat: !recursive, entries };
  for (const { path, below, entry } of walkReadable(root.folder, options)) {
    const size = sizeOf(path);
    // Zero is a valid size, so the test is for undefined and empty files stay in the list.
    if (size === undefined) continue;
    const type = entry.isDirectory() ? 'directory' : 'file';
    // As the other tools want it, whichever folder was listed.
    const named = (root.prefix + below).replaceAll('/', sep);
    // An entry that is neither a folder nor a regular file is listed as "file" with a null size.
    items.push({ name: entry.name, path: named, type, size: entry.isFile() ? size : null });
    // Stopping after the push leaves one item too many, which is how the tool knows that the list
    // is incomplete.
    if (items.length > MAX_ITEMS) break;
  }
  return items;
}

/** undefined for a broken link or without the right to look. */
function sizeOf(path: string): number | undefined {
  try {
    return statSync(path).size;
  } catch {
    return undefined;
  }
}
