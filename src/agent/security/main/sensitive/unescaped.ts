import { firstPlace } from '../../../../base/data/shared/first-place';
import { foldCase, normalizeForDetect } from './detect';
import type { Span } from './patterns';

const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/** A sign as JSON, a shell, an address or XML writes it, in lower case. */
const ESCAPED = new RegExp(
  [
    '\\\\(?:u([\\da-f]{4})|(?!&[#\\w]+;)([^a-z\\d])|n)',
    '%[0-7][\\da-f]|%[cd][\\da-f]%[89ab][\\da-f]|%e[\\da-f](?:%[89ab][\\da-f]){2}|%f[0-4](?:%[89ab][\\da-f]){3}',
    `&(?:${Object.keys(ENTITIES).join('|')}|#\\d{2,5}|#x[\\da-f]{2,4});`,
  ].join('|'),
  'g',
);

interface View {
  text: string;
  /** Where a place in it lies in the text that it was made from. */
  placeOf(span: Span): Span;
}

/** A text in lower case as it stands, and as what reads it understands it: JSON may hold JSON. */
export function viewsOf(text: string): View[] {
  const once = unescaped(text);
  const twice = once && unescaped(once.text);
  return [
    { text, placeOf: (span) => span },
    ...(once ? [once] : []),
    ...(once && twice ? [{ text: twice.text, placeOf: (span: Span) => once.placeOf(twice.placeOf(span)) }] : []),
  ];
}

function unescaped(text: string): View | null {
  /** Behind each sign that was escaped, and how much shorter the text is from there on. */
  const ends: number[] = [];
  const shifts = [0];
  let shift = 0;
  const plain = text.replace(ESCAPED, (written: string, code?: string, sign?: string, at = 0) => {
    const meant = code ? String.fromCharCode(Number.parseInt(code, 16)) : (sign ?? meantBy(written));
    const folded = foldCase(normalizeForDetect(meant));
    shift += written.length - folded.length;
    ends.push(at + written.length - shift);
    shifts.push(shift);
    return folded;
  });
  if (ends.length === 0) return null;
  const before = (index: number): number => index + shifts[firstPlace(ends.length, (place) => ends[place]! > index)]!;
  return { text: plain, placeOf: ([start, end]) => [before(start), before(end)] };
}

function meantBy(written: string): string {
  if (written === '\\n') return '\n';
  if (written.startsWith('%')) return Buffer.from(written.replaceAll('%', ''), 'hex').toString();
  const name = written.slice(1, -1);
  return ENTITIES[name] ?? String.fromCharCode(Number(name.replace('#x', '0x').replace('#', '')));
}
