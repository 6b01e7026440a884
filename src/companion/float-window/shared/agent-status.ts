import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';

interface AgentStatus {
  /** An emotion by its two digits. */
  face: string;
  /** Absent: as before. */
  isBusy?: boolean;
  isDone?: true;
}

export const THINKING: AgentStatus = { face: '30', isBusy: true };
const FAILED = '34';

/** What an event of a task means for the companion; null: nothing, as with all that helpers of a task do. */
export function agentStatus(event: AgentProgressEvent): AgentStatus | null {
  if (event.agentId) return null;
  switch (event.type) {
    case 'start':
    case 'turn_start':
    case 'thinking':
      return THINKING;
    case 'tool_start':
      return { face: '32', isBusy: true };
    case 'tool_complete':
      return { face: event.success === false ? FAILED : THINKING.face };
    case 'tool_cancelled':
      return { face: THINKING.face };
    case 'confirm_request':
      return { face: '35' };
    case 'tool_error':
    case 'mcp_connect_failed':
    case 'mcp_reconnect_failed':
      return { face: FAILED };
    case 'complete':
      return { face: '33', isBusy: false, isDone: true };
    case 'error':
      return { face: FAILED, isBusy: false };
    case 'stats':
      return ending(event.status);
    default:
      return null;
  }
}

function ending(status: string): AgentStatus | null {
  if (status === 'complete') return { face: '33', isBusy: false };
  return status === 'error' || status === 'cancelled' ? { face: FAILED, isBusy: false } : null;
}
