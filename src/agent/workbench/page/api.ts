import type { ChatUsage } from '../../../chat/models/page/api';
import type { SkillRecord } from '../../../shell/bridge/shared/types';

export interface AgentScope {
  currentWorkspace: string | null;
  lastLoadedSkills: SkillRecord[] | null; // null: not loaded yet
  loadSkills(): Promise<void>; // lists them anew; rejects when that fails, and the last list stays
  renderSidebarSessionList(): void; // after a change of agentSessions
  accumulateChatCost(call: ChatUsage & { model: string; baseUrl: string; usageMissing: boolean }): void;
  addAgentQuote(text: string, label?: string): boolean; // as addAIQuote
}

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    AgentModule: {
      bootstrap(): void;
      prefillTask(task: string): void; // opens the Agent page with the text in its input, sends nothing
    };
    AgentGuide: {
      hasSeen(): boolean;
      show(): void;
    };
    AgentScope: AgentScope;
    QuoteBlock: {
      QUOTE_TOTAL_LIMIT: 2000;
      canAddQuote(texts: string[], text: string, limit?: number): boolean;
      buildQuoteBlock(texts: string[]): string; // "" without text
      quotePreview(text: string, max?: number): string; // max: 40
    };
    onEnterAgentPage(): void;
    agentScrollToBottom(): void;
    refreshAgentConfigForm(): Promise<void>;
    loadFileBackupList(): Promise<void>;
    renderArchivedSessionsList(): void;
  }
}
