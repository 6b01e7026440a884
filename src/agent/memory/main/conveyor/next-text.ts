import { clausesOf } from '../../../../base/data/shared/sayings';
import { cutText } from '../../../../base/data/shared/text';
import { pairsOf, shareIn } from '../../shared/tokenize';
import { normalizeLLMBody } from './files';

/** A point of a list, as it is asked for. */
const POINT = /^\s*(?:\*\s|[-•·–—]|\d+[.、)）])\s*\S/;

export const NO_NOTES = '模型没有给出摘要';
export const LOSES = '新的摘要丢掉了原有的内容，没有采用';

/** The share that has to stay of a text's length, and of its points or their clauses. */
const LENGTH_LEFT = 1 / 3;
const LEFT = 1 / 2;
/** The shares of words that a clause, and a whole text, have in common at least with where they come from. */
const KEPT = 0.12;
const OWN = 0.1;
/** The share of a line's words that tells that another text speaks of the same. */
const SAID = 0.2;
/** Of a line without a bullet. */
const TOLD = 0.4;
/** Of fewer points a single change may replace most; of fewer pairs nothing is told by those that are shared. */
const MANY_POINTS = 3;
const SOME_PAIRS = 6;

/** What a model has noted down of a text, in whole lines, without what it says around that; "" where it only talks. */
export function notesIn(reply: string, maxChars: number, told: string): string {
  const source = pairsOf(told);
  const isNote = (line: string): boolean => POINT.test(line) || shareIn(source, pairsOf(line)) >= TOLD;
  const lines = normalizeLLMBody(reply, reply.length).split('\n');
  const notes = lines
    .slice(lines.findIndex(isNote), lines.findLastIndex(isNote) + 1)
    .join('\n')
    .trim();
  if (notes.length <= maxChars) return notes;
  const end = notes.lastIndexOf('\n', maxChars);
  // A long last line alone would take most of them along.
  return end > maxChars / 2 ? notes.slice(0, end).trimEnd() : cutText(notes, maxChars);
}

/** What a text says, point by point: of each clause its pairs. */
const pointsOf = (text: string): ReadonlySet<string>[][] =>
  text
    .split(/[\n。；;！？!?]+/)
    .map((point) =>
      clausesOf(point)
        .map(pairsOf)
        .filter(({ size }) => size > 0),
    )
    .filter((clauses) => clauses.length > 0);

/** Of a text of few points, the lines that notes which take its place say nothing of. */
export function linesLost(next: string, before: string): string[] {
  if (pointsOf(before).length >= MANY_POINTS) return [];
  const pairs = pairsOf(next);
  return before.split('\n').filter((line) => {
    const own = pairsOf(line);
    return own.size > 0 && shareIn(pairs, own) < SAID;
  });
}

/** Whether notes may take the place of a text that was made anew with `added`: they still hold what it says. */
export function canReplace(next: string, before: string, added: string): boolean {
  if (next.length < before.length * LENGTH_LEFT) return false;
  const pairs = pairsOf(next);
  const isKept = (clause: ReadonlySet<string>): boolean => shareIn(pairs, clause) >= KEPT;
  const points = pointsOf(before);
  const clauses = points.flat();
  const isStrange = pairs.size >= SOME_PAIRS && shareIn(pairsOf(`${before}\n${added}`), pairs) < OWN;
  if (isStrange && !clauses.some(isKept)) return false;
  // Some notes drop what is over, others say less of each point.
  return (
    points.length < MANY_POINTS ||
    points.filter((point) => point.some(isKept)).length > points.length * LEFT ||
    clauses.filter(isKept).length > clauses.length * LEFT
  );
}
