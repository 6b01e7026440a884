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

/** More is on its way, this is all there is for now, or nobody knows for which place. */
type Status = 'asking' | 'asked' | 'placeless';
let lastStatus: Status | undefined;

/** Without a place and a record, a click leads to the choice of a city. */
export const isCityWanted = (): boolean => lastStatus === 'placeless' && !Store.load('weatherCache')?.data;

/** Draws what is stored. */
export function renderWeather(status = lastStatus): void {
  lastStatus = status;
  const widget = byId('weather-widget');
  if (!widget) return;
  widget.title = isCityWanted() ? '去设置里选择城市' : '看看详细天气';
  render(isCityWanted() ? QUESTION : weatherOf(status), widget);
}

const QUESTION = html`
  <span id="weather-city">选择城市</span>
  <span id="weather-question">就能看到当地的天气</span>
`;

function weatherOf(status: Status | undefined): TemplateResult {
  const present = presentWeather(Store.load('weatherCache'), Date.now());
  const record = present?.record;
  const known = record && `${record.icon || '🌡'} ${record.desc || '未知'}`;
  const desc = status === 'asking' ? '获取中…' : (known ?? (status ? '--' : '加载中…'));
  const days = (record?.forecast ?? []).filter(({ date }) => parseDay(date));
  return html`
    <span id="weather-city">${record?.city || '--'}</span>
    <span id="weather-desc">${desc}</span>
    <span id="weather-temp">${record?.temp ?? '--'}°</span>
    <span class="weather-apparent">体感 <span id="weather-apparent-temp">${record?.apparent_temp ?? '--'}°</span></span>
    ${present?.updated ? html`<span id="weather-updated">${present.updated}</span>` : nothing}
    <span id="weather-forecast" ?hidden=${days.length === 0}>${days.map(dayRow)}</span>
  `;
}
