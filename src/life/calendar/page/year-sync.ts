import { errorMessage } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { yearOf } from '../../accounting/shared/months';
import { localAlmanac, readActivities } from '../shared/almanac';
import { daysOfMonth, monthsOfYear } from '../shared/days';
import { almanacOf, cacheAlmanac } from './almanac';
import { forgetAskedHolidays, loadHolidaysAround } from './holidays';
import { shownDay } from './view';

const LABEL = '黄历同步';

/** Holidays and the whole year's almanac anew; what a model can add to it follows later. */
async function syncFullYear(button: HTMLElement): Promise<void> {
  button.classList.add('loading');
  button.textContent = '📅';
  try {
    forgetAskedHolidays();
    await loadHolidaysAround(yearOf(shownDay()));
    const year = yearOf(shownDay());
    for (const [index, month] of monthsOfYear(year).entries()) {
      void cacheAlmanac(Object.fromEntries(daysOfMonth(month).map((day) => [day, localAlmanac(day)])), year);
      button.textContent = `${Math.round(((index + 1) / 12) * 100)}%`;
      await new Promise((painted) => setTimeout(painted));
    }
    void enrichHuangliWithAI(year);
  } catch (error) {
    console.error('同步黄历数据失败:', errorMessage(error));
  }
  button.classList.remove('loading');
  button.textContent = LABEL;
}

/** Richer activities for the first day of each month, when there is a model. */
async function enrichHuangliWithAI(year: number): Promise<void> {
  if (!modules.backgroundModel?.()) return;
  const prompt = [
    '请给出下面 12 个日期在传统黄历里的宜和忌，每项之间用“、”隔开，每个日期一行，格式为“日期: 宜=事项1、事项2; 忌=事项1、事项2”：',
    ...monthsOfYear(year).map((month) => `${month}-01`),
    '请只返回上述格式，不要其他内容。',
  ].join('\n');
  try {
    const answer = await modules.askBackgroundModel?.({
      messages: [{ role: 'user', content: prompt }],
      temperature: 0.3,
      maxTokens: 2000,
      timeoutMs: 30_000,
    });
    const found = Object.entries(readActivities(answer ?? '')).filter(([day]) => yearOf(day) === year);
    if (found.length > 0)
      void cacheAlmanac(
        Object.fromEntries(found.map(([day, activities]) => [day, { ...almanacOf(day), ...activities }])),
        year,
      );
  } catch (error) {
    console.warn('AI 增强黄历失败，使用本地数据:', errorMessage(error));
  }
}

export function initYearSync(): void {
  const button = byId('sync-calendar-btn')!;
  onClick('sync-calendar-btn', () => !button.classList.contains('loading') && void syncFullYear(button));
}
