/*
 * Makes a scripted model service refuse requests the way real ones do. `REFUSALS` pairs a check of
 * the request body with samples of how services word that refusal, and `picky` turns chosen pairs
 * into a script for the model server. The first check that hits decides the answer; a request that
 * passes them all gets the normal one. The checks keep no state, so a client gets through once its
 * body has changed enough.
 */
import { isRecord, type JsonRecord, recordOf, recordsOf } from '../../src/base/data/shared/objects';
import type { Answer, ModelRequest, Script, SentMessage } from './chat-model';

type Body = ModelRequest['body'];

/** What services refuse, and how several of them say so: the message of an error with status 400, or a whole answer. */
export interface Refusal {
  /**
   * Any truthy result refuses, so a check may return the offending field itself.
   */
  refuses(body: Body): unknown;
  /**
   * `picky` wraps a string into an error with status 400, but sends an `Answer` as it stands.
   * `picky` takes one of these at a time, so its caller has to choose.
   */
  says: readonly (string | Answer)[];
}

/**
 * An empty `tool_calls` list counts as well, since an empty array is truthy.
 */
const calling = ({ messages }: Body): SentMessage[] => messages.filter(({ tool_calls }) => tool_calls);
/**
 * Asks whether the field is there, not what it holds: an empty or null `reasoning_content` counts
 * as thoughts.
 */
const thinksBack = (message: SentMessage): boolean => 'reasoning_content' in message;
/**
 * One data line of an event stream. The empty line that ends the event has to follow it in
 * `lines`.
 */
const frame = (body: object): string => `data: ${JSON.stringify(body)}`;

/** Where a tool's arguments are allowed to be anything, or say their type beside a choice. */
function hasLooseSchema(schema: JsonRecord): boolean {
  const choices = recordsOf<JsonRecord>(schema.anyOf);
  // Goes down into properties, items and choices, and into no other keyword. The filter drops
  // `items` where a schema has none.
  const inner = [...Object.values(recordOf(schema.properties)), schema.items, ...choices].filter(isRecord);
  // A schema needs exactly one of `type` and a filled `anyOf`. `{}` has neither, so false ===
  // false makes it loose; with both, true === true does the same. `{ type: 'string' }` gives true
  // === false and passes. One loose schema at any depth reached here makes the whole loose.
  return Boolean(schema.type) === choices.length > 0 || inner.some(hasLooseSchema);
}

/**
 * The samples differ in form as well as words: some come with status 200, some as plain text, some
 * with JSON inside a string, and some don't name the field at fault. `satisfies` checks the
 * entries but keeps their names in the type, so a misspelt one doesn't compile.
 */
export const REFUSALS = {
  'a temperature': {
    // A request without a temperature passes, since the default is 1; 0.7 is refused.
    refuses: ({ temperature = 1 }) => temperature !== 1,
    says: [
      'invalid temperature: only 1 is allowed for this model',
      "Unsupported value: 'temperature' does not support 0.7 with this model. Only the default (1) value is supported.",
      '参数错误：采样温度只能为 1',
      'This model only supports default sampling parameters',
      { status: 422, body: { detail: [{ loc: ['body', 'temperature'], msg: 'Input should be 1', input: 0.7 }] } },
      { status: 200, body: { base_resp: { status_code: 2013, status_msg: 'invalid params, temperature' } } },
      { status: 200, body: { error_code: 336_003, error_msg: 'the max value of temperature is 1' } },
      { status: 400, body: 'temperature must be 1' },
      {
        status: 400,
        body: 'id:1\nevent:error\ndata:{"code":"InvalidParameter","message":"temperature is out of range"}\n',
      },
      { status: 400, body: { code: 20015, message: 'The parameter is invalid: temperature', data: null } },
      { status: 400, body: { error: { code: '1210', message: 'API 调用参数有误，请检查文档。' } } },
      {
        status: 400,
        body: {
          error: {
            message: 'Provider returned error',
            code: 400,
            metadata: { raw: '{"error":{"message":"`temperature` is deprecated for this model."}}' },
          },
        },
      },
    ],
  },
  'a call in one piece while the model thinks': {
    // Leaving `enable_thinking` out is refused like true. Either streaming or an explicit false
    // gets through.
    refuses: ({ stream, enable_thinking }) => !stream && enable_thinking !== false,
    says: [
      'parameter.enable_thinking must be set to false for non-streaming calls',
      '<400> InternalError.Algo.InvalidParameter: This model only support stream mode, please enable the stream parameter to access the model.',
      '该模型仅支持流式调用',
      'enable_thinking 仅在流式调用时可为 true',
      'stream=false is not supported when thinking is enabled',
      '非流式调用不支持思考模式',
    ],
  },
  'a streamed call': {
    // A client that stops streaming has to drop `stream_options` too, or it is refused again.
    refuses: ({ stream, stream_options }) => stream || stream_options,
    says: [
      'Your organization must be verified to stream this model.',
      "This model doesn't support tool use in streaming mode.",
    ],
  },
  thoughts: {
    // Looks only at messages that call tools; thoughts in a plain reply pass. Together with 'calls
    // without thoughts' it refuses any history that has a calling message, because one wants
    // thoughts in none of them and the other in each.
    refuses: (body) => calling(body).some(thinksBack),
    says: [
      'Extra inputs are not permitted: reasoning_content',
      "'messages.2' : for 'role:assistant' the following must be satisfied[('messages.2' : property 'reasoning_content' is unsupported)]",
      {
        status: 422,
        body: {
          object: 'error',
          message: {
            detail: [
              {
                type: 'extra_forbidden',
                loc: ['body', 'messages', 2, 'assistant', 'reasoning_content'],
                msg: 'Extra inputs are not permitted',
                input: '',
              },
            ],
          },
        },
      },
    ],
  },
  'calls without thoughts': {
    // With no calling message `every` is true, so a first request passes. One message without
    // thoughts among several is enough to be refused.
    refuses: (body) => !calling(body).every(thinksBack),
    says: [
      'thinking is enabled but reasoning_content is missing in assistant tool call message at index 2',
      'Missing `reasoning_content` field in the assistant message at message index 2.',
      'messages[2] 缺少 reasoning_content',
      'The `reasoning_content` in the thinking mode must be passed back to the API.',
    ],
  },
  'an empty text': {
    // Only the exact empty string counts: null, a missing content and a single blank pass.
    refuses: ({ messages }) => messages.some(({ content }) => content === ''),
    says: [
      'Param Incorrect: messages[2] `text` is not set',
      'invalid params, chat content is empty (2013)',
      "Invalid request: the message at position 2 with role 'assistant' must not be empty",
      '消息内容不能为空',
      'messages.2.content: String should have at least 1 character',
      "'content' is a required property - 'messages.2'",
      { status: 400, body: { error: { code: '1213', message: '未正常接收到prompt参数。' } } },
    ],
  },
  'a blank text': {
    // Wider than 'an empty text': a lone line break is refused too. Null becomes the text 'null'
    // here and passes.
    refuses: ({ messages }) => messages.some(({ content }) => String(content).trim() === ''),
    says: ['messages: text content blocks must contain non-whitespace text'],
  },
  'a user behind a result': {
    // Compares direct neighbours: tool, user is refused, while tool, assistant, user passes. The
    // first message has no neighbour, hence the `?.`.
    refuses: ({ messages }) => messages.some(({ role }, i) => role === 'user' && messages[i - 1]?.role === 'tool'),
    says: [
      "Unexpected role 'user' after role 'tool'",
      'After the optional system message, conversation roles must alternate user/assistant/user/assistant/...',
      {
        status: 500,
        body: {
          error: { code: 500, message: 'Jinja template: conversation roles must alternate', type: 'server_error' },
        },
      },
      'user 消息不能紧跟在 tool 消息之后',
      "Expected role 'assistant' but got 'user'",
    ],
  },
  'the old name for the longest reply': {
    // The field has to be gone, whatever its value; `max_completion_tokens` is not looked at.
    refuses: ({ max_tokens }) => max_tokens !== undefined,
    says: [
      "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
    ],
  },
  'a long reply': {
    // 16384 passes and 16385 doesn't. With neither field, `Number(undefined)` is NaN, which is not
    // greater, so the request passes. Some samples tell only of the context: 40960 - 9000 leaves
    // 31960, and a client that asks for that much is still refused here.
    refuses: ({ max_tokens, max_completion_tokens }) => Number(max_tokens ?? max_completion_tokens) > 16_384,
    says: [
      'max_tokens is too large: 32768. This model supports at most 16384 completion tokens, whereas you provided 32768.',
      'Invalid max_tokens value, the valid range of max_tokens is [1, 16384]',
      'max_completion_tokens is too large: 32768.',
      "Invalid 'max_completion_tokens': integer above maximum value. Expected a value <= 16384, but got 32768 instead.",
      'max_total_tokens (41768) must be less than or equal to max_seq_len (40960)',
      'Unable to submit request because it has a maxOutputTokens value of 32768 but the supported range is from 1 (inclusive) to 16385 (exclusive). Update the value and try again.',
      'The maximum tokens you requested exceeds the model limit of 16384.',
      { status: 500, body: { error: { message: 'bad response status code 400, message: max_tokens is too large' } } },
      '输出长度超出模型上限',
      "'max_tokens' or 'max_completion_tokens' is too large: 32768. This model's maximum context length is 40960 tokens and your request has 9000 input tokens (32768 > 40960 - 9000).",
      "This model's maximum context length is 40960 tokens. However, you requested 41000 tokens (8232 in the messages, 32768 in the completion).",
    ],
  },
  'schemas without a type': {
    // Parameters of type `object` with a property `kind: {}` are refused for that inner schema
    // alone.
    refuses: ({ tools = [] }) => tools.some((tool) => hasLooseSchema(recordOf(tool.function.parameters))),
    says: [
      "Invalid request: tools.function.parameters is not a valid moonshot flavored json schema, details: <At path 'properties.kind': type is not defined>",
      "Invalid schema for function 'mcp__a__b': schema must have a 'type' key.",
      '工具参数定义不合法：缺少 type',
      'tools.0.custom.input_schema: JSON schema is invalid. It must match JSON Schema draft 2020-12',
      'GenerateContentRequest.tools[0].function_declarations[1].parameters.properties[kind].type: must be specified',
    ],
  },
  'more than 128 tools': {
    // Exactly 128 tools pass.
    refuses: ({ tools = [] }) => tools.length > 128,
    says: [
      "Invalid 'tools': array too long. Expected an array with maximum length 128, but got an array with length 140 instead.",
      'Maximum number of tools exceeded: at most 128 tools are allowed',
      'tools 数量超过上限 128',
      '最多支持 128 个函数',
      'tools: List should have at most 128 items after validation, not 132',
    ],
  },
  'a long description': {
    // One description of 1025 characters refuses the whole request; 1024 is still allowed.
    refuses: ({ tools = [] }) => tools.some((tool) => tool.function.description.length > 1024),
    says: [
      "Invalid 'tools[0].function.description': string too long. Expected a string with maximum length 1024, but got a string with length 1500 instead.",
    ],
  },
  'several calls at once': {
    // Counts within one message: two messages with one call each pass.
    refuses: (body) => calling(body).some(({ tool_calls }) => tool_calls!.length > 1),
    says: ['This model only supports single tool-calls at once!', 'Parallel tool calls are not supported'],
  },
  'foreign ids of calls': {
    // The id must be nine ASCII letters or digits from end to end: `call_0` fails by its
    // underscore and its length, `abc123XYZ` passes. The `tool_call_id` of the results is not
    // checked.
    refuses: (body) => calling(body).some(({ tool_calls }) => tool_calls!.some(({ id }) => !/^[a-z0-9]{9}$/i.test(id))),
    says: [
      'Tool call id was call_0 but must be a-z, A-Z, 0-9, with a length of 9.',
      'Tool call IDs should be alphanumeric strings with length 9!',
      "messages.1.content.0.tool_use.id: String should match pattern '^[a-zA-Z0-9_-]+$'",
      'The value at messages.1.content.0.toolUse.toolUseId failed to satisfy constraint: Member must satisfy regular expression pattern: [a-zA-Z0-9_-]+',
      "Invalid 'messages[2].tool_calls[0].id': string too long. Expected a string with maximum length 40, but got a string with length 64 instead.",
    ],
  },
  'a system message': {
    // Refuses the role at any place in the conversation, not just at its start.
    refuses: ({ messages }) => messages.some(({ role }) => role === 'system'),
    says: [
      'messages[0].role: unknown variant `system`, expected `user` or `assistant`',
      'System role not supported',
      'Only user and assistant roles are supported!',
      'Developer instruction is not enabled for models/gemma-3-27b-it',
      'invalid params, chat content has invalid message role: system (2013)',
      '该模型不支持系统消息',
    ],
  },
  'a count of tokens': {
    // The samples with `lines` arrive as an event stream with status 200, so a client learns of
    // the refusal only while it reads the stream.
    refuses: ({ stream_options }) => stream_options,
    says: [
      'Unrecognized request argument supplied: stream_options',
      'include_usage is not supported',
      { lines: [frame({ error: { message: 'Unknown field: stream_options', code: 400 } }), ''] },
      { lines: ['event: error', frame({ code: 'InvalidParameter', message: 'unknown parameter stream_options' }), ''] },
    ],
  },
} satisfies Record<string, Refusal>;

/** Refuses what it doesn't take, and gives the answer to anything else. */
export const picky =
  (refusals: readonly { refuses: Refusal['refuses']; says: string | Answer }[], answer: Script): Script =>
  (request) => {
    // The order of `refusals` counts: a body that offends twice hears of the first alone, and of
    // the second on its next try. The model server has taken this script off its queue by then if
    // others wait behind it, so that next try meets the script that follows.
    const refused = refusals.find(({ refuses }) => refuses(request.body));
    // A function as answer runs only for accepted requests, so it doesn't see the refused ones.
    if (!refused) return typeof answer === 'function' ? answer(request) : answer;
    const { says } = refused;
    return typeof says === 'string' ? { status: 400, body: { error: { message: says } } } : says;
  };
