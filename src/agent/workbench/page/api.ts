import type { ChatUsage } from '../../../chat/models/page/api';
import type { SkillRecord } from '../../../shell/bridge/shared/types';
import type { ToastType } from '../../../shell/ui/page/api';

export interface AgentScope {
  currentWorkspace: string | null;
  lastLoadedSkills: SkillRecord[] | null; // null: not loaded yet; written by both
  setAgentInputValue(input: HTMLElement | null, text?: string): void; // raises no input event
  focusAgentInputEnd(input: HTMLElement | null): void;
  showToast(message: string, type?: ToastType | number, duration?: number): void;
  renderSidebarSessionList(): void; // after a change of agentSessions
  accumulateChatCost(call: ChatUsage & { model: string; baseUrl: string; usageMissing: boolean }): void;
  addAgentQuote(text: string, label?: string): boolean; // as addAIQuote

  bindSkillsModalEvents(): void; // once, at the page's start, in this order
  bindSkillsManageEvents(): void;
  toggleSkillsSidebar(): void;
  updateSkillsCount(skills: SkillRecord[]): void;
  getHiddenSkills(): string[]; // names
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
