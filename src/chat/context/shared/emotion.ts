import { localDateStr } from '../../../base/data/shared/dates';
import type { AiEmotionLogEntry } from '../../../shell/store/shared/records';
import { lowMoodIn } from './feelings';

/** How the user's words sound. Everything but "neutral" is a low mood. */
export type EmotionSignal = AiEmotionLogEntry['signal'] | 'neutral';

const MAX_LOG = 30;
const TREND_DAYS = 7;
const LOW_STREAK = 3;

export const detectEmotionSignal = (userText: string): EmotionSignal => lowMoodIn(userText) ?? 'neutral';

/** The log with one more entry; null when there is nothing to note, or a message is only answered once more. */
export function withEmotion(
  log: readonly AiEmotionLogEntry[] = [],
  signal: EmotionSignal,
  sentAt: Date,
): AiEmotionLogEntry[] | null {
  if (signal === 'neutral' || log.some(({ ts }) => ts === sentAt.getTime())) return null;
  return [...log, { ts: sentAt.getTime(), signal, date: localDateStr(sentAt) }].slice(-MAX_LOG);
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
