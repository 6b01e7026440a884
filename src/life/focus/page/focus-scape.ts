/*
 * Ties a select element to the stored focus sound, in both directions: store changes redraw it,
 * and a choice is saved.
 */
import { byId } from '../../../base/dom/page/elements';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';

/** The setting "专注音景": what plays while somebody focuses. */
export function bindFocusScape(): void {
  const scape = byId('settings-focus-scape', HTMLSelectElement)!;
  const show = (): void => {
    scape.value = Sfx.update()?.focusScape ?? '';
  };
  show();
  Store.on('learningRewardSettings', show);
  scape.addEventListener('change', async () => {
    const { value } = scape;
    // Waits for the outcome of saving, so that a choice that wasn't kept isn't announced. An empty
    // value means off.
    if (await keeping(() => Sfx.update({ focusScape: value })).kept)
      showToast(value ? `专注时会自动切到「${value}」` : '专注音景已关', 'info');
  });
}
