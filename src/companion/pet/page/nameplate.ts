/*
 * Writes the pet's nameplate, its tooltip and the soul tag, or nothing at all if the plate or the
 * tag isn't on the page.
 */
import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { isSoul, pools } from '../../gacha/shared/draw';
import { drawNumber, readGacha } from '../../gacha/shared/record';
import type { Pet } from '../shared/record';

export function renderNameplate({ name }: Pet): void {
  const plate = byId('pet-nameplate');
  const tag = byId('pet-soul-tag');
  if (!plate || !tag) return;
  const look = Store.load('petAppearance');
  const body = pools().bodies.find(({ id }) => id === look?.body);
  const kind = body ? `${body.name}·${body.alias}` : 'Lorwen';
  // An empty name falls through to that of the body, and a body that isn't in the pools to
  // "Lorwen". The tooltip tells which case it is.
  plate.textContent = name || body?.name || 'Lorwen';
  const number = drawNumber(readGacha(Store.load('petGacha')));
  plate.title = name ? '它的名字' : `${kind} #${number}（未命名：去饲养手册起名字）`;
  tag.hidden = !isSoul(look);
}
