import { localDateStr } from '../../data/shared/dates';
import { plainAddress } from '../../net/shared/addresses';

/** Runs `act` at every change of a field's text. While an input method composes, the field holds its raw letters. */
export function onTyped(field: HTMLElement, act: () => void): void {
  field.addEventListener('input', (event) => {
    if (!(event as InputEvent).isComposing) act();
  });
  field.addEventListener('compositionend', () => act());
}

/** In all fields for addresses, before anybody reads them. */
export function keepAddressesPlain(): void {
  const correct = (event: Event): void => {
    const field = event.target;
    if (!(field instanceof HTMLInputElement) || !field.matches('[inputmode=url]')) return;
    if ((event as InputEvent).isComposing) return;
    const address = plainAddress(field.value);
    if (address === field.value) return;
    const caret = field.selectionStart;
    field.value = address;
    field.setSelectionRange(caret, caret);
  };
  for (const event of ['input', 'compositionend']) document.addEventListener(event, correct, true);
}

/** A date field that stands at today until the user picks a date, also weeks after the start. */
export class TodayField {
  private isChosen = false;

  constructor(private readonly field: HTMLInputElement | null) {
    field?.addEventListener('input', () => {
      this.isChosen = field.value !== '';
    });
  }

  /** Back to today: after each save, too. */
  reset(): void {
    this.isChosen = false;
    if (this.field) this.field.value = localDateStr();
  }

  /** For each visit and each new day; a date that the user chose stays. */
  update(): void {
    if (!this.isChosen) this.reset();
  }
}

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const takesText = (field: Field): boolean =>
  field instanceof HTMLTextAreaElement || (field.type === 'text' && !field.dataset.holds);

/** Leads the user to the first field that is still empty. false: none is. */
export function focusEmpty(...fields: Field[]): boolean {
  const field = fields.find(({ value }) => !value.trim());
  field?.focus();
  return field !== undefined;
}

const empty = (fields: readonly Field[]): void => {
  for (const field of fields) field.value = '';
};

/**
 * Clears a form for what comes next while its last contents are being stored, and gives whether they are. When they
 * aren't, they are in the fields again, in front of what has been typed since.
 */
export async function clearedWhen(
  stored: Promise<boolean>,
  fields: readonly Field[],
  clear: (fields: readonly Field[]) => void = empty,
): Promise<boolean> {
  const texts = fields.map(({ value }) => value);
  clear(fields);
  const cleared = fields.map(({ value }) => value);
  if (await stored) return true;
  for (const [index, field] of fields.entries()) {
    const isUntouched = field.value === cleared[index];
    if (isUntouched) field.value = texts[index]!;
    else if (takesText(field)) field.value = [texts[index], field.value].filter(Boolean).join(' ');
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }
  return false;
}
