import { posix, win32 } from 'node:path';

export interface FileMatchOptions {
  caseInsensitive?: boolean;
  /** null where the system can't tell. */
  homeDir?: string | null;
}

/** A glob as expression for a whole text: "**" crosses folders, "*" and "?" don't, "/" stands for either separator. */
export function globToRegExp(glob: string, caseInsensitive = false): RegExp {
  const source = glob.replace(/\*{2,}[/\\]?|[^\w]/g, (part) => {
    if (part.startsWith('**')) return '.*';
    if (part === '*') return '[^/\\\\]*';
    if (part === '?') return '[^/\\\\]';
    return part === '/' ? '[/\\\\]' : `\\${part}`;
  });
  return new RegExp(`^${source}$`, caseInsensitive ? 'is' : 's');
}

export function matchFilePattern(
  pattern: string,
  targetPath: string,
  { caseInsensitive = false, homeDir = null }: FileMatchOptions = {},
): boolean {
  if (!pattern || !targetPath) return false;
  const path = homeDir && /^[a-z]:|^\\/i.test(homeDir) ? win32 : posix;
  const full = homeDir && /^~(?:\/|$)/.test(pattern) ? path.join(homeDir, pattern.slice(1)) : pattern;
  const matches = (glob: string): boolean => glob !== '' && globToRegExp(glob, caseInsensitive).test(targetPath);
  // "x/**" is also the folder itself.
  return matches(full) || (/[/\\]\*\*$/.test(full) && matches(full.slice(0, -3)));
}

/** Word by word from the start; what stands behind the pattern's last word doesn't matter. */
export function matchCommandPattern(pattern: string, command: string): boolean {
  const wanted = pattern.trim().split(/\s+/);
  const words = command.trim().split(/\s+/);
  if (!wanted[0] || !words[0] || wanted.length > words.length) return false;
  return wanted.every((word, at) =>
    word.endsWith('*') ? words[at]!.startsWith(word.slice(0, -1)) : words[at] === word,
  );
}

const domain = (text: string): string => text.trim().toLowerCase().replace(/\.$/, '');

/** A domain covers its subdomains. */
export function matchNetworkPattern(pattern: string, host: string): boolean {
  const [wanted, name] = [domain(pattern), domain(host)];
  if (!wanted || !name) return false;
  const base = wanted.replace(/^\*\./, '');
  if (base.includes('*')) return globToRegExp(wanted, true).test(name);
  return name === base || name.endsWith(`.${base}`);
}

/** The host's name in an address; a text that is none is taken for a host. */
export function hostOfUrl(url: string): string {
  const host = URL.canParse(url) ? new URL(url).hostname : '';
  return host || /^[a-z][a-z\d+.-]*:\/\/(?:[^/?#]*@)?([^/?#:]*)/i.exec(url)?.[1] || url;
}
