import { isRecord, ownValue } from '../../../base/data/shared/objects';
import type { AccessoryId, AppearanceSpec, Day, PetGacha } from '../../../shell/store/shared/records';
import { partId } from '../../engine/shared/parts';
import { ECONOMY } from './coins';
import { pools } from './draw';

export function defaultGachaState(): PetGacha {
  return { count: 0, seen: { body: [], face: [], mouth: [], acc: [], color: [], soul: [] } };
}

/**
 * Only a missing record starts the gacha and brings the gift of its first start: a stored value of any kind, even a
 * damaged one, means that it was paid before.
 */
export function migrationFor(stored: unknown): { init: true; gacha: PetGacha; bonusCoins: number } | { init: false } {
  return stored === null || stored === undefined
    ? { init: true, gacha: defaultGachaState(), bonusCoins: ECONOMY.MIGRATION_BONUS }
    : { init: false };
}

/** "0007" */
export const drawNumber = ({ count }: Pick<PetGacha, 'count'>): string => String(count).padStart(4, '0');

/** A copy of the stored record, or a new one in place of a damaged one. */
export function readGacha(stored: unknown): PetGacha {
  if (!isRecord(stored) || !isRecord(stored.seen)) return defaultGachaState();
  const gacha = structuredClone(stored) as unknown as PetGacha;
  return { ...gacha, count: Number.isFinite(gacha.count) ? gacha.count : 0 };
}

/**
 * The record after one more draw, which counts whether or not its look is kept; until the user has decided, it stays in
 * `undecided`. Lists that an old record lacks stay away.
 */
export function withDraw(gacha: PetGacha, spec: AppearanceSpec, soul: boolean): PetGacha {
  const drawn: [keyof PetGacha['seen'], string | undefined][] = [
    ['body', spec.body],
    ['face', partId(spec.face)],
    ['mouth', partId(spec.mouth)],
    ['acc', partId(spec.accessory)],
    ['color', spec.bodyColor],
    ['soul', soul ? spec.body : undefined],
  ];
  const seen = { ...gacha.seen };
  for (const [field, id] of drawn) {
    const list: unknown = seen[field];
    if (typeof id === 'string' && Array.isArray(list) && !list.includes(id)) seen[field] = [...list, id];
  }
  return { ...gacha, count: gacha.count + 1, seen, undecided: spec };
}

/** The record once the user has decided on the last draw. */
export const withDecision = ({ undecided: _, ...gacha }: PetGacha, kept: AppearanceSpec | null): PetGacha =>
  kept ? withAccessoryOf(gacha, kept) : gacha;

/** What a companion comes with is offered in the dressing room. */
export const withAccessoryOf = (gacha: PetGacha, { accessory }: AppearanceSpec): PetGacha => ({
  ...gacha,
  drawnAccessory: (partId(accessory) as AccessoryId | undefined) ?? null,
});

/** The stamps won, each with its day as far as that is known. */
export function earnedStamps({ stamps }: PetGacha): Map<string, Day | undefined> {
  const ids: string[] = Array.isArray(stamps?.ids) ? stamps.ids : [];
  return new Map(ids.map((id) => [id, ownValue(stamps?.dates ?? {}, id)]));
}

export interface DexGroup {
  label: string;
  field: keyof PetGacha['seen'];
  /** In the order of the part tables. `lit`: drawn before. */
  tiles: { id: string; name: string; lit: boolean }[];
}

/** Everything that can be drawn, and what has been. */
export function dexGroups(gacha: PetGacha): DexGroup[] {
  const { bodies, faces, mouths, accessories, colors, limitedColors } = pools();
  const animals = bodies.map(({ id, name, alias }) => ({ id, name: `${name}·${alias}` }));
  const shades = [...colors, ...limitedColors].map(({ c, n }) => ({ id: c, name: n }));
  const groups: [string, keyof PetGacha['seen'], readonly { id: string; name: string }[]][] = [
    ['身体', 'body', animals],
    ['眼型', 'face', faces],
    ['嘴型', 'mouth', mouths],
    ['装饰', 'acc', accessories],
    ['颜色', 'color', shades],
    ['本命', 'soul', animals],
  ];
  return groups.map(([label, field, parts]) => {
    const seen: unknown = gacha.seen[field];
    const drawn = new Set<unknown>(Array.isArray(seen) ? seen : []);
    return { label, field, tiles: parts.map(({ id, name }) => ({ id, name, lit: drawn.has(id) })) };
  });
}

export function dexProgress(gacha: PetGacha): { lit: number; total: number } {
  const tiles = dexGroups(gacha).flatMap((group) => group.tiles);
  return { lit: tiles.filter((tile) => tile.lit).length, total: tiles.length };
}
