import { join } from 'node:path';
import { resolveRealPath } from '../../../base/files/main/real-path';

/**
 * Where a workspace keeps something of the agent's own, such as its memories; null where a link stands in that place, as a
 * project from elsewhere may bring: what lies behind it is neither told to the model nor changed.
 */
export function ownFolder(workDir: string, name: string): string | null {
  const real = resolveRealPath(workDir);
  const folder = real && join(real, '.lorwen', name);
  return folder && resolveRealPath(folder) === folder ? folder : null;
}
