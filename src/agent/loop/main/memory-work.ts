import { join } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { localDateStr } from '../../../base/data/shared/dates';
import type { Dispose } from '../../../base/data/shared/disposers';
import { errorMessage } from '../../../base/data/shared/objects';
import { orAbort } from '../../../base/process/main/or-abort';
import type { Log } from '../../../shell/log/main/log';
import type { MainContext } from '../../../shell/start/main/context';
import { summarizeToDaily } from '../../memory/main/conveyor/daily-summary';
import type { MemoryCall } from '../../memory/main/conveyor/files';
import { rollDailyWindow } from '../../memory/main/conveyor/fold';
import { fragmentPath, keepFragment, summarizeKept } from '../../memory/main/conveyor/fragments';
import { transcriptOf } from '../../memory/main/conveyor/transcript';
import { runDeepMemoryScan } from '../../memory/main/facts/deep-memory';
import type { Conversation } from './conversation';
import type { UtilityCost } from './usage';

const TURNS_BETWEEN = 10;
/** What somebody says at once, as far as the day's summary hears of it. */
const MAX_SAID = 500; // characters

export const memoryDirOf = ({ userData }: Pick<MainContext, 'userData'>): string => join(userData, 'memory');

interface MemoryWorkOptions {
  call: MemoryCall;
  sessionsDir: string;
  conversation: Conversation;
  sessionId: string | null;
  workDir: string;
  now(): Date;
  log: Log;
  book(cost: UtilityCost): void;
  /** What the work changes of the prompt until the stopper is called needs no telling. */
  watchOwnChanges(): Dispose;
}

/** Has the memory keep what a task was about. Nothing of it ever disturbs the task. */
export class MemoryWork {
  private readonly ending = new AbortController();
  private readonly call: MemoryCall & { signal: AbortSignal };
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

  /**
   * Settles once the day's summary holds the task; what follows goes on by itself. Whatever ends this work, the next task
   * or the next start takes it up.
   */
  async taskFinished(): Promise<void> {
    const { call } = this;
    const { sessionsDir, now, book, watchOwnChanges } = this.options;
    const path = fragmentPath(call.memoryDir, now());
    this.keepRest(path);
    // One that is under way still hears of the beginning.
    await this.orStopped(this.summaries);
    this.keepRest(path);
    const telling = this.attempt(async () => {
      const accept = watchOwnChanges();
      await summarizeKept(call, book).finally(accept);
      return {};
    });
    await this.orStopped(telling);
    if (this.ending.signal.aborted) return;
    void this.attempt(() => rollDailyWindow({ ...call, referenceDate: localDateStr(now()) }));
    void this.attempt(() => runDeepMemoryScan({ ...call, sessionsDir, now }));
  }

  /** Also the work that goes on by itself. */
  stop(): void {
    this.ending.abort();
  }

  /** What is stopped may still wait for the work of other tasks. */
  private async orStopped(work: Promise<void>): Promise<void> {
    if (!this.ending.signal.aborted) await orAbort(work, this.ending.signal).catch(() => {});
  }

  private summarize(): Promise<void> {
    this.summaries = this.summaries.then(() => this.attempt(() => this.summarizeNow()));
    return this.summaries;
  }

  private async summarizeNow(): Promise<UtilityCost> {
    const { conversation, watchOwnChanges } = this.options;
    const { endIndex, ...fragment } = this.rest();
    const { generation } = conversation;
    const accept = watchOwnChanges();
    const result = await summarizeToDaily({ ...this.call, ...fragment }).finally(accept);
    if (result.ok && conversation.generation === generation) this.watermark = endIndex;
    return result;
  }

  /** What the memory has not heard of yet. */
  private rest() {
    const { conversation, now, workDir } = this.options;
    const { generation, messages } = conversation;
    // After a compaction all messages stand in other places.
    if (generation !== this.generation) this.watermark = 1;
    this.generation = generation;
    const transcript = transcriptOf(messages, this.watermark, MAX_SAID);
    return { transcript, dateStr: localDateStr(now()), workDir, endIndex: messages.length };
  }

  private keepRest(path: string): void {
    const { endIndex: _, ...rest } = this.rest();
    const { sessionId } = this.options;
    attempt('[Agent] 记下待整理的对话', () => keepFragment(path, { ...rest, sessionId }));
  }

  private async attempt(work: () => Promise<UtilityCost>): Promise<void> {
    if (this.ending.signal.aborted) return;
    try {
      this.options.book(await work());
    } catch (error) {
      this.options.log.warn('[Agent] 整理记忆失败:', errorMessage(error));
    }
  }
}
