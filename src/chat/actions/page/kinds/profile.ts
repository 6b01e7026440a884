/*
 * Turns what the user has said about themselves into plans that change the stored profile: MBTI,
 * nickname and a set of facts listed in `FACTS`. The facts share one path: `changeOf` reads a
 * field as its row says and gives a change, a reason for leaving it out, or null. The plan shows
 * the changes and its `act` saves them together. Nothing is stored before `act` runs.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import { ownValue } from '../../../../base/data/shared/objects';
import { spokenDay } from '../../../../base/data/shared/spoken-days';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { UserData } from '../../../../shell/store/shared/records';
import { birthdayText } from '../../../context/shared/user-facts';
import type { ChatAction } from '../../shared/actions';
import { CLEAR, keyNamed, newText, Refusal, textOf, trimmedText, Unclear } from '../../shared/fields';
import { type ActionKind, before } from './kind';

/** "M-D" without leading zeros, of a day with its year or without; undefined when there is no such day. */
function birthdayOf(value: unknown): string | undefined {
  // "2001-09-03" splits into three parts, loses the year and becomes "9-3" once the numbers have
  // dropped their zeros.
  const day = spokenDay(textOf(value), { today: localDateStr(), leans: 'future' });
  return day?.split('-').slice(1).map(Number).join('-');
}

/**
 * Makes the `read` of a fact that has a fixed set of values: what was said becomes a key of
 * `names`, or undefined.
 */
const oneOf =
  (names: Readonly<Record<string, string>>) =>
  (value: unknown): string | undefined =>
    keyNamed(names, value);

/**
 * How one fact is read from an action, stored and shown.
 */
interface Fact {
  /**
   * The key in the action; it may differ from the one in the stored data, as `comfort_style` does
   * from `comfortStyle`.
   */
  field: string;
  stored: 'occupation' | 'birthday' | 'chronotype' | 'comfortStyle' | 'avoidTopics';
  name: string;
  /** undefined: the value can't be one. */
  read: (value: unknown) => string | undefined;
  /** As the profile page names the values. */
  names?: Readonly<Record<string, string>>;
  /**
   * For facts without `names`; when missing, the trimmed text is shown.
   */
  say?: (value: unknown) => string;
}

/**
 * The keys are stored, the values shown.
 */
const CHRONOTYPES = { early: '早起鸟', night: '夜猫子', flexible: '不固定' };
const COMFORT_STYLES = { reason: '讲道理', listen: '纯倾听', cheer: '逗我笑', solve: '帮我解决' };
/**
 * A new row needs no other code here, but `stored` has to allow its key. The order is that of the
 * texts on the card.
 */
const FACTS: readonly Fact[] = [
  { field: 'occupation', stored: 'occupation', name: '职业', read: trimmedText },
  { field: 'birthday', stored: 'birthday', name: '生日', read: birthdayOf, say: birthdayText },
  { field: 'chronotype', stored: 'chronotype', name: '作息', read: oneOf(CHRONOTYPES), names: CHRONOTYPES },
  { field: 'comfort_style', stored: 'comfortStyle', name: '安慰', read: oneOf(COMFORT_STYLES), names: COMFORT_STYLES },
  { field: 'avoid_topics', stored: 'avoidTopics', name: '不主动提起', read: trimmedText },
];

/**
 * `stored` and `value` are for saving, `line` and `details` for the card.
 */
interface Change {
  stored: Fact['stored'];
  value: string;
  line: string;
  details: string;
}

const storedUser = (): UserData => Store.load('userData') ?? {};

/**
 * Lays the changes over the data as it is at this moment, so fields not named in them survive.
 */
function saveUser(changes: Partial<UserData>): void {
  void keep({ userData: { ...storedUser(), ...changes } });
}

/** What a fact becomes, or why it doesn't; null: it stays as it is. */
function changeOf(
  { field, stored, name, read, names = {}, say = trimmedText }: Fact,
  action: ChatAction,
): Change | { leftOut: string } | null {
  // undefined means the field wasn't said; an empty text means that the user wants it forgotten.
  const text = newText(action[field]);
  if (text === undefined) return null;
  // An empty text skips `read` and is stored as it is, which clears the fact. Only a text that
  // `read` can't make sense of gives undefined.
  const value = text && read(action[field]);
  // "early" is shown as "早起鸟"; a value without such a name goes through `say`.
  const said = (fact: unknown): string => ownValue(names, fact) ?? say(fact);
  if (value === undefined) return { leftOut: `${name}「${trimmedText(text)}」看不懂，先不改` };
  const old = said(storedUser()[stored]);
  const line = `${name}：${said(value) || CLEAR}`;
  // Compares what the user would read, so two stored forms that read alike are no change.
  return said(value) === old ? null : { stored, value, line, details: old && `${name}${before(old)}` };
}

// The profile page follows the stored values by itself.
export const profileKinds = {
  set_mbti: {
    label: '你的 MBTI',
    fields: 'mbti（四个字母，如 "INTP"）',
    plan(action) {
      // Only the start has to fit: "intp-a" becomes "INTP-A" and gives "INTP". Without a match the
      // empty array leaves `mbti` undefined.
      const [mbti] = /^[EI][NS][FT][JP]/.exec(trimmedText(action.mbti).toUpperCase()) ?? [];
      if (!mbti) throw new Unclear('没说是哪种类型');
      const old = trimmedText(storedUser().mbti);
      return { line: mbti, details: old ? [before(old)] : [], act: () => saveUser({ mbti }) };
    },
  },
  set_nickname: {
    label: '怎么称呼你',
    fields: 'nickname（对用户的称呼）',
    plan({ nickname }) {
      const name = trimmedText(nickname);
      if (!name) throw new Unclear('没说怎么称呼你');
      const old = trimmedText(Store.load('userName'));
      return {
        line: `叫你「${name}」`,
        details: old ? [before(old)] : [],
        // The nickname has a key of its own in the store, outside `userData`.
        act: () => void keep({ userName: name }),
      };
    },
  },
  set_user_profile: {
    label: '关于你',
    fields:
      'occupation（职业）、birthday（"月-日"，如 "9-3"）、chronotype（作息："early" 早起、"night" 熬夜、"flexible" 不固定）、comfort_style（情绪低落时希望怎么被对待："reason" 先共情再分析、"listen" 只要倾听、"cheer" 逗开心、"solve" 直接给办法）、avoid_topics（不想聊的话题，写改好以后的全部，用「、」隔开）。用户聊天时顺口说到这些才用，只写有变化的字段；用户要你忘掉哪一项，那一项写 "清空"；用一句自然的话确认，不要报字段名',
    plan(action) {
      // Fields that weren't said, or change nothing, are gone after this; changes and reasons for
      // leaving out remain side by side.
      const all = FACTS.map((fact) => changeOf(fact, action)).filter((change) => change !== null);
      const changes = all.filter((change) => 'line' in change);
      // Also reached when every fact said was unreadable; at least one real change is needed for a
      // card.
      if (changes.length === 0) throw new Refusal('没有能记下的资料');
      return {
        line: changes.map(({ line }) => line).join('，'),
        details: changes.map(({ details }) => details),
        leftOut: all.filter((change) => 'leftOut' in change).map(({ leftOut }) => leftOut),
        // One save for all the facts, with an empty string for each that is to be cleared.
        act: () => saveUser(Object.fromEntries(changes.map(({ stored, value }) => [stored, value]))),
      };
    },
  },
} satisfies Record<string, ActionKind>;
