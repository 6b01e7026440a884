import { Store } from '../../../shell/store/page/store';
import { type EmotionSignal, withEmotion } from '../shared/emotion';

/** Once for each message that is sent. */
export function saveEmotionLog(signal: EmotionSignal): void {
  const log = withEmotion(Store.load('aiEmotionLog'), signal, new Date());
  if (log) void Store.save('aiEmotionLog', log);
}
