import type { BodyStats, GrowthProfile, StudyGoal, UserData } from '../../../shell/store/shared/records';
import { calcBMI, readBodyStats } from '../../body/shared/body';
import { currentWeight } from '../../body/shared/goals';
import { isFinished } from '../../study/shared/goals';

interface Known {
  bodyStats: BodyStats | undefined;
  user: UserData;
  goals: readonly StudyGoal[];
}

/**
 * Who the user is: one height, the newest weight and one profession, on whichever page they were told. The growth profile
 * fills what the other pages leave open.
 */
export function knownPerson(profile: GrowthProfile, { bodyStats, user, goals }: Known): GrowthProfile {
  const { heightCm, records } = readBodyStats(bodyStats);
  const height = heightCm ?? profile.health.height;
  const weight = currentWeight(records) ?? profile.health.weight;
  const learning = goals.filter((goal) => !isFinished(goal)).map(({ title }) => title);
  return {
    ...profile,
    learning: profile.learning || learning.join('、'),
    identity: user.occupation || profile.identity,
    health: { height, weight, bmi: calcBMI(weight, height) },
  };
}
