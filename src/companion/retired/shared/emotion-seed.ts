/*
 * Joins texts and moves by id into the list of emotions that ship with the program.
 */
import type { EmotionGroup, EmotionRecord } from './emotion-records';
import { EMOTION_MOVES } from './seed/moves';
import { EMOTION_TEXTS } from './seed/texts';

export const EMOTION_GROUPS: readonly EmotionGroup[] = [
  { key: 'life', name: '生命周期', en: 'Lifecycle' },
  { key: 'emotion', name: '情绪反应', en: 'Emotions' },
  { key: 'agent', name: '代理工作状态', en: 'Agent States' },
  { key: 'custom', name: '自定义', en: 'Custom' },
];

/**
 * An entry spans three lines: id, name without spaces and English name, then both descriptions.
 */
const TEXTS = /^(\d\d) (\S+) (.+)\n(.+)\n(.+)$/gm;

/**
 * The id reaches a record through its moves alone, so each text needs moves of the same id.
 */
export const EMOTION_SEED: readonly EmotionRecord[] = Object.entries(EMOTION_TEXTS).flatMap(([group, texts]) =>
  Array.from(texts.matchAll(TEXTS), ([, id, name, enName, desc, enDesc]) => ({
    name: name!,
    group,
    desc,
    en: { name: enName!, desc: enDesc! },
    ...EMOTION_MOVES.find((moves) => moves.id === id)!,
  })),
);
