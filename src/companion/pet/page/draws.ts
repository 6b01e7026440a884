import { localDateStr } from '../../../base/data/shared/dates';
import { ownValue } from '../../../base/data/shared/objects';
import { Store } from '../../../shell/store/page/store';
import type { AccessoryId, AppearanceSpec } from '../../../shell/store/shared/records';
import { showToast } from '../../../shell/ui/page/toast';
import { LEGACY_ACC } from '../../engine/shared/looks';
import { partId } from '../../engine/shared/parts';
import { ECONOMY, type SpendResult, spendCoins } from '../../gacha/shared/coins';
import { readGacha, withDraw } from '../../gacha/shared/record';
import { withCoins } from '../shared/record';
import { newStamps } from '../shared/stamps';
import { currentPet, setPet } from './pet';

/** Pays the next draw, once: after a crash between payment and draw, each in its own file, the draw is still due. */
export function spendForDraw(): SpendResult {
  const pet = currentPet();
  const paidDraw = readGacha(Store.load('petGacha')).count + 1;
  if (pet?.paidDraw === paidDraw) return { ok: true, coins: pet.coins };
  const result = spendCoins(pet ?? {}, ECONOMY.DRAW_COST);
  if (pet && result.ok) setPet({ ...withCoins(pet, 'draw', -ECONOMY.DRAW_COST, new Date()), paidDraw });
  return result;
}

/**
 * Counts a draw and lights its parts in the dex, whether or not its look is kept. Gives the draw's lifetime number. A
 * stamp that it earns is announced at the pet's next change: the machine still hides what is in the egg.
 */
export function recordDraw(spec: AppearanceSpec, soul: boolean): number {
  const gacha = withDraw(readGacha(Store.load('petGacha')), spec, soul);
  void Store.save('petGacha', gacha);
  return gacha.count;
}

/** Stores and announces the stamps that became due. */
export function checkStamps(): void {
  const pet = currentPet();
  if (!pet) return;
  const gacha = readGacha(Store.load('petGacha'));
  const earned = newStamps(pet, gacha);
  if (earned.length === 0) return;
  const { ids, dates } = gacha.stamps ?? { ids: [], dates: {} };
  const today = localDateStr();
  gacha.stamps = {
    ids: [...(Array.isArray(ids) ? ids : []), ...earned.map(({ id }) => id)],
    dates: { ...dates, ...Object.fromEntries(earned.map(({ id }) => [id, today])) },
  };
  void Store.save('petGacha', gacha);
  for (const { name, line } of earned) showToast(`解锁印章「${name}」—— ${line}`);
}

/** Looks and dex entries of retired accessories take the names of their successors. */
export function renameRetiredAccessories(): void {
  const successor = (id: unknown): AccessoryId | undefined => ownValue(LEGACY_ACC, id) as AccessoryId | undefined;
  const look = Store.load('petAppearance');
  const worn = successor(partId(look?.accessory));
  if (look && worn) {
    const accessory = typeof look.accessory === 'object' ? { ...look.accessory, id: worn } : worn;
    void Store.save('petAppearance', { ...look, accessory });
  }
  const gacha = Store.load('petGacha');
  const drawn: unknown = gacha?.seen?.acc;
  if (gacha && Array.isArray(drawn) && drawn.some(successor)) {
    const acc = drawn.map((id) => successor(id) ?? id);
    void Store.save('petGacha', { ...gacha, seen: { ...gacha.seen, acc } });
  }
}
