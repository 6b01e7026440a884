/*
 * Makes a short sentence of advice from a weather record. The code, temperature, wind and humidity
 * yield at most one tip each, in that order, and the first two that exist are joined. In the table
 * and in the limits the first match wins, so narrower cases must stand before wider ones.
 */
import type { Reading, WeatherRecord } from '../../../shell/store/shared/records';

const codes = (text: string): number[] =>
  text.split(' ').flatMap((part) => {
    // A single number is a range of one: '1 2 101-103' becomes 1, 2, 101, 102, 103.
    const [from, to = from] = part.split('-').map(Number) as [number, number?];
    return Array.from({ length: to - from + 1 }, (_, index) => from + index);
  });

/** Codes of both sources; the first row that holds one counts. */
const CONDITIONS: readonly (readonly [codes: number[], tip: string])[] = [
  [codes('0 100 150'), '天气晴朗，适合户外活动'],
  [codes('1 2 101-103 151-153'), '云量适中，出行较舒适'],
  [codes('3 104 154'), '阴天光线较暗，出行注意安全'],
  [codes('56-57 66-67 313'), '有冻雨，路面会结冰，走路开车都要当心打滑'],
  [codes('502-508 511-513'), '空气浑浊，出门最好戴上口罩'],
  [codes('45-48 500-515'), '有雾能见度低，驾车请减速慢行'],
  [codes('51-55 305 309 314'), '有雨，出门请带伞'],
  [codes('61-65 300 301 350 351 399'), '阵雨频繁，建议随身带伞'],
  [codes('71-77 85-86 400-499'), '有雪，路面湿滑注意防滑'],
  [codes('80-82 306 307 315 316'), '阵雨较大，尽量减少外出'],
  [codes('95-99 302-304 308 310-312 317 318'), '雷暴天气，避免户外停留'],
];

/** A tip by the first limit that a reading reaches. */
const first = (...tips: [isReached: boolean, tip: string][]): string =>
  tips.find(([isReached]) => isReached)?.[1] ?? '';
/**
 * A reading of '--' is no number and reaches no limit, neither here nor in atMost.
 */
const atLeast = (value: Reading, limit: number): boolean => typeof value === 'number' && value >= limit;
const atMost = (value: Reading, limit: number): boolean => typeof value === 'number' && value <= limit;

/** "" when nothing is known that one could advise on. */
export function getWeatherAdvice({ code, temp, wind, humidity }: WeatherRecord): string {
  const tips = [
    CONDITIONS.find(([known]) => known.includes(code as number))?.[1] ?? '',
    first(
      [atLeast(temp, 35), '高温注意防暑防晒，多饮水'],
      [atLeast(temp, 30), '天气较热，注意补水和防晒'],
      [atMost(temp, 0), '气温寒冷，注意保暖防冻'],
      [atMost(temp, 10), '气温偏低，建议穿厚外套'],
    ),
    first([atLeast(wind, 30), '风力较大，注意高空坠物'], [atLeast(wind, 20), '有风，建议穿防风外套']),
    first([atLeast(humidity, 90), '湿度很高，体感闷热注意通风'], [atMost(humidity, 20), '空气干燥，注意皮肤保湿']),
  ];
  // Code 61 at 36 degrees with wind 32 gives three tips: rain and heat are said, the wind is
  // dropped.
  const said = tips.filter(Boolean).slice(0, 2);
  return said.length > 0 ? `${said.join('；')}。` : '';
}
