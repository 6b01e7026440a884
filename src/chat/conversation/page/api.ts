/*
 * Merges the chat page's functions into the shared `Modules` interface, so that other features
 * reach them, typed, through `modules`. The imports are types alone and load nothing at run time.
 */
import type { updateAIView } from './chat-view';
import type { GuidedTalk, guidedTalk } from './guided-talk';
import type * as box from './input-box';
import type { chatInternals } from './internals';
import type * as sending from './sending';

declare module '../../../shell/modules/page/modules' {
  interface Modules extends Pick<typeof sending, 'sendMessage'>, Pick<typeof box, 'addAIQuote'> {
    refreshAIView: typeof updateAIView;
    /** Each feature adds its own. */
    GuidedTalks: Record<string, GuidedTalk>;
    guidedTalk: typeof guidedTalk;
    ChatInternals: typeof chatInternals;
  }
}
