import { isUnreadable } from '../../models/shared/refusals';
import { detectEmotionSignal } from './emotion';

/** What stands for her answer where the model's service refuses to hear of it. */
export const STAYING = `我在，谢谢你愿意告诉我。

你现在安全吗？先别一个人扛着，给一个你信任的人打个电话，让 TA 来陪陪你。也可以打心理援助热线 12356；要是情况紧急，就打 120 或者 110。

我不走，你想说什么都可以接着说。`;

/** Nobody in despair is told to put it in other words. */
export const mustStay = (refusal: unknown, said: string): boolean =>
  isUnreadable(refusal) && detectEmotionSignal(said) === 'distress';
