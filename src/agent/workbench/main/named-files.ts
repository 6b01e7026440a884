import { readdir, readFile, stat } from 'node:fs/promises';
import { extname, isAbsolute } from 'node:path';
import { meantPath } from '../../../base/files/main/paths';
import { breaks } from '../../../base/process/main/breaks';
import type { FileMentions, FoundMentions, NamedPiece } from '../../../shell/bridge/shared/types';
import { isAllowedShellPath, isOnOtherMachine } from '../../../shell/windows/main/shell-paths';
import { isFileName, LONGEST_NAME, pathInWorkspace, splitByFileNames, withoutLine } from '../shared/file-names';

/** Of a file that is there, every ending counts. */
const ANY_ENDINGS = /\.[a-z\d]{1,12}/gi;
/** A start inside a word or a path is none: neither "data.json" nor "旧/a.json" names "a.json". */
const INSIDE = /^(?:[\\/]|[\w.~$%@:-][\w.~$%@:/\\-])/;
const goesOnWithin = (text: string, at: number): boolean => at > 0 && INSIDE.test(text.slice(at - 1, at + 1));
/** "notes.md" isn't what "notes.mdx" and "notes.md.old" name. */
const goesOnBehind = (text: string, end: number): boolean => /^\.?[a-z\d_]/i.test(text.slice(end, end + 2));

/** The files that a reply names, in the folder of its task. */
class NamedFiles {
  private readonly changedNames: ReadonlySet<string>;
  private readonly dueBreak = breaks();

  /**
   * `top`: what lies in the folder, made comparable; null where it can't be read. `changed`: replies often leave out
   * where it lies.
   */
  constructor(
    private readonly folder: string | null,
    private readonly top: ReadonlySet<string> | null,
    private readonly changed: readonly string[],
  ) {
    this.changedNames = new Set(changed.map(nameOf));
  }

  /** Where a link leads, whether anything is there or not; null: it names no file. */
  async linked(text: string): Promise<string | null> {
    const name = withoutLine(text);
    return (await this.find(text, true)) ?? (isFileName(name) ? pathInWorkspace(name, this.folder) : null);
  }

  async find(text: string, mayBeFolder = saysFolder(text)): Promise<string | null> {
    const name = withoutLine(text);
    const path = (await this.exact(text, mayBeFolder)) ?? (name === text ? null : await this.exact(name));
    return path ?? (isFileName(name) ? this.unseen(name) : null);
  }

  /** A text in pieces. Of all names that could end in one place, the longest that exists counts. */
  async piecesOf(text: string): Promise<NamedPiece[]> {
    const pieces: NamedPiece[] = [];
    let done = 0;
    for (const { 0: ending, index } of text.matchAll(ANY_ENDINGS)) {
      await this.dueBreak();
      const end = index + ending.length;
      if (goesOnBehind(text, end)) continue;
      const earliest = Math.max(done, end - LONGEST_NAME, text.lastIndexOf('\n', index) + 1);
      for (let start = earliest; start < index; start++) {
        if (goesOnWithin(text, start) || !text[start]!.trim()) continue;
        const name = text.slice(start, end);
        const path = this.mayExist(name) && (await this.exact(name));
        if (!path) continue;
        pieces.push(...this.unseenIn(text.slice(done, start)), { text: name, path });
        done = end;
        break;
      }
    }
    return [...pieces, ...this.unseenIn(text.slice(done))];
  }

  private unseenIn(text: string): NamedPiece[] {
    return splitByFileNames(text).map((piece) => {
      const path = piece.isFile && this.unseen(piece.text);
      return path ? { text: piece.text, path } : { text: piece.text };
    });
  }

  /** Where a name leads that wasn't found; null where a file would have been: "Node.js" is none. */
  private unseen(name: string): string | null {
    const path = pathInWorkspace(name, this.folder);
    return this.top && !isOnOtherMachine(path) ? null : path;
  }

  /** Tells most names that aren't there without asking the disk. */
  private mayExist(name: string): boolean {
    const [first = ''] = name.split(/[\\/]/);
    const isElsewhere = first !== name && /^(?:\.{0,2}|~|\$.+|%.+%|[a-z]:|file:)$/i.test(first);
    return isElsewhere || !!this.top?.has(comparable(first)) || this.changedNames.has(nameOf(name));
  }

  private async exact(name: string, mayBeFolder = false): Promise<string | null> {
    const path = this.folder ? meantPath(this.folder, name) : name;
    if (isAbsolute(path) && !isOnOtherMachine(path)) {
      const status = await stat(path).catch(() => null);
      if (status?.isFile() || (mayBeFolder && status?.isDirectory())) return path;
    }
    const tail = `/${name.replaceAll('\\', '/')}`;
    return this.changed.find((known) => known.replaceAll('\\', '/').endsWith(tail)) ?? null;
  }
}

/** Disks that don't mind letter case may write a letter and its accent apart, too. */
const comparable = (name: string): string => name.normalize().toLowerCase();
const saysFolder = (name: string): boolean => /.[\\/]$/.test(name);
const nameOf = (path: string): string => path.slice(path.search(/[^\\/]*$/));

export async function findNamedFiles({ folder, changed, links, codes, texts }: FileMentions): Promise<FoundMentions> {
  const top = folder ? await readdir(folder).catch(() => null) : null;
  const files = new NamedFiles(folder, top && new Set(top.map(comparable)), changed);
  return {
    links: await Promise.all(links.map((name) => files.linked(name))),
    codes: await Promise.all(codes.map((name) => files.find(name))),
    texts: await Promise.all(texts.map((text) => files.piecesOf(text))),
  };
}

const PICTURES: Readonly<Record<string, string>> = {
  png: 'png',
  jpg: 'jpeg',
  jpeg: 'jpeg',
  gif: 'gif',
  webp: 'webp',
  bmp: 'bmp',
  avif: 'avif',
  svg: 'svg+xml',
};
const MAX_PICTURE_BYTES = 20 * 1024 * 1024;

/** A picture on this computer, to be shown; null for anything else. */
export async function readPicture(path: unknown): Promise<string | null> {
  if (!isAllowedShellPath(path)) return null;
  const type = PICTURES[extname(path).slice(1).toLowerCase()];
  const status = await stat(path);
  if (!type || !status.isFile() || status.size > MAX_PICTURE_BYTES) return null;
  return `data:image/${type};base64,${(await readFile(path)).toString('base64')}`;
}
