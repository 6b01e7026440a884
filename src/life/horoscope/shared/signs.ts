/*
 * Holds the twelve signs and finds the one that applies to a user. `signFromDate` looks for the
 * last sign begun by a date, `signInfo` turns a key into its record, and `resolveSign` joins both
 * with the user's own choice. What is unknown or out of range becomes null, which the dialog takes
 * as "let the user choose".
 */
import { ownValue } from '../../../base/data/shared/objects';
import type { UserData, ZodiacSign } from '../../../shell/store/shared/records';
import { birthdayParts } from '../../calendar/shared/birthday';

export interface SignInfo {
  key: ZodiacSign;
  name: string;
  range: string;
  /** Month and day on which it begins. */
  start: readonly [month: number, day: number];
}

const sign = (key: ZodiacSign, name: string, range: string, ...start: SignInfo['start']): SignInfo => ({
  key,
  name,
  range,
  start,
});

/** In the order of the picker. */
export const SIGNS: readonly SignInfo[] = [
  sign('capricorn', '摩羯座', '12.22 - 1.19', 12, 22),
  sign('aquarius', '水瓶座', '1.20 - 2.18', 1, 20),
  sign('pisces', '双鱼座', '2.19 - 3.20', 2, 19),
  sign('aries', '白羊座', '3.21 - 4.19', 3, 21),
  sign('taurus', '金牛座', '4.20 - 5.20', 4, 20),
  sign('gemini', '双子座', '5.21 - 6.21', 5, 21),
  sign('cancer', '巨蟹座', '6.22 - 7.22', 6, 22),
  sign('leo', '狮子座', '7.23 - 8.22', 7, 23),
  sign('virgo', '处女座', '8.23 - 9.22', 8, 23),
  sign('libra', '天秤座', '9.23 - 10.23', 9, 23),
  sign('scorpio', '天蝎座', '10.24 - 11.22', 10, 24),
  sign('sagittarius', '射手座', '11.23 - 12.21', 11, 23),
];
const BY_KEY = Object.fromEntries(SIGNS.map((info) => [info.key, info]));

/**
 * Looks at own keys only: a stored 'constructor' must not find what every object inherits.
 */
export const signInfo = (key: unknown): SignInfo | null => ownValue(BY_KEY, key) ?? null;

export function signFromDate(month: number, day: number): ZodiacSign | null {
  // NaN fails these comparisons too and gives null.
  if (!(month >= 1 && month <= 12 && day >= 1 && day <= 31)) return null;
  // The picker's order begins with the sign that starts in December. Put last, it makes the starts
  // ascend through the year, as `findLast` needs: for 5 March the last one begun is 'pisces'
  // (2.19), for 25 December it is 'capricorn'.
  const [december, ...rest] = SIGNS;
  const hasBegun = ({ start: [first, from] }: SignInfo): boolean => first < month || (first === month && from <= day);
  // Until 20 January it is still the last year's.
  return ([...rest, december!].findLast(hasBegun) ?? december!).key;
}

/** The one that the user has chosen, else that of the birthday. */
export function resolveSign({ zodiacSign, birthday }: UserData): SignInfo | null {
  // An unreadable choice counts as none, and without a usable birthday the result is null.
  return signInfo(zodiacSign) ?? signInfo(signFromDate(...birthdayParts(birthday)));
}
