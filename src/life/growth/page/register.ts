import { publish } from '../../../shell/start/page/modules';
import { LearningStreak } from '../shared/learning-streak';
import { publishLifeSim } from './life-sim';

export function registerGrowth(): void {
  publishLifeSim();
  publish('LearningStreak', LearningStreak);
}
