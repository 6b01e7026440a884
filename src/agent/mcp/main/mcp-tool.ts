import { errorMessage, isRecord, type JsonRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { validateArguments } from '../../tools/main/arguments';
import { Tool, type ToolResult } from '../../tools/main/tool';
import { capMcpResult, MCP_DESCRIPTION_MAX, MCP_RESULT_MAX, mapMcpContentToText } from '../shared/result-text';
import { withExactNumbers } from './exact-arguments';
import { type McpClient, NoAnswer } from './mcp-client';
import type { McpToolDefinition } from './tools-manifest';

interface McpToolOptions {
  /** As the user named it. */
  server: string;
  /** The full name that models see. */
  name: string;
  /** What tells the server apart from one of a similar name; "" for most. */
  label: string;
  /** The living connection to the server, which may have to be started. */
  reach(): Promise<McpClient>;
}

/** A tool of an MCP server, as the agent's own. It holds no connection: each call asks for the one that lives. */
export class McpTool extends Tool {
  readonly mcpToolName: string;

  constructor(
    readonly definition: McpToolDefinition,
    { server, name, label, reach }: McpToolOptions,
  ) {
    const description = `[MCP:${server}${label}] ${definition.description || definition.name}`;
    super({
      name,
      mcpServerName: server,
      description: cutText(description, MCP_DESCRIPTION_MAX, '…[描述超长已截断]'),
      inputSchema: definition.inputSchema ?? { type: 'object', properties: {} },
      implementation: async (args, { abortSignal }) => ({
        ...(await callTool(reach, definition.name, args, abortSignal)),
        mcp_server: server,
        mcp_tool: definition.name,
      }),
    });
    this.mcpToolName = definition.name;
  }

  /** The server fills in its defaults itself, also for fields that it lists as required. */
  override validateArgs(args: unknown): string | null {
    const given = recordOf(args);
    const { required } = this.inputSchema;
    const mustBeGiven = (name: string): boolean => {
      const property = this.propertyOf(name);
      return !('default' in property || (ownValue(given, name) === null && takesNull(property)));
    };
    const needed = Array.isArray(required) ? required.filter(mustBeGiven) : [];
    return validateArguments({ ...this.inputSchema, required: needed }, given);
  }

  /** Servers refuse the null that models write for what they leave out. */
  override coerceArgs(args: JsonRecord): JsonRecord {
    const exact = recordOf(withExactNumbers(args, this.inputSchema));
    const given = Object.entries(super.coerceArgs(exact));
    return Object.fromEntries(given.filter(([name, value]) => value !== null || takesNull(this.propertyOf(name))));
  }

  private propertyOf = (name: string): JsonRecord => recordOf(ownValue(recordOf(this.inputSchema.properties), name));
}

/** Whether null is a value for a field. What its schema doesn't say is left to the server. */
function takesNull({ type, nullable, enum: members, anyOf, oneOf }: JsonRecord): boolean {
  if (nullable === true) return true;
  if (Array.isArray(members)) return members.includes(null);
  if (type !== undefined) return [type].flat().includes('null');
  const choices = anyOf ?? oneOf;
  return !Array.isArray(choices) || choices.some((choice) => takesNull(recordOf(choice)));
}

/** Else a model asks again, and the mail goes out twice. */
const MAY_BE_DONE = '。服务器可能已经做了，只是没有回话：先查一下结果，再决定要不要重来';

async function callTool(
  reach: () => Promise<McpClient>,
  name: string,
  args: JsonRecord,
  signal: AbortSignal,
): Promise<ToolResult> {
  let answer: unknown;
  let isSent = false;
  try {
    const client = await reach();
    // The server may have taken a while to start.
    signal.throwIfAborted();
    isSent = true;
    answer = await client.callTool(name, args);
  } catch (error) {
    const doubt = isSent && error instanceof NoAnswer ? MAY_BE_DONE : '';
    return { success: false, error: `MCP 工具调用失败: ${errorMessage(error)}${doubt}` };
  }
  if (!isRecord(answer) || !(Array.isArray(answer.content) || 'structuredContent' in answer))
    return { success: true, data: capped(answer) };
  const content = Array.isArray(answer.content) ? answer.content : [];
  const isError = answer.isError === true;
  const data = capMcpResult(mapMcpContentToText(content, answer.structuredContent));
  return { success: !isError, data, is_error: isError };
}

function capped(answer: unknown): unknown {
  const text = typeof answer === 'string' ? answer : JSON.stringify(answer);
  return typeof answer === 'string' || (text && text.length > MCP_RESULT_MAX) ? capMcpResult(text) : answer;
}
