import { readTime } from '../../data/shared/clock-times';
import { daysBetween, isDay, localDateStr } from '../../data/shared/dates';
import { QUANTITIES, type Reading, readQuantity } from '../../data/shared/quantities';
import { spokenDay } from '../../data/shared/spoken-days';
import { byId, el } from './elements';

/** The names of `data-holds`. */
export type Holds = keyof typeof QUANTITIES | 'date' | 'time' | 'words';

const FIELDS = 'input[data-holds]';
/** Typed into since it was last read. */
const TYPED = 'data-typed';
/** What a page fills in itself is no mistake of the user. */
const PLAIN = /^(?:[\d.]+|\d{4}-\d{2}-\d{2}|\d{2}:\d{2})$/;

/** The words below the fields whose text isn't understood. */
const words = new WeakMap<HTMLInputElement, HTMLElement>();
let count = 0;

const FAR_YEARS = 100;
const ELEVEN_MONTHS = 334; // days

/** "1月5日", written on 1 January, is four days away also where days lean to the past. */
function dayNamed(text: string, { leans, due }: DOMStringMap): string | null {
  const today = localDateStr();
  const past = leans === 'past' ? spokenDay(text, { today, leans: 'past' }) : null;
  const isNear = past !== null && daysBetween(past, today) < ELEVEN_MONTHS;
  return isNear ? past : spokenDay(text, { today, leans: 'future' }, due !== undefined);
}

/** null also for a day that the field doesn't take. */
function dayIn({ value, min, max, dataset }: HTMLInputElement): string | null {
  const day = isDay(value) ? value : dayNamed(value, dataset);
  return day && (!min || day >= min) && (!max || day <= max) ? day : null;
}

function readDay(field: HTMLInputElement): Reading<string> {
  const value = dayIn(field);
  if (!value) return { problem: '没看懂是哪一天，写成 1月5日 这样就好' };
  const year = Number(value.slice(0, 4));
  const isFar = Math.abs(year - new Date().getFullYear()) > FAR_YEARS;
  return isFar ? { problem: `日期写成了 ${year} 年，再看一眼？` } : { value };
}

/** Where the unit is typed into a field of its own. */
const unitFieldOf = ({ dataset }: HTMLInputElement): HTMLInputElement | null =>
  dataset.unitField ? byId(dataset.unitField, HTMLInputElement) : null;

function readingOf(field: HTMLInputElement): Reading<string | number> {
  const { holds, example, unit = unitFieldOf(field)?.value.trim() } = field.dataset;
  if (holds === 'date') return readDay(field);
  if (holds === 'time') return readTime(field.value);
  if (holds === 'words') return { value: field.value };
  const { min, max } = field;
  return readQuantity(field.value, {
    ...QUANTITIES[holds as keyof typeof QUANTITIES],
    ...(unit && { unit }),
    ...(example && { example }),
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
  if (!field.hasAttribute(TYPED) && (!field.value || PLAIN.test(field.value))) return true;
  // "3万" are 3 of a goal in 万字: until that is known it means nothing yet.
  if (unitFieldOf(field)?.value.trim() === '') return true;
  const isEmpty = !field.value.trim();
  const { value, problem } = isEmpty ? { value: '' } : readingOf(field);
  if (problem !== undefined) {
    say(field, problem);
    return false;
  }
  takeBack(field);
  field.removeAttribute(TYPED);
  if (String(value) === field.value) return true;
  field.value = String(value);
  tell(field, events);
  field.removeAttribute(TYPED);
  return true;
}

/**
 * Before anything is saved: whether a field of the form holds a text that isn't understood. The user is led to it, with a
 * word on what to write.
 */
export function holdsUnread(...forms: readonly (HTMLElement | null)[]): boolean {
  const fields = forms.flatMap((form) =>
    isReadField(form) ? [form] : [...(form?.querySelectorAll<HTMLInputElement>(FIELDS) ?? [])],
  );
  const unread = fields.filter((field) => !field.closest('[hidden]') && !settle(field, ['input', 'change']));
  unread[0]?.focus();
  return unread.length > 0;
}

/**
 * What a field's text means, for who saves while it is still being typed. null: it isn't understood, so what is stored
 * stays. The field keeps its text.
 */
export function meaningOf(field: HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement): string | null {
  if (!isReadField(field) || !field.hasAttribute(TYPED) || !field.value.trim()) return field.value;
  const { value } = readingOf(field);
  return value === undefined ? null : String(value);
}

/** The number in a field; null for an empty one. */
export function numberOf(field: HTMLInputElement): number | null {
  const meaning = meaningOf(field)?.trim();
  return meaning && Number.isFinite(Number(meaning)) ? Number(meaning) : null;
}

/** A field of one line would join the lines, and "张三" and "李四" would become one name. */
function pasteList(field: HTMLInputElement, event: ClipboardEvent): void {
  const lines =
    event.clipboardData
      ?.getData('text/plain')
      .trim()
      .split(/\s*\n\s*/) ?? [];
  if (lines.length < 2) return;
  event.preventDefault();
  field.setRangeText(lines.join('、'), field.selectionStart ?? 0, field.selectionEnd ?? 0, 'end');
  tell(field, ['input']);
}

const isReadField = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.matches(FIELDS);

/** A day or a time that is whole as it stands there, as from a picker: nobody has to leave the field first. */
const WHOLE = /^(?:\d{4}-\d{2}-\d{2}|\d{8}|\d{2}:\d{2})$/;

/**
 * For the fields of all pages that say what they hold. Such a field keeps what is typed. It is read once, when it is left
 * or saved, and before anybody else hears of that; what isn't understood stays there, and nobody hears of it.
 */
export function readFieldsWhenLeft(): void {
  const listen = (type: string, act: (field: HTMLInputElement, event: Event) => void, capture = true): void =>
    document.addEventListener(type, (event) => isReadField(event.target) && act(event.target, event), { capture });

  listen('input', (field) => {
    field.setAttribute(TYPED, '');
    takeBack(field);
  });
  const isWhole = ({ dataset, value }: HTMLInputElement, event: Event): boolean =>
    event.isTrusted && /date|time/.test(dataset.holds!) && WHOLE.test(value);
  listen('input', (field, event) => isWhole(field, event) && tell(field, ['change']), false);
  listen('paste', (field, event) => field.dataset.holds === 'words' && pasteList(field, event as ClipboardEvent));
  listen('change', (field, event) => settle(field, ['input']) || event.stopImmediatePropagation());
}
