import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import type { SecurityConfig } from '../../security/main/rules/security-config';
import { getConfig } from '../../security/main/security';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { Admitted, ToolContext } from './context';
import { fileNamer } from './file-namer';
import { limitedResult } from './limited-result';
import { CANCELLED } from './run-end';
import { seenFiles } from './seen-files';
import { targetPaths } from './target-paths';
import type { ApiTool, Tool, ToolResult } from './tool';
import { toolUsed } from './tool-used';

const MAX_KEPT = 50;
/** The user and other tasks also change files. */
const KEPT_MS = 5000;
const MAX_KEPT_CHARS = 10 * 1024;
const MAX_PLAIN_KEY = 200; // characters

/** Categories of tools. Sub-agents and the coding CLI work for themselves, and a question to the user changes nothing. */
const CHANGES_FILES: ReadonlySet<string> = new Set(['write', 'delete', 'exec', 'terminal', 'browser', 'mcp']);

/** The tools of one run, in the order in which the model sees them. */
export class ToolRegistry {
  readonly tools = new Map<string, Tool>();
  /** Results that a repeated call gets again, the least recently used one first. */
  private readonly results = new Map<string, { result: ToolResult; at: number }>();

  /** A tool with a name that is taken replaces the other in its place. */
  register(tool: Tool): void {
    this.tools.set(tool.name, tool);
  }

  unregister(name: string): boolean {
    return this.tools.delete(name);
  }

  get(name: string): Tool | null {
    return this.tools.get(name) ?? null;
  }

  /** Whether the model may call it: it is there, and the user has not switched it off. */
  offers(name: string): boolean {
    const control = getConfig();
    return this.tools.has(name) && !(control && isSwitchedOff(name.toLowerCase(), control));
  }

  /** `isTight`: without those that most tasks can do without, for a model that takes in little. */
  getAllAPIFormat(isTight = false): ApiTool[] {
    const isSpare = ({ brief, mcpServerName }: Tool): boolean => Boolean(brief ?? mcpServerName);
    return [...this.tools.values()]
      .filter((tool) => this.offers(tool.name) && !(isTight && isSpare(tool)))
      .map((tool) => tool.toAPIFormat());
  }

  /** Never rejects. Whatever was allowed before a run's stop, nothing begins after it. */
  async execute(name: string, args: JsonRecord, context: ToolContext, admitted: Admitted = {}): Promise<ToolResult> {
    const tool = this.get(name);
    if (!tool) return { success: false, error: `Unknown tool: ${name}`, data: null };
    if (context.abortSignal.aborted) return { success: false, error: CANCELLED, data: null };
    const { cacheable, parallelSafe } = getToolMeta(name) ?? {};
    const kept = cacheable && this.takeKept(resultKey(name, args));
    if (kept) console.info('[ToolRegistry] 缓存命中:', name);
    const result = kept || limitedResult(await this.callNoted(tool, args, context, admitted));
    if (result.success !== false) toolUsed.emit(name.toLowerCase(), args);
    if (!kept && cacheable && result.success) this.keep(resultKey(name, args), result);
    // Also a call that has failed may have changed something.
    if (!parallelSafe) this.clearCache();
    return result;
  }

  /** What a program of the agent's changes is no news to it. */
  private async callNoted(tool: Tool, args: JsonRecord, context: ToolContext, admitted: Admitted): Promise<ToolResult> {
    const category = getToolMeta(tool.name)?.category ?? (tool.mcpServerName ? 'mcp' : '');
    if (!CHANGES_FILES.has(category)) return tool.call(args, context, admitted);
    const seen = seenFiles(context);
    const isProgram = category !== 'write' && category !== 'delete';
    const targets = isProgram ? [] : (admitted.targets ?? (await targetPaths(tool.name, args, context)));
    const written = new Set(targets.filter(({ operation }) => operation !== 'read').map(({ path }) => path));
    const endWork = await (isProgram
      ? seen.beginWork(fileNamer(args, context.workDir, admitted.command?.wholeFolders))
      : seen.beginWork(async (path) => written.has(path), written));
    return tool.call(args, context, admitted).finally(endWork);
  }

  clearCache(): void {
    this.results.clear();
  }

  private takeKept(key: string): ToolResult | undefined {
    const kept = this.results.get(key);
    if (!kept || performance.now() - kept.at > KEPT_MS) return undefined;
    this.setNewest(key, kept);
    return kept.result;
  }

  private keep(key: string, result: ToolResult): void {
    // The text of a large file alone takes a while to write as JSON.
    let chars = 0;
    mapStrings(result, (text) => {
      chars += text.length;
      return text;
    });
    if (chars > MAX_KEPT_CHARS || JSON.stringify(result).length > MAX_KEPT_CHARS) return;
    this.setNewest(key, { result, at: performance.now() });
    if (this.results.size > MAX_KEPT) this.results.delete(this.results.keys().next().value!);
  }

  private setNewest(key: string, kept: { result: ToolResult; at: number }): void {
    this.results.delete(key);
    this.results.set(key, kept);
  }
}

function isSwitchedOff(name: string, control: SecurityConfig): boolean {
  const [prefix, server, ...tool] = name.split('__');
  if (prefix !== 'mcp') return control.isBuiltinToolDisabled(name);
  return tool.length > 0 && control.isMcpToolDisabled(server!, tool.join('__'));
}

/** Names a call. Long arguments, such as whole files, count by their hash. */
export function resultKey(name: string, args: JsonRecord): string {
  const key = `${name}:${JSON.stringify(args)}`;
  if (key.length <= MAX_PLAIN_KEY) return key;
  let hash = 0;
  for (let i = 0; i < key.length; i++) hash = (Math.imul(hash, 31) + key.charCodeAt(i)) | 0;
  return `${name}:h${(hash >>> 0).toString(36)}:len${key.length}`;
}
