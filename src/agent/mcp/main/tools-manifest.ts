import { join } from 'node:path';
import { isRecord, recordOf } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { readJsonFile } from '../../../base/files/main/json-file';
import type { InputSchema } from '../../tools/main/arguments';

export interface McpToolDefinition {
  name: string;
  description?: string;
  inputSchema?: InputSchema;
}

interface ManifestEntry {
  savedAt: string; // ISO 8601
  tools: McpToolDefinition[];
  /** Why the server didn't start the last time. */
  failure?: string;
  /** It wants the user to sign in. */
  needsLogin?: true;
}

/** The tools that each server had the last time: a task offers them without starting the server. */
export type ToolsManifest = Record<string, ManifestEntry>;

const pathOf = (userData: string): string => join(userData, 'mcp-tools-manifest.json');

/** A cache: what can't be read is asked for again. */
export function readManifest(userData: string, log: { warn(...parts: unknown[]): void }): ToolsManifest {
  const content = readJsonFile(pathOf(userData));
  if (content.state === 'damaged' || content.state === 'unreadable')
    log.warn('[MCPManager] 工具清单缓存读取失败（按空表处理）:', content.reason);
  const manifest: ToolsManifest = Object.create(null);
  for (const [name, entry] of Object.entries(recordOf(content.state === 'there' ? content.value : null))) {
    const { savedAt, tools, failure, needsLogin } = recordOf(entry);
    manifest[name] = {
      savedAt: String(savedAt),
      tools: toolDefinitions(tools),
      ...(typeof failure === 'string' && { failure }),
      ...(needsLogin === true && { needsLogin }),
    };
  }
  return manifest;
}

export function writeManifest(userData: string, manifest: ToolsManifest): void {
  replaceFileSync(pathOf(userData), JSON.stringify(manifest, null, 2));
}

/** Of what a server lists, only what tools are made of, each name once: some give the same page again and again. */
export function toolDefinitions(listed: unknown): McpToolDefinition[] {
  if (!Array.isArray(listed)) return [];
  const definitions = listed.filter(isRecord).flatMap(({ name, description, inputSchema }) =>
    typeof name === 'string' && name
      ? {
          name,
          ...(typeof description === 'string' && { description }),
          ...(isRecord(inputSchema) && { inputSchema: inputSchema as InputSchema }),
        }
      : [],
  );
  return [...new Map(definitions.map((definition) => [definition.name, definition])).values()];
}
