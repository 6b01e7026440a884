/*
 * Publishes the dressing room's opener under the name that the lazy registration lists in `opens`,
 * runs the binders of the page's four areas, then registers the route's handlers.
 */
import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import { bindDex } from './dex';
import { bindDraws, enterPage, leavePage } from './draws';
import { bindDressingRoom, openDressingRoom } from './dressing-room';
import { bindCard } from './recipe-card';

export function registerGachaPage(): void {
  publish('LorwenPetAppearance', { open: openDressingRoom });
  bindCard();
  bindDraws();
  bindDex();
  bindDressingRoom();
  registerPage({ route: 'pet', enter: enterPage, leave: leavePage });
}
