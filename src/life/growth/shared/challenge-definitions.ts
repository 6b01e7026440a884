import { ownValue } from '../../../base/data/shared/objects';

export interface ChallengeDefinition {
  id: string;
  name: string;
  description: string;
  durationDays: number;
  /** The daily tasks. Their ids are the keys of a day's snapshot. */
  items: { id: string; name: string }[];
}

/** Stored records name a challenge by its id only, and outlive its definition: readers skip what they can't resolve. */
export const CHALLENGE_DEFS: Readonly<Record<string, ChallengeDefinition>> = {
  'self-drive-50': {
    id: 'self-drive-50',
    name: '50 天自驱力挑战',
    description: '用 50 天建立一套晨间自我驱动 routine，每天完成 5 项成长任务。',
    durationDays: 50,
    items: [
      { id: 'wake-up', name: '8 点前起床' },
      { id: 'plan', name: '早起后安排今日日程' },
      { id: 'exercise', name: '运动 1 小时' },
      { id: 'read', name: '看 10 页书' },
      { id: 'learn', name: '学习新技能 1 小时' },
    ],
  },
};

export function getChallengeDef(id: string): ChallengeDefinition | null {
  return ownValue(CHALLENGE_DEFS, id) ?? null;
}

/** "50 天自驱力挑战" is 自驱力 for short. */
export function shortName({ name }: ChallengeDefinition): string {
  return name
    .replace(/^\d+\s*天/, '')
    .replace(/挑战$/, '')
    .trim();
}
