import type {
  AgentRunRequest,
  AgentTaskStats,
  RunEndKind,
  TokenUsageEvent,
} from '../../../../shell/bridge/shared/types';
import type { AgentProcessEntry, AgentProcessStep, SessionId } from '../../../../shell/store/shared/records';
import type { Quote } from '../../../../shell/ui/page/conversation/quotes';
import type { CompressedImage } from '../../../../shell/ui/page/images';
import { createAgentStats } from '../../shared/task-stats';

/** What the user hands over with one press of Enter. */
export interface TaskContent {
  text: string;
  pictures: readonly CompressedImage[];
  quotes: readonly Quote[];
}

export const textOnly = (text: string): TaskContent => ({ text, pictures: [], quotes: [] });

/** What a task is about where only pictures or quotes were given. */
export const askedText = ({ text, pictures }: TaskContent): string =>
  text || (pictures.length > 0 ? '请看图并回复' : '请针对引用内容回复');

interface TaskFacts {
  /** Also names the task in the main process, its archive and its snapshots. A resumed task keeps it. */
  id: string;
  conversation: SessionId;
  workspace: string;
  /** As the user gave it. */
  content: TaskContent;
  /** What it begins with. Its `prompt` is all that the model was asked. */
  record: AgentProcessEntry;
  /** The pictures that the model gets. */
  images: AgentRunRequest['images'];
  /** What was done before, where no archive tells it. */
  steps?: readonly AgentProcessStep[];
  /** It went on from the card of an interrupted task. */
  isRestored?: boolean;
  /** The page was reloaded while it ran: its end is heard, not answered. */
  isTakenUp?: boolean;
}

/** One task from its start until the main process has ended it. What the page keeps of a task stands here, not in the page. */
export class Task {
  readonly stats: AgentTaskStats = createAgentStats();
  steps: AgentProcessStep[];
  /** Stands in the conversation from the start, without steps until there is a reply or the task ends. */
  record: AgentProcessEntry;
  /** Whoever has stopped it also ends it. */
  isStopped = false;
  /** The agent has come to its end; only its memory work goes on. */
  isComplete = false;
  /** Its reply stands in the conversation. */
  hasReply = false;
  /** It has answered before, and goes on with what sub-agents find out. */
  hasAnswered = false;
  /** Only its sub-agents are at work: what is said now is no remark to it. */
  isResting = false;
  /** Nobody waits for it any more. */
  isDone = false;
  /** Why it failed. */
  error?: string;
  /** How it came to its end without an answer. */
  end?: RunEndKind;
  /** Of its own latest call: those of helpers and background work aside. */
  usage?: TokenUsageEvent;

  constructor(readonly facts: TaskFacts) {
    this.record = facts.record;
    this.steps = [...(facts.steps ?? [])];
  }

  get id(): string {
    return this.facts.id;
  }
}
