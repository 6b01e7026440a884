import type { JsonRecord } from '../../../../../base/data/shared/objects';
import { withoutMiddle } from '../../../../../base/data/shared/text';
import { type RunResult, runProgram } from '../../../../../base/process/main/run-program';
import type { ToolContext } from '../../../main/context';
import { failure, isFailure, type ToolResult, toolClass } from '../../../main/tool';
import { elapsedText } from '../elapsed-text';
import { projectFolder } from '../project-folder';
import { pythonEnvironment } from '../python-environment';
import {
  ACTIONS,
  type Action,
  buildCommand,
  detectFiles,
  detectManager,
  MANAGERS,
  type Manager,
  refusalOfPackages,
} from './package-command';
import { beginProject, broughtAlong, hasManifest, isOfNode, notInProject } from './project-packages';

const TIMEOUT_MS = 900_000;
const MAX_CAPTURED = 50 * 1024 * 1024; // bytes of each output
const MAX_SHOWN = 3000; // characters
const WITHIN_RANGE =
  '更新不会超出 package.json 写的版本范围，output 里没有变化就是没有更新。要更高的版本，用 install 安装“包名@latest”';
const ACTION_WORDS: Partial<Record<Action, string>> = { install: '安装', uninstall: '卸载', update: '更新' };

export const PackageInstallTool = toolClass({
  name: 'package_install',
  brief: '安装、卸载、更新项目的依赖，自动认出包管理器。',
  description:
    'Install, uninstall, or update project dependencies. Auto-detects package manager (npm/yarn/pnpm/pip/go). Supports version pinning and install scope (dependencies/devDependencies).',
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'Project path (defaults to workspace root)' },
      action: { type: 'string', enum: [...ACTIONS], default: 'install', description: 'Action type' },
      packages: {
        type: 'array',
        items: { type: 'string' },
        description:
          'Package name list. Install supports versioned names (e.g. "lodash@4.17.21"). Uninstall/update use plain names.',
      },
      dev: { type: 'boolean', description: 'Install as devDependencies (default false)' },
      manager: {
        type: 'string',
        enum: [...MANAGERS],
        description: 'Force package manager (overrides auto-detection)',
      },
      global: { type: 'boolean', description: 'Install globally (default false)' },
    },
    required: ['action'],
  },
  check: planOf,
  async implementation(args, context) {
    const plan = planOf(args, context);
    if (isFailure(plan)) return plan;
    const { folder, manager, packages } = plan;
    const { action } = args;
    const command = buildCommand(manager, action, packages, args.dev === true);
    const takeBack = isOfNode(manager) ? beginProject(folder) : () => {};
    const start = performance.now();
    const { code, output } = await run(manager, command, folder, context.abortSignal, action === 'outdated');
    const elapsed = Math.round(performance.now() - start);
    if (code !== 0) takeBack();
    const word = ACTION_WORDS[action];
    if (!word) return { success: code === 0, manager, action, elapsed_ms: elapsed, output: output.trim() };
    return {
      success: code === 0,
      exit_code: code,
      manager,
      action,
      packages,
      command: [manager, ...command].join(' '),
      elapsed_ms: elapsed,
      elapsed_human: elapsedText(elapsed),
      message: code === 0 ? `${word}完成` : `操作可能失败（退出码 ${code}）`,
      output: withoutMiddle(output.trim(), MAX_SHOWN),
      ...(action === 'update' && isOfNode(manager) && { hint: WITHIN_RANGE }),
    };
  },
});

interface Plan {
  folder: string;
  manager: Manager;
  packages: string[];
}

function planOf(args: JsonRecord, context: ToolContext): Plan | ToolResult {
  const folder = projectFolder(context, args.path);
  if (args.global)
    return failure('package_install 只管项目里的依赖，不做全局安装', {
      hint: '确实需要全局安装时，请用 bash 运行安装命令，由用户确认',
    });
  const packages = (args.packages ?? []) as string[];
  const manager = (args.manager as Manager | null | undefined) ?? detectManager(folder);
  const refusal = refusalOfPackages(packages, manager);
  if (refusal) return { success: false, ...refusal };
  if (!manager)
    return failure('无法检测包管理器', {
      hint: '请用 manager 参数指定 (npm/yarn/pnpm/pip/go)',
      detected_files: detectFiles(folder),
    });
  // `go get` without a name would end well, and remove nothing.
  if (args.action === 'uninstall' && packages.length === 0) return failure('没有说明要卸载哪些包');
  if (isOfNode(manager) && !hasManifest(folder) && !(args.action === 'install' && packages.length))
    return failure(`这个文件夹里没有 package.json，没有可以${ACTION_WORDS[args.action as Action] ?? '查看'}的依赖`);
  // Managers end well when there is nothing to remove or to update.
  const unknown =
    args.action === 'uninstall' || args.action === 'update' ? notInProject(folder, manager, packages) : [];
  if (unknown.length > 0) return failure(`项目里没有装 ${unknown.join('、')}，请检查名字`);
  const brought = args.action === 'uninstall' && isOfNode(manager) ? broughtAlong(folder, packages) : [];
  if (brought.length > 0)
    return failure(`package.json 里没有 ${brought.join('、')}：多半是别的包带进来的，不能单独卸载`);
  return { folder, manager, packages };
}

async function run(
  manager: Manager,
  args: string[],
  cwd: string,
  signal: AbortSignal,
  isReport: boolean,
): Promise<{ code: number; output: string }> {
  const env = manager === 'pip' ? { ...process.env, ...pythonEnvironment(cwd) } : process.env;
  const options = { cwd, env, signal, timeoutMs: TIMEOUT_MS, maxBytes: MAX_CAPTURED };
  const isMissing = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === 'ENOENT';
  let result: RunResult;
  try {
    result = await runProgram(manager, args, options).catch((error) => {
      // Many Macs know it by this name alone.
      if (manager === 'pip' && isMissing(error)) return runProgram('pip3', args, options);
      throw error;
    });
  } catch (error) {
    return { code: 1, output: isMissing(error) ? `没有找到 ${manager}，可能还没有安装` : String(error) };
  }
  const { out, err, timedOut } = result;
  const code = timedOut ? 1 : (result.code ?? 1);
  // pip ends well when there was nothing to remove.
  const isGone = manager === 'pip' && /^WARNING: Skipping .* as it is not installed/m.test(err);
  if ((code === 0 && !isGone) || (isReport && code === 1 && isOutdatedReport(out, err)))
    return { code: 0, output: out };
  return {
    code: code || 1,
    output: [out, err, timedOut && `超过 ${elapsedText(TIMEOUT_MS)}，已停止`].filter(Boolean).join('\n'),
  };
}

/** npm, pnpm and yarn end with 1 exactly when something is outdated. */
const isOutdatedReport = (out: string, err: string): boolean =>
  out.trim() !== '' && !out.includes('ERR_PNPM') && !/^error /m.test(err);
