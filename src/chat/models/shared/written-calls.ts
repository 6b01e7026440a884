import { randomText } from '../../../base/data/shared/ids';
import { isRecord, type JsonRecord, parseJson, recordOf } from '../../../base/data/shared/objects';
import { jsonEnd, modelJson } from './json-reply';
import type { ModelToolCall } from './tool-calls';

interface KnownTool {
  name: string;
  parameters: { properties?: unknown };
}

/** `<parameter=path>a</parameter>`, `<parameter name="path">a</parameter>`, `<arg_key>path</arg_key><arg_value>a</arg_value>`. */
const FIELD =
  /["\s>]*<[^<>/]*(?:parameter=|parameter name="|arg_key>)([\w-]+)(?:"?[^<>]*>|<\/arg_key>\s*<arg_value>)\n?([\s\S]*?)\n?<\/[^<>]*(?:parameter|arg_value)>/y;
/** Between a name and the JSON of its arguments. */
const BEFORE_JSON = /^(?:["\s,>]|:\d+|<[^<>]*>|```\w*|"(?:arguments|parameters)"\s*:)*(?=\{)/;
/** What stands around calls: tags, a fence, or the rest of their JSON. */
const AROUND = '(?:\\s|<[^<>]*>|```\\w*|\\[TOOL_CALLS\\]|[\\[\\]{},])*';
const BEFORE = new RegExp(`${AROUND}(?:function)?(?:<[^<>]*)?$`);
const ENDS = new RegExp(`^${AROUND}$`);

/** Behind such a mark stand calls and nothing else, also of tools that nobody knows. */
const MARK = '(?<!`)(?:<[^<>/]*(?:tool[_▁]?call|function|invoke)[^<>]*>|\\[TOOL_CALLS\\])';
const MARKED = new RegExp(`${MARK}${AROUND}(?:function)?(?:<[^<>]*)?$`, 'i');
/** Some write "function" before the name. */
const ANY_NAME = '(?!(?:function|json)\\b)[a-zA-Z][\\w.-]*';

/**
 * The calls that a model has written into its reply, in marks of its own: some services hand them on unread. They end the
 * reply, and name known tools where no such mark stands before them; null: there are none.
 */
export function writtenCalls(
  reply: string,
  tools: readonly KnownTool[],
): { text: string; calls: ModelToolCall[] } | null {
  const head = new RegExp(`(?:"name"\\s*:\\s*"|=|name="|>\\s*(?:functions\\.)?)(${ANY_NAME})(?=["\\s<>:])`, 'g');
  const calls: ModelToolCall[] = [];
  let start = 0;
  let end = 0;
  for (let found = head.exec(reply); found; found = head.exec(reply)) {
    const [whole, name = ''] = found;
    const tool = tools.find((entry) => entry.name === name);
    const isMarked = MARKED.test(reply.slice(end, found.index));
    if (!tool && !isMarked && (calls.length === 0 || !ENDS.test(reply.slice(end, found.index)))) continue;
    const rest = reply.slice(found.index + whole.length);
    const read = argumentsIn(rest, recordOf(tool?.parameters.properties)) ?? (isMarked ? unreadable(rest) : null);
    if (!read) continue;
    if (calls.length === 0) start = found.index;
    calls.push({ id: `call_${randomText(12)}`, name, args: read.args, rest: {} });
    // What stands in its arguments is no call.
    end = found.index + whole.length + read.length;
    head.lastIndex = end;
  }
  if (calls.length === 0 || !ENDS.test(reply.slice(end))) return null;
  return { text: reply.slice(0, start).replace(BEFORE, ''), calls };
}

interface ReadArguments {
  args: JsonRecord | null;
  length: number;
}

/** All that stands before the end of the call. */
function unreadable(part: string): ReadArguments {
  const end = part.search(/<\/|<[|｜]\/?tool/i);
  return { args: null, length: end < 0 ? part.length : end };
}

/** null: what follows the name is no call. */
function argumentsIn(part: string, properties: JsonRecord): ReadArguments | null {
  const fields: [string, unknown][] = [];
  let length = 0;
  const next = (): RegExpExecArray | null => {
    FIELD.lastIndex = length;
    return FIELD.exec(part);
  };
  for (let field = next(); field; field = next()) {
    const [whole, name = '', text = ''] = field;
    const isText = !['array', 'object'].includes(String(recordOf(properties[name]).type));
    fields.push([name, isText ? text : (parseJson(text) ?? text)]);
    length += whole.length;
  }
  if (fields.length > 0) return { args: Object.fromEntries(fields), length };
  const before = BEFORE_JSON.exec(part)?.[0];
  if (before === undefined) return null;
  const json = part.slice(before.length);
  const args = modelJson(json.slice(0, jsonEnd(json)));
  return isRecord(args) ? { args, length: before.length + jsonEnd(json) } : null;
}
