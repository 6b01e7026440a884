import { join } from 'node:path';
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { hideLogins } from '../../../shell/log/shared/logins';
import { t1k } from '../shared/audit-text';
import { type AuditFields, AuditLog } from './ledger/audit-log';
import { type PathDecision, setAuditHook } from './path-guard';
import type { RuleEngine } from './rules/rule-engine';
import { SecurityConfig } from './rules/security-config';
import { mapTexts } from './sensitive/map-texts';
import { SensitiveGuard, type VaultCipher } from './sensitive/sensitive-guard';
import { takeOptions } from './set-up';

export interface SecurityOptions {
  userData: string;
  logger?: { warn(message: string): void };
  /** Without it, secrets can't be registered. */
  cipher?: VaultCipher;
  /** The stored settings of the agent. Throws when they can't be read. */
  readAgentConfig?: () => unknown;
  /** Hears of a damaged file that was set aside. */
  onDamaged?: (aside: string) => void;
  /** Hears of a file that can't be read just now. */
  onUnreadable?: (path: string) => void;
}

/** The parts of the centre. One that failed to start is null, and the user's work goes on without it. */
interface SecurityCentre {
  audit: AuditLog;
  config: SecurityConfig | null;
  sensitive: SensitiveGuard | null;
}

const PRUNE_AFTER_MS = 30_000;
const NOT_RECORDED = '[敏感保护出错，这段内容没有记录]';

let centre: SecurityCentre | null = null;
let readAgentConfig: () => unknown = () => null;

/** The one centre of the process. A second call changes nothing. */
export function initSecurity(options: SecurityOptions): SecurityCentre {
  if (centre) return centre;
  const { userData, logger = console, cipher, onDamaged, onUnreadable } = options;
  const warn = (what: string, error: unknown): void => logger.warn(`[Security] ${what}: ${errorMessage(error)}`);
  const orNull = <T>(create: () => T, what: string): T | null => {
    try {
      return create();
    } catch (error) {
      warn(what, error);
      return null;
    }
  };
  const audit = new AuditLog({ dir: join(userData, 'security'), logger, clean: cleanDetail });
  const parts = { userData, cipher, onDamaged, onUnreadable, auditRecord };
  audit.init().catch((error) => warn('审计账本初始化失败（fail-open，继续无审计运行）', error));
  readAgentConfig = options.readAgentConfig ?? readAgentConfig;
  // Its parts report to whichever ledger is open by then: two at a time would break its chain.
  centre = { audit, config: null, sensitive: null };
  centre.config = orNull(() => new SecurityConfig(parts), '规则配置加载失败（fail-open，空规则运行）');
  centre.sensitive = orNull(() => new SensitiveGuard(parts), '敏感保护加载失败（fail-open，旁路运行）');
  setTimeout(() => {
    (centre?.audit ?? audit).prune().catch((error) => warn('审计保留策略执行失败', error));
  }, PRUNE_AFTER_MS).unref();
  return centre;
}

function theCentre(): SecurityCentre | null {
  const options = takeOptions();
  if (!options) return centre;
  centre = null;
  return initSecurity(options);
}

/** The one way to report an event. Returns at once and never fails. */
export function auditRecord(fields: AuditFields): void {
  void theCentre()?.audit.record(fields);
}

export const getAudit = (): AuditLog | null => theCentre()?.audit ?? null;

export const getConfig = (): SecurityConfig | null => theCentre()?.config ?? null;

/** The user's rules for one task or one call; null while they are switched off. */
export function getRulesSnapshot(): RuleEngine | null {
  return isRulesEnabled() ? (getConfig()?.getRulesSnapshot() ?? null) : null;
}

export const isRulesEnabled = (): boolean => isFlagEnabled('securityRulesEnabled');

/** A switch in the agent's settings: on unless it is false there. Read at each call. */
export function isFlagEnabled(key: string): boolean {
  if (!theCentre()) return false;
  try {
    return recordOf(readAgentConfig())[key] !== false;
  } catch {
    return true;
  }
}

/** The guard for what goes to models; null while it is switched off. */
export function getSensitiveGuard(): SensitiveGuard | null {
  const guard = getSensitiveGuardForAdmin();
  return guard?.enabled && isFlagEnabled('sensitiveGuardEnabled') ? guard : null;
}

/** The guard for its settings, whatever its switches say. */
export const getSensitiveGuardForAdmin = (): SensitiveGuard | null => theCentre()?.sensitive ?? null;

/** No secret gets into the ledger: neither what looks like a credential nor what the user keeps from models. */
async function cleanDetail(detail: unknown): Promise<unknown> {
  try {
    const hidden = await mapTexts(detail, async (texts) => texts.map(hideLogins));
    const guard = getSensitiveGuard();
    return guard ? await guard.redact(hidden) : hidden;
  } catch {
    return NOT_RECORDED;
  }
}

/** Allowed reads aren't recorded: a task has hundreds of them. */
function recordPathDecision({ path, op, level, allowed, reason }: PathDecision): void {
  if (allowed && op === 'read') return;
  auditRecord({
    category: 'file',
    eventType: allowed ? `file.${op}` : 'file.pathguard-denied',
    decision: allowed ? 'allowed' : 'denied',
    detail: { path: t1k(path), op, level, reason: t1k(reason) },
  });
}

setAuditHook(recordPathDecision);
