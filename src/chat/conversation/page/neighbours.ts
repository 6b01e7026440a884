// Until the chat's context and actions are there.
import type { AiConfig, ChatMessage, ModelEndpointConfig } from '../../../shell/store/shared/records';
import type { ChatAction } from '../../actions/shared/actions';
import type { ChatTurn } from '../../models/page/api';

export const loadPersonaFile = async (_force?: boolean): Promise<void> => {};
export const buildSystemPrompt = (_config: AiConfig): string => '你是 Lorwen，一位元气满满的学姐。';
export const detectEmotionSignal = (_text: string): 'neutral' => 'neutral';
export const saveEmotionLog = (_signal: 'neutral'): void => {};
export const maybeUpdateDailyUserProfile = async (_endpoint: ModelEndpointConfig): Promise<boolean> => false;
export const getRecentHistory = (history: ChatMessage[]): ChatTurn[] =>
  history.slice(-4).map(({ role, content }) => ({ role, content }));
export const executeActions = (actions: ChatAction[]): { success: number; fail: number } => ({
  success: 0,
  fail: actions.length,
});
export const renderConfirmCard = (_actions: ChatAction[]): void => {};
export const renderInlineActions = (_text: string): void => {};
