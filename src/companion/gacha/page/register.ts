import { registerLater } from '../../../shell/modules/page/later';
import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import * as coins from '../shared/coins';
import * as looks from '../shared/draw';
import * as record from '../shared/record';

export function registerGacha(): void {
  publish('LorwenGacha', { ...coins, ...looks, ...record });
  registerLater({
    name: '扭蛋',
    load: () => import('./gacha-page').then(({ registerGachaPage }) => registerGachaPage()),
    entries: ['LorwenPetAppearance.open'],
  });
  registerPage({ route: 'pet', later: '扭蛋' });
}
