import { type JsonRecord, recordsOf } from '../../../base/data/shared/objects';
import { allSaid, BrokenOff, ModelError } from './model-error';
import { adviceForGood, UNFIT } from './refused-for-good';
import {
  anyLength,
  type Change,
  fewerTools,
  fewThoughts,
  longestReply,
  oneByOne,
  optionalFields,
  ownTools,
  plainest,
  shortDescriptions,
  shorterReply,
  strictTurns,
  toolCount,
  withMessages,
  without,
  withPlainSchemas,
  withShortIds,
  withText,
  withThoughts,
  withTypes,
  YES,
} from './request-changes';
import { foldSystem } from './turns';

/** What the next request does without, or with. */
export interface Mend {
  /** Each is tried once. */
  name: string;
  apply: Change;
  /** Holds for this question alone. */
  isPassing?: boolean;
}

interface Refused {
  /** null: the refusal came inside an answer that began well, and may as well be a passing trouble. */
  status: number | null;
  /** All that the service says. */
  words: string;
  /** What could be the names of fields in it, in its order. */
  names: readonly string[];
  sent: JsonRecord;
  /** What was tried already. */
  tried: ReadonlySet<string>;
}

type Row = (refused: Refused) => Mend | null;

const row =
  (name: string, says: RegExp, apply: Change): Row =>
  ({ words }) =>
    says.test(words) ? { name, apply } : null;

const TOO_MANY_TOOLS =
  /\b(?:tools?|functions)\b.{0,80}(?:too (?:long|many)|maximum|at most|up to|exceed|limit|最多|超过|上限)|(?:too many|maximum|at most|up to|limit|最多|超过|上限).{0,40}(?:\btools?\b|\bfunctions\b|工具|函数)|(?:工具|函数).{0,30}(?:最多|超|上限|太多|过多)/is;
const SCHEMA =
  /schema|function_declarations|functions?\.parameters|(?:function|tool) parameters|propert(?:y|ies)\b.{0,60}\btype\b|(?:工具|函数)的?参数/i;
const SYSTEM_ROLE =
  /(?:role|variant|角色).{0,60}\bsystem\b|\bsystem\b.{0,30}(?:role|角色)|(?:system|developer) (?:message|prompt|instruction)s?.{0,40}(?:not|unsupported)|only user and assistant roles|(?:不支持|不允许).{0,10}系统|系统(?:消息|提示|角色).{0,20}(?:不|无)/is;
const ORDER =
  /alternat|交替|顺序|\b(?:order|sequence)\b|\b(?:after|follow\w*|behind|last)\b.{0,60}(?:role|tool|user)|(?:role|tool|user).{0,60}\b(?:after|follow\w*|behind)\b|之后|后面|紧跟|(?:消息|角色)后|\broles? .{0,20}expected|expected.{0,40}\broles?\b/is;
const NO_TEXT =
  /(?:content|text|message|prompt|内容|消息|文本|输入).{0,100}(?:empty|blank|whitespace|null|not set|required|missing|must (?:have|contain)|too short|at least 1|为空|空白|缺少|缺失|必填|必须)|(?:empty|blank|missing|required|at least 1|缺少|未正常接收).{0,60}(?:content|text|message|prompt|内容|消息|文本)/is;
const STREAM = /\b(?:non-?)?stream(?:ing|ed)?\b|流式/i;
/** Not any word of a stream: a broken one is no refusal. */
const NEVER_STREAMED =
  /(?:verified to|cannot|can't|not support\w*|n't support).{0,60}\bstream|\bstream(?:ing)?\b.{0,60}(?:not (?:be )?(?:supported|allowed|available)|unsupported|disabled)|不支持流式/is;
const CALL_ID = /(?:tool|function).?(?:calls?|use)\S{0,10}.?ids?\b/i;
const SEVERAL_CALLS = /(?:single|one|parallel|multiple) (?:tool|function).?calls?|(?:多个|并行).{0,4}(?:工具|函数)/i;
const UNWANTED =
  /unsupported|not (?:be )?(?:supported|permitted|allowed|accepted)|extra|unexpected|unknown|unrecogni[sz]ed|不支持|不允许|多余|未知/i;
const REPLY_LENGTH =
  /max(?:imum)?[ _]?(?:(?:completion|output|total|new|generated)[ _]?)?tokens|(?:output|completion) tokens|output length|in the completion|输出.{0,6}(?:长度|token)/i;
const OTHER_NAME = /instead|deprecated|use \W?max_completion|unsupported param|not supported|改用|请使用/i;
const THINKS_ALWAYS =
  /^(?=.*(?:think|reasoning|思考|推理)).*(?:(?:not|n't) be (?:disabled|turned off|switched off)|always|mandatory|restricted to true|only.{0,30}(?:enabled|thinking)|始终|必须(?:开|启)|(?:不能|无法|不支持|不可|不允许).{0,6}(?:关|禁))/is;
/** Servers on one's own computer tell so of a template or a context, and relays of what another has refused. */
const REFUSED_BEHIND =
  /\broles?\b|template|user query|context (?:size|length|window|shift)|\b400\b|invalid.?(?:request|param|argument)/i;
/** Relays take the price of a reply ahead, if its length is named. */
const PAID_AHEAD = /预扣费/;
const LEAST_TOKENS = 1000; // fewer hold no reply worth having
/** Nothing that another form of the request could mend. */
const FOR_THE_USER = /api.?key|auth|image|图片/i;
const TOO_LONG =
  /context.?(?:length|window|size|shift)|maximum context|input length|request too large|(?:token|length|prompt|input|message).{0,60}(?:exceed|too (?:long|large|many)|longer than)|(?:exceed|too (?:long|large|many)).{0,60}(?:token|length|context)|max_seq_len|no user query|上下文.{0,20}(?:长|超)|(?:长度|token).{0,20}超|(?:prompt|输入|请求|对话).{0,10}[超过太]长/is;

/**
 * What services refuse, and how the next request gets along with it. The first row that fits and changes something
 * counts, so those that look for particular words stand before those that take any.
 */
const REFUSALS: readonly Row[] = [
  row('short descriptions', /\bdescription\b|描述/i, shortDescriptions),
  row('128 tools', TOO_MANY_TOOLS, fewerTools),
  ownToolsAlone(TOO_MANY_TOOLS),
  row('typed schemas', SCHEMA, withTypes),
  row('plain schemas', SCHEMA, withPlainSchemas),
  ownToolsAlone(SCHEMA),
  thoughtsMissed,
  row('no thinking unless streamed', /\benable_thinking\b/, (body) =>
    body.stream || 'enable_thinking' in body ? body : { ...body, enable_thinking: false },
  ),
  row('4096 tokens', /max_tokens.{0,60}(?:required|missing|缺少|必填)/is, (body) => ({ max_tokens: 4096, ...body })),
  row('as few thoughts as can be', THINKS_ALWAYS, fewThoughts),
  affordable,
  otherName,
  // From the longest on: few say clearly how long it may be.
  ...[16_384, 8192, 4096].map((tokens) => row(`at most ${tokens} tokens`, REPLY_LENGTH, shorterReply(tokens))),
  row('a reply of any length', REPLY_LENGTH, anyLength),
  fieldNamed,
  row('no word about thinking', /thinking|思考/i, without('thinking', 'enable_thinking', 'thinking_budget')),
  row('strict turns', ORDER, withMessages(strictTurns)),
  row('no system role', SYSTEM_ROLE, withMessages(foldSystem)),
  row('a blank for no text', NO_TEXT, withMessages(withText(' '))),
  row('a word for no text', NO_TEXT, withMessages(withText(YES))),
  row('one call at a time', SEVERAL_CALLS, withMessages(oneByOne)),
  row('short ids', CALL_ID, withMessages(withShortIds)),
  row('streamed', STREAM, (body) => ({ ...body, stream: true })),
  row('not streamed', NEVER_STREAMED, ({ stream: _, stream_options: _options, ...body }) => body),
  // Some name nothing, such as "API 调用参数有误，请检查文档。".
  ({ status, words }) =>
    status === null || FOR_THE_USER.test(words) || TOO_LONG.test(words) || adviceForGood({ status, body: words })
      ? null
      : { name: 'plainest', apply: plainest },
];

/** The user may switch off the server whose tools are refused: then the others go out again. */
function ownToolsAlone(says: RegExp): Row {
  return ({ words, sent }) => {
    const refused = toolCount(sent);
    const apply: Change = (body) => (toolCount(body) < refused ? body : ownTools(body));
    return says.test(words) ? { name: `own tools instead of ${refused}`, apply } : null;
  };
}

/** Thinking models want back what they thought before a call. Once a service has refused the field, it stays out. */
function thoughtsMissed({ words, names, sent, tried }: Refused): Mend | null {
  if (!names.includes('reasoning_content') || tried.has('without reasoning_content')) return null;
  const calling = recordsOf<JsonRecord>(sent.messages).filter(({ tool_calls }) => tool_calls);
  const came = calling.filter(({ reasoning_content }) => reasoning_content !== undefined).length;
  const isMissed = came === 0 || (came < calling.length && !UNWANTED.test(words));
  return isMissed ? { name: 'thoughts', apply: withThoughts } : null;
}

/** The limit for the reply goes by another name there. */
function otherName({ words, names }: Refused): Mend | null {
  if (!names.includes('max_tokens') || !names.includes('max_completion_tokens') || !OTHER_NAME.test(words)) return null;
  const apply: Change = ({ max_tokens, ...body }) =>
    max_tokens === undefined ? body : { ...body, max_completion_tokens: max_tokens };
  return { name: 'max_completion_tokens', apply };
}

/** Where little credit is left, the longest possible reply has to be paid for: that of the model, if none is named. */
function affordable({ words }: Refused): Mend | null {
  const tokens = affordableTokens(words);
  if (tokens) return { name: `${tokens} tokens for the credit`, apply: longestReply(tokens), isPassing: true };
  return PAID_AHEAD.test(words) ? { name: 'no length to pay ahead', apply: anyLength, isPassing: true } : null;
}

/** 0: none worth asking for. */
function affordableTokens(words: string): number {
  const tokens = Number(/afford\D{0,20}([\d,]+)/i.exec(words)?.[1]?.replaceAll(',', ''));
  return tokens >= LEAST_TOKENS ? tokens : 0;
}

/** The first field that is named and could be left out. */
function fieldNamed({ names, sent }: Refused): Mend | null {
  const optional = optionalFields(sent);
  const field = names.find((name) => optional.has(name));
  return field ? { name: `without ${field}`, apply: without(field) } : null;
}

/** How the next request can get along with what was refused; null: not at all. */
export function mendOf(error: unknown, sent: JsonRecord, tried: ReadonlySet<string>): Mend | null {
  const words = refusalIn(error);
  if (!words) return null;
  const { status } = error as ModelError;
  const names = (words.replaceAll('温度', ' temperature ').match(/\w+/g) ?? []).map(snakeCase);
  const before = JSON.stringify(sent);
  for (const find of REFUSALS) {
    const mend = find({ status, words, names, sent, tried });
    if (mend && !tried.has(mend.name) && JSON.stringify(mend.apply(sent)) !== before) return mend;
  }
  return null;
}

const snakeCase = (name: string): string => name.replace(/([a-z])([A-Z])/g, '$1_$2').toLowerCase();

/** Whether the list is longer than the model takes. */
export function saysTooLong(error: unknown): boolean {
  if (error instanceof ModelError && (error.status === 413 || /request too large/i.test(error.body))) return true;
  if (error instanceof BrokenOff) return error.why === 'full' || error.why === 'unseen';
  const words = refusalIn(error);
  return TOO_LONG.test(words) && !TOO_MANY_TOOLS.test(words) && !adviceForGood({ status: null, body: words });
}

/** Whether the service refuses what it was given to read, and not how. */
export function isUnreadable(error: unknown): boolean {
  if (error instanceof BrokenOff) return error.why === 'withheld';
  return saysTooLong(error) || (error instanceof ModelError && adviceForGood(error)?.text === UNFIT);
}

/** All that was said with a refusal of the request itself; "" for any other failure. */
function refusalIn(error: unknown): string {
  if (!(error instanceof ModelError) || error.isLate) return '';
  const { status, body } = error;
  const words = allSaid(body).replace(USUAL_KEYS, ' ');
  if (status === null || status === 400 || status === 422) return words;
  if (status === 402 || status === 403) return affordableTokens(words) || PAID_AHEAD.test(words) ? words : '';
  return status >= 500 && REFUSED_BEHIND.test(words) ? words : '';
}

const USUAL_KEYS = /"(?:error|message|msg|type|code|param|object|detail)":/g;
