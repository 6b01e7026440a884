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
 * folder that is searched, a folder stands for all in it, and "!" leaves out what follows it. What stands in brackets
 * is one of these characters, or a name that is written so. Throws for what can't be a pattern.
 */
export function nameFilter(pattern: string, { matchesCase = false } = {}): NameFilter {
  const refusal = refusalOf(pattern);
  if (refusal) throw new Error(`「${pattern}」${refusal}`);
  const alternatives = severalIn(pattern.trim()).flatMap(expandBraces);
  const taken = alternatives.filter((path) => !path.startsWith('!'));
  const leftOut = alternatives.filter((path) => path.startsWith('!')).map((path) => path.slice(1).trim());
  if (pattern.startsWith('!') && taken.length > 0)
    throw new Error(`「${pattern}」看不出哪些要排除。先写要找的，再写要排除的，每一样前面都加 !，比如 *.ts,!*.test.ts`);
  const flags = matchesCase ? 's' : 'is';
  const expressions = (paths: readonly string[]): RegExp[] => paths.map((path) => new RegExp(pathSource(path), flags));
  const [fitting, unwanted] = [expressions(taken), expressions(leftOut)];
  const names = taken
    .flatMap((path) => path.split('/'))
    .filter((name) => /^[^*?!]/.test(name))
    .map((name) => new RegExp(`^${globSource(name)}$`, flags));
  const fitsAny = (known: readonly RegExp[], text: string): boolean => known.some((one) => one.test(text));
  return {
    fits: (path) => (taken.length === 0 || fitsAny(fitting, path)) && !fitsAny(unwanted, path),
    names: (name) => fitsAny(names, name),
  };
}

function refusalOf(pattern: string): string | null {
  const written = pattern.replace(/^!/, '').trim();
  if (!written) return '是空的，没有说要哪些文件';
  const isExpression = /^\^|\$$|\\[.\w]|\([^)]*\|/.test(written);
  if (isExpression) return '像是正则表达式。这里要写文件名的样子，比如 *.ts、src/**/*.{js,tsx}';
  if (/(?:^|[\s/,{])!\(/.test(pattern)) return '里的 !(…) 这里不认。要排除的单独写在后面，比如 *.js,!*.min.js';
  if (written.split('/').includes('..')) return '指到了要找的文件夹外面，请把那个文件夹写进路径参数';
  const isOpen = (opening: string, closing: string): boolean =>
    written.split(opening).length > written.split(closing).length && /[*?,]/.test(written);
  return isOpen('{', '}') || isOpen('[', ']') ? '里的括号没有写完' : null;
}

/** Several in a row, as models write them. A comma may be part of a name, but not behind an ending or before "!". */
function severalIn(pattern: string): string[] {
  const parts = pattern.split(/(?:\s*[,;|]\s*|\s+(?=!?\*\*?[./]))(?![^{]*\})/).filter(Boolean);
  const isList = parts.every((part) => /[*?]|\.\w+$/.test(part)) || parts.some((part) => part.startsWith('!'));
  return isList ? parts : [pattern];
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
  if (/^\.?\/?$/.test(pattern)) return '';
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
