/** The text of a skill: a header between two lines "---", then the instructions. */
interface SkillText {
  /** null: the text has none. */
  header: string[] | null;
  body: string;
}

export type HeaderValue = string | string[];

interface HeaderLine {
  line: string;
  /** What the line belongs to. */
  key: string | null;
  /** "text" goes on with a value, or holds keys of its own that aren't the skill's. */
  role: 'key' | 'item' | 'text' | 'other';
  value: string;
}

const RULE = /^---\s*$/;

export function splitSkillText(raw: string): SkillText {
  const text = raw.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n');
  const lines = text.split('\n');
  // The header holds a line at least, and the line that ends it has an end of its own.
  const end = lines.findIndex((line, i) => i > 1 && i < lines.length - 1 && RULE.test(line));
  if (end < 0 || !RULE.test(lines[0]!)) return { header: null, body: text };
  const body = lines.slice(end + 1);
  while (body.length > 1 && !body[0]!.trim()) body.shift();
  return { header: lines.slice(1, end), body: body.join('\n') };
}

/** The part of YAML that skills use: texts in all their forms, and lists of texts. Nothing becomes a number or a date. */
export function parseSimpleYaml(header: readonly string[]): Map<string, HeaderValue> {
  const values = new Map<string, HeaderValue>();
  const lines = readHeader(header);
  for (const [i, { key, role, value }] of lines.entries()) {
    if (key === null) continue;
    if (role === 'key') values.set(key, valueFrom(value, textsBelow(lines, i)));
    if (role !== 'item') continue;
    const items = values.get(key);
    const item = scalar(value.trim());
    values.set(key, [...(Array.isArray(items) ? items : []), ...(item ? [item] : [])]);
  }
  return values;
}

/** Sets some keys of a header; everything else in the text stays as it was. */
export function withHeader(raw: string, changes: Readonly<Record<string, unknown>>): string {
  const { header, body } = splitSkillText(raw);
  const replaced = (key: string | null): key is string => key !== null && Object.hasOwn(changes, key);
  const lineOf = (key: string): string => `${key}: ${formatFrontmatterValue(key, changes[key])}`;
  const lines = readHeader(header ?? []).flatMap(({ line, key, role }) => {
    if (!replaced(key) || role === 'other') return [line];
    return role === 'key' ? [lineOf(key)] : [];
  });
  const known = parseSimpleYaml(header ?? []);
  const added = Object.keys(changes).filter((key) => !known.has(key));
  return ['---', ...lines, ...added.map(lineOf), '---', ...(header ? [] : ['']), body].join('\n');
}

function formatFrontmatterValue(key: string, value: unknown): string {
  if (key === 'tags')
    return `[${normalizeTags(Array.isArray(value) ? value : [])
      .map(written)
      .join(', ')}]`;
  return written(String(value).replace(/\r?\n/g, ' ').trim());
}

/** In quotes where it would mean something else without. */
const written = (text: string, _?: number, list?: readonly string[]): string =>
  /^~$|^[[\]{}#&*!|>'"%@`,]|^[-?:](\s|$)|:(\s|$)|\s#/.test(text) || (list && /[,[\]{}]/.test(text))
    ? JSON.stringify(text)
    : text;

/** A list, or a text with commas between the tags. */
export function normalizeTags(value: unknown): string[] {
  const tags = typeof value === 'string' ? value.split(',') : Array.isArray(value) ? value : [];
  return tags.map((tag) => String(tag).trim()).filter(Boolean);
}

/** The value is the text that stands below, further in: kept in lines, or flowing. */
const BLOCK = /^[|>][+-]?\d?[+-]?(\s+#.*)?$/;

const INNER_KEY = /^[\w.-]+:(\s|$)/;

/** Whether a list or a text in quotes goes on in the next line, wherever that begins. */
const isOpen = (value: string): boolean => /^["'[{]/.test(value) && !CLOSED.test(value);

/** Only what stands as far out as the first key is a key of the skill's. */
function readHeader(header: readonly string[]): HeaderLine[] {
  let key: string | null = null;
  let keyIndent = 0;
  /** Whatever stands further in is text, or has keys of its own. */
  let isBlock = false;
  let isEmpty = false;
  let soFar = '';
  return header.map((line) => {
    const text = line.trim();
    if (text && isOpen(soFar) && !INNER_KEY.test(text)) {
      soFar += ` ${text}`;
      return { line, key, role: 'text', value: text };
    }
    const isInner = key !== null && line.search(/\S|$/) > keyIndent;
    isBlock ||= isInner && isEmpty && INNER_KEY.test(text);
    isEmpty &&= !text;
    if (isBlock && (!text || isInner)) return { line, key, role: 'text', value: text };
    isBlock = false;
    if (!text || text.startsWith('#')) return { line, key, role: 'other', value: '' };
    if (key !== null && /^-( |$)/.test(text)) return { line, key, role: 'item', value: text.slice(2) };
    if (isInner) return { line, key, role: 'text', value: text };
    const colon = text.indexOf(':');
    if (colon < 0) return { line, key, role: 'other', value: '' };
    if (key === null) keyIndent = line.search(/\S/);
    key = scalar(text.slice(0, colon).trim());
    const value = text.slice(colon + 1).trim();
    isBlock = BLOCK.test(value);
    isEmpty = !value;
    soFar = value;
    return { line, key, role: 'key', value };
  });
}

/** What goes on with the value of a key; blank lines stand for themselves. */
function textsBelow(lines: readonly HeaderLine[], at: number): string[] {
  const end = lines.findIndex(({ role }, i) => i > at && role !== 'text' && role !== 'other');
  const below = lines.slice(at + 1, end < 0 ? lines.length : end);
  return below.filter(({ role, line }) => role === 'text' || !line.trim()).map(({ value }) => value);
}

function valueFrom(first: string, below: readonly string[]): HeaderValue {
  if (first.startsWith('|') && BLOCK.test(first)) return below.join('\n').trim();
  if (BLOCK.test(first)) return flowing(below);
  if (!first && INNER_KEY.test(below.find(Boolean) ?? '')) return '';
  const [, list] = /^(\[.*\])(?:\s+#.*)?$/s.exec(flowing([first, ...below].map(withoutListNote))) ?? [];
  return list ? itemsIn(list.slice(1, -1)) : scalar(flowing([first, ...below]));
}

/** A line's end is a space, an empty line is one. */
const flowing = (texts: readonly string[]): string =>
  texts
    .map((text) => text || '\n')
    .join(' ')
    .replace(/ ?\n ?/g, '\n')
    .trim();

const QUOTED = /"(?:[^"\\]|\\.)*"|'(?:[^']|'')*'/s;
const ITEM = new RegExp(`\\s*(${QUOTED.source}|[^,]*)\\s*(?:,|$)`, 'gs');
const LIST_NOTE = new RegExp(`((?<=(?:^|[[,])\\s*)(?:${QUOTED.source}))|(?:^|\\s)#\\s.*$`, 'g');
const WHOLE = new RegExp(`^(${QUOTED.source})(?:\\s+#.*)?$`, 's');
/** What follows is text: "[必读] 写周报时用". */
const CLOSED = new RegExp(`^(?:${QUOTED.source}|\\[.*\\]|\\{.*\\})`, 's');

const itemsIn = (list: string): string[] =>
  [...list.matchAll(ITEM)].map(([, item]) => scalar(item!.trim())).filter(Boolean);

/** What stands behind a "#" is none of a value. People also write "#3" and mean it. */
const withoutNote = (text: string): string => text.replace(/(^|\s)#\s.*$/, '');

/** The same for a line of a list, whose items may hold such a sign in quotes. */
const withoutListNote = (line: string): string => line.replace(LIST_NOTE, (_, item = '') => item);

/** A text without the quotes and signs that only YAML needs. */
function scalar(value: string): string {
  const quoted = WHOLE.exec(value)?.[1];
  if (!quoted) return value === '~' ? '' : withoutNote(value);
  const inner = quoted.slice(1, -1);
  if (quoted.startsWith("'")) return inner.replaceAll("''", "'");
  const signs: Record<string, string> = { n: '\n', t: '\t', r: '\r' };
  return inner.replace(/\\(?:x(\w{2})|u(\w{4})|(.))/gs, (_, x, u, sign) =>
    sign === undefined ? String.fromCharCode(Number.parseInt(x ?? u, 16)) : (signs[sign] ?? sign),
  );
}
