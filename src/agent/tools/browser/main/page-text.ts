import { cutText } from '../../../../base/data/shared/text';
import { addContext, computeDiff, type DiffEntry } from '../../files/shared/line-diff';

const MAX_WORDS = 12_000; // characters
/** Marks have a limit of their own: a page of links would lose its words to them. */
const MAX_MARKS = 8000;
const MAX_REST = 3000;
const MAX_GONE = 100;
export const TRUNCATE_MARK = '\n…[页面文本过长已截断，可用 evaluate 定向取内容]';

/** "[e5 输入框＝小满]"; a value that holds brackets stands in quotes. */
const MARK = /\[e\d+(?:「[^」]*」|[^\]「])*\]/g;
/** Fields and buttons bear their kind, links don't. */
const NAMED_MARK = /\[e\d+ /;

const ANY_MARK = /\[e\d/;

const linesOf = (text: string): string[] => text.split('\n').filter((line) => line.trim() !== '');
const withoutMarks = (text: string): string => text.replace(MARK, '').trim();

/** Where a text has to end. */
function endOf(text: string): number {
  let marks = 0;
  for (const { 0: mark, index } of text.matchAll(MARK)) {
    if (index - marks >= MAX_WORDS) break;
    if (marks + mark.length > MAX_MARKS) return index;
    marks += mark.length;
  }
  return MAX_WORDS + marks;
}

export const isTooLong = (text: string): boolean => text.length > endOf(text);

/** A page as far as it fits, and what can be used behind that. */
export function cutPage(text: string): string {
  if (!isTooLong(text)) return text;
  const end = endOf(text);
  const rest = linesWith(text.slice(end), NAMED_MARK);
  return cutText(text, end, TRUNCATE_MARK) + (rest && `\n后面还有这些能用：\n${rest}`);
}

/** What a person would call a marked element: the words on it, or those before a field; "" where there are none. */
export function wordsAt(text: string, number: number): string {
  const mark = new RegExp(`([^\\n\\t\\]]*)\\[e${number}(?: ([^\\]＝；]*)[^\\]]*)?\\]([^\\n\\t[]*)`).exec(text);
  const [before = '', kind = '', behind = ''] =
    mark?.slice(1).map((words) => words?.replace(/^[\s*]+|[\s*:：]+$/g, '')) ?? [];
  const [, name = ''] = /^(?:\S+) (.+)/.exec(kind) ?? [];
  return (/^(?:输入框|密码框|下拉框|点选框)/.test(kind) ? before || name : behind || name) || kind;
}

/** The lines that hold some marks, with the line before where they bear no name. */
export function linesWith(text: string, marks: RegExp): string {
  const lines = linesOf(text);
  const chosen = lines.flatMap((line, at) => {
    if (!marks.test(line)) return [];
    const before = lines[at - 1];
    return before && !withoutMarks(line) && !ANY_MARK.test(before) ? [before, line] : [line];
  });
  return cutText(chosen.join('\n'), MAX_REST, '\n…');
}

/** What an action has changed, each with a line before and after it, or the whole page where that is hardly more. */
export function changesIn(before: string, now: string): string {
  const diff = computeDiff(linesOf(before), linesOf(now));
  if (diff.every(({ type }) => type === 'context')) return '（页面上的文字没有变化）';
  const changes = withGaps(addContext(diff, 1, diff.length));
  const isShort = changes.length < now.length / 2;
  return cutPage(isShort ? `（只列出变了的地方，其余和之前一样）\n${changes}` : now);
}

function withGaps(entries: readonly DiffEntry[]): string {
  const shown: string[] = [];
  let gone: string[] = [];
  let last = 0;
  const tellGone = (): void => {
    if (gone.length > 0) shown.push(`（不见了：${cutText(gone.join(' '), MAX_GONE, '…')}）`);
    gone = [];
  };
  for (const entry of entries) {
    if (entry.type === 'delete') {
      gone.push(withoutMarks(entry.content));
      continue;
    }
    tellGone();
    if (entry.right_line > last + 1) shown.push('…');
    last = entry.right_line;
    shown.push(entry.type === 'modify' ? entry.new : entry.content);
  }
  tellGone();
  return shown.join('\n');
}
