import { ownValue } from '../../../base/data/shared/objects';
import { isValidEmotion } from './emotion-ids';

/** What the model is doing. */
const AI_STATE_MAP: Record<string, string> = {
  idle: '02',
  offline: '06',
  thinking: '30',
  listening: '35',
  done: '33',
  error: '34',
};

/** Words that models write into their emotion markers. */
const AI_TAG_MAP: Record<string, string> = {
  happy: '10',
  calm: '02',
  idle: '02',
  sad: '12',
  angry: '21',
  shy: '14',
  surprised: '13',
  thinking: '30',
  listening: '35',
  sleeping: '00',
  done: '33',
  complete: '33',
  error: '34',
};

/** The first row with a word in the text decides. */
const KEYWORD_PATTERNS: [words: RegExp, id: string][] = [
  [/开心|高兴|快乐|棒|赞|谢谢|感恩|爱你|太好了|恭喜/, '10'],
  [/难过|伤心|哭|悲伤|焦虑|担心|害怕|孤独|无助|压力大/, '12'],
  [/生气|愤怒|恼火|讨厌|烦|滚|恨|嫉妒/, '21'],
  [/害羞|尴尬|不好意思|脸红|腼腆/, '14'],
  [/惊讶|哇|真的吗|不会吧|期待|兴奋|好奇/, '13'],
  [/对不起|抱歉|遗憾|安息|节哀|保重/, '12'],
];

export const CALM = '02';

export const emotionOfState = (state: string): string => ownValue(AI_STATE_MAP, state) ?? CALM;

/** Null for whatever the model made up. */
export function resolveEmotionId(marker: string | null | undefined): string | null {
  if (!marker) return null;
  return ownValue(AI_TAG_MAP, marker) ?? (isValidEmotion(marker) ? marker : null);
}

export const emotionOfText = (text: string): string =>
  KEYWORD_PATTERNS.find(([words]) => words.test(text))?.[1] ?? CALM;
