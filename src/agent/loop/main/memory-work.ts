import { join } from 'node:path';
import { localDateStr } from '../../../base/data/shared/dates';
import type { Dispose } from '../../../base/data/shared/disposers';
import { errorMessage } from '../../../base/data/shared/objects';
import type { AgentApiConfig } from '../../../shell/bridge/shared/types';
import type { Log } from '../../../shell/log/main/log';
import type { MainContext } from '../../../shell/start/main/context';
import { hideTokens } from '../../security/shared/session-map';
import type { ChatMessage } from '../shared/messages';
import { extractContentText } from '../shared/token-estimate';
import { COMPACTED, type Conversation } from './conversation';
import type { UtilityCost } from './usage';

const TURNS_BETWEEN = 10;

interface MemoryCall {
  memoryDir: string;
  apiConfig: AgentApiConfig;
  fetch: typeof fetch;
  signal: AbortSignal;
}

/** What the memory does for a task. Dates are local ones. */
export interface AgentMemory {
  /** How to use a workspace's memories, and these themselves, for the prompt. */
  loadMemoryMd(workDir: string): { text: string; count: number };
  /** What is remembered of the user, for the prompt. */
  assemble(memoryDir: string, options: { now: string }): { text: string };
  extractTranscript(
    messages: readonly Partial<ChatMessage>[],
    startIndex: number,
    extractText: (content: unknown) => string,
  ): { text: string; endIndex: number };
  summarizeToDaily(
    call: MemoryCall & { transcript: string; dateStr: string },
  ): Promise<UtilityCost & { ok: boolean; error?: string }>;
  rollDailyWindow(call: MemoryCall & { referenceDate: string }): Promise<UtilityCost>;
  /** Has read the newest archive when it returns. */
  runDeepMemoryScan(call: MemoryCall & { sessionsDir: string }): Promise<UtilityCost>;
}

export const memoryDirOf = ({ userData }: Pick<MainContext, 'userData'>): string => join(userData, 'memory');

let agentMemory: AgentMemory | null = null;

export function setMemory(memory: AgentMemory | null): void {
  agentMemory = memory;
}

export const getMemory = (): AgentMemory | null => agentMemory;

export interface MemoryWorkOptions {
  call: Omit<MemoryCall, 'signal'>;
  sessionsDir: string;
  conversation: Conversation;
  now(): Date;
  log: Log;
  book(cost: UtilityCost): void;
  /** What the work changes of the prompt until the stopper is called needs no telling. */
  watchOwnChanges(): Dispose;
}

/** Has the memory keep what a task was about. Nothing of it ever disturbs the task. */
export class MemoryWork {
  private readonly ending = new AbortController();
  private readonly call: MemoryCall;
  /** The first message that the memory has not heard of yet. */
  private watermark = 1;
  private generation = 0;
  private summaries: Promise<void> = Promise.resolve();

  constructor(private readonly options: MemoryWorkOptions) {
    this.call = { ...options.call, signal: this.ending.signal };
  }

  turnFinished(turns: number): void {
    if (turns % TURNS_BETWEEN === 0) void this.summarize();
  }

  /** Settles once the day's summary holds the task; what follows goes on by itself. */
  async taskFinished(): Promise<void> {
    await this.summarize();
    if (this.ending.signal.aborted) return;
    const { call } = this;
    const { sessionsDir, now } = this.options;
    void this.attempt((memory) => memory.rollDailyWindow({ ...call, referenceDate: localDateStr(now()) }));
    void this.attempt((memory) => memory.runDeepMemoryScan({ ...call, sessionsDir }));
  }

  /** Also the work that goes on by itself. */
  stop(): void {
    this.ending.abort();
  }

  private summarize(): Promise<void> {
    this.summaries = this.summaries.then(() => this.attempt((memory) => this.summarizeNow(memory)));
    return this.summaries;
  }

  private async summarizeNow(memory: AgentMemory): Promise<UtilityCost> {
    const { conversation, now, watchOwnChanges } = this.options;
    const { generation, messages } = conversation;
    // After a compaction all messages stand in other places.
    if (generation !== this.generation) this.watermark = 1;
    this.generation = generation;
    const { text, endIndex } = memory.extractTranscript(ownMessages(messages), this.watermark, extractContentText);
    const accept = watchOwnChanges();
    const call = { ...this.call, transcript: hideTokens(text), dateStr: localDateStr(now()) };
    const result = await memory.summarizeToDaily(call).finally(accept);
    if (result.ok && conversation.generation === generation) this.watermark = endIndex;
    return result;
  }

  private async attempt(work: (memory: AgentMemory) => Promise<UtilityCost>): Promise<void> {
    if (!agentMemory || this.ending.signal.aborted) return;
    try {
      this.options.book(await work(agentMemory));
    } catch (error) {
      this.options.log.warn('[Agent] 整理记忆失败:', errorMessage(error));
    }
  }
}

/** Earlier tasks have told the memory what stands before the prompt; of the loop's own words only summaries count. */
function ownMessages(messages: readonly ChatMessage[]): Partial<ChatMessage>[] {
  const first = messages.findIndex(({ isTask }) => isTask);
  return messages.map((message, place) => {
    const isOwn = message.role === 'system' ? String(message.content).startsWith(COMPACTED) : place >= first;
    return isOwn ? message : {};
  });
}
