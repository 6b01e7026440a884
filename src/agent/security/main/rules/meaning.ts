import { homedir } from 'node:os';
import { isAbsolute, posix, win32 } from 'node:path';
import { pathOfAddress } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import type { RuleCategory } from '../../../../shell/bridge/shared/types';
import { hostOfRule, matchesGlob } from './patterns';

/** Stands before what counts in every folder: after any folders, a name begins. */
const ANYWHERE = '**//';
const HOME = /^(?:[~～]|\$HOME|\$\{HOME\}|%USERPROFILE%)(?=$|[/\\])/i;
/** Explorer and Finder show these folders by names that they don't have on the disk. */
const SHOWN_FOLDERS = new Map([
  ['桌面', 'Desktop'],
  ['文档', 'Documents'],
  ['文稿', 'Documents'],
  ['下载', 'Downloads'],
]);
const SHOWN = /^([~～][/\\])?(桌面|文档|文稿|下载)(?=$|[/\\])/;
const MANY_PLACES = /.[,，;；、]\s*(?:[~～*/.]|[a-z]:[\\/])/i;
const MAX_ALTERNATIVES = 32;

const isWindowsPath = (path: string): boolean => /^(?:[a-z]:|\\\\)/i.test(path);

/** "*.{pem,key}" are two patterns. */
function alternatives(text: string): string[] {
  let found = [text];
  for (let group = /\{([^{}]*,[^{}]*)\}/; found.length < MAX_ALTERNATIVES && group.test(found[0]!); )
    found = found.flatMap((one) =>
      group
        .exec(one)![1]!
        .split(',')
        .map((part) => one.replace(group, () => part)),
    );
  return found;
}

/** As it is written, and as the folder is called on the disk. */
const namesOnDisk = (place: string): string[] => [
  ...new Set([place, place.replace(SHOWN, (_, home = '', name) => home + SHOWN_FOLDERS.get(name))]),
];

/** Paths come in quotes, with the signs of a Chinese keyboard, and out of a terminal with "\ " for a blank. */
const withoutMarks = (text: string): string =>
  pathOfAddress(text.replace(/^["'“‘「『](.+)["'”’」』]$/, '$1'))
    .replaceAll('＊', '*')
    .replaceAll('／', '/')
    .replace(/\\(?=[ ()&'])/g, '');

/**
 * What a rule for files covers, as the user means it: a name counts in every folder, a folder stands for all in it. Each
 * pattern is absolute, and a link also counts by where it leads.
 */
export function placesOfRule(matcher: string, homeDir: string | null = homedir()): string[] {
  const { join } = homeDir && isWindowsPath(homeDir) ? win32 : posix;
  const text = withoutMarks(matcher.trim());
  return alternatives(text)
    .flatMap(namesOnDisk)
    .flatMap((one) => {
      const place = one.replace(/^\.[/\\]+/, '').replace(/(?<=[^/\\:])[/\\]+$/, '');
      if (!place) return [];
      if (homeDir && HOME.test(place)) return withRealPlace(join(homeDir, place.replace(HOME, '')));
      if (/^[/\\]/.test(place) || isWindowsPath(place)) return withRealPlace(place);
      return place.startsWith('**') ? [place] : [ANYWHERE + place];
    });
}

function withRealPlace(place: string): string[] {
  const folder = folderOf(place);
  const real = isAbsolute(folder) ? resolveRealPath(folder) : null;
  return real === null || real === folder ? [place] : [place, real + place.slice(folder.length)];
}

/** Up to the first sign that may stand for others. */
export const folderOf = (place: string): string =>
  /[*?]/.test(place) ? place.replace(/[/\\][^/\\]*[*?].*$/s, '') : place;

/** Whether a place is the one of a rule, or lies in it. */
export const isAtPlace = (path: string, place: string, caseInsensitive: boolean): boolean =>
  matchesGlob(`${place.replace(/[/\\]$/, '')}/**`, `${path}/`, caseInsensitive);

/** Why a rule could never count, with the form that works; null where it can. */
export function faultInMatcher(
  category: RuleCategory,
  matcher: string,
  platform: string = process.platform,
): string | null {
  const text = matcher.trim();
  if (category === 'network') {
    if (/^[\d.]+\/\d+$/.test(text)) return `网段「${text}」请写成 192.168.* 这样`;
    const host = hostOfRule(text);
    const isName = host !== '' && (/[.*:]/.test(host) || !host.startsWith('xn--'));
    return isName ? null : `「${text}」不是域名，请写成 example.com 这样，一条规则写一个`;
  }
  if (category === 'command') {
    if (/^\^|\\[bsw]|\$$/.test(text)) return `「${text}」像是正则，这里写命令的开头就行，例如 git push*`;
    if (/[、，；]/.test(text)) return `「${text}」里有几种命令，一条规则写一种，例如 git push*`;
    return /^[$>]\s/.test(text) ? `「${text}」请去掉开头的提示符，例如 git push*` : null;
  }
  if (/^https?:\/\//i.test(text)) return `「${text}」是网址，请写到网络规则里；这里写文件或文件夹，例如 ~/私密/`;
  if (MANY_PLACES.test(text)) return `「${text}」里有几个位置，一条规则写一个，例如 ~/私密/`;
  if (/^\^|\.\*.*\\\.|\$$/.test(text)) return `「${text}」像是正则，这里用 * 代表任意文字就行，例如 *.pem`;
  if (/(?:^|[/\\])\.\.(?:[/\\]|$)/.test(text)) return `「${text}」里的 .. 说不清是哪里，请写完整的位置，例如 ~/私密/`;
  const isWindows = platform === 'win32';
  if (!isWindows && isWindowsPath(text)) return `这台电脑上没有「${text}」这样的位置，请写成 ~/私密/ 这样`;
  if (isWindows && /^\/[^/]/.test(text)) return `「${text}」请从盘符写起，例如 D:/私密/`;
  return null;
}
