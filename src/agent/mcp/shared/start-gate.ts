import { ownValue, recordOf } from '../../../base/data/shared/objects';

/** Tasks start the user's servers without asking: only what runs a package or a script may stand there. */
export const ALLOWED_MCP_COMMANDS = ['npx', 'node', 'deno', 'bun', 'uvx', 'uv', 'python', 'python3', 'py'] as const;

export const INLINE_EXEC_FLAGS: Readonly<Record<string, readonly string[]>> = {
  node: ['-e', '--eval', '-p', '--print'],
  deno: ['eval'],
  bun: ['-e', '--eval'],
  python: ['-c'],
  python3: ['-c'],
  py: ['-c'],
};

/** Each can change how an interpreter, a shell or the dynamic linker behaves. In upper case. */
export const DANGEROUS_ENV_KEYS: ReadonlySet<string> = new Set(
  (
    'NODE_OPTIONS NODE_PATH NODE_EXTRA_CA_CERTS LD_PRELOAD LD_LIBRARY_PATH DYLD_INSERT_LIBRARIES DYLD_LIBRARY_PATH ' +
    'DYLD_FALLBACK_LIBRARY_PATH BASH_ENV ENV CDPATH PYTHONSTARTUP PYTHONPATH PYTHONHOME PERL5OPT PERLIO RUBYOPT RUBYLIB ' +
    'JAVA_TOOL_OPTIONS JDK_JAVA_OPTIONS CLASSPATH COR_ENABLE_PROFILING COMPLUS'
  ).split(' '),
);

/** Further ways to hand code over: short flags in one word, and modules that are their own text. */
const HIDDEN_CODE: Readonly<Record<string, RegExp>> = {
  node: /^(--[\w-]+=)?data:/i,
  deno: /^((--[\w-]+=)?data:|--eval(=|$))/i,
  bun: /^((--[\w-]+=)?data:|-p|--print$|--print=|exec$)/i,
  python: /^-[bBdEhiIOPqRsSuvVx]+c/,
};

/** Programs that `uv` and `npx` can start besides, with what makes them run a text. */
const SHELL_CODE: Readonly<Record<string, RegExp>> = {
  sh: /^-[a-z]*c/,
  bash: /^-[a-z]*c/,
  zsh: /^-[a-z]*c/,
  dash: /^-[a-z]*c/,
  cmd: /^\/[ck]/i,
  powershell: /^[-/](c|e)/i,
  pwsh: /^[-/](c|e)/i,
  perl: /^-\w*e/i,
  ruby: /^-\w*e/,
  tsx: /^(-[ep]|--eval|--print)/,
  'ts-node': /^(-[ep]|--eval|--print)/,
  ipython: /^-c/,
};

interface GateResult {
  ok: boolean;
  /** For the user or the model; only when refused. */
  error?: string;
  hint?: string;
  commandBase: string;
  /** The environment without what could take over the program. */
  safeEnv: Record<string, string>;
  droppedEnvKeys: string[];
}

/** "npx" for `C:\Tools\NPX.CMD`, on every system. */
export function normalizeCommandBase(command: unknown): string {
  const name = String(command).split(/[\\/]/).at(-1)!;
  return name.replace(/\.(exe|cmd|bat)$/i, '').toLowerCase();
}

/** Models write null for what they leave out, and settings that are JSON themselves as what they hold. */
export function textValues(values: unknown): Record<string, string> {
  const given = Object.entries(recordOf(values)).filter(([, value]) => value !== null && value !== undefined);
  return Object.fromEntries(
    given.map(([name, value]) => [name, typeof value === 'object' ? JSON.stringify(value) : String(value)]),
  );
}

export function filterEnv(env: unknown): Pick<GateResult, 'safeEnv' | 'droppedEnvKeys'> {
  const entries = Object.entries(textValues(env));
  const isDangerous = ([key]: [string, string]): boolean => DANGEROUS_ENV_KEYS.has(key.toUpperCase());
  return {
    safeEnv: Object.fromEntries(entries.filter((entry) => !isDangerous(entry))),
    droppedEnvKeys: entries.filter(isDangerous).map(([key]) => key),
  };
}

/** `-e`, `--eval=code` or `-ecode`. */
export function isInlineExecArg(argument: unknown, bannedFlags: readonly string[]): boolean {
  const text = String(argument);
  const named = text.indexOf('=', 1);
  const isShort = text.length > 2 && text[0] === '-' && text[1] !== '-';
  return (
    bannedFlags.includes(text) ||
    (named > 0 && bannedFlags.includes(text.slice(0, named))) ||
    (isShort && bannedFlags.includes(text.slice(0, 2)))
  );
}

/** Whether a stdio server may be stored or started. The file can change between the two, so both ask. */
export function validateStdioServerConfig(config: { command?: unknown; args?: unknown; env?: unknown }): GateResult {
  const { command, args, env } = config;
  const commandBase = normalizeCommandBase(command);
  const result = { commandBase, ...filterEnv(env) };
  if (!(ALLOWED_MCP_COMMANDS as readonly string[]).includes(commandBase))
    return {
      ok: false,
      ...result,
      error: `出于安全考虑，MCP 服务器启动命令只允许：${ALLOWED_MCP_COMMANDS.join(' / ')}。"${command ?? ''}" 已被拒绝。`,
      hint: '绝大多数 MCP 服务器可用 npx（Node 生态）或 uvx（Python 生态）启动',
    };
  const flags = codeFlags(commandBase, Array.isArray(args) ? args.map(String) : []);
  if (!flags) return { ok: true, ...result };
  return {
    ok: false,
    ...result,
    error: `检测到内联执行参数（${flags}）：MCP 服务器必须是独立脚本/包入口，禁止在参数里直接执行代码。`,
    hint: '请改为启动一个实际的服务器脚本或已发布的 MCP 包',
  };
}

/** The flags that hand code to a program, or null where none of the arguments does. */
function codeFlags(program: string, args: string[]): string | null {
  if (program === 'npx') return codeOfNpx(args);
  if (program === 'uv' || program === 'uvx') return codeOfInner(args, args.findIndex(isInterpreter));
  const kind = /^(python[\d.]*|py)$/.test(program) ? 'python' : program;
  const flags = ownValue(INLINE_EXEC_FLAGS, program) ?? ownValue(INLINE_EXEC_FLAGS, kind) ?? [];
  const hidden = ownValue(HIDDEN_CODE, kind) ?? ownValue(SHELL_CODE, kind);
  const found = args.find((argument) => isInlineExecArg(argument, flags) || hidden?.test(argument));
  if (found === undefined)
    return /^(?:bun|deno)$/.test(program) ? codeOfInner(args, args.findIndex(isInterpreter)) : null;
  return flags.length > 0 ? flags.join(' / ') : found;
}

/** Options of `npx` that stand for themselves. Behind any other comes its value, or the package already. */
const STANDS_ALONE =
  /^(?:-[ydqsf]+|--(?:yes|quiet|silent|verbose|force|offline|prefer-\w+|ignore-\w+|workspaces|no(?:-[\w-]+)?)?)$/;

/** What follows the package's name is the server's own, unless the package is an interpreter. */
function codeOfNpx(args: string[]): string | null {
  const takesNext = /^(-p|--package|--registry|--cache|--prefix|-w|--workspace)$/;
  const words = [...args.keys()].filter((at) => !args[at]!.startsWith('-') && !takesNext.test(args[at - 1] ?? ''));
  const isSure = (at: number): boolean => !/^-[^=]*$/.test(args[at - 1] ?? '') || STANDS_ALONE.test(args[at - 1]!);
  const name = words.find(isSure) ?? args.length;
  if (args.slice(0, name).some((argument) => /^(-[a-z]*c|--call(=|$))/i.test(argument))) return '-c / --call';
  const interpreter = words.find((at) => at <= name && isInterpreter(args[at]!));
  return interpreter === undefined ? null : codeOfInner(args, interpreter);
}

const codeOfInner = (args: string[], at: number): string | null =>
  at < 0 ? null : codeFlags(packageName(args[at]!), args.slice(at + 1));

/** "node" for "node@20" and "npm:node". */
const packageName = (word: string): string => normalizeCommandBase(word).replace(/^npm:|(?<=.)@.*$/g, '');

function isInterpreter(word: string): boolean {
  const program = packageName(word);
  return /^(python[\d.]*|py)$/.test(program) || Object.hasOwn({ ...INLINE_EXEC_FLAGS, ...SHELL_CODE }, program);
}
