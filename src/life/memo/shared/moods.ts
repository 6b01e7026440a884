import type { Day, MoodRecord } from '../../../shell/store/shared/records';

const MOOD_EMOJIS = new Map(
  Object.entries({
    happy: '😊',
    sad: '😢',
    angry: '😠',
    fear: '😨',
    surprised: '😲',
    disgusted: '🤢',
    anxious: '😰',
    lonely: '😔',
    jealous: '😒',
    guilty: '😞',
    expectant: '🤩',
    calm: '😌',
    bored: '😑',
    confused: '🤔',
    positive: '🌟',
    negative: '🌧️',
    love: '❤️',
    grateful: '🙏',
    ashamed: '😳',
  }),
);

/** The emoji of each day with a mood. The first record of a day counts. */
export function moodEmojis(moods: readonly MoodRecord[]): Map<Day, string> {
  const emojis = new Map<Day, string>();
  for (const { date, mood } of moods)
    if (!emojis.has(date)) emojis.set(date, mood ? (MOOD_EMOJIS.get(mood) ?? '😐') : '');
  return emojis;
}
