/*
 * Answers the permission requests that the CLI sends as control frames. take() queues a request
 * and starts work(), which handles them in order: decide() turns each into an allow or deny
 * payload, and answer() writes that back under the request's id. Questions to the user go through
 * askUser(); tool calls go through the host's refusals and, where needed, a confirmation. Two
 * denials in a row mark the CLI's work as turned down. After drain() the queue is empty, a pending
 * wait ends with null, and no permission request is answered.
 */
import { errorMessage, type JsonRecord, recordOf, recordsOf } from '../../../../../base/data/shared/objects';
import { guardedLine } from '../../../../security/main/reading/reading';
import type { Permission, ToolContext } from '../../../main/context';

/** The CLI's tools, and ours under whose rules they are judged. */
const CC_TOOL_NAME_MAP: ReadonlyMap<string, string> = new Map([
  ['Bash', 'bash'],
  ['Write', 'file_write'],
  ['Edit', 'file_edit'],
  ['MultiEdit', 'multiedit'],
  ['NotebookEdit', 'file_edit'],
  ['Read', 'file_read'],
  ['Glob', 'glob'],
  ['Grep', 'grep'],
  ['WebFetch', 'web_fetch'],
  ['WebSearch', 'web_search'],
  ['Task', 'run_subagent'],
  ['TodoWrite', 'todowrite'],
]);

/** The CLI's own question to the user, with choices. */
const QUESTION = 'AskUserQuestion';
const UNANSWERED = '用户没有回答。请自行决定，并在最后说明你的选择。';
const DENIED = '用户拒绝了此操作。请换一种不需要危险权限的方式完成任务，或跳过此步骤并说明原因。不要重试同一操作。';

interface PermissionRequest {
  requestId: unknown;
  toolName: string;
  input: JsonRecord;
  toolUseId: unknown;
}

interface BridgeOptions {
  context: Pick<ToolContext, 'askUser' | 'checkNeedsConfirmation' | 'requestConfirmation' | 'refusalOf' | 'keepFor'>;
  /** Where the CLI works. */
  folder: string;
  write(frame: object): void;
  /** The user is asked; what it gives, when they have answered and the CLI is still there. */
  onWait(): () => void;
}

/** Answers what the CLI asks before it acts, one request after the other. */
export class PermissionBridge {
  private readonly queue: PermissionRequest[] = [];
  /**
   * Ids stay here for the bridge's lifetime, so a repeated request is dropped even after the first
   * one was answered.
   */
  private readonly seen = new Set<unknown>();
  /**
   * Must stand before "drained": the promise's executor runs at once and replaces this function,
   * and an initializer that ran later would undo that.
   */
  private wake = (): void => {};
  private readonly drained = new Promise<null>((resolve) => {
    this.wake = () => resolve(null);
  });
  private isDrained = false;
  private isBusy = false;
  private denials = 0;

  constructor(private readonly options: BridgeOptions) {}

  /** A frame of the type "control_request". */
  take(frame: JsonRecord): void {
    const { request_id: requestId } = frame;
    const request = recordOf(frame.request);
    if (request.subtype !== 'can_use_tool') {
      // An unsupported subtype still gets an error response, so the CLI isn't left waiting for
      // one.
      const error = `lorwen host does not support control subtype: ${request.subtype ?? '?'}`;
      this.options.write({ type: 'control_response', response: { subtype: 'error', request_id: requestId, error } });
      return;
    }
    // A request without an id can't be recognised as a repeat and is queued each time.
    if (requestId !== undefined && this.seen.has(requestId)) {
      console.warn('[ClaudeCode] 重复的权限请求，已忽略:', requestId);
      return;
    }
    this.seen.add(requestId);
    this.queue.push({
      requestId,
      toolName: String(request.tool_name),
      toolUseId: request.tool_use_id,
      input: recordOf(request.input ?? request.tool_input),
    });
    // Not awaited: if a loop is already running, this call returns at once and that loop picks the
    // request up.
    void this.work();
  }

  /** The user's last answers have ended what the CLI was about. */
  get isTurnedDown(): boolean {
    return this.denials > 1;
  }

  /** Nothing is answered any more. */
  drain(): void {
    this.isDrained = true;
    this.queue.length = 0;
    this.wake();
  }

  private async work(): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    // No await lies between the shift that finds the queue empty and the reset of isBusy, so a
    // request can't arrive in between and be left lying.
    for (let request = this.queue.shift(); request && !this.isDrained; request = this.queue.shift()) {
      // A failed decision becomes a denial and counts towards the two in a row, so an error never
      // lets a tool run.
      const answer = await this.decide(request).catch((error) => {
        console.warn('[ClaudeCode] 确认失败，按拒绝处理:', errorMessage(error));
        return this.denial();
      });
      // drain() may have been called while the decision was pending.
      if (!this.isDrained) this.answer(request, answer);
    }
    this.isBusy = false;
  }

  private async decide({ toolName, input }: PermissionRequest): Promise<JsonRecord> {
    if (toolName === QUESTION) return this.askUser(input);
    const { context } = this.options;
    const known = CC_TOOL_NAME_MAP.get(toolName);
    const name = known ?? toolName;
    // The rules see a notebook's file as "path", too. This copy is only for judging: the CLI gets
    // its own input back.
    const args = typeof input.notebook_path === 'string' ? { ...input, path: input.notebook_path } : input;
    // A refusal by the rules isn't the user's, so it leaves the count of denials alone. Tools that
    // aren't in the map skip this step and always go to the user.
    const refusal = known ? await context.refusalOf?.(name, args) : null;
    if (refusal) return { behavior: 'deny', message: refusal, interrupt: false };
    // An empty object stands for a permission that needed no question; null means that there is
    // none.
    let permission = known && !this.needsConfirmation(name, args) ? {} : await this.confirm(name, args, !known);
    // There, nobody knows which shell would read the line.
    if (permission?.reading && process.platform === 'win32') permission = await this.confirm(name, args, true);
    if (!permission) return this.denial();
    // Runs before the CLI hears "allow", so it is finished before the tool can act.
    if (!permission.reading) await context.keepFor?.(name, args);
    // Only denials in a row count: denied, allowed, denied leaves the count at 1.
    this.denials = 0;
    // Spread after the input, the guarded line replaces the command the CLI wanted to run. Without
    // "reading" nothing is spread and the input stays as it was.
    const command = permission.reading && { command: guardedLine(permission.reading) };
    return { behavior: 'allow', updatedInput: { ...input, ...command } };
  }

  private async askUser(input: JsonRecord): Promise<JsonRecord> {
    const answers: Record<string, string> = {};
    // The questions are put one at a time. The first without an answer denies the whole request,
    // and answers already given are dropped.
    for (const asked of recordsOf<JsonRecord>(input.questions)) {
      const answer = await this.answerTo(asked);
      if (answer === null) return { behavior: 'deny', message: UNANSWERED, interrupt: false };
      answers[String(asked.question)] = answer;
    }
    return { behavior: 'allow', updatedInput: { ...input, answers } };
  }

  /** A label, or what the user has written instead. */
  private async answerTo({ question, options, multiSelect }: JsonRecord): Promise<string | null> {
    const choices = recordsOf<JsonRecord>(options).map(({ label, description }) => ({
      label: String(label),
      shown: [label, description].filter(Boolean).join('：').trim(),
    }));
    const text = `${question}${multiSelect === true ? '（可以多选：点一个，或把要的都写下来）' : ''}`;
    const shown = choices.map((choice) => choice.shown);
    const answer = await this.whileWaiting(
      async () => (await this.options.context.askUser?.(text, shown, true)) ?? null,
    );
    // The user picks from the shown texts, the CLI expects the label: "A：B" goes back as "A". Text
    // of the user's own, or null, matches no choice and passes through unchanged.
    return choices.find((choice) => choice.shown === answer)?.label ?? answer;
  }

  private needsConfirmation(name: string, args: JsonRecord): boolean {
    try {
      // Only an explicit false spares the question; an undefined result or an error leads to one.
      return this.options.context.checkNeedsConfirmation(name, args) !== false;
    } catch (error) {
      console.warn('[ClaudeCode] 无法判断是否需要确认，改为询问:', errorMessage(error));
      return true;
    }
  }

  private async confirm(name: string, args: JsonRecord, always: boolean): Promise<Permission | null> {
    const { context, folder } = this.options;
    return this.whileWaiting(async () => (await context.requestConfirmation?.(name, args, always, folder)) ?? null);
  }

  /** null, too, when nothing is answered any more. */
  private async whileWaiting<T>(ask: () => Promise<T | null>): Promise<T | null> {
    const goOn = this.options.onWait();
    try {
      // The question itself isn't cancelled by drain(); its late result is just no longer waited
      // for.
      return await Promise.race([ask(), this.drained]);
    } finally {
      if (!this.isDrained) goOn();
    }
  }

  /** The second in a row ends what the CLI is about. */
  private denial(): JsonRecord {
    this.denials++;
    // The count has already gone up here: the first denial gives 1 and no interrupt, the second
    // gives 2 and interrupts.
    return { behavior: 'deny', message: DENIED, interrupt: this.isTurnedDown };
  }

  private answer({ requestId, toolUseId }: PermissionRequest, payload: JsonRecord): void {
    const response = { ...payload, toolUseID: toolUseId };
    this.options.write({
      type: 'control_response',
      response: { subtype: 'success', request_id: requestId, response },
    });
  }
}
