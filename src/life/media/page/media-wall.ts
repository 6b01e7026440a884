/*
 * Draws the media page: the figures of the year, a grid of covers and a list of rows.
 * drawCollection reads the entries afresh, keeps the filtered ones in `shown` and passes their
 * number to the PagedList, whose draw callback renders the first `count` of them. The figures come
 * from all entries, whatever the filter. Grid and list are both rendered at each draw, so a switch
 * between them needs no new one.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { byId } from '../../../base/dom/page/elements';
import { PagedList } from '../../../base/dom/page/paged-list';
import type { MediaItem } from '../../../shell/store/shared/records';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { coverHex, filterItems, MEDIA_STATUSES, MEDIA_TYPES, type MediaFilter, yearStats } from '../shared/collection';
import { itemDoodle } from './cover';
import { loadCollection } from './media-records';

const PAGE_SIZE = 60;

/**
 * Has to be set before pages.show, because drawItems cuts its entries from here.
 */
let shown: MediaItem[] = [];
let pages: PagedList | undefined;

export function drawCollection(filter: MediaFilter): void {
  const all = loadCollection();
  shown = filterItems(all, filter);
  drawStats(all);
  // Made at the first draw and kept, so later draws go on with the same list.
  pages ??= new PagedList({ end: byId('media-end')!, pageSize: PAGE_SIZE, draw: drawItems });
  pages.show(shown.length, true);
  const empty = byId('media-empty')!;
  empty.hidden = shown.length > 0;
  empty.querySelector('p')!.textContent =
    all.length > 0 ? '没有符合当前筛选的条目。' : '还没有收藏，点「收藏书影音」记下第一本书、一部电影或一张专辑。';
}

/**
 * A mean of 4 reads "4.0"; without any rating there is a dash instead of a number.
 */
function drawStats(items: MediaItem[]): void {
  const year = new Date().getFullYear();
  const { done, averageStar, doing } = yearStats(items, year);
  const stats: [value: number | string, label: string][] = [
    [done.book, `${year} 读完的书`],
    [done.movie, `${year} 看完的影`],
    [done.music, `${year} 听完的音`],
    [averageStar?.toFixed(1) ?? '—', '平均评分'],
    [doing, '进行中'],
  ];
  const cards = stats.map(
    ([value, label]) => html`<div class="media-stat-card stat">
      <span class="media-stat-value stat-value">${value}</span>
      <span class="media-stat-label stat-label">${label}</span>
    </div>`,
  );
  render(cards, byId('media-stats-row')!);
}

/**
 * Keyed by id, so an entry keeps its elements when the order changes. The ids must differ for
 * that.
 */
function drawItems(count: number): void {
  const items = shown.slice(0, count);
  const key = ({ id }: MediaItem): string => id;
  render(html`${repeat(items, key, card)}`, byId('media-grid')!);
  render(html`${repeat(items, key, row)}`, byId('media-list')!);
}

/**
 * Needs a whole number from 0 to 5, as shownItem ensures, since repeat throws on a negative count.
 * 3 gives ★★★☆☆.
 */
function starText(star: number): string {
  return '★'.repeat(star) + '☆'.repeat(5 - star);
}

const cover = ({ coverColor }: MediaItem): string => `--cover: ${coverHex(coverColor)}`;

function card(item: MediaItem): TemplateResult {
  return html`<button class="media-cover-card media-cover" type="button" data-id=${item.id} style=${cover(item)}>
    ${guard([item.id, item.type], () => itemDoodle(item))}
    <span class="media-type-badge">${MEDIA_TYPES.get(item.type)}</span>
    <span class="media-cover-title">${item.title}</span>
    ${item.star > 0 ? html`<span class="media-cover-stars">${starText(item.star)}</span>` : nothing}
  </button>`;
}

const unrated = html`<span class="media-list-stars">未评分</span>`;

/**
 * The delete button repeats the row's data-id: a search upwards for that attribute then stops at
 * the button and sees its data-act before it reaches the row.
 */
function row(item: MediaItem): TemplateResult {
  return html`<div class="media-list-row list-row" data-id=${item.id} tabindex="0">
    <div class="media-list-cover media-cover" style=${cover(item)}>
      ${guard([item.id, item.type], () => itemDoodle(item, true))}
    </div>
    <div class="media-list-main">
      <div class="media-list-title">
        <span>${item.title}</span>
        <span class="media-tag type tag">${MEDIA_TYPES.get(item.type)}</span>
        <span class="media-tag tag">${MEDIA_STATUSES.get(item.status)}</span>
      </div>
      ${item.review ? html`<p class="media-list-review">${item.review}</p>` : nothing}
    </div>
    ${item.star > 0 ? html`<span class="media-list-stars rated">${starText(item.star)}</span>` : unrated}
    <button class="media-action-btn btn btn-quiet btn-sm" type="button" data-act="delete" data-id=${item.id} title="删除这条收藏" aria-label=${nameInRow('删除', item.title)}>
      删除
    </button>
  </div>`;
}
