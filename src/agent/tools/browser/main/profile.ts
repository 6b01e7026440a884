import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { isAlive } from '../../../../base/process/main/is-alive';

const PREFIX = 'lorwen-agent-browser-';

/** An empty folder for one browser of this process. Takes away those that killed applications have left behind. */
export async function newProfile(temp = tmpdir()): Promise<string> {
  const names = await readdir(temp).catch(() => []);
  const left = names.filter(
    (name) => name.startsWith(PREFIX) && !isAlive(Number.parseInt(name.slice(PREFIX.length), 10)),
  );
  await Promise.all(left.map((name) => removeProfile(join(temp, name))));
  return mkdtemp(join(temp, `${PREFIX}${process.pid}-`));
}

/** What can't be removed yet, since the browser still writes its last files, goes the next time. */
export const removeProfile = (profile: string): Promise<void> =>
  rm(profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
