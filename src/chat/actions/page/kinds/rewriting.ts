import { escapeRegex } from '../../../../base/data/shared/text';
import type { ChatAction } from '../../shared/actions';
import { newText, Refusal, trimmedText, Unclear } from '../../shared/fields';
import { before } from './kind';

/** Of longer texts the model has seen only a part. */
const SEEN = 400; // characters
const BLANK = /\s/;

/** How the model is told to change a text. It sees none with its line breaks, and long ones only in part. */
export const REWRITING =
  '只补几句，用 add_text（接在最后的话）；只改一处，用 old_text（照抄原文里的那几个字）和 new_text；用户要整篇重写，才用 new_content（全文）';

interface Rewriting {
  content: string;
  /** For the card. */
  details: string[];
  leftOut: string[];
}

/** What an action makes of a text of the user's; null: nothing. `whole`: the new text, where the action has all of it. */
export function rewritten(old: string, action: ChatAction, whole: unknown = action.new_content): Rewriting | null {
  const added = trimmedText(action.add_text);
  const replaced = trimmedText(action.old_text);
  if (added || replaced) {
    // An empty one is meant, a missing one may stand under another name.
    if (replaced && typeof action.new_text !== 'string') throw new Unclear('没说要改成什么');
    const text = newText(action.new_text) ?? '';
    const changed = replaced ? withOther(old, replaced, text) : old;
    return {
      content: [changed.trimEnd(), added].filter(Boolean).join('\n'),
      details: [...(replaced ? [before(replaced), `改成：${text || '（删掉）'}`] : []), added && `最后加上：${added}`],
      leftOut: [],
    };
  }
  const written = newText(whole);
  if (written === undefined) return null;
  const content = inLayoutOf(old, written);
  const isShorter = old.length > SEEN && content.length < old.length;
  return {
    content,
    details: [before(old), `改成：${content || '（清空）'}`],
    leftOut: isShorter ? [`原文有 ${old.length} 字，改完只剩 ${content.length} 字`] : [],
  };
}

/** The white space doesn't count: the model can't know it. */
function withOther(text: string, part: string, other: string): string {
  const signs = [...part].filter((sign) => !BLANK.test(sign)).map(escapeRegex);
  const [place, ...others] = text.matchAll(new RegExp(signs.join('\\s*'), 'gu'));
  if (!place) throw new Refusal('原文里没有要改的那几个字');
  if (others.length > 0) throw new Refusal('原文里有好几处一样的，没说清楚改哪一处');
  const [start, end] = [text.slice(0, place.index), text.slice(place.index + place[0].length)];
  const isLine = /(?:^|\n)$/.test(start) && /^(?:\n|$)/.test(end);
  return start + other + (isLine && !other ? end.slice(1) : end);
}

/** A text that a model has written anew keeps the user's own line breaks around what it has changed. */
function inLayoutOf(old: string, written: string): string {
  const signs = (text: string): number[] =>
    Array.from({ length: text.length }, (_, place) => place).filter((place) => !BLANK.test(text[place]!));
  const [places, others] = [signs(old), signs(written)];
  const isSame = (place = -1, other = -1): boolean => old[place] === written[other] && place >= 0;
  let start = 0;
  while (isSame(places[start], others[start])) start++;
  const most = Math.min(places.length, others.length) - start;
  let end = 0;
  while (end < most && isSame(places.at(-1 - end), others.at(-1 - end))) end++;
  if (start + end === 0) return written;
  if (start === places.length && start === others.length) return old;
  const between = written.slice(start ? others[start - 1]! + 1 : 0, end ? others.at(-end) : undefined);
  // Whoever only breaks lines, and never leaves a blank, wants another line.
  const isList = /\n/.test(old.trim()) && !/[^\S\n]/.test(old) && !between.includes('\n');
  return (
    old.slice(0, start ? places[start - 1]! + 1 : 0) +
    (isList ? between.replace(/\s+/g, '\n') : between) +
    (end ? old.slice(places.at(-end)) : '')
  );
}
