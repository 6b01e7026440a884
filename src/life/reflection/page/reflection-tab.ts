/*
 * Draws the list of reflections and the summary of the user's portrait, and gives their buttons
 * something to do. Both drawing functions read the records afresh, so after a change it is enough
 * to call them again. Drawing the list draws the summary too, as its button and invitation depend
 * on how many records there are. The state held here is the list object and the progress of a
 * regeneration, which goes through `show` so that the button follows it.
 */
import { html, type TemplateResult } from 'lit-html';
import { localTimeStr, parseDay, weekdayOf } from '../../../base/data/shared/dates';
import { dayText } from '../../../base/data/shared/day-names';
import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { byId, onClick } from '../../../base/dom/page/elements';
import { LongList } from '../../../base/dom/page/long-list';
import { modules } from '../../../shell/modules/page/modules';
import type { Day, ReflectionRecord } from '../../../shell/store/shared/records';
import { Router } from '../../../shell/ui/page/router';
import { PORTRAIT_RECORDS } from '../shared/portrait';
import { openReflectionModal } from './reflection-dialog';
import {
  getReflectionByDate,
  getReflectionSummaries,
  getReflections,
  getTodayDate,
  regenerateReflectionSummary,
} from './reflection-records';

/**
 * Limits only the answer that stands in for missing points; joined points are not cut here.
 */
const PREVIEW_LENGTH = 60;

/**
 * Made at the first draw and not on import, since it needs its element from the page.
 */
let list: LongList<ReflectionRecord> | undefined;

/**
 * Without records the empty notice replaces the list, and the entry for today is hidden as well.
 * With some, that entry stays until a record of today exists.
 */
export function renderReflectionList(): void {
  const reflections = getReflections();
  renderReflectionSummary();
  const element = byId('reflection-list')!;
  element.hidden = reflections.length === 0;
  byId('reflection-empty')!.hidden = reflections.length > 0;
  byId('reflection-today')!.hidden = reflections.length === 0 || getReflectionByDate(getTodayDate()) !== null;
  // Two records can share a date, so the id has to be part of the key.
  list ??= new LongList(element, { key: ({ date, id }) => `${date} ${id}`, draw: card });
  list.show(reflections, true);
}

function card(reflection: ReflectionRecord): TemplateResult {
  const { date, id, reflectionList } = reflection;
  // A date that can't be parsed is shown as its raw text below, without a weekday.
  const day = parseDay(date);
  const count = (type: string): number => reflectionList.filter((point) => point.type === type).length;
  // A count of 0 is falsy and leaves its tag out: two good points and no bad one give a single tag
  // with 2.
  const [good, bad] = [count('good'), count('bad')];
  return html`<button class="card reflection-card" type="button" data-date=${date} @click=${() => openReflectionModal(date, id)}>
    <span class="reflection-card-head">
      <strong>${date.slice(-2)}</strong>
      ${good ? html`<span class="tag success">做得好的 ${good}</span>` : ''}
      ${bad ? html`<span class="tag danger">不足的 ${bad}</span>` : ''}
    </span>
    <small>${day ? `${day.getFullYear()}年${day.getMonth() + 1}月 · ${weekdayOf(day)}` : date}${timeOf(reflection)}</small>
    <span class="reflection-preview">${previewOf(reflection)}</span>
  </button>`;
}

/** Only where a day has several, as two devices can write: it tells them apart. */
function timeOf({ date, createdAt }: ReflectionRecord): string {
  // The record itself is counted, so 1 means that no other shares its date.
  const isAlone = getReflections().filter((other) => other.date === date).length === 1;
  return isAlone || !createdAt ? '' : ` · ${localTimeStr(new Date(createdAt))}`;
}

/**
 * Points win over answers. `||` rather than `??` lets an empty first answer fall back to the
 * placeholder too.
 */
function previewOf({ qaList, reflectionList }: ReflectionRecord): string {
  if (reflectionList.length > 0) return reflectionList.map(({ text }) => text).join(' / ');
  return cutText(qaList[0]?.answer || '暂无反省内容', PREVIEW_LENGTH, '…');
}

/** How the regenerate button stands; another click only counts while it is idle. */
let progress: 'idle' | 'busy' | 'done' | 'failed' = 'idle';
const LABELS = { idle: '重新生成', busy: '生成中…', done: '✓ 已更新', failed: '生成失败，重试' };
/**
 * Only the two outcomes pass by themselves.
 */
const NOTICE_MS = { done: 1500, failed: 2000 };

/**
 * The button needs `PORTRAIT_RECORDS` records and rests while busy and during the success notice.
 * After a failure it stays enabled, so that the user can retry at once.
 */
export function renderReflectionSummary(): void {
  const section = byId('reflection-summary-section');
  const button = byId('reflection-regenerate-btn', HTMLButtonElement);
  if (!section || !button) return;
  const count = getReflections().length;
  const latest = getReflectionSummaries().at(-1);
  section.hidden = count === 0;
  button.textContent = LABELS[progress];
  button.disabled = count < PORTRAIT_RECORDS || progress === 'busy' || progress === 'done';
  // A stored summary without text is told apart from having none, which brings the invitation.
  byId('reflection-summary-body')!.textContent = latest ? latest.summary || '（摘要为空）' : invitation(count);
  byId('reflection-summary-meta')!.textContent = rangeOf(latest?.sourceDates);
}

/**
 * With 3 records it asks for 5 - 3 = 2 more.
 */
function invitation(count: number): string {
  return count < PORTRAIT_RECORDS
    ? `再写 ${PORTRAIT_RECORDS - count} 条每日一省，即可生成画像摘要。`
    : '点击「重新生成」，基于最近 5 条记录提炼你的画像。';
}

/** The newest comes first. */
const rangeOf = (dates: Day[] = []): string =>
  dates.length > 0 ? `基于 ${dayText(dates.at(-1)!)} 到 ${dayText(dates[0]!)} 的记录` : '';

/**
 * Success and failure both become a state, so a rejected request still frees the button.
 */
async function regenerate(): Promise<void> {
  show('busy');
  const result = await regenerateReflectionSummary().then(
    () => 'done' as const,
    (error) => {
      console.warn('[Reflection] 手动生成摘要失败', errorMessage(error));
      return 'failed' as const;
    },
  );
  show(result);
  // A retry may have begun before the time is up; the comparison keeps this timer from showing a
  // busy button as idle.
  setTimeout(() => progress === result && show('idle'), NOTICE_MS[result]);
}

function show(state: typeof progress): void {
  progress = state;
  renderReflectionSummary();
}

/** Lorwen asks the questions in the chat. */
function begin(): void {
  Router.navigateTo('ai');
  modules.startDailyReflection?.();
}

export function bindReflectionTab(): void {
  for (const id of ['reflection-goto-ai-btn', 'reflection-begin-btn']) onClick(id, begin);
  onClick('reflection-regenerate-btn', () => void regenerate());
}
