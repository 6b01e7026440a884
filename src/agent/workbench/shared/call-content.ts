/*
 * Puts a tool call that the user is asked to allow into words: title, path, description and
 * preview. contentOf() looks up a describer in CONTENTS by the tool's name, lays its result over
 * defaults, and lists the arguments where neither a preview nor `saysAll` came back. Describers
 * build previews with inFull() for what is to be seen uncut, and with cut() or differences() for
 * file contents, which are limited and say how much was left out. No state is kept between calls.
 */
import { isRecord, type JsonRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import { linesOf } from '../../../base/data/shared/text';
import { asCommand, visibleLines, visibleName } from '../../../base/data/shared/visible-text';
import type { AskedCall, FolderContent, LineChange, ReplacedFile } from '../../../shell/bridge/shared/types';
import type { CronJob } from '../../../shell/store/shared/records';
import { describeJob } from '../../schedule/shared/cron-format';
import { ownToolName } from '../../security/shared/tool-meta';
import { changedLines } from '../../tools/files/shared/line-changes';
import { deedOf, MAX_NAME } from '../../tools/shared/deed';
import { promptOf } from '../../tools/shared/sub-task';
import { toolLabel } from '../../tools/shared/tool-card';

/** A line of what will happen; `sign` as in a diff. */
interface PreviewLine {
  /**
   * A blank one also stands before commands, arguments and notes on what was left out.
   */
  sign: '+' | '-' | ' ';
  text: string;
}

/** What a card says of one call. */
export interface CallContent {
  title: string;
  /** Behind the title. */
  path: string;
  description: string;
  previewTitle: string;
  /** Without one, all arguments are shown, unless the words say it all. */
  preview: PreviewLine[];
  /**
   * Keeps contentOf() from adding the argument list where there is no preview.
   */
  saysAll?: true;
}

/**
 * For new file contents, and for the file names of a replacement.
 */
const MAX_LINES = 30;
const MAX_EDIT_LINES = 12; // of each sign

/**
 * What a describer leaves out takes the default in contentOf(). The arguments are untyped, so
 * their values are tested or turned into strings before they are shown.
 */
type Content = (call: AskedCall, toolName: string, jobs: readonly CronJob[]) => Partial<CallContent>;

/**
 * Takes the first that isn't empty: { file_path: '', path: 'a' } gives 'a', and with neither it is
 * '?'.
 */
const fileOf = ({ file_path, path }: JsonRecord): string => String([file_path, path].find(Boolean) ?? '?');

const deletion: Content = ({ args, folder }) => {
  // Where a call names two, the one that its tool takes.
  const path = String([args.path, args.file_path].find(Boolean) ?? '?');
  // Only a folder gets a preview, namely the files that go with it.
  if (folder) return { title: '删除文件夹', path, ...goingWith(folder) };
  return { title: '删除文件', path, description: '请确认不再需要它', saysAll: true };
};

const command: Content = ({ args }) => ({
  title: '执行命令',
  description: '运行终端命令，请确认内容无误',
  previewTitle: '命令预览',
  preview: inFull(String(args.command ?? '?')),
});

const onPage: Content = ({ args, target, site }) => {
  const { action, input, value, expression, acceptDialog, pressEnter } = args;
  const more = [
    site && `在 ${site} 上`,
    pressEnter === true && '填完按回车',
    acceptDialog === true && '网页弹出确认框时点「确定」',
  ];
  // The target, where there is one, stands in for the `text` argument in the title.
  const title = deedOf('browser', target ? { ...args, text: target } : args) ?? '操作网页';
  // Other actions find nothing here and get undefined, which the check for a string below turns
  // into an empty preview.
  const written = { type: input, select: value, evaluate: expression }[String(action)];
  // A text of up to MAX_NAME characters counts as said by the title. A longer one is shown in the
  // preview, and a script is shown whatever its length.
  const isSaid = action !== 'evaluate' && String(written).length <= MAX_NAME;
  const preview = typeof written === 'string' && !isSaid ? inFull(written) : [];
  const previewTitle = action === 'evaluate' ? '脚本' : '内容';
  return { title, description: more.filter(Boolean).join('，'), previewTitle, preview, saysAll: true };
};

const CONTENTS: Readonly<Record<string, Content>> = {
  file_write({ args, replaced }) {
    const path = fileOf(args);
    const lines = typeof args.content === 'string' ? linesOf(args.content) : [];
    // For a file that exists, the changes are shown instead of the new text, so that what gets
    // lost can be seen too.
    if (replaced) return { title: '覆盖文件', path, ...replacing(replaced, filledLines(args.content)) };
    // Without content there is neither a preview nor `saysAll`, so contentOf() lists the
    // arguments.
    if (lines.length === 0) return { title: '写入文件', path, description: '创建或覆盖文件内容' };
    const description = `将写入 ${lines.length} 行内容到该文件`;
    return { title: '写入文件', path, description, previewTitle: '新增内容预览', preview: cut(lines, '+') };
  },
  create_skill({ args, replaced }) {
    const name = String(args.skill_name ?? '?');
    const lines = filledLines(args.content);
    if (replaced) return { title: '覆盖技能', path: name, ...replacing(replaced, lines) };
    const preview = cut(lines, '+');
    return { title: '创建技能', path: name, description: '会存进你的技能库', previewTitle: '它写着', preview };
  },
  file_edit({ args }) {
    const path = fileOf(args);
    const [before, after] = [filledLines(args.old_string), filledLines(args.new_string)];
    // With one side empty, as in a pure insertion, there are no two texts to compare; the
    // arguments are listed instead.
    if (!before.length || !after.length) return { title: '编辑文件', path, description: '修改文件内容' };
    const description = `替换 ${before.length} 行 → ${after.length} 行`;
    return { title: '编辑文件', path, description, ...differences(changedLines(before.join('\n'), after.join('\n'))) };
  },
  search_replace({ args, paths = [] }) {
    const { search, replace, regex } = args;
    // A single path stands beside the title, so only several are listed.
    const files = paths.length > 1 ? signed(paths.slice(0, MAX_LINES).join('\n'), ' ') : [];
    // 32 paths list 30 and a note on 2 more; up to 30 this is zero or negative and the note is
    // left out.
    const more = paths.length - MAX_LINES;
    return {
      ...(paths.length > 1
        ? { title: `在 ${paths.length} 个文件里替换文字` }
        : { title: '替换文字', path: paths[0] ?? fileOf(args) }),
      description: regex === true ? '要找的是一个正则表达式' : '',
      previewTitle: files.length > 0 ? '替换的文字，和改到的文件' : '替换的文字',
      preview: [
        ...signed(String(search ?? ''), '-'),
        ...signed(String(replace ?? ''), '+'),
        ...files,
        ...(more > 0 ? signed(`… 还有 ${more} 个`, ' ') : []),
      ],
    };
  },
  file_move: ({ args }) => ({ title: deedOf('file_move', args)!, saysAll: true }),
  file_mkdir: ({ args }) => ({ title: '新建文件夹', path: fileOf(args), saysAll: true }),
  save_memory: ({ args }) => ({
    title: deedOf('save_memory', args)!,
    description: '会存进这个文件夹的记忆',
    previewTitle: '记下的内容',
    preview: inFull(String(args.content ?? '')),
  }),
  bash: command,
  file_read: ({ args }) => ({ title: '读取文件', path: fileOf(args), description: '内容会发给模型', saysAll: true }),
  file_delete: deletion,
  // Only 'write' has `input` as its text; for other actions the command is shown, or '?' if there
  // is none.
  terminal: ({ args }) => ({
    title: args.action === 'write' ? '在终端里输入' : '在终端里运行',
    previewTitle: '全部内容',
    preview: inFull(String((args.action === 'write' ? args.input : args.command) ?? '?')),
  }),
  browser: onPage,
  http_request({ args }) {
    const { method, url, headers, body } = args;
    const head = Object.entries(recordOf(headers)).map(([name, value]) => `${name}: ${value}`);
    // In the order of a request: method and URL, headers, then an empty line and the body if there
    // is one.
    const sent = [`${method} ${url}`, ...head, ...(body ? ['', String(body)] : [])].join('\n');
    return { title: deedOf('http_request', args) ?? '联网', previewTitle: '发出去的全部内容', preview: inFull(sent) };
  },
  package_install({ args }) {
    const packages = Array.isArray(args.packages) ? args.packages.map(String) : [];
    // The packages are withheld from deedOf(), so the title can't name them; the preview lists
    // them uncut.
    const title = deedOf('package_install', { ...args, packages: undefined })!;
    const { length } = packages;
    return length > 0
      ? { title, path: `${length} 个`, previewTitle: '软件包', preview: inFull(packages.join('\n')) }
      : { title };
  },
  run_subagent({ args }) {
    const tasks = Array.isArray(args.tasks) ? args.tasks.map(promptOf) : [args.prompt];
    // Numbers appear only with several tasks: two of them start with '1. ' and '2. ', a single one
    // with its own text.
    const preview = tasks.flatMap((task, at) => inFull(`${tasks.length > 1 ? `${at + 1}. ` : ''}${task ?? ''}`));
    const description = '子代理会读写文件、查资料、跑测试，用不了终端';
    return { title: '分派子任务', description, previewTitle: '交给它们的事', preview };
  },
  claude_code({ args }) {
    const { prompt, system_prompt, work_dir } = args;
    const preview = inFull([prompt, system_prompt].filter(Boolean).join('\n'));
    const description = 'Claude Code 会读写文件、运行命令';
    return { title: '交给超级工具', path: String(work_dir ?? ''), description, previewTitle: '交给它的事', preview };
  },
  automation({ args }, _name, jobs) {
    // Another action gives false and an unknown id undefined; both go on to the lines below. The
    // bare title at the end makes contentOf() list the arguments, so the id can still be seen.
    const job = args.action === 'delete' && jobs.find(({ id }) => id === args.jobId);
    if (job) return { title: '删除定时任务', path: job.name, description: '以后不会再执行它', saysAll: true };
    if (args.action === 'create' && isRecord(args.job)) return plannedJob(args.job);
    return { title: '改动定时任务' };
  },
};

/** `jobs` are the user's scheduled ones, which a call names by their ids. */
export function contentOf(toolName: string, call: AskedCall, jobs: readonly CronJob[]): CallContent {
  // The name as given goes first, and what ownToolName() makes of it only if that has no
  // describer.
  const known = ownValue(CONTENTS, toolName) ?? ownValue(CONTENTS, ownToolName(toolName));
  // Shown only for tools without a describer. It doesn't replace the arguments, which are listed
  // for them as well.
  const { description } = call.args;
  const content: CallContent = {
    title: deedOf(toolName, call.args) ?? toolLabel(toolName),
    path: '',
    description: !known && typeof description === 'string' ? description : '',
    previewTitle: '',
    preview: [],
    ...known?.(call, toolName, jobs),
  };
  // Nobody allows what they can't see.
  if (content.preview.length > 0 || content.saysAll) return content;
  return { ...content, previewTitle: '全部参数', preview: argumentLines(call.args, content.path) };
}

/** When and what, in words: nobody reads the time in a cron line, or in milliseconds. */
function plannedJob({ name, type, spec, executor, payload }: JsonRecord): Partial<CallContent> {
  const given = String(spec ?? '?').trim();
  // Digits alone count as a stored time: '1700000000000' goes through describeJob() as a cron line
  // does, while '明天 9 点' is shown as it was given.
  const isStored = type === 'cron' || /^\d+$/.test(given);
  const when = isStored ? describeJob({ type, spec: given } as CronJob) : given;
  const isNotice = executor === 'notify';
  const { title, body, prompt, workspace } = recordOf(payload);
  // Missing parts are filtered out below, so a job without a workspace gets no line for it.
  const words = isNotice ? [title, body] : [prompt, workspace && `文件夹：${workspace}`];
  return {
    title: '新建定时任务',
    path: String(name ?? '?'),
    description: `${when}，${isNotice ? '提醒你' : '让 Agent 自己去做'}`,
    previewTitle: isNotice ? '提醒的内容' : '交给它的事',
    preview: inFull(words.filter(Boolean).join('\n')),
  };
}

function replacing({ amount, changes }: ReplacedFile, lines: readonly string[]): Partial<CallContent> {
  const what = lines.length > 0 ? `被新的 ${lines.length} 行整个替换` : '清空';
  // No changes may mean two things: with new lines, that only blank lines or line breaks differ;
  // without, that the file is emptied, which mustn't read as the same.
  const isSame = lines.length > 0 && changes.length === 0;
  const description = isSame ? `除了空行和换行，和原来的 ${amount}一样` : `原有内容（${amount}）会${what}`;
  return { description, ...differences(changes) };
}

function goingWith({ count, names }: FolderContent): Partial<CallContent> {
  const preview = names.map((name): PreviewLine => ({ sign: '-', text: visibleName(name) }));
  // With a count of 50 and 20 names the note tells of 30 more. A count of null means too many to
  // tell: it is taken as 0, so no number is made up.
  const more = (count ?? 0) - names.length;
  if (more > 0) preview.push({ sign: ' ', text: `… 还有 ${more} 个` });
  const files = count === null ? '非常多的文件' : ` ${count} 个文件`;
  const description = count === 0 ? '里面没有文件' : `里面的${files}会一起删除，请确认都不再需要`;
  return { description, previewTitle: '会删掉的文件', preview };
}

/**
 * Anything but a string with text gives no lines, so callers need to test only the length.
 */
const filledLines = (text: unknown): string[] => (typeof text === 'string' && text ? linesOf(text) : []);

/** Each new line below the one whose place it takes. */
function differences(changes: readonly LineChange[]): Pick<CallContent, 'previewTitle' | 'preview'> {
  const counts = { '-': 0, '+': 0 };
  // Lines beyond the limit are still counted, since the note needs the total; blank ones are
  // neither counted nor shown. 15 removed and 3 added lines give 12 with '-', 3 with '+', and a
  // note of 12 out of 15.
  const line = (text: string | null, sign: '-' | '+'): PreviewLine[] =>
    text?.trim() && ++counts[sign] <= MAX_EDIT_LINES ? signed(text, sign) : [];
  const preview = changes.flatMap(({ before, after }) => [...line(before, '-'), ...line(after, '+')]);
  // One note serves both signs and gives the larger count.
  const most = Math.max(counts['-'], counts['+']);
  if (most > MAX_EDIT_LINES) preview.push(leftOut(most, MAX_EDIT_LINES));
  return { previewTitle: '变更预览', preview };
}

/**
 * One text may give several rows, all with the same sign.
 */
const signed = (text: string, sign: PreviewLine['sign']): PreviewLine[] =>
  visibleLines(text).map((line) => ({ sign, text: line }));

/** Each character counts in what is run. */
const inFull = (text: string): PreviewLine[] =>
  signed(text, ' ').map((line) => ({ ...line, text: asCommand(line.text) }));

function cut(lines: readonly string[], sign: PreviewLine['sign']): PreviewLine[] {
  // Cut before the text is made visible, so a huge file costs no more than its first 30 lines. No
  // lines are a case apart, as joining them would pass on an empty text.
  const shown = lines.length > 0 ? signed(lines.slice(0, MAX_LINES).join('\n'), sign) : [];
  // 31 lines get the note, exactly 30 don't.
  return lines.length <= MAX_LINES ? shown : [...shown, leftOut(lines.length, MAX_LINES)];
}

const leftOut = (all: number, shown: number): PreviewLine => ({
  sign: ' ',
  text: `... 共 ${all} 行，仅显示前 ${shown} 行`,
});

/** All of them: the last one counts as much as the first. */
function argumentLines(args: JsonRecord, path: string): PreviewLine[] {
  // Only null and undefined are dropped; false, 0 and '' are values that the user gets to see.
  const named = Object.entries(args).filter(([, value]) => value !== undefined && value !== null);
  // If the path beside the title is the only value, a list would just repeat it. Without arguments
  // every() is true too, and the list is empty.
  if (named.every(([, value]) => value === path)) return [];
  return named.flatMap(([name, value]) =>
    inFull(`${name}：${typeof value === 'string' ? value : JSON.stringify(value)}`),
  );
}
