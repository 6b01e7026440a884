import type { Area } from './area';
import { body } from './areas/body';
import { days } from './areas/days';
import { diaries } from './areas/diaries';
import { challenge, lifeSim } from './areas/growth';
import { memories } from './areas/memories';
import { money } from './areas/money';
import { projects, stickyNotes } from './areas/notes';
import { study } from './areas/study';
import { calendar, pet, weather } from './areas/surroundings';
import { tasks } from './areas/tasks';

/** All that the companion is told of the user's records, in this order. */
export const AREAS: readonly Area[] = [
  calendar,
  weather,
  tasks,
  money,
  diaries,
  days,
  study,
  body,
  challenge,
  lifeSim,
  stickyNotes,
  projects,
  memories,
  pet,
];
