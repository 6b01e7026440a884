/*
 * Chooses a date's questions without storing the choice: the date's text becomes a seed, and the
 * generator made from it shuffles the categories, then picks one question from each of the first
 * three. The result depends on the order of the texts and of the random draws, so changing either
 * gives dates other questions.
 */
import type { Random } from '../../../base/data/shared/ids';
import { oneOf, rng, shuffled } from '../../../base/data/shared/random';
import type { Day, ReflectionAnswer } from '../../../shell/store/shared/records';

type Category = ReflectionAnswer['category'];

export interface ReflectionQuestion {
  /** Category, "_" and its place from 1. */
  id: string;
  category: Category;
  text: string;
}

/**
 * The greeting in `firstWords` names the number 3 too, so both have to change together.
 */
const QUESTIONS_A_DAY = 3;

/** The order of categories and questions decides what a date asks, here and on the phone. */
const TEXTS: Readonly<Record<Category, readonly [string, string, string]>> = {
  strength: [
    '今天做的哪件事，让你觉得“我还挺行的”？',
    '今天有没有哪一刻，你发现自己还挺有办法？',
    '今天你做了哪个小小的选择，现在想起来还挺满意？',
  ],
  emotion: [
    '今天你心里最明显的是什么情绪？是什么事勾起来的？',
    '今天情绪上来的时候，你身体哪里最先有感觉？',
    '今天的心情要是画成一条线，哪儿高，哪儿低？',
  ],
  growth: [
    '今天遇到的那点麻烦，让你多懂了自己一点什么？',
    '今天有没有哪件事，换作从前你会着急，今天没有？',
    '今天有没有哪一下，你比以前敢了一点？',
  ],
  gratitude: [
    '今天你最想谢谢谁？他做了什么让你记在心里？',
    '今天有哪个小小的瞬间，让你觉得日子还不错？',
    '今天有没有谁没来由地对你好？当时是什么感觉？',
  ],
  compassion: [
    '今天最累的那一刻，你是怎么对待自己的？',
    '如果好朋友今天过得和你一样，你会对他说什么？',
    '今晚睡前，你想怎么犒劳一下自己？',
  ],
  intention: [
    '明天早上醒来，你希望自己是什么样的心情？',
    '明天只走一小步的话，你最想先迈哪一步？',
    '明天有什么小地方，你想换一种做法试试？',
  ],
  relationship: [
    '今天和谁聊的天你到现在还记得？当时心里是什么滋味？',
    '今天有没有哪个时刻，你觉得自己真的被听懂了？',
    '今天有没有一句话，你想说却没说出口？是想对谁说？',
  ],
  meaning: [
    '今天哪件事做完，你觉得时间没白花？',
    '如果今天只能留下一个画面，你会留哪一个？',
    '很久以后再想起今天，你最希望自己记得什么？',
  ],
};

/**
 * Object keys like these keep the order in which they are written, which the shuffle starts from.
 */
export const REFLECTION_CATEGORIES = Object.keys(TEXTS) as Category[];

/**
 * Ids follow from places, and answers are stored with them: a text inserted before others would
 * shift their ids.
 */
export const REFLECTION_QUESTION_BANK: readonly ReflectionQuestion[] = REFLECTION_CATEGORIES.flatMap((category) =>
  TEXTS[category].map((text, place) => ({ id: `${category}_${place + 1}`, category, text })),
);

/**
 * `Math.imul` and `>>> 0` keep the seed an unsigned 32-bit number. "20" gives 50, then 50 * 31 +
 * 48 = 1598.
 */
function seededBy(text: string): Random {
  let seed = 0;
  for (let place = 0; place < text.length; place++) seed = (Math.imul(seed, 31) + text.charCodeAt(place)) >>> 0;
  return rng(seed);
}

/** Three questions of different categories: the same ones for a date, on every device and whenever it is asked. */
export function questionsOf(date: Day): ReflectionQuestion[] {
  // One generator serves the shuffle and then the picks, so their order matters.
  const random = seededBy(date);
  const categories = shuffled(REFLECTION_CATEGORIES, random).slice(0, QUESTIONS_A_DAY);
  return categories.map((category) => {
    const choices = REFLECTION_QUESTION_BANK.filter((question) => question.category === category);
    return oneOf(choices, random);
  });
}
