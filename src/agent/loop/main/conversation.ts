import { recordOf } from '../../../base/data/shared/objects';
import { asText, cutText } from '../../../base/data/shared/text';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { ApiTool } from '../../tools/main/tool';
import { type ChatMessage, COMPACTED, callsOf, remembered } from '../shared/messages';
import { estimateTokensTextOnly, extractContentText } from '../shared/token-estimate';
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
const WITHOUT_SUMMARY = '更早的对话没能整理成摘要，已经省略。需要时请重新查看文件和结果。';
const UNFIT_RESULTS =
  '模型服务不肯看这一轮的工具结果，所以都没有给你看。换个来源，或者一次只看一样；看不到的照实告诉用户。';
const UNFIT_TALK = '模型服务不肯看更早的对话，所以没有给你看。用户提到它时照实说。';
const MIN_RESULT = 200; // characters that a cut result keeps
/** The share of the list's limit that one text may take, and what is left of it where even less doesn't fit. */
const LONGEST = 0.5;
const SHORTEST = 0.01;
/** A text is cut a little shorter than it must be: estimates differ from place to place. */
const MARGIN = 0.9;
const tooLongAsGiven = (count: number): string =>
  `有一段内容太长，这个模型一次读不完：只带上了开头和结尾，中间省略了约 ${count} 字。要看全文的话，把它存成文件放进工作区，我可以分段读。`;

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
  /** Message 0 as it would be built now, and whether the present one says something else. */
  prompt: { build(): Promise<string>; isStale(): boolean };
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
  /** Characters that are missing of what the user has asked this task for, and nobody has told. */
  private leftOut = 0;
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
    const system: ChatMessage = { role: 'system', content: await this.options.prompt.build() };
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

  /** Shortens a list that has become too long for the model; step by step, so that little is lost. */
  async fit(tools: readonly ApiTool[]): Promise<void> {
    this.toolTokens = estimateTokensTextOnly([{ content: JSON.stringify(tools) }]);
    const limit = Math.floor(this.window * FULL) - this.toolTokens;
    // A summary of all the others would make no room for it.
    this.shortenTexts(limit * LONGEST);
    const cleared = withoutOldResults(this.list, limit);
    if (cleared) this.replace([...cleared], '旧的工具结果已清理');
    if (tokensOf(this.list) >= limit) await this.compact('对话快要超出模型的上下文');
    const shorter = withShorterResults(this.list, limit);
    if (tokensOf(shorter) < tokensOf(this.list)) this.replace(shorter, '最长的工具结果已缩短');
    for (let share = LONGEST / 2; tokensOf(this.list) >= limit && share > SHORTEST; share /= 2)
      this.shortenTexts(limit * share);
  }

  /** What to tell the user of texts that no longer go out whole, once; "" for nothing. */
  takeLoss(): string {
    const count = this.leftOut;
    this.leftOut = 0;
    return count > 0 ? tooLongAsGiven(count) : '';
  }

  private shortenTexts(maxTokens: number): void {
    this.list = this.list.map((message, place) => {
      const text = place > 0 && message.role !== 'tool' && callsOf(message).length === 0 ? longestText(message) : '';
      const tokens = estimateTokensTextOnly([{ content: text }]);
      if (tokens <= maxTokens) return message;
      const kept = Math.floor(((text.length * maxTokens) / tokens) * MARGIN);
      if (message.isTask) this.leftOut += text.length - kept;
      return withText(message, middleOut(text, kept));
    });
  }

  /** The service takes less than its model's name promises. False: the list can't be made any shorter. */
  async fitRefused(tools: readonly ApiTool[]): Promise<boolean> {
    const sent = tokensOf(this.list);
    this.window = Math.floor((sent + this.toolTokens) * 0.8);
    await this.fit(tools);
    return tokensOf(this.list) < sent;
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
    const { systemMsg, old, recent, prefix } = isStale
      ? { prefix: [], ...splitMessagesForRefresh(this.list) }
      : splitMessagesForCompress(this.list);
    if (old.length === 0 && !isStale) return;
    send({ type: 'compress_start', reason });
    const summary = old.length > 0 ? [summaryMessage(await summarize(old)), ...old.filter(({ isTask }) => isTask)] : [];
    const first: ChatMessage = isStale ? { role: 'system', content: await prompt.build() } : systemMsg!;
    this.generation++;
    this.replace(withoutOrphans([first, ...prefix, ...summary, ...recent]), reason);
  }

  private replace(list: ChatMessage[], message: string): void {
    this.list = list;
    this.compressCount++;
    this.options.send({ type: 'auto_compress', message, ...this.usage });
  }
}

const summaryMessage = (summary: string | null): ChatMessage => ({
  role: 'system',
  content: `${COMPACTED}\n${summary ?? WITHOUT_SUMMARY}`,
});

const textsOf = ({ content }: ChatMessage): string[] =>
  Array.isArray(content) ? content.map((block) => asText(recordOf(block).text)) : [asText(content)];

const longestText = (message: ChatMessage): string =>
  textsOf(message).reduce((longest, text) => (text.length > longest.length ? text : longest));

/** With another text in the place of its longest one. */
function withText(message: ChatMessage, text: string): ChatMessage {
  const { content } = message;
  if (!Array.isArray(content)) return { ...message, content: text };
  const longest = longestText(message);
  return {
    ...message,
    content: content.map((block) => (recordOf(block).text === longest ? { ...block, text } : block)),
  };
}

function middleOut(text: string, kept: number): string {
  const half = Math.floor(kept / 2);
  return `${cutText(text, half)}\n……（中间省略了 ${text.length - 2 * half} 字）……\n${text.slice(-half)}`;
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
    const room = limit - tokensOf(cleared.messages);
    if (cleared.changed && room >= Math.max(tokensOf(sentAnew), limit * MIN_ROOM)) return cleared.messages;
  }
  return null;
}

function withShorterResults(messages: readonly ChatMessage[], limit: number): ChatMessage[] {
  const list = [...messages];
  while (tokensOf(list) >= limit) {
    const results = list.map(({ role, content }) => (role === 'tool' ? String(content).length : 0));
    const longest = results.indexOf(Math.max(...results));
    if (results[longest]! <= MIN_RESULT * 2) break;
    const content = String(list[longest]!.content);
    list[longest] = { ...list[longest]!, content: cutText(content, content.length / 2, '……（后面的已省略）') };
  }
  return list;
}
