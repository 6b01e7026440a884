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

/** Its own small subset of YAML: texts and lists of texts, one level deep, without escapes. */
export function parseSimpleYaml(header: readonly string[]): Map<string, HeaderValue> {
  const values = new Map<string, HeaderValue>();
  const lines = readHeader(header);
  for (const [i, { key, role, value }] of lines.entries()) {
    if (key === null) continue;
    if (role === 'key') values.set(key, BLOCK.test(value) ? textBelow(lines, i) : valueIn(value));
    if (role !== 'item') continue;
    const items = values.get(key);
    const item = unquotedItem(value);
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
  if (key !== 'tags') return String(value).replace(/\r?\n/g, ' ').trim();
  return `[${normalizeTags(Array.isArray(value) ? value : []).join(', ')}]`;
}

/** A list, or a text with commas between the tags. */
export function normalizeTags(value: unknown): string[] {
  const tags = typeof value === 'string' ? value.split(',') : Array.isArray(value) ? value : [];
  return tags.map((tag) => String(tag).trim()).filter(Boolean);
}

/** The value is the text that stands below, further in: kept in lines, or flowing. */
const BLOCK = /^[|>][+-]?$/;

function readHeader(header: readonly string[]): HeaderLine[] {
  let key: string | null = null;
  let blockIndent = Number.POSITIVE_INFINITY;
  return header.map((line) => {
    const text = line.trim();
    const indent = line.search(/\S|$/);
    if (blockIndent !== Number.POSITIVE_INFINITY && (!text || indent > blockIndent))
      return { line, key, role: 'text', value: text };
    blockIndent = Number.POSITIVE_INFINITY;
    if (!text || text.startsWith('#')) return { line, key, role: 'other', value: '' };
    if (key !== null && text.startsWith('- ')) return { line, key, role: 'item', value: text.slice(2) };
    const colon = text.indexOf(':');
    if (colon < 0) return { line, key, role: 'other', value: '' };
    key = text.slice(0, colon).trim();
    const value = text.slice(colon + 1).trim();
    if (BLOCK.test(value)) blockIndent = indent;
    return { line, key, role: 'key', value };
  });
}

function textBelow(lines: readonly HeaderLine[], at: number): string {
  const end = lines.findIndex(({ role }, i) => i > at && role !== 'text');
  const texts = lines.slice(at + 1, end < 0 ? lines.length : end).map(({ value }) => value);
  const isFlowing = lines[at]!.value.startsWith('>');
  return (
    isFlowing
      ? texts
          .map((text) => text || '\n')
          .join(' ')
          .replace(/ ?\n ?/g, '\n')
      : texts.join('\n')
  ).trim();
}

function valueIn(written: string): HeaderValue {
  const value = /^(["']).*\1$/s.test(written) ? written.slice(1, -1) : written;
  if (!/^\[.*\]$/s.test(value)) return value;
  return value.slice(1, -1).split(',').map(unquotedItem).filter(Boolean);
}

const unquotedItem = (item: string): string => item.trim().replace(/^["']/, '').replace(/["']$/, '');
