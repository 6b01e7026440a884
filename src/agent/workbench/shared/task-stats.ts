import type { AgentTaskStats } from '../../../shell/bridge/shared/types';

export function createAgentStats(): AgentTaskStats {
  return {
    status: 'idle',
    startedAt: null,
    completedAt: null,
    totalCalls: 0,
    successCalls: 0,
    errorCalls: 0,
    subAgents: 0,
    subAgentsCompleted: 0,
    memoryLoaded: 0,
    toolStates: {},
    currentTurn: 0,
    maxTurns: 0,
    tokenUsage: null,
    subAgentTokens: { prompt: 0, completion: 0, total: 0 },
  };
}
