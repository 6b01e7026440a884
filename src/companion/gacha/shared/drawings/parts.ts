/*
 * Gives the SVG markup of one part, chosen by field and id. `partPicture` looks up the field's
 * function in `PICTURES`. That function builds a portrait spec, asks `layer` for just the layers
 * that show the part, and has `around` cut a window about it. Colours and the accessory 'none'
 * have no such layers and are sketched about the origin instead.
 */
import { ownValue } from '../../../../base/data/shared/objects';
import { ACCESSORIES, BODIES } from '../../../engine/shared/parts';
import { layer, type PortraitSpec } from '../../../engine/shared/portrait';
import { metrics } from '../../../engine/shared/shapes';
import { ellipseStroke, line, type Point } from '../../../engine/shared/sketch';
import { element, placed } from '../../../engine/shared/svg-text';
import type { DexGroup } from '../record';
import { handOf, ink, picture } from './doodles';
import { egg } from './machine';

/** Wears the parts, unseen. It has neither nose nor whiskers that would be taken for one. */
const MODEL = 'rabbit';
const MIDDLE: Point = [120, 108];

/** Five units wide and four high. */
function around([x, y]: Point, width: number, drawing: string): string {
  // The shift puts the given point in the middle of the picture. For `MIDDLE` at width 270 the
  // height is 216, and the drawing moves by 15 across and 0 down.
  const height = 0.8 * width;
  return picture(width, height, placed([width / 2 - x, height / 2 - y], 0, drawing));
}

const layers = (spec: PortraitSpec, ...names: string[]): string => names.map((name) => layer(spec, name)).join('');

const animal = (spec: PortraitSpec): string =>
  around(MIDDLE, 270, layers(spec, 'traits-back', 'body', 'traits-front', ...(spec.face ? ['face', 'mouth'] : [])));

function nothing(): string {
  const rand = handOf('none');
  const strokes = ink(ellipseStroke(0, 0, 17, 17, rand), 3) + ink(line(-11, 12, 11, -12, rand), 3);
  return around([0, 0], 88, element('g', { opacity: 0.4 }, strokes));
}

function accessory(id: string): string {
  if (id === 'none') return nothing();
  const worn = { body: MODEL, accessory: id };
  // Later layers cover earlier ones, so the wings come first and the body hides where they meet
  // it.
  if (id === 'wings') return around(MIDDLE, 270, layers(worn, 'acc-back', 'traits-back', 'body'));
  const [x, y] = ownValue(ACCESSORIES, id)?.center?.(metrics(MODEL)) ?? MIDDLE;
  // The scarf gets a window 140 by 112 whose middle lies 20 units lower; the others get 84 by
  // 67.2.
  const [width, drop] = id === 'scarf' ? [140, 20] : [84, 0];
  return around([x, y + drop], width, layer(worn, 'acc-front'));
}

const PICTURES: Record<DexGroup['field'], (id: string) => string> = {
  body: (id) => animal({ body: id }),
  face: (id) => around([120, metrics(MODEL).faceY], 74, layer({ body: MODEL, face: id }, 'face')),
  mouth: (id) => around([120, metrics(MODEL).faceY + 33], 56, layer({ body: MODEL, mouth: id }, 'mouth')),
  acc: accessory,
  color: (color) => around([0, 0], 76, egg(20, 24, color, 3, handOf('color'))),
  // An id without a persona spreads undefined, which adds nothing, so the animal is drawn without
  // face and mouth.
  soul: (id) => animal({ body: id, ...ownValue(BODIES, id)?.persona }),
};

/** A part by itself. */
export const partPicture = (field: DexGroup['field'], id: string): string => PICTURES[field](id);
