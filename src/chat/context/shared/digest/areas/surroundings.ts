import { addDays, localDateStr } from '../../../../../base/data/shared/dates';
import { stageForLevel } from '../../../../../companion/pet/shared/growth';
import { presentWeather } from '../../../../../desk/weather/shared/present';
import { localAlmanac } from '../../../../../life/calendar/shared/almanac';
import { partsOf } from '../../../../../life/calendar/shared/days';
import { holidaysOfYear } from '../../../../../life/calendar/shared/holidays';
import { formatLunarDay, formatLunarMonth, solarToLunar } from '../../../../../life/calendar/shared/lunar';
import type { Day } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import type { Area } from '../area';
import { dayText, fullDay, weekDay } from '../telling';

export const weather: Area = {
  title: '天气',
  permission: 'weather',

  now({ read, now, today }) {
    const present = presentWeather(read('weatherCache'), now.getTime());
    if (!present) return [];
    const { desc, temp, humidity, city, forecast } = present.record;
    const days = forecast.map(({ date, desc: sky, min, max }) => `${weekDay(date, today)} ${sky} ${min}～${max}°C`);
    return [
      `现在天气：${[`${desc ?? ''} ${temp}°C`.trim(), `湿度${humidity}%`, city, present.updated].filter(Boolean).join('，')}`,
      days.length > 0 && `预报：${days.join('、')}`,
    ];
  },
};

const AHEAD_DAYS = 90;
const SHOWN_HOLIDAYS = 3;
const AUSPICIOUS_DAYS = 7;

/** The coming holidays, each with its first day and its length. */
function holidays({ read, now, today }: UserRecords): string[] {
  const thisYear = now.getFullYear();
  const [these, next] = [thisYear, thisYear + 1].map((year) => holidaysOfYear(read('holidayCache'), year).holidays);
  const known = { ...these, ...next };
  const found: { name: string; first: Day; days: number }[] = [];
  for (let ahead = 0; ahead < AHEAD_DAYS; ahead++) {
    const day = localDateStr(addDays(now, ahead));
    const name = known[day];
    const last = found.at(-1);
    if (name && last?.name === name) last.days += 1;
    else if (name) found.push({ name, first: day, days: 1 });
  }
  return found.slice(0, SHOWN_HOLIDAYS).map(({ name, first, days }) => `${name} ${weekDay(first, today)}起 ${days} 天`);
}

function lunarDay(day: Day): string {
  const lunar = solarToLunar(...partsOf(day));
  return `农历${formatLunarMonth(lunar)}${formatLunarDay(lunar)}`;
}

const almanacOf = ({ read }: UserRecords, day: Day) => read('huangliCache')?.dates[day] ?? localAlmanac(day);

export const calendar: Area = {
  title: '日历',

  now(records) {
    const { today, now } = records;
    const coming = holidays(records);
    const auspicious = Array.from({ length: AUSPICIOUS_DAYS }, (_, ahead) => localDateStr(addDays(now, ahead))).filter(
      (day) => almanacOf(records, day).jiri,
    );
    return [
      `${fullDay(today, today)}，${lunarDay(today)}`,
      coming.length > 0 && `接下来的节假日：${coming.join('、')}`,
      `七天内的吉日：${auspicious.map((day) => dayText(day, today)).join('、') || '没有'}`,
    ];
  },

  /** One of the next days: what people ask the almanac for. */
  during(records, { from, to, title }) {
    if (from !== to || from < records.today) return [];
    const { yi, ji, chong, jiri } = almanacOf(records, from);
    return [`${title}黄历：${lunarDay(from)}，${jiri ? '吉日，' : ''}宜 ${yi}；忌 ${ji}；${chong}`];
  },
};

export const pet: Area = {
  title: 'Lorwen自己',

  now({ read }) {
    const pet = read('petState');
    if (!pet) return [];
    const level = pet.lastPetLevel || 1;
    const draws = read('petGacha')?.count ?? 0;
    return [
      `${pet.name ? `用户给你取的名字：${pet.name}；` : ''}等级 ${level} 级（${stageForLevel(level).name}期），金币 ${pet.coins ?? 0}，扭蛋抽过 ${draws} 次`,
    ];
  },
};
