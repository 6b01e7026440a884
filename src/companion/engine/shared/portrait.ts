/*
 * Turns a stored look into SVG text. The look is first normalised, which replaces unknown ids and
 * unusable numbers, so the layer functions can read their tables without checking again. Each
 * layer returns a group of markup or an empty string, and the portrait is those strings joined
 * from bottom to top. Random numbers come from generators keyed by the ids drawn, so equal looks
 * give equal text. A single layer can also be drawn alone, with other eyes or another blush.
 */
import { isHexColor } from '../../../base/data/shared/colors';
import type { Random } from '../../../base/data/shared/ids';
import { ownValue } from '../../../base/data/shared/objects';
import { hash, rng } from '../../../base/data/shared/random';
import type { AccessoryId, FaceId, MouthId, PlacedPart } from '../../../shell/store/shared/records';
import { EMOTIONS, type EyeMood } from './emotions';
import { DROOP, drawEye, type Side } from './eyes';
import type { Palette } from './features';
import { ACCESSORIES, BODIES, type BodyId, type Eye, FACES, INK, MOUTHS, partId } from './parts';
import { bodyPaths, duckMouth, faceTrait, metrics, traitsBack, traitsFront } from './shapes';
import { ellipseStroke, jitter, line, r2, smoothOpen } from './sketch';
import { element, fillPath, strokePath, turned } from './svg-text';

/** What to draw. Ids may be anything that was stored or imported; unknown ones fall back. */
export interface PortraitSpec {
  body?: string;
  bodyColor?: string;
  face?: string | PlacedPart<string>;
  mouth?: string | PlacedPart<string>;
  accessory?: string | PlacedPart<string>;
  emotion?: string;
}

interface Placement {
  offsetX: number;
  offsetY: number;
  scale: number;
}

interface NormalSpec {
  body: BodyId;
  bodyColor: string;
  face: FaceId;
  mouth: MouthId;
  accessory: AccessoryId;
  emotion: string;
  faceOpts: Placement & { gap: number };
  mouthOpts: Placement;
  accOpts: Placement & { rotate: number };
}

export interface FaceOptions {
  /** Draws these eyes instead of the emotion's. */
  emoOverride?: EyeMood;
  /** Decides the blush instead of the emotion. */
  blushEmotion?: string;
}

type Part = PortraitSpec['face'];

/**
 * The cast holds because the id was just found as a key. The entry itself is tested, so a table
 * used here must hold truthy values.
 */
const known = <Id extends string>(table: Record<Id, unknown>, id: string | undefined, fallback: Id): Id =>
  ownValue(table, id) ? (id as Id) : fallback;

function placementOf(part: Part): Placement & { gap: number; rotate: number } {
  const values: Partial<PlacedPart<string>> = typeof part === 'object' && part ? part : {};
  // Number.isFinite converts nothing, so a stored '12', NaN or Infinity takes the fallback and
  // can't reach the transform text.
  const finite = (value: unknown, fallback: number): number => (Number.isFinite(value) ? (value as number) : fallback);
  return {
    offsetX: finite(values.offsetX, 0),
    offsetY: finite(values.offsetY, 0),
    scale: finite(values.scale, 1),
    gap: finite(values.gap, 0),
    rotate: finite(values.rotate, 0),
  };
}

/** Takes a spec as stored; one that was normalised before would lose its placements. */
export function normalize(spec: PortraitSpec = {}): NormalSpec {
  // Body and emotion come first, because colour and face fall back on the body and the mouth on
  // the emotion.
  const body = known(BODIES, spec.body, 'dog');
  const emotion = known(EMOTIONS, spec.emotion, 'calm');
  const { rotate: _r, ...faceOpts } = placementOf(spec.face);
  const { rotate: _t, gap: _g, ...mouthOpts } = placementOf(spec.mouth);
  const { gap: _p, ...accOpts } = placementOf(spec.accessory);
  return {
    body,
    bodyColor: isHexColor(spec.bodyColor) ? spec.bodyColor : BODIES[body].color,
    face: known(FACES, partId(spec.face), BODIES[body].persona.face),
    mouth: known(MOUTHS, partId(spec.mouth), EMOTIONS[emotion]!.mouth),
    accessory: known(ACCESSORIES, partId(spec.accessory), 'none'),
    emotion,
    faceOpts,
    mouthOpts,
    accOpts,
  };
}

export function paletteOf({ body, bodyColor }: Pick<NormalSpec, 'body' | 'bodyColor'>): Palette {
  const { traitA, cheek, accent } = BODIES[body];
  return { skin: bodyColor, traitA, cheek, accent, ink: INK };
}

/** Each drawing has a generator of its own, so that none depends on another. */
const handOf = (key: string): Random => rng(hash(`v6:${key}`));

const layerGroup = (name: string, content: string, transform?: string): string =>
  element('g', { class: `lw-${name}`, transform }, content);

type Layer = (spec: NormalSpec, options: FaceOptions) => string;

/**
 * Registered once behind and once in front of the body; the side that the accessory doesn't name
 * returns nothing, so it is drawn at most once.
 */
const accessoryOn =
  (side: 'back' | 'front'): Layer =>
  (spec) => {
    const { layer, center, sizesItself, build } = ACCESSORIES[spec.accessory];
    if (layer !== side) return '';
    const sizes = metrics(spec.body);
    const [x, y] = center?.(sizes) ?? [120, 120];
    const { offsetX, offsetY, scale, rotate } = spec.accOpts;
    const turn = rotate === 0 ? '' : `rotate(${rotate}) `;
    // Read from right to left: the centre goes to the origin, is turned and scaled there, then put
    // back with the offset. A centre of 120, 40 with an offset of 10, -5 lands on 130, 35 whatever
    // the scale or turn. An accessory that sizes itself gets its scale through `build`, so the
    // group must not apply it again.
    const transform = `translate(${x + offsetX} ${y + offsetY}) scale(${sizesItself ? 1 : scale}) ${turn}translate(${-x} ${-y})`;
    const drawing = build(sizes, paletteOf(spec), handOf(`${spec.accessory}:acc`), scale);
    return layerGroup(`acc-${side}`, layerGroup('acc-inner', drawing), transform);
  };

const body: Layer = (spec) => {
  const { fill, stroke } = bodyPaths(spec.body, handOf(`${spec.body}:body`));
  return layerGroup('body', fillPath(fill, spec.bodyColor) + strokePath(stroke, INK, 4.4));
};

const face: Layer = (spec, { emoOverride, blushEmotion }) => {
  // An override changes the eyes alone; the blush stays with the spec's emotion unless
  // `blushEmotion` is given too.
  const mood = emoOverride ?? EMOTIONS[spec.emotion]!;
  const { offsetX, offsetY, scale, gap } = spec.faceOpts;
  const { faceY, faceScale } = metrics(spec.body);
  const own = FACES[spec.face].eye;
  // A copy, since the FACES entry is shared by all portraits. A gap of 3 puts each eye 3 further
  // out, so they stand 6 further apart.
  const eye = { ...own, dx: own.dx + gap };
  return layerGroup(
    'face',
    blush(spec, blushEmotion ?? spec.emotion) +
      eyeGroup(spec.face, eye, -1, mood) +
      eyeGroup(spec.face, eye, 1, mood) +
      faceTrait(spec.body, paletteOf(spec), handOf(`${spec.body}:nose`)),
    `translate(${120 + offsetX} ${faceY + offsetY}) scale(${r2(faceScale * scale)})`,
  );
};

function eyeGroup(faceId: FaceId, eye: Eye, side: Side, mood: EyeMood): string {
  const name = side < 0 ? 'L' : 'R';
  // The eye's centre in the face group's own coordinates, with the mood's droop included, so that
  // it can be read from the markup.
  const centre = { 'data-cx': eye.dx * side, 'data-cy': r2(eye.dy + DROOP * (mood.eye.droop ?? 0)) };
  const drawing = drawEye(eye, side, mood, handOf(`${faceId}:eye${name}`));
  return element('g', { class: `lw-eye lw-eye-${name}`, ...centre }, drawing);
}

/** How strongly an emotion shows the face's blush; the others don't. */
const BLUSH = new Map([
  ['shy', 1],
  ['love', 1],
  ['wronged', 0.78],
  ['happy', 0.6],
  ['sleepy', 0.6],
]);

function blush(spec: NormalSpec, emotion: string): string {
  const strength = BLUSH.get(emotion);
  // An emotion that isn't in the map draws no ellipses at all. Otherwise the strength scales the
  // face's own opacity: 0.5 for 'wronged' gives 0.39.
  if (strength === undefined) return '';
  const { dx, dy, rx, ry, opacity } = FACES[spec.face].blush;
  return [-dx, dx]
    .map((cx) =>
      element('ellipse', { cx, cy: dy, rx, ry, fill: BODIES[spec.body].cheek, opacity: r2(opacity * strength) }),
    )
    .join('');
}

const mouth: Layer = (spec) => {
  const { offsetX, offsetY, scale } = spec.mouthOpts;
  const { faceY, faceScale } = metrics(spec.body);
  // The mouth is a layer beside the face, so it follows the body's face height and scale but not
  // the face's own offsets. Its `dy` is added outside the scale: on a dog, 104 with an offset of 6
  // and a `dy` of 20 gives 130.
  const y = faceY + offsetY + MOUTHS[spec.mouth].dy;
  return layerGroup(
    'mouth',
    layerGroup('mouth-inner', mouthDrawing(spec, handOf(`${spec.mouth}:mouth`))),
    `translate(${120 + offsetX} ${y}) scale(${r2(faceScale * scale)})`,
  );
};

function mouthDrawing(spec: NormalSpec, rand: Random): string {
  if (spec.body === 'duck') return duckMouth(spec.mouth, paletteOf(spec), rand);
  // A radius means an open, slightly tall mouth; without one the points are joined. With neither,
  // the path is empty and strokePath returns no element.
  const { pts = [], r } = MOUTHS[spec.mouth];
  return r
    ? strokePath(ellipseStroke(0, 0, r, 1.08 * r, rand, { w: 0.06 }), INK, 3.4)
    : strokePath(smoothOpen(jitter(pts, rand, 1.1)), INK, 3.5);
}

const sleepMark: Layer = ({ emotion }) => {
  if (emotion !== 'off') return '';
  // Both letters take from one generator, so the second depends on how many numbers the first has
  // used.
  const rand = handOf('off:zzz');
  return layerGroup('zzz', letterZ(180, 64, 15, 8, rand) + letterZ(198, 46, 11, -6, rand));
};

function letterZ(x: number, y: number, size: number, degrees: number, rand: Random): string {
  // The letter is centred on x, y: size 15 at 180, 64 spans 172.5 to 187.5 across and 56.5 to 71.5
  // down.
  const h = size / 2;
  const stroke = (x1: number, y1: number, x2: number, y2: number): string =>
    strokePath(line(x1, y1, x2, y2, rand, { w: 0.7, over: 0.4 }), INK, 3);
  return turned(
    degrees,
    [x, y],
    stroke(x - h, y - h, x + h, y - h) + stroke(x + h, y - h, x - h, y + h) + stroke(x - h, y + h, x + h, y + h),
  );
}

/** Bottom first. */
const LAYERS = {
  'acc-back': accessoryOn('back'),
  'traits-back': (spec) =>
    layerGroup(
      'traits-back',
      traitsBack(spec.body, metrics(spec.body), paletteOf(spec), handOf(`${spec.body}:traits`)),
    ),
  body,
  'traits-front': (spec) =>
    layerGroup(
      'traits-front',
      traitsFront(spec.body, metrics(spec.body), paletteOf(spec), handOf(`${spec.body}:traitsF`)),
    ),
  face,
  mouth,
  zzz: sleepMark,
  'acc-front': accessoryOn('front'),
} satisfies Record<string, Layer>;

/** One layer, character for character as in the whole portrait; empty when the portrait has no such group. */
export function layer(spec: PortraitSpec, name: string, options: FaceOptions = {}): string {
  return ownValue<Layer>(LAYERS, name)?.(normalize(spec), options) ?? '';
}

export function buildInner(spec: PortraitSpec = {}): string {
  const normal = normalize(spec);
  // The key order of LAYERS is the stacking order. A key that looks like an integer would be
  // listed first and so end up at the bottom.
  const drawn = Object.values<Layer>(LAYERS).map((draw) => draw(normal, {}));
  return layerGroup('root', drawn.join(''));
}

/**
 * Ears, wings and hops reach past the square, so nothing is clipped at the view box. A window as small as the character
 * needs a wider one.
 */
export function buildSVG(
  spec: PortraitSpec = {},
  { viewBox = '0 0 240 240', size = '100%', bg }: { viewBox?: string; size?: number | string; bg?: string } = {},
): string {
  const ground = bg ? element('rect', { width: 240, height: 240, fill: bg }) : '';
  const frame = { xmlns: 'http://www.w3.org/2000/svg', viewBox, width: size, height: size };
  return element(
    'svg',
    { ...frame, preserveAspectRatio: 'xMidYMid meet', overflow: 'visible' },
    ground + buildInner(spec),
  );
}
