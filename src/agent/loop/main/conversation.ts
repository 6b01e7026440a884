import { parseJson, recordOf } from '../../../base/data/shared/objects';
import { asText, cutText } from '../../../base/data/shared/text';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import { getToolMeta, ownToolName } from '../../security/shared/tool-meta';
import { type ChatMessage, COMPACTED, callsOf, remembered } from '../../shared/messages';
import { estimateTokensTextOnly, extractContentText } from '../../shared/token-estimate';
import type { ApiTool } from '../../tools/main/tool';
import {
  buildMicrocompactThreshold,
  microcompactMessages,
  splitMessagesForCompress,
  splitMessagesForRefresh,
  toolCallGroups,
} from './cache-compact';
import { THINKING_FIELDS } from './wire';

/** The share of the model's window from which on the list is shortened. */
const FULL = 0.8;
/** The share of the list's limit that must be free once old results are cleared. */
const MIN_ROOM = 0.25;
const KEPT_RESULTS = 5; // replies with their calls
const MIN_KEPT_RESULTS = 2;
/** Characters of a result that was read for what it says: it goes only into a summary. */
const READ_AT_LENGTH = 4000;
/** How many messages at the beginning and at the end a summary leaves as they are. The first that leave room count. */
const KEPT = [
  [2, 4],
  [2, 1],
  [0, 1],
] as const;
const withoutSummary = (files: string): string =>
  `更早的对话没能整理成摘要，只留下了用户说过的话和给他的回复${files && `。这期间写过的文件：${files}`}。别的需要时，请重新查看文件和结果。`;
const UNFIT_RESULTS =
  '模型服务不肯看这一轮的工具结果，所以都没有给你看。换个来源，或者一次只看一样；看不到的照实告诉用户。';
const UNFIT_TALK = '模型服务不肯看更早的对话，所以没有给你看。用户提到它时照实说。';
const MIN_TEXT = 200; // characters that a cut text keeps
const CUT_SHORT = '……（一次放不下这么多，后面的省略了：请分开读，一次只读一样）';

/** Arguments and thoughts go to the model, too, and can be as long as files. */
const messageTokens = remembered((message) => {
  const calls = callsOf(message);
  const thoughts = calls.length > 0 ? THINKING_FIELDS.map((field) => message[field]) : [];
  const more = [...calls.map((call) => call.function.arguments), ...thoughts].filter(Boolean);
  return estimateTokensTextOnly([message, ...more.map((content) => ({ content }))]);
});

const tokensOf = (messages: readonly ChatMessage[]): number =>
  messages.reduce((sum, message) => sum + messageTokens(message), 0);

interface ConversationOptions {
  /** Tokens that the model takes in. */
  window: number;
  /** Message 0 as it would be built now, and whether the present one says something else. `isTight`: without memories. */
  prompt: { build(isTight: boolean): Promise<string>; isStale(): boolean };
  /** null: there is no summary to be had. */
  summarize(old: readonly ChatMessage[]): Promise<string | null>;
  send(event: AgentProgressEvent): void;
}

/** A task's message list. It is only added to, but for the moments when it has become too long for the model. */
export class Conversation {
  private list: ChatMessage[] = [];
  private window: number;
  private changing: Promise<unknown> = Promise.resolve();
  private compressCount = 0;
  private toolTokens = 0;
  /** Whether the service itself has said that the list is too long. */
  private isWindowKnown = false;
  /** Whether the model takes in so little that it has to do with fewer tools and without memories. */
  isTight = false;
  /** Grows when messages get other places. */
  generation = 0;

  constructor(private readonly options: ConversationOptions) {
    this.window = options.window;
  }

  get messages(): readonly ChatMessage[] {
    return this.list;
  }

  /** Message 0 is built for this run; the others come from before. */
  async begin(earlier: readonly ChatMessage[]): Promise<void> {
    const system: ChatMessage = { role: 'system', content: await this.options.prompt.build(false) };
    this.list = [system, ...withoutOrphans(earlier)];
  }

  add(...messages: ChatMessage[]): void {
    this.list.push(...messages);
  }

  /** Waits for a change that somebody else has begun. Nothing may be added before. */
  async settled(): Promise<void> {
    await this.changing;
  }

  get usage(): { contextWindow: number; contextUsed: number; contextPct: number; compressCount: number } {
    const contextUsed = tokensOf(this.list) + this.toolTokens;
    const { window: contextWindow, compressCount } = this;
    return { contextWindow, contextUsed, contextPct: Math.round((contextUsed / contextWindow) * 100), compressCount };
  }

  /** Shortens a list that has become too long for the model; step by step, so that little is lost, and nothing of the user's. */
  async fit(tools: readonly ApiTool[]): Promise<void> {
    this.toolTokens = estimateTokensTextOnly([{ content: JSON.stringify(tools) }]);
    const cleared = withoutOldResults(this.list, this.limit);
    if (cleared) this.replace([...cleared], '旧的工具结果已清理');
    if (tokensOf(this.list) >= this.limit) await this.compact('对话快要超出模型的上下文');
    const shorter = withShorterTexts(this.list, this.limit);
    if (shorter) this.replace(shorter, '最长的内容已缩短');
  }

  /** Tokens for the list. A name tells little of a window: what can't be left out is sent until the service refuses it. */
  private get limit(): number {
    const limit = Math.floor(this.window * FULL) - this.toolTokens;
    return this.isWindowKnown ? limit : Math.max(limit, 2 * tokensOf(this.list.filter(isFixed)));
  }

  /** Whether most of the list are the user's own words. */
  get isMostlyAsked(): boolean {
    return 2 * tokensOf(this.list.filter(({ role }) => role === 'user')) > this.usage.contextUsed;
  }

  /**
   * The service takes less than its model's name promises. `offer` gives the tools of a list that is tight or not. False: no
   * less can be sent.
   */
  async fitRefused(offer: (isTight: boolean) => readonly ApiTool[]): Promise<boolean> {
    const sent = this.usage.contextUsed;
    this.window = Math.floor(sent * 0.8);
    this.isWindowKnown = true;
    if (!this.isTight && this.limit < 2 * tokensOf(this.list.filter(isFixed))) {
      this.isTight = true;
      this.list = [{ role: 'system', content: await this.options.prompt.build(true) }, ...this.list.slice(1)];
    }
    await this.fit(offer(this.isTight));
    return this.usage.contextUsed < sent;
  }

  /** Those of earlier tasks become a word. false: there are none. */
  dropEarlierPictures(): boolean {
    const list = this.list.map((message) =>
      Array.isArray(message.content) && !message.isTask
        ? { ...message, content: extractContentText(message.content) }
        : message,
    );
    const hadPictures = list.some((message, place) => message !== this.list[place]);
    this.list = list;
    return hadPictures;
  }

  /**
   * The service refuses to read something of the list: the newest results are left out or, where there are none, what was
   * said before the task. false: both are gone already.
   */
  dropUnfit(): boolean {
    const asked = this.list.findLastIndex((message) => callsOf(message).length > 0);
    const isNews = ({ role, content }: ChatMessage, place: number): boolean =>
      place > asked && role === 'tool' && content !== UNFIT_RESULTS;
    if (this.list.some(isNews)) {
      this.list = this.list.map((message, place) =>
        isNews(message, place) ? { ...message, content: UNFIT_RESULTS } : message,
      );
      return true;
    }
    const task = this.list.findIndex(({ isTask }) => isTask);
    if (this.list.slice(1, task).every(({ content }) => content === UNFIT_TALK)) return false;
    this.generation++;
    this.list = [this.list[0]!, { role: 'system', content: UNFIT_TALK }, ...this.list.slice(task)];
    return true;
  }

  /** Puts a summary in the place of what is old. Without a beginning worth keeping, message 0 is built anew as well. */
  compact(reason: string): Promise<void> {
    const change = this.changing.then(() => this.compactNow(reason));
    this.changing = change.catch(() => {});
    return change;
  }

  private async compactNow(reason: string): Promise<void> {
    const { prompt, summarize, send } = this.options;
    const isStale = prompt.isStale();
    const { systemMsg, old, recent, prefix } = this.split(isStale);
    // The tasks themselves stay word for word.
    if (old.every(({ isTask }) => isTask) && !isStale) return;
    send({ type: 'compress_start', reason });
    const summary = old.length > 0 ? await summarize(old) : null;
    const first: ChatMessage = isStale ? { role: 'system', content: await prompt.build(this.isTight) } : systemMsg!;
    const told = summary ? [compacted(summary), ...old.filter(({ isTask }) => isTask)] : whatWasSaid(old);
    this.generation++;
    this.replace(withoutOrphans([first, ...prefix, ...told, ...recent]), reason);
  }

  private split(isStale: boolean): ReturnType<typeof splitMessagesForCompress> {
    const splits = KEPT.map(([prefix, recent]) =>
      isStale
        ? { prefix: [], ...splitMessagesForRefresh(this.list, recent) }
        : splitMessagesForCompress(this.list, prefix, recent),
    );
    const leavesRoom = ({ prefix, recent }: (typeof splits)[number]): boolean =>
      tokensOf([...prefix, ...recent]) <= this.limit / 2;
    return splits.find(leavesRoom) ?? splits.at(-1)!;
  }

  private replace(list: ChatMessage[], message: string): void {
    this.list = list;
    this.compressCount++;
    this.options.send({ type: 'auto_compress', message, ...this.usage });
  }
}

const isFixed = ({ role }: ChatMessage, place: number): boolean => place === 0 || role === 'user';

const compacted = (text: string): ChatMessage => ({ role: 'system', content: `${COMPACTED}\n${text}` });

/** What stays of old messages that nobody has summed up: earlier summaries, the user's words, the replies to them. */
function whatWasSaid(old: readonly ChatMessage[]): ChatMessage[] {
  if (old.length === 0) return [];
  const isSaid = (message: ChatMessage): boolean =>
    message.role === 'user' ||
    (message.role === 'assistant' && callsOf(message).length === 0) ||
    (message.role === 'system' && String(message.content).startsWith(COMPACTED));
  return [...old.filter(isSaid), compacted(withoutSummary(filesWritten(old).join('、')))];
}

function filesWritten(messages: readonly ChatMessage[]): string[] {
  const hasFailed = ({ role, content }: ChatMessage): boolean =>
    role === 'tool' && recordOf(parseJson(String(content))).success === false;
  const failed = new Set(messages.filter(hasFailed).map(({ tool_call_id }) => tool_call_id));
  const files = messages.flatMap(callsOf).map(({ id, function: { name, arguments: args } }) => {
    const { file_path, path, destination } = recordOf(parseJson(args));
    const isWrite = getToolMeta(ownToolName(name))?.category === 'write' && !failed.has(id);
    return isWrite ? asText(destination ?? file_path ?? path) : '';
  });
  return [...new Set(files.filter(Boolean))];
}

/** Services refuse answers without their call, and calls without an answer. */
export function withoutOrphans(messages: readonly ChatMessage[]): ChatMessage[] {
  const answered = new Set<ChatMessage>();
  for (const { start, end } of toolCallGroups(messages)) {
    const answers = messages.slice(start + 1, end + 1);
    const given = new Set(answers.map((answer) => answer.tool_call_id));
    if (callsOf(messages[start]!).every((call) => given.has(call.id)))
      for (const message of messages.slice(start, end + 1)) answered.add(message);
  }
  return messages.filter(
    (message) => answered.has(message) || (message.role !== 'tool' && callsOf(message).length === 0),
  );
}

/**
 * Providers know the list from the turn before and take less for that, but only up to the first change. So it changes
 * only when as much can follow as is sent anew, with fewer of the newest results if need be; null: it never would.
 */
function withoutOldResults(messages: readonly ChatMessage[], limit: number): readonly ChatMessage[] | null {
  const thresholdTokens = buildMicrocompactThreshold(limit);
  for (let keepGroups = KEPT_RESULTS; keepGroups >= MIN_KEPT_RESULTS; keepGroups--) {
    const cleared = microcompactMessages(messages, { thresholdTokens, estimateTokens: tokensOf, keepGroups });
    const sentAnew = cleared.messages.slice(
      cleared.messages.findIndex((message, place) => message !== messages[place]),
    );
    const isReadAtLength = ({ role, content }: ChatMessage, place: number): boolean =>
      role === 'tool' && content !== cleared.messages[place]!.content && String(content).length >= READ_AT_LENGTH;
    if (messages.some(isReadAtLength)) continue;
    const room = limit - tokensOf(cleared.messages);
    if (cleared.changed && room >= Math.max(tokensOf(sentAnew), limit * MIN_ROOM)) return cleared.messages;
  }
  return null;
}

/** The longest texts are cut, but for the user's own; null: there is no need, or it would be no use. */
function withShorterTexts(messages: readonly ChatMessage[], limit: number): ChatMessage[] | null {
  if (tokensOf(messages) < limit) return null;
  const list = [...messages];
  while (tokensOf(list) >= limit) {
    const lengths = list.map((message, place) =>
      place === 0 || message.role === 'user' ? 0 : String(message.content).length,
    );
    const longest = lengths.indexOf(Math.max(...lengths));
    if (lengths[longest]! <= MIN_TEXT * 2) return null;
    const text = String(list[longest]!.content).replace(CUT_SHORT, '');
    list[longest] = { ...list[longest]!, content: cutText(text, text.length / 2, CUT_SHORT) };
  }
  return list;
}
