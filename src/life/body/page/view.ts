/*
 * Builds the body page: summary cards, history list, goals, weekly plan and trend chart. The first
 * visit binds the controls and subscribes to the store; every visit then renders the current data.
 * A change of bodyStats runs renderBodyStatsView, which loads the records once and passes them to
 * cards and history, while goals and chart are refreshed by their own functions. The weekly plan
 * has its own subscription and is drawn separately.
 */
import { html, render } from 'lit-html';
import { weekDay } from '../../../base/data/shared/day-names';
import { roundTo } from '../../../base/data/shared/numbers';
import { byId } from '../../../base/dom/page/elements';
import { LongList } from '../../../base/dom/page/long-list';
import { Store } from '../../../shell/store/page/store';
import type { BodyRecord } from '../../../shell/store/shared/records';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { byDate, calcBMI } from '../shared/body';
import { BS_METRICS, formatBsValue, latestValues, type Metric, metricOf } from '../shared/metrics';
import { bindEditDialog, confirmDeletion, openBsEditModal } from './edit-dialog';
import { bindGoals, renderGoalsView } from './goals';
import { bindQuickEntry, quickEntry } from './quick-entry';
import { loadBodyStats } from './records';
import { bindTrendChart, drawBodyTrendChart } from './trend-chart';
import { renderWeeklyPlan } from './weekly-plan';

/**
 * Guards the bindings below: a second round would double every listener and subscription.
 */
let isBound = false;
let history: LongList<BodyRecord> | undefined;
/**
 * The height of the latest render, kept here because historyRow receives nothing but a record.
 */
let shownHeightCm: number | null = null;
const noHistory = html`<div class="empty-state">还没有身体数据，记录第一条开始追踪变化吧</div>`;

/** At every visit of the page. */
export function initBodyPage(): void {
  if (!isBound) {
    isBound = true;
    bindQuickEntry();
    bindEditDialog();
    bindGoals();
    bindTrendChart();
    Store.on('bodyStats', renderBodyStatsView);
    Store.on('weeklyTrainingPlan', renderWeeklyPlan);
    // The quick entry and the mark on today's plan card depend on the date, so both are renewed
    // when the day changes.
    onNewDay(() => {
      quickEntry.follow();
      renderWeeklyPlan();
    });
  }
  quickEntry.follow();
  renderBodyStatsView();
  renderWeeklyPlan();
}

export function renderBodyStatsView(): void {
  const { records, heightCm } = loadBodyStats();
  // Has to be set before history.show, whose rows compute their BMI from it.
  shownHeightCm = heightCm;
  const sorted = byDate(records);
  const cards = BS_METRICS.filter((metric) => metric.key !== 'waist');
  render(
    cards.map((metric) => summaryCard(metric, latestValues(sorted, metric.key, heightCm))),
    byId('bs-summary-grid')!,
  );
  // Created at the first render and kept, so later renders only hand it new records.
  history ??= new LongList(byId('bs-history-list')!, { key: ({ id }) => id, draw: historyRow, empty: noHistory });
  // Reverses in place to put the newest first. This must come after the cards, as latestValues
  // expects the oldest first; the array is byDate's own copy, so nobody else sees the change.
  history.show(sorted.reverse(), true);
  renderGoalsView();
  requestAnimationFrame(() => drawBodyTrendChart());
}

/**
 * The list holds two values at most, newest first; either may be missing and is then undefined.
 */
function summaryCard(metric: Metric, [latest, previous]: number[]) {
  const value =
    latest === undefined
      ? html`<span class="bs-no-value">暂无数据</span>`
      : html`<span class="stat-value">${formatBsValue(latest)}<small>${metric.unit}</small></span>`;
  return html`<div class="card stat bs-stat" style="--metric: ${metric.color}">
    <span class="stat-label">${metric.label}</span>${value}${latest === undefined ? '' : changeOf(metric, latest, previous)}
  </div>`;
}

function changeOf({ downIsGood }: Metric, latest: number, previous: number | undefined) {
  if (previous === undefined) return html`<span class="hint">首条记录</span>`;
  // Rounded before the comparison, so a difference of 0.04 counts as no change and never shows as
  // an arrow with 0.
  const change = roundTo(latest - previous, 1);
  if (change === 0) return html`<span class="hint">— 持平</span>`;
  // Reads as (change < 0) === downIsGood: weight going from 71.2 to 70.5 is a success, and so is
  // muscle gaining 0.5.
  const tone = change < 0 === downIsGood ? 'success' : 'danger';
  return html`<span class="bs-change ${tone}">${change > 0 ? '▲' : '▼'} ${Math.abs(change)}</span>`;
}

function historyRow(record: BodyRecord) {
  return html`<div class="list-row bs-row" data-id=${record.id}>
    <span class="bs-row-date" title=${record.date}>${weekDay(record.date)}</span>
    <span class="bs-row-values">${valuesLine(record)}${record.note && html`<small>${record.note}</small>`}</span>
    <button class="btn btn-quiet btn-sm" type="button" aria-label=${nameInRow('编辑', weekDay(record.date))} @click=${() => openBsEditModal(record.id)}>编辑</button>
    <button class="btn btn-quiet btn-sm" type="button" aria-label=${nameInRow('删除', weekDay(record.date))} @click=${() => confirmDeletion(record.id)}>删除</button>
  </div>`;
}

function valuesLine(record: BodyRecord): string {
  const parts = BS_METRICS.filter((metric) => metric.key !== 'bmi').flatMap(({ key, label, unit }) => {
    const value = metricOf(record, key, shownHeightCm);
    return value === null ? [] : [`${label} ${formatBsValue(value)}${unit}`];
  });
  const bmi = calcBMI(record.weight, shownHeightCm);
  // Missing values leave no gap: 70 kg and a waist of 80 at 175 cm give "体重 70kg · 腰围 80cm · BMI
  // 22.9". A record without any value shows the dash.
  return [...parts, ...(bmi === null ? [] : [`BMI ${bmi}`])].join(' · ') || '—';
}
