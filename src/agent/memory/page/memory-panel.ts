/*
 * Shows the newest memories in a panel that one button opens and closes. Opening draws the list,
 * unhides the panel and has watchPopup look after it; closing ends that watch and hides the panel
 * again. While it is open, a change of either stored key draws it anew; while it is hidden such
 * changes are skipped, since the next opening draws it anyway.
 */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Dispose } from '../../../base/data/shared/disposers';
import { clamp } from '../../../base/data/shared/numbers';
import { ownValue } from '../../../base/data/shared/objects';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { openSettingsPage } from '../../../shell/settings/page/pages';
import { Store } from '../../../shell/store/page/store';
import type { MemoryEntry } from '../../../shell/store/shared/records';
import { watchPopup } from '../../../shell/ui/page/popups';
import { cardButton, emptyNote } from './card-parts';
import { forgetMemory, memoryTime, newestFirst, storedMemories, typeLabel } from './memories';

/**
 * With 11 memories, 8 cards are drawn and the note counts the other 3.
 */
const SHOWN = 8;
const VALENCE = { positive: '😊 ', negative: '😔 ', mixed: '😶 ' };

const panel = (): HTMLElement => byId('ai-memory-panel')!;
/**
 * Unset until the panel has been opened once, hence the optional call in closePanel.
 */
let forget: Dispose | undefined;

export function initMemoryPanel(): void {
  onClick('ai-memory-panel-close', closePanel);
  onClick('ai-memory-panel-more', () => {
    closePanel();
    openSettingsPage('memory');
  });
  for (const key of ['aiMemories', 'aiTurningPoints'] as const)
    Store.on(key, () => panel().hidden || renderMemoryPanel());
}

/** The newest memories of the chat, beside the conversation. */
export function toggleMemoryPanel(): void {
  if (panel().hidden) openPanel();
  else closePanel();
}

function openPanel(): void {
  const toggle = byId('ai-memory-toggle')!;
  // Drawn while still hidden, so that the list of the last opening doesn't show.
  renderMemoryPanel();
  panel().hidden = false;
  toggle.classList.add('active');
  forget = watchPopup(panel(), closePanel, toggle);
}

function closePanel(): void {
  forget?.();
  panel().hidden = true;
  byId('ai-memory-toggle')!.classList.remove('active');
}

/**
 * The count covers all memories, the list only the first few. Keys by id let lit-html keep the
 * element of a card that moves.
 */
export function renderMemoryPanel(): void {
  const memories = newestFirst(storedMemories());
  setText('ai-memory-panel-count', `共 ${memories.length} 条`);
  // Zero or negative for 8 memories or fewer, and then there is no note.
  const more = memories.length - SHOWN;
  render(
    memories.length === 0
      ? emptyNote('暂无记忆', '多和Lorwen聊聊天，Lorwen会慢慢记住你')
      : html`${repeat(memories.slice(0, SHOWN), ({ id }) => id, card)}
          ${more > 0 ? html`<p class="hint memory-note">还有 ${more} 条更早的记忆</p>` : nothing}`,
    byId('ai-memory-panel-list')!,
  );
}

function card(memory: MemoryEntry) {
  const { id, valence, importance, created_at, content } = memory;
  // An importance that is no number rounds to NaN and, like 0, counts as 1. So 3.6 gives four
  // stars, 9 gives five and -2 gives one.
  const stars = '⭐'.repeat(clamp(Math.round(importance) || 1, 1, 5));
  return html`<div class="list-row memory-card" data-id=${id}>
    <div class="memory-card-head">
      <span>${ownValue<string>(VALENCE, valence) ?? ''}${typeLabel(memory)}</span>
      <span class="memory-stars">${stars}</span>
      <span class="hint">${memoryTime(created_at)}</span>
      <span class="memory-card-buttons">
        ${cardButton('memory-card-delete', id, ['✕', '删除这条记忆'], () => void forgetMemory(id))}
      </span>
    </div>
    <p class="memory-card-content">${content}</p>
  </div>`;
}
