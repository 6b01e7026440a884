import type { EmotionGroup, EmotionRecord } from './emotion-records';
import { AGENT_EMOTIONS } from './seed/agent';
import { EMOTION_EMOTIONS } from './seed/emotion';
import { LIFE_EMOTIONS } from './seed/life';

export const EMOTION_GROUPS: readonly EmotionGroup[] = [
  { key: 'life', name: '生命周期', en: 'Lifecycle' },
  { key: 'emotion', name: '情绪反应', en: 'Emotions' },
  { key: 'agent', name: '代理工作状态', en: 'Agent States' },
  { key: 'custom', name: '自定义', en: 'Custom' },
];

export const EMOTION_SEED: readonly EmotionRecord[] = [...LIFE_EMOTIONS, ...EMOTION_EMOTIONS, ...AGENT_EMOTIONS];
