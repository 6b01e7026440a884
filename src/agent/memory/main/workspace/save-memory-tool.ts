import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage, type JsonRecord } from '../../../../base/data/shared/objects';
import { trimmed } from '../../../../base/data/shared/text';
import { replaceFileSync } from '../../../../base/files/main/atomic';
import { isSafeFileName } from '../../../../base/files/main/paths';
import type { ToolContext } from '../../../tools/main/context';
import { checkWorkspace } from '../../../tools/main/guarded-path';
import type { TargetPath } from '../../../tools/main/target-paths';
import { type ToolResult, toolClass } from '../../../tools/main/tool';
import {
  INDEX_FILE,
  isSimilar,
  lastComponent,
  MEMORY_TYPES,
  memoryText,
  sanitizeFilename,
} from '../../shared/workspace-memory';
import { memoryFolder, readMemoryBody, scanMemoryFiles, updateMemoryIndex } from './memory-scan';

const MAX_EXISTING = 500; // characters

export const SaveMemoryTool = toolClass({
  name: 'save_memory',
  description: '把一条记忆存进这个工作区的记忆系统：写成 .md 文件，并更新索引。以后在这个工作区的对话都会看到它。',
  inputSchema: {
    type: 'object',
    properties: {
      name: {
        type: 'string',
        description:
          '英文短名，用连字符，如 "user-role"、"feedback-testing"；不填会自动生成。填已有的名称就是更新那一条',
      },
      description: { type: 'string', description: '一行具体的说明，以后靠它判断这条记忆有没有用' },
      type: {
        type: 'string',
        enum: [...MEMORY_TYPES],
        description: 'user 用户信息；feedback 反馈和做法；project 项目状况；reference 外部资源',
      },
      content: {
        type: 'string',
        description: '正文。feedback 和 project 类最好带上 "**Why:**" 和 "**How to apply:**" 两段',
      },
    },
    required: ['description', 'type', 'content'],
  },
  implementation: (args, context) => {
    try {
      return save(args, context);
    } catch (error) {
      return { success: false, error: `保存记忆失败: ${errorMessage(error)}` };
    }
  },
  targets: (args, { workDir }): TargetPath[] => {
    const folder = memoryFolder(workDir);
    if (!folder) return [];
    const write = (name: string): TargetPath => ({ path: join(folder, name), operation: 'write' });
    return [write(`${slugFor(folder, args).slug}.md`), write(INDEX_FILE)];
  },
});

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

/** Only a name that was given may replace a memory: names that are made are alike for all Chinese descriptions. */
function slugFor(folder: string, { name, description }: JsonRecord): { slug: string; isGiven: boolean } {
  const given = sanitizeFilename(lastComponent(trimmed(name)));
  if (given && !isReserved(given)) return { slug: given, isGiven: true };
  const made = sanitizeFilename(trimmed(description)) || 'memory';
  let slug = made;
  for (let copy = 2; isReserved(slug) || existsSync(join(folder, `${slug}.md`)); copy++) slug = `${made}-${copy}`;
  return { slug, isGiven: false };
}

function save(args: JsonRecord, { workDir, targets }: ToolContext): ToolResult {
  const folder = folderOf(workDir);
  const { slug, isGiven } = slugFor(folder, args);
  const file = `${slug}.md`;
  const path = join(folder, file);
  // Its name was free when the copy for the way back was made.
  if (targets && !targets.some((target) => target.path === path))
    throw new Error(`名称「${slug}」刚刚被占用，请换一个名称`);
  const description = trimmed(args.description);
  const isUpdate = isGiven && existsSync(path);
  const similar = !isUpdate && scanMemoryFiles(folder).find((entry) => isSimilar(entry.description ?? '', description));
  if (similar) {
    const { name, filePath, description } = similar;
    return {
      success: true,
      deduplicated: true,
      message: `已存在高度相似的记忆「${name}」(${description})。为避免重复，如需更新请用 name 参数「${name}」覆盖保存`,
      existing_content: (readMemoryBody(filePath) ?? '').slice(0, MAX_EXISTING),
      name,
    };
  }
  const type = String(args.type ?? 'user');
  replaceFileSync(path, memoryText({ name: slug, description, type }, String(args.content)));
  updateMemoryIndex(folder, scanMemoryFiles(folder));
  const message = isUpdate ? `记忆已更新：${file}` : `记忆已保存到 ${file}`;
  return { success: true, message, filePath: path, name: slug };
}
