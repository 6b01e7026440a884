import { randomUUID } from 'node:crypto';
import { errorMessage, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { orAbort } from '../../../base/process/main/or-abort';
import type { ModelToolCall } from '../../../chat/models/shared/tool-calls';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { ChatMessage } from '../../shared/messages';
import type { Admitted, ToolContext } from '../../tools/main/context';
import type { ToolRegistry } from '../../tools/main/registry';
import { resultText } from '../../tools/main/result-text';
import type { ToolResult } from '../../tools/main/tool';
import { classify } from '../../tools/shared/error-classifier';
import { meantTool, nearestTool } from '../../tools/shared/meant-tool';
import { Deeds, type Fate } from './deeds';
import { cutTexts } from './events';
import { toldResult } from './told-result';

const MAX_SIDE_BY_SIDE = 8;
/** The coding CLI has a watchdog of its own, which barks ten minutes earlier. */
const CLAUDE_CODE_MS = 11_400_000;
const UNREADABLE = '参数不是完整的 JSON 对象，请重新给出完整的参数';
/** What a resumed task finds as the answer of a call that was under way when the application ended. */
export const INTERRUPTED = '可能执行到一半中断了，也可能还在后台运行，结果未知：先查清有没有生效，再决定要不要重做';
const NOT_BEGUN = '还没有执行';

/**
 * A call may run, or something takes its place: it was refused, or the user said no. Neither counts as a failure. `fault`:
 * it would fail, and does so without having run.
 */
export type Admission =
  { args: JsonRecord; admitted: Admitted; fault?: ToolResult; release(): unknown } | { instead: ToolResult };

/** The arguments of a call as the model gave them, and those of the same tool's calls that follow in its reply. */
export interface PlaceInReply {
  own: JsonRecord;
  later: readonly JsonRecord[];
}

interface ToolCallsOptions {
  registry: ToolRegistry;
  toolContext: ToolContext;
  send(event: AgentProgressEvent, logged?: AgentProgressEvent): unknown;
  admit(name: string, args: JsonRecord, place: PlaceInReply): Promise<Admission>;
  /** As the model gets it. */
  mask(result: ToolResult): Promise<unknown>;
  /** Whether a text stands in what the model has been told so far. */
  knows(text: string): boolean;
  signal: AbortSignal;
}

interface CallCounts {
  totalCalls: number;
  totalErrors: number;
}

const resultMessage = ({ id }: ModelToolCall, result: unknown): ChatMessage => ({
  role: 'tool',
  tool_call_id: id,
  content: resultText(result),
});

export const holds =
  (text: string) =>
  ({ content }: ChatMessage): boolean =>
    String(content).includes(text);

/** Runs what the model calls. */
export class ToolCalls {
  readonly counts: CallCounts = { totalCalls: 0, totalErrors: 0 };
  readonly deeds: Deeds;
  lastTool = '';
  private readonly underWay = new Map<string, { toolName: string; ended: Promise<unknown> }>();

  constructor(private readonly options: ToolCallsOptions) {
    this.deeds = new Deeds(options.toolContext.workDir);
  }

  /**
   * Runs the calls of one reply in their order, neighbours that only read side by side. `checkpoint` hears, before
   * anything happens, what an interrupted task should find as their answers.
   */
  async run(
    calls: readonly ModelToolCall[],
    offered: ReadonlySet<string>,
    checkpoint: (answers: ChatMessage[]) => void,
  ): Promise<{ answers: ChatMessage[]; allFailed: boolean }> {
    const answers: ChatMessage[] = [];
    let failures = 0;
    while (answers.length < calls.length) {
      const batch = nextBatch(calls.slice(answers.length));
      const later = calls.slice(answers.length + batch.length);
      checkpoint([
        ...answers,
        ...batch.map((call) => resultMessage(call, { success: false, error: INTERRUPTED })),
        ...later.map((call) => resultMessage(call, { success: false, error: NOT_BEGUN })),
      ]);
      const results = await Promise.all(batch.map((call) => this.runOne(call, offered, later)));
      failures += results.filter(({ failed }) => failed).length;
      for (const [i, { result }] of results.entries()) {
        const { name, args } = batch[i]!;
        const knows = (text: string): boolean => this.options.knows(text) || answers.some(holds(text));
        const tool = this.options.registry.get(meantTool(name, offered) ?? '');
        answers.push(resultMessage(batch[i]!, toldResult(result, { tool, args, knows })));
      }
    }
    return { answers, allFailed: failures === calls.length };
  }

  /** Tells that the calls under way are given up; settles when the last of them has really ended. */
  async cancel(): Promise<void> {
    const calls = [...this.underWay];
    // They neither succeed nor fail.
    this.counts.totalCalls -= calls.length;
    for (const [toolCallId, { toolName }] of calls) this.options.send({ type: 'tool_cancelled', toolName, toolCallId });
    await Promise.allSettled(calls.map(([, { ended }]) => ended));
  }

  private async runOne(
    call: ModelToolCall,
    offered: ReadonlySet<string>,
    later: readonly ModelToolCall[],
  ): Promise<{ result: unknown; failed: boolean }> {
    const { admit, mask, signal, registry } = this.options;
    const name = meantTool(call.name, offered);
    if (!call.args) return { result: { success: false, error: UNREADABLE }, failed: true };
    // Also a tool that the user has switched off.
    if (!name) return { result: { success: false, error: unknownTool(call.name, offered), data: null }, failed: true };
    // Everybody who hears of the call finds its files where the tool does.
    const args = registry.get(name)?.coerceArgs(call.args) ?? call.args;
    const alike = later.flatMap((other) => (other.name === call.name && other.args ? [other.args] : []));
    // Its element may be gone afterwards.
    const named = await this.named(name, args);
    // A call that can't even be judged fails alone.
    const admission = await admit(name, args, { own: call.args, later: alike }).catch((error): Admission => {
      signal.throwIfAborted();
      return { instead: { success: false, error: errorMessage(error), data: null } };
    });
    if ('instead' in admission) {
      this.deeds.note(name, named, 'denied' in recordOf(admission.instead.data) ? 'refused' : 'failed');
      return { result: await mask(admission.instead), failed: false };
    }
    return this.execute(name, admission, named);
  }

  /** The arguments as they tell the user what is meant. */
  private async named(name: string, args: JsonRecord): Promise<JsonRecord> {
    const { registry, toolContext } = this.options;
    const text = await registry
      .get(name)
      ?.targetName?.(args, toolContext)
      .catch(() => '');
    return text ? { ...args, text } : args;
  }

  private async execute(toolName: string, admission: Extract<Admission, { args: JsonRecord }>, named: JsonRecord) {
    const { args, admitted, fault, release } = admission;
    const { registry, toolContext, send, mask, signal } = this.options;
    const toolCallId = randomUUID();
    const start = performance.now();
    this.lastTool = toolName;
    this.counts.totalCalls++;
    const paths = changedIn(admitted);
    await send({
      type: 'tool_start',
      toolName,
      toolCallId,
      args: cutTexts(args),
      ...(paths.length > 1 && { paths }),
    });
    // A call that is given up may still write: it keeps its files until it has really ended.
    const work = fault ? Promise.resolve(fault) : registry.execute(toolName, args, toolContext, admitted);
    const ended = work.finally(release);
    this.underWay.set(toolCallId, { toolName, ended });
    const outcome = await orAbort(toolName === 'claude_code' ? this.orGiveUp(ended) : ended, signal);
    if (!getToolMeta(toolName)?.parallelSafe) registry.clearCache();
    const elapsed = Math.round(performance.now() - start);
    const failed = outcome.success === false;
    if (failed) this.counts.totalErrors++;
    if (!admitted.reading) this.deeds.note(toolName, named, fateOf(outcome));
    const result = await orAbort(mask(outcome), signal);
    this.underWay.delete(toolCallId);
    await send(
      endOf(toolName, toolCallId, outcome, elapsed),
      endOf(toolName, toolCallId, recordOf(result) as ToolResult, elapsed),
    );
    return { result, failed: failed && !hasExited(outcome) };
  }

  private orGiveUp(call: Promise<ToolResult>): Promise<ToolResult> {
    return new Promise((resolve) => {
      const error = 'Claude Code 一直没有结束，不再等它了。先看看它做到了哪一步。';
      const stop = this.options.toolContext.clock.after(CLAUDE_CODE_MS, () => resolve({ success: false, error }));
      void call.then(resolve).finally(stop);
    });
  }
}

function unknownTool(name: string, offered: ReadonlySet<string>): string {
  const nearest = nearestTool(name, offered);
  return `Unknown tool: ${name}${nearest && `. Did you mean ${nearest}?`}`;
}

/** Whether a program ran to its end: what its exit code says is an answer like any other. */
function hasExited({ exit_code, data }: ToolResult): boolean {
  const code = exit_code ?? recordOf(data).exitCode;
  return typeof code === 'number' && code >= 0;
}

function fateOf(outcome: ToolResult): Fate {
  if (outcome.success !== false) return 'done';
  return hasExited(outcome) ? 'unclear' : 'failed';
}

/** Which files a replacement in a whole folder changes, and where a file goes; elsewhere the arguments say it. */
function changedIn({ targets = [] }: Admitted): string[] {
  const changed = targets.filter(({ operation, withFolder }) => operation !== 'read' && !withFolder);
  return changed.map(({ path }) => path);
}

function endOf(toolName: string, toolCallId: string, result: ToolResult, elapsed: number): AgentProgressEvent {
  const { success, error, message, data, meta: _, ...found } = result;
  const text = error || message || '未知错误';
  if (success === false && (data ?? null) === null) {
    const { type, severity, message, suggestions } = classify(text);
    return {
      type: 'tool_error',
      toolName,
      toolCallId,
      error: text,
      analysis: { type, severity, message, suggestions },
    };
  }
  return {
    type: 'tool_complete',
    toolName,
    toolCallId,
    success: success !== false,
    elapsed,
    ...(error && { error }),
    ...(message && { summary: message }),
    // Some tools put what they found beside `success`.
    data: cutTexts(data ?? (Object.keys(found).length > 0 ? found : undefined)),
  };
}

function nextBatch(calls: readonly ModelToolCall[]): readonly ModelToolCall[] {
  const others = calls.findIndex((call) => !getToolMeta(call.name)?.parallelSafe);
  return calls.slice(0, Math.min(Math.max(1, others < 0 ? calls.length : others), MAX_SIDE_BY_SIDE));
}
