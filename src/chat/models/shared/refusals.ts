import { type JsonRecord, parseJson, recordsOf } from '../../../base/data/shared/objects';
import { BrokenOff, ModelError } from './model-error';
import {
  type Change,
  fewerTools,
  optionalFields,
  ownTools,
  plainest,
  shortDescriptions,
  strictTurns,
  toolCount,
  withMessages,
  without,
  withSchemas,
  withText,
  withThoughts,
  YES,
} from './request-changes';
import { plainSchema, typedSchema } from './tool-schemas';
import { foldSystem } from './turns';

/** What the next request does without, or with. */
export interface Mend {
  /** Each is tried once. */
  name: string;
  apply: Change;
}

interface Refused {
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
  /\btools?\b.{0,80}(?:too (?:long|many)|maximum|at most|up to|exceed|limit|最多|超过|上限)|(?:too many|maximum|at most|up to|limit|最多|超过|上限).{0,40}(?:\btools?\b|工具)|工具.{0,30}(?:最多|超|上限|太多|过多)/is;
const SCHEMA = /schema|function_declarations|functions?\.parameters|function parameters/i;
const SYSTEM_ROLE =
  /(?:role|variant|角色).{0,60}\bsystem\b|\bsystem\b.{0,30}(?:role|角色)|(?:system|developer) (?:message|prompt|instruction)s?.{0,40}(?:not|unsupported)|only user and assistant roles|(?:不支持|不允许).{0,10}系统|系统(?:消息|提示|角色).{0,20}(?:不|无)/is;
const ORDER =
  /alternat|交替|顺序|\b(?:order|sequence)\b|\b(?:after|follow\w*|behind|last)\b.{0,60}(?:role|tool|user)|(?:role|tool|user).{0,60}\b(?:after|follow\w*|behind)\b|之后|后面|紧跟/is;
const NO_TEXT =
  /(?:content|text|message|prompt|内容|消息|文本|输入).{0,100}(?:empty|blank|whitespace|not set|required|missing|too short|at least 1|为空|空白|缺少|必填|必须)|(?:empty|blank|missing|required|at least 1|缺少|未正常接收).{0,60}(?:content|text|message|prompt|内容|消息|文本)/is;
const ONLY_STREAMED =
  /non-?\s?stream|\bstream(?:ing|ed)?\b.{0,30}(?:only|required|must|mode|true)|(?:only|must|requires?).{0,40}\bstream|(?:只|仅|必须|需要).{0,10}流式|非流式/is;
const NEVER_STREAMED =
  /(?:verified to|cannot|can't|(?:does|do)(?:n't| not) support).{0,40}\bstream|\bstream(?:ing)?\b.{0,60}(?:not (?:supported|allowed|available)|unsupported|disabled)|不支持流式/is;
const UNWANTED =
  /unsupported|not (?:be )?(?:supported|permitted|allowed|accepted)|extra|unexpected|unknown|unrecogni[sz]ed|不支持|不允许|多余|未知/i;
const REPLY_LENGTH = /max_(?:completion_)?tokens|(?:output|completion) tokens|in the completion/i;
const OTHER_NAME = /instead|unsupported param|not supported|改用|请使用/i;
/** Some services say no more than that, such as "API 调用参数有误，请检查文档。". */
const UNNAMED = /参数|\bparams?\b|(?:invalid|bad|wrong|incorrect) (?:param|argument|request)/i;
const TOO_LONG =
  /context.?(?:length|window|size)|maximum context|input length|request too large|(?:token|length|prompt|input|message).{0,60}(?:exceed|too (?:long|large|many))|(?:exceed|too (?:long|large|many)).{0,60}(?:token|length|context)|上下文.{0,20}(?:长|超)|(?:长度|token).{0,20}超/is;

/**
 * What services refuse, and how the next request gets along with it. The first row that fits and changes something
 * counts, so those that look for particular words stand before those that take any.
 */
const REFUSALS: readonly Row[] = [
  row('short descriptions', /\bdescription\b/i, shortDescriptions),
  row('128 tools', TOO_MANY_TOOLS, fewerTools),
  ownToolsAlone(TOO_MANY_TOOLS),
  row('typed schemas', SCHEMA, withSchemas(typedSchema)),
  row('plain schemas', SCHEMA, withSchemas(plainSchema)),
  ownToolsAlone(SCHEMA),
  thoughtsMissed,
  row('no thinking unless streamed', /\benable_thinking\b/, (body) =>
    body.stream || 'enable_thinking' in body ? body : { ...body, enable_thinking: false },
  ),
  row('4096 tokens', /max_tokens.{0,60}(?:required|missing|缺少|必填)/is, (body) => ({ max_tokens: 4096, ...body })),
  tooManyTokens,
  fieldNamed,
  row('no word about thinking', /thinking|思考/i, without('thinking', 'enable_thinking', 'thinking_budget')),
  row('strict turns', ORDER, withMessages(strictTurns)),
  row('no system role', SYSTEM_ROLE, withMessages(foldSystem)),
  row('a blank for no text', NO_TEXT, withMessages(withText(' '))),
  row('a word for no text', NO_TEXT, withMessages(withText(YES))),
  row('streamed', ONLY_STREAMED, (body) => ({ ...body, stream: true })),
  row('not streamed', NEVER_STREAMED, ({ stream: _, stream_options: _options, ...body }) => body),
  row('plainest', UNNAMED, plainest),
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

/** A limit for the reply that is too high, or has another name there. Lower ones stay. */
function tooManyTokens({ words, names, sent }: Refused): Mend | null {
  const field = ['max_completion_tokens', 'max_tokens'].find((name) => sent[name] !== undefined);
  if (!field || !REPLY_LENGTH.test(words)) return null;
  if (field === 'max_tokens' && names.includes('max_completion_tokens') && OTHER_NAME.test(words))
    return {
      name: 'max_completion_tokens',
      apply: ({ max_tokens, ...body }) => ({ ...body, max_completion_tokens: max_tokens }),
    };
  const refused = Number(sent[field]);
  const isTooHigh = (value: unknown): boolean => Number(value) >= refused;
  return {
    name: `fewer than ${refused} tokens`,
    apply: (body) =>
      Object.fromEntries(Object.entries(body).filter(([name, value]) => name !== field || !isTooHigh(value))),
  };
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
  const names = (words.replaceAll('温度', ' temperature ').match(/\w+/g) ?? []).map(snakeCase);
  const before = JSON.stringify(sent);
  for (const find of REFUSALS) {
    const mend = find({ words, names, sent, tried });
    if (mend && !tried.has(mend.name) && JSON.stringify(mend.apply(sent)) !== before) return mend;
  }
  return null;
}

const snakeCase = (name: string): string => name.replace(/([a-z])([A-Z])/g, '$1_$2').toLowerCase();

/** Whether the list is longer than the model takes. */
export function saysTooLong(error: unknown): boolean {
  if (error instanceof ModelError && error.status === 413) return true;
  if (error instanceof BrokenOff) return error.why === 'full';
  const words = refusalIn(error);
  return TOO_LONG.test(words) && !TOO_MANY_TOOLS.test(words);
}

/** All that was said with a refusal of the request itself; "" for any other failure. */
function refusalIn(error: unknown): string {
  if (!(error instanceof ModelError) || error.isLate) return '';
  const { status, said, body } = error;
  // Some services quote the request.
  const quoteless = parseJson(body) === null ? body : JSON.stringify(parseJson(body), withoutQuotes);
  const words = `${said}\n${quoteless.replace(/\\+[nrt"]/g, '"').replace(USUAL_KEYS, ' ')}`;
  if (status === null || status === 400 || status === 422) return words;
  // Servers on one's own computer tell so that a model's template failed.
  return status === 500 && /\broles?\b|template/i.test(words) ? words : '';
}

const USUAL_KEYS = /"(?:error|message|msg|type|code|param|object|detail)":/g;
const withoutQuotes = (key: string, value: unknown): unknown => (key === 'input' ? undefined : value);
