import type { Clock, Day, Iso, Ms } from './common';

// memo, sticky notes, media

export interface DiaryRecord {
  id: string; // "diary_" ms "_" n999; of the chat "aidiary_" ms; of the pet "petdiary_" ms
  date: Day; // several records may share one
  content: string; // of the pet: begins with "🐾"
  timestamp: Ms; // creation, never changes
  updatedAt?: Ms;
  ai?: true; // written by the chat
  pet?: true; // written by the pet
}
export interface DiaryDraft {
  date: Day;
  diaryId: string | null; // the diary being changed; null: a new one
  text: string;
  original?: string; // what the written diary held when the change was begun
  movedTo?: Day; // the other day that was chosen for the written diary
  ownText?: string; // what the user had written before a model's text took its place
  savedAt: Ms;
}
export interface TaskRecord {
  id: string; // "task_" ms "_" n999; of the agent also "_" index
  text: string;
  completed: boolean;
  period: string; // "daily" | "weekly" | "monthly"; the agent stores any text of at most 16 characters
  dueDate: Day | null;
  time: Clock | null;
  createdAt: Ms;
  completedAt: Ms | null;
  priority: 'high' | 'medium' | 'low' | null;
  repeat: RepeatRule | null;
  source?: 'agent-plan' | 'agent' | null; // absent on repeated instances
  updatedAt?: Ms;
  series?: string; // of a repeating task: the id of its first round
}
export interface RepeatRule {
  type: 'daily' | 'weekly' | 'monthly';
  interval: number; // at least 1; absent or 0 is 1
  day?: number; // of a monthly task that a shorter month has moved to its last day: the one that it is meant for
}
export interface StickyNote {
  id: string; // "sticky_" ms "_" r1..6; of the chat "sticky_" ms
  title: string;
  content: string;
  color: string; // "yellow" | "pink" | "blue" | "green" | "orange" | "purple"; any other shows yellow
  folderId: string | null;
  archived?: boolean;
  createdAt: Ms;
  updatedAt: Ms;
}
export interface UnsavedNotes {
  // typed, and no note yet
  title: string;
  content: string;
  idea: string; // of the quick capture
}
export interface StickyFolder {
  id: string; // "folder_" ms
  name: string;
  order: number;
  createdAt: Ms;
}
export interface MediaItem {
  id: string; // "media-" ms "-" 1000..9999
  type: 'book' | 'movie' | 'music';
  title: string; // at most 100 characters
  status: 'want' | 'doing' | 'done';
  star: number; // 0 to 5, whole; 0 not rated
  review: string; // at most 500 characters
  coverColor: string; // "rose" | "amber" | "sage" | "mist" | "lilac" | "coral" | "teal" | "slate", or "#" colour
  createdAt: Ms;
  updatedAt: Ms;
  doneAt: Ms | null;
}

// accounting, body, study

export interface TransactionRecord {
  id: string; // "txn_" ms "_" n999
  type: 'income' | 'expense';
  category: string;
  amount: number; // yuan, above 0, not rounded
  date: Day;
  note: string;
  timestamp: Ms; // creation
  updatedAt?: Ms;
  source?: 'wx-notify' | 'ali-notify' | 'unionpay-notify' | 'bill-import'; // absent: by hand
  dedupKey?: string; // never empty
}
export interface CustomCategory {
  type: 'income' | 'expense';
  name: string; // unique within its type
}
export interface BodyStats {
  heightCm: number | null;
  records: BodyRecord[];
  goals?: BodyGoals;
}
export interface BodyRecord {
  id: string; // "bs-" YYYYMMDD "-" ms "-" 0000..9999
  date: Day; // of two records of one day, the newer one's values count
  weight: number | null; // kg
  bodyFat: number | null; // %
  muscle: number | null; // kg
  waist: number | null; // cm
  note: string;
  createdAt: Iso;
  updatedAt: Iso;
}
export interface BodyGoals {
  // above 0 or null
  startWeight: number | null; // kg
  targetWeight: number | null; // kg
  targetBodyFat: number | null; // %
  dailyKcal: number | null; // kcal
}
export interface WeeklyPlan {
  days: PlanItem[][]; // exactly 7, Monday first
}
export interface PlanItem {
  id: string; // "tp-" ms "-" 1000..9999
  text: string; // 1 to 50 characters
}
export interface StudyGoal {
  id: string; // "goal_" ms "_" n999
  title: string;
  total: number; // above 0
  completed: number; // 0 to `total`
  reached?: number; // what was done beyond a `total` that was made smaller since
  unit: string;
  category: string; // "编程" | "语言" | "运动" | "阅读" | "音乐" | "其他"
  deadline: Day | null;
  dailyTarget: number; // 0 or more
  weeklyTarget: number; // 0 or more
  createdAt: Ms;
  updatedAt: Ms;
  progressLog: GoalProgressEntry[]; // newest first, one a day; older ones may hold several
}
export interface GoalProgressEntry {
  from: number;
  to: number;
  at: Ms;
}

// knowledge, life design

export interface KnowledgeCard {
  // exactly these fields are stored
  id: string; // "kcard_" ms "_" r1..6
  title: string; // at most 60 characters
  points: string[]; // none blank
  summary: string; // at most 80 characters
  tags: string[]; // at most 3
  sourceType: string; // "article" | "weixin" | "image" | "text" | "video_pending"
  sourceUrl: string;
  rawText: string; // at most 12000 characters
  imageDescs: string[];
  contentState: string; // "full" | "partial" | "pending"
  createdAt: Ms;
  updatedAt: Ms;
  stage: number; // this and the next three: old data; 0 to 5
  nextReviewAt: Ms;
  reviewedCount: number;
  status: 'active' | 'mastered';
  mastery: number; // 0 to 100, whole
  feynmanLog: { score: number; at: Ms }[]; // score 0 to 100; oldest first, at most 20
  curiosityHook: string; // at most 40 characters
  myLink: string; // at most 30 characters
  quizLog: { at: Ms; correct: number; total: number }[]; // half points; oldest first, at most 20
}
export interface ExplainedCard {
  cardId: string; // "": none
  message: string; // the one that began it
  isSent: boolean;
  date?: Day; // with whose night it ends
}
export interface UnfinishedReflection {
  date: Day;
  answers: ReflectionAnswer[]; // to the first questions of that day
  at: Ms; // the last answer, or the beginning
  isPaused?: boolean; // what is said in the chat is no answer
}
export interface LifeDesignSession {
  id: string; // "ld_" ms "_" r6
  createdAt: Ms;
  updatedAt: Ms;
  stage: 'design' | 'blueprint' | 'done';
  messages: LifeDesignMessage[];
  blueprint: { chapters: BlueprintChapter[]; startedAt: Ms; finishedAt: Ms | null } | null;
}
export interface LifeDesignMessage {
  id: string; // "ldm_" ms "_" r6
  role: 'user' | 'assistant';
  content: string;
  ts: Ms;
  kind?: 'chapter'; // content: "## " number ". " title, an empty line, the chapter
}
export interface BlueprintChapter {
  index: number; // 0 to 6
  title: string;
  content: string;
}
export interface BlueprintRecord {
  id: string; // "ldbp_" ms "_" r6
  createdAt: Ms;
  title: string; // "个人人生设计蓝图"
  chapters: BlueprintChapter[];
}

// calendar, horoscope

export type MoodKey =
  | 'happy'
  | 'sad'
  | 'angry'
  | 'fear'
  | 'surprised'
  | 'disgusted'
  | 'anxious'
  | 'lonely'
  | 'jealous'
  | 'guilty'
  | 'expectant'
  | 'calm'
  | 'bored'
  | 'confused'
  | 'positive'
  | 'negative'
  | 'love'
  | 'grateful'
  | 'ashamed';
export interface MoodRecord {
  date: Day;
  mood: string; // MoodKey; old records: its Chinese name
  createdAt: Ms;
  updatedAt: Ms;
}
export interface HolidayCache {
  years: Record<string, HolidaySet>; // by "YYYY"
  syncedAt: Ms;
}
export interface HolidaySet {
  holidays: Record<Day, string>; // their names
  workdays: Record<Day, string>; // "班"
  syncedAt?: Ms; // older sets have that of the cache
}
export interface HuangliCache {
  dates: Record<Day, AlmanacRecord>; // at most 800, the latest
  syncedAt: Ms;
}
export interface AlmanacRecord {
  lunar: string; // "农历" ["闰"] month "月" stem and branch of the day "日"
  ganZhi: string; // 2 characters
  jianChu: string; // one of 建除满平定执破危成收开闭
  yi: string | string[]; // one text: joined by blanks or "、"
  ji: string | string[];
  chong: string; // "冲" branch "煞" "北" or "南"
  jiri: boolean;
}
export type ZodiacSign =
  | 'capricorn'
  | 'aquarius'
  | 'pisces'
  | 'aries'
  | 'taurus'
  | 'gemini'
  | 'cancer'
  | 'leo'
  | 'virgo'
  | 'libra'
  | 'scorpio'
  | 'sagittarius';
export interface ZodiacFortune {
  date: Day;
  entries: Partial<Record<ZodiacSign, FortuneEntry>>;
}
export interface FortuneEntry {
  overall: string; // 30 to 140 characters
  yi: string[]; // 3, at most 16 characters each
  ji: string[]; // 2, likewise
  luckyNumber: number; // 1 to 9
  luckyColor: { name: string; hex: string };
  luckyTime: string; // "HH:00-HH:00"
  aspects: { name: '学业运' | '专注力' | '心情' | '人际'; stars: number; note: string }[]; // all 4 in this order; stars 3 to 5; note at most 24 characters
  studyHeadline: string; // at most 20 characters
  studyTips: string[]; // 2 or 3, at most 90 characters each
  source: 'ai' | 'local';
  level: 'records' | 'profile' | 'new';
}

// growth, challenges, reflection, focus

export type Attr = 'strength' | 'wisdom' | 'experience' | 'wealth' | 'composure';
export interface AttributeLevel {
  level: number; // 1 to 30
  exp: number; // 0 to below level * 10, at level 30 always 0
}
export interface GrowthProfile {
  learning: string;
  identity: string;
  goal: string;
  health: { height: number | null; weight: number | null; bmi: number | null }; // cm, kg
}
export interface GrowthEvent {
  id: string; // "e-" ms36 "-" r1..5
  timestamp: Iso; // one for all events of a report
  actionType:
    | 'task-complete'
    | 'diary'
    | 'study-progress'
    | 'challenge-checkin'
    | 'transaction'
    | 'budget-category'
    | 'monthly-positive'
    | 'accounting-streak-7'
    | 'reflection'
    | 'mood'
    | 'exercise'
    | 'health'
    | 'sticky-note';
  sourceId: string; // of a bonus: the same + ":bonus"
  attribute: Attr;
  value: number; // whole, above 0
  valid: boolean; // false once withdrawn, for good
  isDeleted?: true; // withdrawn since its record is in the recycle bin
  metadata: Record<string, unknown>;
  isBonus?: true;
  bonusReason?: string;
}
export interface LifeSimMilestone {
  key: string; // "first_" task|diary|transaction|study|challenge|reflection|mood, "level_" Attr "_" n,
  // "growth_force_" n, "checkin_total_" n, "active_streak_7"
  title: string;
  description: string;
  unlockedAt: Iso;
}
export interface ChallengeInstance {
  id: string; // "c-" ms36 "-" r5, also of events and unlocks
  definitionId: string;
  status: 'active' | 'completed' | 'abandoned' | 'deleted';
  startDate: Day;
  completedAt: Iso | null;
  version: number; // 1
}
export interface ChallengeEvent {
  id: string;
  seq: number; // from 1, one above the largest
  instanceId: string;
  definitionId: string; // of the challenge
  itemId?: string; // item events
  achievementId?: string; // unlock events
  date: Day;
  eventType: 'item_complete' | 'item_uncomplete' | 'achievement_unlocked';
  actor: 'manual' | 'ai' | 'system';
  recordedAt: Iso;
}
export type ChallengeDaySnapshot = Record<string, boolean>; // by item id, and `_archived`
export interface AchievementUnlock {
  id: string;
  definitionId: string; // of the achievement
  instanceId: string; // "" for global ones
  unlockedAt: Iso;
  equipped: boolean;
  equippedOrder: number; // Ms of equipping, -1 when not equipped
}
export interface ReflectionRecord {
  id: string; // "reflection_" ms "_" r5
  date: Day;
  qaList: ReflectionAnswer[]; // 3
  reflectionList: ReflectionPoint[];
  createdAt: Ms;
  updatedAt: Ms;
}
export interface ReflectionAnswer {
  questionId: string; // category "_" 1..3
  category: 'strength' | 'emotion' | 'growth' | 'gratitude' | 'compassion' | 'intention' | 'relationship' | 'meaning';
  question: string;
  answer: string;
}
export interface ReflectionPoint {
  type: 'good' | 'bad';
  text: string; // at most 30 characters
}
export interface ReflectionSummary {
  date: Day; // the last of `sourceDates`; one summary per date
  summary: string; // at most 300 characters
  sourceDates: Day[]; // 5, newest first
  updatedAt: Ms;
}
export interface FocusBefore {
  // what the rounds up to `until` came to, counted from 15 minutes on
  until: Ms;
  rounds: number;
  minutes: number;
  since: Day; // first of the days in a row that end on the day of `until`
}
export interface PomodoroRound {
  id: string; // ms "-" r1..5
  minutes: number; // chosen length; counts from 15 on
  endedAt: Ms;
}
