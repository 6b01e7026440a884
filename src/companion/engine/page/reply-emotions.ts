import { isEndpointComplete } from '../../../chat/models/shared/endpoint';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { CALM, emotionOfState, emotionOfText, resolveEmotionId } from '../shared/reply-emotions';
import { instances, setEmotion } from './avatars';

const REPLY_MS = 1500;
const HAPPY = '10';

/** Whoever opens the chat meets a smile, if the pet has reason to. */
export function setEmotionForAI(state: string): void {
  const smiles = state === 'idle' && modules.LorwenPet?.adjustReplyEmotion(null) === HAPPY;
  setEmotion(smiles ? HAPPY : emotionOfState(state));
}

/** Called on every growth of a streamed reply; what the model made up changes nothing. */
export function setEmotionForTag(marker: string): void {
  const id = resolveEmotionId(marker);
  if (id) setEmotion(id);
}

/** The reply's own marker decides, else its words. The emotion goes again unless another one came. */
export function onAIReply(text: string, emotionId: string): void {
  const id = resolveEmotionId(emotionId) ?? emotionOfText(text);
  setEmotion(id);
  setTimeout(() => {
    const shown = Object.values(instances).find(({ mate }) => mate)?.mate?.emotionId;
    if (shown === id) setEmotion(CALM);
  }, REPLY_MS);
}

export function showModelState(): void {
  setEmotionForAI(isEndpointComplete(Store.load('aiConfig')) ? 'idle' : 'offline');
}
