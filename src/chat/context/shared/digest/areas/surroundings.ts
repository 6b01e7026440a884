/*
 * Tells the model about the weather, the calendar and the pet, from cached records, the almanac
 * and the current day. The three areas share no state, and each builds its lines afresh from the
 * records it is handed. What stands in the digest for every message and what is added for a period
 * the user asks about are kept apart by limits in days, so that the longer answer adds to the
 * standing one: forecasts split at a number of entries, holidays at a distance from today.
 */
import { addDays, localDateStr, parseDay } from '../../../../../base/data/shared/dates';
import { stageForLevel } from '../../../../../companion/pet/shared/growth';
import { presentWeather } from '../../../../../desk/weather/shared/present';
import { localAlmanac, lunarDay } from '../../../../../life/calendar/shared/almanac';
import { feastOn } from '../../../../../life/calendar/shared/festivals';
import { holidaysOfYear } from '../../../../../life/calendar/shared/holidays';
import type { Day, ForecastDay, ForecastHour } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import { type Area, within } from '../area';
import { dayText, fullDay, weekDay } from '../telling';

/**
 * The border between the two weather methods: entries before it are told with every message, those
 * from it on when a period asks for them. Changing it moves both sides together.
 */
const FORECAST_DAYS = 7;

const forecastOf = ({ date, desc, min, max }: ForecastDay, today: Day): string =>
  `${weekDay(date, today)} ${desc} ${min}～${max}°C`;

/** "20:00 阴，明天 08:00 小雨". */
const changes = (hours: readonly ForecastHour[]): string =>
  hours
    .filter(({ desc }, place) => desc !== hours[place - 1]?.desc)
    .map(({ time, date_label, desc }) => [date_label, time, desc].filter(Boolean).join(' '))
    .join('，');

export const weather: Area = {
  title: '天气',
  permission: 'weather',

  // read is taken off the records and called by itself, so it must work without its object as
  // this.
  now({ read, now, today }) {
    const present = presentWeather(read('weatherCache'), now.getTime());
    if (!present) return [];
    const { desc, temp, apparent_temp, humidity, city, wind, wind_dir, sunrise, sunset, hourly, forecast } =
      present.record;
    const days = forecast.slice(0, FORECAST_DAYS).map((day) => forecastOf(day, today));
    // Temperature felt and wind are compared with null, because 0 is a real value that a plain
    // truth test would drop. slice(-5) keeps the clock time at the end of a string, so one ending
    // in T05:20 gives 05:20.
    const details = [
      `${desc ?? ''} ${temp}°C`.trim(),
      apparent_temp != null && `体感${apparent_temp}°C`,
      `湿度${humidity}%`,
      wind != null && `${wind_dir || '风'}${wind}km/h`,
      sunset && `日出${sunrise.slice(-5)}日落${sunset.slice(-5)}`,
      city,
      present.updated,
    ];
    return [
      `${present.updated ? '上次查到的天气，现在可能变了' : '现在天气'}：${details.filter(Boolean).join('，')}`,
      hourly.length > 0 && `接下来 ${hourly.length} 小时：${changes(hourly)}`,
      days.length > 0 && `预报：${days.join('、')}`,
    ];
  },

  // Forecasts are cut by place in the list first and by date second. A cache with seven entries or
  // fewer therefore adds nothing here, even if the period covers them.
  during({ read, now, today }, period) {
    const forecast = presentWeather(read('weatherCache'), now.getTime())?.record.forecast ?? [];
    const days = forecast.slice(FORECAST_DAYS).filter(({ date }) => within(period, date));
    return [days.length > 0 && `更远的预报：${days.map((day) => forecastOf(day, today)).join('、')}`];
  },
};

/**
 * Serves both as the reach of the standing holiday list and as the limit past which a period looks
 * up holidays of its own, so the two meet without a gap.
 */
const AHEAD_DAYS = 90;
const SHOWN_HOLIDAYS = 3;
const AROUND_DAYS = 10;
/** Of a longer time people are told the good days that are near. */
const GOOD_DAYS = 14;

/** The holidays of some days, each with its first day and its length, and the working days that make up for them. */
function holidays({ read, today }: UserRecords, start: Date, length: number): string[] {
  // The end is exclusive: 90 days from 2026-06-18 give 2026-09-16, which is itself outside. Day
  // strings run year, month, day, so comparing them as text compares them as dates.
  const [from, to] = [localDateStr(start), localDateStr(addDays(start, length))];
  const firstYear = start.getFullYear();
  // The next year is read too, since a window that starts in December reaches into it. Two years
  // are enough while length stays below a year, as with the 90 and 20 days used here.
  const years = [firstYear, firstYear + 1].map((year) => holidaysOfYear(read('holidayCache'), year));
  const known: Record<Day, string> = Object.assign({}, ...years.map((year) => year.holidays));
  const workdays = years.flatMap((year) => Object.keys(year.workdays)).filter((day) => from <= day && day < to);
  const found: { name: string; first: Day; days: number }[] = [];
  // Days with the same name are gathered into one entry, so 19 to 21 June become 端午节 with 3 days.
  // Counting starts at the window's first day: seen from 20 June, the same holiday starts on the
  // 20th and has 2 days.
  for (let ahead = 0; ahead < length; ahead++) {
    const day = localDateStr(addDays(start, ahead));
    const name = known[day];
    const last = found.at(-1);
    if (name && last?.name === name) last.days += 1;
    else if (name) found.push({ name, first: day, days: 1 });
  }
  const off = found
    .slice(0, SHOWN_HOLIDAYS)
    .map(({ name, first, days }) => `${name} ${weekDay(first, today)}起 ${days} 天`);
  // Working days are sorted by their day strings and are not cut to SHOWN_HOLIDAYS as the holidays
  // are.
  const on = workdays.sort().map((day) => dayText(day, today));
  return on.length > 0 ? [...off, `调休上班 ${on.join('和')}`] : off;
}

/**
 * Has no permission field, so the digest takes this area along whatever the user has switched off.
 */
export const calendar: Area = {
  title: '日历',

  now(records) {
    const { today, now } = records;
    const coming = holidays(records, now, AHEAD_DAYS);
    const feast = feastOn(today);
    return [
      `${fullDay(today, today)}，${lunarDay(today)}${feast ? `，今天是${feast}` : ''}`,
      coming.length > 0 && `接下来的节假日：${coming.join('、')}`,
    ];
  },

  /** What people ask the almanac for: a day to come, or which of some days is a good one. */
  during(records, { from, to, name, title }) {
    const { today, now } = records;
    if (to < today) return [];
    // Nearer holidays already stand in the lines of now. For a period that starts on 2027-04-05
    // the search runs from 26 March to 14 April, and so finds a holiday that began on the 3rd.
    const isFar = from > localDateStr(addDays(now, AHEAD_DAYS));
    // People name a holiday by its festival, which may lie in its midst.
    const off = isFar ? holidays(records, addDays(parseDay(from)!, -AROUND_DAYS), 2 * AROUND_DAYS) : [];
    const near = off.length > 0 && `${name}前后的节假日：${off.join('、')}`;
    if (from === to) {
      const { yi, ji, chong, jiri } = localAlmanac(from);
      return [near, `${title}黄历：${lunarDay(from)}，${jiri ? '吉日，' : ''}宜 ${yi}；忌 ${ji}；${chong}`];
    }
    // Counting starts today, so past days of a running period are left out: for 15 to 21 June,
    // asked on the 18th, the 18th to the 21st are looked at.
    const good = Array.from({ length: GOOD_DAYS }, (_, ahead) => localDateStr(addDays(now, ahead)))
      .filter((day) => from <= day && day <= to && localAlmanac(day).jiri)
      .map((day) => `${dayText(day, today)}宜 ${localAlmanac(day).yi}`);
    return [near, good.length > 0 && `${name}的吉日：${good.join('、')}`];
  },
};

export const pet: Area = {
  title: 'Lorwen自己',

  now({ read, today }) {
    const pet = read('petState');
    if (!pet) return [];
    const level = pet.lastPetLevel || 1;
    // Spreading undefined gives an empty object, so a day without interactions counts 0 of each
    // kind instead of throwing. The inner pet is renamed because the outer one is still needed.
    const { feed, pet: petted, play } = { ...pet.dailyInteractions?.[today] };
    // Takes the last level-up in the list, which is the latest one if history runs oldest first.
    // Without one the date is left out.
    const levelUp = pet.history?.findLast(({ type }) => type === 'levelup')?.ts;
    const since = levelUp ? `，${dayText(localDateStr(new Date(levelUp)), today)}升的` : '';
    const care = `今天喂过 ${feed?.count ?? 0} 次、摸过 ${petted?.count ?? 0} 次、玩过 ${play?.count ?? 0} 次`;
    const draws = read('petGacha')?.count ?? 0;
    return [
      `${pet.name ? `用户给你取的名字：${pet.name}；` : ''}等级 ${level} 级（${stageForLevel(level).name}期${since}），亲密度 ${pet.intimacy ?? 0}，${care}；金币 ${pet.coins ?? 0}${pet.dailyCoins?.date === today ? `（今天得了 ${pet.dailyCoins.got}）` : ''}，扭蛋抽过 ${draws} 次`,
    ];
  },
};
