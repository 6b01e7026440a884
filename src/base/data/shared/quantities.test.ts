/*
 * Pins down how amounts typed in Chinese or English become one number in the expected unit, and
 * what is refused. The first table compares values, the second only asks for a problem, and a
 * separate test fixes the wording of the messages. The last table covers stored or received
 * values, which go through the same reader but may be negative and give null instead of a message.
 */
import { expect, test } from 'vitest';
import { type Expected, QUANTITIES, readNumber, readQuantity } from './quantities';

const { money, weight, height, waist, bodyFat, energy, whole } = QUANTITIES;

// A bare number already counts the expected unit, while scaled or converted ones are divided by
// its size. For 万字, "3" stays 3, but "5千" is 5000 / 10000 = 0.5. For the waist, "2尺3" is 2.3 / 3
// m, so 76.67 cm, rounded to 76.7.
test.each<[string, Expected, Record<string, number>]>([
  [
    'sum of money',
    money,
    {
      ...{
        '12块5': 12.5,
        '12块50': 12.5,
        '12块05': 12.05,
        '3块8毛': 3.8,
        三块八: 3.8,
        '3毛5': 0.35,
        '5元2角5分': 5.25,
      },
      ...{ '3万5': 35_000, '3万5千块': 35_000, 三千: 3000, 两百五: 250, '1.2k': 1200, '2w元': 20_000, 一块半: 1.5 },
      ...{ '¥1,200.50': 1200.5, '１２．５': 12.5, '￥ 20': 20, '35块钱': 35, '0': 0, '人民币 八十': 80 },
    },
  ],
  ['weight', weight, { '70kg': 70, '120斤': 60, '60.5 公斤': 60.5, 一百二十斤半: 60.25, '70千克': 70, 七十: 70 }],
  [
    'height',
    height,
    { '175': 175, '1.75': 175, '1米7': 170, '1米75': 175, 一米七五: 175, '1.75m': 175, '175 厘米': 175 },
  ],
  ['waist', waist, { '2尺3': 76.7, '78cm': 78 }],
  ['share', bodyFat, { '22.5%': 22.5, 百分之二十: 20 }],
  ['energy', energy, { '1800大卡': 1800, 一千八: 1800 }],
  ['whole number', whole, { 两: 2, '1,000': 1000, 十二: 12 }],
  [
    'duration in seconds',
    { unit: '秒' },
    {
      ...{
        '30分钟': 1800,
        半小时: 1800,
        一个半小时: 5400,
        '1小时20分': 4800,
        '1小时20': 4800,
        两个小时: 7200,
        '90': 90,
      },
      ...{ '1,000': 1000, 一百: 100, 一刻钟: 900, '1.5h': 5400, '2 hours': 7200, 两小时半: 9000, 半个小时: 1800 },
    },
  ],
  ['duration in milliseconds', { unit: '毫秒' }, { '60秒': 60_000, '1分钟': 60_000, '500': 500 }],
  [
    'a count of 万字',
    { unit: '万字' },
    { '3': 3, '3万': 3, '30000字': 3, '3万字': 3, '3万5': 3.5, '5千': 0.5, 三十: 30 },
  ],
  ['a count of km', { unit: 'km' }, { '5k': 5, '5 公里': 5, '800米': 0.8, '42.195': 42.195, '5km': 5 }],
  ['a count of cm', { unit: 'cm' }, { '2.5': 2.5, '1米': 100 }],
  ['a count of pages', { unit: '页' }, { '30页': 30, 三十页: 30, '1.2k': 1200, 半页: 0.5 }],
  ['a count of hours', { unit: '小时' }, { '1万': 10_000, '90分钟': 1.5 }],
  ['a day of a month', { unit: '日', min: 1, max: 31 }, { '8号': 8, '15日': 15, 三十一号: 31 }],
  ['a month', { unit: '月', min: 1, max: 12 }, { '3月': 3, '3月份': 3, 十二月份: 12 }],
])('%s', (_name, expected, readings) => {
  // A refused text has no value, so it shows up as undefined beside its key.
  const read = Object.keys(readings).map((typed) => [typed, readQuantity(typed, expected).value]);
  expect(Object.fromEntries(read)).toEqual(readings);
});

// Some fail on form, others on range. "12块500" has more than two digits after the unit, "1小时90"
// has 60 minutes or more, and "1.5小时20" adds a rest to a fraction. "2" as a height is whole, so it
// isn't taken for metres and stays below 50.
test.each<[string, Expected, string[]]>([
  [
    'sum of money',
    money,
    [
      '30-40',
      '12+5',
      '3,5',
      '12.',
      '12块5块',
      '12块500',
      '两三块',
      '三五百',
      '三百多',
      '35美元',
      '12.345',
      '1e2',
      '-5',
      '-',
      '',
      '块',
    ],
  ],
  ['weight', weight, ['7000', '7', '70-72', '60cm', '1e2', '一二十斤']],
  ['height', height, ['2', '1米7米', '17', '1750', '70kg']],
  ['whole number', whole, ['1.5', '2w天', '两三']],
  ['duration', { unit: '秒', min: 60, max: 4200 }, ['2小时', '10', '1.5小时20', '1小时90', '1:30', '30页']],
  ['a count of pages', { unit: '页' }, ['30章', '3/30', '30 40', '半']],
])('no %s', (_name, expected, texts) => {
  // What is left are the texts wrongly accepted, so a failure names them.
  expect(texts.filter((typed) => !readQuantity(typed, expected).problem)).toEqual([]);
});

test('what is wrong is said with what to write', () => {
  // An example wins over the limit in a range message. Without one, unreadable text gets 30
  // clamped to the range, here 12月.
  const problems = [
    readQuantity('3,5', money),
    readQuantity('2', height),
    readQuantity('2小时', { unit: '秒', max: 4200 }),
    readQuantity('1.5', whole),
    readQuantity('3-8', { unit: '月', max: 12 }),
  ];
  expect(problems.map(({ problem }) => problem)).toEqual([
    '没看懂，写成 35、12块5 或 3万 这样就好',
    '2cm 好像不对，写成 175 或 1米75 这样就好',
    '7200秒 好像不对，这里最多 4200秒',
    '这里要写整数',
    '没看懂，写成 12月 这样就好',
  ]);
});

// The sign is taken off before reading, as the minimum there is 0. A percent sign is dropped
// without dividing.
test.each<[unknown, number | null]>([
  [-12.5, -12.5],
  ['-12.50', -12.5],
  ['−12.50', -12.5],
  ['+1,200元', 1200],
  ['42%', 42],
  ['-', null],
  ['12 30', null],
  [Number.NaN, null],
  [null, null],
  [['12'], null],
])('%j, stored or from a service, is %s', (value, number) => {
  expect(readNumber(value)).toBe(number);
});
