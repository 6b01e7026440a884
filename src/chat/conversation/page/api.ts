import type { updateAIView } from './chat-view';
import type * as box from './input-box';
import type { chatInternals } from './internals';
import type * as sending from './sending';

declare module '../../../shell/modules/page/modules' {
  interface Modules extends Pick<typeof sending, 'sendMessage'>, Pick<typeof box, 'addAIQuote'> {
    refreshAIView: typeof updateAIView;
    ChatInternals: typeof chatInternals;
  }
}
