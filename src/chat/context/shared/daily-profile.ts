import { localDateStr } from '../../../base/data/shared/dates';
import type { AiUserProfileMeta } from '../../../shell/store/shared/records';
import { withoutThoughts } from '../../models/shared/thought-filter';

export const PROFILE_VERSION = 2;
export const MAX_PROFILE = 1200; // characters
const MIN_PROFILE = 40;
const RETRY_PAUSE_MS = 6 * 3600 * 1000;

/** `isUsable`: the profile may go along. Whoever has failed to write one waits for some hours. */
export function isProfileDue(meta: AiUserProfileMeta, now: Date, isUsable: boolean): boolean {
  const { profileVersion, lastUpdatedDate, updatedAt = 0, lastAttemptDate, lastAttemptAt = 0 } = meta;
  const today = localDateStr(now);
  if (profileVersion !== PROFILE_VERSION) return true;
  if (lastUpdatedDate === today && isUsable) return false;
  const hasFailed = lastAttemptDate === today && lastAttemptAt > updatedAt;
  return !hasFailed || now.getTime() - lastAttemptAt >= RETRY_PAUSE_MS;
}

export const PROFILE_PROMPT = `你是Lorwen的用户画像分析助手。请根据用户发来的本地记录摘要，直接写出一篇中文用户画像：知道多少写多少，最多 1200 字。

综合日记、任务清单、记账、便利贴、思维链和思维导图、记忆银行、学习目标、心情签到，写出：这个人的性格；正处在人生的什么阶段；最关心什么，压力从哪来；情绪有什么规律；花钱、学习、做事有什么习惯；喜欢怎样的沟通；适合什么样的鼓励和督促。

要求：
1. 已有的画像和新记录不符的，改掉；没有依据的方面不写。
2. 只写画像正文，不要标题，不要列表，不要 JSON，不要解释。
3. 不复述这些要求，不写分析步骤，不引用记录里的具体细节。
4. 语气温和；不做医学诊断，不夸大推断。
5. 像一个长期陪在身边的朋友那样写，称呼用名字或「这个人」，不猜性别。`;

/** Answers that repeat the instructions or the records instead of a profile. */
const ECHOES = [
  '系统指令',
  '用户画像分析助手',
  '知道多少写多少',
  '不要标题',
  '不要列表',
  '本地记录摘要',
  '以下是用于',
  '【用户资料】',
  '【已有画像】',
  '【记忆银行】',
  '【日记】',
  '【任务】',
  '【记账】',
  '【学习】',
  '【便利贴】',
  '【思维链',
  '【签到和心情】',
  '【每日一省',
];

/** A profile without a line that only says that it follows. */
export const withoutOpening = (profile: string): string =>
  profile.trim().replace(/^(?=[^\n]*(?:以下|画像|根据))[^\n]{1,80}[:：]\s*\n\s*/, '');

/** The profile in the model's answer; else why it can't be used, in words that hold nothing of the answer. */
export function readProfile(answer: string): { profile: string } | { refused: string } {
  const text = withoutThoughts(answer)
    .replace(/@@ACTION_START[\s\S]*?@@ACTION_END/g, '')
    .replace(/```[\w-]*\n?([\s\S]*?)```/g, '$1');
  const profile = withoutOpening(text);
  const echo = ECHOES.find((marker) => profile.includes(marker));
  if (echo) return { refused: `含有「${echo}」，共 ${profile.length} 字` };
  if (profile.length < MIN_PROFILE) return { refused: `只有 ${profile.length} 字` };
  return { profile };
}
