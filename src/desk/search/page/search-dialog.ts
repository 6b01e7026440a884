/*
 * Runs the search dialog: words from the box go, after a pause or on Enter, through `RecordSearch`
 * with the shared `filter`, and the hits are drawn as rows with previews. `answered` and `most`
 * remember what the rows stand for, so that Enter and the "more" button can act on them.
 * `registerSearchDialog` must run before anything else here, since it sets `box` and `rows`.
 */
import { html, nothing } from 'lit-html';
import { dayName } from '../../../base/data/shared/day-names';
import { byId, onClick, setPressed, setText } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { isComposing, onEnter } from '../../../base/dom/page/keys';
import { LongList } from '../../../base/dom/page/long-list';
import { modules, publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { type HelpEntry, KINDS, type SearchHit } from '../shared/kinds';
import { PORTION, RecordSearch, type SearchRecords, splitAtMatches } from '../shared/search';
import { bindFilterEvents, filter, showFilter } from './filter-panel';
import { addToSearchHistory, bindHistory, renderSearchHistory } from './history';
import { navigateToSearchResult } from './open-hit';
import { hidePreview, placePreview, showPreview } from './preview';

const TYPING_PAUSE_MS = 300;

const search = new RecordSearch();
const dialog = new Dialog('search-modal', { close: closeSearch, onClosed: stop, holdsText: () => false });
let box: HTMLElement;
let rows: LongList<SearchHit>;
let timer: ReturnType<typeof setTimeout> | undefined;
/**
 * Cancelling 0 before the first request does nothing, as no idle callback has that handle.
 */
let reading = 0;
let manual: HelpEntry[] | undefined;
/** The words whose hits are shown, and how many of each kind. */
let answered = '';
let most = PORTION;

function helpEntries(): HelpEntry[] {
  const help = modules.helpData;
  // A manual that isn't there yet isn't remembered, so the next call looks again. Once there, its
  // texts are gathered a single time.
  if (!help) return [];
  manual ??= help.sections.map(({ id, title }) => ({ id, title, text: help.getSearchText(id) }));
  return manual;
}

/**
 * One array for all missing lists, so that such a list is the same object at each call.
 */
const NONE: never[] = [];
const records = (): SearchRecords => ({
  diary: Store.load('diaries', NONE),
  task: Store.load('tasks', NONE),
  stickynote: Store.load('stickynotes', NONE),
  transaction: Store.load('transactions', NONE),
  goal: Store.load('studyGoals', NONE),
  trash: Store.load('trash', NONE),
  help: helpEntries(),
});

const typed = (): string => box.textContent!.trim();

/**
 * The state is reset before it is drawn: the chips read `filter.kind`, the history reads the box,
 * and `showRows` scrolls to the top only while `most` is one portion. The other limits stay from
 * last time.
 */
export function openSearch(): void {
  stop();
  box.textContent = '';
  filter.kind = 'all';
  most = PORTION;
  showChips();
  showHistory();
  showRows([], '输入关键词开始搜索');
  dialog.open(box);
  readAhead();
}

/** Without the closing animation: what was found is to be seen at once. */
function closeSearch(): void {
  dialog.element.classList.remove('show');
}

function stop(): void {
  clearTimeout(timer);
  cancelIdleCallback(reading);
  hidePreview();
}

/** While the dialog opens and the user begins to type. */
function readAhead(): void {
  const pieces = search.prepare(records());
  const read = (idle: IdleDeadline): void => {
    // Takes pieces while over a millisecond of idle time is left, then asks for another turn.
    // `reading` holds the latest request, so `stop` can end the chain.
    while (idle.timeRemaining() > 1) if (pieces.next().done) return;
    reading = requestIdleCallback(read);
  };
  reading = requestIdleCallback(read);
}

function searchSoon(): void {
  clearTimeout(timer);
  showHistory();
  // Each change starts the pause anew: with input at 0 and 200 ms, the search runs at 500 ms.
  timer = setTimeout(searchNow, TYPING_PAUSE_MS);
}

function searchNow(): void {
  // Enter can come before the pause is over; the waiting timer would search a second time.
  clearTimeout(timer);
  addToSearchHistory(typed());
  renderSearchResults(typed());
}

/** Opens the first hit, once it can have been seen. */
function takeFirst(): void {
  const first = dialog.element.querySelector<HTMLElement>('.search-hit');
  // Within the typing pause the rows still belong to the older words. Enter then searches, and
  // only a further Enter opens the first hit.
  if (first && typed() === answered) first.click();
  else searchNow();
}

function choose(query: string): void {
  box.textContent = query;
  box.focus();
  getSelection()?.selectAllChildren(box);
  getSelection()?.collapseToEnd();
  showHistory();
  renderSearchResults(query);
}

const showHistory = (): void => renderSearchHistory(!typed(), choose);

function renderSearchResults(keyword: string, wanted = PORTION): void {
  // Both are set before `showRows`, which reads `most`.
  answered = keyword;
  most = wanted;
  const { total, groups } = search.searchAll(records(), keyword, filter, most);
  const hits = groups.flatMap(({ items }) => items);
  showFilter();
  showRows(hits, total > 0 ? `找到 ${total} 条结果` : '没有找到相关内容', total - hits.length);
  // Has to follow `showRows`, which hides this element. It appears only when actual words found
  // nothing.
  byId('search-elsewhere')!.hidden = total > 0 || !keyword;
}

function showRows(hits: readonly SearchHit[], summary: string, left = 0): void {
  hidePreview();
  const line = byId('search-summary')!;
  line.textContent = summary;
  line.classList.toggle('empty', hits.length === 0);
  // A larger portion keeps the reader's place; a new search starts at the top.
  if (most === PORTION) byId('search-modal-results')!.scrollTop = 0;
  rows.show(hits);
  byId('search-elsewhere')!.hidden = true;
  byId('search-more')!.hidden = left === 0;
  setText('search-more', `还有 ${left} 条，再看一些`);
}

/**
 * `splitAtMatches` puts the matches at odd places: "a&b 0" with "0" gives "a&b ", "0", "". The
 * parts go in as text, so markup in a record isn't interpreted.
 */
const marked = (text: string, keyword: string) =>
  splitAtMatches(text, keyword).map((part, index) => (index % 2 === 1 ? html`<mark>${part}</mark>` : part));

const PRIORITIES = { high: ['高', 'danger'], medium: ['中', 'warning'], low: ['低', ''] } as const;

function priorityTag({ priority }: SearchHit) {
  // Without a priority the pair is empty and no tag is drawn.
  const [name, tone] = (priority && PRIORITIES[priority]) || [];
  return name ? html`<span class="tag ${tone}">${name}</span>` : nothing;
}

function drawHit(hit: SearchHit) {
  const keyword = typed();
  const preview = ({ currentTarget }: Event): void =>
    showPreview(currentTarget as HTMLElement, marked(hit.fullContent || hit.text, keyword));
  const open = (): void => {
    closeSearch();
    void navigateToSearchResult(hit.kind, hit.id);
  };
  return html`
    <button class="list-row search-hit" type="button" @click=${open} @pointerenter=${preview} @focus=${preview} @pointerleave=${hidePreview} @blur=${hidePreview}>
      <span class="grow">${marked(hit.text, keyword)}</span>
      <span class="tag">${KINDS[hit.kind].title}</span>
      ${priorityTag(hit)}${hit.completed ? html`<span class="tag success">已完成</span>` : nothing}
      <span class="count search-date">${dayName(hit.date)}</span>
    </button>
  `;
}

const chips = (): NodeListOf<HTMLElement> => document.querySelectorAll('#search-chips > .chip');

function showChips(): void {
  for (const chip of chips()) setPressed(chip, chip.dataset.kind === filter.kind);
}

function bindChips(): void {
  for (const chip of chips())
    chip.addEventListener('click', () => {
      filter.kind = chip.dataset.kind as typeof filter.kind;
      showChips();
      renderSearchResults(typed());
    });
}

/** From the box into the hits and back. */
function walk(event: KeyboardEvent): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  // While an input method is composing, the arrows belong to its list of candidates.
  if (!step || isComposing(event)) return;
  const stops = [box, ...dialog.element.querySelectorAll<HTMLElement>('.search-hit')];
  const place = stops.indexOf(document.activeElement as HTMLElement);
  // With the focus elsewhere, the key keeps its usual effect.
  if (place < 0) return;
  event.preventDefault();
  // Past either end there is no element, and the focus stays.
  stops[place + step]?.focus();
}

export function registerSearchDialog(): void {
  box = byId('search-modal-input')!;
  rows = new LongList(byId('search-hits')!, { pageSize: PORTION, key: (hit) => hit, draw: drawHit });
  onTyped(box, searchSoon);
  onEnter(box, takeFirst);
  // Asks for five times as many at each press: one portion, then five, then twenty-five. It
  // repeats `answered`, not the box, which may already hold newer words.
  onClick('search-more', () => renderSearchResults(answered, most * 5));
  bindChips();
  bindFilterEvents(() => renderSearchResults(typed()));
  bindHistory(showHistory);
  dialog.element.addEventListener('keydown', walk);
  byId('search-modal-results')!.addEventListener('scroll', placePreview, { passive: true });
  // Published last, when `box` and `rows` are set and the events are bound.
  publish('openSearch', openSearch);
}
