import { readTime } from '../../data/shared/clock-times';
import { QUANTITIES, type Reading, readQuantity } from '../../data/shared/quantities';
import { el } from './elements';

/** The names of `data-holds`. */
export type Holds = keyof typeof QUANTITIES | 'time';

const FIELDS = 'input[data-holds]';

/** The words below the fields whose text isn't understood. */
const words = new WeakMap<HTMLInputElement, HTMLElement>();
/** Typed into since they were last read. What a page has filled in itself is no mistake of the user. */
const typedInto = new WeakSet<HTMLInputElement>();
let count = 0;

function readingOf(field: HTMLInputElement): Reading<string | number> {
  const { holds, unit } = field.dataset;
  if (holds === 'time') return readTime(field.value);
  const { min, max } = field;
  return readQuantity(field.value, {
    ...QUANTITIES[holds as keyof typeof QUANTITIES],
    ...(unit && { unit }),
    ...(min && { min: Number(min) }),
    ...(max && { max: Number(max) }),
  });
}

function takeBack(field: HTMLInputElement): void {
  words.get(field)?.remove();
  words.delete(field);
  field.removeAttribute('aria-invalid');
  field.removeAttribute('aria-describedby');
}

/** Tells the user beside the field what to write; it goes with the next letter that is typed. */
export function say(field: HTMLInputElement, problem: string): void {
  takeBack(field);
  const id = `field-word-${++count}`;
  const word = el('span', { id, class: 'field-word', role: 'alert' }, problem);
  word.style.setProperty('position-anchor', `--${id}`);
  field.style.setProperty('anchor-name', `--${id}`);
  field.setAttribute('aria-invalid', 'true');
  field.setAttribute('aria-describedby', id);
  field.after(word);
  words.set(field, word);
}

/** What the form is filled with anew has nothing to do with what stood there before. */
export function forgetWords(form: ParentNode): void {
  for (const field of form.querySelectorAll<HTMLInputElement>('input[aria-invalid]')) takeBack(field);
}

const tell = (field: HTMLInputElement, events: readonly string[]): void => {
  for (const type of events) field.dispatchEvent(new Event(type, { bubbles: true }));
};

/** Reads what was typed and writes it as the page's own code reads it: "12块5" as 12.5. false: it isn't understood. */
function settle(field: HTMLInputElement, events: readonly string[]): boolean {
  if (!typedInto.has(field)) return true;
  const isEmpty = !field.value.trim();
  const { value, problem } = isEmpty ? { value: '' } : readingOf(field);
  if (problem !== undefined) {
    say(field, problem);
    return false;
  }
  takeBack(field);
  typedInto.delete(field);
  if (String(value) === field.value) return true;
  field.value = String(value);
  tell(field, events);
  typedInto.delete(field);
  return true;
}

/**
 * Before anything is saved: whether a field of the form holds a text that isn't understood. The user is led to it, with a
 * word on what to write.
 */
export function holdsUnread(...forms: readonly (HTMLElement | null)[]): boolean {
  const fields = forms.flatMap((form) =>
    form instanceof HTMLInputElement ? [form] : [...(form?.querySelectorAll<HTMLInputElement>(FIELDS) ?? [])],
  );
  const unread = fields.filter((field) => !field.closest('[hidden]') && !settle(field, ['input', 'change']));
  unread[0]?.focus();
  return unread.length > 0;
}

/** The number in a field that has been read; null for an empty one. */
export function numberOf(field: HTMLInputElement): number | null {
  const text = field.value.trim();
  return text && Number.isFinite(Number(text)) ? Number(text) : null;
}

const isReadField = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.matches(FIELDS);

/** A day or a time that is whole as it stands there, as from a picker: nobody has to leave the field first. */
const WHOLE = /^(?:\d{4}-\d{2}-\d{2}|\d{2}:\d{2})$/;

/**
 * For the fields of all pages that say what they hold. Such a field keeps what is typed. It is read once, when it is left
 * or saved, and before anybody else hears of that; what isn't understood stays there, and nobody hears of it.
 */
export function readFieldsWhenLeft(): void {
  const listen = (type: string, act: (field: HTMLInputElement, event: Event) => void, capture = true): void =>
    document.addEventListener(type, (event) => isReadField(event.target) && act(event.target, event), { capture });

  listen('input', (field) => {
    typedInto.add(field);
    takeBack(field);
  });
  const isWhole = (field: HTMLInputElement, event: Event): boolean => event.isTrusted && WHOLE.test(field.value);
  listen('input', (field, event) => isWhole(field, event) && tell(field, ['change']), false);
  listen('change', (field, event) => settle(field, ['input']) || event.stopImmediatePropagation());
}
