/*
 * Gives the agent two tools over one library of working methods kept in the folder that the call's
 * context names. Both stop when there is no such folder, and otherwise hand the work to the store.
 * What the store returns or refuses is turned into a result with a Chinese message for the model
 * and data for the program. Whatever the store throws while recording becomes a failed result too.
 */
import { errorMessage } from '../../../../base/data/shared/objects';
import { trimmed } from '../../../../base/data/shared/text';
import { type ToolResult, toolClass } from '../../../tools/main/tool';
import {
  extractEntries,
  INVALID_CATEGORY,
  listCategories,
  MAX_ENTRIES_PER_CATEGORY,
  MAX_EXPERIENCE_CHARS,
  type RecordResult,
  readCategory,
  readIndex,
  recordEntry,
} from './experience-store';

const NO_FOLDER: ToolResult = { success: false, error: '经验库目录不可用（当前运行环境无用户数据目录）' };

/**
 * Keyed by the reasons in the store's own result type, so a reason added there won't compile until
 * it has an answer here. A duplicate counts as success, because the method is already kept.
 */
const REFUSALS: Readonly<Record<Extract<RecordResult, { added: false }>['reason'], ToolResult>> = {
  duplicate: { success: true, message: '这条经验已经记录过了，不重复添加', data: { duplicate: true } },
  full: { success: false, error: `该分类经验已满 ${MAX_ENTRIES_PER_CATEGORY} 条，无法继续添加` },
  invalid: { success: false, error: '经验内容不能为空' },
  long: {
    success: false,
    error: `太长了，没有记下：一条经验最多 ${MAX_EXPERIENCE_CHARS} 字，请写短一些，或者分成几条`,
  },
};

export const RecordExperienceTool = toolClass({
  name: 'record_experience',
  description: '记下一个管用的做事方法，或者用户对做法的纠正。',
  inputSchema: {
    type: 'object',
    properties: {
      category: {
        type: 'string',
        description: '分类，2 到 6 个字，如“CSV处理”；同一类用同一个名称',
      },
      content: {
        type: 'string',
        description: '一句直白的话，如“这位用户的 CSV 是 GBK 编码”',
      },
    },
    required: ['category', 'content'],
  },
  implementation: ({ category, content }, { experienceDir }) => {
    if (!experienceDir) return NO_FOLDER;
    try {
      const result = recordEntry(experienceDir, category, content);
      if (!result.added) return REFUSALS[result.reason];
      const { total } = result;
      // The category is repeated as it was given, spaces included; it isn't the title the store
      // keeps.
      const message = `已记录经验到「${category}」（当前该分类共 ${total} 条）`;
      return { success: true, message, data: { category, total } };
    } catch (error) {
      const reason = errorMessage(error);
      // Told apart by the exact text of the message: if the store worded or wrapped it
      // differently, the model would get the general failure instead.
      const isRefused = reason === INVALID_CATEGORY;
      const refusal = '分类名不合法：不能为空、含路径分隔符或过长，请换一个简洁分类名';
      return { success: false, error: isRefused ? refusal : `保存经验失败: ${reason}` };
    }
  },
});

export const RecallExperienceTool = toolClass({
  name: 'recall_experience',
  description: '翻看以前记下的做事方法，只供参考。',
  inputSchema: {
    type: 'object',
    properties: { category: { type: 'string', description: '不填就列出全部分类' } },
  },
  implementation: ({ category }, { experienceDir }) => {
    if (!experienceDir) return NO_FOLDER;
    const wanted = trimmed(category);
    // Without a category the model gets the index, from which it can pick a name for its next
    // call.
    return wanted ? recallCategory(experienceDir, wanted) : recallIndex(experienceDir);
  },
});

function recallIndex(folder: string): ToolResult {
  const index = readIndex(folder);
  // An empty library is no failure: the model is told how to begin one.
  if (!index)
    return {
      success: true,
      message: '经验库还是空的。学到新方法时用 record_experience 记录下来',
      data: { empty: true },
    };
  const message = `经验库索引（共 ${listCategories(folder).length} 个分类）：\n${index}`;
  return { success: true, message, data: { index } };
}

function recallCategory(folder: string, category: string): ToolResult {
  const found = readCategory(folder, category);
  if (!found) {
    const message = `没有「${category}」这个分类。可先不带参数调用查看全部分类名`;
    return { success: true, message, data: { category, found: false } };
  }
  // The title is the one that was found, which may differ in case from the one asked for: "csv"
  // can find "CSV".
  const { title, body } = found;
  const data = { category: title, found: true, entries: extractEntries(body) };
  return { success: true, message: `## ${title}\n\n${body}`, data };
}
