import { errorMessage, isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import type { TargetPath } from '../../security/main/target-path';
import { namedArguments, unknownArgument } from './argument-names';
import { type ArgumentsOf, coerceArguments, type InputSchema, validateArguments } from './arguments';
import type { Admitted, ToolContext } from './context';
import { withoutDescriptions } from './manual';

/** What a call gives. The model reads it whole; a tool may add fields of its own. */
export interface ToolResult {
  /** False for a real failure, since many in a row end the run: nothing found and nothing to do are none. */
  success: boolean;
  error?: string | null;
  data?: unknown;
  /** A short summary. */
  message?: string;
  meta?: { tool: string; timing: number }; // ms
  [more: string]: unknown;
}

export const failure = (error: string, more: object = {}): ToolResult => ({ success: false, error, ...more });

export const isFailure = (value: unknown): value is ToolResult => isRecord(value) && value.success === false;

export interface ToolConfig<Schema extends InputSchema = InputSchema> {
  name: string;
  /** For the model. */
  description: string;
  /**
   * Of a tool that few tasks need: all that the model is told until it calls it for the first time. It holds what must be
   * known by then; the description comes with the first answer.
   */
  brief?: string;
  inputSchema?: Schema;
  /** A result with `success` is taken as it is; any other value is the data of a success, an error a failure. */
  implementation(args: ArgumentsOf<Schema>, context: ToolContext, admitted: Admitted): unknown;
  /** What is wrong with arguments that fit the schema, for the model; null for nothing. Nobody is asked about such a call. */
  faultIn?(args: JsonRecord): string | null;
  /**
   * Throws, or gives as a failure, what would make the call fail as things are now, and changes nothing: nobody is asked
   * about such a call. The implementation finds it out once more.
   */
  check?(args: ArgumentsOf<Schema>, context: ToolContext, found: Pick<Admitted, 'command'>): unknown;
  /** The files that a call touches, where the usual names of its arguments don't tell. These may lack what is required. */
  targets?(args: JsonRecord, context: ToolContext): TargetPath[] | Promise<TargetPath[]>;
  /** The command that a call runs besides: the user is asked as if it were one for the shell. */
  commandOf?(args: JsonRecord): string | null;
  /** The address that gets what a call carries, where its arguments don't name it; "" for none. */
  receiver?(context: ToolContext): Promise<string>;
  /** What a call acts on, by the name that its user reads there, where the arguments only point at it; "" for nothing. */
  targetName?(args: JsonRecord, context: ToolContext): Promise<string>;
  /** Of a tool from an MCP server: the server as the user named it. */
  mcpServerName?: string;
  /** The schema names all arguments: others are refused, and other tools' names for them are understood. */
  isClosed?: boolean;
}

export interface ApiTool {
  type: 'function';
  function: { name: string; description: string; parameters: InputSchema };
}

/** One capability that the model can call. */
export class Tool {
  readonly name: string;
  readonly description: string;
  readonly brief: ToolConfig['brief'];
  readonly inputSchema: InputSchema;
  readonly implementation: ToolConfig['implementation'];
  readonly targets: ToolConfig['targets'];
  readonly commandOf: ToolConfig['commandOf'];
  readonly receiver: ToolConfig['receiver'];
  readonly targetName: ToolConfig['targetName'];
  private readonly faultIn: ToolConfig['faultIn'];
  private readonly check: ToolConfig['check'];
  readonly mcpServerName: ToolConfig['mcpServerName'];
  private readonly isClosed: boolean;

  constructor(config: ToolConfig) {
    const { name, description, inputSchema = {}, implementation } = config;
    const { targets, commandOf, receiver, faultIn, mcpServerName } = config;
    this.check = config.check;
    this.isClosed = config.isClosed === true;
    this.name = name;
    this.description = description;
    this.brief = config.brief;
    this.inputSchema = inputSchema;
    this.implementation = implementation;
    this.targets = targets;
    this.commandOf = commandOf;
    this.receiver = receiver;
    this.targetName = config.targetName;
    this.faultIn = faultIn;
    this.mcpServerName = mcpServerName;
  }

  /** Never rejects. Refused arguments change nothing. */
  async call(args: JsonRecord, context: ToolContext, admitted: Admitted = {}): Promise<ToolResult> {
    const refusal = this.validateArgs(args);
    if (refusal) return { success: false, error: refusal, data: null, meta: { tool: this.name, timing: 0 } };
    const start = performance.now();
    const meta = () => ({ tool: this.name, timing: Math.round(performance.now() - start) });
    try {
      const outcome = await this.implementation(this.coerceArgs(args), context, admitted);
      if (!isRecord(outcome) || !('success' in outcome))
        return { success: true, error: null, data: outcome, meta: meta() };
      return { ...(outcome as ToolResult), meta: { ...meta(), ...(outcome as ToolResult).meta } };
    } catch (error) {
      console.warn(`[Tool] ${this.name} 执行失败:`, error);
      return { success: false, error: errorMessage(error) || '未知错误', data: null, meta: meta() };
    }
  }

  validateArgs(args: unknown): string | null {
    const named = this.nameArgs(recordOf(args));
    const unknown = this.isClosed ? unknownArgument(this.inputSchema, named) : null;
    return unknown ?? validateArguments(this.inputSchema, named) ?? this.faultIn?.(this.coerceArgs(named)) ?? null;
  }

  /** The failure that the call would end in as things are now, or null. */
  async failureOf(
    args: JsonRecord,
    context: ToolContext,
    found: Pick<Admitted, 'command'> = {},
  ): Promise<ToolResult | null> {
    try {
      const outcome = await this.check?.(this.coerceArgs(args), context, found);
      return isFailure(outcome) ? outcome : null;
    } catch (error) {
      return failure(errorMessage(error), { data: null });
    }
  }

  /** The arguments under the tool's own names for them. */
  nameArgs(args: JsonRecord): JsonRecord {
    return this.isClosed ? namedArguments(this.inputSchema, args) : args;
  }

  /** The arguments as the implementation gets them. */
  coerceArgs(args: JsonRecord): JsonRecord {
    return coerceArguments(this.inputSchema, this.nameArgs(args));
  }

  /** The tool's entry in a chat-completions request. */
  toAPIFormat(): ApiTool {
    const { name, brief, description, inputSchema } = this;
    const told = brief
      ? { description: brief, parameters: withoutDescriptions(inputSchema) }
      : { description, parameters: inputSchema };
    return { type: 'function', function: { name, ...told } };
  }
}

type ToolClass<Given extends unknown[]> = new (...given: Given) => Tool;

/** The class of a tool from its configuration, or from a function that makes this of what the constructor is given. */
export function toolClass<const Schema extends InputSchema, Given extends unknown[] = []>(
  config: ToolConfig<Schema> | ((...given: Given) => ToolConfig<Schema>),
): ToolClass<Given> {
  return class extends Tool {
    constructor(...given: Given) {
      const made = typeof config === 'function' ? config(...given) : config;
      super({ ...(made as unknown as ToolConfig), isClosed: true });
    }
  };
}
