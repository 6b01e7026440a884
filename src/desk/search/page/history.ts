/*
 * Stores earlier queries under `searchHistory` and draws them as chips that hand their query back
 * to the dialog. The list's order and length are settled by `withQuery`.
 */
import { html, render } from 'lit-html';
import { byId, onClick } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { withQuery } from '../shared/history';

const loadSearchHistory = (): string[] => Store.load('searchHistory', []);

export function addToSearchHistory(query: string): void {
  const history = withQuery(loadSearchHistory(), query);
  // A blank query or a repeat of the newest leaves the list as it was, and then nothing is saved.
  if (history.join('\n') !== loadSearchHistory().join('\n')) void Store.save('searchHistory', history);
}

/** Under the empty query box. */
export function renderSearchHistory(isShown: boolean, choose: (query: string) => void): void {
  const history = loadSearchHistory();
  byId('search-history')!.hidden = !isShown;
  byId('search-clear-history')!.hidden = history.length === 0;
  const chips = history.map(
    (query) =>
      html`<button class="chip" type="button" @click=${() => choose(query)}><span class="grow">${query}</span></button>`,
  );
  render(history.length > 0 ? chips : html`<p class="hint">暂无搜索历史</p>`, byId('search-history-list')!);
}

export function bindHistory(redraw: () => void): void {
  onClick('search-clear-history', async () => {
    // Awaited, so that the redraw doesn't load the old list.
    await Store.invalidate('searchHistory');
    redraw();
  });
}
