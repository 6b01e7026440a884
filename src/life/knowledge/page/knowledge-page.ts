/*
 * Puts the knowledge page together: publishes the functions that other modules call by name, and
 * hands the page's hooks to registerPage. Listeners are bound in start, while enter only refreshes
 * what is shown; binding in enter would add the same listeners again at a later visit.
 */
import { publish } from '../../../shell/modules/page/modules';
import { focusShown } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { renderKnowledgeBoard, startBoard } from './board';
import { openCardEditor, startCardEditor } from './card-editor';
import { openCardView, startCardView } from './card-view';
import { keepDistillations, runFromUrl } from './distill';
import { onAssistantReply } from './feynman';
import { collectChatText, startIntake } from './intake';
import { callModel } from './models';
import { bindMyLink } from './my-link';
import { bumpNewBadge, clearNewBadge } from './new-badge';
import { openPicker, startPicker } from './picker';
import { startQuiz } from './quiz';

function start(): void {
  startBoard();
  startIntake();
  startCardView();
  startCardEditor();
  startPicker();
  startQuiz();
  bindMyLink();
  keepDistillations();
}

export function registerKnowledgePage(): void {
  publish('KnowledgeModule', { bumpNewBadge });
  publish('KnowledgeDistill', { runFromUrl, collectChatText, callModel });
  publish('KnowledgeAttach', { openPicker });
  publish('KnowledgeFeynman', { onAssistantReply });
  registerPage({
    route: 'knowledge',
    start,
    enter() {
      // The badge counts from the last visit, so entering sets it back to 0.
      clearNewBadge();
      renderKnowledgeBoard();
    },
    // Passes the same arguments as the first entry of ADD_MENU, so both ways open the editor
    // alike.
    newRecord: () => openCardEditor('', openCardView),
    search: () => focusShown('knowledge-search'),
  });
}
