import { readFileSync } from 'node:fs';
import { keepStrays, shownText } from '../../../../base/files/main/lossless-text';
import { decodeUserText, encodeUserText, holdsText } from '../../../../base/files/main/user-text';
import { findEditMatch } from '../shared/edit-matchers';
import { looksForeign, mixesEncodings } from '../shared/encoding';
import { fitReplacement } from '../shared/replacement';
import { withSameWords } from '../shared/signs';

const MAX_QUOTED = 200; // characters

export interface EditRequest {
  path: string;
  oldString: string;
  newString: string;
  replaceAll: boolean;
}

export interface Edit {
  /** The whole new file. */
  bytes: Uint8Array;
  oldString: string;
  newString: string;
  replacements: number;
  changes: number;
  matchStrategy: string;
}

const FOREIGN = '文件可能是非 UTF-8 编码（如 GBK），编辑会破坏内容，已拒绝执行。请先将文件转换为 UTF-8 编码后重试';

const toLf = (text: string): string => text.replaceAll('\r\n', '\n');

/** A job: works an edit out without writing it. Throws what the model reads. */
export function planEdit({ path, replaceAll, ...request }: EditRequest): Edit {
  const bytes = readFileSync(path);
  if (!holdsText(bytes)) throw new Error('这是二进制文件，不能作为文本编辑');
  const decoded = decodeUserText(bytes);
  if (!decoded || looksForeign(shownText(decoded))) throw new Error(FOREIGN);
  const { text, strays } = decoded;
  const inFile = toLf(text);
  const shown = shownText({ text: inFile, strays });
  const [oldString, newString] = [toLf(request.oldString), toLf(request.newString)];
  const isNew = (character: string): boolean => character > '\x7F' && !oldString.includes(character);
  if (mixesEncodings(shown) && [...newString].some(isNew)) throw new Error(FOREIGN);
  const notFound = (place = withSameWords(shown, oldString)): Error => {
    const more = request.oldString.length > MAX_QUOTED ? '...' : '';
    const hint = place ? `\n${ownLines(shown, place)}` : '';
    return new Error(`未找到要替换的文本:\n${request.oldString.slice(0, MAX_QUOTED)}${more}${hint}`);
  };

  const match = findEditMatch({ content: shown, search: oldString, replaceAll });
  if (match.status === 'not_found') throw notFound();
  if (match.status === 'ambiguous')
    throw new Error(
      `宽松匹配（${match.strategy}）找到 ${match.candidateCount} 处不同候选，存在歧义。请复制文件原文（含前后行上下文）使匹配唯一。`,
    );
  const { actualString, strategy } = match;
  const pieces = shown.split(actualString);
  const replacements = pieces.length - 1;
  // Of two that overlap only one would be replaced, and nobody knows which is meant.
  const isUnique = shown.indexOf(actualString, pieces[0]!.length + 1) < 0;
  if (!isUnique && !replaceAll)
    throw new Error(
      `找到 ${Math.max(2, replacements)} 处匹配，但 replace_all=false。请设置 replace_all=true 替换全部，或提供更多上下文使匹配唯一。`,
    );
  const fitting = fitReplacement(match, oldString, newString, pieces);
  if (fitting === null)
    throw strategy === 'exact'
      ? new Error(
          `新文本会重复旁边的一行、多关一次括号，或丢掉后几行的缩进，没有改动。${ownLines(shown, actualString)}`,
        )
      : notFound(actualString);

  const breaks = new LineBreaks(text);
  let at = 0;
  const written: string[] = [];
  const parts = pieces.map((piece, i) => {
    const kept = inFile.slice(at, at + piece.length);
    at += piece.length + actualString.length;
    written.push(breaks.putBack(kept, kept));
    if (i === replacements) return kept;
    const found = inFile.slice(at - actualString.length, at);
    const replaced = keepStrays(fitting, actualString, found);
    if (replaced === null) throw notFound();
    written.push(breaks.putBack(replaced, found));
    return kept + replaced;
  });
  return {
    bytes: encodeUserText({ ...decoded, text: written.join('') }),
    oldString: actualString,
    newString: fitting,
    replacements,
    matchStrategy: strategy,
    changes: countChanges(inFile, parts.join('')),
  };
}

/** What the model needs for the next try. Lines may be as long as their file. */
function ownLines(content: string, found: string): string {
  const start = content.indexOf(found);
  const end = start + found.length;
  const before = content
    .slice(Math.max(0, start - MAX_QUOTED), start)
    .split('\n')
    .slice(-2)
    .join('\n');
  const after = content
    .slice(end, end + MAX_QUOTED)
    .split('\n')
    .slice(0, 2)
    .join('\n');
  return `这一处连同前后各一行，原文是:\n${before}${found}${after}\n请照原文的引号、符号、缩进和行数，重写新旧两段文本。`;
}

/** A file may mix the line breaks of two systems: each line keeps its own, and a new one has that of the line before. */
class LineBreaks {
  private readonly breaks: string[];
  private next = 0;

  constructor(text: string) {
    this.breaks = text.match(/\r?\n/g) ?? [];
  }

  /** For a text that takes the place of the file's next stretch. */
  putBack(text: string, inFile: string): string {
    let next = this.next;
    this.next += inFile.split('\n').length - 1;
    return text.replace(/\n/g, () => this.breaks[next < this.next ? next++ : Math.max(0, next - 1)] ?? '\n');
  }
}

/** Lines that differ place by place: one removed and one added for each pair. */
function countChanges(before: string, after: string): number {
  const [old, now] = [before.split('\n'), after.split('\n')];
  const shared = Math.min(old.length, now.length);
  const differing = old.slice(0, shared).filter((line, i) => line !== now[i]).length;
  return differing * 2 + Math.max(old.length, now.length) - shared;
}
