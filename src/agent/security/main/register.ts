/*
 * Connects the settings page to the security centre: it prepares the options the centre is set up
 * with and puts handlers for the `security:` channels on the bridge. The centre's module is
 * imported dynamically when a request first needs it. A handler made by `handling` looks up its
 * part of the centre again on every request, passes it on with the page's arguments, and turns a
 * failure into an `error` answer. The cipher for the vault is built here too, on top of the
 * application's own secrets.
 */
import { basename } from 'node:path';
import { localDateStr } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import type { InvokeHandlers } from '../../../shell/bridge/main/bridge';
import type { InvokeChannels } from '../../../shell/bridge/shared/channels';
import type { BuiltinToolInfo } from '../../../shell/bridge/shared/types';
import type { MainContext } from '../../../shell/start/main/context';
import type { Secrets } from '../../../shell/store/main/secrets';
import { SECRET_PREFIX } from '../../../shell/store/shared/secret-parts';
import type { SecurityOptions } from './security';
import type { VaultCipher } from './sensitive/sensitive-guard';
import { initSecurityLater } from './set-up';

/** The files whose damage the user is told of, as the settings call what is in them. */
const FILE_NAMES: Readonly<Record<string, string>> = {
  'rules.json': '安全规则',
  'tool-control.json': '工具管控',
  'sensitive-rules.json': '检测规则',
  'vault.bin': '敏感条目',
};

/**
 * Narrows the bridge's channels to those with this prefix, so `handling` can't be used to register
 * any other.
 */
type SecurityChannel = Extract<keyof InvokeChannels, `security:${string}`>;

/** Loaded by the first who asks. */
const centre = () => import('./security');

/** The security centre, and the settings page's way to it. */
export function registerSecurity(context: MainContext): void {
  const { bridge, life, log, secrets, store, userData } = context;
  const options = (): SecurityOptions => ({
    userData,
    logger: log,
    cipher: vaultCipher(secrets),
    readAgentConfig: () => store.read('agentConfig'),
    onDamaged: (aside) => {
      log.error('[Security] 文件已损坏，另存为:', aside);
      // The copy set aside carries a suffix, which has to go before the lookup:
      // `vault.bin.corrupt-1` becomes `vault.bin` and is shown as 敏感条目. A file missing from the
      // table is shown by its name on disk, suffix included.
      const name = FILE_NAMES[basename(aside).replace(/\.corrupt-.*/, '')] ?? basename(aside);
      bridge.send(life.mainWindow, 'security-file-damaged', name);
    },
    onUnreadable: (path) => {
      log.error('[Security] 文件暂时无法读取:', path);
      bridge.send(life.mainWindow, 'security-file-unreadable', FILE_NAMES[basename(path)] ?? basename(path));
    },
  });
  initSecurityLater(options);
  // What the old centre knows is gone from the disk.
  life.onCleared.push(() => initSecurityLater(options));
  answerForLedger(context);
  answerForRules(context);
  answerForGuard(context);
}

function answerForLedger(context: MainContext): void {
  const { host, now } = context;
  const handle = handling(context, async () => (await centre()).getAudit());
  handle('security:get-audit-stats', (ledger) => ledger.getStats());
  handle('security:search-audit', (ledger, query) => ledger.search(query));
  handle('security:verify-audit', (ledger) => ledger.verify({ quarantine: true }));
  handle('security:clear-audit', (ledger) => ledger.clear());
  handle('security:export-audit', async (ledger) => {
    const path = await host.dialog.save({
      title: '导出安全审计账本',
      defaultPath: `安全审计-${localDateStr(now())}.json`,
      filters: [{ name: 'JSON', extensions: ['json'] }],
    });
    // Closing the dialog without a choice is an answer of its own, not an error, and the ledger
    // isn't touched.
    return path ? ledger.exportToFile(path) : { canceled: true as const };
  });
}

function answerForRules(context: MainContext): void {
  const handle = handling(context, async () => (await centre()).getConfig());
  handle('security:get-rules', (config) => ({
    rules: config.getRules(),
    revision: config.getRevision(),
    securityLevel: config.getSecurityLevel(),
  }));
  // Describes the rules that the page sends along, which may not be saved yet. The config goes
  // unused, but the request still needs it: without one the answer is the not-ready error.
  handle('security:describe-rules', async (_config, category, rules) => {
    const { describeRules } = await import('./rules/coverage');
    return { rules: describeRules(category, rules) };
  });
  handle('security:save-rules', (config, patch) => config.saveRules(patch ?? {}));
  handle('security:reset-rules', (config, category) => config.resetCategoryToPreset(category));
  handle('security:set-security-level', (config, level) => config.applySecurityLevel(level));
  handle('security:get-tool-control', (config) => config.getToolControl());
  handle('security:save-tool-control', (config, control) => config.saveToolControl(control));
  // Registered without `handling`, since the list needs no part of the centre and can be given
  // before there is one. A failure here therefore rejects instead of coming back as `error`.
  context.bridge.handle('security:list-builtin-tools', listBuiltinTools);
}

function answerForGuard(context: MainContext): void {
  const handle = handling(context, async () => (await centre()).getSensitiveGuardForAdmin());
  handle('security:sensitive-get-state', (guard) => ({
    rules: guard.listRules(),
    entries: guard.listEntries(),
    enabled: guard.enabled,
  }));
  handle('security:sensitive-set-enabled', (guard, on) => guard.setEnabled(Boolean(on)));
  handle('security:sensitive-save-rule', (guard, rule) => guard.saveUserRule(rule));
  handle('security:sensitive-delete-rule', (guard, id) => guard.deleteRule(id));
  // With no entry at all, `saveEntry` gets three undefined values and decides itself, instead of
  // the access throwing here.
  handle('security:sensitive-save-entry', (guard, entry) => guard.saveEntry(entry?.id, entry?.name, entry?.plaintext));
  handle('security:sensitive-delete-entry', (guard, id) => guard.deleteEntry(id));
  handle('security:sensitive-preview', async (guard, text) => ({ preview: await guard.preview(String(text ?? '')) }));
}

/** For channels that may answer with an error: so the page hears of every failure. */
function handling<T>({ bridge }: MainContext, find: () => Promise<T | null>) {
  // `T` is the part that `find` yields; `C` ties the arguments and the result of `answer` to the
  // one channel being registered.
  return <C extends SecurityChannel>(
    channel: C,
    answer: (part: T, ...args: Parameters<InvokeChannels[C]>) => ReturnType<InvokeHandlers[C]>,
  ): void => {
    const handler = async (...args: Parameters<InvokeChannels[C]>): Promise<unknown> => {
      try {
        // Stands inside the `try`, so a failed import of the centre reaches the page as an error
        // as well.
        const part = await find();
        // The `await` is needed: returning the bare promise would let a later rejection slip past
        // the `catch`.
        return part ? await answer(part, ...args) : { error: 'security-center-not-ready' };
      } catch (error) {
        return { error: errorMessage(error) };
      }
    };
    // The handler is typed as returning `unknown` because of the added error answers, so the
    // compiler doesn't check here that a channel's type allows them.
    bridge.handle(channel, handler as InvokeHandlers[C]);
  };
}

async function listBuiltinTools(): Promise<BuiltinToolInfo[]> {
  const [{ ownToolName, TOOL_META }, { REQUIRED_TOOLS }] = await Promise.all([
    import('../shared/tool-meta'),
    import('./rules/security-config'),
  ]);
  // Keeps a name only if `ownToolName` gives it back unchanged; one that it maps to another name
  // is left out.
  const tools = [...TOOL_META].filter(([name]) => ownToolName(name) === name);
  return tools.map(([name, { category, risk }]) => ({ name, category, risk, required: REQUIRED_TOOLS.includes(name) }));
}

/** Refuses where other secrets would rather be kept in the clear than lost. */
function vaultCipher(secrets: Secrets): VaultCipher {
  return {
    encrypt(text) {
      const sealed = secrets.encrypt(text);
      // Text that comes back unchanged wasn't encrypted. Throwing here keeps the plain text from
      // being handed on as if it were sealed.
      if (sealed === text) throw new Error('系统加密不可用，没有保存');
      // The prefix is cut off here and put back in `decrypt`, so the two must change together, or
      // what was stored before can't be read.
      return sealed.slice(SECRET_PREFIX.length);
    },
    decrypt(ciphertext) {
      const sealed = SECRET_PREFIX + ciphertext;
      const text = secrets.decrypt(sealed, 'sealed');
      // Getting the sealed text back means that it couldn't be opened; without this check the
      // caller would take ciphertext for the entry's content.
      if (text === sealed) throw new Error('无法解密');
      return text;
    },
  };
}
