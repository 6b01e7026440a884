import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import type { GrowthProfile } from '../../../shell/store/shared/records';
import { knownPerson } from '../shared/person';
import { getProfile } from './growth-engine';

/** As all pages know the user. */
export const shownPerson = (): GrowthProfile =>
  knownPerson(getProfile(), {
    bodyStats: Store.load('bodyStats'),
    user: storedUser(),
    goals: Store.load('studyGoals', []),
  });
