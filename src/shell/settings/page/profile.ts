import { recordOf } from '../../../base/data/shared/objects';
import { el } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { meaningOf, say } from '../../../base/dom/page/read-fields';
import { type Changes, keep } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import type { UserData } from '../../store/shared/records';
import { Autosave } from '../../ui/page/autosave';
import { editsOf } from '../../ui/page/edits';
import { JOINED } from '../../ui/page/record-form';
import { showToast } from '../../ui/page/toast';
import { isBirthday, MBTI_TYPES, type ProfileForm, profileForm, withProfile } from '../shared/profile';
import { getChoice, onChoice, setChoice } from './choices';

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;
const FIELDS = {
  name: 'settings-user-name',
  about: 'settings-user-profile',
  occupation: 'settings-user-job',
  avoidTopics: 'settings-avoid-topics',
  mbti: 'settings-mbti',
  month: 'settings-birthday-month',
  day: 'settings-birthday-day',
  year: 'settings-birth-year',
} as const;
const CHOICES = { chronotype: 'chronotype', comfortStyle: 'comfort-style' } as const;
const BIRTHDAY = new Set<string>(['month', 'day', 'year']);

export const storedUser = (): UserData => recordOf(Store.load('userData'));
const fieldOf = (name: keyof typeof FIELDS): Field | null => document.querySelector(`#${FIELDS[name]}`);
const storedForm = (): ProfileForm => profileForm(Store.load('userName'), Store.load('userProfile'), storedUser());

/** What the form was last filled with or saved as; of the field being typed in, what it held before. */
let known: ProfileForm;
/** The field whose text the user has changed and that isn't saved yet. */
let typed: string | null = null;
const autosave = new Autosave(save);
let saving = false;

export function initProfileForm(): void {
  fieldOf('mbti')?.append(...MBTI_TYPES.map((type) => el('option', {}, type)));
  (fieldOf('year') as HTMLInputElement).max = String(new Date().getFullYear());
  known = storedForm();
  for (const name of Object.keys(known) as (keyof ProfileForm)[]) show(name, known[name]);

  for (const name of Object.keys(FIELDS) as (keyof typeof FIELDS)[]) bindField(name);
  for (const group of Object.values(CHOICES)) onChoice(group, save);
  for (const key of ['userName', 'userProfile', 'userData'] as const) Store.on(key, takeOver);
}

function show(name: keyof ProfileForm, value: string): void {
  if (name in CHOICES) {
    setChoice(CHOICES[name as keyof typeof CHOICES], value);
    return;
  }
  const field = fieldOf(name as keyof typeof FIELDS);
  if (!field) return;
  field.value = value;
  // The chat stores any text as a type: it stays until the user chooses another.
  if (name === 'mbti' && field.value !== value) {
    field.append(el('option', {}, value));
    field.value = value;
  }
}

function bindField(name: keyof typeof FIELDS): void {
  const field = fieldOf(name);
  if (!field) return;
  if (field instanceof HTMLSelectElement) {
    field.addEventListener('change', save);
    return;
  }
  onTyped(field, () => {
    typed = name;
    // Half a year is no year.
    if (!BIRTHDAY.has(name)) autosave.soon();
  });
  field.addEventListener('blur', () => typed === name && save());
}

function readForm(): ProfileForm {
  const form = { ...known };
  for (const name of Object.keys(FIELDS) as (keyof typeof FIELDS)[]) {
    const field = fieldOf(name);
    form[name] = (field && meaningOf(field)) ?? known[name];
  }
  for (const [name, group] of Object.entries(CHOICES)) form[name as keyof typeof CHOICES] = getChoice(group);
  return form;
}

/** A day that its month doesn't have stays in its field, and the stored birthday as it is. */
function withRealBirthday(form: ProfileForm): ProfileForm {
  if (isBirthday(form)) return form;
  say(fieldOf('day') as HTMLInputElement, `${form.month}月没有${form.day}日`);
  return { ...form, month: known.month, day: known.day };
}

function save(): void {
  autosave.cancel();
  const before = { filled: known, seen: known };
  const { changes, isJoined } = editsOf(before, withRealBirthday(readForm()), storedForm(), { about: 'text' });
  const form = { ...storedForm(), ...changes };
  if (isJoined) {
    show('about', form.about);
    showToast(JOINED, 'info');
  }
  typed = null;
  saving = true;
  const kept = keep(changesBy(form));
  saving = false;
  known = storedForm();
  void kept.then((isKept) => isKept || showAgain(form));
}

/** What could not be written stays in its field, and is saved with the next change. */
function showAgain(form: ProfileForm): void {
  known = storedForm();
  for (const name of Object.keys(form) as (keyof ProfileForm)[]) if (name !== typed) show(name, form[name]);
}

/** An untouched value is not written: to the phone it would look newer than a change made there. */
function changesBy(form: ProfileForm): Changes {
  const before = contentsOf(storedForm());
  const contents = Object.entries(contentsOf(form));
  return Object.fromEntries(
    contents.filter(([key, content]) => JSON.stringify(content) !== JSON.stringify(before[key as 'userData'])),
  );
}

const contentsOf = (form: ProfileForm) => ({
  userName: form.name.trim(),
  userProfile: form.about.trim(),
  userData: withProfile(storedUser(), form),
});

/** Home, chat and phone change the profile, too: what they changed shows here, except in the field being typed in. */
function takeOver(): void {
  if (saving) return;
  const fresh = storedForm();
  for (const name of Object.keys(fresh) as (keyof ProfileForm)[])
    if (name !== typed && fresh[name] !== known[name]) {
      show(name, fresh[name]);
      known[name] = fresh[name];
    }
}
