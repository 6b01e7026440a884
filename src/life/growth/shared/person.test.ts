/*
 * Checks which source knownPerson takes for each field, first with the profile alone, then with
 * body records, an occupation and study goals.
 */
import { expect, test } from 'vitest';
import type { BodyStats, GrowthProfile, StudyGoal } from '../../../shell/store/shared/records';
import { knownPerson } from './person';

const profile: GrowthProfile = {
  learning: '',
  identity: '学生',
  goal: '',
  health: { height: 168, weight: 60, bmi: 21.3 },
};
const goal = (title: string, completed: number) => ({ title, completed, total: 10 }) as StudyGoal;

test('the pages that are told last know the user; the growth profile fills what they leave open', () => {
  // The BMI is worked out anew even here: 60 / 1.68² gives 21.3, as in the profile.
  expect(knownPerson(profile, { bodyStats: undefined, user: {}, goals: [] })).toEqual(profile);
  const records = [
    { date: '2026-12-31', weight: 54 },
    { date: '2026-12-01', weight: 58 },
  ];
  const bodyStats = { heightCm: 165, records } as BodyStats;
  // 三体 is finished at 10 of 10 and drops out. The BMI follows the newer weight: 54 / 1.65² gives
  // 19.8.
  const goals = [goal('西语', 3), goal('三体', 10), goal('吉他', 0)];
  expect(knownPerson(profile, { bodyStats, user: { occupation: '咖啡师' }, goals })).toMatchObject({
    learning: '西语、吉他',
    identity: '咖啡师',
    health: { height: 165, weight: 54, bmi: 19.8 },
  });
});
