import { byId } from '../../../base/dom/page/elements';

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

export function bindSwitch(id: string, isOn: boolean, save: (on: boolean) => void): void {
  const input = byId(id, HTMLInputElement);
  if (!input) return;
  input.checked = isOn;
  input.addEventListener('change', () => save(input.checked));
}
