import { createHash } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { plainText } from '../../../../base/data/shared/sayings';
import { cutText } from '../../../../base/data/shared/text';
import { replaceFileSync } from '../../../../base/files/main/atomic';
import { readTextFile, safeRead } from '../../../../base/files/main/text-file';

export const MAX_EXPERIENCE_CHARS = 500;
export const MAX_ENTRIES_PER_CATEGORY = 200;
const MAX_CATEGORY_CHARS = 40;
const MAX_SLUG_CHARS = 48;
const SNIPPET_CHARS = 20;
const INDEX_DESC_CAP = 120;
const INDEX = 'index.md';

const TITLE_LINE = /^<!--\s*experience-title:\s*([\w+/=-]+)\s*-->$/;
/** The steps of an entry may be numbered as well: they stand further in. */
const ENTRY = /^ {0,2}\d+\.\s+/;
const STEP = '   ';

export const INVALID_CATEGORY = 'invalid experience category';

/** What one category holds. */
interface ExperienceDocument {
  file: string;
  title: string;
  /** Numbered lines, one an entry. */
  body: string;
}

/** A category's title. Throws for names that are none. */
export function normalizeCategory(name: unknown): string {
  const title = String(name ?? '').trim();
  const isRefused = title.length > MAX_CATEGORY_CHARS || /[\0\r\n/\\]|\.\.|^[a-z]:|^\.?$/i.test(title);
  if (isRefused) throw new Error(INVALID_CATEGORY);
  return title;
}

/** Titles that look alike still get files of their own. */
export function buildStorageFileName(name: unknown): string {
  const title = normalizeCategory(name);
  const words = title.normalize('NFKC').toLowerCase();
  const slug = cutText(words.replace(/[^\p{L}\p{N}]+/gu, '-').replace(/^-|-$/g, ''), MAX_SLUG_CHARS);
  const hash = createHash('sha1').update(title).digest('hex').slice(0, 10);
  return `${slug || 'experience'}-${hash}.md`;
}

function parseDocument(content: string, fallbackTitle: string): Omit<ExperienceDocument, 'file'> {
  const [first = '', ...rest] = content.split(/\r?\n/);
  const code = TITLE_LINE.exec(first)?.[1];
  if (code === undefined) return { title: fallbackTitle, body: content.trimEnd() };
  const title = Buffer.from(code, 'base64url').toString().trim();
  return { title: title || fallbackTitle, body: rest.join('\n').replace(/^\n+/, '').trimEnd() };
}

const serializeDocument = (title: string, body: string): string =>
  `<!-- experience-title: ${Buffer.from(title).toString('base64url')} -->\n${body}\n`;

export function listDocuments(folder: string, read = safeRead): ExperienceDocument[] {
  let names: string[] = [];
  try {
    names = readdirSync(folder);
  } catch {
    // Nothing has been learned yet.
  }
  return names
    .filter((name) => name.endsWith('.md') && name !== INDEX)
    .sort()
    .map((file) => ({ file, ...parseDocument(read(join(folder, file)), file.slice(0, -'.md'.length)) }));
}

/** The titles of all categories, also of those without entries. */
export const listCategories = (folder: string): string[] => listDocuments(folder).map(({ title }) => title);

/** The category of that name; where there is none, one that is written in other letters, as "csv" for "CSV". */
export function readCategory(folder: string, name: unknown): Omit<ExperienceDocument, 'file'> | null {
  const wanted = normalizeCategory(name);
  const documents = listDocuments(folder);
  const isAlike = ({ title }: ExperienceDocument): boolean => plainText(title) === plainText(wanted);
  return documents.find(({ title }) => title === wanted) ?? documents.find(isAlike) ?? null;
}

/** Each whole, with the lines that belong to it. */
const wholeEntries = (body: string): string[] =>
  body
    .split(/^(?= {0,2}\d+\.\s)/m)
    .filter((part) => ENTRY.test(part))
    .map((part) => part.replace(ENTRY, '').replaceAll(`\n${STEP}`, '\n').trim());

/** The first line of each. */
export const extractEntries = (body: string): string[] =>
  wholeEntries(body)
    .map((entry) => entry.split('\n', 1)[0]!.trim())
    .filter(Boolean);

/** Whether a text holds another one between its words: "用表格" is no part of "不用表格". */
function isPartOf(text: string, part: string): boolean {
  const isWord = (sign: string | undefined): boolean => /[\p{L}\p{N}]/u.test(sign ?? '');
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + 1))
    if (!isWord(text[at - 1]) && !isWord(text[at + part.length])) return true;
  return false;
}

export type RecordResult =
  { added: true; total: number } | { added: false; reason: 'duplicate' | 'full' | 'invalid' | 'long' };

/** Adds a way of doing things to its category. */
export function recordEntry(folder: string, category: unknown, said: unknown): RecordResult {
  const title = normalizeCategory(category);
  const lines = String(said ?? '')
    .trim()
    .split(/\s*\n/);
  const content = lines.join('\n');
  if (!content) return { added: false, reason: 'invalid' };
  if (content.length > MAX_EXPERIENCE_CHARS) return { added: false, reason: 'long' };
  const known = listDocuments(folder, readTextFile).find((document) => document.title === title);
  const path = join(folder, known?.file ?? buildStorageFileName(title));
  const body = known?.body ?? readTextFile(path).trimEnd();
  if (wholeEntries(body).some((entry) => isPartOf(entry, content))) return { added: false, reason: 'duplicate' };
  const total = extractEntries(body).length + 1;
  if (total > MAX_ENTRIES_PER_CATEGORY) return { added: false, reason: 'full' };
  replaceFileSync(path, serializeDocument(title, `${body}${body && '\n'}${total}. ${lines.join(`\n${STEP}`)}`));
  rebuildIndex(folder);
  return { added: true, total };
}

/** Tells of each category what it holds, in three lines. */
function rebuildIndex(folder: string): void {
  const documents = listDocuments(folder);
  const blocks = documents.flatMap(({ file, title, body }) => {
    const entries = extractEntries(body);
    if (entries.length === 0) return [];
    const summary = entries.map((entry) => cutText(entry, SNIPPET_CHARS, '…')).join('; ');
    const shown = summary.length > INDEX_DESC_CAP ? cutText(summary, INDEX_DESC_CAP - 1, '…') : summary;
    return [`# ${title}（${entries.length} 条）\n${shown}\n→ ${file}`];
  });
  replaceFileSync(join(folder, INDEX), documents.length > 0 ? `${blocks.join('\n\n')}\n` : '');
}

export const readIndex = (folder: string): string => safeRead(join(folder, INDEX)).trim();
