/*
 * Decides, right before a start, whether a configured MCP server may be run or reached. An entry
 * with a url is held against the network rules and then against what OAuth needs; any other goes
 * through the start gate and then the command rules. Refusals by gate or rule are written to the
 * audit before they are thrown, while a missing login is only thrown.
 */
import { hostRefusal } from '../../security/main/rules/refusals';
import { auditRecord, getRulesSnapshot } from '../../security/main/security';
import { t1k } from '../../security/shared/audit-text';
import { isSafeForLogin, shownAddress } from '../shared/server-address';
import { validateStdioServerConfig } from '../shared/start-gate';
import { argsOf, hasToken, isOAuthServer, type McpServerConfig } from './config-file';
import { httpsNeeded } from './oauth-sessions';

/** The entry as it may be started now, or an error: the file can have been changed by hand since it was checked. */
export function startable(name: string, entry: McpServerConfig): McpServerConfig {
  if (!entry.url) return startableHere(name, entry);
  const verdict = getRulesSnapshot()?.evaluateNetwork(entry.url);
  // Only deny stops a server; ask lets it through, as the start has no question to put to the
  // user.
  if (verdict?.action === 'deny') {
    const { reason, audit } = hostRefusal('mcp', shownAddress(entry.url), verdict);
    auditRecord({ ...audit, decision: 'denied' });
    throw new Error(reason);
  }
  // Servers without OAuth are done here; the checks below concern the login alone.
  if (!isOAuthServer(entry)) return entry;
  if (!hasToken(entry))
    throw new Error(
      `MCP 服务器 "${name}" 需要 OAuth 登录。请用 mcp_manage oauth_login server_name="${name}" 完成授权后再连接`,
    );
  if (URL.canParse(entry.url) && !isSafeForLogin(entry.url)) throw httpsNeeded(name);
  return entry;
}

/**
 * The gate comes before the rules, so a command that it blocks is recorded as blocked even if a
 * rule would deny it too.
 */
function startableHere(name: string, entry: McpServerConfig): McpServerConfig {
  const { command } = entry;
  const refuse = (eventType: string, more: object = {}): void => {
    const detail = { source: 'mcp', server: name, command: t1k(command), ...more };
    auditRecord({ category: 'command', eventType, decision: 'denied', detail });
  };
  // The same list is checked and returned, so what starts is what the gate has seen.
  const args = argsOf(entry);
  const gate = validateStdioServerConfig({ ...entry, args });
  if (!gate.ok) {
    refuse('command.blocked');
    throw new Error(`${gate.error}（${gate.hint}）`);
  }
  // The gate must have refused an entry without a command by now; the assertion rests on that.
  const verdict = getRulesSnapshot()?.evaluateCommand(command!);
  if (verdict?.action === 'deny') {
    const { ruleId = null, note = null } = verdict;
    refuse('command.rule-denied', { ruleId, note });
    const reason = note ? `：${note}` : '';
    throw new Error(`安全规则拒绝启动 MCP 服务器 "${name}"${reason}。如需调整请到 设置 → 安全中心 修改规则。`);
  }
  // The environment is the gate's filtered one, not that of the entry.
  return { ...entry, args, env: gate.safeEnv };
}
