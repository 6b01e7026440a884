/*
 * Translates between the stored profile and the texts of its form. `profileForm` turns missing or
 * unusable values into empty texts, and `withProfile` puts the edited texts back into the record.
 * `isBirthday` is a separate check that neither of them calls: the caller has to make it before
 * storing.
 */
import { clamp } from '../../../base/data/shared/numbers';
import { asText } from '../../../base/data/shared/text';
import type { UserData } from '../../store/shared/records';

export const MBTI_TYPES = 'ISTJ ISFJ INFJ INTJ ISTP ISFP INFP INTP ESTP ESFP ENFP ENTP ESTJ ESFJ ENFJ ENTJ'.split(' ');

/** The user's profile as the texts that the form shows. */
export interface ProfileForm {
  name: string;
  about: string;
  occupation: string;
  avoidTopics: string;
  mbti: string;
  month: string;
  day: string;
  year: string;
  chronotype: string;
  comfortStyle: string;
}

/** Whether a month has the day, in a leap year at least. */
export function isBirthday({ month, day }: Pick<ProfileForm, 'month' | 'day'>): boolean {
  // `Date` rolls a day that doesn't exist over into the next month: 2-30 becomes March 1, whose
  // `getMonth()` is 2 and not 1. With month or day empty there is nothing to contradict, so it
  // passes.
  return !month || !day || new Date(2024, Number(month) - 1, Number(day)).getMonth() === Number(month) - 1;
}

export function profileForm(name: unknown, about: unknown, user: UserData): ProfileForm {
  const [month = '', day = ''] = asText(user.birthday).split('-');
  // A part is kept only if clamping leaves it unchanged: 13 becomes 12 and is dropped. An empty
  // part counts as 0 and is dropped too, as is text that is no number, since NaN never equals
  // itself.
  const inRange = (part: string, max: number): string => (clamp(Number(part), 1, max) === Number(part) ? part : '');
  return {
    name: asText(name),
    about: asText(about),
    occupation: asText(user.occupation),
    avoidTopics: asText(user.avoidTopics),
    mbti: asText(user.mbti),
    month: inRange(month, 12),
    day: inRange(day, 31),
    year: user.birthYear ? String(user.birthYear) : '',
    chronotype: asText(user.chronotype),
    comfortStyle: asText(user.comfortStyle),
  };
}

/** The record with the form's fields in it; whatever else it holds stays. */
export function withProfile(user: UserData, form: ProfileForm): UserData {
  // The form's values come after the spread, so they win. A birthday needs both parts, or it is
  // stored empty. An empty year becomes 0, which `profileForm` shows as empty again.
  return {
    ...user,
    mbti: form.mbti,
    occupation: form.occupation.trim(),
    avoidTopics: form.avoidTopics.trim(),
    birthday: form.month && form.day ? `${form.month}-${form.day}` : '',
    birthYear: Number(form.year),
    chronotype: form.chronotype as UserData['chronotype'],
    comfortStyle: form.comfortStyle as UserData['comfortStyle'],
  };
}
