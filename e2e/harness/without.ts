import { existsSync, mkdirSync, renameSync, rmdirSync } from 'node:fs';
import { join } from 'node:path';
import type { App } from './app';

/** Puts a folder in the place of a data file while `act` runs. */
export async function without({ userData }: App, key: string, act: () => Promise<void>): Promise<void> {
  const file = join(userData, 'data', `${key}.json`);
  const isThere = existsSync(file);
  if (isThere) renameSync(file, `${file}.kept`);
  mkdirSync(file);
  await act();
  rmdirSync(file);
  if (isThere) renameSync(`${file}.kept`, file);
}
