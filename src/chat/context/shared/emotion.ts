import { localDateStr } from '../../../base/data/shared/dates';
import type { AiEmotionLogEntry } from '../../../shell/store/shared/records';

/** How the user's words sound. Everything but "neutral" is a low mood. */
export type EmotionSignal = AiEmotionLogEntry['signal'] | 'neutral';

const MAX_LOG = 30;
const TREND_DAYS = 7;
const LOW_STREAK = 3;

/** The first that matches counts, so the gravest stands first. */
const SIGNAL_WORDS: readonly (readonly [AiEmotionLogEntry['signal'], RegExp])[] = [
  [
    'distress',
    /绝望|撑不住|崩溃|想放弃|完了|无助|坚持不了|又失败了|做不好|怎么办|失去|没办法|无人理解|好难|太苦|不知道.*方向/,
  ],
  ['wronged', /委屈|不公平|被误解|冤枉|没人懂我/],
  ['angry', /生气|愤怒|气死|火大|烦死|受够了/],
  ['anxious', /焦虑|害怕|担心|紧张|不安|忐忑/],
  ['sad', /难过|伤心|失落|沮丧|不开心|挫折/],
  ['tired', /累|疲惫|没劲|不想动|好烦|压力|烦躁/],
];

export function detectEmotionSignal(userText: string): EmotionSignal {
  return SIGNAL_WORDS.find(([, words]) => words.test(userText))?.[0] ?? 'neutral';
}

/** The log with one more entry; null when there is nothing to note. */
export function withEmotion(
  log: readonly AiEmotionLogEntry[] = [],
  signal: EmotionSignal,
  now: Date,
): AiEmotionLogEntry[] | null {
  if (signal === 'neutral') return null;
  return [...log, { ts: now.getTime(), signal, date: localDateStr(now) }].slice(-MAX_LOG);
}

/** One line for the model about the last seven days; "" when they were fine. */
export function emotionTrend(log: readonly AiEmotionLogEntry[] = [], now: Date): string {
  const since = new Date(now).setDate(now.getDate() - TREND_DAYS);
  const recent = log.filter(({ ts }) => ts >= since);
  if (recent.length === 0) return '';
  const counts = new Map<string, number>();
  for (const { signal } of recent) counts.set(signal, (counts.get(signal) ?? 0) + 1);
  const list = [...counts].map(([signal, count]) => `${signal} ${count}次`).join('、');
  return `近7天情绪记录：${list}${recent.length >= LOW_STREAK ? '（⚠️ 最近连续低落）' : ''}`;
}
