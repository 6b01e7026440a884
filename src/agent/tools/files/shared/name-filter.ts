import { escapeRegex } from '../../../../base/data/shared/text';

/** Which files a search takes, by their names. */
export interface NameFilter {
  /** `path`: from the folder that is searched, with "/" between the names. */
  fits(path: string): boolean;
  /** Whether the pattern speaks of such a name itself, so that nobody passes it over. */
  names(name: string): boolean;
}

const MAX_ALTERNATIVES = 1000;
const WILDCARDS: Readonly<Record<string, string>> = { '**/': '(?:.*/)?', '**': '.*', '*': '[^/]*', '?': '[^/]' };

/**
 * What a pattern means in all tools, as in the files of git: a name alone fits in every folder, a path counts from the
 * folder that is searched, a folder stands for all in it, and "!" for all others. What stands in brackets is one of these
 * characters, or a name that is written so. Throws for what can't be a pattern.
 */
export function nameFilter(pattern: string, { matchesCase = false } = {}): NameFilter {
  const isExcluding = pattern.startsWith('!');
  const given = (isExcluding ? pattern.slice(1) : pattern).trim();
  const written = /^\.?\/?$/.test(given) && given ? '**' : given;
  const refusal = refusalOf(written);
  if (refusal) throw new Error(`「${pattern}」${refusal}`);
  const flags = matchesCase ? 's' : 'is';
  const alternatives = severalIn(written).flatMap(expandBraces);
  const paths = alternatives.map((path) => new RegExp(pathSource(path), flags));
  const names = alternatives
    .flatMap((path) => path.split('/'))
    .filter((name) => /^[^*?!]/.test(name))
    .map((name) => new RegExp(`^${globSource(name)}$`, flags));
  const fitsAny = (expressions: readonly RegExp[], text: string): boolean =>
    expressions.some((expression) => expression.test(text));
  return {
    fits: (path) => fitsAny(paths, path) !== isExcluding,
    names: (name) => !isExcluding && fitsAny(names, name),
  };
}

function refusalOf(pattern: string): string | null {
  if (!pattern) return '是空的，没有说要哪些文件';
  const isExpression = /^\^|\$$|\\[.\w]|\([^)]*\|/.test(pattern);
  if (isExpression) return '像是正则表达式。这里要写文件名的样子，比如 *.ts、src/**/*.{js,tsx}';
  if (pattern.split('/').includes('..')) return '指到了要找的文件夹外面，请把那个文件夹写进路径参数';
  const isOpen = (opening: string, closing: string): boolean =>
    pattern.split(opening).length > pattern.split(closing).length && /[*?,]/.test(pattern);
  return isOpen('{', '}') || isOpen('[', ']') ? '里的括号没有写完' : null;
}

/** Models also write several patterns in a row. A comma or a space alone may be part of a name. */
function severalIn(pattern: string): string[] {
  const parts = pattern.split(/(?:\s*[,;|]\s*|\s+(?=\*\*?[./]))(?![^{]*\})/);
  return parts.every((part) => /[*?]/.test(part)) ? parts : [pattern];
}

/** Braces that belong to a name. Nobody writes such characters. */
const [OPENING, CLOSING] = ['\uE000', '\uE001'];

/** "a{b,c}" stands for "ab" and "ac", and "a{b}" also for a name that is written so. */
function expandBraces(pattern: string): string[] {
  const done: string[] = [];
  const open = [pattern];
  for (let next = open.pop(); next !== undefined; next = open.pop()) {
    const [braces, choices] = /\{([^{}]+)\}/.exec(next) ?? [];
    if (!braces) done.push(next);
    else for (const choice of choices!.split(',')) open.push(next.replace(braces, () => choice.trim()));
    if (braces && !choices!.includes(',')) open.push(next.replace(braces, () => OPENING + choices + CLOSING));
    if (open.length + done.length > MAX_ALTERNATIVES) throw new Error(`「${pattern}」里的花括号组合太多了`);
  }
  return done;
}

function pathSource(pattern: string): string {
  const path = pattern.replace(/^\.?\//, '').replace(/\/$/, '');
  const isAnywhere = !/\/./.test(pattern);
  const isFolder = pattern.endsWith('/');
  const inIt = isFolder ? '/.*' : /[*?][^/]*$/.test(path) ? '' : '(?:/.*)?';
  return `^${isAnywhere ? '(?:.*/)?' : ''}${globSource(path)}${inIt}$`;
}

function globSource(pattern: string): string {
  const signs: Readonly<Record<string, string>> = { [OPENING]: '\\{', [CLOSING]: '\\}' };
  return pattern.replace(/\\[^\w/]|\[[^\]/]+\]|\*\*\/|\*\*|./gs, (part) => {
    if (part.startsWith('\\')) return escapeRegex(part.at(-1)!);
    if (part.length < 3 || !part.startsWith('[')) return WILDCARDS[part] ?? signs[part] ?? escapeRegex(part);
    const characters = part.slice(1, -1).replace(/^!/, '^').replace(/[\\[]/g, '\\$&');
    return `(?:${characterClass(characters)}${escapeRegex(part)})`;
  });
}

/** "" for what is none, such as "[z-a]". */
function characterClass(characters: string): string {
  try {
    return `${new RegExp(`[${characters}]`).source}|`;
  } catch {
    return '';
  }
}
