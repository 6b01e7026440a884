import { localDateStr } from '../../../../base/data/shared/dates';
import { isRecord } from '../../../../base/data/shared/objects';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { Day, MoodKey } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { dayOf, Refusal, textOf } from '../../shared/fields';
import type { ActionKind } from './kind';

const MAX_ITEMS = 5;

/** Each mood's key and the words that people and models use for it. */
const MOOD_WORDS: Record<MoodKey, readonly string[]> = {
  happy: ['快乐', '开心'],
  sad: ['悲伤', '难过', '伤心'],
  angry: ['愤怒', '生气', '恼火'],
  fear: ['恐惧', '害怕', '担心'],
  surprised: ['惊讶', '意外', '吃惊'],
  disgusted: ['厌恶', '反感', '嫌弃'],
  anxious: ['焦虑', '紧张'],
  lonely: ['孤独', '寂寞'],
  jealous: ['嫉妒', '羡慕'],
  guilty: ['愧疚', '内疚'],
  expectant: ['期待', '期盼'],
  calm: ['平静', '安宁', '放松'],
  bored: ['无聊', '乏味'],
  confused: ['困惑', '迷茫', '犹豫'],
  positive: ['积极心境', '积极'],
  negative: ['消极心境', '消极'],
  love: ['爱', '喜爱'],
  grateful: ['感恩', '感谢'],
  ashamed: ['羞耻', '羞愧', '尴尬'],
};
const MOODS = Object.entries(MOOD_WORDS) as [MoodKey, readonly string[]][];
const moodName = (key: MoodKey): string => MOOD_WORDS[key][0]!;

function moodOf(word: unknown): MoodKey {
  const [key] = MOODS.find(([name, words]) => name === word || words.includes(word as string)) ?? [];
  if (!key) throw new Refusal('没听懂这是什么心情');
  return key;
}

function saveMood(day: Day, mood: MoodKey): void {
  const now = Date.now();
  const records = Store.load('moodRecords') ?? [];
  const earlier = records.find((record) => record.date === day);
  const moodRecords = earlier
    ? records.map((record) => (record === earlier ? { ...record, mood, updatedAt: now } : record))
    : [...records, { date: day, mood, createdAt: now, updatedAt: now }];
  void keep({ moodRecords, currentMood: mood });
}

/** The running challenge and its items that the action ticks. */
function challengeItems({ date, tasks }: ChatAction) {
  const challenge = modules.ChallengeStore?.getActiveInstance();
  const definition = challenge && modules.ChallengeDefinitions?.getChallengeDef(challenge.definitionId);
  if (!definition) throw new Refusal('没有正在进行的挑战');
  const today = localDateStr();
  if (dayOf(date, today) !== today) throw new Refusal('挑战只能打今天的卡');
  if (!Array.isArray(tasks) || tasks.length === 0 || tasks.length > MAX_ITEMS)
    throw new Refusal(`一次能打 1 到 ${MAX_ITEMS} 项`);
  const items = tasks.map((named, index) => {
    const item = definition.items.find(
      ({ id, name }) => isRecord(named) && (id === named.taskId || name === named.taskName),
    );
    if (!item) throw new Refusal(`挑战里没有第 ${index + 1} 项`);
    return item;
  });
  return { challenge, items, today };
}

export const checkInKinds = {
  check_in: {
    label: '打卡',
    fields: 'date（YYYY-MM-DD，不写就是今天）',
    plan({ date }) {
      const day = dayOf(date, localDateStr());
      return {
        line: `${day} 打卡`,
        act() {
          const days = Store.load('checkInData');
          void keep({ checkInData: { ...days, [day]: days?.[day] || true } });
        },
      };
    },
  },
  check_in_challenge: {
    label: '挑战打卡',
    fields:
      'date（只能是今天）、tasks（如 [{"taskId":"…","taskName":"…"}]，照抄【挑战与成就】里的任务清单，不要编）。用户说今天已经做完了某一项才用；计划、打算、明天、昨天都不算，来问建议（练什么、怎么练）也不算；一次最多 5 项',
    plan(action) {
      const { challenge, items, today } = challengeItems(action);
      return {
        line: `${today} 挑战打卡 · ${items.map(({ name }) => `「${name}」`).join('、')}`,
        act() {
          for (const { id } of items) modules.ChallengeStore!.recordItemEvent(challenge.id, id, 'complete', 'ai');
          modules.ChallengeStore!.checkAchievements(challenge.id);
          followUp(() => modules.ChallengeModule?.renderDetail(challenge.id));
        },
      };
    },
  },
  record_mood: {
    label: '记录心情',
    fields:
      'mood（happy 快乐、sad 悲伤、angry 愤怒、fear 恐惧、surprised 惊讶、disgusted 厌恶、anxious 焦虑、lonely 孤独、jealous 嫉妒、guilty 愧疚、expectant 期待、calm 平静、bored 无聊、confused 困惑、positive 积极心境、negative 消极心境、love 爱、grateful 感恩、ashamed 羞耻）、date（选填）',
    plan({ date, mood }) {
      const key = moodOf(mood);
      const day = dayOf(date, localDateStr());
      return {
        line: `${day} · 心情「${key === mood ? moodName(key) : textOf(mood)}」`,
        act: () => saveMood(day, key),
      };
    },
  },
} satisfies Record<string, ActionKind>;
