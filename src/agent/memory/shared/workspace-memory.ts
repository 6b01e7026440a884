export const MEMORY_TYPES = ['user', 'feedback', 'project', 'reference'] as const;
type MemoryType = (typeof MEMORY_TYPES)[number];

export const parseMemoryType = (raw: unknown): MemoryType | undefined => MEMORY_TYPES.find((type) => type === raw);

/** Generated beside the memories; none of them may take its name, also where letter case doesn't count. */
export const INDEX_FILE = 'MEMORY.md';

/** A memory of a workspace, without its text. */
export interface MemoryFileEntry {
  filename: string;
  filePath: string;
  mtimeMs: number;
  description: string | null;
  type?: MemoryType;
  name: string;
}

const FENCE = '---';
const FIELD = /^(\w+):\s*(.+)$/;

/** The fields between the first line and the next like it, and what follows; a text without them is all body. */
export function parseFrontmatter(text: string): { frontmatter: ReadonlyMap<string, string>; body: string } {
  // Git writes the line ends of the computer that it runs on.
  const lines = text.split(/\r?\n/);
  const end = lines[0] === FENCE ? lines.indexOf(FENCE, 1) : -1;
  if (end < 0) return { frontmatter: new Map(), body: text };
  const fields = lines.slice(1, end).flatMap((line): [string, string][] => {
    const [, key, value] = FIELD.exec(line) ?? [];
    return key && value ? [[key, value]] : [];
  });
  return { frontmatter: new Map(fields), body: lines.slice(end + 1).join('\n') };
}

/** A line break in a value would end the field, and could begin another. */
const oneLine = (value: string): string => value.replace(/\s*[\r\n\u2028\u2029]+\s*/g, ' ').trim();

export function memoryText(frontmatter: Readonly<Record<string, string>>, body: string): string {
  const fields = Object.entries(frontmatter).map(([key, value]) => `${key}: ${oneLine(value)}`);
  return [FENCE, ...fields, FENCE, '', body].join('\n');
}

export function indexText(entries: readonly Pick<MemoryFileEntry, 'name' | 'filename' | 'description'>[]): string {
  const lines = entries.map(({ name, filename, description }) => `- [${name}](${filename}) — ${description ?? ''}`);
  return [`# ${INDEX_FILE}`, '', ...lines].join('\n');
}

/** One line for each memory, with the day (UTC) of its last change. */
export function formatMemoryManifest(entries: readonly MemoryFileEntry[]): string {
  return entries
    .map(({ type, filename, mtimeMs, description }) => {
      const day = new Date(mtimeMs).toISOString().slice(0, 10);
      return `- ${type ? `[${type}] ` : ''}${filename} (${day})${description ? `: ${description}` : ''}`;
    })
    .join('\n');
}

export const lastComponent = (name: string): string => name.trim().split(/[/\\]/).at(-1)!;
const withoutEnding = (name: string): string => name.replace(/\.md$/i, '');

/** Finds a memory by its name or its file's, in whatever letter case; a path counts by its last part. */
export function findMemoryByName(entries: readonly MemoryFileEntry[], name: string): MemoryFileEntry | null {
  const wanted = withoutEnding(lastComponent(name).toLowerCase());
  const isWanted = ({ name, filename }: MemoryFileEntry): boolean =>
    name.toLowerCase() === wanted || withoutEnding(filename).toLowerCase() === wanted;
  return (wanted && entries.find(isWanted)) || null;
}

/** Whether a text is more than its slug would tell: other letters are lost there. */
export const outgrowsSlug = (text: string): boolean => /[^\p{ASCII}\P{L}]/u.test(text);

/** The slug that a text gives; "" for one without ASCII letters and digits. */
export function sanitizeFilename(text: string): string {
  const slug = text
    .toLowerCase()
    .replace(/[^a-z0-9_\s-]/g, '')
    .replace(/\s+/g, '-')
    .replace(/-+/g, '-')
    .slice(0, 64);
  return /[a-z0-9]/.test(slug) ? slug : '';
}
