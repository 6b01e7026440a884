/*
 * Works out the traditional almanac of a day without any service, from its lunar month and the
 * cyclic sign of the day. The two together pick one of twelve officers, whose fixed texts say what
 * the day is good and bad for. Results are plain records, which `withAlmanac` merges into a cache
 * of limited size.
 */
import { partsOf } from '../../../base/data/shared/days';
import type { AlmanacRecord, Day, HuangliCache } from '../../../shell/store/shared/records';
import { DI_ZHI, formatLunarMonth, getDayGanZhi, lunarDayName, lunarFestival, solarToLunar } from './lunar';

interface Officer {
  name: string;
  jiri: boolean;
  yi: string;
  ji: string;
}

const officer = (name: string, jiri: boolean, yi: string, ji: string): Officer => ({ name, jiri, yi, ji });

/** The twelve who rule the days in turn. */
const OFFICERS = [
  officer('建', false, '祭祀 出行', '动土 开仓'),
  officer('除', true, '嫁娶 开市 交易', '求医疗病'),
  officer('满', false, '祭祀 祈福', '开仓 出货财'),
  officer('平', false, '祭祀 修饰垣墙', '开市 动土 破土'),
  officer('定', true, '嫁娶 交易 开业', '诉讼 安葬'),
  officer('执', true, '入学 求嗣', '开仓 出货财'),
  officer('破', false, '祭祀 求医', '嫁娶 出行 入宅'),
  officer('危', true, '祭祀 安葬', '嫁娶 出行 动土'),
  officer('成', true, '嫁娶 出行 开业', '诉讼 争斗'),
  officer('收', false, '祭祀 入学', '嫁娶 安葬'),
  officer('开', true, '嫁娶 开市 出行', '安葬 行丧'),
  officer('闭', false, '祭祀 安葬', '嫁娶 出行 入宅'),
];
const MAX_DATES = 800;

/** The first lunar month stands on 寅, whatever the solar terms say. */
const getJianChuIndex = (lunarMonth: number, dayZhiIdx: number): number =>
  (dayZhiIdx - ((lunarMonth + 1) % 12) + 12) % 12;

/** The month from 1 to 12. */
export function getLocalHuangliData(year: number, month: number, day: number): AlmanacRecord {
  const lunar = solarToLunar(year, month, day);
  const { gan, zhi, zhiIdx } = getDayGanZhi(year, month, day);
  // 17 February 2026 is in lunar month 1 and its branch 戌 has index 10: (10 - 2 + 12) % 12 = 8,
  // which is 成. The 12 is added because the difference can be negative. The order of `OFFICERS` is
  // therefore part of the calculation.
  const { name, yi, ji, jiri } = OFFICERS[getJianChuIndex(lunar.month, zhiIdx)]!;
  return {
    lunar: `农历${lunar.leap ? '闰' : ''}${lunar.month}月${gan}${zhi}日`,
    ganZhi: gan + zhi,
    jianChu: name,
    yi,
    ji,
    chong: `冲${DI_ZHI[(zhiIdx + 6) % 12]}煞${zhiIdx < 6 ? '北' : '南'}`,
    jiri,
  };
}

/** "农历冬月初七", "农历九月初九 重阳". */
export function lunarDay(day: Day): string {
  // A leap month is marked by its name, and a day without a festival ends after the lunar date, as
  // the empty part is filtered out.
  const lunar = solarToLunar(...partsOf(day));
  return [`农历${formatLunarMonth(lunar)}${lunarDayName(lunar)}`, lunarFestival(lunar)].filter(Boolean).join(' ');
}

export const localAlmanac = (day: Day): AlmanacRecord => getLocalHuangliData(...partsOf(day));

/** With more days; beyond 800 the earliest go, but none of the year that is wanted. */
export function withAlmanac(
  cache: HuangliCache | undefined,
  records: Readonly<Record<Day, AlmanacRecord>>,
  now: number,
  wantedYear?: number,
): HuangliCache {
  // New records come last in the spread and so replace stored ones of the same day. A missing
  // cache adds nothing.
  const all = Object.entries({ ...cache?.dates, ...records });
  // Only these may be dropped. Without a wanted year the prefix is "undefined-", which no date
  // has, so every day is a candidate.
  const others = all.map(([day]) => day).filter((day) => !day.startsWith(`${wantedYear}-`));
  // Sorting ISO dates as text puts the earliest first. With 801 days one goes, with 800 or fewer
  // none. The surplus is counted over all days, so if the wanted year leaves too few others, more
  // than 800 remain.
  const gone = new Set(others.sort().slice(0, Math.max(0, all.length - MAX_DATES)));
  return { dates: Object.fromEntries(all.filter(([day]) => !gone.has(day))), syncedAt: now };
}
