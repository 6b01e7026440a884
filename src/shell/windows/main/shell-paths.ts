import { existsSync, realpathSync, statSync } from 'node:fs';
import { basename, extname, isAbsolute, join, resolve, sep } from 'node:path';

const env = process.env;
const SYSTEM_ROOT = env.SystemRoot ?? env.windir ?? 'C:\\Windows';
const BLOCKED_ROOTS = [
  SYSTEM_ROOT,
  ...[env.ProgramFiles, env['ProgramFiles(x86)'], env.ProgramData].filter((folder) => folder !== undefined),
  '/System',
  '/bin',
  '/sbin',
  '/usr',
  '/etc',
  '/boot',
  '/lib',
  '/lib64',
];

/** What the system shows when it is opened. Anything else may be run: no list of programs is ever complete. */
const SHOWN = new Set(
  [
    'txt md markdown log csv tsv json jsonl xml yaml yml toml ini conf diff patch srt ass vtt tex bib',
    'ts tsx jsx css scss less vue c h cc cpp hpp cs kt go rs swift sql',
    'pdf doc docx xls xlsx ppt pptx odt ods odp rtf epub mobi pages numbers key wps et dps html htm',
    'png jpg jpeg gif webp avif bmp ico tif tiff heic svg psd',
    'mp3 wav flac ogg oga m4a aac opus wma aiff mid midi',
    'mp4 m4v mov mkv webm avi wmv flv mpg mpeg 3gp',
    'zip 7z rar tar gz tgz bz2 xz zst',
  ].flatMap((kind) => kind.split(' ').map((ending) => `.${ending}`)),
);

/** One spelling for a path however it was written; the disks of Windows and macOS don't mind letter case. */
const comparable = (path: string): string => resolve(path).toLowerCase();

const blockedRoots = (): string[] =>
  BLOCKED_ROOTS.flatMap((root) => (existsSync(root) ? [root, realpathSync(root)] : [root])).map(comparable);

/** `\\server\share`: merely looking for it would log the user in there. */
export const isOnOtherMachine = (path: string): boolean => /^[\\/]{2}/.test(path);

/**
 * Whether pages may have a path opened or revealed: it exists, and lies, behind all links, neither in a folder
 * of the system nor on another machine.
 */
export function isAllowedShellPath(path: unknown): path is string {
  if (typeof path !== 'string' || !isAbsolute(path) || isOnOtherMachine(path)) return false;
  try {
    const real = realpathSync(path);
    if (/^([a-z]:)?[\\/]*$/i.test(real) || isOnOtherMachine(real)) return false;
    const tested = comparable(real);
    return !blockedRoots().some((root) => tested === root || tested.startsWith(root + sep));
  } catch {
    return false;
  }
}

/** Whether opening a path might start a program. */
export function runsWhenOpened(path: string): boolean {
  const real = realpathSync(path);
  const entry = statSync(real);
  // Applications of macOS and their kin are folders.
  if (entry.isDirectory()) return /\.app$/i.test(real) || existsSync(join(real, 'Contents'));
  const ending = extname(real).toLowerCase();
  if (ending) return !SHOWN.has(ending) || (process.platform === 'win32' && basename(real).includes(':'));
  // Windows asks what to open it with; others run an executable in a terminal.
  return process.platform !== 'win32' && (entry.mode & 0o111) !== 0;
}
