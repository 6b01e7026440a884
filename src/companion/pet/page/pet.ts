import { localDateStr } from '../../../base/data/shared/dates';
import type { Dispose } from '../../../base/data/shared/disposers';
import { Listeners } from '../../../base/data/shared/listeners';
import { modules } from '../../../shell/modules/page/modules';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { PetState } from '../../../shell/store/shared/records';
import { type LevelInfo, levelInfo } from '../shared/growth';
import { type Pet, readPet, withCoins, withDay, withLevel } from '../shared/record';

/** Follows the Store from the pet's start on: what could not be written is gone here, too. */
let pet: Pet | null = null;
const changes = new Listeners<[]>();
const levelUps = new Listeners<[level: number]>();

/** Null until the pet has started. */
export const currentPet = (): Pet | null => pet;
/** Also after everything else that may look different now, such as the user's attributes. */
export const whenPetChanges = (listener: () => void): Dispose => changes.add(listener);
export const whenLevelRises = (listener: (level: number) => void): Dispose => levelUps.add(listener);
export const levelNow = (): LevelInfo => levelInfo(modules.LifeSim?.getStats() ?? {});

export function setPet(next: Pet, then?: () => void): void {
  void keep({ petState: next }, then);
}

function follow(stored: PetState | undefined): void {
  if (!pet) return;
  pet = readPet(stored, localDateStr());
  changes.emit();
}

/** Follows the calendar and the user's growth. */
export function refresh(): void {
  if (!pet) return;
  const now = new Date();
  const info = levelNow();
  const { pet: next, celebrate } = withLevel(withDay(pet, now), info, now);
  if (next === pet) changes.emit();
  else setPet(next, () => celebrate && levelUps.emit(info.level));
}

export function wakePet(): void {
  if (pet) return;
  const now = new Date();
  const info = levelNow();
  const gift = modules.LorwenGacha?.beginGacha() ?? 0;
  const known = readPet(Store.load('petState'), localDateStr(now));
  const stored = withDay(gift ? withCoins(known, 'bonus', gift, now) : known, now);
  const { pet: grown } = withLevel(stored, info, now, true);
  pet = { ...grown, appearanceStage: grown.appearanceStage ?? info.stage.id };
  setPet(pet);
  Store.on('petState', follow);
  changes.emit();
}
