import { cutText } from '../../../base/data/shared/text';
import type { KnowledgeCard, Ms } from '../../../shell/store/shared/records';
import { essence, logged, moveMastery } from './card';

/** Characters of the source that the coach reads. */
const MAX_DRAFT = 4000;
const GOOD = 80;
const FAIR = 40;
/** As models write it: in quotes, as "85/100", with Chinese signs, beside a comment. "0-100" is the form, no score. */
const SCORE = /\{[^{}]*feynmanScore[^\w{}]*(?!0\.)(\d{1,3})(?!\d|\s*[-–~～至])[^{}]*\}/g;
/** As the conversation shows it, which models imitate the next time, or without the brackets. */
const IN_WORDS = /^\P{L}*(?:得分|feynmanScore)[^\p{L}\d]+(\d{1,3})(?:\s*分|\s*\/\s*100)?[^\p{L}\d]*$/gmu;

export type Grade = 'great' | 'plain' | 'weak';

export const gradeOf = (score: number): Grade => (score >= GOOD ? 'great' : score >= FAIR ? 'plain' : 'weak');

const CHANGE: Readonly<Record<Grade, number>> = { great: 15, plain: 5, weak: -10 };

const buildDraft = (card: KnowledgeCard): string =>
  cutText(card.rawText.trim() ? card.rawText : essence(card), MAX_DRAFT);

/** What the user "says" to begin an exercise. */
export function buildFeynmanMessage(card: KnowledgeCard): string {
  return [
    `[费曼模式·知识卡 ${card.title}]`,
    `底稿：${buildDraft(card)}`,
    `要求：你来当我的费曼教练。先只用一句话，请我用自己的话讲讲「${card.title}」，别替我讲。`,
    '等我讲完，按这个格式点评：✓ 讲对的… / ✗ 讲错的… / ⚠ 漏掉的… / 总评一句。',
    '点评的最后另起一行，写上 {"feynmanScore": 0-100}，分数看我把底稿讲全了多少。',
  ].join('\n');
}

const MESSAGE = /^(\[费曼模式·知识卡 .*\])\n底稿：([\s\S]*)\n(要求：[\s\S]*?)(?:\n.*feynmanScore.*)?$/;

/** The parts of such a message, as the user may have said them: not how a score is written. null for any other. */
export function splitFeynmanMessage(text: string): { heading: string; draft: string; request: string } | null {
  const [, heading, draft, request] = MESSAGE.exec(text) ?? [];
  return heading && request ? { heading, draft: draft ?? '', request } : null;
}

/** The last valid score in a reply, null without one. */
export function parseFeynmanScore(reply: string): number | null {
  const scores = [SCORE, IN_WORDS].flatMap((form) => [...reply.matchAll(form)].map(([, digits]) => Number(digits)));
  return scores.findLast((score) => score <= 100) ?? null;
}

const FENCED = /```(?:json)?\s*(\{[^{}]*\})\s*```/gi;
const inWords = (text: string): string =>
  text.replace(SCORE, (json: string, score: string) => (/[,，]\s*["'“]/.test(json) ? json : `得分：${score}`));

/** As people read it, and whatever else the model has put beside it. */
export const scoreInWords = (reply: string): string =>
  inWords(reply.replace(FENCED, (block: string, json: string) => (inWords(json) === json ? block : inWords(json))));

export function applyFeynmanResult(
  card: KnowledgeCard,
  score: number,
  at: Ms = Date.now(),
): Pick<KnowledgeCard, 'mastery' | 'feynmanLog'> {
  return {
    mastery: moveMastery(card, CHANGE[gradeOf(score)]),
    feynmanLog: logged(card.feynmanLog, { score, at }),
  };
}
