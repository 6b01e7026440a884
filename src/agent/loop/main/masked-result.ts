import { isRecord, mapStrings } from '../../../base/data/shared/objects';
import { gapOf, HEAD_SHARE, MAX_RESULT, missingIn } from '../../tools/main/result-text';

/** Longer than any secret: of one that lies across a cut, nothing is left. */
const MARGIN = 8000; // characters
const MAX_TEXT = MAX_RESULT + 2 * MARGIN;
/** Of all texts together. */
const MAX_TEXTS = 4 * MAX_RESULT;

/** Beginning and end of a long text, with a margin each. */
interface Cut {
  head: string;
  tail: string;
  missing: number;
}

/** Stands for a text that was cut, and names the field of the cut texts. Nobody writes such a character. */
const PLACE = '\uF8FF';

/**
 * A result as the model may see it. Masking takes time for every character, and the model never reads more than
 * `resultText` leaves: what that would drop goes first.
 */
export async function maskedResult(result: object, mask: (record: object) => Promise<unknown>): Promise<unknown> {
  const cuts: Cut[] = [];
  const short = shortened(result, cuts);
  if (cuts.length === 0) return mask(short);
  const masked = await mask({ ...short, [PLACE]: cuts.map(({ head, tail }) => [head, tail]) });
  // What can't be searched is replaced as a whole.
  if (!isRecord(masked)) return masked;
  const { [PLACE]: pieces, ...rest } = masked as { [PLACE]: [string, string][] };
  const texts = pieces.map(([head, tail], i) => head.slice(0, -MARGIN) + gapOf(cuts[i]!.missing) + tail.slice(MARGIN));
  return mapStrings(rest, (text) => (text.startsWith(PLACE) ? (texts[Number(text.slice(1))] ?? text) : text));
}

function shortened(result: object, cuts: Cut[]): object {
  let left = MAX_TEXTS;
  const shorten = (value: unknown, isInside: boolean): unknown => {
    if (typeof value === 'string') {
      left -= Math.min(value.length, MAX_TEXT);
      return value.length > MAX_TEXT ? `${PLACE}${cuts.push(cutOf(value)) - 1}` : value;
    }
    left--;
    if (Array.isArray(value)) {
      const members: unknown[] = [];
      for (const member of value) if (left > 0) members.push(shorten(member, true));
      return members;
    }
    if (!isRecord(value)) return value;
    const members: [string, unknown][] = [];
    for (const [key, member] of Object.entries(value))
      if (left > 0 || !isInside) members.push([key, shorten(member, true)]);
    return Object.fromEntries(members);
  };
  return shorten(result, false) as object;
}

function cutOf(text: string): Cut {
  const head = Math.floor(MAX_RESULT * HEAD_SHARE);
  const tail = MAX_RESULT - head;
  return {
    head: text.slice(0, head + MARGIN),
    tail: text.slice(-tail - MARGIN),
    missing: text.length - MAX_RESULT + missingIn(text),
  };
}
