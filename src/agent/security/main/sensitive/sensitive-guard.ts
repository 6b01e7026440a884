import { createHmac, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { errorMessage, recordOf, recordsOf } from '../../../../base/data/shared/objects';
import { JsonFile } from '../../../../base/files/main/json-file';
import { runJob } from '../../../../base/process/main/jobs';
import type { SensitiveRule } from '../../../../shell/bridge/shared/types';
import {
  DENIED_PLACEHOLDER,
  FAILED_PLACEHOLDER,
  newSessionMap,
  nextToken,
  type SessionMap,
} from '../../shared/session-map';
import type { AuditFields } from '../ledger/audit-log';
import { BUILTIN_PREFIX, BUILTIN_RULES } from './builtin-rules';
import {
  foldCase,
  normalizeForDetect,
  placesOf,
  type SensitiveHit,
  type Source,
  sourceOfRule,
  withoutOverlaps,
} from './detect';
import { mapTexts } from './map-texts';
import { compileRuleRegex, type PatternSearch, type Span, spansOf } from './patterns';
import { viewsOf } from './unescaped';

/** Ciphertexts are Base64. Both may throw. */
export interface VaultCipher {
  encrypt(text: string): string;
  decrypt(ciphertext: string): string;
}

interface VaultEntry {
  id: string;
  name: string;
  ciphertext: string;
}

export interface SensitiveGuardOptions {
  userData: string;
  cipher?: VaultCipher;
  auditRecord?: (fields: AuditFields) => void;
  /** Hears of a damaged file that was set aside. */
  onDamaged?: (aside: string) => void;
  /** Hears of a file that can't be read just now. */
  onUnreadable?: (path: string) => void;
  /** Searches for the user's own patterns beside the main process. */
  findPatterns?: (search: PatternSearch) => Promise<Span[][][]>;
}

interface MaskOptions {
  /** Rules with the decision "ask" that the user allowed to send as they are. */
  allowRuleIds?: readonly string[];
  /** Asked for each hit of a rule with that decision that isn't among them. */
  mayPass?: (rule: SensitiveRule) => Promise<boolean>;
}

export interface Masked {
  hitCount: number;
  deniedCount: number;
  /** How many hits were masked or denied, by rule. */
  byRule: Record<string, number>;
}

type Saved = { ok: true } | { ok: false; error: string };

const PATTERN_MS = 3000;
/** More of them would make an entry too long for the ledger. */
const MAX_FINGERPRINTS = 500;
const DECISIONS: readonly SensitiveRule['decision'][] = ['mask', 'deny', 'ask', 'allow_plaintext'];
const BUILTIN = BUILTIN_RULES.filter(({ enabled }) => enabled).map((rule) => ({
  rule,
  pattern: new RegExp(rule.pattern!, 'g'),
}));
/** Fingerprints in the ledger can be compared within a run, and guessed by nobody. */
const FINGERPRINT_KEY = randomBytes(32);

const findInWorker = async (search: PatternSearch): Promise<Span[][][]> =>
  (await runJob('sensitive-patterns', search, { timeoutMs: PATTERN_MS })) as Span[][][];

/** Keeps the user's sensitive data out of what the agent sends to models. */
export class SensitiveGuard {
  private readonly rulesFile: JsonFile;
  private readonly vaultFile: JsonFile;
  private readonly cipher: VaultCipher | undefined;
  private readonly auditRecord: (fields: AuditFields) => void;
  private readonly findPatterns: (search: PatternSearch) => Promise<Span[][][]>;
  private isLoaded = false;
  private isOn = true;
  private userRules: SensitiveRule[] = [];
  private entries: VaultEntry[] = [];

  constructor(options: SensitiveGuardOptions) {
    const { userData, cipher, auditRecord = () => {}, findPatterns = findInWorker } = options;
    const { onDamaged = () => {}, onUnreadable } = options;
    if (typeof userData !== 'string') throw new Error('[SensitiveGuard] userData 必填');
    this.cipher = cipher;
    this.auditRecord = auditRecord;
    this.findPatterns = findPatterns;
    this.rulesFile = new JsonFile(join(userData, 'security', 'sensitive-rules.json'), { onDamaged, onUnreadable });
    this.vaultFile = new JsonFile(join(userData, 'security', 'vault.bin'), { onDamaged, onUnreadable });
    try {
      this.load();
    } catch (error) {
      console.warn('[SensitiveGuard] 文件暂时无法读取，下次使用时重试:', errorMessage(error));
    }
  }

  /** Throws while a file can't be read: without the user's rules and secrets nothing may count as clean. */
  private load(): void {
    if (this.isLoaded) return;
    const stored = recordOf(this.rulesFile.read());
    const { entries } = recordOf(this.vaultFile.read());
    this.isOn = stored.enabled !== false;
    this.userRules = recordsOf<SensitiveRule>(stored.rules).filter(({ id }) => isUserId(id));
    this.entries = recordsOf<VaultEntry>(entries);
    this.isLoaded = true;
    this.dropInvalidRules();
  }

  private dropInvalidRules(): void {
    this.userRules = this.userRules.filter(({ id, capability, pattern }) => {
      const isValid = capability !== 'regex' || compileRuleRegex(pattern) !== null;
      if (!isValid) this.audit('rule-rejected', 'error', { ruleId: id, reason: 'invalid-pattern' });
      return isValid;
    });
  }

  private audit(event: string, decision: AuditFields['decision'], detail: object): void {
    this.auditRecord({ category: 'sensitive', eventType: `sensitive.${event}`, decision, detail });
  }

  // --- What the settings page manages

  get enabled(): boolean {
    return this.isOn;
  }

  setEnabled(enabled: boolean): { ok: true } {
    this.load();
    this.saveRules(this.userRules, enabled);
    this.audit(enabled ? 'enabled' : 'disabled', 'info', {});
    return { ok: true };
  }

  getRule(ruleId: string): SensitiveRule | null {
    return [...BUILTIN_RULES, ...this.userRules].find(({ id }) => id === ruleId) ?? null;
  }

  /** Those of the program first. */
  listRules(): SensitiveRule[] {
    this.load();
    return structuredClone([...BUILTIN_RULES, ...this.userRules]);
  }

  saveUserRule(rule: Partial<SensitiveRule> | null | undefined): Saved {
    this.load();
    if (!rule || !isUserId(rule.id)) return { ok: false, error: 'builtin 规则只读' };
    if (rule.capability === 'regex' && !compileRuleRegex(rule.pattern)) {
      return { ok: false, error: '正则非法或过于危险（嵌套无限量词）' };
    }
    if (rule.capability === 'keyword' && !(Array.isArray(rule.keywords) && rule.keywords.length > 0)) {
      return { ok: false, error: 'keyword 规则需要 keywords 数组' };
    }
    if (!DECISIONS.includes(rule.decision!)) return { ok: false, error: '非法 decision' };
    this.saveRules(withEntry(this.userRules, rule as SensitiveRule));
    return { ok: true };
  }

  deleteRule(ruleId: string): Saved {
    this.load();
    if (!isUserId(ruleId)) return { ok: false, error: 'builtin 规则只读' };
    const left = this.userRules.filter(({ id }) => id !== ruleId);
    if (left.length === this.userRules.length) return { ok: false, error: '规则不存在' };
    this.saveRules(left);
    return { ok: true };
  }

  /** A change counts once it is written. */
  private saveRules(rules: SensitiveRule[], enabled = this.isOn): void {
    this.rulesFile.write({ version: 1, enabled, rules });
    this.userRules = rules;
    this.isOn = enabled;
  }

  /** `isIdle`: it protects nothing, since it can't be decrypted any more. */
  listEntries(): { id: string; name: string; isIdle?: true }[] {
    this.load();
    const open = new Set(this.openVault(() => {}).map(({ source }) => source.ruleId));
    return this.entries.map(({ id, name }) => ({ id, name, ...(!open.has(`vault:${id}`) && { isIdle: true }) }));
  }

  /** The plain text is encrypted before anything is kept, and never given back. */
  saveEntry(
    id: string | null | undefined,
    name: string,
    plaintext: string,
  ): { ok: true; id: string } | { ok: false; error: string } {
    this.load();
    if (!name || typeof plaintext !== 'string' || !plaintext.trim()) return { ok: false, error: 'name 与明文必填' };
    if (!this.cipher) throw new Error('[SensitiveGuard] 未注入 cipher，无法加密保存');
    const entry = {
      id: id || `ve-${randomBytes(6).toString('hex')}`,
      name,
      ciphertext: this.cipher.encrypt(plaintext),
    };
    this.saveVault(withEntry(this.entries, entry));
    this.audit('entry-saved', 'info', { entryId: entry.id, name });
    return { ok: true, id: entry.id };
  }

  deleteEntry(id: string): Saved {
    this.load();
    const left = this.entries.filter((entry) => entry.id !== id);
    if (left.length === this.entries.length) return { ok: false, error: '条目不存在' };
    this.saveVault(left);
    return { ok: true };
  }

  private saveVault(entries: VaultEntry[]): void {
    this.vaultFile.write({ version: 1, entries });
    this.entries = entries;
  }

  async preview(text: string): Promise<string> {
    return (await this.maskOut(text)).text;
  }

  // --- Detection

  /** What is to be kept from the model, in the order of the text and without overlaps. */
  async detect(text: string): Promise<SensitiveHit[]> {
    return withoutOverlaps((await this.detectAll([text]))[0]!);
  }

  /** All hits by text, also those that overlap. `onClosed`: hears of vault entries that can't be decrypted. */
  private async detectAll(
    texts: readonly string[],
    onClosed = (entryId: string): void => this.audit('error', 'error', { where: 'vault-decrypt', entryId }),
  ): Promise<SensitiveHit[][]> {
    this.load();
    const normalized = texts.map(normalizeForDetect);
    const rules = this.userRules.filter(isDetecting);
    const keywords = rules.filter(({ capability }) => capability === 'keyword');
    const patterns = rules.filter(({ capability }) => capability === 'regex');
    const secrets = this.openVault(onClosed);
    const own =
      patterns.length > 0 && texts.some(Boolean)
        ? await this.findPatterns({ texts: normalized, patterns: patterns.map(({ pattern }) => pattern!) })
        : [];
    return texts.map((text, at) => {
      const plain = normalized[at]!;
      const views = keywords.length + secrets.length > 0 ? viewsOf(foldCase(plain)) : [];
      const placesOfWord = (word: string): Span[] =>
        views.flatMap((view) => placesOf(word, view.text).map(view.placeOf));
      const placesOfRule = (rule: SensitiveRule): Span[] =>
        rule.capability === 'regex' ? (own[at]?.[patterns.indexOf(rule)] ?? []) : wordsOf(rule).flatMap(placesOfWord);
      const allowed = rules.filter(isAllowing).flatMap(placesOfRule);
      const isAllowed = ([start, end]: Span): boolean => allowed.some(([from, to]) => from <= start && end <= to);
      const spans: [Source, Span[]][] = [
        ...BUILTIN.map(({ rule, pattern }): [Source, Span[]] => [sourceOfRule(rule), spansOf(pattern, plain)]),
        ...rules
          .filter((rule) => !isAllowing(rule))
          .map((rule): [Source, Span[]] => [sourceOfRule(rule), placesOfRule(rule)]),
      ].map(([source, places]) => [source, places.filter((place) => !isAllowed(place))]);
      // What was registered as a secret stays one.
      spans.push(...secrets.map(({ source, word }): [Source, Span[]] => [source, placesOfWord(word)]));
      return spans.flatMap(([source, places]) =>
        places.map(([start, end]): SensitiveHit => ({ ...source, start, end, plaintext: text.slice(start, end) })),
      );
    });
  }

  /** The vault's plain texts for one search; they aren't kept. */
  private openVault(onClosed: (entryId: string) => void): { source: Source; word: string }[] {
    return this.entries.flatMap(({ id, name, ciphertext }) => {
      try {
        // Blanks are pasted along, and one of blanks alone would fit in every indented line.
        const word = foldCase(normalizeForDetect(this.cipher!.decrypt(ciphertext))).trim();
        return word ? [{ source: { ruleId: `vault:${id}`, name: name || '敏感条目', kind: 'entry' }, word }] : [];
      } catch {
        onClosed(id);
        return [];
      }
    });
  }

  // --- Masking

  async maskOut(
    text: string,
    sessionMap: SessionMap = newSessionMap(),
    options: MaskOptions = {},
  ): Promise<Masked & { text: string; sessionMap: SessionMap }> {
    const { texts, ...counts } = await this.maskTexts([text], sessionMap, options);
    return { text: texts[0]!, sessionMap, ...counts };
  }

  /**
   * Masks the texts, keys and numbers in a value, with one entry in the ledger. Never rejects: what can't be searched is
   * replaced as a whole.
   */
  async maskForModel(value: unknown, sessionMap: SessionMap, options: MaskOptions = {}): Promise<unknown> {
    try {
      return await mapTexts(value, async (texts) => (await this.maskTexts(texts, sessionMap, options)).texts);
    } catch (error) {
      console.warn('[SensitiveGuard] 遮蔽失败，内容没有发送:', errorMessage(error));
      this.audit('error', 'error', { where: 'mask' });
      return FAILED_PLACEHOLDER;
    }
  }

  /** A value for the ledger, without what would be kept from the model. Reports nothing: that would be an entry again. */
  redact(value: unknown): Promise<unknown> {
    return mapTexts(value, async (texts) => {
      const hits = this.isOn ? await this.detectAll(texts, () => {}) : [];
      return texts.map((text, at) => replaceHits(text, withoutOverlaps(hits[at] ?? []), () => '***'));
    });
  }

  private async maskTexts(
    texts: readonly string[],
    map: SessionMap,
    options: MaskOptions,
  ): Promise<Masked & { texts: string[] }> {
    const found = this.isOn ? await this.detectAll(texts) : [];
    if (found.flat().length === 0) return { texts: [...texts], hitCount: 0, deniedCount: 0, byRule: {} };
    const { kept, passed } = await this.settle(found, options);
    const masked = texts.map((text, at) =>
      replaceHits(text, kept[at]!, ({ ruleId, plaintext }) =>
        this.isDenied(ruleId) ? DENIED_PLACEHOLDER : nextToken(map, plaintext),
      ),
    );
    return { texts: masked, ...this.report(kept.flat(), passed) };
  }

  private isDenied = (ruleId: string): boolean => this.getRule(ruleId)?.decision === 'deny';

  /** What the user lets pass hides nothing else that is to be kept in the same place. */
  private async settle(
    found: readonly SensitiveHit[][],
    { allowRuleIds = [], mayPass }: MaskOptions,
  ): Promise<{ kept: SensitiveHit[][]; passed: SensitiveHit[] }> {
    const answers = new Map<string, boolean>();
    const passes = ({ ruleId }: SensitiveHit): boolean => answers.get(ruleId) === true;
    for (;;) {
      const kept = found.map((hits) => withoutOverlaps(hits.filter((hit) => !passes(hit))));
      const rules = [...new Set(kept.flat().map(({ ruleId }) => ruleId))].map((id) => this.getRule(id));
      const next = rules.find((rule) => rule?.decision === 'ask' && !answers.has(rule.id));
      if (!next) return { kept, passed: found.flatMap((hits) => withoutOverlaps(hits.filter(passes))) };
      answers.set(next.id, allowRuleIds.includes(next.id) || (await mayPass?.(next)) === true);
    }
  }

  private report(kept: readonly SensitiveHit[], passed: readonly SensitiveHit[]): Masked {
    const counts = new Map<string, number>();
    for (const { ruleId } of kept) counts.set(ruleId, (counts.get(ruleId) ?? 0) + 1);
    const all = [...kept, ...passed];
    const hitCount = all.length;
    const deniedCount = kept.filter(({ ruleId }) => this.isDenied(ruleId)).length;
    this.audit(deniedCount > 0 ? 'denied' : 'masked', deniedCount > 0 ? 'denied' : 'info', {
      hitCount,
      deniedCount,
      rules: [...counts].map(([ruleId, count]) => ({ ruleId, count })),
      fingerprints: all.slice(0, MAX_FINGERPRINTS).map(({ plaintext }) => fingerprint(plaintext)),
    });
    return { hitCount, deniedCount, byRule: Object.fromEntries(counts) };
  }
}

const isAllowing = ({ decision }: SensitiveRule): boolean => decision === 'allow_plaintext';

const isDetecting = ({ enabled, capability }: SensitiveRule): boolean =>
  enabled !== false && (capability === 'regex' || capability === 'keyword');

const isUserId = (id: unknown): id is string => typeof id === 'string' && id !== '' && !id.startsWith(BUILTIN_PREFIX);

/** In the place of the one with the same id, else behind the others. */
function withEntry<T extends { id: string }>(list: readonly T[], entry: T): T[] {
  return list.some(({ id }) => id === entry.id)
    ? list.map((item) => (item.id === entry.id ? entry : item))
    : [...list, entry];
}

function wordsOf({ keywords }: SensitiveRule): string[] {
  const words = Array.isArray(keywords) ? keywords : [];
  // Lists such as "张三、李四" were once stored as one word.
  const single = words.filter((word) => typeof word === 'string').flatMap((word) => word.split('、'));
  // One of blanks alone would fit everywhere.
  return single.map((word) => foldCase(normalizeForDetect(word)).trim());
}

const fingerprint = (plaintext: string): string =>
  createHmac('sha256', FINGERPRINT_KEY).update(plaintext).digest('hex').slice(0, 8);

function replaceHits(text: string, hits: readonly SensitiveHit[], replace: (hit: SensitiveHit) => string): string {
  let end = 0;
  const parts = hits.map((hit) => {
    const before = text.slice(end, hit.start);
    end = hit.end;
    return before + replace(hit);
  });
  return parts.join('') + text.slice(end);
}
