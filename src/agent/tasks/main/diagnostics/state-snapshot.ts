/*
 * Puts together a record of how the agent is set up. Stored settings, mcp-config.json, the request
 * and the tool names of a running task flow into one snapshot, for the most part through lists of
 * named fields. Model and MCP server addresses pass through the query masking on the way. A last
 * pass then runs `maskSecrets` over the strings of the finished record.
 */
import { join } from 'node:path';
import { attempt } from '../../../../base/data/shared/attempt';
import { isRecord, type JsonRecord, mapStrings, recordOf } from '../../../../base/data/shared/objects';
import { readJsonFile } from '../../../../base/files/main/json-file';
import type { DiagnosticsRequest } from '../../../../shell/bridge/shared/types';
import { maskSecrets } from '../../../../shell/log/shared/sanitize';
import type { MainContext } from '../../../../shell/start/main/context';
import type { StoreKey } from '../../../../shell/store/shared/keys';
import { isSealed } from '../../../../shell/store/shared/secret-parts';

/**
 * Matches anywhere in a name and in either case: `apiKey` is masked, and so is `monkey`. Without
 * the g flag, `test` keeps no position between calls.
 */
const SECRET_PARAMETER = /token|key|secret|password|auth/i;

/** An address without the values of what looks like a secret in its query. */
export function maskUrlTokens(address: string): string {
  const start = address.indexOf('?');
  if (start < 0) return address;
  const masked = address
    .slice(start + 1)
    .split('&')
    .map((pair) => {
      // The value may itself hold equals signs: `token=x=y` gives the name `token` and the parts
      // `x` and `y`, and becomes `token=***`. A bare `token` has no value and stays.
      const [name, ...value] = pair.split('=');
      return value.length > 0 && SECRET_PARAMETER.test(name!) ? `${name}=***` : pair;
    });
  return `${address.slice(0, start)}?${masked.join('&')}`;
}

/**
 * Takes over truthy values only, so a timeout of 0 or an empty string is missing from the result.
 */
const fieldsOf = (record: JsonRecord, names: readonly string[]): JsonRecord =>
  Object.fromEntries(names.filter((name) => record[name]).map((name) => [name, record[name]]));

/** Only what is named here leaves the computer: no keys, header or environment values, tokens or passwords. */
export function maskMcpServerConfig(name: string, config: unknown): JsonRecord {
  // A broken entry still gives a record, so the list stays as long as `serverCount` says.
  if (!isRecord(config)) return { name, error: 'invalid-config' };
  const { args, url, env, headers, oauth, disabled } = config;
  return {
    name,
    transport: url ? 'http' : 'stdio',
    ...fieldsOf(config, ['command', 'type', 'timeout', 'authType']),
    ...(Array.isArray(args) && { args: maskSecrets(args.map(String)) }),
    ...(typeof url === 'string' && { url: isSealed(url) ? '***' : maskUrlTokens(url) }),
    ...(disabled === true && { disabled }),
    ...(isRecord(env) && { envKeys: Object.keys(env) }),
    ...(isRecord(headers) && { headerKeys: Object.keys(headers) }),
    ...(isRecord(oauth) && {
      oauth: {
        hasToken: Boolean(oauth.accessToken),
        hasRefreshToken: Boolean(oauth.refreshToken),
        ...fieldsOf(oauth, ['expiresAt', 'scope', 'clientId']),
      },
    }),
  };
}

/** How the agent is set up. `tools`: the names that a running task knows; null without one. */
export function buildAgentStateSnapshot(
  { userData, store, now }: Pick<MainContext, 'userData' | 'store' | 'now'>,
  { autonomyLevel, sessionId, sessionPermissions }: DiagnosticsRequest,
  tools: string[] | null,
): JsonRecord {
  const stored = (key: StoreKey): JsonRecord => recordOf(attempt('[诊断] 读取设置', () => store.read(key)));
  // Names the two fields to take over, so whatever else the stored settings hold stays out.
  const endpoint = (config: JsonRecord): JsonRecord => ({
    ...(typeof config.baseUrl === 'string' && { baseUrl: maskUrlTokens(config.baseUrl) }),
    ...fieldsOf(config, ['model']),
  });
  const ai = stored('aiConfig');
  const mcpFile = readJsonFile(join(userData, 'mcp-config.json'));
  const servers = Object.entries(recordOf(mcpFile.state === 'there' ? recordOf(mcpFile.value).mcpServers : {}));
  // Only an exact true is a grant; refused permissions and other values are left out.
  const granted = Object.entries(recordOf(sessionPermissions)).filter(([, isGranted]) => isGranted === true);
  // With `tools` null both tool lists are empty and `runtimeAlive` is false; an empty array gives
  // the same lists, but true.
  const snapshot = {
    exportedAt: now().toISOString(),
    autonomyLevel: autonomyLevel ?? null,
    model: { ...endpoint(ai), thinkingDefault: ai.thinkingDefault === true },
    utilityModel: endpoint(stored('aiUtilityModel')),
    proxy: fieldsOf(stored('proxyConfig'), ['mode', 'http', 'https']),
    mcp: {
      servers: servers.map(([name, config]) => maskMcpServerConfig(name, config)),
      serverCount: servers.length,
      registeredTools: tools ?? [],
      mcpTools: (tools ?? []).filter((name) => name.startsWith('mcp__')),
      runtimeAlive: tools !== null,
    },
    session: { id: sessionId ?? null, permissions: Object.fromEntries(granted) },
  };
  // Also logins in addresses.
  return mapStrings(snapshot, (text) => String(maskSecrets(text)));
}
