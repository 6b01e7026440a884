/*
 * Answers the agent's request for the full text of one memory. The name is looked up among the
 * entries of a fresh scan, and the path to read comes from the entry found, not from the request.
 * Failures come back as results that the agent can read.
 */
import { errorMessage } from '../../../../base/data/shared/objects';
import { trimmed } from '../../../../base/data/shared/text';
import { failure, type ToolResult, toolClass } from '../../../tools/main/tool';
import { findMemoryByName } from '../../shared/workspace-memory';
import { memoryFolder, readMemoryBody, scanMemoryFiles } from './memory-scan';

const MAX_AVAILABLE = 30;

export const ReadMemoryTool = toolClass({
  name: 'read_memory',
  description: '读一条工作区记忆的全文。',
  inputSchema: {
    type: 'object',
    properties: {
      name: { type: 'string', description: '索引里的名称' },
    },
    required: ['name'],
  },
  implementation: ({ name }, { workDir }) => {
    if (!workDir) return failure('未设置工作区目录，无法读取记忆');
    const wanted = trimmed(name);
    if (!wanted) return failure('缺少 name 参数：请指定要读取的记忆名称');
    try {
      return read(workDir, wanted);
    } catch (error) {
      return failure(`读取记忆失败: ${errorMessage(error)}`);
    }
  },
});

/** Only what the scan has found can be read: no name leads anywhere else. */
function read(workDir: string, wanted: string): ToolResult {
  const folder = memoryFolder(workDir);
  // Without a usable folder the search goes on over no entries and ends as "not found", with an
  // empty list of names.
  const entries = folder ? scanMemoryFiles(folder) : [];
  const entry = findMemoryByName(entries, wanted);
  if (!entry) {
    // The agent gets up to 30 names that do exist, the newest first, to try again with.
    const available = entries.slice(0, MAX_AVAILABLE).map(({ name }) => name);
    return failure(`未找到名为「${wanted.slice(0, 50)}」的记忆`, { data: { available } });
  }
  const { name, filename, filePath, description, type } = entry;
  const content = readMemoryBody(filePath);
  // The file can vanish between the scan and this read. An empty body is '' and still counts as
  // read.
  if (content === null) return failure(`记忆文件 ${filename} 读取失败`);
  const data = { name, description: description ?? '', type: type ?? '', content };
  return { success: true, message: `已读取记忆「${name}」`, data };
}
