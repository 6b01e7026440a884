import { createHash } from 'node:crypto';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord, parseJson, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { moveFileSync, removeFileSync, replaceFile } from '../../../base/files/main/atomic';
import type { Hashes } from '../shared/merge';
import { readLongJson, writeLongJson } from './long-json';

/** What a device pushed last, in case it never hears the answer and comes again with its old base. */
export interface LastPush {
  /** Hash of the base that came with it; null: none did. */
  base: string | null;
  /** Of the value; null: the device had removed the key. */
  value: string | null;
  /** Hash of what this computer held afterwards; null: nothing. */
  result: string | null;
  /** When the value changed, by the device's clock, in milliseconds. Earlier versions did not note it. */
  time?: number;
}

/** The same with the hashes of its records or parts, which are read when they are needed: mostly they are not. */
export interface KeptPush extends LastPush {
  hashes(): Promise<Hashes>;
}

/** What a device was given. */
export interface Given {
  /** Hash of the value. */
  value: string;
  /** The time that was given for it, in milliseconds. Earlier versions did not note it. */
  time?: number;
  /** Of a list: hash of the base that names its records. */
  records?: string;
  /** Of another value: of its parts. */
  hashes?: Hashes;
}

/** The first line says all but the hashes. */
async function readPush(path: string): Promise<KeptPush | undefined> {
  const file = await readFile(path).catch(() => Buffer.alloc(0));
  const end = file.indexOf('\n');
  // Earlier versions wrote all of it in one record.
  const { hashes, ...push } = recordOf(parseJson(file.toString('utf8', 0, end < 0 ? file.length : end)));
  if (end < 0 && !isRecord(hashes)) return undefined;
  const read = async (): Promise<unknown> => (end < 0 ? hashes : readLongJson(file.subarray(end + 1)));
  // Without them nothing counts as deleted.
  return { ...(push as unknown as LastPush), hashes: () => read().catch(() => ({})) as Promise<Hashes> };
}

/** Of each key. Whoever has a device's token can ask for more. */
const MOST_GIVEN = 4;

/** Ends the name of a push that counts as soon as the data file has what came of it. */
const NEXT = '.next';
const GIVEN = '.given';

/** The last pushes of one device, each key's in a file of its own: after ten years there are some MB of hashes. */
export class LastPushes {
  private readonly folder: string;

  constructor(parent: string, device: string) {
    this.folder = join(parent, createHash('sha256').update(device).digest('hex').slice(0, 16));
  }

  get(key: string): Promise<KeptPush | undefined> {
    return readPush(this.path(key));
  }

  /** Before the data file is written: a kill after that finds it. */
  async announce(key: string, push: LastPush, hashes: Hashes): Promise<void> {
    const pieces: Buffer[] = [Buffer.from(`${JSON.stringify(push)}\n`)];
    for await (const piece of writeLongJson(hashes)) pieces.push(piece);
    await replaceFile(this.path(key) + NEXT, pieces);
  }

  /** After the data file is written. What the device was given before has done its work. */
  settle(key: string): void {
    moveFileSync(this.path(key) + NEXT, this.path(key));
    removeFileSync(this.path(key) + GIVEN);
  }

  /** What it was given since its last push. */
  async given(key: string): Promise<Given[]> {
    return recordsOf(parseJson(await readFile(this.path(key) + GIVEN, 'utf8').catch(() => '')));
  }

  give(key: string, given: readonly Given[]): Promise<void> {
    return replaceFile(this.path(key) + GIVEN, Buffer.from(JSON.stringify(given.slice(-MOST_GIVEN))));
  }

  forgetAll(): void {
    rmSync(this.folder, { recursive: true, force: true });
  }

  /** After a kill, with the hash of what this computer holds: whether the announced push counts. */
  async settleLeft(key: string, held: string | null): Promise<void> {
    const path = this.path(key) + NEXT;
    if ((await readPush(path))?.result === held) this.settle(key);
    else removeFileSync(path);
  }

  /** Keys of which a kill, or a disk that refused them, has left an announced push. */
  unsettled(): string[] {
    if (!existsSync(this.folder)) return [];
    const names = readdirSync(this.folder).filter((name) => name.endsWith(NEXT));
    return names.map((name) => name.slice(0, -NEXT.length - '.json'.length));
  }

  private path(key: string): string {
    return join(this.folder, `${key}.json`);
  }
}
