import { errorMessage } from '../../../../../base/data/shared/objects';
import { cutText } from '../../../../../base/data/shared/text';
import { type Child, startChild } from '../../../../../base/process/main/start-child';
import { guardedPath } from '../../../main/guarded-path';
import { toolClass } from '../../../main/tool';
import { type CliLimits, CliRun, notStarted } from './cli-run';
import { cliEnvironment, dataNote, projectNote, removeSettings, writeSettings } from './cli-settings';
import { findClaudeCli } from './find-claude';

export interface ClaudeCodeOptions extends CliLimits {
  /** Instead of the installed one. */
  cliPath?: string;
  cliArgs?: string[];
}

/** A project's own settings would run programs unasked, and could send the key of the user's model anywhere. */
const STREAM_ARGS = [
  '--output-format',
  'stream-json',
  '--verbose',
  '--input-format',
  'stream-json',
  '--permission-prompt-tool',
  'stdio',
  '--setting-sources',
  'user',
];

/** Windows refuses a file that is no program at once. */
function start(...call: Parameters<typeof startChild>): Child {
  try {
    return startChild(...call);
  } catch (error) {
    throw notStarted(errorMessage(error));
  }
}

export const ClaudeCodeTool = toolClass((options: ClaudeCodeOptions = {}) => ({
  name: 'claude_code',
  description:
    'Invoke Claude Code CLI to execute complex tasks. Has full tool capabilities: file editing, regex search, web search, web fetching, sub-agents, MCP extensions, etc. Best for complex coding and file operation tasks. SECURITY: runs with per-action permission bridging (--permission-prompt-tool stdio) — dangerous operations (file writes, shell commands, etc.) each show the user a Lorwen confirmation card before executing; read-only operations are auto-approved. Lorwen also shows a permission-delegation confirmation card before launch. Pass a complete, explicit task description.',
  inputSchema: {
    type: 'object',
    properties: {
      prompt: { type: 'string', description: 'Task description to execute' },
      work_dir: { type: 'string', description: 'Working directory (defaults to current workspace)' },
      system_prompt: { type: 'string', description: 'Optional system prompt to append' },
    },
    required: ['prompt'],
  },
  faultIn: ({ prompt }) => (String(prompt).trim() ? null : 'prompt 不能为空'),
  check: ({ work_dir }, context) => guardedPath(context, work_dir || '.', 'write'),
  async implementation({ prompt, work_dir, system_prompt }, context) {
    const cwd = guardedPath(context, work_dir || '.', 'write');
    const cli = options.cliPath ? { path: options.cliPath, args: [] } : await findClaudeCli();
    context.abortSignal.throwIfAborted();
    const systemPrompt = [system_prompt, dataNote(context.appDataDir), projectNote(cwd)].filter(Boolean).join('\n\n');
    const settings = writeSettings(context);
    const args = [
      ...cli.args,
      ...(options.cliArgs ?? STREAM_ARGS),
      '--settings',
      settings,
      ...(systemPrompt ? ['--append-system-prompt', systemPrompt] : []),
    ];
    const isScript = /\.(?:cmd|bat)$/i.test(cli.path);
    const launch = [`参数: ${JSON.stringify(args)}`, `shell: ${isScript} | isExe: ${!isScript}`];
    console.info('[ClaudeCode] 启动:', cli.path, ...launch, cwd, prompt.length, cutText(prompt, 80));
    try {
      const child = start(cli.path, args, { cwd, env: cliEnvironment(context) });
      return await new CliRun(child, context, options, cwd).finish(prompt, launch);
    } finally {
      removeSettings(settings);
    }
  },
}));
