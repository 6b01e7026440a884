/*
 * Searches file contents line by line and words the answer for the model. The arguments are
 * checked and turned into a search, one job lists the files, further jobs search them, and the
 * report for the chosen mode cuts the joined hits to the limit. Two kinds of remarks travel
 * separately to the end: those that make a result incomplete, which also set truncated, and those
 * that just explain what was not looked at.
 */
import { existsSync } from 'node:fs';
import type { ToolContext } from '../../main/context';
import { readBeside } from '../../main/read-beside';
import { toolClass } from '../../main/tool';
import { checkedPattern, namesBreak, noteOnBar } from '../shared/patterns';
import { type FileHits, type GrepCandidates, type GrepSearch, MAX_FOUND_CHARS } from './grep';
import type { SearchAnswer } from './search';
import { searchBeside } from './search-beside';
import { noteOnDocuments, noteOnWithheld, searchRoot } from './walk';

const DEFAULT_RESULTS = 250;
/** Small enough that several threads share a project, large enough that each has something to do. */
const FILES_A_JOB = 700;

type Mode = 'content' | 'files_with_matches' | 'count';
const MODES: Mode[] = ['content', 'files_with_matches', 'count'];

export const GrepTool = toolClass({
  name: 'grep',
  description:
    'Search file contents with regular expressions, with context lines, case sensitivity and file type filtering. Prefer it over file_search for text search in code.',
  inputSchema: {
    type: 'object',
    properties: {
      pattern: {
        type: 'string',
        description: 'Regular expression, e.g. "TODO|FIXME", "function\\\\s+\\\\w+" or "^import .*react"',
      },
      path: {
        type: 'string',
        description: 'File or directory to search (relative to workspace). Defaults to entire workspace.',
      },
      glob: { type: 'string', description: 'File name filter, e.g. "*.js" or "*.{ts,tsx}"' },
      type: { type: 'string', description: 'File type filter (e.g. js, py, go, java, rust)' },
      output_mode: {
        type: 'string',
        enum: MODES,
        description:
          'Output mode: content (show matching lines), files_with_matches (show file paths only), count (show match counts). Default files_with_matches.',
      },
      case_insensitive: { type: 'boolean', description: 'Case-insensitive search (like -i). Default false.' },
      line_numbers: { type: 'boolean', description: 'Show line numbers (like -n). Default true.' },
      context: { type: 'number', description: 'Show N lines of context before and after each match' },
      context_before: { type: 'number', description: 'Show N lines before each match (like -B)' },
      context_after: { type: 'number', description: 'Show N lines after each match (like -A)' },
      head_limit: {
        type: 'number',
        description: 'Maximum number of results to return, default 250. Set to 0 for no limit.',
      },
    },
    required: ['pattern'],
  },
  async implementation(args, context) {
    const { pattern } = args;
    // The same flags go with the search to the jobs, so what is checked here is what runs there.
    const flags = args.case_insensitive ? 'si' : 's';
    checkedPattern(pattern, flags);
    const mode = args.output_mode ?? 'files_with_matches';
    // Zero must survive here, as it stands for no limit; the 250 apply when nothing is given. With
    // infinity the later comparisons with the limit are never true.
    const wanted = args.head_limit ?? DEFAULT_RESULTS;
    const limit = wanted > 0 ? wanted : Number.POSITIVE_INFINITY;
    // context wins over the single sides, even when it is 0. Fractions are cut and negative
    // numbers become 0: 2.7 gives 2, -1 gives 0.
    const around = (lines: number | null | undefined): number => Math.max(0, Math.floor(args.context ?? lines ?? 0));
    // Null tells the jobs to make no blocks of text; the limit then counts files instead of lines.
    const content =
      mode === 'content'
        ? {
            before: around(args.context_before),
            after: around(args.context_after),
            numbers: args.line_numbers !== false,
          }
        : null;

    const path = args.path || '.';
    const root = searchRoot(context, path);
    if (!existsSync(root.folder)) throw new Error(`路径不存在: ${path}`);
    const filter = { glob: args.glob ?? '', type: args.type ?? '' };
    const { files, isNamed, isCut } = await readBeside<GrepCandidates>('grep-files', { root, filter }, context);
    const search = { files, isNamed, pattern, flags, limit, content, root };
    const { hits, note, withheld, documents } = await searchAll(search, context);
    // No hits while some files were left unfinished is no proof that there is nothing, so it ends
    // as an error. A list of files that was cut does not end here; it goes into the report.
    if (hits.length === 0 && note) throw new Error(`其他文件里没有找到${note}`);
    const cut = isCut ? `（文件太多，只搜索了前 ${files.length} 个，请用 path、glob 或 type 缩小范围）` : '';
    const unseen = noteOnNothing(pattern, hits) + noteOnWithheld(withheld) + noteOnDocuments(documents);
    return REPORTS[mode](hits, limit, cut + note, unseen);
  },
});

/** Side by side in several threads; together their answers are that of one search from first to last. */
async function searchAll(
  { files, ...search }: GrepSearch,
  context: ToolContext,
): Promise<{ hits: FileHits[]; note: string; withheld: string[]; documents: string[] }> {
  // One that was named may take its time.
  if (search.isNamed) {
    const { found, documents } = await readBeside<SearchAnswer<FileHits>>('grep', { files, ...search }, context);
    return { hits: found, note: '', withheld: [], documents };
  }
  const isOver = new AbortController();
  const abortSignal = AbortSignal.any([context.abortSignal, isOver.signal]);
  // 5001 files make eight parts, seven of 700 and a last one of 101. Without files there are no
  // parts and the answer is empty.
  const parts = Array.from({ length: Math.ceil(files.length / FILES_A_JOB) }, (_, i) =>
    files.slice(i * FILES_A_JOB, (i + 1) * FILES_A_JOB),
  );
  try {
    // Promise.all keeps the order of the parts, whichever ends first, so hits stay in the order of
    // the list. Each part has the full limit, so together they may bring more than was asked for;
    // the reports cut that.
    const all = await Promise.all(
      parts.map((part) => searchBeside<FileHits>('grep', { ...search, files: part }, { abortSignal })),
    );
    return {
      hits: all.flatMap(({ found }) => found),
      note: all.map(({ note }) => note).join(''),
      withheld: all.flatMap(({ withheld }) => withheld),
      documents: all.flatMap(({ documents }) => documents),
    };
  } finally {
    // Promise.all rejects at the first failure but leaves the other parts running; this stops
    // them. After a success there is nothing left to stop.
    isOver.abort();
  }
}

/** Why an expression may have found nothing: one for several lines fits in none. */
function noteOnNothing(pattern: string, hits: readonly FileHits[]): string {
  if (hits.length > 0) return '';
  const lines = namesBreak(pattern) ? '（是一行一行找的，跨行的内容要分开找，再用 context 看前后几行）' : '';
  return lines + noteOnBar(pattern);
}

const limitNote = (truncated: boolean, limit: number): string =>
  truncated ? `（已达上限 ${limit}，可能还有更多）` : '';

/** What the model reads. `note`: why the search may have missed something, and `withheld`: what it has left out; or "". */
const REPORTS: Record<Mode, (hits: FileHits[], limit: number, note: string, withheld: string) => object> = {
  files_with_matches(hits, limit, note, withheld) {
    const filenames = hits.slice(0, limit).map(({ path }) => path);
    const numFiles = filenames.length;
    // Reaching the limit exactly counts as full, as a search that stops there can't tell whether
    // more would follow.
    const isFull = numFiles >= limit;
    const found = `找到 ${numFiles} 个文件${limitNote(isFull, limit)}${note}${withheld}:\n${filenames.join('\n')}`;
    const content = numFiles > 0 ? found : `未找到匹配文件${note}${withheld}`;
    return { mode: 'files_with_matches', numFiles, truncated: isFull || note !== '', filenames, content };
  },
  count(hits, limit, note, withheld) {
    const files = hits.slice(0, limit);
    const numMatches = files.reduce((sum, { count }) => sum + count, 0);
    const isFull = files.length >= limit;
    return {
      mode: 'count',
      numFiles: files.length,
      numMatches,
      truncated: isFull || note !== '',
      content: files.map(({ path, count }) => `${path}:${count}`).join('\n'),
      message: `共 ${numMatches} 处匹配，分布在 ${files.length} 个文件中${limitNote(isFull, limit)}${note}${withheld}`,
    };
  },
  content(hits, limit, note, withheld) {
    // Blocks are laid end to end before the cut, so the limit counts matching lines across files.
    const found = hits.flatMap(({ blocks }) => blocks);
    let chars = 0;
    // The sum grows for dropped blocks too, so after the first that goes over none gets in, and
    // what is shown is an unbroken beginning. Each job keeps a sum of its own, so the joined
    // blocks can exceed the maximum.
    const blocks = found.slice(0, limit).filter((block) => {
      chars += block.length;
      return chars <= MAX_FOUND_CHARS;
    });
    const notes = note + withheld;
    const content = blocks.length > 0 ? blocks.join('\n') + (notes && `\n${notes}`) : `未找到匹配内容${notes}`;
    const truncated = blocks.length >= limit || chars > MAX_FOUND_CHARS || note !== '';
    return { mode: 'content', numFiles: 0, filenames: [], content, numLines: blocks.length, truncated };
  },
};
