/*
 * Renders one achievement seal: the glyph's drawing inside a span whose classes and size variable
 * carry its look, with a mark if it is equipped.
 */
import { html, type TemplateResult } from 'lit-html';
import type { Glyph } from '../shared/achievement-definitions';
import { BADGE_SVGS, GOLDEN } from './seal-glyphs';

interface SealLook {
  /** px across */
  size?: 64 | 56 | 26 | 24;
  gold?: boolean;
  locked?: boolean;
  equipped?: boolean;
}

export function renderSeal(glyph: Glyph, { size = 64, gold, locked, equipped }: SealLook = {}): TemplateResult {
  // Locked wins over gold, while "gold-ink" depends on the glyph alone. A locked "bud" of size 24
  // gets "locked gold-ink small".
  const looks = [locked ? 'locked' : gold && 'gold', GOLDEN.has(glyph) && 'gold-ink', size < 32 && 'small'];
  return html`<span class="seal ${looks.filter(Boolean).join(' ')}" style="--seal-size: ${size}px" aria-hidden="true">
    <svg viewBox="0 0 48 48">${BADGE_SVGS[glyph]}</svg>${equipped ? html`<b class="seal-main">主</b>` : ''}
  </span>`;
}
