/*
 * Publishes the coin, draw and record functions as one module at startup, while the page's own
 * code is left to a dynamic import.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { registerLater } from '../../../shell/modules/page/later';
import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import * as coins from '../shared/coins';
import * as looks from '../shared/draw';
import * as record from '../shared/record';
import { addStamps, beginGacha, recordDraw, renameRetiredAccessories } from './gacha-record';

export function registerGacha(): void {
  publish('LorwenGacha', { ...coins, ...looks, ...record, beginGacha, recordDraw, addStamps });
  // The renaming reads the store as soon as it runs, so it waits for this event.
  document.addEventListener('store-ready', () => attempt('旧装饰改名', renameRetiredAccessories));
  registerLater({
    name: '扭蛋',
    load: () => import('./gacha-page').then(({ registerGachaPage }) => registerGachaPage()),
    opens: ['LorwenPetAppearance.open'],
  });
  // `later` repeats the `name` given to the loader above; change both together.
  registerPage({ route: 'pet', later: '扭蛋' });
}
