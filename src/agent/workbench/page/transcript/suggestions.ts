/*
 * Fills the row of suggestion chips from the names at the top level of the workspace folder. The
 * listing is awaited, and the chips are replaced as a whole afterwards.
 */
import { byId } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { suggestText } from '../../../../shell/ui/page/conversation/box-text';
import { textButton } from '../../../../shell/ui/page/text-button';
import { suggestionsFor } from '../../shared/suggestions';
import { composer } from '../composer/input-box';
import { workspace } from '../workspace/workspace';

/** What could be done in the folder that the agent works in. A click only writes it into the box. */
export async function showSuggestions(): Promise<void> {
  const { path } = workspace;
  const names = path ? await topLevelOf(path) : null;
  // The folder may have been switched during the wait; an outdated answer must not replace the
  // chips of the new one.
  if (path !== workspace.path) return;
  const chips = suggestionsFor(names).map(({ icon, label, prompt }) => {
    const chip = textButton(`${icon} ${label}`, () => suggestText(composer.box, prompt));
    chip.title = prompt;
    return chip;
  });
  byId('agent-suggestions')?.replaceChildren(...chips);
}

async function topLevelOf(path: string): Promise<string[]> {
  try {
    return (await bridge!.ipc.invoke('agent-list-files', path)).map(({ name }) => name);
  } catch (error) {
    console.warn('[Agent] 智能推荐检测失败:', error);
    // A failed listing counts as an empty folder, while null above stands for no folder at all.
    return [];
  }
}
