import { basename } from 'node:path';
import { localDateStr } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import type { BuiltinToolInfo, Guarded } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import type { Secrets } from '../../../shell/store/main/secrets';
import { SECRET_PREFIX } from '../../../shell/store/shared/secret-parts';
import type { VaultCipher } from './sensitive/sensitive-guard';
import { initSecurityLater } from './set-up';

/** The files whose damage the user is told of, as the settings call what is in them. */
const FILE_NAMES: Readonly<Record<string, string>> = {
  'rules.json': '安全规则',
  'tool-control.json': '工具管控',
  'sensitive-rules.json': '检测规则',
  'vault.bin': '敏感条目',
};

/** Loaded by the first who asks. */
const centre = () => import('./security');
const audit = async () => (await centre()).getAudit();
const config = async () => (await centre()).getConfig();
const guard = async () => (await centre()).getSensitiveGuardForAdmin();

/** The security centre, and the settings page's way to it. */
export function registerSecurity(context: MainContext): void {
  const { bridge, host, life, log, secrets, store, userData, now } = context;
  initSecurityLater(() => ({
    userData,
    logger: log,
    cipher: vaultCipher(secrets),
    readAgentConfig: () => store.read('agentConfig'),
    onDamaged: (aside) => {
      log.error('[Security] 文件已损坏，另存为:', aside);
      const name = FILE_NAMES[basename(aside).replace(/\.corrupt-.*/, '')] ?? basename(aside);
      bridge.send(life.mainWindow, 'security-file-damaged', name);
    },
  }));

  bridge.handle(
    'security:get-audit-stats',
    guarded(audit, (ledger) => ledger.getStats()),
  );
  bridge.handle(
    'security:search-audit',
    guarded(audit, (ledger, query) => ledger.search(query)),
  );
  bridge.handle(
    'security:verify-audit',
    guarded(audit, (ledger) => ledger.verify({ quarantine: true })),
  );
  bridge.handle(
    'security:clear-audit',
    guarded(audit, (ledger) => ledger.clear()),
  );
  bridge.handle(
    'security:export-audit',
    guarded(audit, async (ledger) => {
      const path = await host.dialog.save({
        title: '导出安全审计账本',
        defaultPath: `安全审计-${localDateStr(now())}.json`,
        filters: [{ name: 'JSON', extensions: ['json'] }],
      });
      return path ? ledger.exportToFile(path) : { canceled: true as const };
    }),
  );

  bridge.handle(
    'security:get-rules',
    guarded(config, (rules) => ({
      rules: rules.getRules(),
      revision: rules.getRevision(),
      securityLevel: rules.getSecurityLevel(),
    })),
  );
  bridge.handle(
    'security:save-rules',
    guarded(config, (rules, patch) => rules.saveRules(patch ?? {})),
  );
  bridge.handle(
    'security:reset-rules',
    guarded(config, (rules, category) => rules.resetCategoryToPreset(category)),
  );
  bridge.handle(
    'security:set-security-level',
    guarded(config, (rules, level) => rules.applySecurityLevel(level)),
  );
  bridge.handle(
    'security:get-tool-control',
    guarded(config, (rules) => rules.getToolControl()),
  );
  bridge.handle(
    'security:save-tool-control',
    guarded(config, (rules, control) => rules.saveToolControl(control)),
  );
  bridge.handle('security:list-builtin-tools', listBuiltinTools);

  bridge.handle(
    'security:sensitive-get-state',
    guarded(guard, (sensitive) => ({
      rules: sensitive.listRules(),
      entries: sensitive.listEntries(),
      enabled: sensitive.enabled,
    })),
  );
  bridge.handle(
    'security:sensitive-set-enabled',
    guarded(guard, (sensitive, on) => sensitive.setEnabled(Boolean(on))),
  );
  bridge.handle(
    'security:sensitive-save-rule',
    guarded(guard, (sensitive, rule) => sensitive.saveUserRule(rule)),
  );
  bridge.handle(
    'security:sensitive-delete-rule',
    guarded(guard, (sensitive, id) => sensitive.deleteRule(id)),
  );
  bridge.handle(
    'security:sensitive-save-entry',
    guarded(guard, (sensitive, entry) => sensitive.saveEntry(entry?.id, entry?.name, entry?.plaintext)),
  );
  bridge.handle(
    'security:sensitive-delete-entry',
    guarded(guard, (sensitive, id) => sensitive.deleteEntry(id)),
  );
  bridge.handle(
    'security:sensitive-preview',
    guarded(guard, async (sensitive, text) => ({ preview: await sensitive.preview(String(text ?? '')) })),
  );
}

/** Answers with the failure instead of making the page's call fail. */
function guarded<T, Args extends unknown[], Answer>(
  find: () => Promise<T | null>,
  run: (object: T, ...args: Args) => Answer | Promise<Answer>,
): (...args: Args) => Promise<Guarded<Answer>> {
  return async (...args) => {
    try {
      const object = await find();
      return object ? await run(object, ...args) : { error: 'security-center-not-ready' };
    } catch (error) {
      return { error: errorMessage(error) };
    }
  };
}

async function listBuiltinTools(): Promise<BuiltinToolInfo[]> {
  const [{ TOOL_META }, { REQUIRED_TOOLS }] = await Promise.all([
    import('../../tools/shared/tool-meta'),
    import('./rules/security-config'),
  ]);
  return [...TOOL_META].map(([name, { category, risk }]) => ({
    name,
    category,
    risk,
    required: REQUIRED_TOOLS.includes(name),
  }));
}

/** Refuses where other secrets would rather be kept in the clear than lost. */
function vaultCipher(secrets: Secrets): VaultCipher {
  return {
    encrypt(text) {
      const sealed = secrets.encrypt(text);
      if (sealed === text) throw new Error('系统加密不可用，没有保存');
      return sealed.slice(SECRET_PREFIX.length);
    },
    decrypt(ciphertext) {
      const sealed = SECRET_PREFIX + ciphertext;
      const text = secrets.decrypt(sealed, 'sealed');
      if (text === sealed) throw new Error('无法解密');
      return text;
    },
  };
}
