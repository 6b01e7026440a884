import { clamp } from '../../../base/data/shared/numbers';
import { ownValue, recordOf } from '../../../base/data/shared/objects';
import type { AppearanceSpec, PlacedPart } from '../../../shell/store/shared/records';
import { DEFAULT_SPEC, PART_OPT_KEYS, type PartField } from '../../engine/shared/looks';
import { ACCESSORIES, BODIES, type BodyId, FACES, MOUTHS, partId } from '../../engine/shared/parts';

export type { PartField };
export type PlaceKey = (typeof PART_OPT_KEYS)[PartField][number];
export type Part = PlacedPart<string>;

/** A look whose parts can be moved. What it lacks follows the animal, or the emotion. */
export interface PlacedLook {
  body: BodyId;
  bodyColor: string;
  face: Part | null;
  mouth: Part | null;
  accessory: Part | null;
}

/** In units of the 240-unit drawing; `rotate` in degrees. */
export const LIMITS: Record<PlaceKey, { min: number; max: number; step: number; initial: number }> = {
  offsetX: { min: -40, max: 40, step: 1, initial: 0 },
  offsetY: { min: -40, max: 40, step: 1, initial: 0 },
  gap: { min: -30, max: 30, step: 1, initial: 0 },
  scale: { min: 0.6, max: 1.8, step: 0.05, initial: 1 },
  rotate: { min: -90, max: 90, step: 5, initial: 0 },
};

const TABLES: Record<PartField, Record<string, unknown>> = { face: FACES, mouth: MOUTHS, accessory: ACCESSORIES };
const FIELDS = Object.keys(TABLES) as PartField[];

const within = (key: PlaceKey, value: number): number => clamp(value, LIMITS[key].min, LIMITS[key].max);

function readPart(field: PartField, stored: unknown): Part | null {
  const id = partId(stored);
  if (!id || id === 'none' || !ownValue(TABLES[field], id)) return null;
  const values = recordOf(stored);
  const places = PART_OPT_KEYS[field].flatMap((key) => {
    const value = values[key];
    return Number.isFinite(value) ? [[key, Math.round(within(key, value as number) * 10) / 10]] : [];
  });
  return { id, ...Object.fromEntries(places) };
}

/** Takes a look as it was stored or imported. */
export function readLook(stored: unknown): PlacedLook {
  const look = recordOf(stored);
  const color = String(look.bodyColor).toUpperCase();
  return {
    body: ownValue(BODIES, partId(look.body))?.id ?? DEFAULT_SPEC.body,
    bodyColor: /^#[0-9A-F]{6}$/.test(color) ? color : DEFAULT_SPEC.bodyColor,
    face: readPart('face', look.face),
    mouth: readPart('mouth', look.mouth),
    accessory: readPart('accessory', look.accessory),
  };
}

/** The form in which looks are stored: a part that nobody moved is its id alone, and one that is lacking is left out. */
export function storedLook({ body, bodyColor, ...parts }: PlacedLook): AppearanceSpec {
  const written = Object.entries(parts).flatMap(([field, part]) =>
    part ? [[field, Object.keys(part).length > 1 ? part : part.id]] : [],
  );
  return { body, bodyColor, ...Object.fromEntries(written) };
}

/** Whether two looks are of the same companion, however its parts are placed and whatever it wears. */
export function isSameMate(one: PlacedLook, other: PlacedLook): boolean {
  const drawn = ({ body, bodyColor, face, mouth }: PlacedLook): string => [body, bodyColor, face?.id, mouth?.id].join();
  return drawn(one) === drawn(other);
}

export const placeOf = (part: Part, key: PlaceKey): number => part[key] ?? LIMITS[key].initial;

/** The look with a part at another place, as far as its limits let it go. */
export function withPlace(look: PlacedLook, field: PartField, places: Partial<Record<PlaceKey, number>>): PlacedLook {
  const part = look[field];
  if (!part) return look;
  const kept = Object.entries(places).map(([key, value]) => [key, within(key as PlaceKey, value)]);
  return { ...look, [field]: { ...part, ...Object.fromEntries(kept) } };
}

/** These parts, or all, back where they were at first. */
export function withoutPlaces(look: PlacedLook, fields: readonly PartField[] = FIELDS): PlacedLook {
  const reset = fields.map((field) => [field, look[field] && { id: look[field].id }]);
  return { ...look, ...Object.fromEntries(reset) };
}
