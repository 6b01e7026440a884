import { html, nothing } from 'lit-html';

/** A button in the head of a card, which shows it under the pointer. */
export function cardButton(name: string, id: string, [sign, title]: readonly [string, string], act: () => unknown) {
  return html`<button
    class="btn btn-sm btn-quiet ${name}"
    type="button"
    data-id=${id}
    title=${title}
    aria-label=${title}
    @click=${act}
  >${sign}</button>`;
}

export const tagRow = (tags: readonly string[], look = '') =>
  tags.length > 0
    ? html`<p class="memory-tags">${tags.map((tag) => html`<span class="tag ${look}">${tag}</span>`)}</p>`
    : nothing;

export const emptyNote = (title: string, hint: string) =>
  html`<div class="memory-empty">
    <p>${title}</p>
    <p class="hint">${hint}</p>
  </div>`;
