/*
 * Connects the controls of the pet's manual and of the settings card with what is stored. The
 * pet's own behaviour goes through `saveBehavior` into the pet record, while the switches for the
 * desktop pet go over the bridge and are shown again from its answer. `bindBehaviorControls`
 * attaches the listeners, and the fill functions set the fields. Setting a field from code fires
 * no change event, so filling never saves.
 */
import { cutText } from '../../../base/data/shared/text';
import { byId, onClick } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { FloatBehaviorPatch, FloatInteract } from '../../../shell/bridge/shared/types';
import { keeping } from '../../../shell/store/page/keep';
import type { FloatBehavior, PetBehavior } from '../../../shell/store/shared/records';
import { Router } from '../../../shell/ui/page/router';
import { isClock, MAX_NAME } from '../shared/behavior';
import { currentPet, setPet } from './pet';

/** Kept by the main process for the pet on the desktop. */
const FLOAT_SWITCHES: Record<keyof FloatInteract, string> = {
  poke: 'pet-man-toggle-poke',
  pokeCombo: 'pet-man-toggle-combo',
  hold: 'pet-man-toggle-hold',
  approach: 'pet-man-toggle-approach',
  tease: 'pet-man-toggle-tease',
};
const TIME_AWARE = 'pet-man-toggle-timeaware';

/**
 * The element has to exist: a missing one throws at the first access, so the markup must be there
 * before anything is bound or filled.
 */
const box = (id: string): HTMLInputElement => byId<HTMLInputElement>(id)!;
const onChange = (id: string, act: (field: HTMLInputElement) => void): void => {
  const field = box(id);
  field.addEventListener('change', () => act(field));
};

/** A choice that the disk doesn't take is undone where it is shown, too. */
async function saveBehavior(patch: Partial<PetBehavior>): Promise<void> {
  // The patch is merged one level deep. Nested values such as `dnd` and `placard` replace the
  // stored ones, so callers must pass them whole.
  const pet = currentPet();
  if (!pet) return;
  const { kept } = keeping(() => setPet({ ...pet, behavior: { ...pet.behavior, ...patch } }));
  // The pet is read again after the wait, since `pet` still holds what was there before the
  // change.
  if (!(await kept)) showChoices(currentPet()!.behavior);
}

/** What concerns the pet on the desktop is only shown where there is one. */
async function fillFloatSwitches(): Promise<void> {
  // Without a bridge this gives undefined, and after a failed call null; either way the sections
  // are hidden.
  const settings = await bridge?.ipc.invoke('float-get-settings').catch(() => null);
  for (const section of document.querySelectorAll<HTMLElement>('.pet-manual-float')) section.hidden = !settings;
  if (settings) showFloatSwitches(settings);
}

function showFloatSwitches({ interact, timeAware }: FloatBehavior): void {
  for (const [name, id] of Object.entries(FLOAT_SWITCHES)) box(id).checked = interact[name as keyof FloatInteract];
  box(TIME_AWARE).checked = timeAware;
}

/** All but the form of address, which may just be typed. */
function showChoices({ speech, easyMode, speechDensity, placard, dnd, sleepAfter }: PetBehavior): void {
  box('pet-man-toggle-speech').checked = speech;
  box('pet-man-toggle-easy').checked = easyMode;
  box('pet-man-select-density').value = speechDensity;
  for (const [sign, on] of Object.entries(placard)) box(`pet-man-toggle-placard-${sign}`).checked = on;
  // A time input takes hours of two digits only, so a stored '9:30' is shown as '09:30'.
  box('settings-pet-dnd-start').value = dnd.start.padStart(5, '0');
  box('settings-pet-dnd-end').value = dnd.end.padStart(5, '0');
  box('settings-pet-sleep').value = sleepAfter;
}

/** The manual's controls, as they are stored. */
export function fillManualControls(behavior: PetBehavior): void {
  void fillFloatSwitches();
  showChoices(behavior);
  box('pet-man-input-address').value = behavior.address;
}

export function fillSettingsCard(): void {
  const pet = currentPet();
  if (pet) showChoices(pet.behavior);
}

function saveQuietHours(): void {
  const dnd = currentPet()?.behavior.dnd;
  if (!dnd) return;
  // Each end is checked by itself: one that `isClock` rejects keeps its stored time, while the
  // other is still saved.
  const [start, end] = [box('settings-pet-dnd-start').value, box('settings-pet-dnd-end').value];
  void saveBehavior({ dnd: { start: isClock(start) ? start : dnd.start, end: isClock(end) ? end : dnd.end } });
}

export function bindBehaviorControls(): void {
  const setFloat = (patch: FloatBehaviorPatch): void => {
    // The answer is what is stored, also when the change couldn't be.
    bridge?.ipc.invoke('float-set-settings', patch).then(showFloatSwitches, () => {});
  };
  // Only the switch that changed is sent, for example { interact: { hold: true } }. The answer
  // then sets all of them.
  for (const [name, id] of Object.entries(FLOAT_SWITCHES))
    onChange(id, ({ checked }) => setFloat({ interact: { [name]: checked } }));
  onChange(TIME_AWARE, ({ checked }) => setFloat({ timeAware: checked }));

  onChange('pet-man-toggle-speech', ({ checked }) => saveBehavior({ speech: checked }));
  onChange('pet-man-toggle-easy', ({ checked }) => saveBehavior({ easyMode: checked }));
  onChange('pet-man-select-density', ({ value }) =>
    saveBehavior({ speechDensity: value as PetBehavior['speechDensity'] }),
  );
  // Trimmed before it is cut, so that leading spaces don't use up the allowed length.
  onChange('pet-man-input-address', ({ value }) => saveBehavior({ address: cutText(value.trim(), MAX_NAME) }));
  for (const sign of ['tasks', 'calendar', 'agent'] as const)
    onChange(`pet-man-toggle-placard-${sign}`, ({ checked }) => {
      // Read when the box changes, not when it is bound, so that the other signs keep their latest
      // values.
      const placard = currentPet()?.behavior.placard;
      if (placard) saveBehavior({ placard: { ...placard, [sign]: checked } });
    });

  onClick('settings-pet-goto', () => Router.navigateTo('pet'));
  for (const id of ['settings-pet-dnd-start', 'settings-pet-dnd-end']) {
    onChange(id, saveQuietHours);
    // One that was emptied has changed nothing.
    box(id).addEventListener('blur', () => box(id).value || fillSettingsCard());
  }
  onChange('settings-pet-sleep', ({ value }) => saveBehavior({ sleepAfter: value as PetBehavior['sleepAfter'] }));
}
