import { sizeText } from '../../../base/data/shared/numbers';
import { type JsonRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { getToolMeta } from './tool-meta';

/** How pages show a tool's calls. What is missing shows nothing, or what holds for every tool. */
export interface ToolCard {
  /** Behind the name, in the head of its card. */
  main?: (args: JsonRecord) => string;
  /** The call. */
  input?: (args: JsonRecord) => View[];
  /** Its result. */
  output?: (data: unknown) => View[];
  /** One line in the status panel: of a call, then of its successful result. */
  state?: (args: JsonRecord, data?: unknown) => string;
  /** What a task is told of it when it goes on without an archive; `result` is its text, maybe "". */
  done?: (args: JsonRecord, result: string) => string;
}

export type View =
  | { line: string; tone?: 'ok' | 'warn' | 'fail' }
  | { code: string; language: string; numbered?: true }
  | { before: string; after: string } // side by side
  | { hits: { file: string; line?: number; text: string }[] };

const COMMAND_LENGTH = 60;
const MAX_RESULT = 1000;

/** A text of a finished call, as a task is told of it. */
export const resultText = (value: string): string => cutText(value, MAX_RESULT, '\n...（内容已截断）');

const text = (...values: unknown[]): string => String(values.find((value) => value != null && value !== '') ?? '');
const listed = (value: unknown, unit: string): string | undefined =>
  Array.isArray(value) ? `${value.length} ${unit}` : undefined;
const sizeOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value ? sizeText(value.length, true) : undefined;
const fileOf = ({ path, file_path }: JsonRecord): string => text(path, file_path);

/** A line of a call, and one of its result; without a better one that is "完成". */
const state =
  (ofCall: (args: JsonRecord) => string, ofResult: (data: JsonRecord) => string | undefined): ToolCard['state'] =>
  (args, data) =>
    data === undefined ? ofCall(args) : (ofResult(recordOf(data)) ?? '完成');

function amountOfData(data: JsonRecord): string | undefined {
  const { total_count, key_count, total_bytes } = data;
  if (total_count !== undefined) return `${total_count} 条记录`;
  if (key_count !== undefined) return `${key_count} 个字段`;
  if (total_bytes !== undefined) return sizeText(Number(total_bytes), true);
  return listed(data.data, '条记录');
}

const editDone: ToolCard['done'] = (args, result) =>
  `【已编辑文件】${fileOf(args)}\n该文件已被修改。${result && `修改结果：\n${result}`}`;
const commandDone: ToolCard['done'] = ({ command }, result) =>
  `【已执行命令】${text(command)}\n${result || '（无输出）'}`;

/** By the tool's name. */
const CARDS: Record<string, ToolCard> = {
  use_skill: {
    done: ({ skill_name, name }, result) => `【已调用技能】${text(skill_name, name)}\n${result}`,
    state: state(
      ({ skill_name, name }) => `加载技能：${text(skill_name, name)}`,
      ({ skill_name, name }) => (text(skill_name, name) ? `已加载：${text(skill_name, name)}` : '已加载'),
    ),
  },
  read_app_data: { state: state(({ key }) => `读取数据：${text(key)}`, amountOfData) },
  json_query: {
    state: state(
      ({ source }) => `查询数据：${text(source)}`,
      ({ groups, results, aggregations }) =>
        listed(groups, '个分组') ?? listed(results, '条结果') ?? (aggregations ? '聚合完成' : undefined),
    ),
  },
  web_search: {
    done: ({ query }, result) => `【已网络搜索】${text(query)}\n${result}`,
    state: state(
      ({ query }) => `搜索：${text(query)}`,
      ({ results }) => (Array.isArray(results) && results.length > 0 ? `${results.length} 条结果` : undefined),
    ),
  },
  web_fetch: {
    done: ({ url }, result) => `【已抓取网页】${text(url)}\n${result}`,
    state: state(
      ({ url }) => `抓取：${text(url)}`,
      ({ content }) => sizeOf(content),
    ),
  },
  file_write: {
    done(args, result) {
      const content = resultText(text(args.content)) || result || '（空）';
      return `【已写入文件】${fileOf(args)}\n该文件已存在，内容如下：\n${content}`;
    },
    state: state(
      (args) => `写入：${fileOf(args)}`,
      ({ bytes }) => (typeof bytes === 'number' && bytes ? sizeText(bytes, true) : '已写入'),
    ),
  },
  file_read: {
    done: (args, result) => `【已读取文件】${fileOf(args)}\n${result || '（空文件）'}`,
    state: state(
      (args) => `读取：${fileOf(args)}`,
      ({ content }) => sizeOf(content) ?? '已读取',
    ),
  },
  file_edit: {
    done: editDone,
    state: state(
      (args) => `编辑：${fileOf(args)}`,
      ({ message, replaced = 0 }) => text(message, `已替换 ${replaced} 处`),
    ),
  },
  bash: {
    done: commandDone,
    state: state(
      ({ command }) => `命令：${cutText(text(command), COMMAND_LENGTH)}`,
      ({ exitCode, error }) => (exitCode === 0 ? '执行成功' : text(error, '完成')),
    ),
  },
  search_replace: { done: editDone },
  run_tests: { done: commandDone },
  file_list: {
    done: ({ path, directory, dir_path }, result) => `【已列出目录】${text(dir_path, path, directory, '.')}\n${result}`,
  },
  glob: { done: ({ pattern }, result) => `【已搜索文件】${text(pattern)}\n${result}` },
  grep: {
    done: (args, result) => `【已正则搜索】${text(args.pattern)}${fileOf(args) && ` in ${fileOf(args)}`}\n${result}`,
  },
  create_skill: { done: ({ skill_name }, result) => `【已创建技能】${text(skill_name)}\n${result}` },
  claude_code: { done: (_args, result) => `【已使用 Claude Code 执行子任务】\n${result}` },
};

/** Under these names skills and the coding CLI mean ours. */
const ALIASES: Readonly<Record<string, string>> = {
  read: 'file_read',
  write: 'file_write',
  edit: 'file_edit',
  multiedit: 'file_edit',
  command: 'bash',
  list: 'file_list',
  websearch: 'web_search',
  webfetch: 'web_fetch',
  skill: 'use_skill',
};
const NO_CARD: ToolCard = {};

/** Names count in any letter case. */
export function toolCard(name: string): ToolCard {
  const known = name.toLowerCase();
  return ownValue(CARDS, ownValue(ALIASES, known) ?? known) ?? NO_CARD;
}

/** What the user reads for a tool's name; tools of others keep theirs. */
export const toolLabel = (name: string): string => getToolMeta(name)?.label ?? name;
