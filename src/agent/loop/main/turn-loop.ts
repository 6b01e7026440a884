import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import { SHORT_CONTEXT } from '../../../chat/models/shared/model-error';
import type { ModelReply } from '../../../chat/models/shared/reply-reader';
import { wireToolCall } from '../../../chat/models/shared/tool-calls';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { ChatMessage, ToolCall } from '../../shared/messages';
import type { ToolRegistry } from '../../tools/main/registry';
import { RunEnd } from '../../tools/main/run-end';
import type { ApiTool } from '../../tools/main/tool';
import { mayOnlyAnnounce } from './announcing';
import type { Conversation } from './conversation';
import { ContextTooLong, ContextUnfit, type MainModel } from './main-model';
import type { ToolCalls } from './tool-calls';

const MAX_CUT_REPLIES = 5;
const MAX_FAILED_TURNS = 5;
const TOO_LONG =
  '刚才的回复太长，中途被截断了，其中的工具调用都没有执行。写文件时请分成几次、每次少写一些；如果那是最后的回答，请重新给一份完整但更短的，因为用户只看得到最后一条回复。';
const LEFT_OUT = '模型服务不肯看其中的一部分内容，这一部分没有给它看。';
const UNSENT =
  '内容太长，这个模型一次读不完，所以没有发出去。把长的那段存成文件放进工作区，我可以分段读；也可以换一个能读更长内容的模型。';
const NOTHING_CALLED =
  '刚才的回复没有调用工具：用户只会看到这段话，别的什么也没有发生。该由你动手的事，现在就接着做；已经说完了，或者在等用户回话，就只回「就这样」。';
const EMPTY = '刚才的回复是空的。请继续：调用工具，或者给出回答。';

const refused = (error: unknown): RunEnd => new RunEnd(inWords(errorMessage(error)), 'refused');

interface TurnLoopOptions {
  conversation: Conversation;
  model: MainModel;
  registry: ToolRegistry;
  calls: ToolCalls;
  send(event: AgentProgressEvent): void;
  /** Hears the list whenever an interrupted task should go on from it. */
  save(messages: readonly ChatMessage[], isTurnFinished: boolean): void;
  /** What has changed around the run since the last turn, for the model; "" for nothing. */
  news(): Promise<string>;
  /** A text of the model for the user's eyes. */
  reveal(text: string): string;
  /** Whether sub-agents are at work, or have ended, whose results nobody has got yet. */
  hasLateResults(): boolean;
  /** Waits until they have all ended. */
  lateResults(): Promise<string>;
  /** An answer that isn't the last word: nobody waits for sub-agents to read it. */
  tell(answer: string): void;
  maxTurns: number;
  signal: AbortSignal;
}

/** Model turns and tool calls until there is an answer. */
export class TurnLoop {
  turns = 0;
  /** What the model said last, be it an answer or not. */
  lastText = '';
  private cutReplies = 0;
  private failedTurns = 0;
  private wasEmpty = false;
  /** A reply after which the model was asked whether that was all. */
  private announced = '';

  constructor(private readonly options: TurnLoopOptions) {}

  /** The model's answer. Rejects with words for the user. */
  async run(): Promise<string> {
    const { hasLateResults, lateResults, tell, maxTurns } = this.options;
    for (;;) {
      const answer = await this.turn();
      if (answer === null) continue;
      if (!hasLateResults()) return answer;
      tell(answer);
      const late = await lateResults();
      this.finishTurn([{ role: 'system', content: late }]);
      // Without a turn left to put them into words they are told as they are.
      if (this.turns >= maxTurns) return late;
    }
  }

  private async turn(): Promise<string | null> {
    const { send, maxTurns, registry, conversation, news } = this.options;
    if (this.turns >= maxTurns) throw new RunEnd('本次任务的轮数已用完', 'paused');
    send({ type: 'turn_start', turns: ++this.turns, maxTurns });
    // Whatever has changed a file since, nobody told the registry.
    registry.clearCache();
    const told = await news();
    await conversation.settled();
    if (told) conversation.add({ role: 'system', content: told });
    await conversation.fit(this.tools);

    const reply = await this.ask();
    if (reply.isCut) return this.takeCutReply(reply);
    this.cutReplies = 0;
    if (reply.calls.length > 0) return this.takeCalls(reply);
    return this.takeAnswer(reply);
  }

  private get tools(): ApiTool[] {
    const { registry, conversation } = this.options;
    return registry.getAllAPIFormat(conversation.isTight);
  }

  private async ask(): Promise<ModelReply> {
    const { send, model, conversation, registry, reveal, signal } = this.options;
    send({ type: 'api_call', turns: this.turns, model: model.name });
    for (;;) {
      try {
        const reply = await model.ask(conversation.messages, this.tools, signal);
        await conversation.settled();
        this.lastText = reply.text || this.lastText;
        if (reply.thinking) send({ type: 'thinking', message: reveal(reply.thinking) });
        return reply;
      } catch (error) {
        signal.throwIfAborted();
        if (error instanceof RunEnd) throw error;
        if (error instanceof ContextUnfit && conversation.dropUnfit()) {
          send({ type: 'notice', message: LEFT_OUT });
          continue;
        }
        if (!(error instanceof ContextTooLong)) {
          // Earlier pictures may have been for another model.
          if (conversation.dropEarlierPictures()) continue;
          throw refused(error);
        }
        if (!(await conversation.fitRefused((isTight) => registry.getAllAPIFormat(isTight))))
          throw conversation.isMostlyAsked || !error.message.startsWith(SHORT_CONTEXT)
            ? new Error(UNSENT)
            : refused(error);
        if (error.notice) send({ type: 'notice', message: error.notice });
      }
    }
  }

  private takeCutReply({ text }: ModelReply): null {
    if (++this.cutReplies >= MAX_CUT_REPLIES) throw new RunEnd('模型的回复总是太长，写不完', 'paused');
    this.options.model.allowLongReplies();
    return this.goOn(text, TOO_LONG);
  }

  private takeAnswer({ text, thinking }: ModelReply): string | null {
    const answer = text || (this.wasEmpty ? thinking : '');
    if (!answer && this.wasEmpty) throw new RunEnd('模型没有给出回答', 'paused');
    this.wasEmpty = !answer;
    if (!answer) return this.goOn('', EMPTY);
    const { conversation, maxTurns } = this.options;
    const hasCalled = conversation.messages.some(({ role }) => role === 'tool');
    if (!this.announced && this.turns < maxTurns && mayOnlyAnnounce(answer, hasCalled)) {
      this.announced = answer;
      return this.goOn(answer, NOTHING_CALLED);
    }
    // Whoever has nothing to add says that in a word.
    const whole = answer.length < this.announced.length ? this.announced : answer;
    this.finishTurn([{ role: 'assistant', content: whole }]);
    return whole;
  }

  private async takeCalls(reply: ModelReply): Promise<null> {
    const { calls, conversation, save } = this.options;
    this.wasEmpty = false;
    this.announced = '';
    const tool_calls = reply.calls.map(wireToolCall) as unknown as ToolCall[];
    const asked: ChatMessage = { role: 'assistant', content: reply.text, ...reply.thinkingFields, tool_calls };
    const offered = new Set(this.tools.map((tool) => tool.function.name));
    const { answers, allFailed } = await calls.run(reply.calls, offered, (expected) =>
      save([...conversation.messages, asked, ...expected], false),
    );
    await conversation.settled();
    this.finishTurn([asked, ...answers]);
    this.failedTurns = allFailed ? this.failedTurns + 1 : 0;
    if (this.failedTurns >= MAX_FAILED_TURNS) throw new RunEnd('工具一连几轮都没能成功，先停在这里', 'paused');
    return null;
  }

  /** Tells the model why its reply was no use. */
  private goOn(said: string, why: string): null {
    const reply: ChatMessage[] = said ? [{ role: 'assistant', content: said }] : [];
    this.finishTurn([...reply, { role: 'system', content: why }]);
    return null;
  }

  private finishTurn(messages: ChatMessage[]): void {
    this.options.conversation.add(...messages);
    this.options.save(this.options.conversation.messages, true);
  }
}
