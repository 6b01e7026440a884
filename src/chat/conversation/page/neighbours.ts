// Until the chat's context is there.
import type { AiConfig, ChatMessage, ModelEndpointConfig } from '../../../shell/store/shared/records';
import type { ChatTurn } from '../../models/page/api';

/**
 * Resolves at once, whatever the flag.
 */
export const loadPersonaFile = async (_force?: boolean): Promise<void> => {};
export const buildSystemPrompt = (_config: AiConfig): string => '你是 Lorwen，一位元气满满的学姐。';
/**
 * The return type has this one value, so callers can't meet another mood.
 */
export const detectEmotionSignal = (_text: string): 'neutral' => 'neutral';
export const saveEmotionLog = (_signal: 'neutral'): void => {};
/**
 * False tells the caller that no profile was updated.
 */
export const maybeUpdateDailyUserProfile = async (_endpoint: ModelEndpointConfig): Promise<boolean> => false;
/**
 * At most the last four messages, oldest first, without ids, times or sources; a shorter history
 * comes whole.
 */
export const getRecentHistory = (history: ChatMessage[]): ChatTurn[] =>
  history.slice(-4).map(({ role, content }) => ({ role, content }));

export { renderConfirmCard } from '../../actions/page/confirm-card';
export { executeActions } from '../../actions/page/dispatcher';
export { renderInlineActions } from '../../actions/page/navigation-buttons';
