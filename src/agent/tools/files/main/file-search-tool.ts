/*
 * Looks for a text or an expression in the files below a folder and returns the matching lines by
 * file. The tool fills in defaults, checks the folder and the expression, and passes the search to
 * `searchFiles`, which `searchBeside` runs as the `file-search` job. There each file is filtered
 * by name, read through `SearchedFiles` and tested line by line. What could not be searched comes
 * back beside the matches and ends up in the message, so that an incomplete search can be told
 * from one without matches.
 */
import { type Dirent, readdirSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { PathGuard } from '../../../security/main/path-guard';
import { toolClass } from '../../main/tool';
import { checkedPattern, linePattern, noteOnBar } from '../shared/patterns';
import { fileFilter } from './file-filter';
import { fittingLines, inCourse, type SearchAnswer, type SearchCourse, SearchedFiles } from './search';
import { searchBeside } from './search-beside';
import { isPassedEntry, noteOnDocuments, noteOnWithheld, type SearchRoot, searchRoot, walkReadable } from './walk';

const DEFAULT_FILES = 20;
/**
 * Limits the lines shown; `match_count` still gives the number of all matching lines in the file.
 */
const MAX_LINES_A_FILE = 10;
const MAX_LINE_CHARS = 200;

interface TextSearch {
  root: SearchRoot;
  query: string;
  regex: boolean;
  /**
   * As the model wrote it; "" searches files of every name.
   */
  ending: string;
  maxResults: number;
  course: SearchCourse;
}

interface FileMatches {
  file_path: string;
  match_count: number;
  matches: { line_number: number; line_content: string }[];
}

export const FileSearchTool = toolClass({
  name: 'file_search',
  description:
    'Search file contents within the workspace. Supports simple string matching and regex. Returns matching file paths, line numbers, and content. Use grep for regex search, use glob for filename matching.',
  inputSchema: {
    type: 'object',
    properties: {
      query: {
        type: 'string',
        description:
          'Search query. Defaults to case-insensitive string matching; enables regex when regex option is set.',
      },
      dir_path: {
        type: 'string',
        description: 'Directory to search (relative to workspace root). Defaults to entire workspace.',
      },
      file_pattern: {
        type: 'string',
        description: 'File name ending or pattern, such as .txt or *.{js,ts}. Empty searches all files.',
      },
      regex: { type: 'boolean', description: 'Use regex matching, default false' },
      max_results: { type: 'number', description: 'Maximum number of files to return, default 20' },
    },
    required: ['query'],
  },
  async implementation(args, context) {
    const { query } = args;
    const dir_path = args.dir_path ?? '.';
    const ending = args.file_pattern ?? '';
    const maxResults = args.max_results ?? DEFAULT_FILES;
    const regex = args.regex === true;
    const root = searchRoot(context, dir_path);
    if (!(await stat(root.folder).catch(() => null))) throw new Error(`Directory not found: ${dir_path}`);
    // Checked before the job starts, with the same flag that `lineTest` uses there.
    if (regex) checkedPattern(query, 'i');
    const search: Omit<TextSearch, 'course'> = { root, query, regex, ending, maxResults };
    const {
      found: results,
      note,
      withheld,
      documents,
    } = await searchBeside<FileMatches>('file-search', search, context);
    // With no matches and a search that was cut short, an empty list would read as proof that the
    // text is nowhere, so this is an error instead.
    if (results.length === 0 && note) throw new Error(`其他文件里没有找到${note}`);
    // Exactly 20 results at a limit of 20 count as full, because the search stops there without
    // knowing whether others follow. The message therefore says "possibly".
    const isFull = results.length >= maxResults;
    const more = ` — 已达上限 ${maxResults}，可能还有更多，请用更精确的查询词/目录/file_pattern 缩小范围`;
    const hint = results.length === 0 ? (regex ? noteOnBar(query) : noteOnSigns(query)) : '';
    const where = isFull ? more : ending && ` in ${ending} files`;
    return {
      query,
      dir_path,
      file_pattern: ending || 'all files',
      total_files_found: results.length,
      truncated: isFull || note !== '',
      results,
      message: `Found ${results.length} files containing "${query}"${where}${hint}${note}${noteOnWithheld(withheld)}${noteOnDocuments(documents)}`,
    };
  },
});

/** Names of files and expressions are often looked for as a text. */
const noteOnSigns = (query: string): string =>
  /[*?|\\]/.test(query) ? '（找的是文件里一字不差的这段文字。按文件名找请用 glob，用正则表达式请设 regex）' : '';

/**
 * Both ways ignore case: the expression by its flag, the plain text by lowering query and line
 * alike.
 */
function lineTest(query: string, regex: boolean): (line: string) => boolean {
  if (regex) {
    const expression = linePattern(query, 'i');
    return (line) => expression.test(line);
  }
  const wanted = query.toLowerCase();
  return (line) => line.toLowerCase().includes(wanted);
}

/** Endings alone, such as ".txt" or ".ts, !.test.ts", are patterns, too. */
const patternOf = (ending: string): string =>
  /[*?[{/\\]/.test(ending)
    ? ending
    : ending
        .split(/\s*[,;]\s*|\s+(?=!?\.)/)
        .map((each) => each.replace(/^(?!!)|^!(?=\.)/, '$&*'))
        .join(',');

/** A job. */
export function searchFiles({ root, query, regex, ending, maxResults, course }: TextSearch): SearchAnswer<FileMatches> {
  const fits = lineTest(query, regex);
  const files = new SearchedFiles(root);
  const results: FileMatches[] = [];
  const entries = readdirSync(root.folder, { withFileTypes: true });
  const filter = ending ? fileFilter(root, patternOf(ending)) : null;
  // Entries that are normally skipped are visited after all when the pattern names them.
  const passesOver = (entry: Dirent): boolean => isPassedEntry(entry) && !filter?.names(entry.name);
  const found = walkReadable(root.folder, { guard: new PathGuard(root.guard), passesOver, entries });
  for (const { path, below, entry } of inCourse(found, (file) => root.prefix + file.below, course)) {
    if (results.length >= maxResults) break;
    // The pattern is matched against the path below the searched folder, whereas results carry the
    // prefix so that other tools can use them.
    if (!entry.isFile() || !(filter?.fits(below) ?? true)) continue;
    // A file without a usable text gives no lines and so drops out as one without matches.
    const lines = files.textOf(path, root.prefix + below)?.split('\n') ?? [];
    const matches = fittingLines(lines, query, fits);
    if (matches.length === 0) continue;
    results.push({
      file_path: root.prefix + below,
      match_count: matches.length,
      matches: matches.slice(0, MAX_LINES_A_FILE).map((at) => {
        // `at` counts from 0 and line numbers from 1. The line is cut after 200 characters, so a
        // match further along is counted but not visible.
        return { line_number: at + 1, line_content: lines[at]!.trim().slice(0, MAX_LINE_CHARS) };
      }),
    });
  }
  // Read after the loop, once the files left out are known.
  return { found: results, ...files.leftOut };
}
