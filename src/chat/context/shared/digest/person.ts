/*
 * Tells the model who the user is: basic facts and house rules, remembered events with a portrait,
 * and the trend of the mood. Facts and memories come back as lists of lines, the mood trend as one
 * string. The emotion signal of the current message steers which memories are picked.
 */
import { DAY_MS } from '../../../../base/data/shared/dates';
import { ownValue } from '../../../../base/data/shared/objects';
import type { MemoryEntry } from '../../../../shell/store/shared/records';
import { type EmotionSignal, emotionTrend } from '../emotion';
import { selectMemoriesForContext } from '../memories';
import { portraitOf } from '../portrait';
import { isUserBirthday, userFactLines, userRuleLines } from '../user-facts';
import type { UserRecords } from '../user-records';
import type { Lines } from './area';

const MEMORY_LABELS = {
  happy_moment: '快乐',
  tough_time: '艰难',
  achievement: '成就',
  preference: '偏好',
  health: '健康',
  trait: '性格',
  person: '重要的人',
  dream: '梦想',
};

const MAX_TURNING_POINTS = 12;

export function userFacts({ read, user, now }: UserRecords): Lines {
  const facts = userFactLines(user, read).join('；');
  const rules = userRuleLines(user).join('；');
  // Parts that don't apply stay in the list as falsy entries instead of being filtered out here.
  return [
    facts && `【用户基础资料】${facts}`,
    rules && `【与用户相处守则（用户亲自设定，优先级高于你自己的习惯）】${rules}`,
    isUserBirthday(user, now) && '【今天很特别】今天是用户的生日！回复时记得送上真诚的生日祝福，别只顾着答问题。',
  ];
}

export function memoryBank(records: UserRecords, signal: EmotionSignal): Lines {
  const profile = portraitOf(records);
  // A message with an emotional signal gets up to one memory more than a neutral one.
  const memories = selectMemoriesForContext(records.list('aiMemories'), signal, signal === 'neutral' ? 2 : 3);
  const told = (memory: MemoryEntry): string => memoryLine(memory, records.now.getTime());
  // Takes the last twelve in stored order, whatever the signal.
  const turningPoints = records.list('aiTurningPoints').slice(-MAX_TURNING_POINTS).map(told);
  if (!profile && memories.length === 0 && turningPoints.length === 0) return [];
  return [
    '【记忆银行】',
    ...(turningPoints.length > 0 ? ['用户经历过的大事（心里记着，用户没提就不要主动说起）：', ...turningPoints] : []),
    ...(profile
      ? ['用户综合画像（内部参考，用来调整语气、预期和引导方向；不要主动说“根据画像/记忆银行”）：', profile]
      : []),
    ...memories.map(told),
  ];
}

export function memoryLine({ type, content, created_at }: MemoryEntry, now: number): string {
  // A memory without a creation time is shown without an age.
  const age = created_at ? `·${ageText(Math.floor((now - created_at) / DAY_MS))}` : '';
  return `  [${ownValue(MEMORY_LABELS, type) ?? type}${age}] ${content}`;
}

/**
 * Weeks and months are rounded down: 13 days gives 1周前, 29 days 4周前, and 30 days 1个月前.
 */
function ageText(days: number): string {
  if (days < 1) return '今天';
  if (days < 7) return `${days}天前`;
  return days < 30 ? `${Math.floor(days / 7)}周前` : `${Math.floor(days / 30)}个月前`;
}

export const moodTrend = (records: UserRecords): string => emotionTrend(records.read('aiEmotionLog'), records.now);
