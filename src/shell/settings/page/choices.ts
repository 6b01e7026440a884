import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../store/page/store';
import type { LoadedKey } from '../../store/shared/keys';

const radios = (name: string): NodeListOf<HTMLInputElement> => document.querySelectorAll(`input[name="${name}"]`);

/** Checks the radio button of a value; none when there is no such one. */
export function setChoice(name: string, value: string): void {
  for (const radio of radios(name)) radio.checked = radio.value === value;
}

export function getChoice(name: string): string {
  return [...radios(name)].find((radio) => radio.checked)?.value ?? '';
}

export function onChoice(name: string, save: (value: string) => void): void {
  for (const radio of radios(name)) radio.addEventListener('change', () => radio.checked && save(radio.value));
}

/** Shows what is stored under the key: also what the phone has changed, or the disk hasn't taken. */
export function bindSwitch(id: string, key: LoadedKey, isOn: () => boolean, save: (on: boolean) => void): void {
  const input = byId(id, HTMLInputElement);
  if (!input) return;
  const show = (): void => {
    input.checked = isOn();
  };
  show();
  Store.on(key, show);
  input.addEventListener('change', () => save(input.checked));
}
