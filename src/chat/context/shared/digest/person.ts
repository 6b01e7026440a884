import { DAY_MS } from '../../../../base/data/shared/dates';
import { ownValue } from '../../../../base/data/shared/objects';
import { checkinStreak } from '../../../../life/calendar/shared/check-ins';
import { isFinished } from '../../../../life/study/shared/goals';
import type { MemoryEntry } from '../../../../shell/store/shared/records';
import { emotionTrend } from '../emotion';
import { selectMemoriesForContext } from '../memories';
import { isUserBirthday, userFactLines, userRuleLines } from '../user-facts';
import type { UserRecords } from '../user-records';
import type { UserMessage } from './message';

const SHOWN_MOODS = 7;

const MEMORY_LABELS = {
  happy_moment: '快乐',
  tough_time: '艰难',
  achievement: '成就',
  preference: '偏好',
  trait: '性格',
  person: '重要的人',
  dream: '梦想',
};

export function userFacts({ read, user, now }: UserRecords): string {
  const facts = userFactLines(user, read).join('；');
  const rules = userRuleLines(user).join('；');
  return [
    facts && `【用户基础资料】${facts}`,
    rules && `【与用户相处守则（用户亲自设定，优先级高于你自己的习惯）】${rules}`,
    isUserBirthday(user, now) && '【今天很特别】今天是用户的生日！回复时记得送上真诚的生日祝福，别只顾着答问题。',
  ]
    .filter(Boolean)
    .join('\n');
}

export function memoryBank(records: UserRecords, { signal, isLow }: UserMessage): string {
  const profile = records.read('aiUserProfile');
  const memories = selectMemoriesForContext(records.list('aiMemories'), signal, isLow ? 3 : 2);
  if (!profile && memories.length === 0) return '';
  return [
    '【记忆银行】',
    ...(profile
      ? ['用户综合画像（内部参考，用来调整语气、预期和引导方向；不要主动说“根据画像/记忆银行”）：', profile]
      : []),
    ...memories.map((memory) => memoryLine(memory, records.now.getTime())),
  ].join('\n');
}

function memoryLine({ type, content, created_at }: MemoryEntry, now: number): string {
  const age = created_at ? `·${ageText(Math.floor((now - created_at) / DAY_MS))}` : '';
  return `  [${ownValue(MEMORY_LABELS, type) ?? type}${age}] ${content}`;
}

function ageText(days: number): string {
  if (days < 1) return '今天';
  if (days < 7) return `${days}天前`;
  return days < 30 ? `${Math.floor(days / 7)}周前` : `${Math.floor(days / 30)}个月前`;
}

export const moodTrend = (records: UserRecords): string => emotionTrend(records.read('aiEmotionLog'), records.now);

export function checkIns(records: UserRecords, message: UserMessage): string {
  const { checkIns: marks, today, now } = records;
  const moods = records.list('moodRecords');
  const mood = moods.find(({ date }) => date === today)?.mood;
  const recent = moods.slice(-SHOWN_MOODS);
  const state = `${marks[today] ? '已签到' : '⚠️ 未签到'}${mood ? `，今日心情：${mood}` : ''}`;
  const line = `【签到】累计 ${Object.keys(marks).length} 天，连续 ${checkinStreak(marks, now)} 天，今日${state}`;
  if (recent.length < 2 || !message.isAbout('diary')) return line;
  return `${line}\n  近期心情：${recent.map((entry) => entry.mood).join('→')}`;
}

/** What the user has achieved so far, for when they need to hear it. */
export function achievements(records: UserRecords): string {
  const days = Object.keys(records.checkIns).length;
  const goals = records.allows('study') ? records.list('studyGoals').filter(isFinished).length : 0;
  const tasks = records.allows('tasks') ? records.list('tasks').filter(({ completed }) => completed).length : 0;
  const items = [
    days && `打卡累计 ${days} 天`,
    goals && `已完成学习目标 ${goals} 个`,
    tasks && `累计完成任务 ${tasks} 条`,
  ].filter(Boolean);
  return items.length > 0 ? `【你的成长】${items.join('，')}` : '';
}
