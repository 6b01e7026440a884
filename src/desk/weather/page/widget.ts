import { html, nothing, render, type TemplateResult } from 'lit-html';
import { parseDay, weekdayOf } from '../../../base/data/shared/dates';
import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import type { ForecastDay } from '../../../shell/store/shared/records';
import { presentWeather } from '../shared/present';

/** Two weeks hold each weekday twice: a gap before Monday tells them apart. */
function dayRow({ date, min, max }: ForecastDay): TemplateResult {
  const weekday = weekdayOf(parseDay(date)!);
  return html`<span class="weather-day ${weekday === '周一' ? 'new-week' : ''}"
    ><span>${weekday}</span><span>${min}~${max}°</span></span
  >`;
}

/** Draws what is stored. `status`: more is on its way, or this is all there is for now. */
export function renderWeather(status?: 'asking' | 'asked'): void {
  const widget = byId('weather-widget');
  if (!widget) return;
  const present = presentWeather(Store.load('weatherCache'), Date.now());
  const record = present?.record;
  const known = record && `${record.icon || '🌡'} ${record.desc || '未知'}`;
  const desc = status === 'asking' ? '获取中…' : (known ?? (status === 'asked' ? '--' : '加载中…'));
  const days = (record?.forecast ?? []).filter(({ date }) => parseDay(date));
  const content = html`
    <span id="weather-city">${record?.city || '--'}</span>
    <span id="weather-desc">${desc}</span>
    <span id="weather-temp">${record?.temp ?? '--'}°</span>
    <span class="weather-apparent">体感 <span id="weather-apparent-temp">${record?.apparent_temp ?? '--'}°</span></span>
    ${present?.updated ? html`<span id="weather-updated">${present.updated}</span>` : nothing}
    <span id="weather-forecast" ?hidden=${days.length === 0}>${days.map(dayRow)}</span>
  `;
  render(content, widget);
}
