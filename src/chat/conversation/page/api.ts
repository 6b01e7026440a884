import type { ChatAction } from '../../../chat/actions/page/api';
import type { CallOptions, ChatTurn, OnChunk } from '../../../chat/models/page/api';
import type {
  AiConfig,
  AiEmotionLogEntry,
  AiUserProfileMeta,
  ChatMessage,
  Day,
  DiaryRecord,
  MemoryEntry,
  ModelEndpointConfig,
  Ms,
  UserData,
} from '../../../shell/store/shared/records';

/** What the flows that stream into the chat page share. One reply at a time. */
export interface ChatState {
  /** Whoever sets it holds the reply slot; clears it at the end, then calls `flushAIInterruptQueue`. */
  _aiStreaming: boolean;
  _aiAbortController: AbortController | null;
  _aiUserStopped: boolean;
  _aiLastStreamText: string;
  /** true: the queued texts are sent next, false: they return to the input box. */
  _aiLastSendOk: boolean;
  /** Time of the newest bubble; 0: the next one gets a time divider. */
  _lastDividerTs: number;
}

export interface ChatInternals extends ChatState {
  isConfigured(): boolean;
  addMessage(role: 'user' | 'assistant', content: string): ChatMessage; // stores, draws nothing
  appendBubble(
    role: 'user' | 'assistant',
    content: string,
    ts?: Ms,
    id?: string,
    scroll?: boolean,
  ): HTMLElement | undefined; // draws, stores nothing
  appendTyping(): HTMLElement | undefined;
  removeTyping(): void;
  createBubbleStreamRenderer(
    bubble: HTMLElement,
    options?: { interval?: number; maxPendingDeltas?: number },
  ): { update(text: string): void; cancel(): void }; // update takes the whole text so far
  scrollToBottom(): void;
  setInputDisabled(disabled: boolean): void;
  updateAIInputState(): void; // after every change of _aiStreaming
  queueAIInterrupt(text: string): void;
  flushAIInterruptQueue(): void;
  stopAIStream(): void;

  callAPIStream(
    endpoint: ModelEndpointConfig,
    messages: ChatTurn[],
    systemPrompt: string,
    onChunk: OnChunk,
    options?: CallOptions,
  ): Promise<string>; // "（无回复）": no text came; rejects with a message to show, userStopped true after a stop
  bindAIConfigEvents(): void;

  buildSystemPrompt(config: AiConfig): string;
  loadPersonaFile(force?: boolean): Promise<void>; // await it before a prompt is built
  buildToneInstructions(persona?: string): string;
  buildUserFactLines(userData: UserData): string[];
  buildUserRuleLines(userData: UserData): string[];
  detectEmotionSignal(text: string): AiEmotionLogEntry['signal'] | 'neutral';
  saveEmotionLog(signal: AiEmotionLogEntry['signal'] | 'neutral'): void;
  getRecentHistory(history: ChatMessage[]): ChatTurn[];
  maybeUpdateDailyUserProfile(endpoint: ModelEndpointConfig): Promise<boolean>;
  addMemory(action: ChatAction): MemoryEntry | undefined; // undefined: near duplicate
  updateUserProfile(text: string, meta?: AiUserProfileMeta): void;

  parseReply(raw: string): { text: string; actions: ChatAction[] | null; emotionId: string | null };
  executeActions(actions: ChatAction[]): { success: number; fail: number };
  renderConfirmCard(actions: ChatAction[]): void;
  renderInlineActions(text: string): void;
  isPetDiaryEntry(diary?: DiaryRecord): boolean;
  today(): Day;
  formatLocalDateTime(date: Date): string; // "YYYY-MM-DD HH:MM"
}

declare module '../../../shell/start/page/modules' {
  interface Modules {
    sendMessage(text: string): Promise<void>; // as if typed and sent; ends with the turn
    addAIQuote(text: string, label?: string): boolean; // false: refused, the user was told
    refreshAIView(): void;
    aiScrollToBottom(): void;
    _hideAiContextMenu(): void;
    ChatInternals: ChatInternals;
  }
}
