/*
 * Drives the simple controls: the level, the protection switch, the review switch and the summary
 * of the ledger. Loading reads the review from the store and the rest from the main process, each
 * part on its own. A change is sent and then shown by loading again, either directly or through
 * `changed`; this is also what puts a control back after a refusal or a failure.
 */
import { timeName } from '../../../base/data/shared/day-names';
import { byId, setText } from '../../../base/dom/page/elements';
import type { SecurityLevel } from '../../../shell/bridge/shared/types';
import { Store } from '../../../shell/store/page/store';
import { askToDiscard, showConfirm } from '../../../shell/ui/page/dialogs';
import { changed, request, tellFailure } from './requests';
import { dropTypedRules, holdsTypedRules } from './rules-editor';

/**
 * The level that was last loaded or set. When a change event arrives the chosen radio has already
 * moved, so this is what tells whether custom rules are about to be replaced.
 */
let lastSecurityLevel: SecurityLevel | 'custom' = 'balanced';

const levels = (): NodeListOf<HTMLInputElement> => document.querySelectorAll('[name="security-level"]');
const checkbox = (id: string): HTMLInputElement | null => byId(id, HTMLInputElement);

/**
 * Two switches can stand for one setting, and both are kept equal. One that isn't in the document
 * is passed over.
 */
function check(ids: readonly string[], isOn: boolean): void {
  for (const box of ids.map(checkbox)) if (box) box.checked = isOn;
}

/** Shows what is stored. A part that can't be asked for stays as it is. */
export async function loadSimpleCard(): Promise<void> {
  const isReviewed = Store.load('agentConfig')?.securityReviewEnabled === true;
  // The settings of the Agent have a switch of their own for it.
  check(['security-review', 'agent-security-review'], isReviewed);
  // Each part settles by itself, so a failed request for the level doesn't hold back the
  // protection or the summary.
  await Promise.allSettled([loadLevel(), loadProtection(), loadSummary()]);
}

async function loadLevel(): Promise<void> {
  const { securityLevel } = await request('security:get-rules');
  lastSecurityLevel = securityLevel;
  byId('security-custom')!.hidden = securityLevel !== 'custom';
  // 'custom' is the value of no choice, so with it all of them end up unchecked.
  for (const choice of levels()) choice.checked = choice.value === securityLevel;
}

async function loadProtection(): Promise<void> {
  const { enabled } = await request('security:sensitive-get-state');
  check(['security-sensitive-simple', 'security-sensitive-enabled'], enabled !== false);
}

async function loadSummary(): Promise<void> {
  try {
    const { totalEntries, lastTimestamp } = await request('security:get-audit-stats');
    const last = lastTimestamp ? ` · 最近记录 ${timeName(lastTimestamp)}` : '';
    setText('security-audit-summary', `累计 ${totalEntries} 条安全事件${last}`);
  } catch {
    setText('security-audit-summary', '统计加载失败');
  }
}

async function changeLevel(level: SecurityLevel): Promise<void> {
  if (holdsTypedRules()) {
    // Typed rules are asked about before stored ones. On a refusal the radio has already moved,
    // and loading puts it back to the stored level.
    if (!(await askToDiscard())) return loadSimpleCard();
    dropTypedRules();
  }
  const isCustom = lastSecurityLevel === 'custom';
  if (isCustom && !(await showConfirm('你之前自定义过规则，切换档位会覆盖自定义规则。继续？'))) return loadSimpleCard();
  try {
    await request('security:set-security-level', level);
    // Set before the reload answers, so a further change in the meantime isn't asked about custom
    // rules that are already replaced.
    lastSecurityLevel = level;
    changed.emit('level');
  } catch (error) {
    tellFailure('切换失败', error);
    await loadSimpleCard();
  }
}

async function changeProtection({ checked }: HTMLInputElement): Promise<void> {
  // A failure is told and then passes on to the emit, whose reload sets both switches to what is
  // stored.
  await request('security:sensitive-set-enabled', checked).catch((error) => tellFailure('切换失败', error));
  changed.emit('sensitive');
}

async function changeReview({ checked }: HTMLInputElement): Promise<void> {
  // The whole config is saved, so its other settings are spread in first. A flag that was never
  // set is written out as true: undefined !== false.
  const config = Store.load('agentConfig') ?? {};
  await Store.save('agentConfig', {
    ...config,
    securityReviewEnabled: checked,
    securityRulesEnabled: config.securityRulesEnabled !== false,
    sensitiveGuardEnabled: config.sensitiveGuardEnabled !== false,
  });
  await loadSimpleCard();
}

export function bindSimpleCard(): void {
  const onChange = (id: string, act: (box: HTMLInputElement) => Promise<void>): void => {
    // Unlike in `check`, the switch has to exist when the card is bound.
    const box = checkbox(id)!;
    box.addEventListener('change', () => void act(box));
  };
  for (const choice of levels()) {
    choice.addEventListener('change', () => void changeLevel(choice.value as SecurityLevel));
  }
  onChange('security-sensitive-simple', changeProtection);
  onChange('security-sensitive-enabled', changeProtection);
  onChange('security-review', changeReview);
}
