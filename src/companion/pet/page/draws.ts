import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { showToast } from '../../../shell/ui/page/toast';
import { ECONOMY, type SpendResult, spendCoins } from '../../gacha/shared/coins';
import { readGacha } from '../../gacha/shared/record';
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

/** Announces the stamps that became due. The machine still hides what is in the egg: a draw's come at the next change. */
export async function checkStamps(): Promise<void> {
  const pet = currentPet();
  if (!pet) return;
  const earned = newStamps(pet, readGacha(Store.load('petGacha')));
  if (earned.length === 0) return;
  const { kept } = keeping(() => modules.LorwenGacha?.addStamps(earned.map(({ id }) => id)));
  if (!(await kept)) return;
  for (const { name, line } of earned) showToast(`解锁印章「${name}」—— ${line}`);
}
