/*
 * Builds the lit-html templates for the small face of a knowledge card: a badge for unfinished
 * content, a link to the source, one paragraph of preview, and the article that joins them.
 * Nothing is rendered or stored here; `cardFace` returns a template, and placing it in the page is
 * left to whoever calls it. The card view draws on the same badge, link and placeholder text, so a
 * change to those shows in both places.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { isVideo, pointLines, sourceName } from '../shared/card';
import { sourceLink } from '../shared/links';
import { masteryRing } from './mastery-ring';

/** What stands in the place of the points. */
export const pointless = (card: KnowledgeCard): string =>
  isVideo(card) ? '视频补炼二期上线后可一键补炼' : '这张卡还没有要点，可编辑补写或重新蒸馏';

export function stateBadge({ contentState }: KnowledgeCard): TemplateResult | typeof nothing {
  if (contentState === 'pending') return html`<span class="tag warning">待补</span>`;
  return contentState === 'partial' ? html`<span class="tag">未读插图</span>` : nothing;
}

/** Opens in the user's browser. */
export function linkToSource({ sourceUrl }: KnowledgeCard): TemplateResult | typeof nothing {
  // An empty result hides the link altogether at the end; otherwise the same value serves as href,
  // tooltip and message to the shell.
  const link = sourceLink(sourceUrl);
  const open = (event: Event): void => {
    event.preventDefault();
    // The link lies inside an article that acts as a button itself, so an unstopped click would
    // also reach listeners on the card around it.
    event.stopPropagation();
    bridge?.ipc.send('open-external', link);
  };
  return link ? html`<a class="knowledge-source" href=${link} title=${link} @click=${open}>原文</a>` : nothing;
}

/**
 * The curiosity hook wins over the points even when both exist; the placeholder appears only when
 * a card has neither.
 */
function preview(card: KnowledgeCard): TemplateResult {
  if (card.curiosityHook)
    return html`<p class="knowledge-preview"><span class="knowledge-hook" aria-hidden="true">？</span>${card.curiosityHook}</p>`;
  if (card.points.length === 0) return html`<p class="knowledge-preview dim">· ${pointless(card)}</p>`;
  return html`<p class="knowledge-preview">${pointLines(card.points).join('  ')}</p>`;
}

export function cardFace(card: KnowledgeCard): TemplateResult {
  // A `mastery` of 0 or an empty `myLink` leaves its mark out, while the span around the marks
  // stays.
  const { id, title, mastery, myLink, tags } = card;
  return html`<article class="card knowledge-card" data-id=${id} tabindex="0" role="button" aria-label=${title}>
    <header>
      <span class="knowledge-origin">${sourceName(card)}</span>
      ${stateBadge(card)}
      <span class="knowledge-marks">
        ${myLink ? html`<span title="与我有关：${myLink}">💡</span>` : nothing}
        ${mastery > 0 ? html`<span title="掌握度 ${mastery}">${masteryRing(mastery)}</span>` : nothing}
      </span>
    </header>
    <h2>${title}</h2>
    ${preview(card)}
    <footer><span class="grow">${tags.join(' · ')}</span>${linkToSource(card)}</footer>
  </article>`;
}
