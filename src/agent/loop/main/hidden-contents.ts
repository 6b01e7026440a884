import { resolve } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import { type GitContents, gitContents } from '../../security/shared/git-contents';
import { NoRepository, Repository } from '../../tools/code/main/git/git';
import { unquoteGitPath } from '../../tools/code/main/git/git-path';
import type { ToolContext } from '../../tools/main/context';

/**
 * Whether a command prints through `git` what stands in a file that `isHidden`: a diff of the whole project shows a
 * changed `.env` as well. What git can't tell in advance counts as yes.
 */
export async function showsHiddenContents(
  command: string,
  context: ToolContext,
  isHidden: (path: string) => boolean,
): Promise<boolean> {
  for (const contents of gitContents(command, process.platform)) {
    if (await showsHidden(contents, context, isHidden)) return true;
  }
  return false;
}

async function showsHidden(
  { folder, names, listing }: GitContents,
  context: ToolContext,
  isHidden: (path: string) => boolean,
): Promise<boolean> {
  try {
    const repository = await Repository.open(context, folder);
    const top = (await repository.ask('rev-parse', '--show-toplevel')) ?? repository.folder;
    const listed = listing ? namesIn(await repository.read(...listing), listing[0] === 'grep') : [];
    return [...names, ...listed]
      .flatMap((name) => [name, name.replace(/^[^:]*:/, '')])
      .some((name) => isHidden(resolve(top, name)) || isHidden(resolve(repository.folder, name)));
  } catch (error) {
    // Outside a repository only two files or folders can be compared.
    return !(error instanceof NoRepository) || (listing ?? []).filter((word) => !word.startsWith('-')).length > 2;
  }
}

/** A search gives one name a line; elsewhere names stand behind the kind of change, with texts of commits between. */
function namesIn(output: string, isSearch: boolean): string[] {
  const lines = stripVTControlCharacters(output).split('\n').filter(Boolean);
  return lines.flatMap((line) => (isSearch ? [line] : line.split('\t').slice(1))).map(unquoteGitPath);
}
