/*
 * Saves a memory to a Markdown file of its own and then renews the index. placeFor decides on the
 * file: that of a known memory of the same name, or a free one made from the name or the
 * description. It runs twice, first for `targets`, which tells the paths before the write, and
 * again in save, which refuses to write if the two no longer agree. A new memory that says the
 * same as a stored one is not written; the agent is pointed to the old one instead.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage, type JsonRecord } from '../../../../base/data/shared/objects';
import { sayTheSame } from '../../../../base/data/shared/sayings';
import { trimmed } from '../../../../base/data/shared/text';
import { replaceFileSync } from '../../../../base/files/main/atomic';
import { isSafeFileName } from '../../../../base/files/main/paths';
import type { TargetPath } from '../../../security/main/target-path';
import type { Admitted, ToolContext } from '../../../tools/main/context';
import { checkWorkspace } from '../../../tools/main/guarded-path';
import { type ToolResult, toolClass } from '../../../tools/main/tool';
import {
  findMemoryByName,
  INDEX_FILE,
  lastComponent,
  MEMORY_TYPES,
  type MemoryFileEntry,
  memoryText,
  outgrowsSlug,
  sanitizeFilename,
} from '../../shared/workspace-memory';
import { memoryFolder, readMemoryBody, scanMemoryFiles, updateMemoryIndex } from './memory-scan';

const MAX_EXISTING = 500; // characters

export const SaveMemoryTool = toolClass({
  name: 'save_memory',
  description: '记下只和这个工作区有关的一件事，以后在这里的对话都会看到。',
  inputSchema: {
    type: 'object',
    properties: {
      name: {
        type: 'string',
        description: '可以不填；填已有的名称就是更新那一条',
      },
      description: { type: 'string', description: '一行具体的说明，以后靠它判断有没有用' },
      type: {
        type: 'string',
        enum: [...MEMORY_TYPES],
        description: 'user 用户；feedback 做法；project 进展；reference 资料在哪',
      },
      content: {
        type: 'string',
        description: '正文，连同原因；日期写成哪年哪月哪日',
      },
    },
    required: ['description', 'type', 'content'],
  },
  implementation: (args, context, admitted) => {
    try {
      return save(args, context, admitted);
    } catch (error) {
      return { success: false, error: `保存记忆失败: ${errorMessage(error)}` };
    }
  },
  // Must name the files that save writes, so both ask placeFor. Without a folder there is nothing
  // to name, and save fails by itself in folderOf.
  targets: (args, { workDir }): TargetPath[] => {
    const folder = memoryFolder(workDir);
    if (!folder) return [];
    const write = (name: string): TargetPath => ({ path: join(folder, name), operation: 'write' });
    return [write(placeFor(folder, args).file), write(INDEX_FILE)];
  },
});

/**
 * Its errors are caught in `implementation` and reach the agent as a failed result.
 */
function folderOf(workDir: string | undefined): string {
  if (!workDir) throw new Error('未设置工作区目录');
  checkWorkspace(workDir);
  const folder = memoryFolder(workDir);
  if (!folder) throw new Error('工作区的 .lorwen/memory 是一个指向别处的链接');
  return folder;
}

/** Windows and macOS take "memory.md" for the index. */
const isReserved = (slug: string): boolean =>
  `${slug}.md`.toLowerCase() === INDEX_FILE.toLowerCase() || !isSafeFileName(`${slug}.md`);

/** Where a memory goes: `known` is the one of that name, which it replaces. Names that are made replace none. */
interface Place {
  file: string;
  name: string;
  known?: MemoryFileEntry;
}

/**
 * "../../Evil" becomes "Evil" and then the slug "evil"; a known memory of that name keeps its own
 * file and spelling.
 */
function placeFor(folder: string, args: JsonRecord): Place {
  const name = lastComponent(trimmed(args.name)).replace(/\.md$/i, '');
  const known = findMemoryByName(scanMemoryFiles(folder), name);
  if (known) return { file: known.filename, name: known.name, known };
  // A name that a slug can't hold gives none, so that two such names don't meet in one file. The
  // name itself is still kept in the frontmatter.
  const given = outgrowsSlug(name) ? '' : sanitizeFilename(name);
  const isFree = (slug: string): boolean => !isReserved(slug) && !existsSync(join(folder, `${slug}.md`));
  // Commands take a file name that begins with "-" for an option.
  const told = sanitizeFilename(trimmed(args.description)).replace(/^-+|-+$/g, '');
  const made = given && !isReserved(given) ? given : told || 'memory';
  let slug = made;
  // With "memory" the first try is memory.md, which is reserved for the index, so the first file
  // is memory-2.md, then memory-3.md.
  for (let copy = 2; !isFree(slug); copy++) slug = `${made}-${copy}`;
  // The slug serves as the name if it came from the given name unchanged; otherwise the name stays
  // as typed, and without one the slug stands in.
  return { file: `${slug}.md`, name: slug === given ? slug : name || slug };
}

function save(args: JsonRecord, { workDir }: ToolContext, { targets }: Admitted): ToolResult {
  const folder = folderOf(workDir);
  const { file, name, known } = placeFor(folder, args);
  const path = join(folder, file);
  // Its name was free when the copy for the way back was made.
  if (targets && !targets.some((target) => target.path === path))
    throw new Error(`名称「${name}」刚刚被占用，请换一个名称`);
  const description = trimmed(args.description);
  const isSame = (entry: MemoryFileEntry): boolean =>
    sayTheSame(entry.description ?? '', description) &&
    // The same line may stand above something new.
    sayTheSame(readMemoryBody(entry.filePath) ?? '', String(args.content));
  // An update is never taken for a duplicate, and without a description nothing is compared.
  const same = !known && description && scanMemoryFiles(folder).find(isSame);
  if (same) {
    const { name, filePath, description } = same;
    return {
      success: true,
      deduplicated: true,
      message: `已存在高度相似的记忆「${name}」(${description})。为避免重复，如需更新请用 name 参数「${name}」覆盖保存`,
      existing_content: (readMemoryBody(filePath) ?? '').slice(0, MAX_EXISTING),
      name,
    };
  }
  const type = String(args.type ?? 'user');
  replaceFileSync(path, memoryText({ name, description, type }, String(args.content)));
  // The scan has to follow the write, or the index would lack the new memory.
  updateMemoryIndex(folder, scanMemoryFiles(folder));
  const message = known ? `记忆已更新：${file}` : `记忆已保存到 ${file}`;
  return { success: true, message, filePath: path, name };
}
