/*
 * Adds an emotion to the stored log under the time its message was sent; without a new log,
 * nothing is saved.
 */
import { Store } from '../../../shell/store/page/store';
import type { Ms } from '../../../shell/store/shared/records';
import { type EmotionSignal, withEmotion } from '../shared/emotion';

export function saveEmotionLog(signal: EmotionSignal, sentAt: Ms = Date.now()): void {
  const log = withEmotion(Store.load('aiEmotionLog'), signal, new Date(sentAt));
  if (log) void Store.save('aiEmotionLog', log);
}
