import { homedir } from 'node:os';
import { isAbsolute, join, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Names of devices on Windows: no file can have them there. */
export const RESERVED_NAME = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[1-9¹²³])$/i;
const STORE_KEY = /^[a-zA-Z0-9_-]{1,128}$/;

/** Names of data files. Windows device names are refused everywhere, since the folder may move there. */
export function isValidStoreKey(key: unknown): key is string {
  return typeof key === 'string' && STORE_KEY.test(key) && !RESERVED_NAME.test(key);
}

/** A plain file name that cannot leave its folder. */
export function isSafeFileName(name: unknown): name is string {
  if (typeof name !== 'string' || name.length < 1 || name.length > 255) return false;
  if (name === '.' || name === '..' || /[/\\\0]/.test(name)) return false;
  const stem = name.includes('.') ? name.slice(0, name.lastIndexOf('.')) : name;
  return !RESERVED_NAME.test(stem);
}

/**
 * Throws for what no new file can be called on Windows. Some such names work there and do harm: what follows a ":" is
 * hidden behind the file before it, and what ends in a dot or a blank can't be opened nor deleted by other programs.
 */
export function checkNewName(name: string, platform = process.platform): void {
  if (platform !== 'win32' || name === '.' || name === '..') return;
  if (/[<>:"|?*\p{Cc}]|[. ]$/u.test(name))
    throw new Error(`Windows 的文件名里不能有 < > : " | ? *，也不能以句点或空格结尾，「${name}」要换个名字`);
  if (RESERVED_NAME.test(name.split('.')[0]!.trim())) throw new Error(`Windows 把「${name}」留给设备用了，要换个名字`);
}

/** What macOS lays beside each file on the disks of other systems, such as USB sticks: `._` and the file's own name. */
export const isMacCompanion = (name: string): boolean => name.startsWith('._');

/** The absolute form in which two ways of writing one path are equal. */
export function normPath(path: string): string {
  const absolute = resolve(path);
  return process.platform === 'win32' ? absolute.toLowerCase() : absolute;
}

/**
 * Whether two `file:` addresses name one file, whatever follows a "#". Browsers write the letter of a drive in upper
 * case, Node as the terminal had it.
 */
export function isSameFileAddress(one: string, other: string): boolean {
  const [left, right] = [one, other].map((address) => address.split('#')[0]!.toLowerCase());
  return left === right;
}

/** The path that a `file:` address means; other texts as they are. */
export function pathOfAddress(text: string, windows = process.platform === 'win32'): string {
  if (!/^file:/i.test(text)) return text;
  try {
    return fileURLToPath(text, { windows });
  } catch {
    return text.replace(/^file:\/*/i, '/');
  }
}

/**
 * The absolute path that a person or a model means: "~" and variables such as "$HOME" stand for what they do in a shell.
 * Others begin in `folder`. A file that is really called so is "./~".
 */
export function meantPath(folder: string, text: string, home = homedir(), env = process.env): string {
  const path = pathOfAddress(text);
  const [start, plain, braced, windows] = /^(?:~|\$(?:env:)?(\w+)|\$\{(\w+)\}|%(\w+)%)(?=[\\/]|$)/i.exec(path) ?? [];
  if (start === undefined) return resolve(folder, path);
  const variable = plain ?? braced ?? windows ?? 'HOME';
  const place = /^(?:home|userprofile)$/i.test(variable) ? home : variable === 'PWD' ? folder : env[variable];
  return place && isAbsolute(place) ? join(place, path.slice(start.length)) : resolve(folder, path);
}

/** Whether a path is the base folder or lies below it. */
export function isPathInside(target: unknown, base: string): boolean {
  if (typeof target !== 'string' || !target || !base) return false;
  const inner = normPath(target);
  const outer = normPath(base);
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep);
}
