/*
 * Builds the function with which a task starts sub-agents. Each gets its own registry, filtered
 * from the task's, and a runtime tied to the parent run.
 */
import type { MainContext } from '../../../shell/start/main/context';
import { AgentRuntime } from '../../loop/main/agent-runtime';
import { getToolMeta } from '../../security/shared/tool-meta';
import { ToolRegistry } from '../../tools/main/registry';
import type { CreateRuntime } from '../../tools/main/runtime';
import type { RunningTask } from './running-task';

const RESTRICTION =
  '【工具限制】你没有 bash/terminal/browser/run_workflow/file_delete/http_request/package_install/read_app_data/mcp_manage/run_subagent 等任意命令、删除、网络外发与配置类工具，调用会被拒绝。可以运行项目测试（run_tests）验证你的改动。其余需要这些能力的步骤请在汇报中说明，由主任务处理。';

/** Makes the runs of a task's sub-agents: they work with its tools and its permissions, but reach nothing outside. */
export function subAgentFactory(context: MainContext, task: RunningTask, registry: ToolRegistry): CreateRuntime {
  // The confirm flags are read when a sub-agent is made, so one started after `askAgain` asks as
  // well.
  return (options) => {
    const tools = new ToolRegistry();
    for (const tool of registry.tools.values())
      if (!getToolMeta(tool.name)?.mainOnly && !tool.name.startsWith('mcp__')) tools.register(tool);
    // Only the task's own run starts them.
    const parent = task.runtime!;
    // What follows the spread wins over the caller's options, so a sub-agent cannot choose its own
    // tools or confirm flags. `maxTurns` 0 or missing takes the parent's number.
    return new AgentRuntime(context, {
      ...options,
      toolRegistry: tools,
      maxTurns: options.maxTurns || parent.maxTurns,
      systemPrompt: [options.systemPrompt, RESTRICTION].join('\n\n'),
      requireConfirmWrite: task.request.requireConfirmWrite,
      requireConfirmExec: task.request.requireConfirmExec,
      sessionPermissions: parent.sessionPermissions,
      skipAutoRegister: true,
      parent,
    });
  };
}
