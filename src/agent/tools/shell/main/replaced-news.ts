import { meantPath } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { callsOf } from '../../../security/main/commands/calls';
import { namesReplaced } from '../../../security/main/commands/replaced';
import type { Admitted, ToolContext } from '../../main/context';
import { seenFiles } from '../../main/seen-files';

/**
 * `cat > a.md` and `cp b.md a.md` are other ways to write a file: what others have added to it stays. `folder`: where the
 * command runs.
 */
export async function refuseToReplaceNews(
  command: string,
  folder: string,
  context: ToolContext,
  found: Pick<Admitted, 'command'>,
): Promise<void> {
  const known = found.command?.command === command && found.command;
  const names = known ? known.replaces : namesReplaced(callsOf(command, process.platform, process.env));
  for (const name of names) {
    const path = meantPath(folder, name);
    const refusal = await seenFiles(context).refusalToReplace(resolveRealPath(path) ?? path, name);
    if (refusal) throw new Error(refusal);
  }
}
