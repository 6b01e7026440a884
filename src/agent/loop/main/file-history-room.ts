import { existsSync, readdirSync } from 'node:fs';
import { statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { entriesAt } from './file-history-copies';
import type { AgentFileHistory, TaskSnapshot } from './file-history-file';

const MIN_ROOM = 5 * 1024 ** 3;
/** Of the free space. */
const SHARE = 1 / 10;
/** Those that run, and the latest one, can always be taken back. */
const ALWAYS_KEPT = 3;

/** How much the copies of all tasks may take. */
export async function roomFor(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return Math.max(MIN_ROOM, bavail * bsize * SHARE);
}

export const isDiskFull = (error: unknown): boolean => /ENOSPC|EDQUOT/.test(errorMessage(error));

const copiesOf = ({ trackedFileBackups }: TaskSnapshot): string[] =>
  Object.values(trackedFileBackups).flatMap((kept) => ('hash' in kept ? kept.hash : []));

/** The oldest tasks without which the copies fit, and the copies that only they have. `roomOf`: by what all take now. */
export async function tooMuch(
  { workspaces }: AgentFileHistory,
  contents: string,
  roomOf: (total: number) => number,
): Promise<{ tasks: ReadonlySet<TaskSnapshot>; copies: string[] }> {
  const names = existsSync(contents) ? readdirSync(contents) : [];
  const entries = await entriesAt(names.map((name) => join(contents, name)));
  const bytesOf = (name: string): number => (entries.get(join(contents, name)) as { size?: number })?.size ?? 0;
  let total = names.reduce((sum, name) => sum + bytesOf(name), 0);
  const all = Object.values(workspaces).flatMap(({ snapshots }) => snapshots);
  const room = roomOf(total);
  const oldestFirst = all.sort((a, b) => a.startedAt - b.startedAt).slice(0, -ALWAYS_KEPT);
  const users = new Map<string, number>();
  for (const name of all.flatMap((task) => [...new Set(copiesOf(task))])) users.set(name, (users.get(name) ?? 0) + 1);
  const tasks = new Set<TaskSnapshot>();
  const copies: string[] = [];
  for (const task of oldestFirst) {
    if (total <= room) break;
    tasks.add(task);
    for (const name of new Set(copiesOf(task))) {
      users.set(name, users.get(name)! - 1);
      if (users.get(name) !== 0) continue;
      copies.push(name);
      total -= bytesOf(name);
    }
  }
  return { tasks, copies };
}
