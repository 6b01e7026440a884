import { publish } from '../../../shell/modules/page/modules';
import { registerPage } from '../../../shell/ui/page/pages';
import * as coins from '../shared/coins';
import * as looks from '../shared/draw';
import * as record from '../shared/record';
import { bindDex } from './dex';
import { bindDraws, enterPage, leavePage } from './draws';
import { bindDressingRoom, openDressingRoom } from './dressing-room';
import { bindCard } from './recipe-card';

export function registerGacha(): void {
  publish('LorwenGacha', { ...coins, ...looks, ...record });
  publish('LorwenPetAppearance', { open: openDressingRoom });
  bindCard();
  bindDraws();
  bindDex();
  bindDressingRoom();
  registerPage({ route: 'pet', enter: enterPage, leave: leavePage });
}
