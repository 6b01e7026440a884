import { isEpochOver } from '../../../../base/files/main/epoch';
import type { MainContext } from '../../../../shell/start/main/context';
import { mainModel } from '../../../main/main-model';
import { FileEditTool } from '../../../tools/files/main/file-edit-tool';
import { FileStatTool } from '../../../tools/files/main/file-stat-tool';
import { FileWriteTool } from '../../../tools/files/main/file-write-tool';
import { MkdirTool } from '../../../tools/files/main/mkdir-tool';
import { SearchReplaceTool } from '../../../tools/files/main/search-replace-tool';
import { CurrentStatusTool } from '../../../tools/task/main/current-status-tool';
import { type Notify, runUnwatched } from '../unwatched-run';
import { JianStatusTool } from './jian-status-tool';
import { type NoteTask, notePath, notePrompt, splitNote, writeNoteStatus } from './note';

const MAX_TURNS = 15;
const MAX_REASON = 80; // characters

/** Only within the workspace, and none that runs commands, deletes, or leads out of the computer. */
const TOOLS = [FileStatTool, FileWriteTool, FileEditTool, SearchReplaceTool, MkdirTool, CurrentStatusTool];

const RULES =
  '你是Lorwen，正在执行用户留在工作区 jian.md 里的笺任务（系统自动触发，用户不在线）。严格按笺的指令独立执行，完成后用 jian_update_status 更新状态。你只有工作区内的读写与搜索工具，没有终端命令、删除、外发请求能力。';

/** Has the agent do what the note asks for. How it went stands in the note, and a failure is told; a run that quitting or clearing has stopped leaves it as it was. */
export async function runNoteTask(context: MainContext, task: NoteTask, notify: Notify): Promise<void> {
  const { store, log, life } = context;
  const path = notePath(task.workspace);
  const { instructions } = splitNote(task.text);
  const fail = (note: string): void => {
    writeNoteStatus(path, instructions, { status: 'failed', note });
    notify('笺里的事没有做完', note);
  };
  const apiConfig = mainModel(store);
  if (!apiConfig) {
    log.warn('[heartbeat] AI 未配置，笺任务无法执行');
    return fail('AI 未配置，无法执行笺任务');
  }
  let hasReported = false;
  const onReport = () => {
    hasReported = true;
  };
  const { success, summary, error } = await runUnwatched(context, {
    apiConfig,
    tools: [...TOOLS.map((NoteTool) => new NoteTool()), new JianStatusTool(path, instructions, onReport)],
    maxTurns: MAX_TURNS,
    workDir: task.workspace,
    systemPrompt: RULES,
    prompt: notePrompt(task),
    notify,
  });
  if (success || life.quitting || isEpochOver()) return;
  if (hasReported) return log.warn('[heartbeat] 笺任务失败，Agent 状态已写回');
  fail(`笺任务未正常完成：${(summary || error || '任务结束').slice(0, MAX_REASON)}`);
}
