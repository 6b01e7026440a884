/*
 * Drives the audit ledger's card on the security page: its totals, a search that grows page by
 * page, and the buttons that verify, export and clear it. `bindLedgerCard` ties the controls to
 * these actions, and each of them asks the main process through `request`, which throws on
 * refusal. The search keeps its entries, cursor and query at module level, so that a further page
 * continues the list on display. Verifying, and a finished export or clearing, emit `changed` with
 * 'ledger', for whoever shows the ledger.
 */
import { html, nothing, render } from 'lit-html';
import { localStamp } from '../../../base/data/shared/dates';
import { timeName } from '../../../base/data/shared/day-names';
import { inWords } from '../../../base/data/shared/in-words';
import { sizeText } from '../../../base/data/shared/numbers';
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import type {
  AuditEntry,
  AuditSearchPage,
  AuditSearchQuery,
  AuditVerifyResult,
} from '../../../shell/bridge/shared/types';
import { emptyNote } from '../../../shell/settings/page/empty-note';
import { whileBusy } from '../../../shell/ui/page/busy';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { changed, Refusal, request, tellFailure, whileSaying } from './requests';

const DECISION_LABELS: Partial<Record<string, string>> = {
  allowed: '放行',
  denied: '拒绝',
  asked: '询问',
  info: '记录',
  error: '异常',
};
const CATEGORY_LABELS: Partial<Record<string, string>> = {
  tool: '工具',
  file: '文件',
  command: '命令',
  network: '网络',
  config: '配置',
  security: '安全',
};
/**
 * The other decisions get a tag without a colour.
 */
const DECISION_COLOURS: Partial<Record<string, string>> = { allowed: 'success', denied: 'danger' };

const PAGE_SIZE = 100;

let entries: AuditSearchPage['entries'] = [];
/**
 * Where the next page begins; null before the first answer and after the last page.
 */
let cursor: string | null = null;
/** What the list holds: further pages belong to it, whatever was chosen since. */
let shownQuery: AuditSearchQuery = {};
let isSearching = false;

export async function loadStats(): Promise<void> {
  try {
    const { totalEntries, segmentCount, totalBytes, lastTimestamp } = await request('security:get-audit-stats');
    const last = lastTimestamp ? ` · 最近写入 ${timeName(lastTimestamp)}` : '';
    const text = `累计 ${totalEntries} 条事件 · ${segmentCount} 个段文件 · ${sizeText(totalBytes)}${last}`;
    setText('security-audit-stats', text);
  } catch (error) {
    // While the centre still starts, it refuses with this fixed message. That reads as a request
    // to wait, not as a failure.
    const isStarting = error instanceof Refusal && error.message === 'security-center-not-ready';
    setText(
      'security-audit-stats',
      isStarting ? '账本初始化中，稍后刷新' : `统计加载失败：${inWords(errorMessage(error))}`,
    );
  }
}

const show = (content: unknown): unknown => render(content, byId('security-audit-list')!);

/** A search that is asked for while another runs is dropped. */
export async function searchAudit(isNextPage = false): Promise<void> {
  if (isSearching) return;
  isSearching = true;
  // A new search freezes the fields into `shownQuery`. If the keyword is changed afterwards and
  // "more" is pressed, the next page still belongs to the old keyword and fits the rows above it.
  if (!isNextPage) {
    entries = [];
    cursor = null;
    shownQuery = query();
    show(emptyNote('检索中…'));
  }
  try {
    const page = await request('security:search-audit', { ...shownQuery, ...(cursor && { cursor }) });
    entries = [...entries, ...page.entries];
    cursor = page.nextCursor;
    show(entries.length > 0 ? entries.map(entryRow) : emptyNote('无匹配的审计记录'));
  } catch (error) {
    // `entries` and `cursor` keep their values here. When a further page fails, "more" stays
    // visible, asks for the same page again and, on success, brings back the earlier rows with it.
    show(emptyNote(`检索失败：${errorMessage(error)}`));
  }
  // Reached after a failure as well, since the `catch` doesn't rethrow; otherwise `isSearching`
  // would block later searches.
  byId('security-audit-more')!.hidden = cursor === null;
  isSearching = false;
}

/**
 * A field left empty is omitted from the query, so it doesn't narrow the search.
 */
function query(): AuditSearchQuery {
  const value = (part: string): string => byId<HTMLInputElement>(`security-audit-${part}`)!.value.trim();
  const [category, decision, keyword] = [value('category'), value('decision'), value('keyword')];
  return {
    limit: PAGE_SIZE,
    ...(category && { category: category as AuditSearchQuery['category'] }),
    ...(decision && { decision: decision as AuditSearchQuery['decision'] }),
    ...(keyword && { keyword }),
  };
}

/**
 * An entry without a decision is shown as a mere record. A decision or category that has no label
 * appears under its raw name.
 */
function entryRow({ timestamp, category, eventType, decision = 'info', detail }: AuditEntry) {
  const summary = detailSummary(detail);
  return html`<div class="list-row security-entry">
    <span class="tag ${DECISION_COLOURS[decision] ?? ''}">${DECISION_LABELS[decision] ?? decision}</span>
    <div class="security-entry-about">
      <span class="security-event">${eventType}</span>
      <span class="hint">${CATEGORY_LABELS[category] ?? category}</span>
      ${summary ? html`<p class="hint">${summary}</p>` : nothing}
    </div>
    <time class="count" title=${localStamp(new Date(timestamp))}>${timeName(new Date(timestamp).getTime())}</time>
  </div>`;
}

const MAX_PARTS = 4;

/** What happened, in one line: what matters most stands first. */
function detailSummary(detail: unknown): string {
  // `detail` has no fixed shape, so each field may be missing. `query` is renamed because a
  // function here has that name.
  const { tool, path, command, url, query: words, op, level, reason, error, ruleId } = recordOf(detail);
  const parts = [
    tool,
    path,
    command,
    url,
    words && `「${words}」`,
    op && level && `${op}@${level}`,
    reason,
    error,
    ruleId && `规则 ${ruleId}`,
  ];
  // Empty parts go before the cut: with tool, path, reason, error and rule, the rule is the fifth
  // and is dropped.
  return parts.filter(Boolean).slice(0, MAX_PARTS).join(' · ');
}

function showResult(isGood: boolean, text: string): void {
  const box = byId('security-audit-result')!;
  box.hidden = false;
  box.classList.toggle('error', !isGood);
  box.textContent = text;
}

/**
 * Without `brokenAt` the chain counts as whole. Otherwise the text gives the reason, the segment
 * if it is known, and how many files were set aside.
 */
function verdictText({ checked, brokenAt, quarantined = [] }: AuditVerifyResult): string {
  if (!brokenAt) return `链校验通过：${checked} 条记录完整（哈希链连续）`;
  const place = brokenAt.segment ? ` @ ${brokenAt.segment}` : '';
  const aside = quarantined.length > 0 ? `（已隔离 ${quarantined.length} 个段文件，见事件 audit.tamper-detected）` : '';
  return `检测到篡改：${brokenAt.reason}${place}，已从有效前缀重开链${aside}`;
}

async function verify(): Promise<void> {
  try {
    const result = await request('security:verify-audit');
    showResult(result.ok, verdictText(result));
  } catch (error) {
    showResult(false, `校验失败：${inWords(errorMessage(error))}`);
  }
  // Emitted after a failed check, too: by the words of the verdict, a broken chain is reopened,
  // which changes the ledger.
  changed.emit('ledger');
}

async function exportLedger(): Promise<void> {
  try {
    // An export that the user called off answers with `canceled`; it is neither a change nor a
    // failure.
    if (!('canceled' in (await request('security:export-audit')))) changed.emit('ledger');
  } catch (error) {
    tellFailure('导出失败', error);
  }
}

async function clear(): Promise<void> {
  if (!(await showConfirm('确定清空审计账本吗？清空动作本身会留一条 audit.cleared 记录。'))) return;
  try {
    await request('security:clear-audit');
    showResult(true, '账本已清空（audit.cleared 已留痕）');
    changed.emit('ledger');
  } catch (error) {
    tellFailure('清空失败', error);
  }
}

export function bindLedgerCard(): void {
  const button = byId('security-audit-verify')!;
  // The button's own text shows the progress, and `whileSaying` ignores clicks until `verify` has
  // ended.
  button.addEventListener('click', () => void whileSaying(button, '校验中…', verify));
  onClick('security-audit-export', () => void whileBusy(byId('security-audit-export')!, exportLedger));
  onClick('security-audit-clear', () => void clear());
  onClick('security-audit-search', () => void searchAudit());
  onClick('security-audit-more', () => void searchAudit(true));
  onEnter(byId('security-audit-keyword')!, () => void searchAudit());
}
