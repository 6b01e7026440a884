import type { AiConfig, ChatMessage, ModelEndpointConfig, Ms, UserData } from '../../../shell/store/shared/records';
import type { ChatAction } from '../../actions/shared/actions';
import type { CallOptions, ChatTurn, OnChunk } from '../../models/page/api';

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

/** A reply's bubble while it grows. Takes the whole text so far. */
export interface BubbleStreamRenderer {
  update(text: string): void;
  cancel(): void;
  /** Shows the final text at once. */
  finish(text: string): void;
}

/** The chat as the guided modes use it, which talk on the same page. */
export interface ChatInternals extends ChatState {
  isConfigured(): boolean;
  /** Stores, draws nothing. */
  addMessage(role: ChatMessage['role'], content: string): ChatMessage;
  /** Draws, stores nothing. Its `.ai-message-bubble` holds the text. `scroll`: false for what was said earlier. */
  appendBubble(
    role: ChatMessage['role'],
    content: string,
    ts?: Ms,
    id?: string,
    scroll?: boolean,
  ): HTMLElement | undefined;
  /** Takes every message, card and time off the page, for a conversation of another kind. */
  clearMessageList(): void;
  appendTyping(): HTMLElement | undefined;
  removeTyping(): void;
  /** For an `.ai-message-bubble`. */
  createBubbleStreamRenderer(bubble: HTMLElement): BubbleStreamRenderer;
  scrollToBottom(): void;
  setInputDisabled(disabled: boolean): void;
  /** After every change of `_aiStreaming`. */
  updateAIInputState(): void;
  queueAIInterrupt(text: string): void;
  flushAIInterruptQueue(): void;
  stopAIStream(): void;

  /** "（无回复）": no text came. Rejects with a message to show; `userStopped` is true after a stop. */
  callAPIStream(
    endpoint: ModelEndpointConfig,
    messages: ChatTurn[],
    systemPrompt: string,
    onChunk: OnChunk,
    options?: CallOptions,
  ): Promise<string>;

  buildSystemPrompt(config: Partial<AiConfig>): string;
  /** Await it before a prompt is built. */
  loadPersonaFile(force?: boolean): Promise<void>;
  buildToneInstructions(persona?: string): string;
  buildUserFactLines(userData: UserData): string[];
  buildUserRuleLines(userData: UserData): string[];

  parseReply(raw: string): { text: string; actions: ChatAction[] | null; emotionId: string | null };
  executeActions(actions: readonly ChatAction[]): { success: number; fail: number };
  renderConfirmCard(actions: readonly ChatAction[]): void;
  renderInlineActions(text: string): void;
}

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    sendMessage(text: string): Promise<void>; // as if typed and sent; ends with the turn
    addAIQuote(text: string, label?: string): boolean; // false: refused, the user was told
    refreshAIView(): void;
    _hideAiContextMenu(): void;
    ChatInternals: ChatInternals;
  }
}
