import { join } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { errorMessage } from '../../../base/data/shared/objects';
import { removeFileSync } from '../../../base/files/main/atomic';
import { isModelConfigComplete } from '../../../chat/models/main/utility-model';
import type { AgentRunResult } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import { AgentRuntime } from '../../loop/main/agent-runtime';
import { ARCHIVE_END, getArchiveDir } from '../../main/archive';
import { MCPManageTool } from '../../mcp/main/mcp-manage-tool';
import { detectClaudeCliAvailable } from '../../tools/code/main/claude/find-claude';
import { ToolRegistry } from '../../tools/main/registry';
import { CANCELLED } from '../../tools/main/run-end';
import { SubAgentPool } from '../../tools/main/sub-agent-pool';
import { offerMcpTools } from './mcp-tools';
import type { RunningTask } from './running-task';
import { subAgentFactory } from './sub-agents';
import type { TaskHost } from './task-host';
import { TaskProgress } from './task-progress';
import { TASK_TOOLS } from './task-tools';
import { cleanupOldTimelineFiles } from './timeline';

/** Runs a task that has its place, from the making of its tools to the end of its servers. */
export async function runTask(context: MainContext, host: TaskHost, task: RunningTask): Promise<AgentRunResult> {
  const hasClaudeCode = await detectClaudeCliAvailable();
  context.log.info('[agent-run] Claude Code CLI 可用:', hasClaudeCode);
  if (task.isStopped) return { success: false, error: CANCELLED, end: 'cancelled', turns: 0, elapsedTime: 0 };
  const progress = new TaskProgress(context, host, task);
  const registry = new ToolRegistry();
  for (const TaskTool of TASK_TOOLS) {
    const tool = new TaskTool();
    if (tool.name !== 'claude_code' || hasClaudeCode) registry.register(tool);
  }
  const mcpManager = offerMcpTools(context, registry, progress, task.request.workDir);
  registry.register(new MCPManageTool(mcpManager));
  const subAgentPool = new SubAgentPool({
    createRuntime: subAgentFactory(context, task, registry),
    onProgress: (event, logged) =>
      progress.ofSubAgent(event, logged, subAgentPool.runningAgents.get(event.agentId ?? '')?.runtime),
  });
  const { prompt, history = [], images = [], ...options } = task.request;
  const runtime = new AgentRuntime(context, {
    ...options,
    toolRegistry: registry,
    subAgentPool,
    hasClaudeCode,
    sessionsDir: getArchiveDir(context),
    startMessageId: task.id,
    sessionPermissions: task.grants,
    onProgress: progress.own,
    onProgramChanges: (changes) => progress.changes.onProgram(changes),
  });
  task.runtime = runtime;
  try {
    const result = await runtime.run(prompt, history, images);
    if (result.success && !host.isReplaced(task) && !isModelConfigComplete(task.request.apiConfig.utilityModel))
      deleteArchive(context, task);
    await progress.changes.settled;
    return { ...result, filesChanged: progress.changes.summary() };
  } finally {
    // Its place is free before its servers have ended.
    host.leave(task);
    await mcpManager.disconnectAll().catch((error) => context.log.warn('[MCP] 断开失败:', errorMessage(error)));
    void cleanupOldTimelineFiles(context);
  }
}

/** A task that has reached its answer needs no way back into it. Others stay until the memory has read them. */
function deleteArchive(context: MainContext, { archiveName }: RunningTask): void {
  const path = join(getArchiveDir(context), archiveName + ARCHIVE_END);
  attempt('[agent-run] 删除任务存档', () => removeFileSync(path));
}
