import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { Router } from '../../../shell/ui/page/router';
import { showToast } from '../../../shell/ui/page/toast';
import { isAttachable } from '../shared/card';
import { applyFeynmanResult, buildFeynmanMessage, parseFeynmanScore } from '../shared/feynman';
import { findCardById, upsertCard } from './cards';
import { activeExercise, beginExercise, endExercise } from './exercise';
import { showFeynmanResult } from './feynman-result';

/** Why the chat can't take an explanation now, "" when it can. */
function refusal(): string {
  const talk = modules.guidedTalk?.();
  return talk ? `「${talk.name}」还没结束，先把它聊完再来讲这张卡` : (modules.ChatInternals?.sendRefusal() ?? '');
}

/** Lets the user explain a card to the companion, in the chat. */
export function startExplaining(id: string): void {
  const card = findCardById(id);
  if (!isAttachable(card)) return;
  const reason = refusal();
  if (reason) {
    showToast(reason, 'warning');
    return;
  }
  const message = buildFeynmanMessage(card);
  beginExercise(id, message);
  Router.navigateTo('ai');
  void modules.sendMessage?.(message);
}

/** The first answer to the coach's instructions may quote the score's form; what counts comes after an explanation. */
function answersTheBeginning(message: string): boolean {
  const question = Store.load('aiChatHistory', []).findLast(({ role }) => role === 'user');
  return question?.content.includes(message) ?? false;
}

/** After every stored reply of the ordinary chat: one with a score ends the exercise. */
export function onAssistantReply(reply: string): void {
  const exercise = activeExercise();
  const score = parseFeynmanScore(reply);
  if (!exercise || score === null || answersTheBeginning(exercise.message)) return;
  endExercise();
  const card = findCardById(exercise.cardId);
  if (!card) {
    showToast(`费曼 ${score} 分（卡片已删除，未回写）`, 'info');
    return;
  }
  const result = applyFeynmanResult(card, score);
  upsertCard({ id: card.id, ...result }, () => showFeynmanResult(card, score, result.mastery));
}
