import { isDeepStrictEqual } from 'node:util';
import { isRecord, recordOf } from '../../../base/data/shared/objects';
import type { ExportPart, MainContext } from '../../../shell/start/main/context';
import { McpConfigFile, type McpServerConfig } from './config-file';
import { withOwnPlace } from './memory-file';

/**
 * Takes the servers to another computer. What may hold a key or a login, addresses and arguments included, goes along
 * only with the keys. Those that are brought stay switched off until the user wants them.
 */
export function carriedServers(context: MainContext): Omit<ExportPart, 'name'> {
  const file = new McpConfigFile(context);
  return {
    async take(withKeys) {
      const { mcpServers } = await file.latest();
      const servers = Object.entries(mcpServers).map(([name, entry]) => [name, withKeys ? whole(entry) : plain(entry)]);
      return { content: Object.fromEntries(servers), left: 0 };
    },
    async bring(part) {
      const brought = Object.entries(recordOf(part)).filter((entry): entry is [string, McpServerConfig] =>
        isRecord(entry[1]),
      );
      if (brought.length === 0) return;
      await file.change(({ mcpServers }) => {
        for (const [name, entry] of brought) {
          const own = withOwnPlace(entry, context.userData);
          const isKnown = Object.entries(mcpServers).some(
            ([other, server]) => (other === name || other.startsWith(`${name}-`)) && isWithin(own, server),
          );
          if (!isKnown) mcpServers[freeName(name, mcpServers)] = { ...own, disabled: true };
        }
      });
    },
  };
}

const plain = ({ command, type, authType, timeout }: McpServerConfig): McpServerConfig =>
  JSON.parse(JSON.stringify({ command, type, authType, timeout }));

/** A login that was under way ends here. */
const whole = ({ oauthPending: _, ...entry }: McpServerConfig): McpServerConfig => entry;

/** Whether a server is set up so already, whatever its login and its switch. */
const isWithin = ({ disabled: _, oauth: __, ...brought }: McpServerConfig, server: McpServerConfig): boolean =>
  isDeepStrictEqual({ ...server, ...brought }, server);

function freeName(name: string, taken: Readonly<Record<string, unknown>>): string {
  let free = name;
  for (let copy = 2; taken[free]; copy++) free = `${name}-${copy}`;
  return free;
}
