import { existsSync } from 'node:fs';
import { fileStamp } from '../../data/shared/dates';
import { errorMessage } from '../../data/shared/objects';
import { moveFileSync, replaceFile, replaceFileSync } from './atomic';
import { readBusyFile } from './busy';

type JsonContent =
  | { state: 'there'; value: unknown }
  | { state: 'missing' }
  /** The file is there, but can't be read just now: what is in it must not be replaced. */
  | { state: 'unreadable'; reason: string }
  | { state: 'damaged'; reason: string };

/** What a JSON file holds. Editors on Windows begin their files with a byte-order mark, which is no JSON. */
export const readJsonText = (path: string): string =>
  readBusyFile(path)
    .toString()
    .replace(/^\uFEFF/, '');

/** Reads a JSON file and tells why there is no value. */
export function readJsonFile(path: string): JsonContent {
  let text: string;
  try {
    text = readJsonText(path);
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    return isMissing ? { state: 'missing' } : { state: 'unreadable', reason: errorMessage(error) };
  }
  try {
    return { state: 'there', value: JSON.parse(text) };
  } catch (error) {
    return { state: 'damaged', reason: errorMessage(error) };
  }
}

/** Gives a damaged file the name `<name>.corrupt-<time>`, and gives that path. */
export function setFileAside(path: string, now = new Date(), name = path): string {
  const base = `${name}.corrupt-${fileStamp(now)}-${String(now.getMilliseconds()).padStart(3, '0')}`;
  let aside = base;
  for (let copy = 2; existsSync(aside); copy++) aside = `${base}-${copy}`;
  moveFileSync(path, aside);
  return aside;
}

interface JsonFileOptions {
  /** Hears where a damaged file was set aside, so that the user can be told. */
  onDamaged: (aside: string) => void;
  /** Hears once that the file at this path can't be read just now. */
  onUnreadable?: (path: string) => void;
  /** Permissions of a new file. */
  mode?: number;
}

/**
 * A JSON file outside the data folder that nothing but its own damage empties: a damaged one is set aside,
 * and after any other failed reading nothing is written until it can be read again.
 */
export class JsonFile {
  private unreadable = '';

  constructor(
    readonly path: string,
    private readonly options: JsonFileOptions,
  ) {}

  /** undefined: there is no file, or none any more. Throws when it can't be read just now. */
  read(): unknown {
    const content = readJsonFile(this.path);
    if (content.state === 'unreadable' && !this.unreadable) this.options.onUnreadable?.(this.path);
    this.unreadable = content.state === 'unreadable' ? content.reason : '';
    if (content.state === 'there') return content.value;
    if (this.unreadable) throw new Error(this.unreadable);
    if (content.state === 'damaged') this.options.onDamaged(setFileAside(this.path));
    return undefined;
  }

  write(value: unknown): void {
    this.assertReadable();
    replaceFileSync(this.path, JSON.stringify(value, null, 2), this.options.mode);
  }

  /** Writes a long JSON text, while the process goes on. */
  async replace(text: string): Promise<void> {
    this.assertReadable();
    await replaceFile(this.path, Buffer.from(text));
  }

  private assertReadable(): void {
    if (this.unreadable) throw new Error(`文件暂时无法读取，为保护原内容没有写入：${this.unreadable}`);
  }

  /** Changes what the file holds now. */
  update(change: (value: unknown) => unknown): void {
    this.write(change(this.read()));
  }
}
