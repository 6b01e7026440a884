import { ownValue } from '../../../../base/data/shared/objects';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { UserData } from '../../../../shell/store/shared/records';
import { isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import type { ActionKind } from './kind';

/** A leap year: birthdays have no year. */
const LEAP_YEAR = 2024;

/** "M-D" without leading zeros; undefined when there is no such day. */
function birthdayOf(value: unknown): string | undefined {
  const [, month, day] = (/^\s*(\d+)\s*-\s*(\d+)\s*$/.exec(textOf(value)) ?? []).map(Number);
  const date = new Date(LEAP_YEAR, month! - 1, day);
  return date.getMonth() === month! - 1 && date.getDate() === day ? `${month}-${day}` : undefined;
}

const oneOf =
  (names: Readonly<Record<string, string>>) =>
  (value: unknown): string | undefined =>
    ownValue(names, value) && textOf(value);

interface Fact {
  field: string;
  stored: keyof UserData;
  name: string;
  /** undefined: the value can't be one. */
  read: (value: unknown) => string | undefined;
  /** As the profile page names the values. */
  names?: Readonly<Record<string, string>>;
}

const CHRONOTYPES = { early: '早起鸟', night: '夜猫子', flexible: '不固定' };
const COMFORT_STYLES = { reason: '讲道理', listen: '纯倾听', cheer: '逗我笑', solve: '帮我解决' };
const FACTS: readonly Fact[] = [
  { field: 'occupation', stored: 'occupation', name: '职业', read: trimmedText },
  { field: 'birthday', stored: 'birthday', name: '生日', read: birthdayOf },
  { field: 'chronotype', stored: 'chronotype', name: '作息', read: oneOf(CHRONOTYPES), names: CHRONOTYPES },
  { field: 'comfort_style', stored: 'comfortStyle', name: '安慰', read: oneOf(COMFORT_STYLES), names: COMFORT_STYLES },
  { field: 'avoid_topics', stored: 'avoidTopics', name: '雷区', read: trimmedText },
];

function saveUser(changes: Partial<UserData>): void {
  void keep({ userData: { ...Store.load('userData'), ...changes } });
}

// The profile page follows the stored values by itself.
export const profileKinds = {
  set_mbti: {
    label: '设置 MBTI',
    fields: 'mbti（四个字母，如 "INTP"）',
    plan(action) {
      const mbti = trimmedText(action.mbti);
      if (!isPresent(action.mbti)) throw new Refusal('没说是哪种类型');
      return { line: mbti, act: () => saveUser({ mbti }) };
    },
  },
  set_nickname: {
    label: '设置昵称',
    fields: 'nickname',
    plan({ nickname }) {
      const name = trimmedText(nickname);
      if (!isPresent(nickname)) throw new Refusal('没说怎么称呼你');
      return { line: `设昵称为「${name}」`, act: () => void keep({ userName: name }) };
    },
  },
  set_user_profile: {
    label: '更新个人资料',
    fields:
      'occupation（职业）、birthday（"月-日"，如 "9-3"）、chronotype（作息："early" 早起、"night" 熬夜、"flexible" 不固定）、comfort_style（情绪低落时希望怎么被对待："reason" 先共情再分析、"listen" 只要倾听、"cheer" 逗开心、"solve" 直接给办法）、avoid_topics（不想聊的话题，多个用「、」隔开）。用户聊天时顺口说到这些才用，只写有变化的字段；用一句自然的话确认，不要报字段名',
    plan(action) {
      // A value that can't be is left out, and the others count.
      const changes = FACTS.flatMap(({ field, stored, name, read, names }) => {
        const value = action[field] === undefined ? undefined : read(action[field]);
        return value === undefined ? [] : [{ stored, value, said: `${name}→${names?.[value] ?? (value || '清空')}` }];
      });
      if (changes.length === 0) throw new Refusal('没有能记下的资料');
      return {
        line: changes.map(({ said }) => said).join('，'),
        act: () => saveUser(Object.fromEntries(changes.map(({ stored, value }) => [stored, value]))),
      };
    },
  },
} satisfies Record<string, ActionKind>;
