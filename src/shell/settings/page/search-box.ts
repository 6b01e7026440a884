import { html, nothing, render } from 'lit-html';
import { clamp } from '../../../base/data/shared/numbers';
import { pause } from '../../../base/data/shared/timers';
import { byId, onClick } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { isComposing } from '../../../base/dom/page/keys';
import { scrollToCenter } from '../../../base/dom/page/scroll';
import { Motion } from '../../ui/page/motion/motion';
import { type SearchEntry, type SearchResult, searchSettings, splitAtMatch } from '../shared/search';
import { searchEntries } from './cards';
import { glow } from './landing-glow';
import { filled, isPageOffered, openSettingsPage, pageName, titleEntries } from './pages';

const SUGGESTIONS = ['天气', '备份', '博查', '通知'];
/** The opened page needs this long to stand still. */
const LANDING_MS = 350;
/** Whatever a page asks for is there by then. */
const FILLED_MS = 1500;

let field: HTMLElement;
let input: HTMLInputElement;
let list: HTMLElement;
let results: SearchResult[] = [];
let selected = -1;

export function initSettingsSearch(): void {
  field = byId('settings-search-field')!;
  input = byId('settings-search-input', HTMLInputElement)!;
  list = byId('settings-search-results')!;
  onTyped(input, search);
  input.addEventListener('keydown', pressKey);
  onClick('settings-search-clear', () => {
    clear();
    input.focus();
  });
}

/** What nobody needs yet is hidden, or folded away behind a button. The search finds it all the same. */
const canShow = (hidden: Element): boolean => hidden.hasAttribute('data-shown-later') || openerOf(hidden) !== null;

const openerOf = ({ id }: Element): HTMLElement | null =>
  id ? document.querySelector<HTMLElement>(`[aria-controls="${CSS.escape(id)}"][aria-expanded]`) : null;

/** Settings of features that aren't there are not found. */
function isOffered(entry: SearchEntry): boolean {
  const target = byId(entry.id);
  const hidden = target?.closest('[hidden]');
  return target !== null && (!hidden || canShow(hidden)) && isPageOffered(entry.page);
}

/** What a page shows as a title is found, too, when nobody has put it into words for the search. */
function entries(): SearchEntry[] {
  const known = searchEntries().filter(isOffered);
  const titles = titleEntries().filter((entry) => isOffered(entry) && searchSettings(known, entry.label).length === 0);
  return [...known, ...titles];
}

function find(query: string): SearchResult[] {
  const found = searchSettings(entries(), query);
  // Of a setting that is found by its own name, the title of its row would be a second result.
  const isRowOfOther = ({ entry }: SearchResult): boolean =>
    entry.aliases.length === 0 && found.some((other) => other.entry !== entry && isIn(other.entry, entry));
  return found.filter((result) => !isRowOfOther(result));
}

const isIn = (inner: SearchEntry, outer: SearchEntry): boolean =>
  inner.id !== outer.id && byId(outer.id)!.contains(byId(inner.id));

function search(): void {
  const query = input.value.trim();
  if (!query) {
    clear();
    return;
  }
  field.classList.add('has-value');
  results = find(query);
  render(results.length > 0 ? results.map((result, index) => resultRow(result, query, index)) : nothingFound(), list);
  const isNew = !list.classList.contains('active');
  showResults(true);
  select(results.length > 0 ? 0 : -1);
  list.scrollTop = 0;
  const pace = isNew ? { duration: 0.26, stagger: 0.03 } : { duration: 0.16, stagger: 0.012 };
  Motion.staggerIn(list, [...list.children] as HTMLElement[], { y: 6, ...pace });
}

function clear(): void {
  input.value = '';
  field.classList.remove('has-value');
  results = [];
  selected = -1;
  render(nothing, list);
  showResults(false);
}

/** The categories make room for the results. */
function showResults(isOpen: boolean): void {
  list.classList.toggle('active', isOpen);
  byId('settings-search-kbd')?.classList.toggle('show', isOpen);
  byId('settings-nav-list')?.classList.toggle('folded', isOpen);
}

const rows = (): NodeListOf<HTMLElement> => list.querySelectorAll('.settings-search-item');

function select(index: number): void {
  selected = index;
  for (const [place, row] of rows().entries()) row.classList.toggle('active', place === index);
}

function resultRow(result: SearchResult, query: string, index: number) {
  const { entry, alias } = result;
  const hit = alias && html` · 命中别名「${marked(alias, query)}」`;
  return html`
    <button
      class="settings-search-item"
      type="button"
      tabindex="-1"
      @click=${() => jump(result)}
      @mousemove=${() => select(index)}
    >
      <span class="ss-label">${marked(entry.label, query)}</span>
      <span class="ss-section">${pageName(entry.page)}${hit}</span>
    </button>
  `;
}

function marked(text: string, query: string) {
  const [before, match, after] = splitAtMatch(text, query);
  return html`${before}${match && html`<mark>${match}</mark>`}${after}`;
}

function nothingFound() {
  const suggest = (word: string): void => {
    input.value = word;
    search();
    input.focus();
  };
  return html`
    <div class="settings-search-empty">
      <p>没有找到相关设置</p>
      <p>试试这些：</p>
      ${SUGGESTIONS.filter((word) => find(word).length > 0).map(
        (word) => html`
          <button class="chip settings-search-try-chip" type="button" data-try=${word} @click=${() => suggest(word)}>
            ${word}
          </button>
        `,
      )}
    </div>
  `;
}

function pressKey(event: KeyboardEvent): void {
  if (isComposing(event)) return;
  const found = results[selected];
  if (event.key === 'ArrowDown') move(1);
  else if (event.key === 'ArrowUp') move(-1);
  else if (event.key === 'Enter' && found) jump(found);
  else if (event.key === 'Escape') {
    clear();
    input.blur();
  } else return;
  event.preventDefault();
  event.stopPropagation();
}

function move(step: number): void {
  const next = clamp(selected + step, 0, results.length - 1);
  if (results.length === 0 || next === selected) return;
  select(next);
  keepInView(rows()[next]!);
}

/** Scrolls the list alone, never the page around it. */
function keepInView(row: HTMLElement): void {
  const outer = list.getBoundingClientRect();
  const inner = row.getBoundingClientRect();
  if (inner.bottom > outer.bottom - 4) list.scrollTop += inner.bottom - outer.bottom + 8;
  else if (inner.top < outer.top + 4) list.scrollTop -= outer.top - inner.top + 8;
}

function jump({ entry }: SearchResult): void {
  openSettingsPage(entry.page);
  clear();
  // A form may hide what isn't needed when it is filled.
  setTimeout(() => Promise.race([filled, pause(FILLED_MS)]).then(() => land(byId(entry.id))), LANDING_MS);
}

/** Lists above may still be on their way, and push it out of sight. */
function keepInMiddle(target: HTMLElement): void {
  const follow = new ResizeObserver(() => scrollToCenter(target));
  follow.observe(target.closest('.settings-section')!);
  setTimeout(() => follow.disconnect(), FILLED_MS);
}

/** A switch is too small to be seen glowing: its row glows, or the card that holds nothing else. */
function land(found: HTMLElement | null): void {
  if (!found) return;
  const hidden = found.closest<HTMLElement>('[hidden]');
  if (hidden) openerOf(hidden)?.click();
  if (hidden) hidden.hidden = false;
  const folded = found.closest('details');
  if (folded) folded.open = true;
  const row = found.closest<HTMLElement>('.setting-row:has(> .switch)');
  const target = (row?.matches(':only-child') ? row.parentElement : row) ?? found;
  keepInMiddle(target);
  glow(target);
  // What isn't a control takes the focus as well: the next Tab goes on from there.
  if (found.tabIndex < 0) found.tabIndex = -1;
  found.focus({ preventScroll: true });
}
