import type { UserData } from '../../../shell/store/shared/records';
import type { ChatAction } from './actions';
import { textOf, trimmedText } from './fields';

const CHRONOTYPES = ['early', 'night', 'flexible'];
const COMFORT_STYLES = ['reason', 'listen', 'cheer', 'solve'];
/** A leap year: birthdays have no year. */
const LEAP_YEAR = 2024;

/** "M-D" without leading zeros; undefined when there is no such day. */
function birthdayOf(value: unknown): string | undefined {
  const [, month, day] = (/^\s*(\d+)\s*-\s*(\d+)\s*$/.exec(textOf(value)) ?? []).map(Number);
  const date = new Date(LEAP_YEAR, month! - 1, day);
  return date.getMonth() === month! - 1 && date.getDate() === day ? `${month}-${day}` : undefined;
}

const oneOf = (values: readonly string[], value: unknown): string | undefined =>
  values.find((known) => known === value);

/** What a `set_user_profile` action changes; a value that can't be is left out, and the others count. */
export function profileChanges(action: ChatAction): Partial<UserData> {
  const { occupation, avoid_topics, birthday, chronotype, comfort_style } = action;
  const changes = {
    occupation: occupation === undefined ? undefined : trimmedText(occupation),
    avoidTopics: avoid_topics === undefined ? undefined : trimmedText(avoid_topics),
    birthday: birthdayOf(birthday),
    chronotype: oneOf(CHRONOTYPES, chronotype),
    comfortStyle: oneOf(COMFORT_STYLES, comfort_style),
  };
  return Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined));
}
