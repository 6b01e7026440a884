/*
 * Replaces text in one file, or in every matching file of a folder, and can tell beforehand which
 * files a folder call would write. The arguments become one `Replacement`, which is handed to jobs
 * that search and compute the new bytes; writing happens only here. A folder is searched twice:
 * `targets` lists the files before the call, and the call searches again and rewrites only files
 * that are in both results. If no list was passed along, all files found are rewritten.
 */
import { errorMessage, type JsonRecord } from '../../../../base/data/shared/objects';
import { escapeRegex } from '../../../../base/data/shared/text';
import { kindOf } from '../../../../base/files/main/entry-kind';
import { writeUserFile } from '../../../../base/files/main/user-file';
import { severalAtOnce } from '../../../../base/process/main/breaks';
import type { TargetPath } from '../../../security/main/target-path';
import type { Admitted, ToolContext } from '../../main/context';
import { guardedPath } from '../../main/guarded-path';
import { readBeside } from '../../main/read-beside';
import { namedTargets } from '../../main/target-paths';
import { toolClass } from '../../main/tool';
import { isDryRun } from '../../shared/deed';
import { compilePattern, noteOnBar } from '../shared/patterns';
import type { FolderMatches, ReplacedText, Replacement } from './replace';
import { noteOnWithheld, searchRoot } from './walk';

/**
 * Bounds only the files listed in the answer; the totals cover all of them.
 */
const MAX_RESULTS = 30;
const SIDE_BY_SIDE = 8;
/**
 * The size named here has to agree with MAX_BYTES in replace.ts, which decides what is left alone.
 */
const LEFT_ALONE = '不是 UTF-8 文本或超过 10MB，没有处理';

export const SearchReplaceTool = toolClass({
  name: 'search_replace',
  brief:
    '在许多文件里一起替换文字：directory 写文件夹，file_pattern 写 "*.md" 这样的文件名，dry_run 先看会改哪些。只改一个文件用 file_edit。',
  description:
    'Search and replace text in files. Supports regex, multi-file, count-only mode. More powerful than file_edit for bulk operations. Use file_edit for single-file precise edits, use search_replace for cross-file bulk edits.',
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'File path (relative to workspace)' },
      search: {
        type: 'string',
        description:
          'Search text, or a regular expression such as \\d+ with regex=true. In one, ^ and $ mean the ends of the whole text; begin it with (?m) for those of each line.',
      },
      replace: { type: 'string', description: 'Replacement text (supports regex capture group references $1, $2)' },
      regex: { type: 'boolean', description: 'Treat search as a regex pattern (default false)' },
      global: { type: 'boolean', description: 'Replace all matches (default true)' },
      count_only: {
        type: 'boolean',
        description: 'Count matches only, do not actually replace (default false)',
      },
      directory: { type: 'string', description: 'Cross-file replace: specify directory path' },
      file_pattern: {
        type: 'string',
        description: 'File name pattern for directory calls, e.g. "*.js" (default "*")',
      },
      dry_run: {
        type: 'boolean',
        description: 'Preview mode: show what would be replaced without actually replacing (default false)',
      },
    },
    required: ['search'],
  },
  targets,
  check: placeOf,
  // For a folder only the errors of `placeOf` matter; the path it returns serves the single file.
  implementation(args, context, admitted) {
    const replacement = replacementOf(args);
    const path = placeOf(args, context);
    return args.directory
      ? replaceInDirectory(args, replacement, context, admitted)
      : replaceInFile(args, path, replacement, context);
  },
});

/** Throws for a call that can find nothing. */
function placeOf(args: JsonRecord, context: ToolContext): string {
  // This comes first, so a broken expression is reported before a missing or wrong place.
  const { pattern } = replacementOf(args);
  // An empty pattern would match at every position of a text.
  if (!pattern) throw new Error('search 是空的，没有说要找什么');
  const place = args.directory || args.path;
  if (!place) throw new Error('需要指定 path 或 directory 参数');
  // Asks for the right to write, even if the call turns out to be a preview or a count.
  const path = guardedPath(context, String(place), 'write');
  const kind = kindOf(path);
  if (!kind) throw new Error(`${args.directory ? '目录' : '文件'}不存在: ${place}`);
  if (args.directory && kind !== 'folder') throw new Error(`这是文件，不是目录，请改用 path: ${place}`);
  if (!args.directory && kind === 'folder') throw new Error(`这是目录，不是文件，请改用 directory: ${place}`);
  return path;
}

/** A folder call touches the files in which it finds something. */
async function targets(args: JsonRecord, context: ToolContext): Promise<TargetPath[]> {
  // Passes on just the argument that counts, so a `path` given beside `directory` does not become
  // a target.
  const named = (name: string): TargetPath[] => namedTargets('search_replace', { [name]: args[name] }, context.workDir);
  if (!args.directory) return named('path');
  // A preview changes no file, so the search for matches can be spared.
  if (isDryRun(args)) return named('directory');
  try {
    const { files } = await findInDirectory(args, replacementOf(args), context);
    // `rewrite` later compares the files it finds with these paths.
    return [...named('directory'), ...files.map(({ path }): TargetPath => ({ path, operation: 'write' }))];
  } catch {
    // What is wrong with the call is told when it runs.
    return named('directory');
  }
}

/**
 * Only a literal `true` makes the search an expression, and only a literal `false` limits the call
 * to the first match.
 */
function replacementOf({ search, regex, global, replace }: JsonRecord): Replacement {
  const pattern = regex === true ? String(search) : escapeRegex(String(search));
  try {
    // Compiled just to bring out a syntax error here, with a message of its own; the job compiles
    // the pattern again.
    compilePattern(pattern, '');
  } catch (error) {
    throw new Error(`正则表达式错误: ${errorMessage(error)}`);
  }
  // Without a replacement the matches are deleted. In a literal call each "$" is doubled, because
  // `replace` in the job reads "$" as a reference: "$&" is sent as "$$&" and lands in the file as
  // "$&".
  const text = String(replace ?? '');
  // Without an expression the text is meant as it stands.
  const meant = regex === true ? withOwnReferences(withOwnSigns(text, pattern), pattern) : text.replaceAll('$', '$$$$');
  return { pattern, global: global !== false, replace: meant };
}

/**
 * The keys are two characters, a backslash and a letter; the values are the control characters
 * themselves.
 */
const SIGNS: Readonly<Record<string, string>> = { '\\n': '\n', '\\r': '\r', '\\t': '\t' };

/** Whoever writes breaks as "\n" in the expression does so in the replacement, too. Others mean the two characters. */
function withOwnSigns(text: string, pattern: string): string {
  // Escaped backslashes go first: in an expression such as C:\\new, the second backslash and the n
  // are no line break.
  const expression = pattern.replaceAll('\\\\', '');
  // A replacement that already holds a real line break shows that its writer can send one, so a
  // "\n" beside it stays two characters. Tabs and CR are judged in the same way, each for itself.
  const isMeant = (written: string): boolean => expression.includes(written) && !text.includes(SIGNS[written]!);
  return text.replace(/(?<!\\)\\[nrt]/g, (written) => (isMeant(written) ? SIGNS[written]! : written));
}

/** Elsewhere "$1" is written "\1", "\g<1>" or "${1}". Without such a group in the expression, all mean themselves. */
function withOwnReferences(text: string, pattern: string): string {
  // The empty alternative lets any expression match the empty text, so `exec` cannot return null.
  // The match then lists all groups, even unfilled ones: two groups give a `length` of 3, and
  // `groups` has every name as a key.
  const { length, groups = {} } = compilePattern(`${pattern}|`, '').exec('')!;
  return text.replace(/(?<!\\)\\(?:([1-9])|g<(\w+)>)|\$\{(\w+)\}/g, (written, ...[slashed, angled, braced]) => {
    // Exactly one of the three forms has matched. A name is looked up first, so "\g<m>" becomes
    // "$<m>". With two groups "\2" becomes "$02", whereas "\3" and "${0}" stay as written.
    const group: string = slashed ?? angled ?? braced;
    if (Object.hasOwn(groups, group)) return `$<${group}>`;
    // Two digits: a third one behind them is text.
    return Number(group) > 0 && Number(group) < length ? `$${group.padStart(2, '0')}` : written;
  });
}

async function replaceInFile(
  args: JsonRecord,
  path: string,
  replacement: Replacement,
  context: ToolContext,
): Promise<object> {
  const file = String(args.path);
  const replaced = await readBeside<ReplacedText | null>('replace-text', { ...replacement, path }, context);
  if (!replaced) throw new Error(`${file} ${LEFT_ALONE}`);
  const { matches, bytes, changed, changes } = replaced;
  const found = { success: true, file, matches };
  // Has to stand before the write below, as does the preview.
  if (args.count_only === true) return { ...found, message: `在 ${file} 中找到 ${matches} 个匹配` };
  if (matches === 0)
    return {
      ...found,
      replaced: 0,
      message: `在 ${file} 中未找到匹配${args.regex === true ? noteOnBar(String(args.search)) : ''}`,
    };
  if (args.dry_run === true)
    return { ...found, dry_run: true, changes, message: `预览：将替换 ${matches} 处（${changed} 行变更）` };
  // The job has already put CR LF back where the file had it, so the bytes are written as they
  // are.
  await writeUserFile(path, bytes);
  return { ...found, replaced: matches, message: `已在 ${file} 中替换 ${matches} 处` };
}

async function findInDirectory(
  args: JsonRecord,
  replacement: Replacement,
  context: ToolContext,
): Promise<FolderMatches> {
  const directory = String(args.directory);
  const root = searchRoot(context, directory);
  // An empty pattern counts as none and takes in every name.
  const filePattern = String(args.file_pattern || '*');
  return readBeside('replace-find', { ...replacement, root, filePattern }, context);
}

async function replaceInDirectory(
  args: JsonRecord,
  replacement: Replacement,
  context: ToolContext,
  admitted: Admitted,
): Promise<object> {
  // Searched anew, because files may have come, gone or changed since the targets were listed.
  const found = await findInDirectory(args, replacement, context);
  const files = isDryRun(args) ? found.files : await rewrite(found.files, replacement, context, admitted);
  const total = files.reduce((sum, { matches }) => sum + matches, 0);
  // Files that matched but were not rewritten, either because they were not admitted or because
  // they no longer matched when their turn came. In a preview both lists are the same, which gives
  // 0.
  const late = found.files.length - files.length;
  const said =
    args.count_only === true
      ? `在 ${found.scanned} 个文件中找到 ${total} 个匹配（${files.length} 个文件有匹配）`
      : `${args.dry_run === true ? '预览：将' : '已'}在 ${files.length} 个文件中替换 ${total} 处`;
  return {
    success: true,
    directory: args.directory,
    files_scanned: found.scanned,
    files_affected: files.length,
    total_matches: total,
    dry_run: args.dry_run === true,
    results: files.slice(0, MAX_RESULTS).map(({ file, matches, sample }) => ({ file, matches, sample })),
    message:
      said +
      (late > 0 ? `（还有 ${late} 个匹配的文件是刚出现或刚变的，没有改）` : '') +
      (found.leftAlone > 0 ? `（${found.leftAlone} 个文件${LEFT_ALONE}）` : '') +
      noteOnWithheld(found.withheld),
  };
}

/** Only files that were asked for and kept before the call. The disk takes a while for each, so several at a time. */
async function rewrite(
  found: FolderMatches['files'],
  replacement: Replacement,
  context: ToolContext,
  { targets }: Admitted,
): Promise<FolderMatches['files']> {
  // Stays undefined when no list was passed along, and then every file found is wanted.
  const kept = targets && new Set(targets.map(({ path }) => path));
  const matches = new Map<string, number>();
  const wanted = found.filter(({ path }) => !kept || kept.has(path));
  // Without this, a call that was allowed none of its matches would report success with 0 files.
  if (wanted.length === 0 && found.length > 0)
    throw new Error(`有 ${found.length} 个文件匹配，但事先没来得及找全，一个也没有改。请再试一次，或者缩小范围`);
  try {
    await severalAtOnce(wanted, SIDE_BY_SIDE, async ({ path }) => {
      // The search returned only counts and samples, so the new bytes are computed from the file
      // as it is now.
      const replaced = await readBeside<ReplacedText | null>('replace-text', { ...replacement, path }, context);
      if (!replaced?.matches) return;
      await writeUserFile(path, replaced.bytes);
      // Noted only after the write has succeeded, so the number in the error below counts files
      // that really changed.
      matches.set(path, replaced.matches);
    });
  } catch (error) {
    // Files already written keep their new text; nothing is rolled back.
    throw new Error(`${errorMessage(error)}（出错前已改写 ${matches.size} 个文件）`);
  }
  // Keeps the order of the search, whichever write finished first, and takes the counts from the
  // rewriting, which may differ from those of the search.
  return found.filter(({ path }) => matches.has(path)).map((file) => ({ ...file, matches: matches.get(file.path)! }));
}
