/*
 * Builds the scrolling part of the weather view from one record: advice, cards with present
 * readings, a curve with a cell for each hour, and a line for each day. Missing readings become
 * `--` or drop their card, and sections without data are left out. The entrance finds its targets
 * by the class names used here.
 */
import { html, nothing, svg } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { addDays, localDateStr, localTimeStr, parseDay, weekdayOf } from '../../../../base/data/shared/dates';
import type { ForecastDay, ForecastHour, Reading, WeatherRecord } from '../../../../shell/store/shared/records';
import { getWeatherAdvice } from '../../shared/advice';
import { CURVE, curveOf, rangeOf } from '../../shared/gauge';
import type { PresentWeather } from '../../shared/present';

/** "06:31" of a time or a local date-time. */
function formatSunset(value: string | undefined): string {
  // A plain time passes unchanged, and a date-time without a zone is read as local. Empty or
  // unreadable values give `--`, by which `cards` leaves the card out.
  if (!value || /^\d\d:\d\d$/.test(value)) return value || '--';
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? '--' : localTimeStr(date);
}

const section = (number: string, title: string, content: unknown) => html`
  <section>
    <h3 class="wx-heading"><i>${number}</i>${title}</h3>
    ${content}
  </section>
`;

/**
 * `bar` is a percentage. Left out, there is no bar; as `--`, the bar is there but empty.
 */
const card = (name: string, value: string, bar?: Reading) => html`
  <div class="wx-card">
    <span class="stat-label">${name}</span><strong>${value}</strong>
    ${
      bar === undefined
        ? nothing
        : html`<span class="wx-bar"><i style=${styleMap({ width: `${bar === '--' ? 0 : bar}%` })}></i></span>`
    }
  </div>
`;

/** Readings that aren't always delivered have no card without one. */
function cards(record: WeatherRecord) {
  // Visibility of 0 still gets its card, since only a missing value drops it; precipitation of 0
  // gets none.
  const { wind_dir, wind_direction, vis, precip } = record;
  // Without degrees the name of the direction stands alone; without a name, the degrees do.
  const direction = wind_direction === '--' ? wind_dir || '--' : `${wind_dir ? `${wind_dir} ` : ''}${wind_direction}°`;
  const sun = { 日出: formatSunset(record.sunrise), 日落: formatSunset(record.sunset) };
  return html`
    <div class="wx-cards">
      ${card('体感温度', `${record.apparent_temp ?? '--'}°C`)}
      ${card('湿度', `${record.humidity ?? '--'}%`, record.humidity ?? '--')}
      ${card('风速', `${record.wind ?? '--'} km/h`)} ${card('风向', direction)}
      ${card('云量', `${record.cloud_cover ?? '--'}%`, record.cloud_cover ?? '--')}
      ${card('气压', `${record.pressure ?? '--'} hPa`)}
      ${(vis ?? '--') === '--' ? nothing : card('能见度', `${vis} km`)}
      ${typeof precip === 'number' && precip > 0 ? card('降水量', `${precip} mm`) : nothing}
      ${Object.entries(sun).map(([name, time]) => (time === '--' ? nothing : card(name, time)))}
    </div>
  `;
}

/**
 * Without a curve there is no `.wx-line` either, and `animateWeatherDetail` then leaves the whole
 * view still.
 */
function curve(hours: readonly ForecastHour[]) {
  const drawn = curveOf(hours);
  if (!drawn) return nothing;
  const { width, line, area, dots } = drawn;
  return html`
    <svg class="wx-curve" width=${width} height=${CURVE.height} aria-hidden="true">
      <path class="wx-area" d=${area} />
      <path class="wx-line" d=${line} pathLength="1" />
      ${dots.map(({ x, y }, index) => svg`<circle class="wx-dot" cx=${x} cy=${y} r=${index === 0 ? 3.6 : 2.3} />`)}
    </svg>
  `;
}

/**
 * A date label takes the place of the time. The rain's span stays when empty; a chance of 0 or a
 * missing one shows no text.
 */
const hourCell = ({ date_label, time, icon, temp, precipitation_probability: rain }: ForecastHour) => html`
  <li class="wx-hour">
    <span class="count">${date_label || time}</span><span class="wx-icon">${icon}</span><strong>${temp}°</strong>
    <span class="wx-rain">${rain > 0 ? `💧${rain}%` : ''}</span>
  </li>
`;

/**
 * Compares local calendar days as text. The `!` relies on `readings` having dropped dates that
 * `parseDay` can't read.
 */
function dayName(date: string): string {
  const today = new Date();
  if (date === localDateStr(today)) return '今天';
  return date === localDateStr(addDays(today, 1)) ? '明天' : weekdayOf(parseDay(date)!);
}

/**
 * The range's inline style must outlast the entrance, which grows the bar by `scaleX` alone.
 */
const dayLine = ({ date, icon, min, max, uv_index }: ForecastDay) => html`
  <li class="wx-day">
    <span>${dayName(date)}</span><span class="wx-icon">${icon}</span>
    <span class="wx-range"><i style=${styleMap(rangeOf(min, max))}></i></span>
    <span class="wx-span">${min}~${max}°</span><span class="tag">UV${(uv_index ?? '--') === '--' ? '-' : uv_index}</span>
  </li>
`;

export function readings({ record, updated }: PresentWeather) {
  const { hourly } = record;
  // The heading counts what is left: of five days with one unreadable date, it announces four.
  const days = record.forecast.filter(({ date }) => parseDay(date));
  // A record shown with an `updated` notice gets no advice.
  const advice = updated ? '' : getWeatherAdvice(record);
  return html`
    ${advice ? html`<p class="wx-advice">${advice}</p>` : nothing}
    ${section('01', '实时读数', cards(record))}
    ${
      hourly.length > 0
        ? section(
            '02',
            '未来24小时',
            html`<div class="wx-hours" style="--hour: ${CURVE.hour}px" tabindex="0">
              ${curve(hourly)}
              <ul>
                ${hourly.map(hourCell)}
              </ul>
            </div>`,
          )
        : nothing
    }
    ${days.length > 0 ? section('03', `未来${days.length}天区间`, html`<ul>${days.map(dayLine)}</ul>`) : nothing}
  `;
}
