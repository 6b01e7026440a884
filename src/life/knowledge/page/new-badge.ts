import { el } from '../../../base/dom/page/elements';

const MOST = 99;
/** Cards that have been distilled since the page was last seen. */
let count = 0;

/** On the entry of the drawer. */
function renderNewBadge(): void {
  const entry = document.querySelector('.nav-drawer-item[data-module="knowledge"]');
  if (!entry) return;
  const badge = entry.querySelector('.knowledge-new-badge') ?? el('span', { class: 'knowledge-new-badge' });
  badge.textContent = count > MOST ? `${MOST}+` : String(count);
  badge.toggleAttribute('hidden', count === 0);
  entry.append(badge);
}

/** After each stored card. */
export function bumpNewBadge(): void {
  count += 1;
  renderNewBadge();
}

export function clearNewBadge(): void {
  count = 0;
  renderNewBadge();
}
