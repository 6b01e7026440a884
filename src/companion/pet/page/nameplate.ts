import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { partId, pools } from '../../gacha/shared/draw';
import type { Pet } from '../shared/record';
import { isCurrentSoul } from './draws';

const count = (): number => Store.load('petGacha')?.count ?? 0;
/** "0007" */
export const drawNumber = (): string => String(count()).padStart(4, '0');
export const hasDrawn = (): boolean => count() > 0;

/** The names of the parts that the pet wears. */
export function lookNames(): string[] {
  const look = Store.load('petAppearance');
  if (!look) return [];
  const { bodies, faces, mouths, accessories } = pools();
  const body = bodies.find(({ id }) => id === look.body);
  const parts = [
    faces.find(({ id }) => id === partId(look.face)),
    mouths.find(({ id }) => id === partId(look.mouth)),
    accessories.find(({ id }) => id === partId(look.accessory) && id !== 'none'),
  ];
  return [body && `${body.name}·${body.alias}`, ...parts.map((part) => part?.name)].filter(
    (name) => name !== undefined,
  );
}

export function renderNameplate({ name }: Pet): void {
  const plate = byId('pet-nameplate');
  const tag = byId('pet-soul-tag');
  if (!plate || !tag) return;
  const look = Store.load('petAppearance');
  const body = pools().bodies.find(({ id }) => id === look?.body);
  const kind = body ? `${body.name}·${body.alias}` : 'Lorwen';
  plate.textContent = name || body?.name || 'Lorwen';
  plate.title = name ? '它的名字' : `${kind} #${drawNumber()}（未命名：去饲养手册起名字）`;
  tag.hidden = !isCurrentSoul();
}
