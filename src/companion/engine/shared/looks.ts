import { isRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import type { PlacedPart } from '../../../shell/store/shared/records';
import type { PortraitSpec } from './portrait';

/** Retired accessories and their successors. */
export const LEGACY_ACC: Record<string, string> = { balloon: 'speech', bowtie: 'scarf' };

/** The look of a user who never chose one. */
export const DEFAULT_SPEC = { body: 'dog', bodyColor: '#FFF5E9' } as const;

/** What a stored part may say about its place. */
export const PART_OPT_KEYS = {
  face: ['offsetX', 'offsetY', 'scale', 'gap'],
  mouth: ['offsetX', 'offsetY', 'scale'],
  accessory: ['offsetX', 'offsetY', 'scale', 'rotate'],
} as const;

export type PartField = keyof typeof PART_OPT_KEYS;

function partOf(value: unknown, field: PartField): string | PlacedPart<string> | undefined {
  const current = (id: string): string => (field === 'accessory' ? (ownValue(LEGACY_ACC, id) ?? id) : id);
  if (typeof value === 'string') return current(value);
  if (!isRecord(value) || typeof value.id !== 'string') return undefined;
  const places = PART_OPT_KEYS[field].filter((key) => Number.isFinite(value[key])).map((key) => [key, value[key]]);
  return { id: current(value.id), ...Object.fromEntries(places) };
}

/** The portrait for a stored or imported look. Whatever has a wrong form is left out and drawn as the default. */
export function translateSpec(stored: unknown): PortraitSpec {
  const look = recordOf(stored);
  const spec: PortraitSpec = { ...DEFAULT_SPEC };
  if (typeof look.body === 'string') spec.body = look.body;
  if (typeof look.bodyColor === 'string') spec.bodyColor = look.bodyColor;
  for (const field of ['face', 'mouth', 'accessory'] as const) {
    const part = partOf(look[field], field);
    if (part !== undefined) spec[field] = part;
  }
  return spec;
}
