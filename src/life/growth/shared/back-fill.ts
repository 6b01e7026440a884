/*
 * Converts records made before growth was tracked into starting events. `hasNotGrown` tells
 * whether the attributes are still untouched; `earlierGrowth` counts the old records, weighs and
 * caps them, and builds one event for each gain. It only returns the events and applies none of
 * them to the attributes.
 */
import type {
  Attr,
  ChallengeEvent,
  DiaryRecord,
  GrowthEvent,
  StudyGoal,
  TaskRecord,
  TransactionRecord,
} from '../../../shell/store/shared/records';
import { isPetDiary } from '../../memo/shared/diaries';
import type { ActionType } from './action-rules';
import type { GrowthStats } from './attributes';
import { type Moment, newEvent } from './behaviours';

export interface EarlierRecords {
  diaries: DiaryRecord[];
  tasks: TaskRecord[];
  goals: StudyGoal[];
  challengeEvents: ChallengeEvent[];
  transactions: TransactionRecord[];
}

export function hasNotGrown(stats: GrowthStats): boolean {
  // Experience alone is not enough to look at, because it falls back to 0 when a level is reached
  // exactly.
  return Object.values(stats).every(({ level, exp }) => level === 1 && exp === 0);
}

/** What the user did before any growth was recorded, as starting experience. */
export function earlierGrowth(records: EarlierRecords, moment: Moment): GrowthEvent[] {
  const diaries = records.diaries.filter((diary) => !isPetDiary(diary)).length;
  // Two points for each completed task: 200 tasks make 400, capped at 300 for wisdom and again at
  // 150 for composure below.
  const tasks = Math.min(records.tasks.filter((task) => task.completed).length * 2, 300);
  const checkIns = records.challengeEvents.filter((event) => event.eventType === 'item_complete').length;
  // Three points a check-in, capped at 200 and then halved for each of two attributes: 50
  // check-ins give 75 to both, 80 give 100.
  const challenge = Math.min(Math.round(Math.min(checkIns * 3, 200) / 2), 100);
  // Rows with the same action and source id are parts of one behaviour, split by attribute.
  const gains: [ActionType, string, Attr, number][] = [
    ['diary', 'migrated-diary', 'experience', Math.min(diaries * 5, 450)],
    ['task-complete', 'migrated-task', 'wisdom', tasks],
    ['task-complete', 'migrated-task', 'composure', Math.min(tasks, 150)],
    ['study-progress', 'migrated-study', 'wisdom', Math.min(records.goals.length * 10, 300)],
    ['challenge-checkin', 'migrated-challenge', 'strength', challenge],
    ['challenge-checkin', 'migrated-challenge', 'experience', challenge],
    ['transaction', 'migrated-transaction', 'wealth', Math.min(records.transactions.length * 2, 300)],
  ];
  // Kinds of records the user never made would give 0, and leave no event.
  return gains
    .filter(([, , , value]) => value > 0)
    .map(([action, sourceId, attr, value]) =>
      newEvent({ action, sourceId, metadata: { migrated: true } }, [attr, value], moment),
    );
}
