/*
 * Runs a project's tests for the model and reports how they went. `planned` checks the arguments
 * and yields a command with its folder, or a failure; it serves as the tool's `check` and is
 * called again when the tool runs. `report` then times `runCommand`, has the output counted and
 * builds the answer. A timeout or a missing program comes back as a result with a null exit code
 * and a note, while other errors are thrown.
 */
import { stripVTControlCharacters } from 'node:util';
import { errorMessage, type JsonRecord } from '../../../../../base/data/shared/objects';
import { withoutMiddle } from '../../../../../base/data/shared/text';
import { type RunResult, runProgram } from '../../../../../base/process/main/run-program';
import type { ToolContext } from '../../../main/context';
import { failure, isFailure, type ToolResult, toolClass } from '../../../main/tool';
import { elapsedText } from '../elapsed-text';
import { projectFolder } from '../project-folder';
import { pythonEnvironment } from '../python-environment';
import { parseTestOutput } from './parse-test-output';
import { parseCustomCommand, validateArg, validateTestFile } from './test-arguments';
import { detectProjectFiles, detectTestCommand, NO_DOWNLOADS, type TestCommand } from './test-command';

const DEFAULT_TIMEOUT_MS = 600_000;
const MAX_TIMEOUT_MS = 3_600_000;
const MAX_CAPTURED = 50 * 1024 * 1024; // bytes of each output
/**
 * Applies to the answer alone: the tests are counted in the whole captured output before its
 * middle is cut out.
 */
const MAX_SHOWN = 5000; // characters

export const TestRunnerTool = toolClass({
  name: 'run_tests',
  brief: '运行项目的测试，自动认出框架。test_file 和 test_name 只跑一部分。',
  description:
    'Run the project test suite. Auto-detects project type (Node/Python/Java/Go) and test framework, executes corresponding test commands. Supports specifying test files, filtering by test name, and coverage reports.',
  inputSchema: {
    type: 'object',
    properties: {
      path: {
        type: 'string',
        description: 'Project path (defaults to workspace root, must stay inside workspace)',
      },
      test_file: {
        type: 'string',
        description:
          'Run a specific test file (relative to project path). 不允许以 - 开头，不允许引号与 shell 元字符。',
      },
      test_name: {
        type: 'string',
        description:
          'Filter tests by name (substring recommended). 安全限制：不允许引号与 shell 元字符（含 ( ) | $），复杂正则可能被拒，建议用简单子串。',
      },
      coverage: { type: 'boolean', description: 'Generate coverage report (default false)' },
      command: {
        type: 'string',
        description:
          'Custom test command (overrides auto-detection). 仅允许白名单测试命令：npx jest/vitest/mocha、npm/yarn/pnpm test、pytest、go test、mvn test。禁止引号、shell 元字符与代码加载类 flag（--config/--globalSetup/--require/-p/-exec 等）；带空格的测试名请用 test_name 参数。',
      },
      timeout: { type: 'number', description: 'Timeout in milliseconds (default 600000 = 10 minutes)' },
    },
  },
  check: planned,
  async implementation(args, context) {
    const plan = planned(args, context);
    if (isFailure(plan)) return plan;
    const { command, folder } = plan;
    // A missing, zero or negative timeout gives the default of ten minutes, and a larger one than
    // an hour is cut: 7,200,000 becomes 3,600,000.
    const wanted = args.timeout ?? 0;
    const timeoutMs = wanted > 0 ? Math.min(wanted, MAX_TIMEOUT_MS) : DEFAULT_TIMEOUT_MS;
    return report(command, folder, timeoutMs, context.abortSignal);
  },
});

/**
 * Null and a missing field mean the same, since a model may send either.
 */
interface TestArguments {
  path?: string | null;
  test_file?: string | null;
  test_name?: string | null;
  coverage?: boolean | null;
  command?: string | null;
}

/**
 * File and name are checked even when `command` is given, although only detection uses them. The
 * check for "@" comes after both ways have met, because "@" is an allowed character in a command,
 * a file and a name alike. It lowers the program's name since `parseCustomCommand` keeps the
 * letter case it was given.
 */
function planned(args: TestArguments, context: ToolContext): { command: TestCommand; folder: string } | ToolResult {
  const folder = projectFolder(context, args.path);
  const choice = { file: args.test_file ?? '', name: args.test_name ?? '', coverage: args.coverage === true };
  const refusal = validateTestFile(choice.file) ?? validateArg(choice.name, 'test_name');
  if (refusal) return failure(refusal);
  // A command of blanks is still a command: it goes to the parser and is refused as empty, with no
  // fallback to detection.
  const command = args.command ? parseCustomCommand(args.command) : detectTestCommand(folder, choice);
  if (!command)
    return failure('无法检测到测试框架。可用 command 参数指定白名单内的测试命令（如 "npx jest"）。', {
      hint: '支持的框架: npm test (Jest/Vitest/Mocha), pytest (Python), go test (Go), mvn test (Java)',
      detected_files: detectProjectFiles(folder),
    });
  if ('refusal' in command)
    return failure(command.refusal, {
      hint: '建议留空 command，改用 test_file / test_name / coverage 结构化参数；或仅传白名单命令本体（如 "npx jest --coverage"）。',
    });
  // It would read more arguments from that file, which nobody has checked.
  if (command.program.toLowerCase() === 'pytest' && command.args.some((arg) => arg.startsWith('@')))
    return failure('pytest 的参数被安全策略拒绝：不允许以 "@" 开头（它会从文件里读取更多参数）');
  return { command, folder };
}

async function report(
  command: TestCommand,
  folder: string,
  timeoutMs: number,
  signal: AbortSignal,
): Promise<JsonRecord> {
  const start = performance.now();
  const { code, out, err, note } = await runCommand(command, folder, timeoutMs, signal);
  const elapsed = Math.round(performance.now() - start);
  // Colour codes would stand between the words and numbers that the counting looks for, so they go
  // first. An empty stream adds no blank line.
  const output = stripVTControlCharacters([out, err].filter(Boolean).join('\n'));
  const counts = parseTestOutput(output);
  // Runners may exit with 0 when a filter matches nothing, which must not pass for success. A
  // count of null means that the output was not understood; then the exit code alone decides.
  const isNothing = code === 0 && counts.tests_passed === 0 && !counts.tests_failed;
  // `command` is built from `args`, not from `runs`, so the model does not see the flags that were
  // added for it.
  return {
    success: code === 0 && !isNothing,
    ...(isNothing && { error: '一个测试都没有运行：没有测试符合要求，请检查 test_name 和 test_file' }),
    exit_code: code,
    command: [command.program, ...command.args].join(' '),
    elapsed_ms: elapsed,
    elapsed_human: elapsedText(elapsed),
    ...counts,
    raw_output: withoutMiddle(output, MAX_SHOWN),
    ...(note && { note }),
  };
}

async function runCommand(
  { program, args, runs, env, note }: TestCommand,
  cwd: string,
  timeoutMs: number,
  signal: AbortSignal,
): Promise<Pick<RunResult, 'code' | 'out' | 'err'> & { note?: string }> {
  // Matters for a command the model wrote, which has no `runs`: "npx jest" becomes `npx
  // --no-install jest`. Detected npx commands bring the flag in their `runs`.
  const given = program.toLowerCase() === 'npx' ? ['--no-install', ...args] : args;
  try {
    // In `env` the later entry wins: the process's own variables, then the ban on downloads, then
    // Python's for pytest, then the command's.
    const result = await runProgram(program, runs ?? given, {
      cwd,
      timeoutMs,
      signal,
      maxBytes: MAX_CAPTURED,
      env: { ...process.env, ...NO_DOWNLOADS, ...(program === 'pytest' && pythonEnvironment(cwd)), ...env },
    });
    const late = `测试运行超过 ${elapsedText(timeoutMs)}，已停止`;
    // The null code keeps a stopped run from counting as a success, whatever the program returned.
    // Output up to then stays, and the note on the timeout replaces the command's own.
    return result.timedOut ? { ...result, code: null, note: late } : { ...result, note };
  } catch (error) {
    // The program could not be started because it was not found. That is told as a note, so the
    // model can act on it.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT')
      return { code: null, out: '', err: '', note: `没有找到 ${program}，可能还没有安装` };
    throw new Error(`测试执行失败 (${program}): ${errorMessage(error)}`);
  }
}
