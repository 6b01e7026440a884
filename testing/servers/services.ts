/*
 * Plays the chat services of several providers, each with its own rules for what a request may
 * contain. A table holds, by provider id, which bodies are refused, when the service thinks and
 * how its reply is reshaped; service() turns one entry into a script. A body meets the refusals
 * first, then the decision on thinking, then the reshaping. The caller's answer function runs only
 * if no rule refused the body and thinking left room for a reply.
 */
import { recordOf } from '../../src/base/data/shared/objects';
import type { Answer, ModelRequest, Reply, Script } from './chat-model';
import { REFUSALS, type Refusal } from './picky-model';

type Body = ModelRequest['body'];

/** A provider's service, as its documents describe it. */
interface Service {
  model: string;
  /**
   * Tried in order; the first rule that returns something truthy decides the answer.
   */
  refuses?: readonly { refuses: Refusal['refuses']; says: Answer }[];
  /** Whether it thinks before it answers. */
  thinks?(body: Body): boolean;
  /** How its replies differ from those of the others. */
  reply?(reply: Reply): Reply;
}

const refused = (message: string, status = 400, more = {}): Answer => ({
  status,
  body: { error: { message, ...more } },
});
/**
 * A missing type becomes the text 'undefined', which unlessOff counts as thinking; only an
 * explicit 'disabled' turns it off.
 */
const typed = ({ thinking }: Body): string => String(recordOf(thinking).type);
const unlessOff = (body: Body): boolean => typed(body) !== 'disabled';
const withoutThoughts = REFUSALS['calls without thoughts'].refuses;

const DEEPSEEK = ['deepseek-flash', 'deepseek-v4-flash', 'deepseek-v4-pro'];
/** Neither knows the field; both want an effort in its place. */
const noThinking = { refuses: (body: Body) => body.thinking, says: refused('unknown field `thinking`') };

/** By the ids of the provider table. */
export const SERVICES: Record<string, Service> = {
  deepseek: {
    model: 'deepseek-flash',
    thinks: unlessOff,
    refuses: [
      {
        refuses: ({ model }) => !DEEPSEEK.includes(model),
        says: refused(`The supported API model names are ${DEEPSEEK.join(', ')}, but you passed another.`),
      },
      {
        // Missing thoughts matter only while thinking is on, so the same messages pass once the
        // type is 'disabled'.
        refuses: (body) => unlessOff(body) && withoutThoughts(body),
        says: refused('The `reasoning_content` in the thinking mode must be passed back to the API.'),
      },
    ],
  },
  qianwen: {
    model: 'qwen3.5-plus',
    thinks: ({ enable_thinking }) => enable_thinking !== false,
    refuses: [
      {
        // An absent enable_thinking counts as on: a body with neither field is refused, while
        // enable_thinking false passes without a stream.
        refuses: ({ stream, enable_thinking }) => !stream && enable_thinking !== false,
        says: refused('parameter.enable_thinking must be set to false for non-streaming calls'),
      },
    ],
  },
  zhipu: {
    model: 'glm-5.3',
    thinks: ({ reasoning_effort }) => reasoning_effort !== 'low',
    refuses: [
      {
        refuses: (body) => !unlessOff(body),
        says: refused(
          'This model always engages in thinking and cannot be disabled; please use low, high, or max.',
          400,
          { code: '1210' },
        ),
      },
    ],
  },
  kimi: {
    model: 'kimi-k3',
    thinks: unlessOff,
    refuses: [
      { refuses: REFUSALS['a temperature'].refuses, says: refused(REFUSALS['a temperature'].says[0] as string) },
      {
        refuses: (body) => unlessOff(body) && withoutThoughts(body),
        says: refused('thinking is enabled but reasoning_content is missing in assistant tool call message at index 2'),
      },
    ],
  },
  doubao: { model: 'doubao-seed-2', thinks: unlessOff },
  kimi_coding: {
    model: 'kimi-for-coding',
    refuses: [
      {
        refuses: () => true,
        says: refused(
          'Kimi For Coding is currently only available for Coding Agents such as Kimi CLI, Claude Code, Roo Code.',
          403,
          { type: 'access_terminated_error' },
        ),
      },
    ],
  },
  ark_agentplan: { model: 'ark-code-latest', refuses: [noThinking] },
  ark_codingplan: { model: 'ark-code-latest', refuses: [noThinking] },
  tencent_tokenplan: { model: 'tc-code-latest' },
  opencode_go: { model: 'deepseek-v4-flash' },
  minimax: {
    model: 'MiniMax-M3',
    thinks: () => true,
    // Moves the thoughts into the first text: thinking ['想'] with text ['好'] becomes text
    // ['<think>想</think>', '好'], and no thinking field remains.
    reply: ({ thinking = [], text = [], ...reply }) => ({
      ...reply,
      text: [`<think>${thinking.join('')}</think>`, ...text],
      isRepeated: true,
    }),
  },
  ollama: { model: 'qwen3' },
  mimo: {
    model: 'mimo-v2.6-pro',
    refuses: [{ refuses: REFUSALS['an empty text'].refuses, says: refused('Param Incorrect: `text` is not set') }],
  },
  stepfun: { model: 'step-5' },
};

/** Answers as a provider's service would. What it thinks counts as a part of the reply, and may use up all of it. */
export const service =
  (id: string, answer: (body: Body) => Reply): Script =>
  ({ body }) => {
    // An id that isn't in the table throws here, at the first request, not when the script is
    // made.
    const { refuses = [], thinks, reply = (whole) => whole } = SERVICES[id]!;
    const refusal = refuses.find((rule) => rule.refuses(body));
    if (refusal) return refusal.says;
    if (!thinks?.(body)) return reply(answer(body));
    // Without max_tokens the limit counts as 32768. At 4095 the thoughts use it up, so answer
    // isn't called and the reply stops with 'length'; at 4096 the answer follows, and any thinking
    // it brings replaces the '想' spread before it.
    const isShort = Number(body.max_tokens ?? 32_768) < 4096;
    return reply(isShort ? { thinking: ['想'], stopReason: 'length' } : { thinking: ['想'], ...answer(body) });
  };
