/*
 * Picks the records for the user's portrait and turns them into the model's prompt.
 */
import { compareText } from '../../../base/data/shared/text';
import type { ReflectionRecord } from '../../../shell/store/shared/records';

/** Reflections that a portrait of the user is drawn from. */
export const PORTRAIT_RECORDS = 5;

/**
 * Sorts a copy, so the caller's order stays. Fewer than five records are all returned, and two of
 * one date take two places.
 */
export function pickLatestFiveReflections(reflections: readonly ReflectionRecord[]): ReflectionRecord[] {
  return [...reflections].sort((a, b) => compareText(b.date, a.date)).slice(0, PORTRAIT_RECORDS);
}

/**
 * Names five in words, so it has to follow `PORTRAIT_RECORDS`.
 */
const REQUEST = `请根据下面最近五天的「每日一省」，写一段用户画像，不超过 300 字。
说说这段时间里的情绪规律、成长的方向、看重的东西，还有最近惦记的事。
用第二人称「你」来写，像一个细心的朋友轻声说话，温柔、亲近。只描述，不评判，也不给建议。`;

export function buildSummaryPrompt(reflections: readonly ReflectionRecord[]): string {
  const texts = reflections.map(({ date, qaList, reflectionList }) =>
    [
      `日期: ${date}`,
      ...qaList.flatMap(({ question, answer }) => [`Q: ${question}`, `A: ${answer}`]),
      '反省:',
      ...reflectionList.map(({ type, text }) => `[${type}] ${text}`),
    ].join('\n'),
  );
  return `${REQUEST}\n\n${texts.join('\n---\n')}`;
}
