import type {
  AchievementUnlock,
  Attr,
  AttributeLevel,
  ChallengeDaySnapshot,
  ChallengeEvent,
  ChallengeInstance,
  Day,
  DiaryRecord,
  GrowthEvent,
  GrowthProfile,
  Iso,
  LearningStreakState,
  LifeSimMilestone,
  Month,
  MoodKey,
  TaskRecord,
} from '../../../shell/store/shared/records';
import type { AchievementDefinition } from '../shared/achievement-definitions';
import type { ChallengeDefinition } from '../shared/challenge-definitions';

/** Metadata of each action. The comment tells the source id, which withdrawals must match. */
export interface GrowthActions {
  diary: { length: number; date: Day }; // id of the diary; from 10 characters on
  'task-complete': { title: string }; // id of the task
  'sticky-note': { title: string; length: number }; // id of the note
  transaction: { category: string; amount: number }; // id of the transaction
  'monthly-positive': { month: Month }; // "monthly-positive-" + "YYYY-MM"
  'accounting-streak-7': { streak: number }; // "accounting-streak-" + today
  'budget-category': { month: Month; amount: number }; // "budget-" + "YYYY-MM"
  'study-progress': { title: string; from: number; to: number }; // id of the goal
  exercise: { title: string; from: number; to: number }; // id of a goal of the category "运动"
  health: { source: 'body-stats' | 'ai-body-stats' | 'profile-edit' }; // "health-" + date
  mood: { mood: MoodKey; date: Day }; // "mood-" + date
  'challenge-checkin': { instanceId: string; itemId: string; date: Day }; // instance id + "-" + item id
  reflection: { date: Day }; // "reflection-" + date
}
declare module '../../../shell/modules/page/modules' {
  interface Modules {
    LifeSim: {
      addEvent<A extends keyof GrowthActions>(
        action: A,
        sourceId: string,
        metadata: GrowthActions[A],
      ): { id: string; attribute: Attr; value: number; isBonus?: true; reason?: string }[]; // replaces today's events of the same action and source; []: daily cap reached
      removeEvent(action: keyof GrowthActions, sourceId: string, date: Day): void; // that day's
      invalidateEventsBySource(action: keyof GrowthActions, sourceId: string): void; // of every day
      ATTRS: Attr[];
      ATTR_META: Record<Attr, { label: string; color: string; icon: string }>;
      getTodayString(): Day;
      getLevelTitle(level: number): string;
      expForNextLevel(level: number): number;
      getStats(): Record<Attr, AttributeLevel>;
      getProfile(): GrowthProfile;
      setProfile(profile: GrowthProfile): void;
      getEvents(): GrowthEvent[]; // in order of writing, the withdrawn ones too
      getMilestones(): LifeSimMilestone[];
      getGrowthForce(): number; // not rounded
      getConsecutiveActiveDays(): number;
      getBehaviorVariety(days?: number): number; // days: 7
      getInactivityDecay(): number;
      getRecentEvents(days?: number): GrowthEvent[]; // days: 7
      checkMilestones(): LifeSimMilestone[]; // the new ones
      init(): void; // turns records from before the first growth into experience, once
      render(container?: string | HTMLElement): void; // the whole growth page; this and the next three may be called at any time
      renderGrowthForce(): void;
      renderAttributes(container: string | HTMLElement): void; // element or its id
      renderLogs(container: string | HTMLElement, limit?: number): void;
    };
    LearningStreak: {
      dateStr(date: Date): Day;
      hasActivityToday(tasks: TaskRecord[], diaries: DiaryRecord[], today: Day): boolean;
      advance(
        state: LearningStreakState,
        activeToday: boolean,
        today: Day,
      ): { changed: boolean; state: LearningStreakState; rewardDays: number }; // rewardDays 0: no reward due
      milestoneBonus(days: number): number;
      prevDateStr(day: Day): Day | null;
      MILESTONES: { days: number; bonus: number }[]; // coins, the longest streak first
    };
    ChallengeDefinitions: {
      CHALLENGE_DEFS: Readonly<Record<string, ChallengeDefinition>>;
      ACHIEVEMENT_DEFS: readonly AchievementDefinition[];
      getChallengeDef(id: string): ChallengeDefinition | null;
      getAchievementDef(id: string): AchievementDefinition | null;
    };
    ChallengeStore: {
      getTodayString(): Day;
      bootstrap(): void; // before ChallengeModule.init
      startChallenge(definitionId: string): ChallengeInstance; // this and resetInstance throw a message for the user
      resetInstance(instanceId: string): ChallengeInstance;
      completeInstance(instanceId: string): void;
      abandonInstance(instanceId: string): void;
      deleteInstance(instanceId: string): void;
      getActiveInstance(): ChallengeInstance | null;
      getActiveInstances(): ChallengeInstance[];
      getDailyState(instanceId: string, date: Day): Record<string, boolean> | null; // by item id
      isDayAllCompleted(instanceId: string, date: Day): boolean;
      computeInstanceStats(instanceId: string): { totalDays: number; maxStreak: number };
      recordItemEvent(
        instanceId: string,
        itemId: string,
        action: 'complete' | 'uncomplete',
        actor?: 'manual' | 'ai',
        date?: Day,
      ): ChallengeEvent;
      checkAchievements(instanceId: string): AchievementUnlock[]; // once after the last recordItemEvent; gives the new ones
      checkGlobalAchievements(): AchievementUnlock[]; // the new ones
      ensureFirstLaunchAt(): Iso;
      getAchievements(): AchievementUnlock[];
      saveAchievements(unlocks: AchievementUnlock[]): void;
      getInstances(): ChallengeInstance[];
      saveInstances(instances: ChallengeInstance[]): void;
      getEvents(): ChallengeEvent[];
      saveEvents(events: ChallengeEvent[]): void; // the days of its check-ins follow
      getProgress(): Record<string, Record<Day, ChallengeDaySnapshot>>; // by instance id and date
      saveProgress(progress: Record<string, Record<Day, ChallengeDaySnapshot>>): void;
    };
    ChallengeModule: {
      openAchievementModal(): void;
      renderList(): void;
      renderDetail(instanceId: string): void;
    };
  }
}
