/*
 * Keeps the banner above the chat in step with the stored exercise: it names the card being
 * explained, and hides when there is none or the card has been deleted.
 */
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { onNightOver } from '../../../shell/ui/page/new-day';
import { findCardById } from './cards';
import { activeExercise, endExercise } from './exercise';

/** Above the chat, with the way out. */
export function bindExerciseBanner(): void {
  Store.on('explainedCard', show);
  Store.on('knowledgeCards', show);
  // It ends with a conversation that is cleared.
  Store.on('aiChatHistory', activeExercise);
  onNightOver(activeExercise);
  onClick('feynman-exit', endExercise);
  // Called for its effect: an exercise left from another day ends before `show` reads it.
  activeExercise();
  show();
}

function show(): void {
  const card = findCardById(Store.load('explainedCard')?.cardId ?? '');
  byId('feynman-banner')!.hidden = !card;
  setText('feynman-banner-title', `正在把《${card?.title ?? ''}》讲给Lorwen听`);
}
