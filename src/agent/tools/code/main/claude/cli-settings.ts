import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { errorMessage } from '../../../../../base/data/shared/objects';
import { baseOf } from '../../../../../chat/models/shared/address';
import { speaksAnthropic } from '../../../../../chat/models/shared/model-request';
import type { SecurityRule } from '../../../../../shell/bridge/shared/types';
import { guardFromContext } from '../../../../security/main/path-guard';
import { placesOfRule } from '../../../../security/main/rules/meaning';
import { getConfig, getRulesSnapshot } from '../../../../security/main/security';
import { SECRET_PLACES } from '../../../../security/shared/secret-files';
import type { ToolContext } from '../../../main/context';

/** What the CLI does without asking. The web is none of it, since the user's network rules apply there. */
const ALLOWED = ['Read', 'Glob', 'Grep', 'LS', 'TodoWrite'];
const CLI_TOOLS = [...ALLOWED, 'Bash', 'Write', 'Edit', 'MultiEdit', 'NotebookEdit', 'WebFetch', 'WebSearch', 'Task'];
/**
 * What it asks about whatever the user allows it elsewhere: here the rules and copies of the agent's own tools apply. Its
 * commands, too, since a search through the folder shows what is denied. On Windows nobody could judge them: they are for
 * a shell of its own.
 */
const JUDGED = [
  'Write',
  'Edit',
  'NotebookEdit',
  'WebFetch',
  'WebSearch',
  ...(process.platform === 'win32' ? [] : ['Bash']),
];
const SECRET_DATA = [
  'storage.key*',
  'mcp-config.json',
  'data/aiConfig.json',
  'data/agentConfig.json',
  'data/*secret*',
  'data/*key*',
  'data/*password*',
  'data/*Secret*',
  'data/*Key*',
  'data/*Password*',
];

/** An absolute path as the CLI's rules name it: `//usr`, on Windows `//c/Windows`. */
export const rulePath = (path: string): string =>
  `/${path.replaceAll('\\', '/').replace(/^([a-z]):/i, (_, drive: string) => `/${drive.toLowerCase()}`)}`;

interface Permissions {
  deny: string[];
  /** What the CLI asks the permission bridge about, also where it would go ahead by itself. */
  ask: string[];
}

/**
 * The user's rules for files, since the CLI reads its working folder without asking. It puts denials first, whatever
 * their order: those that stand behind a rule that allows are left to the bridge, which knows the order.
 */
function filePermissions(rules: readonly SecurityRule[]): Permissions {
  const permissions: Permissions = { deny: [], ask: [] };
  for (const [tool, operation] of [['Read', 'read'] as const, ['Edit', 'write'] as const]) {
    const fitting = rules.filter(({ enabled, op = 'any' }) => enabled && (op === 'any' || op === operation));
    const firstAllowed = fitting.findIndex(({ action }) => action === 'allow');
    for (const [at, { action, matcher }] of fitting.entries()) {
      if (action === 'allow') continue;
      const isCertain = action === 'deny' && (firstAllowed < 0 || at < firstAllowed);
      const list = isCertain ? permissions.deny : permissions.ask;
      list.push(...placesOfRule(matcher).map((place) => `${tool}(${cliPattern(place)})`));
    }
  }
  return permissions;
}

/** "**" crosses folders only between slashes there. */
function cliPattern(place: string): string {
  const glob = place
    .replaceAll('\\', '/')
    .replace(/^\*\*\/+/, '**/')
    .replace(/^\*\*(?=[^/])/, '**/*')
    .replace(/(?<=[^/])\*\*$/, '*');
  return glob.startsWith('**') ? `//${glob}` : rulePath(glob);
}

export function cliPermissions(context: ToolContext): Permissions & { allow: string[] } {
  const { appDataDir } = context;
  const { deny, ask } = filePermissions(getRulesSnapshot()?.getData().file.rules ?? []);
  const { refused, login, maybe } = SECRET_PLACES;
  const switchedOff = CLI_TOOLS.filter((tool) => getConfig()?.isBuiltinToolDisabled(tool));
  const reads = (places: readonly string[]): string[] => places.map((place) => `Read(//**/${place})`);
  const blocked = [
    ...guardFromContext(context).blockedDirs.map((folder) => `${rulePath(folder)}/**`),
    ...refused.map((place) => `//**/${place}`),
    ...(appDataDir ? SECRET_DATA.map((name) => `${rulePath(appDataDir)}/${name}`) : []),
  ];
  return {
    allow: ALLOWED,
    ask: [...JUDGED, ...ask, ...reads(maybe)],
    // Its searches only leave out what is denied. Who needs a login can have it shown by a command, which asks.
    deny: [...switchedOff, ...blocked.flatMap((path) => [`Read(${path})`, `Edit(${path})`]), ...reads(login), ...deny],
  };
}

const settingsOf = (context: ToolContext) => ({
  permissions: { defaultMode: 'default', ...cliPermissions(context) },
  // Else it first asks its maker about each page, whom many can't reach, and reads none.
  skipWebFetchPreflight: true,
});

/** A file that only this user reads. Throws when it can't be written: without it the CLI would read what is forbidden. */
export function writeSettings(context: ToolContext): string {
  const path = join(tmpdir(), `claude-settings-${process.pid}-${Date.now()}.json`);
  try {
    writeFileSync(path, JSON.stringify(settingsOf(context)), {
      flag: 'wx',
      mode: 0o600,
    });
    return path;
  } catch (error) {
    throw new Error(`Claude Code 没有启动：它的权限设置没能写下（${errorMessage(error)}）`);
  }
}

export function removeSettings(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch (error) {
    console.warn('[ClaudeCode] 临时设置无法删除:', errorMessage(error));
  }
}

/** The task's model, where the CLI can speak with it; else it keeps its own. */
export function cliEnvironment({ apiConfig }: Pick<ToolContext, 'apiConfig'>): NodeJS.ProcessEnv {
  const env = {
    ...process.env,
    // It ends with its answer, and what its sub-agents did in the background would end half done.
    CLAUDE_CODE_DISABLE_BACKGROUND_TASKS: '1',
    // Each command is judged for the folder in which the work began.
    CLAUDE_BASH_MAINTAIN_PROJECT_WORKING_DIR: '1',
  };
  const { apiKey = '', baseUrl = '', model = '' } = apiConfig ?? {};
  const address = baseOf(baseUrl);
  if (!speaksAnthropic(address) && !/^https:\/\/api\.anthropic\.com(?:\/|$)/.test(address)) return env;
  return {
    ...env,
    ...(apiKey && { ANTHROPIC_API_KEY: apiKey, ANTHROPIC_AUTH_TOKEN: apiKey }),
    ANTHROPIC_BASE_URL: address.replace(/\/v1$/, ''),
    ...(model && { ANTHROPIC_MODEL: model }),
  };
}

/** What the CLI has to know of the folder: what a project says of itself comes with its settings, which it doesn't get. */
export function projectNote(folder: string): string {
  const name = ['CLAUDE.md', '.claude/CLAUDE.md'].find((path) => existsSync(join(folder, path)));
  const about = name ? `这个项目的约定写在 ${name} 里，动手之前先读一遍。` : '';
  return `${about}每条命令都从 ${folder} 开始，cd 只在同一条命令里有效。`;
}

const DATA_FILES = {
  transactions: '记账明细（每笔收支：id/type/amount/category/date/note/timestamp）',
  budgets: '各月预算设置（如 {"2026-06": 6000}）',
  customCategories: '自定义记账分类（数组，每项含 type + name）',
  tasks: '任务清单（待办/优先级/截止/重复规则）',
  stickynotes: '便利贴（灵感/碎片信息）',
  studyGoals: '学习目标（进度/打卡）',
  moodRecords: '心情记录历史',
  userData: '用户基础信息（昵称/MBTI/性别等）',
  aiMemories: 'AI 记忆银行（用户的重要信息）',
};

/** Tells the CLI where the user's records lie. Encrypted ones are left out. */
export function dataNote(appDataDir: string | null): string {
  const folder = appDataDir && join(appDataDir, 'data');
  if (!folder || !existsSync(folder)) return '';
  const path = folder.replaceAll('\\', '\\\\');
  const rows = Object.entries(DATA_FILES).map(([key, text]) => `| ${key} | data/${key}.json | ${text} |`);
  return [
    '\n## Lorwen客户端数据（可直接读取）',
    `数据目录：\`${path}\``,
    '你拥有完整的文件读取能力（file_read / bash），可以直接读取以下 JSON 文件获取用户的Lorwen客户端数据：',
    ['| 数据键 | 文件路径 | 说明 |', '|---|---|---|', ...rows].join('\n'),
    `**读取方式**：用 file_read 工具直接读取，路径相对于数据目录。例如读取记账数据：\n- file_read(path="${path}/transactions.json")`,
    `或用 bash 执行：\n- bash(command="cat '${path}/transactions.json'")`,
    '**严禁读取以下文件**（含敏感信息）：\n- aiConfig.json（含 API Key）\n- agentConfig.json（含权限配置）\n- 任何含 secret/key/password 的文件\n',
  ].join('\n\n');
}
