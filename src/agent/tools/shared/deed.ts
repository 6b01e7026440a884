/*
 * Puts a tool call into a short Chinese phrase for the user, or gives null where there is nothing
 * to tell. deedOf looks the tool up in a table of phrase makers, which pick what they name from
 * the raw arguments. These come from a model, so the helpers cope with missing values and other
 * names for the same argument. Tools outside the table are told by their name, unless they are
 * known ones that need no phrase.
 */
import { type JsonRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { getToolMeta, ownToolName } from '../../security/shared/tool-meta';
import { referenceIn } from './page-reference';

/** What is named in a sentence stands there in full up to this. */
export const MAX_NAME = 40;

/**
 * The first value that is neither missing nor empty; 0 and false count as values.
 */
const text = (...values: unknown[]): string => String(values.find((value) => value != null && value !== '') ?? '');
const named = (...values: unknown[]): string => `「${cutText(text(...values).trim(), MAX_NAME, '…')}」`;
const fileOf = ({ file_path, path }: JsonRecord): string => text(file_path, path);
/**
 * Cuts off the last part with its separators: 'a/b.txt' and 'a/b/' both give 'a', and a bare name
 * has no folder left.
 */
const folderOf = (path: string): string => path.replace(/[\\/]?[^\\/]+[\\/]*$/, '');

/** Whether it only tells what it would do. */
export const isDryRun = ({ dry_run, count_only }: JsonRecord): boolean => dry_run === true || count_only === true;

type Deed = (args: JsonRecord) => string | null;

const PACKAGES: Readonly<Record<string, string>> = { install: '安装', uninstall: '卸载', update: '更新' };
const run: Deed = ({ command }) => `运行命令${named(command)}`;

const DEEDS: Readonly<Record<string, Deed>> = {
  file_write: (args) => `写入 ${fileOf(args)}`,
  file_edit: (args) => `修改 ${fileOf(args)}`,
  file_delete: (args) => (isDryRun(args) ? null : `删除 ${text(args.path, args.file_path)}`),
  file_mkdir: (args) => `新建文件夹 ${fileOf(args)}`,
  file_move(args) {
    const [source, destination] = [text(args.source), text(args.destination)];
    // 'src/a.ts' to 'src/b.ts' is a renaming. Moving 'a.ts' to 'old/' finds no folder on either
    // side, so only the closing slash shows that it is a move.
    const isRenamed = folderOf(source) === folderOf(destination) && !/[\\/]$/.test(destination);
    return `把 ${source} ${isRenamed ? '改名为' : '移到'} ${destination}`;
  },
  search_replace: (args) => (isDryRun(args) ? null : `把${named(args.search)}换成${named(args.replace)}`),
  bash: run,
  run_tests: () => '跑测试',
  // An unknown action is told as an installation, and without a list of packages the phrase speaks
  // of the dependencies.
  package_install: ({ action, packages }) =>
    `${PACKAGES[text(action)] ?? '安装'}${Array.isArray(packages) ? ` ${packages.join('、')}` : '依赖'}`,
  terminal(args) {
    // A command started in a terminal reads like one for bash.
    if (args.action === 'spawn') return run(args);
    return args.action === 'write' ? '在终端里输入' : null;
  },
  browser({ action, text: label, selector, input, value, key }) {
    // A reference tells the user nothing.
    const words = referenceIn({ text: label }) === undefined && label;
    // The label comes first, then the selector; if both are references or missing, the phrase
    // names no target.
    const place = words || (referenceIn({ selector }) === undefined && selector);
    const target = place ? named(place) : '';
    if (action === 'click') return target ? `点击网页上的${target}` : '在网页上点击';
    if (action === 'type') return `在网页${target && `的${target}`}里填${named(input)}`;
    if (action === 'select') return `在网页${target && `的${target}`}里选${named(value)}`;
    if (action === 'press_key') return `在网页上按 ${key} 键`;
    return action === 'evaluate' ? '在网页里运行脚本' : null;
  },
  http_request({ method, url }) {
    // A missing method passes as a reading one, like GET and HEAD, and is not told.
    if (/^(?:get|head)?$/i.test(text(method))) return null;
    return `${/^delete$/i.test(text(method)) ? '删除' : '把内容发到'} ${url}`;
  },
  automation({ action, job }) {
    if (action === 'create') return `新建定时任务${named(recordOf(job).name)}`;
    return action === 'delete' ? '删除定时任务' : null;
  },
  write_app_data: () => '改动待办清单',
  create_skill: ({ skill_name }) => `创建技能${named(skill_name)}`,
  save_memory: ({ name, content }) => `记住${named(name, content)}`,
  // Any action whose name contains list or status counts as looking around.
  mcp_manage: ({ action, server_name }) =>
    /list|status/.test(text(action)) ? null : `改动 MCP 服务${server_name ? named(server_name) : ''}`,
  run_subagent: () => '分派子任务',
  run_workflow: () => '分派一组子任务',
  claude_code: () => '交给超级工具',
};

/** What a call is to do, in words for its user. null: it only looks around, or keeps Lorwen's own notes. */
export function deedOf(tool: string, args: JsonRecord): string | null {
  // The name as called comes first, then what ownToolName makes of it.
  const known = ownValue(DEEDS, tool.toLowerCase()) ?? ownValue(DEEDS, ownToolName(tool));
  if (known) return known(args);
  // The server ends at the first double underscore after it: 'mcp__a__b__c' is server a with tool
  // b__c.
  const [, server, name] = /^mcp__(.+?)__(.+)$/is.exec(tool) ?? [];
  if (server) return `使用 ${server} 的 ${name}`;
  // A tool with metadata but no phrase above stays silent; a wholly unknown one is told by name.
  return getToolMeta(tool) || tool === 'ask_user' ? null : `使用 ${tool}`;
}
