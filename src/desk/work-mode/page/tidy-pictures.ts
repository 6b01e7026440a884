import { bridge } from '../../../shell/bridge/page/bridge';
import { ASSET_PREFIX, collectAssetRefs } from '../shared/graph';
import { allContents, allProjects, replaceContents } from './projects';

const CLEAN_AFTER_MS = 8000;

/** Once in a page's life: pictures get files of their own, and files that nobody needs go. */
export async function tidyPictures(): Promise<void> {
  if (!bridge) return;
  await moveInlinePictures();
  setTimeout(() => {
    void bridge?.ipc.invoke('wm-asset-clean', { keep: collectAssetRefs([...allContents()]) });
  }, CLEAN_AFTER_MS);
}

/** Earlier editions kept some pictures in the cards themselves. One that can't be stored stays there. */
async function moveInlinePictures(): Promise<void> {
  const cards = allProjects().flatMap(({ nodes }) => nodes);
  const inline = cards.filter(({ type, content }) => type === 'image' && /^data:image\//.test(content));
  const moved = new Map<string, string>();
  for (const dataUrl of new Set(inline.map(({ content }) => content))) {
    const stored = await bridge?.ipc.invoke('wm-asset-save', { dataUrl }).catch(() => undefined);
    if (stored?.ok) moved.set(dataUrl, ASSET_PREFIX + stored.name);
  }
  if (moved.size > 0) replaceContents(moved);
}
