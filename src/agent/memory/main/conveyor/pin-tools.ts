/*
 * Gives the model two tools over the lasting memory: one pins a fact, the other removes it from
 * the pins and from the other places where it was noted. Both return early without a memory
 * folder, and report refusals as results. Once something has changed, they assemble the memory
 * anew. Forgetting runs in a fixed order: pins, noted places, then a search for what is left.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import type { ToolContext } from '../../../tools/main/context';
import { type ToolResult, toolClass } from '../../../tools/main/tool';
import { forgetNoted, whatStands } from '../forget';
import { assemble, pinsLeftOut } from './assemble';
import { addPinned, MAX_PINNED_LINES, removePinned } from './pinned';

export const NO_MEMORY_FOLDER: ToolResult = {
  success: false,
  error: '记忆目录不可用（当前运行环境无用户数据目录）',
};

/** The next prompt tells it at once. */
function refresh(memoryDir: string, { now }: ToolContext): void {
  // The change is already on disk by now, so a failed assembly is only logged and the tool still
  // reports success.
  try {
    assemble(memoryDir, { now: localDateStr(now()) });
  } catch (error) {
    console.warn('[memory] 整理记忆失败:', error);
  }
}

export const PinMemoryTool = toolClass({
  name: 'pin_memory',
  description: '永久记下用户要你记住的一件事，以后每次对话都带着。',
  inputSchema: {
    type: 'object',
    properties: {
      content: {
        type: 'string',
        description: '一句简洁的话，用第三人称，如“用户对花生过敏”“用户希望报告都用表格”',
      },
    },
    required: ['content'],
  },
  implementation({ content }, context) {
    const { memoryDir } = context;
    if (!memoryDir) return NO_MEMORY_FOLDER;
    const result = addPinned(memoryDir, content);
    if (result.ok) {
      refresh(memoryDir, context);
      const { total } = result;
      const older = pinsLeftOut(memoryDir).length;
      const note = older > 0 ? `。置顶的太多了，最早的 ${older} 条不再每次带上，用 search_memory 还能找到` : '';
      return { success: true, message: `已永久记住（当前共 ${total} 条置顶记忆）${note}`, data: { total } };
    }
    const { duplicate, full, total, error } = result;
    // The fact is kept already, so this counts as success. addPinned looks for duplicates before
    // it checks the limit, so a known fact ends here even with 50 pins.
    if (duplicate)
      return { success: true, message: '这条已经在永久记忆里了，不会重复记录', data: { duplicate, total } };
    const fullText = `永久记忆已满 ${MAX_PINNED_LINES} 条，请先用 unpin_memory 删除不再需要的旧记忆再试`;
    return { success: false, error: full ? fullText : error || '保存失败' };
  },
});

export const UnpinMemoryTool = toolClass({
  name: 'unpin_memory',
  brief: '忘掉关于用户的一件事：记忆里说到它的都删掉。content 写清楚是哪件事，只写一个词会把说到它的全删掉。',
  description: `忘掉关于用户的一件事：永久记忆、日记、长期印象和事实记忆里说到它的都删掉。
【注意】只写一个关键词，会把说到它的话全都删掉。结果里的 forgotten 是删掉的原话：有和用户要忘的事无关的（比如只想忘掉自己的生日，妈妈的也没了），就用 pin_memory 记回来。still 是还留着的相近内容。也该忘掉的，用它的原文再调用一次；这里删不掉的，告诉用户它在哪里。left 是同一行里留下的话：如果说的也是这件事（比如只忘掉了名字，还留着生日），也用原文再调用一次。`,
  inputSchema: {
    type: 'object',
    properties: {
      content: { type: 'string', description: '要忘掉的那件事，一句话说清楚，如“用户对花生过敏”；也可以只写关键词' },
    },
    required: ['content'],
  },
  implementation({ content }, context) {
    const { memoryDir, store, workDir, experienceDir } = context;
    if (!memoryDir) return NO_MEMORY_FOLDER;
    // candidates comes back only when no pinned line changed, left only when one did; hence the
    // defaults.
    const { gone: pins, remaining, candidates = [], left = [] } = removePinned(memoryDir, content);
    const noted = forgetNoted(memoryDir, content);
    const { places } = noted;
    // Adds the entries of places, not of noted.gone: two pins gone and one place make 3.
    const removed = pins.length + places.length;
    // Has to follow both removals, or it would report texts that are about to go.
    const still = whatStands(content, { memoryDir, store, workDir, experienceDir });
    const rest = still.length > 0 ? { still } : {};
    const note =
      still.length > 0 ? `。相近的内容还在：${[...new Set(still.map(({ place }) => place))].join('、')}` : '';
    // Nothing changed, so nothing is assembled; the candidates show how existing pins are worded.
    if (removed === 0)
      return {
        success: true,
        message: `没有找到匹配的永久记忆${note}`,
        data: { removed, remaining, candidates, ...rest },
      };
    refresh(memoryDir, context);
    // A sentence that went from both the pins and a noted place is named once.
    const forgotten = [...new Set([...pins, ...noted.gone])];
    const beside = [...new Set([...left, ...noted.left])];
    const also = places.length > 0 ? `，包括${places.join('、')}里的` : '';
    const message = `已忘记 ${removed} 条（剩余 ${remaining} 条置顶记忆）${also}${note}`;
    return {
      success: true,
      message,
      data: { removed, remaining, forgotten, ...rest, ...(beside.length > 0 ? { left: beside } : {}) },
    };
  },
});
