/*
 * Shows the user's diaries as a searchable list of cards that grows page by page, and handles the
 * buttons on the cards. The search text, the matches and the moods by day live in module
 * variables: renderDiaryList fills them, and PagedList then calls draw, which reads them. So
 * renderDiaryList has to run before anything is drawn. Deleting goes through removeDiaries and
 * leaves the redrawing to others.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { dayName, storedPart } from '../../../base/data/shared/day-names';
import { byId } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { PagedList } from '../../../base/dom/page/paged-list';
import { modules } from '../../../shell/modules/page/modules';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, DiaryRecord } from '../../../shell/store/shared/records';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { showToast } from '../../../shell/ui/page/toast';
import { moodEmojis } from '../../calendar/shared/moods';
import { searchedTexts } from '../shared/diaries';
import { diaryCard, listenToCards } from './diary-card';
import { openDiaryEditModal } from './diary-editor';
import { getDiaries, getUserDiaries, removeDiaries } from './diary-records';

const PAGE_SIZE = 50;
const LIMIT = 300;
const SEARCH_DELAY_MS = 300;

let keyword = '';
let found: DiaryRecord[] = [];
let moods: Map<Day, string>;
let pages: PagedList | undefined;

type Written = Pick<DiaryRecord, 'date' | 'content'>;

/** Also the day, as it is stored or as pages write it. */
function holds(diary: Written, wanted: string): boolean {
  // Without the check on day below, an empty one would match every diary, since every date
  // includes the empty string.
  const day = storedPart(wanted);
  return (
    searchedTexts(diary).some((text) => text.toLowerCase().includes(wanted)) || (!!day && diary.date.includes(day))
  );
}

/** A search that would hide what was just written is over. */
export function unhideDiary(diary: Written): void {
  if (holds(diary, keyword.trim().toLowerCase())) return;
  // Setting the value from code fires no input event, so the list has to be rendered explicitly,
  // with '' because the default would reuse the old keyword.
  byId<HTMLInputElement>('diary-search')!.value = '';
  renderDiaryList('');
}

/** Without a search text the list keeps the one that it has. */
export function renderDiaryList(search: string = keyword): void {
  // Compared before keyword is overwritten; one line later the two would always be equal.
  const keep = search === keyword;
  keyword = search;
  const wanted = search.trim().toLowerCase();
  found = getUserDiaries().filter((diary) => holds(diary, wanted));
  moods = moodEmojis(Store.load('moodRecords') ?? []);
  pages ??= new PagedList({ end: byId('diary-list-end')!, pageSize: PAGE_SIZE, limit: LIMIT, draw });
  if (found.length > 0) pages.show(found.length, keep);
  else {
    // The empty state goes into the same element that draw fills, so paging is stopped first.
    pages.stop();
    render(wanted ? nothingFound : nothingWritten, byId('diary-list')!);
  }
}

const nothingFound = html`<div class="empty-state"><p>没有找到匹配的日记</p></div>`;
const nothingWritten = html`<div class="empty-state">
  <svg class="icon"><use href="#i-notebook-pen"></use></svg>
  <p>今天还没有记录，写点什么吧</p>
  <button class="btn" type="button" @click=${() => openDiaryEditModal(null)}>写日记</button>
</div>`;

function draw(count: number, from: number): void {
  const list = byId('diary-list')!;
  // With 320 matches the notice appears once 300 cards are drawn; with exactly 300 nothing is cut
  // and it stays away.
  const isCut = count === LIMIT && found.length > LIMIT;
  const notice = `已显示 ${LIMIT} 条，共 ${found.length} 条。请使用搜索缩小范围`;
  // Keyed by id, so that a card's elements stay with their diary when the matches change.
  const cards = repeat(found.slice(0, count), ({ id }) => id, card);
  render(html`${cards}${isCut ? html`<p class="hint diary-limit">${notice}</p>` : ''}`, list);
  // lit renders synchronously, so the new cards can be queried here. With count 100 and from 50,
  // only the 51st to the 100th are animated.
  Motion.staggerIn(list, [...list.querySelectorAll<HTMLElement>('.diary-card')].slice(from));
}

function card(diary: DiaryRecord): TemplateResult {
  const actions = html`<button class="btn btn-quiet btn-sm" type="button" data-action="edit" aria-label=${nameInRow('编辑', dayName(diary.date))}>编辑</button>
    <button class="btn btn-quiet btn-sm" type="button" data-action="remove" aria-label=${nameInRow('删除', dayName(diary.date))}>删除</button>`;
  return diaryCard({ diary, text: diary.content, mood: moods.get(diary.date), actions });
}

async function remove(id: string): Promise<void> {
  if (!(await showConfirm('确定要删除这条日记吗？删除后可在回收站恢复', '删除日记'))) return;
  // removeDiaries gives the number of diaries removed, so 0, when the id is already gone, counts
  // as a failure. Success is told only after kept has resolved to a truthy value.
  const { answer: removed, kept } = keeping(() => removeDiaries((diary) => diary.id === id));
  if (!removed) showToast('删除失败，请重试', 'error');
  else if (await kept) tellDeleted('日记已移入回收站');
}

export function initDiaryListEvents(): void {
  listenToCards(byId('diary-list')!, {
    open: (id) => modules.showDiaryPreviewById?.(id),
    // Looked up at the click, so the editor gets the current record; if it is gone, null opens the
    // editor as the button of the empty list does.
    edit: (id) => openDiaryEditModal(getDiaries().find((diary) => diary.id === id) ?? null),
    remove: (id) => void remove(id),
  });
  const search = byId<HTMLInputElement>('diary-search')!;
  let typing: ReturnType<typeof setTimeout>;
  onTyped(search, () => {
    // Each input restarts the wait: typing at 0, 200 and 400 ms searches once, at 700 ms, with the
    // text the field holds then.
    clearTimeout(typing);
    typing = setTimeout(() => renderDiaryList(search.value.trim()), SEARCH_DELAY_MS);
  });
}
