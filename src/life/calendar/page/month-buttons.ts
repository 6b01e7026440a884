import { html, type TemplateResult } from 'lit-html';
import { monthsOfYear } from '../../../base/data/shared/days';
import type { Day, Month } from '../../../shell/store/shared/records';

const NAMES = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二'];

/** The months of a year to choose from; the one that holds `day` is marked. */
export const monthButtons = (year: number, day: Day, choose: (month: Month) => void): TemplateResult[] =>
  monthsOfYear(year).map((month, index) => {
    const isActive = day.startsWith(month);
    return html`<button class=${isActive ? 'active' : ''} type="button" aria-pressed=${isActive} @click=${() => choose(month)}>
      ${NAMES[index]}月
    </button>`;
  });
