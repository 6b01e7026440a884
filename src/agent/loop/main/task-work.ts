/*
 * Builds the parts of a single task run and joins them by callbacks: model, prompt, conversation,
 * tool calls and turn loop, plus archive and memory if there is a sessions directory. The
 * constructor only wires them; `answer` does the run, from masking the prompt through loading
 * earlier messages to starting the loop. While it runs, the loop comes back here to save, to fetch
 * news and late results, and to tell the answer. Prompts, earlier talk and tool results go through
 * `secrets` on their way to the model, so the conversation holds tokens where the user's event
 * gets plain text.
 */
import type { JsonRecord } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { modelCalled } from '../../../chat/models/main/model-called';
import { contextWindow } from '../../../chat/models/shared/context-window';
import { ModelClient } from '../../../chat/models/shared/model-client';
import { SHORT_CONTEXT } from '../../../chat/models/shared/model-error';
import { shortContextNotice } from '../../../chat/models/shared/short-context';
import type { MainContext } from '../../../shell/start/main/context';
import { SessionArchive } from '../../main/archive';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { ChatMessage } from '../../shared/messages';
import type { ToolContext } from '../../tools/main/context';
import type { AgentRuntimeOptions } from '../../tools/main/runtime';
import { Conversation } from './conversation';
import type { ProgressEvents } from './events';
import { MainModel } from './main-model';
import { maskedResult } from './masked-result';
import { MemoryWork, memoryDirOf } from './memory-work';
import { answerIn, contentOf, earlierMessages, type History, type Images, isNewPrompt, promptMessage } from './opening';
import { Prompt } from './prompt';
import type { Secrets } from './secrets';
import { summarize } from './summary';
import { type Admission, holds, INTERRUPTED, type PlaceInReply, ToolCalls } from './tool-calls';
import { TurnLoop } from './turn-loop';
import { TokenCount, type UtilityCost, utilityUsage } from './usage';

const UNNAMED_TASK = 'unknown_task';

const toolsLeftOut = (count: number): string =>
  `这家模型服务收不下全部工具，有 ${count} 个 MCP 工具这次用不了。关掉用不着的 MCP 服务，就能给别的腾出位置。`;

interface TaskWorkOptions {
  context: MainContext;
  options: AgentRuntimeOptions;
  toolContext: ToolContext;
  events: ProgressEvents;
  secrets: Secrets;
  fetch: typeof globalThis.fetch;
  admit(name: string, args: JsonRecord, place: PlaceInReply): Promise<Admission>;
  maxTurns: number;
  signal: AbortSignal;
}

/** Commands and sub-agents may take long: what changes meanwhile is as likely the user's doing, and is told. */
function mayChangePrompt(tool: string): boolean {
  const meta = getToolMeta(tool);
  // A tool without metadata has no category and counts as changing nothing.
  return !meta?.parallelSafe && ['write', 'delete', 'memory', 'appdata'].includes(meta?.category ?? '');
}

/** What one run knows and does on its way to an answer. */
export class TaskWork {
  readonly archive: SessionArchive | null;
  readonly conversation: Conversation;
  readonly calls: ToolCalls;
  readonly loop: TurnLoop;
  readonly memory: MemoryWork | null;
  readonly prompt: Prompt;
  private readonly archiveId: string;
  /** Also those that the task had before it was interrupted. */
  private finishedTurns: number;

  constructor(private readonly parts: TaskWorkOptions) {
    const { context, options, toolContext, events, secrets, fetch, maxTurns, signal } = parts;
    const { apiConfig, resume, sessionsDir, startMessageId, toolRegistry: registry } = options;
    const { send } = events;
    // A resumed task goes on under its old id, so its record continues.
    this.archiveId = resume?.taskId ?? startMessageId ?? UNNAMED_TASK;
    this.finishedTurns = resume?.turns ?? 0;
    this.archive = sessionsDir ? new SessionArchive(sessionsDir, this.archiveId, context.log, context.now) : null;

    // The model comes first because its name decides the conversation's window. Its callbacks use
    // `this.conversation` and `this.loop`, which don't exist yet: they must not be called before
    // the constructor is done.
    const model = this.makeModel();
    this.prompt = this.makePrompt();
    this.conversation = new Conversation({
      window: contextWindow(model.name),
      prompt: { build: (isTight) => secrets.mask(this.prompt.build(isTight)), isStale: () => this.prompt.isStale },
      summarize: (old) => summarize(old, apiConfig, { fetch, signal, book: this.bookUtility }),
      send,
    });
    // Must follow the conversation, which `makeMemory` hands over as a value and not through a
    // callback.
    this.memory = sessionsDir ? this.makeMemory(sessionsDir) : null;
    this.calls = new ToolCalls({
      registry,
      toolContext,
      send,
      signal,
      // Goes through the wrapper below, not straight to `parts.admit`; otherwise the prompt would
      // take the task's own changes for someone else's.
      admit: (...call) => this.admit(...call),
      knows: (text) => this.conversation.messages.some(holds(text)),
      mask: (result) => maskedResult(result, (part) => secrets.maskFields(part)),
    });
    this.loop = new TurnLoop({
      conversation: this.conversation,
      model,
      registry,
      calls: this.calls,
      send,
      maxTurns,
      signal,
      save: (messages, isTurnFinished) => this.save(messages, isTurnFinished),
      news: () => secrets.mask(this.prompt.takeChanges()),
      reveal: (text) => secrets.reveal(text),
      hasLateResults: () => (options.subAgentPool?.unclaimed() ?? []).length > 0,
      lateResults: () => this.lateResults(),
      // Revealed for this event alone: the loop's own answer keeps its tokens.
      tell: (answer) =>
        send({
          type: 'answer',
          message: secrets.reveal(answer),
          turns: this.loop.turns,
          work: this.calls.deeds.outcome,
        }),
    });
  }

  private makeModel(): MainModel {
    const { options, events, fetch } = this.parts;
    const tokens = new TokenCount();
    return new MainModel({
      apiConfig: options.apiConfig,
      client: new ModelClient({
        fetch,
        book: (endpoint, usage) => {
          modelCalled.emit(endpoint, usage);
          // One event carries both the token count, which goes on over all calls of this client,
          // and how full the conversation is.
          events.send({ ...tokens.add(endpoint, usage), ...this.conversation.usage });
        },
      }),
      events: {
        onText: (piece) => events.stream('thinking_delta', piece),
        onThinking: (piece) => events.stream('reasoning_delta', piece),
        onSilence: (silence) => events.send({ type: 'api_waiting', ...silence, turns: this.loop.turns }),
        onBroken: () => events.drop(),
        onToolsLeftOut: (count) => events.send({ type: 'notice', message: toolsLeftOut(count) }),
      },
    });
  }

  private makePrompt(): Prompt {
    const { context, options } = this.parts;
    return new Prompt({
      context,
      workDir: options.workDir,
      hiddenSkills: options.hiddenSkills ?? [],
      systemPrompt: options.systemPrompt ?? '',
      isSubAgent: options.parent !== undefined,
      headless: options.headlessAutoDeny === true,
      prefersClaudeCode: options.forceClaudeCode === true && options.hasClaudeCode === true,
      offers: (tool) => options.toolRegistry.offers(tool),
    });
  }

  private makeMemory(sessionsDir: string): MemoryWork {
    const { context, options, fetch } = this.parts;
    return new MemoryWork({
      call: { memoryDir: memoryDirOf(context), apiConfig: options.apiConfig, fetch },
      sessionsDir,
      conversation: this.conversation,
      sessionId: options.sessionId ?? null,
      workDir: options.workDir,
      now: context.now,
      log: context.log,
      book: this.bookUtility,
      watchOwnChanges: () => this.prompt.watchOwnChanges(),
    });
  }

  /** The model's answer to a prompt, as the model gave it. Rejects with words for the user. */
  async answer(asked: string, history: History, images: Images): Promise<string> {
    const { options, secrets } = this.parts;
    const { workDir, resume, sessionId = null, apiConfig } = options;
    // Must come before anything is masked. With [[SEC:0007]] in the history, the counter stands at
    // 7 or more before `start` masks the prompt, so a new token can't take a number that already
    // means something else.
    secrets.take([asked, ...(resume?.messages ?? history).map((message) => JSON.stringify(message))].join('\n'));
    const prompt = await this.start(asked);
    // A resumed task's messages are taken over as they are, except the first. Those of a new task
    // are masked one by one, and their images stay with them.
    const earlier = resume
      ? (resume.messages.slice(1) as ChatMessage[])
      : await Promise.all(
          earlierMessages(history, asked).map(async ({ role, content, images }) => ({
            role,
            content: contentOf(await secrets.mask(content), images),
          })),
        );
    await this.conversation.begin(earlier);
    // The record of a resumed task keeps the prompt it began with, even if the user now wrote
    // another.
    this.archive?.begin(
      { taskId: this.archiveId, prompt: resume?.prompt ?? prompt, workDir, sessionId, model: apiConfig.model },
      resume !== null && resume !== undefined,
    );
    // A new task always gets its prompt. A resumed one has it among its messages and gets only one
    // that is really new.
    if (!resume) this.conversation.add(promptMessage(prompt, images));
    else if (isNewPrompt(prompt, resume.prompt, earlier)) {
      this.conversation.add(promptMessage(prompt, images));
      // Saved at once, so that an interruption before the first turn ends doesn't lose the new
      // prompt. `false` keeps the turn count as it is.
      this.save(this.conversation.messages, false);
    }
    // If the messages already hold an answer, the loop isn't started.
    return answerIn(this.conversation.messages) ?? (await this.loop.run());
  }

  /** Tells that the run begins, and gives the prompt as the model may see it. */
  private async start(asked: string): Promise<string> {
    const { options, secrets, events } = this.parts;
    const { workDir, apiConfig, startMessageId } = options;
    const start = { type: 'start', ...(startMessageId && { taskId: startMessageId }), turns: 0 } as const;
    const { text, isFinal } = await secrets.preview(asked);
    const model = apiConfig.model;
    // Sent before the user can be asked about a rule, so the start is seen before any question.
    // The event has two forms: one with the prompt as typed, one with the text from the preview.
    events.send({ ...start, model, workDir, prompt: asked }, { ...start, model, workDir, prompt: text });
    // A preview that isn't final was only redacted for the event. The typed text is masked now,
    // and this is where the question may come up.
    return isFinal ? text : secrets.mask(asked);
  }

  /**
   * A field and not a method, because it is passed on bare as `book` and would lose `this`. Fields
   * are set before the constructor's body runs, so it can be used there.
   */
  readonly bookUtility = (cost: UtilityCost): void => {
    const event = utilityUsage(cost);
    if (event) this.parts.events.send(event);
    const { error = '', model = '' } = cost;
    // A notice is sent only if the error begins with SHORT_CONTEXT and there is a text for this
    // model.
    const message = error.startsWith(SHORT_CONTEXT) && shortContextNotice(model);
    if (message) this.parts.events.send({ type: 'notice', message });
  };

  private async admit(name: string, args: JsonRecord, place: PlaceInReply): Promise<Admission> {
    const admission = await this.parts.admit(name, args, place);
    // An admission with `instead` is passed on untouched, without watching for changes.
    if ('instead' in admission || !mayChangePrompt(name)) return admission;
    const accept = this.prompt.watchOwnChanges();
    // The watch lasts from admission to release. `accept` runs first, so the changes are taken as
    // the task's own before the admission is given back.
    const release = (): void => {
      accept();
      admission.release();
    };
    return { ...admission, release };
  }

  private save(messages: readonly ChatMessage[], isTurnFinished: boolean): void {
    // Counts on from the interrupted run: resumed with 7 turns, the first finished turn is saved
    // as 8. A save in the middle of a turn leaves the number alone.
    if (isTurnFinished) this.finishedTurns++;
    if (isTurnFinished) this.memory?.turnFinished(this.loop.turns);
    const open = this.parts.options.subAgentPool?.unclaimed() ?? [];
    const tasks = open.map(({ task }) => `- ${cutText(task.prompt, 200, '……')}`).join('\n');
    // Goes into the archive only, not into the conversation: whoever resumes from the record
    // learns which sub-tasks were still open, while the running model doesn't see the note.
    const note: ChatMessage[] = tasks ? [{ role: 'system', content: `这些后台子任务${INTERRUPTED}：\n${tasks}` }] : [];
    this.archive?.turn(this.finishedTurns, [...messages, ...note]);
  }

  private async lateResults(): Promise<string> {
    const results = (await this.parts.options.subAgentPool?.takeUnclaimed()) ?? [];
    // An empty result falls back to the error, and an empty error to a fixed text, so each
    // sub-task is reported with something.
    const texts = results.map(
      ({ task, result }) => `### ${cutText(task.prompt, 200, '……')}\n${result.result || result.error || '没有汇报'}`,
    );
    // Without a pool or open results this is an empty string, not a heading with nothing below it.
    return texts.length > 0 ? `后台的子任务都结束了，结果如下：\n\n${texts.join('\n\n')}` : '';
  }
}
