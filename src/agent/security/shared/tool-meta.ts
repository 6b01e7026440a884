import { ownValue } from '../../../base/data/shared/objects';
import type { Risk, ToolCategory } from '../../../shell/bridge/shared/types';

/** What is known of a tool without running it. */
interface ToolMeta extends ToolFlags {
  /** What the user is asked for when it is called. */
  category: ToolCategory;
  risk: Risk;
  /** Why the user is asked, on the confirmation card. */
  reason: string;
  /** How pages call the tool; without one they show its name. */
  label?: string;
}

interface ToolFlags {
  /** Tells of files without a look into them. */
  onlyNames?: true;
  /** Only reads and keeps no state: may run beside its like. */
  parallelSafe?: true;
  /** A successful result may be given again for the same call. */
  cacheable?: true;
  /** A successful call makes kept results worthless. The registry itself keeps them only while nothing but reading is done. */
  invalidatesCache?: true;
  /** Old results may leave the model's context: the tool gives them again. */
  clearable?: true;
  /** Never given to a sub-agent. */
  mainOnly?: true;
  /** Not offered where nobody can answer a question. */
  needsUser?: true;
}

type Class = Pick<ToolMeta, 'category' | 'risk' | 'reason'>;

const READ: Class = { category: 'read', risk: 'low', reason: '只读操作，不会修改任何数据' };
const MEMORY = (reason: string): Class => ({ category: 'memory', risk: 'low', reason });
const DELETE: Class = {
  category: 'delete',
  risk: 'high',
  reason: '会把文件或文件夹移入系统回收站；没有回收站可用时会永久删除',
};
const NETWORK: Class = { category: 'network', risk: 'low', reason: '从外部获取信息，不修改本地数据' };
const EXTERNAL: Class = {
  category: 'external',
  risk: 'medium',
  reason: '委托给外部执行器，可能执行多种操作，请确认任务范围',
};
const WRITE: Class = { category: 'write', risk: 'medium', reason: '会修改或创建文件' };
const EXEC: Class = { category: 'exec', risk: 'medium', reason: '会执行终端命令' };
const PINS = MEMORY('管理Lorwen的长期记忆档案，不影响工作区文件');

const onlyNames = true;
const parallelSafe = true;
const cacheable = true;
const invalidatesCache = true;
const clearable = true;
const mainOnly = true;
const needsUser = true;

/**
 * Every built-in tool but `ask_user`, in the order of the security centre's list, and some of the second names that skills
 * and the coding CLI have for them.
 */
const ROWS: Record<string, ToolMeta> = {
  file_read: { ...READ, label: '读取文件', parallelSafe, cacheable, clearable },
  read: { ...READ, parallelSafe, clearable },
  file_list: { ...READ, label: '查看目录', onlyNames, parallelSafe, clearable },
  list: { ...READ, onlyNames, parallelSafe, clearable },
  file_search: { ...READ, label: '搜索内容', parallelSafe, cacheable, clearable },
  search: { ...READ, parallelSafe, clearable },
  glob: { ...READ, label: '搜索文件', onlyNames, parallelSafe, cacheable, clearable },
  grep: { ...READ, label: '正则搜索', parallelSafe, cacheable, clearable },
  file_stat: { ...READ, label: '查看文件信息', onlyNames, parallelSafe, cacheable },
  stat: { ...READ, onlyNames, parallelSafe },
  read_app_data: { ...READ, label: '查看记录', parallelSafe, mainOnly },
  list_app_data_keys: { ...READ, label: '查看有哪些记录', parallelSafe, mainOnly },
  git_status: { ...READ, label: '查看 Git 状态', parallelSafe, clearable },
  git_diff: { ...READ, label: '查看 Git 改动', parallelSafe, clearable },
  json_query: { ...READ, label: '查询数据', parallelSafe, clearable },
  file_compare: { ...READ, label: '比较文件', parallelSafe, clearable },
  dep_tree: { ...READ, label: '查看依赖', parallelSafe, clearable },
  analyze_error: { ...READ, label: '分析报错', parallelSafe },
  code_review: { ...READ, label: '审查代码', parallelSafe },
  plan: { ...READ, label: '制定计划' },
  read_memory: { ...READ, label: '查看记忆', parallelSafe },
  search_memory: { ...READ, label: '搜索记忆', parallelSafe },
  recall_experience: { ...READ, label: '查阅经验', parallelSafe },
  current_status: { ...READ, label: '查看当前状态', parallelSafe },
  notify: { ...READ, label: '发送桌面通知' },
  pin_memory: { ...PINS, label: '存入永久记忆' },
  unpin_memory: { ...PINS, label: '删除永久记忆' },
  record_experience: { ...MEMORY('写入Lorwen的经验库档案（做事方法），不影响工作区文件'), label: '记录经验' },
  jian_update_status: { ...MEMORY('更新笺（jian.md）的执行状态记录，不影响工作区数据'), label: '更新笺' },
  todo_write: { ...MEMORY('更新任务计划列表（进度展示），不修改工作区数据'), label: '更新任务计划' },
  job_memory_append: { ...MEMORY('写入本定时任务的专属记忆（避免下次重复推荐），不影响工作区文件'), label: '记下进展' },
  write_app_data: {
    label: '修改任务清单',
    category: 'appdata',
    risk: 'medium',
    reason: '白名单写入客户端任务清单（新增/规划待办），不涉及删除与其他数据集，操作已记入审计日志',
    invalidatesCache,
  },
  file_delete: { ...DELETE, label: '删除文件', mainOnly },
  delete: DELETE,
  web_search: { ...NETWORK, label: '网络搜索', parallelSafe, clearable },
  web_fetch: { ...NETWORK, label: '抓取网页', parallelSafe, clearable },
  http_request: { ...NETWORK, label: '联网请求', mainOnly },
  use_skill: { ...NETWORK, label: '加载技能' },
  skill: NETWORK,
  run_subagent: { ...EXTERNAL, label: '分派子任务', mainOnly },
  subagent: EXTERNAL,
  task: EXTERNAL,
  run_workflow: { ...EXTERNAL, label: '运行工作流', mainOnly, needsUser },
  claude_code: { ...EXTERNAL, label: 'Claude Code', mainOnly },
  file_write: { ...WRITE, label: '写入文件', invalidatesCache, clearable },
  write: WRITE,
  file_edit: { ...WRITE, label: '编辑文件', invalidatesCache, clearable },
  edit: WRITE,
  multiedit: WRITE,
  search_replace: { ...WRITE, label: '替换文字', clearable },
  file_mkdir: { ...WRITE, label: '新建文件夹' },
  mkdir: WRITE,
  file_move: { ...WRITE, label: '移动文件' },
  move: WRITE,
  create_skill: { ...WRITE, label: '创建技能' },
  save_memory: { ...WRITE, label: '记住' },
  bash: { ...EXEC, label: '执行命令', invalidatesCache, clearable, mainOnly },
  command: EXEC,
  run_tests: { ...EXEC, label: '跑测试' },
  package_install: { ...EXEC, label: '安装依赖', mainOnly },
  automation: { label: '定时任务', category: 'automation', risk: 'medium', reason: '定时任务操作' },
  mcp_manage: {
    label: 'MCP 服务',
    category: 'high_exec',
    risk: 'high',
    reason: '修改 MCP 服务器配置可能引入外部工具或泄露数据',
    mainOnly,
  },
  terminal: {
    label: '终端',
    category: 'terminal',
    risk: 'medium',
    reason: '终端会话操作',
    clearable,
    mainOnly,
    needsUser,
  },
  browser: { label: '浏览器', category: 'browser', risk: 'medium', reason: '浏览器操作', mainOnly, needsUser },
};

export const TOOL_META: ReadonlyMap<string, ToolMeta> = new Map(Object.entries(ROWS));

/** Under these names skills and the coding CLI mean ours. */
const SECOND_NAMES: Readonly<Record<string, string>> = {
  read: 'file_read',
  list: 'file_list',
  ls: 'file_list',
  search: 'file_search',
  stat: 'file_stat',
  delete: 'file_delete',
  write: 'file_write',
  edit: 'file_edit',
  multiedit: 'file_edit',
  notebookedit: 'file_edit',
  mkdir: 'file_mkdir',
  move: 'file_move',
  command: 'bash',
  websearch: 'web_search',
  webfetch: 'web_fetch',
  skill: 'use_skill',
  subagent: 'run_subagent',
  task: 'run_subagent',
};

/** The name of the tool that a name means, in any letter case. */
export function ownToolName(name: string): string {
  const known = name.toLowerCase();
  return ownValue(SECOND_NAMES, known) ?? known;
}

/** Names count in any letter case; null for MCP tools, `ask_user` and names that nobody knows. */
export function getToolMeta(name: string): ToolMeta | null {
  return TOOL_META.get(name.toLowerCase()) ?? null;
}

const namesWhere = (fits: (meta: ToolMeta) => boolean): ReadonlySet<string> =>
  new Set([...TOOL_META].filter(([, meta]) => fits(meta)).map(([name]) => name));

export function buildCategorySet(category: ToolCategory): ReadonlySet<string> {
  return namesWhere((meta) => meta.category === category);
}

export function buildFlagSet(flag: keyof ToolFlags): ReadonlySet<string> {
  return namesWhere((meta) => meta[flag] === true);
}
