import type { UserData } from '../../../shell/store/shared/records';
import type { ChatAction } from './actions';
import { textOf, trimmedText } from './fields';

/** As the profile page names them. */
export const CHRONOTYPES = { early: '早起鸟', night: '夜猫子', flexible: '不固定' };
export const COMFORT_STYLES = { reason: '讲道理', listen: '纯倾听', cheer: '逗我笑', solve: '帮我解决' };
/** A leap year: birthdays have no year. */
const LEAP_YEAR = 2024;

/** "M-D" without leading zeros; undefined when there is no such day. */
function birthdayOf(value: unknown): string | undefined {
  const [, month, day] = (/^\s*(\d+)\s*-\s*(\d+)\s*$/.exec(textOf(value)) ?? []).map(Number);
  const date = new Date(LEAP_YEAR, month! - 1, day);
  return date.getMonth() === month! - 1 && date.getDate() === day ? `${month}-${day}` : undefined;
}

function keyOf<Key extends string>(names: Record<Key, string>, value: unknown): Key | undefined {
  return (Object.keys(names) as Key[]).find((key) => key === value);
}

/** What a `set_user_profile` action changes; a value that can't be is left out, and the others count. */
export function profileChanges(action: ChatAction): Partial<UserData> {
  const { occupation, avoid_topics, birthday, chronotype, comfort_style } = action;
  const changes = {
    occupation: occupation === undefined ? undefined : trimmedText(occupation),
    avoidTopics: avoid_topics === undefined ? undefined : trimmedText(avoid_topics),
    birthday: birthdayOf(birthday),
    chronotype: keyOf(CHRONOTYPES, chronotype),
    comfortStyle: keyOf(COMFORT_STYLES, comfort_style),
  };
  return Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined));
}
