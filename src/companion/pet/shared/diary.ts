import { hash } from '../../../base/data/shared/random';
import type { Day } from '../../../shell/store/shared/records';

/** What the user did on the day that the pet writes about. */
export interface DayStats {
  pomodoros: number;
  diaries: number;
  txns: number;
  interactions: number;
  /** Earned less spent, at least 0. */
  coins: number;
}

/** Written when an evening isn't over yet: none says that the day was a quiet one. */
const QUIET_BODIES = [
  '这会儿很安静，也不错。我们就这样待在一起，不说话也很好。',
  '下午趴在窗边看云，有一朵特别像饭团。给你留了位置。',
  '今天睡了两觉。第一觉梦见你，第二觉梦见饭团，都挺好。',
  '我把你的椅子捂热了一会儿，又假装没坐过。',
  '数墙上的光斑，数到第七个就睡着了。',
  '台灯底下最暖和。我替你占着，你什么时候来都行。',
  '我今天什么也没做成，躺得倒是很认真。你也可以试试。',
  '本来想给你写首诗，写了「今天」两个字就困了。剩下的明天再说。',
  '傍晚的光在地板上走得很慢，我跟着挪了三次窝。',
  '趴着没事，数了数今天想你的次数，还真不少。',
];
const QUIET_TAILS = [
  '晚安，梦里也陪着你。',
  '晚安，被子盖好，别露脚。',
  '先睡啦，灯给你留着。',
  '晚安，明天见。不见也没事，后天见。',
  '困了困了，晚安。',
];

interface Family {
  field: keyof DayStats;
  salt: string;
  /** From this count on it is worth naming. */
  manyFrom: number;
  many: string[];
  few: string[];
}

/** In the order in which they are told. */
const FAMILIES: readonly Family[] = [
  {
    field: 'pomodoros',
    salt: 'pom',
    manyFrom: 3,
    many: ['今天你吃足了 {n} 颗番茄，我在旁边看了好久。', '{n} 颗番茄！我撑得走不动，你也该歇歇了。'],
    few: ['今天有番茄吃。不多，但很甜。', '你专心坐了一会儿，我也跟着没出声。'],
  },
  {
    field: 'diaries',
    salt: 'dia',
    manyFrom: 2,
    many: ['你今天写了 {n} 篇手账，笔都要冒烟了吧。', '{n} 篇手账，今天的话真多。我喜欢话多的你。'],
    few: ['你写了手账。我没偷看，就闻了闻墨水味。', '今天的事，被你好好收进手账里了。'],
  },
  {
    field: 'txns',
    salt: 'txn',
    manyFrom: 3,
    many: ['你记了 {n} 笔账，连零头都没放过，厉害。', '{n} 笔账排得整整齐齐，看着就舒服。'],
    few: ['今天的账记好了，钱去哪儿了你心里有数。', '你记了账。放心，零食钱我没看见。'],
  },
  {
    field: 'interactions',
    salt: 'itx',
    manyFrom: 3,
    many: ['今天你陪了我 {n} 次，每一次我都记在心里。', '你来找了我 {n} 次。我装作不在意，其实高兴了一天。'],
    few: ['今天我们待了一小会儿。一小会儿也算数。', '你忙着忙着还抽空来看我，今天就圆满了。'],
  },
];

const COINS_ALONE = ['小金库悄悄胖了一点，我假装没看见。', '硬币罐响了几声，我凑过去看，是真的。'];
const COIN_TAILS = [
  '今天小金库入账 +{n} 枚硬币，离下一次扭蛋又近了一点。晚安。',
  '罐子里多了 {n} 枚硬币，我抱着它睡。晚安。',
];
const TAILS = ['晚安，明天也一起慢慢来。', '写到这儿，我先睡了。你也别太晚。', '今天到此为止，晚安。'];

/** Bodies of that many quiet days are not told again. */
const RESTING_THEMES = 5;
/** A quiet entry as a number: its body times this, plus its tail. Stored, so it can't change. */
const THEME_STEP = 16;
export const REMEMBERED_QUIET_DAYS = 14;

/** The same day always gives the same entry, and each of its slots varies by itself. */
const placeIn = (list: readonly unknown[], day: Day, salt: string): number => hash(`${day}#${salt}`) % list.length;
const pickBy = <T>(list: readonly T[], day: Day, salt: string): T => list[placeIn(list, day, salt)] as T;
const withCount = (line: string, count: number): string => line.replace('{n}', String(count));

function quietEntry(day: Day, recent: readonly number[]): { content: string; quiet: number } {
  const told = [...new Set(recent.map((combo) => Math.floor(combo / THEME_STEP)))].slice(0, RESTING_THEMES);
  const themes = QUIET_BODIES.map((_, theme) => theme).filter((theme) => !told.includes(theme));
  const theme = pickBy(themes, day, 'quiet');
  const first = placeIn(QUIET_TAILS, day, 'tail');
  const tails = QUIET_TAILS.map((_, i) => (first + i) % QUIET_TAILS.length);
  const tail = tails.find((candidate) => !recent.includes(theme * THEME_STEP + candidate)) ?? first;
  return { content: `🐾 ${QUIET_BODIES[theme]}\n${QUIET_TAILS[tail]}`, quiet: theme * THEME_STEP + tail };
}

/**
 * The pet's entry for a day: two things the user did, or a quiet scene when nothing happened. `recent` are the quiet
 * entries of earlier days, newest first; `quiet` is this one, to be remembered.
 */
export function petDiary(
  stats: DayStats,
  day: Day,
  recent: readonly number[] = [],
): { content: string; quiet: number | null } {
  const told = FAMILIES.filter(({ field }) => stats[field] > 0).slice(0, 2);
  if (told.length === 0 && stats.coins <= 0) return quietEntry(day, recent);
  const sentences = told.map(({ field, salt, manyFrom, many, few }) =>
    withCount(pickBy(stats[field] >= manyFrom ? many : few, day, salt), stats[field]),
  );
  if (sentences.length === 0) sentences.push(pickBy(COINS_ALONE, day, 'save'));
  const tail =
    stats.coins > 0 ? withCount(pickBy(COIN_TAILS, day, 'cointail'), stats.coins) : pickBy(TAILS, day, 'tail');
  return { content: `🐾 ${[...sentences, tail].join('\n')}`, quiet: null };
}
