import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { asText, cutText, withoutHalfSentence } from '../../../base/data/shared/text';
import { jsonIn, plainText, unfenced } from '../../../chat/models/shared/json-reply';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { LIMITS, MAX_TAGS } from './card';

/** Characters that the model is asked for. Twice as many are kept: it doesn't count them. */
const ASKED = { title: 20, point: 60, hook: 20 } as const;
const MAX = { title: 2 * ASKED.title, point: 2 * ASKED.point, points: 5, summary: 80, tag: 12 } as const;

/** What a model makes of a text. */
export type DistillFields = Pick<KnowledgeCard, 'title' | 'points' | 'summary' | 'tags' | 'curiosityHook'>;

const INSTRUCTIONS = `你是一位知识蒸馏师。要做的是蒸馏，不是摘要：先把内容读懂，再用自己的话讲出来。

分四步来：
1. 删：去掉例子、故事细节、铺垫、客套、数据出处和重复的话。
2. 并：同一件事的不同说法并成一条；一组案例归纳成一条规律。
3. 说：每条要点都写成「结论 + 为什么或怎么做」，用自己的话，不照抄，也不只改几个字。
4. 验：把每条要点单独拿出来读一遍。没看过原文的人也能看懂、觉得值得学、换个场合还用得上，才留下；做不到就重写。

不同的内容，写法不同：
- 教程和方法：写成能照着做的步骤或判断标准。
- 观点文章：写成主张和它的理由。
- 故事和经历：写出背后的方法，不复述情节。

只输出一个 JSON 对象，不要别的文字，也不要代码块：
{"title":"不超过${ASKED.title}字的标题","points":["3到5条要点，每条是结论加为什么或怎么做，不超过${ASKED.point}字"],"summary":"30字以内的一句话","tags":["1到3个中文标签"],"curiosityHook":"不超过${ASKED.hook}字的一个问题，让人想点开这张卡，但不能透露答案"}

如果拿到的根本不是内容，只是登录提示、人机验证、报错或者一堆按钮，不要自己编，只输出 {"empty":true}`;

export const VISION_PROMPT =
  '请按顺序逐张看图，只写图里和知识有关的内容：步骤、参数、结论、图表里的数据。装饰性的图不用描述。每张图写一行，格式是「图片1：…」「图片2：…」，每行不超过 80 字。如果你一张图都没有看到，只回复 {"empty":true}';

/** For pictures that are all there is, such as screenshots of a post. */
export const READING_PROMPT =
  '请按顺序逐张看图。图里是文章、帖子、字幕这样的文字，就把正文原样抄下来，一句都别漏；按钮、菜单、广告、点赞数这些不用抄。图表和流程图，写清楚里面的数据和步骤。每张图另起一行，用「图片1：」「图片2：」开头。如果你一张图都没有看到，只回复 {"empty":true}';

export const ONLY_OBJECT = '注意：上一次输出无法解析，请严格只输出 JSON 对象本身。';

export function distillPrompt(title: string, text: string, imageDescs: readonly string[] = []): string {
  const pictures = imageDescs.map((description, index) => `${index + 1}. ${description}`);
  return [
    INSTRUCTIONS,
    `标题：${title || '（无）'}`,
    `正文：\n${cutText(text, LIMITS.source)}`,
    pictures.length > 0 && `文中插图描述：\n${pictures.join('\n')}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** The model got nothing that could be distilled. */
export const saysEmpty = (reply: string): boolean => recordOf(jsonIn(reply, '{}')).empty === true;

/** null: there is no title or no point to be found in the reply. */
export function parseDistillJSON(reply: string): DistillFields | null {
  const json = jsonIn(reply, '{}');
  const fields = isRecord(json) ? json : fieldsIn(unfenced(reply));
  const texts = (value: unknown, count: number, length: number): string[] =>
    (Array.isArray(value) ? value : linesIn(value))
      .map((entry) => withoutHalfSentence(plainText(entry), length))
      .filter(Boolean)
      .slice(0, count);
  const title = withoutHalfSentence(plainText(fields.title), MAX.title);
  const points = texts(fields.points, MAX.points, MAX.point);
  if (!title || points.length === 0) return null;
  return {
    title,
    points,
    summary: withoutHalfSentence(plainText(fields.summary), MAX.summary),
    tags: texts(fields.tags, MAX_TAGS, MAX.tag),
    curiosityHook: withoutHalfSentence(plainText(fields.curiosityHook), LIMITS.hook),
  };
}

/** A list that was written as one text. */
const linesIn = (value: unknown): string[] =>
  asText(value)
    .split('\n')
    .map((line) => line.replace(/^\s*(?:[-*•·]|\d+[.、．)）])\s*/, ''));

/** Reads the fields one by one where the object as a whole is broken. */
function fieldsIn(text: string): JsonRecord {
  const textOf = (name: string, length = ''): string | undefined =>
    new RegExp(`"${name}"\\s*:\\s*"([^"]${length || '*'})"`).exec(text)?.[1];
  const listOf = (name: string): string[] | undefined =>
    new RegExp(`"${name}"\\s*:\\s*\\[([\\s\\S]*?)\\]`)
      .exec(text)?.[1]
      ?.split(/"\s*,\s*"/)
      .map((entry) => entry.replace(/^[\s,"]+|[\s,"]+$/g, ''));
  return {
    title: textOf('title', '{1,60}'),
    points: listOf('points') ?? textOf('points'),
    summary: textOf('summary'),
    tags: listOf('tags'),
    curiosityHook: textOf('curiosityHook', '{1,40}'),
  };
}

/** What the vision model said, one text for each picture; a reply in one piece stays whole. `most`: characters of each. */
export function splitImageDescs(reply: string, most = 300): string[] {
  if (saysEmpty(reply)) return [];
  const parts = reply
    .split(/^(?=\P{L}*图片\s*\d+(?:[（(][^）)\n]*[）)]|[^\p{L}\d\n])*?[：:])/mu)
    .map((part) => cutText(part.trim(), most))
    .filter(Boolean);
  return parts.length > 1 ? parts.slice(0, 6) : [cutText(reply.trim(), Math.max(most, 500))].filter(Boolean);
}
