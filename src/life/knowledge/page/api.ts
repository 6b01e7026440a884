/*
 * Tells the type checker which knowledge functions other modules may find on `Modules`. It holds
 * types alone, so importing it loads none of the files named here.
 */
import type { inviteInfo } from '../shared/invitation';
import type { detectUrl, isVideoUrl } from '../shared/links';
import type { loadCards } from './cards';
import type { runFromUrl } from './distill';
import type { activeMessage, endExercise } from './exercise';
import type { onAssistantReply } from './feynman';
import type { collectChatText } from './intake';
import type { callModel } from './models';
import type { bumpNewBadge } from './new-badge';
import type { openPicker } from './picker';

/**
 * Merges with the interface declared in that module. `typeof` ties each entry to its function, so
 * a changed signature shows up at the callers.
 */
declare module '../../../shell/modules/page/modules' {
  interface Modules {
    KnowledgeModule: { loadCards: typeof loadCards; bumpNewBadge: typeof bumpNewBadge };
    KnowledgeDistill: {
      detectUrl: typeof detectUrl;
      isVideoUrl: typeof isVideoUrl;
      runFromUrl: typeof runFromUrl;
      collectChatText: typeof collectChatText;
      callModel: typeof callModel;
    };
    KnowledgeAttach: { openPicker: typeof openPicker };
    KnowledgeQuiz: { inviteInfo: typeof inviteInfo };
    KnowledgeFeynman: {
      activeMessage: typeof activeMessage;
      endExercise: typeof endExercise;
      onAssistantReply: typeof onAssistantReply;
    };
  }
}
