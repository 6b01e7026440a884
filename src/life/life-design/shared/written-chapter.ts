import { pairsOf, shareIn } from '../../../agent/memory/shared/tokenize';
import { bareText } from '../../../chat/models/shared/bare-text';
import { withoutHeading } from './chapters';

/** "（字数：1200字）", "（此处省略，后续补充）". */
const NOTE = /^[（(](?:字数|此处|以下|未完|待续|全文).*[）)]$/;
const SENTENCE_END = /(?<=[。！？])(?![」”])/;
/** "你说过「……」" with the words that are quoted. */
const SAID = /你[^。！？「“"\n]{0,12}[说讲提写][^。！？「“"\n]{0,8}[「“"]([^」”"\n]{5,})[」”"]/g;
/** The share of a quotation's words that its user has used, at least: it may leave out some. */
const OWN = 0.5;

/** What is kept of a chapter that a model has written. `said`: all that the user has said, since models make up quotations. */
export function writtenChapter(index: number, reply: string, said: string): string {
  const words = pairsOf(said);
  const isOwn = (sentence: string): boolean =>
    [...sentence.matchAll(SAID)].every(([, quoted]) => shareIn(words, pairsOf(quoted!)) >= OWN);
  return bareText(withoutHeading(index, reply))
    .split('\n')
    .filter((line) => !NOTE.test(line.trim()))
    .map((line) => line.split(SENTENCE_END).filter(isOwn).join(''))
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}
