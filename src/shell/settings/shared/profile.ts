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

/** A month or day as typed, held to its range; "" for none. */
export function datePart(typed: string, max: number): string {
  const number = Number.parseInt(typed, 10);
  return number > 0 ? String(Math.min(number, max)) : '';
}

/** A birth year as typed, at most this year; "" for none and for years before 1900. */
export function birthYear(typed: string, thisYear: number): string {
  const year = Math.min(Number.parseInt(typed, 10), thisYear);
  return year >= 1900 ? String(year) : '';
}

export function profileForm(name: unknown, about: unknown, user: UserData): ProfileForm {
  const [month = '', day = ''] = asText(user.birthday).split('-');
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
