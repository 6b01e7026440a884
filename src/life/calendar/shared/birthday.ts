import { twoDigits } from '../../../base/data/shared/numbers';

/** Month and day of a birthday ("M-D"); 0 for what isn't there. */
export function birthdayParts(birthday: unknown): [month: number, day: number] {
  const [month = 0, day = 0] = String(birthday ?? '')
    .split('-')
    .map((part) => Number.parseInt(part, 10) || 0);
  return [month, day];
}

/** A birthday as a date of a year, "" when it is none. 29 February is one in every year: others lack the day. */
export function birthdayIn(year: number, birthday: unknown): string {
  const [month, day] = birthdayParts(birthday);
  const longest = month === 2 ? 29 : [4, 6, 9, 11].includes(month) ? 30 : 31;
  if (month < 1 || month > 12 || day < 1 || day > longest) return '';
  return [year, month, day].map(twoDigits).join('-');
}

/** Whole years; 0: unknown, or nobody's. */
export function ageOn(today: Date, birthYear: unknown, birthday: unknown): number {
  const year = Number(birthYear);
  if (!(year >= 1900 && year <= 2200)) return 0;
  const [month, day] = birthdayParts(birthday);
  const isAhead = month > today.getMonth() + 1 || (month === today.getMonth() + 1 && day > today.getDate());
  const age = today.getFullYear() - year - (isAhead ? 1 : 0);
  return age >= 1 && age <= 129 ? age : 0;
}
