/*
 * Holds the plan of the seven chapters and turns written ones into an archive record, Markdown and
 * a file name. The order of the plan gives each chapter its index, from which the headings take
 * their numbers, and the titles also serve to recognise a heading that the model has repeated.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { type Random, randomText } from '../../../base/data/shared/ids';
import type { BlueprintChapter, BlueprintRecord, Ms } from '../../../shell/store/shared/records';

const BLUEPRINT_TITLE = '个人人生设计蓝图';

interface ChapterPlan {
  key: string;
  /**
   * Letters only: withoutHeading strips everything else from the model's line before it compares,
   * so a title with a digit or a mark would never match.
   */
  title: string;
  /** Characters. */
  target: number;
  /** What the model is told to write about. */
  instruction: string;
}

/** In the order in which they are written and read. */
export const BLUEPRINT_CHAPTERS: readonly ChapterPlan[] = [
  {
    key: 'here',
    title: '你在这里',
    target: 1200,
    instruction:
      '看一看健康、工作、娱乐、爱这四个仪表盘：每一项大概几分，依据是什么；真正失衡的是哪里；有什么是对方自己没留意到的。每个判断都要用对方说过的原话或细节来撑，不要写放到谁身上都成立的话。',
  },
  {
    key: 'real-problem',
    title: '真问题',
    target: 1400,
    instruction:
      '把对方最初的那个烦恼重新说一遍。哪些是重力问题，改变不了，只能接受，然后换个方向；哪些才是可以动手设计的真问题。找出困住对方的那个错误前提，先写出原来的想法，再写出换个角度之后的说法。',
  },
  {
    key: 'compass',
    title: '你的指南针',
    target: 1400,
    instruction:
      '用对方自己的话，理出几条工作观和人生观。两者在哪里一致，在哪里打架？对方真正的北方在哪边，现在走的路又是从哪里开始偏的？',
  },
  {
    key: 'energy',
    title: '你的能量地图',
    target: 1300,
    instruction:
      '写心流时刻和能量的来去：做什么的时候整个人是活的，要具体到场景；什么在悄悄把力气耗光。把「擅长」和「热爱」分开说清楚，再说说以后的设计该往哪边靠。',
  },
  {
    key: 'odyssey',
    title: '三个奥德赛计划',
    target: 2400,
    instruction:
      '把对话里聊到的三个五年版本，写成三个同样认真的计划，没有哪个是备胎。每个计划都要有：一个六字标题；一条时间线，工作和生活的事都要有；两三个值得去验证的问题；资源、喜欢、信心、一致性四项打分（0 到 10），各用一句话说明理由。如果对方明显想先试其中一个，就给那一个再加一副可以马上用的架子：一句「绝不想变成的样子」，一句「想要的样子」，这个季度最该验证的问题，一个月内做出来的一件小东西，每天推进的几件小事，一条不愿意牺牲的底线。记得说明：这副架子只为正在试的这个原型服务。',
  },
  {
    key: 'prototype',
    title: '原型行动清单',
    target: 1300,
    instruction:
      '写花钱少、马上能做的下一步：去找哪一类人聊聊他们的生活（是听他们怎么走过来、每天怎么过，不是求职）；哪些体验用一天到一周就能试一试；这周的第一小步是什么。最后送一个随身的小练习：在手机上设三四个时间随机的提醒，每个只写一句话，把人从自动驾驶里叫醒。',
  },
  {
    key: 'immune',
    title: '失败免疫',
    target: 800,
    instruction:
      '这是最后一章。人生是一场无限游戏，三个版本都是可以试、可以改的原型，没有哪个是一锤定音的赌注。每次没走通，都会留下有用的消息。写得温暖、有劲，让人读完就想挑一个，今天就开始。',
  },
];

/** A chapter with its heading, `index` from 0. */
export const chapterText = ({ index, title, content }: BlueprintChapter): string =>
  `## ${index + 1}. ${title}\n\n${content ?? ''}`;

/** Of a chapter as the model writes it: it likes to begin with the heading that is there already. */
export function withoutHeading(index: number, text: string): string {
  const [first = '', ...rest] = text.trimStart().split('\n');
  // Chinese numerals are letters to the pattern, so they go first, and then marks, spaces and
  // digits: 「第二章 真问题」 and 「2. 真问题」 both leave 真问题, the title at index 1.
  const words = first.replace(/第.{1,2}章|[一二三四五六七]、/, '').replace(/\P{L}/gu, '');
  // A line that ends like a sentence is text, even if its letters are those of the title: 「真问题。」
  // stays.
  const isHeading = words === BLUEPRINT_CHAPTERS[index]!.title && !/[。！？…]\s*$/.test(first);
  return isHeading ? rest.join('\n').trimStart() : text;
}

/**
 * The time and the random source can be passed in, which makes the id repeatable. Of each chapter
 * just three fields are copied, whatever else it carries.
 */
export function createBlueprintRecord(
  chapters: readonly BlueprintChapter[],
  now: Ms = Date.now(),
  random?: Random,
): BlueprintRecord {
  return {
    id: `ldbp_${now}_${randomText(6, random)}`,
    createdAt: now,
    title: BLUEPRINT_TITLE,
    chapters: chapters.map(({ index, title, content }) => ({ index, title, content })),
  };
}

/**
 * Without a createdAt, or with 0, it is the current day, so the head and the file name then change
 * with the day of the export.
 */
export const blueprintDay = ({ createdAt }: BlueprintRecord): string =>
  localDateStr(createdAt ? new Date(createdAt) : new Date());

export function blueprintToMarkdown(record: BlueprintRecord | null | undefined): string {
  if (!record) return '';
  const head = `# ${record.title || BLUEPRINT_TITLE}\n\n> Lorwen · ${blueprintDay(record)}\n`;
  // The line breaks around each chapter leave an empty line between neighbours; a record without
  // chapters gives the head alone.
  return head + (record.chapters ?? []).map((chapter) => `\n${chapterText(chapter)}\n`).join('');
}

export const blueprintFileName = (record: BlueprintRecord): string =>
  `Lorwen人生设计蓝图_${blueprintDay(record).replaceAll('-', '')}.md`;
