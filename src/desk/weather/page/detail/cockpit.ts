/*
 * Builds the head of the weather view: place and source, the temperature, and a gauge drawn as
 * SVG. The markup carries no positions for needle and icon; `placeSun` in the entrance finds them
 * by their ids and sets these afterwards, so ids and classes must stay in step with it.
 */
import { html, nothing, svg } from 'lit-html';
import type { Reading } from '../../../../shell/store/shared/records';
import { arcPath, fractionOf, GAUGE, ticks } from '../../shared/gauge';
import type { PresentWeather } from '../../shared/present';

/** The instrument panel: always in view, over what scrolls. */
export function cockpit({ record, updated }: PresentWeather) {
  // Any source but `qweather`, a missing one too, is named Open-Meteo.
  const source = record.source === 'qweather' ? 'QWeather' : 'Open-Meteo';
  return html`
    <p class="wx-meta">
      <span>${record.desc || '未知'}</span><i>·</i><span>${record.city || '未知'}</span><i>·</i><span>${source}</span>
      ${updated ? html`<span class="tag warning">${updated}</span>` : nothing}
    </p>
    <div class="wx-center">
      <p class="wx-kicker"><i class="wx-led"></i>Weather Instrument · 气象仪表</p>
      <p class="wx-temp"><span id="wx-ctnum">${record.temp}</span><small>°C</small></p>
    </div>
    <div class="wx-gauge">
      ${gauge(record.temp)}
      <div id="wx-sun"><i id="wx-eg"></i><span id="wx-emoji">${record.icon || '🌡'}</span></div>
    </div>
  `;
}

/**
 * The needle is drawn pointing right, with its pivot at 84, 86, the point about which `placeSun`
 * turns it. `pathLength="1"` lets the entrance uncover the arc with dashes of length 1, however
 * long it is.
 */
function gauge(temp: Reading) {
  // One fraction sets both the end of the arc and which ticks are lit.
  const fraction = fractionOf(temp);
  const { width, height, x, y } = GAUGE;
  return html`
    <svg id="wx-gsvg" viewBox="0 0 ${width} ${height}" width=${width} height=${height} aria-hidden="true">
      <defs>
        <linearGradient id="wx-gold" gradientUnits="userSpaceOnUse" x1="20" x2="148">
          <stop offset="0" /><stop offset="1" />
        </linearGradient>
      </defs>
      <path class="wx-track" d=${arcPath(1)} />
      <path class="wx-value" d=${arcPath(fraction)} pathLength="1" />
      ${ticks(fraction).map(
        ({ from, to, isMajor, isLit }) => svg`
          <line class="wx-tick ${isMajor ? 'major' : ''} ${isLit ? 'lit' : ''}" x1=${from.x} y1=${from.y} x2=${to.x} y2=${to.y} />
        `,
      )}
      <path id="wx-needle" d="M84 83.6L142 86L84 88.4L71 86Z" />
      <circle class="wx-hub" cx=${x} cy=${y} r="4.5" />
      <circle class="wx-hub-eye" cx=${x} cy=${y} r="2" />
    </svg>
  `;
}
