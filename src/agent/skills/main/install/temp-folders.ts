import { mkdtempSync, rmSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '../../../../base/data/shared/objects';

const PREFIX = 'lorwen-skill-install-';
const LEFT_BEHIND_MS = 1_200_000;

/** For one installation. `now` in ms. */
export const newTempFolder = (temp: string, now: number): string => mkdtempSync(join(temp, `${PREFIX}${now}-`));

export function removeFolder(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true, maxRetries: 3 });
  } catch (error) {
    console.warn('[main] 被吞掉的异常:', errorMessage(error));
  }
}

/** Removes what an earlier run has left. Another Lorwen may be installing just now: younger folders stay. */
export async function removeLeftovers(temp: string, now: number): Promise<void> {
  for (const name of await readdir(temp)) {
    const started = Number(/^\d+/.exec(name.startsWith(PREFIX) ? name.slice(PREFIX.length) : '')?.[0]);
    if (now - started > LEFT_BEHIND_MS) removeFolder(join(temp, name));
  }
}
