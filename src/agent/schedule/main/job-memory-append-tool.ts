/*
 * Lets a scheduled job's agent append a line to the memory file of the job id that the tool was
 * constructed with. The call checks that id and the data folder, then leaves tidying, limits and
 * writing to appendJobMemory and turns its result into the tool's answer.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { toolClass } from '../../tools/main/tool';
import { appendJobMemory, isSafeJobId } from './job-memory';

/** A scheduled job's memory of its own runs. Bound to the job: no argument leads to another's. */
export const JobMemoryAppendTool = toolClass((jobId: string) => ({
  name: 'job_memory_append',
  description:
    "Append one summary line to this scheduled job's private memory file. The memory is loaded automatically at the start of every future run of the same job, so record what you produced this run (the words you recommended, the film title, the theme of the story) to avoid repeating yourself. One short line, written once at the end, is enough.",
  inputSchema: {
    type: 'object',
    properties: {
      text: {
        type: 'string',
        description:
          'What this run produced, in one line, e.g. "推荐单词：serendipity、ephemeral" or "故事主题：迷路的小狐狸"',
      },
    },
    required: ['text'],
  },
  implementation: ({ text }, { appDataDir, now }) => {
    if (!isSafeJobId(jobId)) return { success: false, error: '本会话未绑定有效的任务 ID，无法写记忆' };
    if (!appDataDir) return { success: false, error: '找不到数据目录：这个工具没有在桌面应用里运行' };
    // The line's date comes from the context's clock instead of appendJobMemory's default, so a
    // test can fix the day that is written.
    const result = appendJobMemory(appDataDir, jobId, text, localDateStr(now()));
    // The error goes out bare in one field and with a prefix in the other.
    if (!result.ok) return { success: false, error: result.error, message: `记忆写入失败：${result.error}` };
    const message = '已记录到本任务的专属记忆，下次执行会自动加载以避免重复';
    return { success: true, message, data: { jobId, totalBytes: result.totalBytes } };
  },
}));
