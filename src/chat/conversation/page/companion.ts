import { followUp, modules } from '../../../shell/modules/page/modules';

/** Lorwen's face to what she has said. `emotionId` is the model's choice. */
export function showFeeling(said: string, emotionId: string | null): void {
  followUp(() => {
    const face = modules.LorwenPet ? modules.LorwenPet.adjustReplyEmotion(emotionId) : emotionId;
    modules.LorwenAvatar?.onAIReply(said, face ?? '');
  });
}
