/*
 * Shows the pet's past as a list, newest entry first. `historyList` only builds the markup, so the
 * pet panel can use it too, while `openRecords` renders it into its own dialog under a line with
 * the count and the first day. The history is kept oldest first, and both functions rely on that.
 * The dialog is filled once per opening and doesn't follow later changes.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { localDateStr } from '../../../base/data/shared/dates';
import { dayText, timeName } from '../../../base/data/shared/day-names';
import { byId } from '../../../base/dom/page/elements';
import type { PetHistoryEntry } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { historyLine } from '../shared/history';
import { currentPet } from './pet';

const dialog = new Dialog('pet-records-modal');

const BADGES: Record<PetHistoryEntry['type'], string> = { levelup: '升级', stage: '形态', interact: '互动' };

export function historyList(history: readonly PetHistoryEntry[]): TemplateResult {
  if (history.length === 0) return html`<p class="empty-state">还没有成长记录，去完成你的五维成长吧</p>`;
  // `toReversed` gives a copy; reversing in place would turn round the pet's own history.
  return html`<ol class="pet-history">
    ${history.toReversed().map(
      (entry) =>
        html`<li>
          <span class="tag ${entry.type === 'interact' ? '' : 'gold'}">${BADGES[entry.type]}</span>
          <span class="pet-history-line">${historyLine(entry)}</span>
          <time class="count">${timeName(Date.parse(entry.ts))}</time>
        </li>`,
    )}
  </ol>`;
}

export function openRecords(): void {
  const history = currentPet()?.history ?? [];
  // The first entry is the oldest, so its local day is where the records begin; without entries a
  // dash stands there.
  const since = history[0] ? dayText(localDateStr(new Date(history[0].ts))) : '—';
  render(
    html`<p class="card-note">共 ${history.length} 条成长记录 · 自 ${since}</p>
      ${historyList(history)}`,
    byId('pet-records-body')!,
  );
  dialog.open();
}
