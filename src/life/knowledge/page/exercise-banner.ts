import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { findCardById } from './cards';
import { endExercise } from './exercise';

/** Above the chat, with the way out. */
export function bindExerciseBanner(): void {
  Store.on('explainedCard', show);
  onClick('feynman-exit', endExercise);
  show();
}

function show(): void {
  const card = findCardById(Store.load('explainedCard')?.cardId ?? '');
  byId('feynman-banner')!.hidden = !card;
  setText('feynman-banner-title', `正在把《${card?.title ?? ''}》讲给Lorwen听`);
}
