/*
 * Turns the arguments and results of tool calls into what people and later tasks read of them:
 * views for a card, one line for the status panel, and a text for a task that goes on without an
 * archive. A lookup by name picks a row of functions, which take values of unproven shape and read
 * them through small helpers that fall back from one field name to the next. Views are plain data,
 * so drawing them is left to the caller, and no state is kept between calls.
 */
import { sizeText } from '../../../base/data/shared/numbers';
import { type JsonRecord, ownValue, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { getToolMeta, ownToolName } from '../../security/shared/tool-meta';
import { languageOf } from './language';

/** How pages show a tool's calls. What is missing shows nothing, or what holds for every tool. */
interface ToolCard {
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

/**
 * Which key is present tells the kinds apart, as file_read does with 'code' in view. A new kind
 * therefore needs a key of its own.
 */
export type View =
  | { line: string; tone?: 'ok' | 'warn' | 'fail' }
  | { code: string; language: string; numbered?: true }
  | { before: string; after: string } // side by side
  | { hits: { file: string; line?: number; text: string }[] };

const COMMAND_LENGTH = 60;
const HEAD_PROMPT = 60;
const PROMPT = 100;
const MAX_RESULT = 1000;

/** Stands for the rest of a text. */
export const CUT_MARK = '...（内容已截断）';

/** A text of a finished call, as a task is told of it. */
export const resultText = (value: string): string => cutText(value, MAX_RESULT, `\n${CUT_MARK}`);

/**
 * The first value that is neither null, undefined nor "". 0 and false do count, so text(undefined,
 * 0) is "0", and with nothing left the result is "".
 */
const text = (...values: unknown[]): string => String(values.find((value) => value != null && value !== '') ?? '');
/**
 * An empty list still gives a count, "0 条结果" for instance. Only what is no list gives undefined,
 * which lets the caller's ?? go on to its next choice.
 */
const listed = (value: unknown, unit: string): string | undefined =>
  Array.isArray(value) ? `${value.length} ${unit}` : undefined;
/**
 * An empty text gives undefined instead of a size of zero, so that the caller's own word for
 * success appears.
 */
const sizeOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value ? sizeText(value.length, true) : undefined;
const fileOf = ({ path, file_path }: JsonRecord): string => text(path, file_path);

/** A value as the cards show it. */
export const shownText = (value: unknown): string =>
  typeof value === 'string' ? value : value == null ? '' : (JSON.stringify(value, null, 2) ?? String(value));

const line = (shown: string, tone?: 'ok' | 'warn' | 'fail'): View => (tone ? { line: shown, tone } : { line: shown });
/**
 * Gives a list, empty where there is no text, so that rows can spread it among other views without
 * leaving an empty box.
 */
export function code(value: unknown, language: string): View[] {
  const shown = shownText(value);
  return shown ? [{ code: shown, language }] : [];
}

/**
 * Without a folder this stays "", and the sentence before it simply ends; "src" gives " in src".
 */
const inFolder = (folder: string): string => folder && ` in ${folder}`;
const listOf = (value: unknown): unknown[] | undefined => (Array.isArray(value) ? value : undefined);

type Hits = Extract<View, { hits: unknown }>['hits'];

/** One tool lists its hits by file, others one by one. */
function hitsOf(hit: JsonRecord): Hits {
  const file = text(hit.file, hit.filename, hit.file_path, hit.path, '(unknown)');
  // With matches inside, the outer record only lends its file name and each match becomes a hit.
  // Without them the record is itself the one hit.
  const inFile = recordsOf<JsonRecord>(hit.matches);
  return (inFile.length > 0 ? inFile : [hit]).map((found) => {
    // A missing line becomes Number(""), which is 0, and words become NaN. Neither is above 0, so
    // the line is then left out; "12" gives 12.
    const at = Number(text(found.line, found.line_number));
    return {
      file,
      ...(at > 0 && { line: at }),
      text: text(found.text, found.content, found.line_text, found.line_content),
    };
  });
}

const fileHits = (names: readonly unknown[]): View[] => [
  { hits: names.map((name) => ({ file: String(name), text: '' })) },
];

/**
 * The first list found wins, in the order data, results, matches, and even an empty one ends the
 * search, showing no hits. File names come next, and any other shape is shown as JSON so that
 * nothing is hidden.
 */
function searchHits(data: unknown): View[] {
  if (typeof data === 'string') return code(data, 'text');
  const { results, matches, filenames } = recordOf(data);
  const found = listOf(data) ?? listOf(results) ?? listOf(matches);
  if (found) return [{ hits: recordsOf<JsonRecord>(found).flatMap(hitsOf) }];
  return Array.isArray(filenames) ? fileHits(filenames) : code(data, 'json');
}

/** What was read, or a word where there was nothing to read. */
function contentOf(
  data: unknown,
  language: string,
  fields = ['content', 'instructions', 'data'],
  nothing = '内容为空',
): View[] {
  const given = recordOf(data);
  // A field that is there but empty differs from one that is missing. {content: ""} gives the word
  // for nothing, {content: "", data: "x"} gives "x", and {size: 3} has no known field, so the
  // whole record is shown as JSON.
  const known = fields.filter((name) => given[name] != null);
  const said = known.map((name) => given[name]).find((value) => value !== '');
  return known.length > 0 && said === undefined ? [line(nothing)] : code(said ?? data, language);
}

function webResults(data: unknown): View[] {
  const { results, notice } = recordOf(data);
  if (!Array.isArray(results)) return code(data, 'json');
  const entries = recordsOf<JsonRecord>(results).map(
    ({ title, url, snippet }, index) => `${index + 1}. ${text(title)}\n   ${text(url)}\n   ${text(snippet)}`,
  );
  // The notice stands before the entries. Where the list is empty, code adds no view, and the
  // notice may be all that is shown.
  return [...(notice ? [line(text(notice), 'warn')] : []), ...code(entries.join('\n\n'), 'text')];
}

function commandOutput(data: unknown): View[] {
  const { error, stderr } = recordOf(data);
  // The error goes before stderr, and only one of them is shown. It follows the output, so a
  // command that failed silently still reads as "没有输出" and then its error.
  const failure = code(text(error, stderr), 'error');
  const output = contentOf(data, 'bash', ['output', 'stdout'], '没有输出');
  return [...output, ...failure];
}

function edit(args: JsonRecord): View[] {
  const before = text(args.old_text, args.old_string);
  const about = line(`编辑：${fileOf(args)}`);
  // A comparison needs an old text; without it only the file is named. A missing new text counts
  // as "", which shows the passage as removed.
  return before ? [about, { before, after: text(args.new_text, args.new_string) }] : [about];
}

const skillOf = ({ skill_name, name }: JsonRecord): string => text(skill_name, name);
const searched = ({ pattern, query }: JsonRecord): string => text(pattern, query);
const folderOf = ({ dir_path, path, directory }: JsonRecord): string => text(dir_path, path, directory);
const jobOf = ({ prompt, description }: JsonRecord): string => text(prompt, description);

/** A line of a call, and one of its result; without a better one that is "完成". */
const state =
  (ofCall: (args: JsonRecord) => string, ofResult: (data: JsonRecord) => string | undefined): ToolCard['state'] =>
  (args, data) =>
    data === undefined ? ofCall(args) : (ofResult(recordOf(data)) ?? '完成');

/**
 * Compares with undefined, not by truth, so a count of 0 is told as "0 条记录". If no field fits, the
 * undefined result becomes "完成" in the state helper.
 */
function amountOfData(data: JsonRecord): string | undefined {
  const { total_count, key_count, total_bytes } = data;
  if (total_count !== undefined) return `${total_count} 条记录`;
  if (key_count !== undefined) return `${key_count} 个字段`;
  if (total_bytes !== undefined) return sizeText(Number(total_bytes), true);
  return listed(data.data, '条记录');
}

/**
 * An empty result drops its heading too, since "" && … stays "".
 */
const editDone: ToolCard['done'] = (args, result) =>
  `【已编辑文件】${fileOf(args)}\n该文件已被修改。${result && `修改结果：\n${result}`}`;
const commandDone: ToolCard['done'] = ({ command }, result) =>
  `【已执行命令】${text(command)}\n${result || '（无输出）'}`;

/** By the tool's name. */
const CARDS: Record<string, ToolCard> = {
  use_skill: {
    main: skillOf,
    input: (args) => [line(`技能：${skillOf(args)}`)],
    output: (data) => contentOf(data, 'markdown'),
    done: (args, result) => `【已调用技能】${skillOf(args)}\n${result}`,
    state: state(
      (args) => `加载技能：${skillOf(args)}`,
      (data) => (skillOf(data) ? `已加载：${skillOf(data)}` : '已加载'),
    ),
  },
  search_memory: { main: searched },
  read_app_data: { state: state(({ key }) => `读取数据：${text(key)}`, amountOfData) },
  json_query: {
    // Written out without the state helper, which hands on only recordOf(data), while here a bare
    // list must itself be counted. Groups are asked for first; then a list of three gives "3 条结果",
    // and a single truthy result means an aggregate.
    state(args, data) {
      if (data === undefined) return `查询数据：${text(args.source)}`;
      const { total_groups, result } = recordOf(data);
      if (total_groups !== undefined) return `${total_groups} 个分组`;
      return listed(data, '条结果') ?? (result ? '聚合完成' : '完成');
    },
  },
  web_search: {
    main: ({ query }) => text(query),
    input: ({ query }) => [line(`搜索：${text(query)}`)],
    output: webResults,
    done: ({ query }, result) => `【已网络搜索】${text(query)}\n${result}`,
    state: state(
      ({ query }) => `搜索：${text(query)}`,
      ({ results }) => (Array.isArray(results) && results.length > 0 ? `${results.length} 条结果` : undefined),
    ),
  },
  web_fetch: {
    main: ({ url }) => text(url),
    input: ({ url }) => [line(`抓取：${text(url)}`)],
    output: (data) => contentOf(data, 'markdown', ['content']),
    done: ({ url }, result) => `【已抓取网页】${text(url)}\n${result}`,
    state: state(
      ({ url }) => `抓取：${text(url)}`,
      ({ content }) => sizeOf(content),
    ),
  },
  file_write: {
    main: fileOf,
    input: (args) => [
      line(`目标文件：${fileOf(args) || '未知'}`),
      ...code(text(args.content), languageOf(fileOf(args))),
    ],
    // The content is taken from the call's arguments and cut to MAX_RESULT. The result's text
    // stands in only when nothing was written, and "（空）" when that is empty as well.
    done(args, result) {
      const content = resultText(text(args.content)) || result || '（空）';
      return `【已写入文件】${fileOf(args)}\n该文件已存在，内容如下：\n${content}`;
    },
    state: state(
      (args) => `写入：${fileOf(args)}`,
      ({ size, bytes = size }) => (typeof bytes === 'number' && bytes ? sizeText(bytes, true) : '已写入'),
    ),
  },
  file_read: {
    main: fileOf,
    input: (args) => [line(`读取：${fileOf(args) || '未知'}`)],
    // Only code gets line numbers. The line that says the content is empty passes through
    // unchanged.
    output: (data) => contentOf(data, 'text').map((view) => ('code' in view ? { ...view, numbered: true } : view)),
    done: (args, result) => `【已读取文件】${fileOf(args)}\n${result || '（空文件）'}`,
    state: state(
      (args) => `读取：${fileOf(args)}`,
      ({ content }) => sizeOf(content) ?? '已读取',
    ),
  },
  file_edit: {
    main: fileOf,
    input: edit,
    // The tool's own message goes first. Without one the replacements are counted, and a missing
    // count reads as 0.
    output: (data) => [line(text(recordOf(data).message, `已替换 ${text(recordOf(data).replaced, 0)} 处`), 'ok')],
    done: editDone,
    state: state(
      (args) => `编辑：${fileOf(args)}`,
      ({ message, replaced = 0 }) => text(message, `已替换 ${replaced} 处`),
    ),
  },
  file_move: { main: ({ source, destination }) => `${text(source)} → ${text(destination)}` },
  file_delete: { main: fileOf },
  file_mkdir: { main: fileOf },
  bash: {
    main: ({ command }) => text(command),
    input: ({ command }) => code(text(command), 'bash'),
    output: commandOutput,
    done: commandDone,
    state: state(
      ({ command }) => `命令：${cutText(text(command), COMMAND_LENGTH)}`,
      ({ exitCode, error }) => (exitCode === 0 ? '执行成功' : text(error, '完成')),
    ),
  },
  search_replace: { done: editDone },
  run_tests: { done: commandDone },
  file_list: {
    main: folderOf,
    input: (args) => [line(`目录：${folderOf(args) || '.'}`)],
    // An empty items list is truthy, so the choice stops there and the folder is called empty,
    // without looking at files.
    output(data) {
      const { items, files } = recordOf(data);
      const found = items || files || data;
      return listOf(found)?.length === 0 ? [line('文件夹是空的')] : code(found, 'json');
    },
    done: (args, result) => `【已列出目录】${folderOf(args) || '.'}\n${result}`,
  },
  file_search: {
    main: searched,
    input: (args) => [line(`搜索：${searched(args)}${inFolder(folderOf(args))}`)],
    output: searchHits,
  },
  glob: {
    main: searched,
    input: (args) => [line(`搜索：${searched(args)}${inFolder(fileOf(args))}`)],
    // Only a list of file names is drawn as hits; data with results or matches alone stays JSON
    // here, unlike in file_search.
    output: (data) => (Array.isArray(recordOf(data).filenames) ? searchHits(data) : code(data, 'json')),
    done: ({ pattern }, result) => `【已搜索文件】${text(pattern)}\n${result}`,
  },
  grep: {
    main: searched,
    input: (args) => [line(`正则：${searched(args)}${inFolder(fileOf(args))}`)],
    // The mode decides the shape: names become hits, content becomes text, and empty content an
    // empty list of hits. Another mode, or files_with_matches without its list, falls back to
    // JSON.
    output(data) {
      const { mode, filenames, content } = recordOf(data);
      if (mode === 'files_with_matches' && Array.isArray(filenames)) return fileHits(filenames);
      return mode !== 'content' ? code(data, 'json') : content ? code(content, 'text') : [{ hits: [] }];
    },
    done: (args, result) => `【已正则搜索】${text(args.pattern)}${inFolder(fileOf(args))}\n${result}`,
  },
  create_skill: {
    input: ({ skill_name, content }) => [line(`创建技能：${text(skill_name)}`), ...code(text(content), 'markdown')],
    output: (data) => [line(text(recordOf(data).message, `已保存到：${text(recordOf(data).path)}`), 'ok')],
    done: ({ skill_name }, result) => `【已创建技能】${text(skill_name)}\n${result}`,
  },
  claude_code: {
    main: ({ prompt }) => cutText(text(prompt), HEAD_PROMPT),
    // The tone "fail" on the second line only makes the warning stand out before the call is
    // allowed; nothing has failed yet.
    input: ({ prompt }) => [
      line(`Claude Code：${cutText(text(prompt), PROMPT)}`),
      line('⚠️ 超级工具可执行任意文件/命令，请确认任务范围', 'fail'),
    ],
    output: (data) => [line(text(recordOf(data).message, 'Claude Code 执行完成'), 'ok')],
    done: (_args, result) => `【已使用 Claude Code 执行子任务】\n${result}`,
  },
  ask_user: {
    // Splitting gives at least one part, even for "", so the first one exists.
    main: ({ question }) => cutText(text(question).split('\n')[0]!, HEAD_PROMPT),
  },
  task: {
    main: (args) => cutText(jobOf(args), HEAD_PROMPT),
    input: (args) => [line(`子任务：${cutText(jobOf(args), PROMPT)}`)],
  },
};

/** Of tools that have no row in `TOOL_META`, or another name there: the coding CLI's, and the question to the user. */
const OTHER_LABELS: Readonly<Record<string, string>> = {
  ask_user: '提问',
  claude_tool: 'CC工具',
  task: '子任务',
  multiedit: '批量编辑',
  notebookedit: '编辑笔记本',
};
/**
 * One object shared by unknown names. Callers can read its fields without a null check, but must
 * not write to it.
 */
const NO_CARD: ToolCard = {};

/** Names count in any letter case. */
export function toolCard(name: string): ToolCard {
  // The name as given goes before the one that ownToolName makes of it, so a row of its own wins.
  // Since the name is lowered first, keys of CARDS have to be in lower case.
  const known = name.toLowerCase();
  return ownValue(CARDS, known) ?? ownValue(CARDS, ownToolName(known)) ?? NO_CARD;
}

/** What the user reads for a tool's name; tools of others keep theirs. */
export function toolLabel(name: string): string {
  const known = name.toLowerCase();
  const meta = getToolMeta(known)?.label ?? getToolMeta(ownToolName(known))?.label;
  // A label from the table above wins over the one in the tool's meta. The last resort is the name
  // in its original letter case, not the lowered one.
  return ownValue(OTHER_LABELS, known) ?? meta ?? name;
}
