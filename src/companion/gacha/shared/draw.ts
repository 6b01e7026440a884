import type { Random } from '../../../base/data/shared/ids';
import { ownValue } from '../../../base/data/shared/objects';
import type { AccessoryId, AppearanceSpec, FaceId, MouthId } from '../../../shell/store/shared/records';
import {
  ACCESSORIES,
  accessoryIds,
  BODIES,
  type BodyId,
  bodyIds,
  FACES,
  faceIds,
  MOUTHS,
  mouthIds,
  partId,
} from '../../engine/shared/parts';

interface NamedColor {
  /** "#RRGGBB" */
  c: string;
  n: string;
}

export const STANDARD_COLORS: readonly NamedColor[] = [
  { c: '#FFF5E9', n: '暖白' },
  { c: '#F5EBDC', n: '奶油' },
  { c: '#FFE3E0', n: '蜜桃' },
  { c: '#FFE9C8', n: '奶黄' },
  { c: '#E8F3E2', n: '薄荷' },
  { c: '#E2EEF9', n: '天空' },
  { c: '#EAE4F6', n: '香芋' },
  { c: '#FBE3EE', n: '樱粉' },
];

/** Only a draw gives these. */
export const LIMITED_COLORS: readonly NamedColor[] = [
  { c: '#EFC182', n: '焦糖奶油' },
  { c: '#D5EADB', n: '薄荷奶昔' },
];

/** Of each limited colour. */
export const LIMITED_CHANCE = 0.03;

/** What a draw chooses from. Wings are never drawn: the dressing room offers them to everybody. */
export function pools() {
  return {
    bodies: bodyIds.map((id) => BODIES[id]),
    faces: faceIds.map((id) => FACES[id]),
    mouths: mouthIds.map((id) => MOUTHS[id]),
    accessories: accessoryIds.filter((id) => id !== 'wings').map((id) => ACCESSORIES[id]),
    colors: STANDARD_COLORS,
    limitedColors: LIMITED_COLORS,
  };
}

interface DrawnSpec extends AppearanceSpec {
  body: BodyId;
  face: FaceId;
  mouth: MouthId;
  accessory: AccessoryId;
  bodyColor: string;
}

export interface DrawResult<Spec = AppearanceSpec> {
  spec: Spec;
  /** Eyes and mouth are the body's own pair. */
  soul: boolean;
  /** Place in LIMITED_COLORS; null for a standard colour. */
  limitedColor: number | null;
  colorName: string;
}

/** Chance alone decides. Random numbers are taken in a fixed order, so the same ones always give the same look. */
export function draw(random: Random = Math.random): DrawResult<DrawnSpec> {
  const chance = (): number => {
    const value = random();
    return value >= 0 ? Math.min(value, 0.999999999) : 0;
  };
  const pick = <T>(list: readonly T[]): T => list[Math.floor(chance() * list.length)] as T;
  const { bodies, faces, mouths, accessories } = pools();
  const parts = {
    body: pick(bodies).id,
    face: pick(faces).id,
    mouth: pick(mouths).id,
    accessory: pick(accessories).id,
  };
  const limited = LIMITED_COLORS.findIndex(() => chance() < LIMITED_CHANCE);
  return drawnAs({ ...parts, bodyColor: (LIMITED_COLORS[limited] ?? pick(STANDARD_COLORS)).c });
}

/** Empty for a colour that no draw gives. */
export const colorName = (color: string | undefined): string =>
  [...STANDARD_COLORS, ...LIMITED_COLORS].find(({ c }) => c === color)?.n ?? '';

/** What is special about a drawn look. */
export function drawnAs<Spec extends AppearanceSpec>(spec: Spec): DrawResult<Spec> {
  const limited = LIMITED_COLORS.findIndex(({ c }) => c === spec.bodyColor);
  return { spec, soul: isSoul(spec), limitedColor: limited < 0 ? null : limited, colorName: colorName(spec.bodyColor) };
}

/** Whether eyes and mouth are the body's own pair. */
export function isSoul(spec: AppearanceSpec | null | undefined): boolean {
  const persona = ownValue(BODIES, spec?.body)?.persona;
  return persona !== undefined && partId(spec?.face) === persona.face && partId(spec?.mouth) === persona.mouth;
}

/** The names of the parts in a look, as far as they are known. */
export function partNames(look: AppearanceSpec | null | undefined): string[] {
  const { bodies, faces, mouths, accessories } = pools();
  const body = bodies.find(({ id }) => id === look?.body);
  const parts = [
    faces.find(({ id }) => id === partId(look?.face)),
    mouths.find(({ id }) => id === partId(look?.mouth)),
    accessories.find(({ id }) => id === partId(look?.accessory) && id !== 'none'),
  ];
  return [body && `${body.name}·${body.alias}`, ...parts.map((part) => part?.name)].filter(
    (name) => name !== undefined,
  );
}
