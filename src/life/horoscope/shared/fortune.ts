/*
 * Builds fortune entries from nothing but their arguments, without page or store. `localFortune`
 * draws a whole entry from the pools, while `normalizeFortune` takes a model's data, cuts it to
 * size and fills the gaps from the same pools. Chance is seeded from date and sign, so equal input
 * gives equal output. Both ways take number, colour and time from `luckyOf`, so these stay the
 * same when a model's entry replaces a local one.
 */
import type { Random } from '../../../base/data/shared/ids';
import { twoDigits } from '../../../base/data/shared/numbers';
import { isRecord, type JsonRecord, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { hash, oneOf, rng } from '../../../base/data/shared/random';
import { cutText, trimmed, withoutHalfSentence } from '../../../base/data/shared/text';
import { jsonIn, plainText } from '../../../chat/models/shared/json-reply';
import type { Day, FortuneEntry, ZodiacSign } from '../../../shell/store/shared/records';
import {
  ASPECT_DEFS,
  HEADLINE_POOL,
  JI_POOL,
  LUCKY_COLORS,
  OVERALL_POOL,
  STAR_WEIGHTS,
  TIPS_NEW_POOL,
  YI_POOL,
  YI_STUDY_POOL,
} from './pools';
import { signInfo } from './signs';

type Lucky = Pick<FortuneEntry, 'luckyNumber' | 'luckyColor' | 'luckyTime'>;

/**
 * A shorter text is not padded but replaced by the local one as a whole.
 */
const MIN_OVERALL = 30;
/**
 * In characters, somewhat above what the prompt asks for (12 for an item, 18 for a note, 14 for
 * the headline), so a model that runs a little over is not cut.
 */
const MAX = { overall: 140, item: 16, note: 24, headline: 20, tip: 90 };
const YI = 3;
const JI = 2;
const TIPS = { min: 2, max: 3 };
/** Nobody is told not to learn. */
const AGAINST_STUDY = /学习|读书|专注|用功|看书|背书/;

/** Different ones, in the order in which they were drawn. */
function pickN<T>(pool: readonly T[], count: number, random: Random): T[] {
  // A copy, since `splice` takes each drawn item out; the shared pool must stay whole.
  const left = [...pool];
  return Array.from(
    { length: Math.min(count, pool.length) },
    () => left.splice(Math.floor(random() * left.length), 1)[0]!,
  );
}

const hour = (value: number): string => `${twoDigits(value)}:00`;

/** The same all day on every computer: the draws and their order belong to the day. */
export function luckyOf(date: Day, sign: string): Lucky {
  // A generator of its own, so changes to the pools' draws elsewhere do not move the lucky values.
  const random = rng(hash(`${date}|${sign}`));
  const luckyNumber = 1 + Math.floor(random() * 9);
  const luckyColor = oneOf(LUCKY_COLORS, random);
  // From 7 to 20, so the two hours end at 22:00 at the latest and never run past midnight. A start
  // of 15 gives 15:00-17:00.
  const start = 7 + Math.floor(random() * 14);
  return { luckyNumber, luckyColor, luckyTime: `${hour(start)}-${hour(start + 2)}` };
}

/** Without a model. Also the same all day. */
export function localFortune(date: Day, sign: string): FortuneEntry {
  // The prefix sets these draws apart from those of `luckyOf` for the same day and sign.
  const random = rng(hash(`pool|${date}|${sign}`));
  // The fields draw from one generator in the order written; moving one changes those after it.
  return {
    overall: oneOf(OVERALL_POOL, random).replaceAll('{sign}', signInfo(sign)?.name ?? ''),
    yi: [...pickN(YI_STUDY_POOL, 1, random), ...pickN(YI_POOL, YI - 1, random)],
    ji: pickN(JI_POOL, JI, random),
    aspects: ASPECT_DEFS.map(({ name, notes }) => ({
      name,
      stars: oneOf(STAR_WEIGHTS, random),
      note: oneOf(notes, random),
    })),
    studyHeadline: oneOf(HEADLINE_POOL, random),
    studyTips: pickN(TIPS_NEW_POOL, TIPS.min, random),
    ...luckyOf(date, sign),
    source: 'local',
    level: 'new',
  };
}

/** The object in a model's answer, whatever stands around it. */
export function parseFortuneJSON(answer: string): object | null {
  const value = jsonIn(answer, '{}');
  return isRecord(value) ? value : null;
}

/**
 * What is no list gives an empty one, and items that are blank after cutting fall out. `filled`
 * makes up the number later.
 */
const texts = (value: unknown, max: number, cut = cutText): string[] =>
  (Array.isArray(value) ? value : []).map((item) => cut(plainText(item), max)).filter(Boolean);

/** By name, else by place: models like to rename them. */
function aspectsOf(value: unknown, local: FortuneEntry, random: Random): FortuneEntry['aspects'] {
  const all = recordsOf<JsonRecord>(value);
  return local.aspects.map(({ name, note }, index) => {
    // The first two characters are enough: '学业运' is found in '学业', and '心情' in '心情好'. When no name
    // fits, the aspect at the same place is taken.
    const own = all.find((aspect) => trimmed(aspect.name).includes(name.slice(0, 2))) ?? recordOf(all[index]);
    // Takes "5" as well as 5. A missing value gives NaN, which fails the comparison below, and so
    // stars are drawn, as they are for 6.
    const stars = Number.parseInt(String(own.stars), 10);
    return {
      name,
      stars: stars >= 3 && stars <= 5 ? stars : oneOf(STAR_WEIGHTS, random),
      note: cutText(plainText(own.note), MAX.note) || note,
    };
  });
}

/** What a model has left out, or may not say, is filled up from the pools. */
export function normalizeFortune(
  data: object | null,
  date: Day,
  sign: ZodiacSign,
  level: FortuneEntry['level'],
): FortuneEntry | null {
  // Null is passed on, and `makeFortune` then takes the local entry.
  if (!data) return null;
  const given = recordOf(data);
  const local = localFortune(date, sign);
  // Shared by the aspects and the lists below, so how much the model left out decides which
  // fillers come.
  const random = rng(hash(`pad|${date}|${sign}`));
  // Draws just what is missing: one item of three given means two draws, four given means none,
  // and the surplus is cut off at the end.
  const filled = (items: string[], pool: readonly string[], count: number): string[] => [
    ...items,
    ...pickN(pool, Math.max(0, count - items.length), random),
  ];
  const overall = withoutHalfSentence(plainText(given.overall), MAX.overall);
  const aspects = aspectsOf(given.aspects, local, random);
  const yi = filled(texts(given.yi, MAX.item), YI_POOL, YI);
  const ji = filled(texts(given.ji, MAX.item), JI_POOL, JI);
  const studyTips = filled(texts(given.studyTips, MAX.tip, withoutHalfSentence), TIPS_NEW_POOL, TIPS.min);
  // Taking items out can leave too few, so the list is filled a second time below. From '今天别学习了'
  // and '熬夜' the second stays and one is drawn.
  const friendly = ji.filter((item) => !AGAINST_STUDY.test(item));
  return {
    overall: overall.length < MIN_OVERALL ? local.overall : overall,
    yi: yi.slice(0, YI),
    ji: filled(friendly, JI_POOL, JI).slice(0, JI),
    aspects,
    studyHeadline: cutText(plainText(given.studyHeadline), MAX.headline) || HEADLINE_POOL[0]!,
    studyTips: studyTips.slice(0, TIPS.max),
    ...luckyOf(date, sign),
    source: 'ai',
    level,
  };
}

/** Earlier versions stored less. */
export const isWhole = (entry: FortuneEntry | undefined): entry is FortuneEntry =>
  !!entry?.overall &&
  !!entry.luckyTime &&
  !!entry.yi &&
  !!entry.ji &&
  !!entry.studyTips &&
  entry.aspects?.length === ASPECT_DEFS.length;
