import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Whether a folder, which may not be there yet, belongs to a repository of git. */
export const isInRepository = (folder: string): boolean =>
  existsSync(join(folder, '.git')) || (dirname(folder) !== folder && isInRepository(dirname(folder)));
