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

/**
 * The calls that a model has written into its reply, in marks of its own: some services hand them on unread. They end the
 * reply, and name known tools; null: there are none.
 */
export function writtenCalls(
  reply: string,
  tools: readonly KnownTool[],
): { text: string; calls: ModelToolCall[] } | null {
  const names = tools.map(({ name }) => name.replace(/\W/g, '\\$&')).join('|');
  const head = new RegExp(`(?:"name"\\s*:\\s*"|=|name="|>\\s*(?:functions\\.)?)(${names})(?=["\\s<>:])`, 'g');
  const calls: ModelToolCall[] = [];
  let start = 0;
  let end = 0;
  for (let found = head.exec(reply); names && found; found = head.exec(reply)) {
    const [whole, name = ''] = found;
    const { properties } = tools.find((tool) => tool.name === name)!.parameters;
    const read = argumentsIn(reply.slice(found.index + whole.length), recordOf(properties));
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

/** null: what follows the name is no call. */
function argumentsIn(part: string, properties: JsonRecord): { args: JsonRecord; length: number } | null {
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
