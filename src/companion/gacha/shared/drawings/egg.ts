import { INK, WHITE } from '../../../engine/shared/colors';
import { arc, ellipseFill, line, type Point } from '../../../engine/shared/sketch';
import { element, outlined, placed, strokePath, turned } from '../../../engine/shared/svg-text';
import type { DrawResult } from '../draw';
import { CREAM, GOLD, handOf, ink, picture, type Shape, shape } from './doodles';
import { egg, HEIGHT, WIDTH } from './machine';

const STARS: Point[] = [
  [-11, -11],
  [10, -1],
  [-5, 14],
];

/** Where it breaks, from the left to the right. */
const CRACK: Point[] = [
  [-22, 0],
  [-16, -5],
  [-8, 5],
  [2, -5],
  [11, 5],
  [17, -4],
  [22, 0],
];

/** Each flies off in its own direction. */
const SPARKS: Shape[] = ['twinkle', 'star', 'heart', 'twinkle', 'star', 'heart', 'twinkle', 'star', 'heart'];

function shell({ soul, limitedColor }: DrawResult): string {
  const rand = handOf('shell');
  const starred = !soul && limitedColor !== null;
  const stars = STARS.map((at, i) => placed(at, 14 * i, shape('star', `shell-star-${i}`, 14 - i, GOLD)));
  return (
    egg(24, 28, soul ? GOLD : CREAM, 3.4, rand) +
    (starred ? stars.join('') : '') +
    strokePath(arc(-6, -8, 9, 12, 150, 235, rand, { w: 0.6 }), WHITE, 3.4)
  );
}

/** What is left of the shell beyond the crack. The lower half reaches a little under the upper one. */
function half(name: 'top' | 'bottom', content: string): string {
  const isTop = name === 'top';
  const edge = CRACK.map(([x, y]) => `${x} ${isTop ? y : y - 1.5}`);
  const far = isTop ? -40 : 40;
  const polygon = element('polygon', { points: [`-40 ${far}`, '-40 0', ...edge, '40 0', `40 ${far}`].join(' ') });
  const clip = element('clipPath', { id: `pet-egg-${name}` }, polygon);
  const crack = element('g', { class: 'pet-egg-crack' }, ink(`M${edge.join('L')}`, 2.6));
  const piece = element('g', { 'clip-path': `url(#pet-egg-${name})` }, content);
  return element('g', { class: `pet-egg-${name}` }, clip + piece + crack);
}

function coin(): string {
  const rand = handOf('coin');
  const face = outlined(ellipseFill(0, 0, 10, 10, rand, { w: 0.03 }), GOLD, INK, 2.6);
  return element('g', { class: 'pet-coin' }, face + ink(line(0, -4, 0, 4, rand, { w: 0.4, over: 0 }), 2.2));
}

/** What moves in front of the machine: the coin that goes in, and the egg that comes out and breaks open. */
export function coinAndEgg(drawn: DrawResult): string {
  const sparks = SPARKS.map((name, i) => {
    const spark = shape(name, `spark-${i}`, 20, drawn.soul || i % 3 === 0 ? GOLD : '#F4B8C5');
    return turned((360 / SPARKS.length) * i, [0, 0], element('g', { class: 'pet-egg-spark' }, spark));
  });
  const whole = shell(drawn);
  const shadow = element('ellipse', { class: 'pet-egg-shadow', cx: 120, cy: 288, rx: 23, ry: 4, fill: INK });
  const halves = element('g', { class: 'pet-egg-shell' }, half('bottom', whole) + half('top', whole));
  return picture(WIDTH, HEIGHT, coin() + shadow + element('g', { class: 'pet-egg' }, sparks.join('') + halves));
}
