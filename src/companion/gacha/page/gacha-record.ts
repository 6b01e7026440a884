import { localDateStr } from '../../../base/data/shared/dates';
import { ownValue } from '../../../base/data/shared/objects';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { AccessoryId, AppearanceSpec, PetGacha } from '../../../shell/store/shared/records';
import { LEGACY_ACC } from '../../engine/shared/looks';
import { partId } from '../../engine/shared/parts';
import { isSameMate, readLook, storedLook } from '../shared/placement';
import { migrationFor, readGacha, withAccessoryOf, withDecision, withDraw } from '../shared/record';

// Nobody else writes `petGacha`. The purse is the pet's.

export const gachaNow = (): PetGacha => readGacha(Store.load('petGacha'));

/**
 * Begins the record at the first start, and gives the coins that come with it. A record that was set aside as unreadable
 * had brought them already.
 */
export function beginGacha(): number {
  const start = migrationFor(Store.load('petGacha'));
  if (!start.init) return 0;
  void keep({ petGacha: start.gacha });
  return Store.getLoadCorruptKeys().includes('petGacha') ? 0 : start.bonusCoins;
}

/** Counts a draw and lights its parts in the dex, whether or not its look is kept. Gives the draw's lifetime number. */
export function recordDraw(spec: AppearanceSpec, soul: boolean): number {
  const petGacha = withDraw(gachaNow(), spec, soul);
  void keep({ petGacha });
  return petGacha.count;
}

/** The look comes before the record that it was decided on: a crash between the two asks again. */
export function recordDecision(look: AppearanceSpec | null): Promise<boolean> {
  const petGacha = withDecision(gachaNow(), look);
  return look ? wearLook(look, petGacha) : keep({ petGacha });
}

/** Another companion leaves the present one to go back to. */
export function wearLook(look: AppearanceSpec, gacha = gachaNow()): Promise<boolean> {
  const worn = readLook(Store.load('petAppearance'));
  const isOther = !isSameMate(worn, readLook(look));
  const petGacha = isOther ? { ...withAccessoryOf(gacha, look), earlier: storedLook(worn) } : gacha;
  return keep({ petAppearance: look, petGacha });
}

export function addStamps(earned: readonly string[]): void {
  const gacha = gachaNow();
  const { ids, dates } = gacha.stamps ?? { ids: [], dates: {} };
  const today = localDateStr();
  const stamps = {
    ids: [...(Array.isArray(ids) ? ids : []), ...earned],
    dates: { ...dates, ...Object.fromEntries(earned.map((id) => [id, today])) },
  };
  void keep({ petGacha: { ...gacha, stamps } });
}

/** Looks and dex entries of retired accessories take the names of their successors. */
export function renameRetiredAccessories(): void {
  const successor = (id: unknown): AccessoryId | undefined => ownValue(LEGACY_ACC, id) as AccessoryId | undefined;
  const look = Store.load('petAppearance');
  const worn = successor(partId(look?.accessory));
  if (look && worn) {
    const accessory = typeof look.accessory === 'object' ? { ...look.accessory, id: worn } : worn;
    void keep({ petAppearance: { ...look, accessory } });
  }
  const gacha = Store.load('petGacha');
  const drawn: unknown = gacha?.seen?.acc;
  if (gacha && Array.isArray(drawn) && drawn.some(successor)) {
    const acc = drawn.map((id) => successor(id) ?? id);
    void keep({ petGacha: { ...gacha, seen: { ...gacha.seen, acc } } });
  }
}
