import { localDateStr } from '../../../base/data/shared/dates';
import type { Dispose } from '../../../base/data/shared/disposers';
import { Listeners } from '../../../base/data/shared/listeners';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { type LevelInfo, levelInfo } from '../shared/growth';
import { type Pet, readPet, withCoins, withDay, withLevel } from '../shared/record';

/** The truth while the page lives: a copy of its own, which every change replaces in the Store. */
let pet: Pet | null = null;
const changes = new Listeners<[]>();
const levelUps = new Listeners<[level: number]>();

/** Null until the pet has started. */
export const currentPet = (): Pet | null => pet;
/** Also after everything else that may look different now, such as the user's attributes. */
export const whenPetChanges = (listener: () => void): Dispose => changes.add(listener);
export const whenLevelRises = (listener: (level: number) => void): Dispose => levelUps.add(listener);
export const levelNow = (): LevelInfo => levelInfo(modules.LifeSim?.getStats() ?? {});

export function setPet(next: Pet): void {
  pet = next;
  void Store.save('petState', next);
  changes.emit();
}

/** Follows the calendar and the user's growth. */
export function refresh(): void {
  if (!pet) return;
  const now = new Date();
  const info = levelNow();
  const { pet: next, celebrate } = withLevel(withDay(pet, now), info, now);
  if (next === pet) changes.emit();
  else setPet(next);
  if (celebrate) levelUps.emit(info.level);
}

export function wakePet(): void {
  if (pet) return;
  const now = new Date();
  const info = levelNow();
  const gift = modules.LorwenGacha?.beginGacha() ?? 0;
  const known = readPet(Store.load('petState'), localDateStr(now));
  const stored = withDay(gift ? withCoins(known, 'bonus', gift, now) : known, now);
  const { pet: grown } = withLevel(stored, info, now, true);
  setPet({ ...grown, appearanceStage: grown.appearanceStage ?? info.stage.id });
}
