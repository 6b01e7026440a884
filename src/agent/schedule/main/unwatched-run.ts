import type { AgentRunResult } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import { AgentRuntime } from '../../loop/main/agent-runtime';
import { ListAppDataKeysTool, ReadAppDataTool } from '../../memory/main/app-data/read-app-data-tools';
import { WriteAppDataTool } from '../../memory/main/app-data/write-app-data-tool';
import { FileListTool } from '../../tools/files/main/file-list-tool';
import { FileReadTool } from '../../tools/files/main/file-read-tool';
import { FileSearchTool } from '../../tools/files/main/file-search-tool';
import { GlobTool } from '../../tools/files/main/glob-tool';
import { GrepTool } from '../../tools/files/main/grep-tool';
import { ToolRegistry } from '../../tools/main/registry';
import type { AgentRuntimeOptions } from '../../tools/main/runtime';
import type { Tool } from '../../tools/main/tool';
import { NotifyTool } from '../../tools/task/main/notify-tool';

const TIMEOUT_MS = 300_000;

/** `whole`: the body, where a notice has no room for all of it. */
export type Notify = (title: string, body?: string, whole?: string) => void;

/** Nobody can be asked, and what is read here must not leave the computer: no web, no commands, no changed files. */
const TOOLS = [
  FileReadTool,
  FileListTool,
  FileSearchTool,
  GlobTool,
  GrepTool,
  NotifyTool,
  ReadAppDataTool,
  ListAppDataKeysTool,
  WriteAppDataTool,
];

interface UnwatchedRun extends Pick<AgentRuntimeOptions, 'apiConfig' | 'maxTurns' | 'workDir' | 'systemPrompt'> {
  prompt: string;
  /** Besides those that every such run has. */
  tools: readonly Tool[];
  notify: Notify;
}

/** Lets the agent work while nobody watches. Its notices go out at once. */
export function runUnwatched(
  context: MainContext,
  { prompt, tools, notify, ...options }: UnwatchedRun,
): Promise<AgentRunResult> {
  const toolRegistry = new ToolRegistry();
  for (const UsualTool of TOOLS) toolRegistry.register(new UsualTool());
  for (const tool of tools) toolRegistry.register(tool);
  const runtime = new AgentRuntime(context, {
    ...options,
    toolRegistry,
    timeout: TIMEOUT_MS,
    headlessAutoDeny: true,
    onProgress: (event) => {
      if (event.type === 'notify') notify(event.title, event.body, event.whole);
    },
  });
  return runtime.run(prompt);
}
