import { meantPath } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { isWritten, parseShellLine } from '../../../security/shared/shell-line';
import { startedPrograms } from '../../../security/shared/started-programs';
import { filesReplacedBy } from '../../../security/shared/written-files';
import type { ToolContext } from '../../main/context';
import { seenFiles } from '../../main/seen-files';

/**
 * `cat > a.md` and `cp b.md a.md` are other ways to write a file: what others have added to it stays. `folder`: where the
 * command runs.
 */
export async function refuseToReplaceNews(command: string, folder: string, context: ToolContext): Promise<void> {
  const { commands } = parseShellLine(command, process.platform);
  const redirected = commands.flatMap(({ words }) => words.filter((word) => isWritten(word)));
  const names = [
    ...redirected.filter(({ redirect }) => !redirect?.includes('>>')).map(({ text }) => text),
    ...commands.flatMap(startedPrograms).flatMap(filesReplacedBy),
  ];
  for (const name of names) {
    const path = meantPath(folder, name);
    const refusal = await seenFiles(context).refusalToReplace(resolveRealPath(path) ?? path, name);
    if (refusal) throw new Error(refusal);
  }
}
