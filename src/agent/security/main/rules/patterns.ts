import { posix, win32 } from 'node:path';
import { domainToASCII } from 'node:url';

interface FileMatchOptions {
  caseInsensitive?: boolean;
  /** null where the system can't tell. */
  homeDir?: string | null;
}

const isSeparator = (character: string | undefined): boolean => character === '/' || character === '\\';

/**
 * Whether a glob fits a whole text: "**" crosses folders, "*" and "?" don't, "/" stands for either separator. Takes time
 * by the product of both lengths, which no expression could promise. A Mac's disk may hold "é" as two characters.
 */
export function matchesGlob(glob: string, text: string, caseInsensitive = false): boolean {
  const comparable = (side: string): string => (caseInsensitive ? side.toLowerCase() : side).normalize();
  const [pattern, target] = [comparable(glob), comparable(text)];
  /** The places in the text that the pattern has reached so far. */
  let reached = new Set([0]);
  for (const [part] of pattern.matchAll(/\*{2,}[/\\]?|./gs)) {
    reached = part.startsWith('*') ? runsFrom(reached, target, part.length > 1) : stepsFrom(reached, target, part);
    if (reached.size === 0) return false;
  }
  return reached.has(target.length);
}

function runsFrom(starts: ReadonlySet<number>, target: string, crossesFolders: boolean): Set<number> {
  const ends = new Set<number>();
  let isOpen = false;
  for (let at = 0; at <= target.length; at++) {
    if (!crossesFolders && isSeparator(target[at - 1])) isOpen = false;
    isOpen ||= starts.has(at);
    if (isOpen) ends.add(at);
  }
  return ends;
}

function stepsFrom(starts: ReadonlySet<number>, target: string, part: string): Set<number> {
  const fits = (character: string | undefined): boolean => {
    if (part === '/') return isSeparator(character);
    return part === '?' ? character !== undefined && !isSeparator(character) : character === part;
  };
  return new Set([...starts].filter((at) => fits(target[at])).map((at) => at + 1));
}

export function matchFilePattern(
  pattern: string,
  targetPath: string,
  { caseInsensitive = false, homeDir = null }: FileMatchOptions = {},
): boolean {
  if (!pattern || !targetPath) return false;
  const path = homeDir && /^[a-z]:|^\\/i.test(homeDir) ? win32 : posix;
  const full = homeDir && /^~(?:\/|$)/.test(pattern) ? path.join(homeDir, pattern.slice(1)) : pattern;
  const matches = (glob: string): boolean => glob !== '' && matchesGlob(glob, targetPath, caseInsensitive);
  // "x/**" is also the folder itself.
  return matches(full) || (/[/\\]\*\*$/.test(full) && matches(full.slice(0, -3)));
}

/** Word by word from the start; what stands behind the pattern's last word doesn't matter. */
export function matchCommandPattern(pattern: string, command: string): boolean {
  const wanted = pattern.trim().split(/\s+/);
  const words = command.trimStart().split(/\s+/, wanted.length).filter(Boolean);
  if (!wanted[0] || !words[0] || wanted.length > words.length) return false;
  return wanted.every((word, at) => fitsWord(word, words[at]!));
}

/** "*" stands for any signs, wherever it stands. */
function fitsWord(pattern: string, word: string): boolean {
  const [first = '', ...parts] = pattern.split('*');
  const last = parts.pop();
  if (last === undefined) return word === first;
  const end = word.length - last.length;
  let at = first.length;
  if (end < at || !word.startsWith(first) || !word.endsWith(last)) return false;
  return parts.every((part) => {
    const found = word.indexOf(part, at);
    at = found + part.length;
    return found >= 0 && at <= end;
  });
}

/** A domain covers its subdomains, and "www.x.com" also x.com itself. */
export function matchNetworkPattern(pattern: string, host: string): boolean {
  const wanted = hostOfRule(pattern);
  const name = host.trim().toLowerCase().replace(/\.$/, '');
  if (!wanted || !name) return false;
  const base = wanted.replace(/^\*\./, '');
  if (base.includes('*')) return matchesGlob(base, name) || matchesGlob(`*.${base}`, name);
  return name === base || name.endsWith(`.${base}`) || `www.${name}` === base;
}

/** The host that a rule names: people paste whole addresses. "" for none. */
export function hostOfRule(matcher: string): string {
  const text = matcher.trim().replace(/^[a-z*]+:\/\/(?:[^/?#]*@)?/i, '');
  if (/^\[?[\da-f]*:[\da-f]*:/i.test(text)) return `[${text.replace(/^\[|[\]/].*$/g, '').toLowerCase()}]`;
  const host = text
    .replace(/[/?#].*$/s, '')
    .replace(/:[\d*]+$/, '')
    .replace(/^\.|\.$/g, '');
  return /[\s,，;；、]/.test(host) ? '' : domainToASCII(host);
}

/** The host's name in an address; a text that is none is taken for a host. */
export function hostOfUrl(url: string): string {
  const host = URL.canParse(url) ? new URL(url).hostname : '';
  return host || /^[a-z][a-z\d+.-]*:\/\/(?:[^/?#]*@)?([^/?#:]*)/i.exec(url)?.[1] || url;
}
