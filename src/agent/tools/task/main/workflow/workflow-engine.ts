/*
 * Runs a script as a separate job and does on this side what the script asks for. Options are
 * merged with the defaults and checked, then one port of a message channel goes to the script
 * while the other is listened to for JSON requests. Requests for agents are counted, wait for a
 * place in a semaphore and are answered over the same port; logs, console output and phases become
 * progress events. The time limit and the caller's signal can both abort the job. Once the job has
 * been set up, the port is closed and the timer disarmed on every way out.
 */
import { MessageChannel, type MessagePort, receiveMessageOnPort } from 'node:worker_threads';
import { errorMessage, type JsonRecord, parseJson, recordOf } from '../../../../../base/data/shared/objects';
import { cutText } from '../../../../../base/data/shared/text';
import { runJob } from '../../../../../base/process/main/jobs';
import type { AgentProgressEvent } from '../../../../../shell/bridge/shared/types';
import { TaskClock } from '../../../main/task-clock';
import type { ScriptEnd } from './script-job';
import { Semaphore } from './semaphore';

const DEFAULTS = {
  name: 'workflow',
  args: {},
  scriptTimeout: 600_000, // ms
  maxAgents: 20,
  maxConcurrentAgents: 4,
  maxScriptBytes: 51_200,
};

const MAX_REPORT = 10_000; // characters

export interface WorkflowOptions extends Partial<typeof DEFAULTS> {
  /** The body of an asynchronous function. */
  script: string;
  /** Runs one sub-agent and gives what it says. */
  runAgent(prompt: string, options: JsonRecord): Promise<string>;
  onProgress?(event: AgentProgressEvent): void;
  /** The script has failed or taken too long: what it started is to be stopped. */
  onCancel?(): void;
  /** Whoever fires it stops the sub-agents, too. */
  signal?: AbortSignal;
  clock?: Pick<TaskClock, 'after'>;
}

type WorkflowResult =
  /** `isWhole`: false where the script hasn't waited for all that it began. */
  | { success: true; result: unknown; agents: number; phase: string | null; isWhole?: false }
  | { success: false; error: string; agents?: number };

/** Runs a script that hands work to sub-agents. Never rejects. */
export async function executeWorkflow(given: WorkflowOptions): Promise<WorkflowResult> {
  // A key that is present but undefined in `given` would replace its default here, so callers have
  // to leave out what they don't set.
  const options = { ...DEFAULTS, ...given };
  const refusal = refusalOf(options);
  if (refusal) return { success: false, error: refusal };
  const { script, name, args, scriptTimeout, onCancel, clock = new TaskClock(), signal } = options;
  const { port1, port2 } = new MessageChannel();
  const requests = new ScriptRequests(port1, options);
  const limit = new AbortController();
  const seconds = Math.round(scriptTimeout / 1000);
  const disarm = clock.after(scriptTimeout, () =>
    limit.abort(new Error(`workflow 脚本执行超时（${seconds} 秒）。检查是否有死循环。`)),
  );
  try {
    const end = (await runJob(
      'workflow-script',
      { source: script, name, args, port: port2 },
      { port: port2, signal: signal ? AbortSignal.any([signal, limit.signal]) : limit.signal },
    )) as ScriptEnd;
    // Returned rather than thrown: a script that doesn't parse has started nothing, so there is
    // nothing to cancel or to count.
    if ('broken' in end) return { success: false, error: `workflow 脚本语法错误: ${end.broken}` };
    // Has to come before `agents` and `phase` are read below, or a last phase still queued in the
    // port would be missing. An agent first asked for here is counted but never run: `close()`
    // comes before its wait for a place can resume.
    requests.hearRest();
    if ('error' in end) throw new Error(end.error);
    const { result, isWhole } = end;
    return { success: true, result, agents: requests.agents, phase: requests.phase, ...(!isWhole && { isWhole }) };
  } catch (error) {
    if (!signal?.aborted) tryCancel(onCancel);
    return { success: false, error: errorMessage(error), agents: requests.agents };
  } finally {
    requests.close();
    disarm();
  }
}

/**
 * Called outside the `try`, so it must not throw: the type is checked before `trim()` is used.
 */
function refusalOf({ script, maxScriptBytes, runAgent }: WorkflowOptions & typeof DEFAULTS): string | null {
  if (typeof script !== 'string') return 'workflow script 必须是字符串';
  if (!script.trim()) return 'workflow script 不能为空';
  // Bytes, not characters: a Chinese character takes three in UTF-8, so 51,200 bytes hold about
  // 17,000 of them.
  if (Buffer.byteLength(script) > maxScriptBytes)
    return `workflow 脚本超过大小上限（${maxScriptBytes} 字节）。请精简脚本，把具体工作交给子代理，脚本只做编排。`;
  return typeof runAgent === 'function' ? null : 'workflow 执行器未初始化（runAgent 缺失）';
}

/**
 * Runs inside the `catch` of `executeWorkflow`, where an error that got out would make it reject
 * instead of giving a result.
 */
function tryCancel(onCancel: WorkflowOptions['onCancel']): void {
  try {
    onCancel?.();
  } catch {
    // The failure of the script is what counts.
  }
}

/** What a script asks for while it runs. */
class ScriptRequests {
  agents = 0;
  phase: string | null = null;
  private readonly places: Semaphore;
  private isClosed = false;

  constructor(
    private readonly port: MessagePort,
    private readonly options: WorkflowOptions & typeof DEFAULTS,
  ) {
    this.places = new Semaphore(options.maxConcurrentAgents);
    port.on('message', (json) => this.hear(json));
  }

  /** The end of a script overtakes its last words. */
  hearRest(): void {
    for (let next = receiveMessageOnPort(this.port); next; next = receiveMessageOnPort(this.port))
      this.hear(next.message);
  }

  /** Nothing that still waits for a place begins any more. */
  close(): void {
    this.isClosed = true;
    this.port.close();
  }

  private hear(json: unknown): void {
    const { type, id, text, options } = recordOf(parseJson(String(json)));
    // Only reports are cut. A sub-agent gets its prompt from `text`, in full.
    const message = cutText(String(text), MAX_REPORT, '……');
    const { onProgress = () => {} } = this.options;
    if (type === 'agent') void this.runAgent(id, String(text), recordOf(options));
    else if (type === 'log') onProgress({ type: 'workflow_log', message });
    else if (type === 'console') onProgress({ type: 'workflow_console', message });
    else if (type === 'phase') {
      this.phase = message;
      onProgress({ type: 'workflow_phase', title: message });
    }
  }

  private async runAgent(id: unknown, prompt: string, options: JsonRecord): Promise<void> {
    const { maxAgents, onProgress, runAgent } = this.options;
    const answer = (outcome: { text: string } | { error: string }): void =>
      this.port.postMessage(JSON.stringify({ id, ...outcome }));
    // Refused requests count, too: with a limit of 20, the 21st sets `agents` to 21 and gets an
    // error at once, without waiting for a place.
    if (++this.agents > maxAgents)
      return answer({ error: `workflow 超过子代理总数上限（${maxAgents} 个）。请分批或减少并行路数。` });
    onProgress?.({ type: 'workflow_agent', label: String(options.label ?? ''), prompt: cutText(prompt, 100) });
    await this.places.acquire();
    try {
      // Asked after the wait, since the script may have ended meanwhile.
      if (!this.isClosed) answer({ text: await runAgent(prompt, options) });
    } catch (error) {
      answer({ error: errorMessage(error) });
    } finally {
      // Also reached when the agent failed or was skipped; otherwise its place would stay taken
      // and those behind it would wait forever.
      this.places.release();
    }
  }
}
