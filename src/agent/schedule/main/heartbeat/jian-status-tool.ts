import { toolClass } from '../../../tools/main/tool';
import { writeNoteStatus } from './note';

/** How the agent reports on the user's note. Bound to one run: its instructions stand in the report. */
export const JianStatusTool = toolClass((path: string, ran: string, onReport: () => void) => ({
  name: 'jian_update_status',
  description: '更新当前 jian.md 的执行状态。程序会写入本轮开始时的任务快照，你只提交状态、进度和说明。',
  inputSchema: {
    type: 'object',
    properties: {
      status: {
        type: 'string',
        enum: ['in_progress', 'completed', 'failed'],
        description: '本轮结束后的任务状态。completed=完成，in_progress=还需后续继续，failed=失败。',
      },
      progress: { type: 'string', description: '简短进度，例如 4/5、5/5、无。' },
      note: { type: 'string', description: '一句话说明本轮做了什么，或者为什么跳过。' },
    },
    required: ['status', 'note'],
  },
  implementation: (report) => {
    writeNoteStatus(path, ran, report);
    onReport();
    return { success: true, message: `笺执行状态已更新：${report.status}` };
  },
}));
