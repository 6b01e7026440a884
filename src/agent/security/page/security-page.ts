/*
 * Fills the security page in two stages. A refresh loads the statistics and the simple card, while
 * rules, tools and sensitive data wait until the advanced part is first opened. The first refresh
 * also binds the cards and subscribes to `changed`, so what a card emits after saving comes back
 * here and decides which lists are loaded again.
 */
import { render } from 'lit-html';
import { byId, onClick } from '../../../base/dom/page/elements';
import { emptyNote } from '../../../shell/settings/page/empty-note';
import { bindLedgerCard, loadStats, searchAudit } from './ledger-card';
import { changed } from './requests';
import { loadRules } from './rules-editor';
import { bindSensitiveCard, loadSensitive } from './sensitive-card';
import { bindSimpleCard, loadSimpleCard } from './simple-card';
import { bindToolControl, loadTools } from './tool-control';

let isStarted = false;
let isAdvancedLoaded = false;

const advanced = (): HTMLElement => byId('security-advanced')!;

/** Brings what is shown up to date, without touching what the user is writing. */
export function refreshSecurityAudit(): void {
  if (!isStarted) start();
  void loadStats();
  void loadSimpleCard();
  if (isAdvancedLoaded) void searchAudit();
}

function toggleAdvanced(isOpen: boolean): void {
  const button = byId('security-advanced-toggle')!;
  advanced().hidden = !isOpen;
  button.ariaExpanded = String(isOpen);
  button.textContent = isOpen ? '高级设置 ▴' : '高级设置 ▾';
  if (!isOpen) return;
  void loadStats();
  void searchAudit();
  if (isAdvancedLoaded) return;
  // Set before the loads have finished, so that closing and reopening meanwhile doesn't start them
  // a second time.
  isAdvancedLoaded = true;
  void loadRules({ kept: true });
  void loadTools();
  void loadSensitive();
}

const FIRST_WORDS = {
  'security-audit-list': '进入本页后自动加载',
  'security-rules': '加载中…',
  'security-tools': '加载中…',
  'security-sensitive-rules': '加载中…',
};

function start(): void {
  isStarted = true;
  for (const [id, words] of Object.entries(FIRST_WORDS)) {
    render(emptyNote(words), byId(id)!);
  }
  bindSimpleCard();
  bindLedgerCard();
  bindToolControl();
  bindSensitiveCard();
  // The element's own `hidden` holds whether the part is open, and it is read at each click.
  onClick('security-advanced-toggle', () => toggleAdvanced(Boolean(advanced().hidden)));
  onClick('security-show-audit', () => {
    toggleAdvanced(true);
    byId('security-audit-card')!.scrollIntoView({ behavior: 'smooth', block: 'start' });
  });
  changed.add((what) => {
    refreshSecurityAudit();
    if (!isAdvancedLoaded) return;
    // `changeLevel` has dropped the typed rules before it emits this, so here nothing is asked to
    // be kept.
    if (what === 'level') void loadRules();
    if (what === 'rules') void loadRules({ kept: true });
    if (what === 'sensitive') void loadSensitive();
  });
}
