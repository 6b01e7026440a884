import { resolve, sep } from 'node:path';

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

/** Whether a path is the base folder or lies below it. */
export function isPathInside(target: unknown, base: string): boolean {
  if (typeof target !== 'string' || !target || !base) return false;
  const inner = normPath(target);
  const outer = normPath(base);
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep);
}
