/*
 * Holds the moods that can be chosen and reads and writes the mood records of days. Stored values
 * pass through normalizeMood before they count as keys, while moodIcon and moodName take a key and
 * have a fallback for unknown ones. Where a day has several records, reading and writing both
 * settle on the first, so a changed mood is the one that is shown.
 */
import { ownValue } from '../../../base/data/shared/objects';
import type { Day, MoodKey, MoodRecord } from '../../../shell/store/shared/records';

/**
 * Each entry of MOODS has either subEmotions or a description, so a reader of these fields must
 * cope with the absence of both.
 */
export interface Mood {
  name: string;
  emoji: string;
  category: '基础情绪' | '复合情绪' | '中性状态' | '心境状态' | '社会性情绪';
  subEmotions?: readonly string[];
  description?: string;
}

/** In the order of the mood picker. */
export const MOODS: Readonly<Record<MoodKey, Mood>> = {
  happy: {
    name: '快乐',
    emoji: '😊',
    category: '基础情绪',
    subEmotions: ['满足', '欣喜', '愉悦', '自豪', '兴奋'],
  },
  sad: { name: '悲伤', emoji: '😢', category: '基础情绪', subEmotions: ['忧愁', '哀伤', '失落', '沮丧'] },
  angry: { name: '愤怒', emoji: '😠', category: '基础情绪', subEmotions: ['生气', '恼怒', '愤恨'] },
  fear: { name: '恐惧', emoji: '😨', category: '基础情绪', subEmotions: ['害怕', '担忧', '惊恐', '焦虑'] },
  surprised: { name: '惊讶', emoji: '😲', category: '基础情绪', subEmotions: ['震惊', '意外'] },
  disgusted: { name: '厌恶', emoji: '🤢', category: '基础情绪', subEmotions: ['反感', '轻蔑', '嫌弃'] },
  anxious: { name: '焦虑', emoji: '😰', category: '复合情绪', description: '紧张 + 恐惧 + 不安' },
  lonely: { name: '孤独', emoji: '😔', category: '复合情绪', description: '悲伤 + 疏离感' },
  jealous: { name: '嫉妒', emoji: '😒', category: '复合情绪', description: '愤怒 + 自卑 + 渴望' },
  guilty: { name: '愧疚', emoji: '😞', category: '复合情绪', description: '悲伤 + 自我责备' },
  expectant: { name: '期待', emoji: '🤩', category: '复合情绪', description: '快乐 + 紧张' },
  calm: { name: '平静', emoji: '😌', category: '中性状态', subEmotions: ['安宁', '放松'] },
  bored: { name: '无聊', emoji: '😑', category: '中性状态', subEmotions: ['乏味', '无趣'] },
  confused: { name: '困惑', emoji: '🤔', category: '中性状态', subEmotions: ['迷茫', '犹豫'] },
  positive: { name: '积极心境', emoji: '🌟', category: '心境状态', description: '长期幸福感、满足感' },
  negative: { name: '消极心境', emoji: '🌧️', category: '心境状态', description: '长期抑郁、悲观' },
  love: { name: '爱', emoji: '❤️', category: '社会性情绪', subEmotions: ['亲情', '友情', '爱情'] },
  grateful: { name: '感恩', emoji: '🙏', category: '社会性情绪', description: '温暖 + 满足' },
  ashamed: { name: '羞耻', emoji: '😳', category: '社会性情绪', description: '尴尬 + 自卑' },
};

/**
 * Object.keys keeps the order in which these keys are written, so moving an entry of MOODS moves
 * it here, too.
 */
export const MOOD_KEYS = Object.keys(MOODS) as MoodKey[];

/**
 * Expects a key, not a name: a stored value that may be a name has to go through normalizeMood
 * first.
 */
export const moodIcon = (key: unknown): string => ownValue(MOODS, key)?.emoji ?? '😐';
export const moodName = (key: unknown): string => ownValue(MOODS, key)?.name ?? '未知';

/** Old records hold a mood's name instead of its key. */
export function normalizeMood(value: unknown): MoodKey | null {
  // Matches a key or a main name, not a sub-emotion: "焦虑" gives anxious, though fear lists that
  // word as well. Anything else, undefined included, gives null.
  return MOOD_KEYS.find((key) => key === value || MOODS[key].name === value) ?? null;
}

/** The first record of a day counts. */
export function moodOfDay(moods: readonly MoodRecord[], day: Day): MoodKey | null {
  // Null stands for a day without a record and also for a first record whose mood isn't
  // recognised; later records of that day aren't tried.
  return normalizeMood(moods.find(({ date }) => date === day)?.mood);
}

/** The emoji of each day with a mood. The first record of a day counts. */
export function moodEmojis(moods: readonly MoodRecord[]): Map<Day, string> {
  const emojis = new Map<Day, string>();
  // An empty mood is stored as it is instead of getting an icon. It still takes the day's place,
  // so a later record can't fill it.
  for (const { date, mood } of moods) if (!emojis.has(date)) emojis.set(date, mood && moodIcon(normalizeMood(mood)));
  return emojis;
}

/** One record a day: a later choice replaces the mood of the earlier one. */
export function withMood(moods: readonly MoodRecord[], day: Day, mood: MoodKey, now: number): MoodRecord[] {
  // Finds the same record that moodOfDay reads. Changing a later one of that day would have no
  // visible effect.
  const earlier = moods.find(({ date }) => date === day);
  if (!earlier) return [...moods, { date: day, mood, createdAt: now, updatedAt: now }];
  // Returns a new list and a new record, leaving the given ones untouched. The comparison by
  // identity changes one record even if the day has several, and createdAt stays.
  return moods.map((record) => (record === earlier ? { ...record, mood, updatedAt: now } : record));
}
