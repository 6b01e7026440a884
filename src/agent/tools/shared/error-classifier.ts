/*
 * Sorts a tool's error text into a kind and adds a message, suggestions and, where one is known, a
 * call that may repair the cause. classify walks the table KINDS from the top and lets the first
 * fitting row describe the text. So the order of the rows is part of the logic: a text with
 * phrases of two kinds gets the upper one. Matching uses lower case, while the descriptions work
 * on the text as it came, because paths and package names must keep their spelling.
 */
import { errorMessage, ownValue } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { ToolErrorAnalysis } from '../../../shell/bridge/shared/types';
import { packageOf } from './package-of';

/**
 * Kinds described through plain leave autoFix out altogether, which differs from null.
 */
interface ErrorClassification extends ToolErrorAnalysis {
  /** A call that may repair the cause; null: there is one for this kind, but not without a path. */
  autoFix?: { tool: string; args: Record<string, unknown>; description: string } | null;
}

interface Kind {
  type: ToolErrorAnalysis['type'];
  severity: ToolErrorAnalysis['severity'];
  /** One of them stands in the text; a number as a whole. */
  phrases: readonly string[];
  /** And one of these. */
  also?: readonly string[];
  /**
   * Gets the original text, not the lower-cased one.
   */
  describe(text: string): Omit<ErrorClassification, 'type' | 'severity'>;
}

/**
 * Kept as a string so that several patterns can embed it; it brings their only capturing group,
 * which firstMatch and missingModule read as group 1.
 */
const QUOTED = `['"]([^'"]+)['"]`;
/**
 * From the surest to the loosest: a quoted path after a missing-file phrase, one after a word like
 * path or file, any quoted name with an extension, and at last unquoted text after a colon. That
 * one stops at a full-width bracket, so '目标目录不存在: 归档（设置…' gives 归档 without the hint.
 */
const PATH_PATTERNS = [
  new RegExp(`(?:no such file|file not found|enoent).*?${QUOTED}`, 'i'),
  new RegExp(`\\b(?:path|file|directory)\\s+${QUOTED}`, 'i'),
  /['"]([^'"]+\.[a-z]+)['"]/i,
  // As the agent's own tools say it.
  /(?:not found|不存在)[:：]\s*([^（\n]+)/i,
];
/**
 * The name must stand in quotes; a bare 'ModuleNotFoundError' gives none, and the callers then
 * speak of an unknown module.
 */
const MODULE = new RegExp(`(?:cannot find (?:module|package)|can't resolve|no module named) ${QUOTED}`, 'i');
/**
 * Node's ERR_MODULE_NOT_FOUND doesn't match, because of its underscores.
 */
const IS_PYTHON = /no module named|modulenotfounderror/i;
/** A file of the project's own, by its path or by a short form that its tools know. */
const IS_FILE = /^(?:[./~#]|@\/|[a-z]:|file:)/i;

const firstMatch = (text: string, patterns: readonly RegExp[]): string | null => {
  for (const pattern of patterns) {
    // None of the patterns has the g flag, so exec keeps no position between calls.
    const found = pattern.exec(text)?.[1];
    if (found) return found;
  }
  return null;
};

/** The file that an error text names. */
export const extractPath = (message: string): string | null => firstMatch(message, PATH_PATTERNS);

/** "." for a bare name. Either system's paths may stand in a text. */
function folderOf(path: string): string {
  // The later of the two separators counts, so mixed paths work too.
  const end = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
  if (end < 0) return '.';
  // A root keeps its separator: '/a.txt' gives '/' and 'C:\a.txt' gives 'C:\', since 'C:' alone
  // would mean the current folder of that drive. '/proj/src/a.ts' gives '/proj/src'.
  return path.slice(0, end === 0 || path[end - 1] === ':' ? end + 1 : end);
}

const plain = (message: string, ...suggestions: string[]) => ({ message, suggestions });

function missingFile(text: string): ReturnType<Kind['describe']> {
  const path = extractPath(text);
  // null only without a path, as folderOf gives at least '.' or a root; so autoFix below depends
  // on the path alone.
  const folder = path && folderOf(path);
  return {
    message: `文件/目录不存在: ${path ?? '未知路径'}`,
    suggestions: [
      path ? `检查路径是否正确: ${path}` : '检查文件路径拼写',
      '用 file_list 查看目录内容',
      '用 file_mkdir 先创建目录',
      '如果文件是新创建的，确保先用 file_write 创建',
    ],
    autoFix: folder ? { tool: 'file_list', args: { path: folder }, description: `查看 ${folder} 目录内容` } : null,
  };
}

function syntaxError(text: string): ReturnType<Kind['describe']> {
  // The word boundary keeps 'offline 3' from passing as a line number.
  const line = /\bline (\d+)/i.exec(text)?.[1];
  return plain(
    line ? `语法错误（第 ${line} 行）` : '语法错误',
    '检查括号、引号是否配对',
    '检查逗号、分号是否正确',
    line ? `定位到第 ${line} 行附近检查` : '检查整个文件的语法',
    '用 file_read 读取文件内容确认',
  );
}

/**
 * Python is tried first, then the project's own files, and only what is left counts as an npm
 * package. In another order './utils' would be offered for installation.
 */
function missingModule(text: string): ReturnType<Kind['describe']> {
  const name = MODULE.exec(text)?.[1];
  // Only the part before the first dot is used: 'google.cloud' becomes 'google'.
  if (IS_PYTHON.test(text)) return missingInPython(name?.split('.')[0]);
  if (name && IS_FILE.test(name))
    return {
      ...plain(`找不到模块文件: ${name}`, '检查导入的路径和扩展名', '用 file_list 查看那个目录里有什么'),
      autoFix: null,
    };
  // A path inside a package is cut to the package: 'lodash/fp' is installed as 'lodash'.
  const wanted = name && packageOf(name);
  // Without a name the key packages is absent, and the call is described as installing all
  // dependencies.
  const args = { action: 'install', ...(wanted && { packages: [wanted] }) };
  return {
    message: `模块未安装: ${name ?? '未知模块'}`,
    suggestions: wanted
      ? [`运行 npm install ${wanted}`, '检查 package.json 是否有此依赖', '检查 node_modules 是否完整']
      : ['运行 npm install 安装所有依赖', '检查 package.json'],
    autoFix: {
      tool: 'package_install',
      args,
      description: wanted ? `自动安装 ${wanted}` : '运行 npm install 安装所有依赖',
    },
  };
}

function missingInPython(name: string | undefined): ReturnType<Kind['describe']> {
  // The manager is always named here, since the same tool serves npm packages as well.
  const args = { action: 'install', ...(name && { packages: [name] }), manager: 'pip' };
  return {
    message: `模块未安装: ${name ?? '未知模块'}`,
    suggestions: [
      name ? `用 pip 安装 ${name}（包名可能和导入名不同，例如 yaml 要装 pyyaml）` : '用 pip 安装项目的依赖',
      '检查是不是项目自己的模块，以及运行时所在的目录',
      '检查用的是不是项目的 Python 环境',
    ],
    autoFix: { tool: 'package_install', args, description: name ? `用 pip 安装 ${name}` : '用 pip 安装项目的依赖' },
  };
}

/** The first that fits counts. */
const KINDS: readonly Kind[] = [
  {
    type: 'FILE_NOT_FOUND',
    severity: 'medium',
    phrases: ['no such file', 'file not found', 'does not exist', '不存在', 'enoent'],
    describe: missingFile,
  },
  {
    type: 'PERMISSION_DENIED',
    severity: 'high',
    phrases: ['permission denied', 'eacces', '权限', 'access denied'],
    describe: () =>
      plain(
        '权限不足，无法执行操作',
        '检查文件是否被其他程序占用',
        '尝试以管理员权限运行',
        '检查文件/目录权限设置',
        '如果是 Windows，检查是否需要管理员权限',
      ),
  },
  {
    type: 'SYNTAX_ERROR',
    severity: 'medium',
    phrases: ['syntaxerror', 'syntax error', 'unexpected token', 'unexpected end', 'unexpected identifier', '语法错误'],
    describe: syntaxError,
  },
  {
    type: 'MODULE_NOT_FOUND',
    severity: 'medium',
    phrases: [
      'cannot find module',
      'module not found',
      'err_module_not_found',
      'modulenotfounderror',
      'no module named',
    ],
    describe: missingModule,
  },
  {
    type: 'NETWORK_ERROR',
    severity: 'medium',
    phrases: ['econnrefused', 'enotfound', 'network', 'fetch failed', '网络'],
    // Stands above TIMEOUT, so 'fetch failed: timeout' is told as a network failure.
    describe: () =>
      plain(
        '网络连接失败',
        '检查网络连接是否正常',
        '检查目标地址是否正确',
        '如果是 API 调用，检查 baseUrl 和 apiKey',
        '稍后重试',
      ),
  },
  {
    type: 'TIMEOUT',
    severity: 'medium',
    phrases: ['timeout', 'timed out', '超时'],
    // Stands above RATE_LIMIT, so 'Request timed out (429)' is a timeout.
    describe: () =>
      plain(
        '操作超时',
        '先直接重试（超时多为网络抖动等临时问题，往往一次就好）',
        '检查网络连接是否正常',
        '如果是文件操作，检查文件是否过大',
        '拆分为更小的子任务',
      ),
  },
  {
    type: 'CONFLICT',
    severity: 'high',
    phrases: ['conflict', '冲突', 'eexist'],
    describe: () =>
      plain(
        '文件/分支冲突',
        '检查是否有其他进程在修改同一文件',
        '用 git_status 查看冲突文件',
        '手动解决冲突后重试',
        '如果是文件已存在，检查是否需要先删除',
      ),
  },
  {
    type: 'DISK_FULL',
    severity: 'critical',
    phrases: ['enospc', 'disk full', 'no space left', '磁盘'],
    describe: () =>
      plain(
        '磁盘空间不足',
        '清理磁盘空间',
        '检查是否有大文件可以删除',
        '清理临时文件',
        '检查 node_modules 是否可以重新安装（npm ci）',
      ),
  },
  {
    type: 'JSON_PARSE_ERROR',
    severity: 'medium',
    phrases: ['json'],
    also: ['parse', 'unexpected token', 'invalid', '格式'],
    // 'Invalid JSON body' gets here, with json and invalid both found. 'Unexpected token < in
    // JSON' doesn't, as SYNTAX_ERROR above takes it first.
    describe: () =>
      plain(
        'JSON 格式错误',
        '检查引号是否为双引号',
        '检查末尾是否有逗号',
        '用 JSON.stringify 检查格式',
        '用 file_read 读取原始内容检查',
      ),
  },
  {
    type: 'TYPE_ERROR',
    severity: 'medium',
    phrases: ['typeerror', 'type error', 'is not a function', 'is not defined', 'cannot read propert'],
    // The phrase 'cannot read propert' is cut short on purpose to fit both property and
    // properties.
    describe: () =>
      plain(
        '类型错误（JS 运行时）',
        '检查变量是否已定义',
        '检查函数调用参数是否正确',
        '检查对象属性是否存在',
        '用 file_read 检查相关代码',
      ),
  },
  {
    type: 'RATE_LIMIT',
    severity: 'medium',
    phrases: ['rate limit', 'too many requests', '429', '请求过于频繁'],
    describe: () =>
      plain(
        'API 请求频率限制',
        '等待几秒后重试',
        '减少并发请求数量',
        '检查 API 配额是否充足',
        '如果持续出现，考虑降低请求频率',
      ),
  },
  {
    type: 'UNKNOWN',
    severity: 'low',
    phrases: [''],
    // This row has to fit every text and stay last: above others it would hide them, and without
    // it classify would find no row at all. The error itself, up to 200 characters, serves as the
    // message.
    describe: (text) =>
      plain(cutText(text, 200), '检查错误信息中的具体原因', '用 file_read 读取相关文件', '用 bash 执行诊断命令'),
  },
];

/** What went wrong in a tool's call, judged by its error text alone. */
export function classify(error: unknown): ErrorClassification {
  const text = errorMessage(error);
  const lower = text.toLowerCase();
  const numbers: readonly string[] = lower.match(/\d+/g) ?? [];
  const holds = (phrases: readonly string[]): boolean =>
    phrases.some((phrase) => (/^\d+$/.test(phrase) ? numbers.includes(phrase) : lower.includes(phrase)));
  // The assertion holds because the last row fits whatever comes.
  const { type, severity, describe } = KINDS.find(({ phrases, also }) => holds(phrases) && (!also || holds(also)))!;
  return { type, severity, ...describe(text) };
}

const LABELS = { critical: '🔴 严重', high: '🟠 高', medium: '🟡 中', low: '🟢 低' };

/**
 * A severity without a label is shown as it is.
 */
export const severityLabel = (severity: string): string => ownValue(LABELS, severity) ?? severity;
