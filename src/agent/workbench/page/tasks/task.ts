import type { AgentTaskStats } from '../../../../shell/bridge/shared/types';
import type { AgentProcessEntry, Ms, SessionId } from '../../../../shell/store/shared/records';
import type { Quote } from '../../../../shell/ui/page/conversation/quotes';
import type { CompressedImage } from '../../../../shell/ui/page/images';
import { createAgentStats } from '../../shared/task-stats';

/** What the user hands over with one press of Enter. */
export interface TaskContent {
  text: string;
  pictures: readonly CompressedImage[];
  quotes: readonly Quote[];
}

export type StopReason = 'user' | 'timeout';

/** One task from its start until the main process has ended it. What the page keeps of a task stands here, not in the page. */
export class Task {
  stats: AgentTaskStats = createAgentStats();
  /** By whom it was stopped. Nothing of it is retried or stored any more. */
  stopped?: StopReason;
  /** Its reply stands in the conversation. */
  hasReply = false;
  /** Of its own loop; 0 before the first turn. */
  turn = 0;
  maxTurns = 0;

  constructor(
    /** Also names the task in the main process, its archive and its snapshots. A resumed task keeps it. */
    readonly id: string,
    readonly conversation: SessionId,
    readonly workspace: string,
    readonly prompt: string,
    /** Grows with each step; the conversation holds it from the start, without steps. */
    readonly record: AgentProcessEntry,
    readonly startedAt: Ms,
  ) {}
}
