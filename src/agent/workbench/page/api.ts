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
      prefillTask(task: string): void; // opens the Agent page with the text in its input, sends nothing
      openConversation(id: string): Promise<void>; // opens the Agent page with it
    };
    AgentGuide: {
      hasSeen(): boolean;
      show(): void;
    };
    AgentScope: AgentScope;
  }
}
