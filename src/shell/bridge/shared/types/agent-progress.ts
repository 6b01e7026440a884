import type { FileChangeSummary, WorkDone } from '../../../store/shared/records';
import type { Risk, RunEndKind, ToolCategory } from './agent';

/** A line, and what stands in its place; null where one of two texts has none. */
export interface LineChange {
  before: string | null;
  after: string | null;
}

/** A file that is there already, and how it differs from what is to take its place. */
export interface ReplacedFile {
  amount: string; // "12 行", or its size
  changes: LineChange[]; // without those of empty lines
}

/** What goes with a folder. */
export interface FolderContent {
  count: number | null; // files at any depth; null: too many to be counted
  names: string[]; // of the first ones, below it
}

/** What a card says of a call. */
export interface AskedCall {
  args: Record<string, unknown>;
  replaced?: ReplacedFile; // by a call that writes a file as a whole
  folder?: FolderContent; // of what a call deletes
  paths?: string[]; // that it changes, in the workspace, where there are several
  target?: string; // on which it acts, by the name that the user reads there
  site?: string; // whose page is open in the agent's browser
}

export type AgentProgressEvent = { taskId?: string; agentId?: string } & (
  | { type: 'start'; turns: number; model: string; workDir: string; prompt: string }
  | { type: 'turn_start'; turns: number; maxTurns: number }
  | { type: 'api_call'; turns: number; model: string }
  | { type: 'api_waiting'; waited: number; turns: number; tries?: number; reason?: string } // whole seconds of silence: 5, then every 15; at once when a try has failed, with their number and why; 0 without them once the service is heard
  | { type: 'thinking'; message: string } // whole reasoning of a turn
  | { type: 'thinking_delta'; content: string } // answer text
  | { type: 'reasoning_delta'; content: string } // reasoning text
  | TokenUsageEvent
  | { type: 'compress_start'; reason: string }
  | {
      type: 'auto_compress';
      message: string;
      contextPct?: number;
      contextWindow?: number;
      contextUsed?: number;
      compressCount?: number;
    }
  | {
      type: 'tool_start';
      toolName: string;
      toolCallId: string; // unique across all runs
      args: Record<string, unknown> | string; // string: JSON text
      paths?: string[]; // the files that a replacement in a whole folder changes; of a move, from where and to where
    }
  | {
      type: 'tool_complete';
      toolName: string;
      toolCallId: string;
      success: boolean;
      elapsed: number;
      error?: string;
      summary?: string;
      data?: unknown;
    }
  // In the place of `tool_complete`; has `error` or `message`.
  | {
      type: 'tool_error';
      toolName: string;
      toolCallId: string;
      error?: string;
      message?: string;
      analysis?: ToolErrorAnalysis;
    }
  | { type: 'tool_cancelled'; toolName: string; toolCallId: string }
  // Sent again under its id after a reload.
  | ({
      type: 'confirm_request';
      confirmId: string;
      toolName: string;
      category: ToolCategory | 'critical_write' | `mcp:${string}`; // critical_write: a core file of the project
      server?: string; // of an MCP tool, as the user named it
      riskLevel: Risk;
      reason: string;
      alike?: AskedCall[]; // later calls of the same reply: one card for all of them
      askOptions?: string[]; // makes it a question card, whose text is `args.question`
      allowText?: boolean;
      takesWords?: boolean; // what the user says in the conversation meanwhile is its answer
    } & AskedCall)
  | { type: 'confirm_timeout'; confirmId: string; toolName: string } // after 10 minutes; questions never expire
  | { type: 'confirm_withdrawn'; confirmId: string } // whoever asked has ended: take the card away
  | { type: 'error'; message: string; end: RunEndKind; stack?: string; turn?: number; lastTool?: string }
  | { type: 'answer'; message: string; turns: number; work?: WorkDone } // the task goes on: sub-agents are still at work
  | {
      type: 'complete';
      message: string;
      turns: number;
      work?: WorkDone;
      elapsedMs?: number;
      filesChanged?: FileChangeSummary;
    }
  // Exactly one for each run.
  | {
      type: 'stats';
      status: 'complete' | 'error' | 'cancelled';
      elapsedTime: number;
      perfStats: { totalCalls: number; totalErrors: number };
      turns: number;
      maxTurns: number;
      memoryLoaded: number;
    }
  | { type: 'cc_progress'; subtype: 'text' | 'result'; text: string }
  | { type: 'cc_progress'; subtype: 'tool_start'; toolName: string; args: string } // JSON text
  | { type: 'cc_progress'; subtype: 'tool_result'; toolName: 'claude_tool'; success: boolean; content: string }
  | { type: 'notice'; message: string } // a line in the conversation
  | {
      type: 'notify';
      title: string;
      body: string;
      whole?: string; // the body, where it was too long
      conversation?: string; // where all of it stands
      stays?: boolean; // until the user has seen it
    }
  | { type: 'plan_start' | 'plan_error' | 'plan_refine'; message: string }
  | { type: 'plan_generated'; plan: { steps: number; complexity?: 'low' | 'medium' | 'high'; risks: number } } // steps, risks: counts; complexity missing: the plan could not be read
  | { type: 'plan_execute_step'; step: number; total: number; title: string; description: string }
  | { type: 'plan_run_step' | 'workflow_agent'; label: string; prompt: string } // first 100 characters
  | { type: 'workflow_log' | 'workflow_console'; message: string }
  | { type: 'workflow_phase'; title: string }
  | { type: 'mcp_connecting'; server: string; command: string } // command or address
  | { type: 'mcp_connected'; server: string; tools: number; toolNames: string[] }
  | { type: 'mcp_connect_failed'; server: string; error: string }
  | { type: 'mcp_reconnecting'; server: string; attempt: number; delay: number }
  | { type: 'mcp_reconnected'; server: string; attempt: number }
  | { type: 'mcp_reconnect_failed'; server: string; attempts: number }
);
export interface TokenUsageEvent {
  type: 'token_usage';
  model: string;
  prompt: number;
  completion: number;
  total: number;
  utility?: boolean; // background call: the counts of the next two lines may be missing
  cached?: number;
  cumulativePrompt?: number;
  cumulativeCompletion?: number;
  cumulativeTotal?: number;
  cumulativeCached?: number;
  contextWindow?: number;
  contextUsed?: number;
  contextPct?: number;
  compressCount?: number;
  baseUrl?: string; // of the main model: a local one costs nothing
  local?: boolean; // background calls, likewise
  usageMissing?: boolean; // the service told none: all counts of this call are 0
}
export interface ToolErrorAnalysis {
  type:
    | 'FILE_NOT_FOUND'
    | 'PERMISSION_DENIED'
    | 'SYNTAX_ERROR'
    | 'MODULE_NOT_FOUND'
    | 'NETWORK_ERROR'
    | 'TIMEOUT'
    | 'CONFLICT'
    | 'DISK_FULL'
    | 'JSON_PARSE_ERROR'
    | 'TYPE_ERROR'
    | 'RATE_LIMIT'
    | 'UNKNOWN';
  severity: 'critical' | 'high' | 'medium' | 'low';
  message: string;
  suggestions: string[];
}
