import { byId } from '../../../base/dom/page/elements';
import { keeping } from '../../store/page/keep';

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

/** A choice that the disk doesn't take is undone where it is shown, too. */
export function bindSwitch(id: string, isOn: boolean, save: (on: boolean) => void): void {
  const input = byId(id, HTMLInputElement);
  if (!input) return;
  input.checked = isOn;
  input.addEventListener('change', async () => {
    const on = input.checked;
    if (!(await keeping(() => save(on)).kept)) input.checked = !on;
  });
}
