import type { Parts } from './changes';
import { joinedInstructions } from './instructions';
import { type KeyInfo, key, keyOnDemand, sessionKey, type TypedKeyInfo } from './key-info';
import type {
  AchievementUnlock,
  AgentConfig,
  AgentHistoryEntry,
  AgentSessionRecord,
  AgentSkillMetaEntry,
  AiConfig,
  AiCustomPersona,
  AiEmotionLogEntry,
  AiUserProfileMeta,
  AppearanceSpec,
  Attr,
  AttributeLevel,
  BackupMemory,
  BgmSettings,
  BlueprintRecord,
  BodyStats,
  ChallengeDaySnapshot,
  ChallengeEvent,
  ChallengeInstance,
  ChatCard,
  ChatMessage,
  CostLedger,
  CronJob,
  CronRun,
  CustomCategory,
  DataReplacement,
  Day,
  DiaryDraft,
  DiaryRecord,
  ExplainedCard,
  FloatSettings,
  FocusBefore,
  FormDraft,
  GrowthEvent,
  GrowthProfile,
  HeartbeatConfig,
  HeartbeatRegistry,
  HolidayCache,
  HuangliCache,
  KnowledgeCard,
  LastTaskState,
  LearningRewardSettings,
  LearningStreakState,
  LifeDesignSession,
  LifeSimMilestone,
  MediaItem,
  MemoryEntry,
  ModelEndpointConfig,
  ModelPreset,
  Month,
  MoodKey,
  MoodRecord,
  OtherService,
  PetGacha,
  PetState,
  PomodoroRound,
  ProxyConfig,
  ReflectionRecord,
  ReflectionSummary,
  SearchConfig,
  SentPictures,
  SessionId,
  ShareConfig,
  StickyFolder,
  StickyNote,
  StudyGoal,
  TaskRecord,
  TransactionRecord,
  TrashClock,
  TrashEntry,
  UnfinishedReflection,
  UnsavedNotes,
  UserData,
  VisionConfig,
  WeatherCache,
  WeeklyPlan,
  wmProject,
  ZodiacFortune,
} from './records';

/** Every key of the data folder: its value's type, and what happens to it. The comment over a group names its owner. */
export const STORE_KEYS = {
  // shell/start
  appMode: key<'light'>({ migrated: 11, exported: 13 }),
  // shell/ui
  appTheme: key<'classic' | 'journal'>({ migrated: 14, exported: false }),
  bgmSettings: key<BgmSettings>({ migrated: 45, exported: 44, form: {} }),
  learningRewardSettings: key<LearningRewardSettings>({
    migrated: 68,
    exported: 45,
    synced: [43, 'value'],
    form: {},
    parts: {},
  }),
  sfxHintShown: key<true>({ exported: false }),
  formDrafts: key<FormDraft[]>({
    exported: false,
    secret: 'items',
    form: [{ form: 'text', id: 'text', typed: {}, seen: {} }],
    parts: { by: ['form', 'id'] },
  }), // typed but not saved; never leaves this computer
  // shell/settings
  notificationPolicy: key<'always' | 'unfocused' | 'never'>({ migrated: 67, exported: 24 }),
  userName: key<string>({ migrated: 65, exported: 22, synced: [28, 'value'], form: 'text' }), // trimmed
  userProfile: key<string>({ migrated: 66, exported: 23, synced: [29, 'value'], form: 'text' }), // trimmed
  userData: key<UserData>({
    migrated: 12,
    exported: 14,
    synced: [30, 'value'],
    secret: {
      ...{ avatar: false, mbti: false, signature: false, occupation: false, avoidTopics: false, birthday: false },
      ...{ city: false, firstLaunchAt: false, bazi: 'json' },
    },
    form: { 'bazi?': {} },
    parts: {},
  }),
  otherServices: key<OtherService[]>({
    exported: false,
    secret: 'items',
    form: [{ form: 'text', service: 'text', apiKey: 'text' }],
    parts: { by: ['form', 'service'] },
  }), // those that aren't chosen now, the last one first
  // shell/backup
  backupMemory: key<BackupMemory>({
    exported: false,
    writer: 'main',
    form: { present: ['text'], lost: { '*': ['text'] } },
  }),
  dataReplacement: key<DataReplacement>({ exported: false, writer: 'main', form: { name: 'text', copy: 'text' } }),
  // shell/recycle
  trash: key<TrashEntry[]>({
    migrated: 30,
    exported: 40,
    synced: [12, 'records'],
    secret: 'items',
    newestBy: ['deletedAt'],
    form: [{ id: 'text', type: 'text', item: {} }],
    late: true,
  }), // newest first, 30 days
  trashClock: key<TrashClock>({ exported: false, writer: 'shared', form: {} }),
  // chat/models
  aiConfig: key<AiConfig>({
    migrated: 1,
    exported: 1,
    blankedInExports: true,
    synced: [16, 'value'],
    secret: { apiKey: true, baseUrl: false, model: false },
    form: {},
  }),
  aiUtilityModel: key<ModelEndpointConfig>({
    migrated: 2,
    exported: 2,
    blankedInExports: true,
    synced: [17, 'value'],
    secret: { apiKey: true, baseUrl: false, model: false },
    form: {},
  }),
  aiModelPresets: key<ModelPreset[]>({
    migrated: 71,
    exported: 72,
    blankedInExports: true,
    synced: [18, 'records'],
    secret: {
      ...{ apiKey: true, id: false, name: false, provider: false, baseUrl: false, model: false, createdAt: false },
    },
    form: [{ id: 'text' }],
  }), // in order of creation
  visionConfig: key<VisionConfig>({
    migrated: 74,
    exported: 75,
    blankedInExports: true,
    synced: [20, 'value'],
    secret: { apiKey: true, baseUrl: false, model: false },
    form: {},
  }),
  searchConfig: key<SearchConfig>({
    migrated: 61,
    exported: 19,
    blankedInExports: true,
    synced: [19, 'value'],
    secret: { apiKey: true },
    form: {},
  }),
  proxyConfig: key<ProxyConfig>({ migrated: 72, exported: 73, secret: { http: true, https: true }, form: {} }),
  // chat/context
  aiMemories: key<MemoryEntry[]>({
    migrated: 5,
    exported: 5,
    synced: [32, 'records'],
    form: [{ id: 'text', content: 'text' }],
  }), // at most 50
  aiTurningPoints: key<MemoryEntry[]>({ exported: 84, form: [{ id: 'text', content: 'text' }] }), // those of `aiMemories` that found no room there, oldest first
  aiUserProfile: key<string>({ migrated: 6, exported: 6, synced: [33, 'value'], form: 'text' }), // at most 1200 characters
  aiUserProfileMeta: key<AiUserProfileMeta>({ migrated: 7, exported: 7, synced: [34, 'value'], form: {} }),
  aiEmotionLog: key<AiEmotionLogEntry[]>({
    migrated: 8,
    exported: 8,
    synced: [11, 'value'],
    form: [{ ts: 'number', signal: 'text' }],
    parts: { by: ['ts'] },
  }), // oldest first, at most 30
  aiCustomPersona: key<AiCustomPersona>({
    migrated: 9,
    exported: 9,
    synced: [35, 'value'],
    form: { 'instructions?': 'text', 'history?': [{ ts: 'text', instruction: 'text' }] },
    parts: { fields: { history: { by: ['ts'] } }, made: { instructions: joinedInstructions } },
  }),
  // chat/conversation
  aiChatHistory: key<ChatMessage[]>({
    migrated: 3,
    exported: 3,
    synced: [9, 'records'],
    oldestBy: ['ts'],
    // Messages of earlier versions may have no id.
    form: [{ 'id?': 'text', role: 'text', content: 'text', 'sources?': [{ title: 'text', url: 'text' }] }],
  }), // oldest first, at most 200
  aiChatHistoryArchive: key<ChatMessage[]>({
    migrated: 4,
    exported: 4,
    synced: [10, 'records'],
    oldestBy: ['ts'],
    form: [{ id: 'text', role: 'text', content: 'text' }],
  }), // oldest first, at most 2000
  aiInputDraft: key<string>({ migrated: 63, exported: 20, form: 'text' }),
  aiWebSearchEnabled: key<boolean>({ exported: false }),
  // chat/actions
  chatCards: key<ChatCard[]>({
    exported: 83,
    secret: 'items',
    form: [{ id: 'text', asked: 'number', entries: [{ action: {}, state: 'text' }] }],
  }), // oldest first; each goes with its message
  currentMood: key<MoodKey>({ migrated: 19, exported: 29, synced: [25, 'value'] }), // the last one the chat recorded
  // agent/workbench
  agentConfig: key<AgentConfig>({ migrated: 34, exported: 50, form: {} }),
  agentSessions: key<Record<SessionId, AgentSessionRecord>>({ migrated: 40, exported: 52, form: { '*': {} } }),
  agentCurrentSession: key<SessionId>({ migrated: 41, exported: false }),
  agentCurrentWorkspace: key<string>({ migrated: 35, exported: false }), // absolute path
  agentForceClaudeCode: key<boolean>({ migrated: 42, exported: false }),
  agentInputDraft: key<string>({ migrated: 64, exported: 21, form: 'text' }),
  agentCostStats: key<CostLedger>({ exported: 54 }),
  chatCostStats: key<CostLedger>({ exported: 55 }),
  hasSeenAgentGuide: key<true>({ migrated: 62, exported: 70 }),
  shareConfig: key<ShareConfig>({ migrated: 73, exported: 74 }),
  // agent/skills
  agentHiddenSkills: key<string[]>({ migrated: 39, exported: 51, form: ['text'] }), // skill names
  agentSkillMeta: key<Record<string, AgentSkillMetaEntry>>({ exported: false, writer: 'main', form: { '*': {} } }), // by skill name
  // agent/schedule
  cronJobs: key<CronJob[]>({
    migrated: 69,
    exported: 71,
    writer: 'main',
    form: [{ id: 'text', name: 'text', spec: 'text', payload: {} }],
  }), // in order of creation
  cronRuns: keyOnDemand<CronRun[]>({
    migrated: 70,
    exported: false,
    writer: 'main',
    form: [{ id: 'text', jobId: 'text', startedAt: 'number', 'result?': 'text', 'detail?': 'text' }],
  }), // newest first, at most 200
  cronSessionRuns: key<string[]>({ exported: false, form: ['text'] }), // ids of those of `cronRuns` that have become conversations
  heartbeatConfig: key<HeartbeatConfig>({ exported: false, writer: 'main', form: {} }), // edited by hand, never written
  heartbeatRegistry: keyOnDemand<HeartbeatRegistry>({ exported: false, writer: 'main', form: {} }),
  // agent/tasks
  workspaceTrust: key<string[]>({ exported: false, writer: 'locked', form: ['text'] }), // normalised root paths, oldest first, at most 30
  // life/memo
  diaries: key<DiaryRecord[]>({
    migrated: 15,
    exported: 25,
    synced: [1, 'records'],
    secret: { content: true, id: false, date: false },
    newestBy: ['timestamp'],
    form: [{ id: 'text', date: 'text', content: 'text' }],
  }), // newest `timestamp` first
  diaryDrafts: key<DiaryDraft[]>({
    exported: false,
    secret: 'items',
    form: [{ date: 'text', text: 'text' }],
    parts: { by: ['date', 'diaryId'] },
  }), // typed but not saved; never leaves this computer
  tasks: key<TaskRecord[]>({
    migrated: 16,
    exported: 26,
    synced: [2, 'records'],
    form: [{ id: 'text', text: 'text' }],
  }), // order without meaning
  // life/sticky-notes
  stickynotes: key<StickyNote[]>({
    migrated: 25,
    exported: 36,
    synced: [4, 'records'],
    newestBy: ['createdAt'],
    form: [{ id: 'text', content: 'text' }],
    late: true,
  }), // newest created first
  unsavedNotes: key<UnsavedNotes>({ exported: 82, form: {} }),
  stickyFolders: key<StickyFolder[]>({
    migrated: 26,
    exported: 37,
    synced: [23, 'records'],
    form: [{ id: 'text', name: 'text' }],
  }),
  // life/media
  mediaCollection: key<MediaItem[]>({ migrated: 75, exported: 30, synced: [7, 'records'], form: [{ title: 'text' }] }), // in order of creation
  // life/accounting
  transactions: key<TransactionRecord[]>({
    migrated: 20,
    exported: 31,
    synced: [3, 'records'],
    newestBy: ['date', 'timestamp'],
    form: [{ id: 'text', amount: 'number', date: 'text' }],
  }), // `date`, then `timestamp`, newest first
  budgets: key<Record<Month, number>>({ migrated: 21, exported: 32, synced: [22, 'value'], form: {}, parts: {} }), // yuan; 0 or less: none
  customCategories: key<CustomCategory[]>({
    migrated: 31,
    exported: 42,
    synced: [26, 'value'],
    form: [{ type: 'text', name: 'text' }],
    parts: { by: ['type', 'name'] },
  }), // in order of adding
  // life/body
  bodyStats: key<BodyStats>({
    migrated: 46,
    exported: 46,
    synced: [41, 'value'],
    form: { 'records?': [{ date: 'text' }] },
    parts: { fields: { records: {} } },
  }),
  weeklyTrainingPlan: key<WeeklyPlan>({
    migrated: 76,
    exported: 47,
    synced: [42, 'value'],
    form: {},
    parts: { fields: { days: { by: 'place', each: {} } } },
  }),
  // life/study
  studyGoals: key<StudyGoal[]>({
    migrated: 22,
    exported: 33,
    synced: [5, 'records'],
    form: [{ id: 'text', title: 'text', 'progressLog?': [{ at: 'number' }] }],
  }), // in order of creation
  // life/knowledge
  knowledgeCards: key<KnowledgeCard[]>({
    migrated: 23,
    exported: 34,
    synced: [15, 'records'],
    form: [{ 'id?': 'text', 'title?': 'text', 'feynmanLog?': [{ score: 'number' }], 'quizLog?': [{}] }],
  }), // new ones in front; restored ones, and those of the phone, stand at the end
  knowledgeSettings: key<unknown>({ migrated: 24, exported: 35, synced: [24, 'value'] }), // open; carried along unread
  explainedCard: key<ExplainedCard>({ exported: false, form: { cardId: 'text', message: 'text' } }),
  // life/life-design
  unfinishedReflection: key<UnfinishedReflection>({
    exported: false,
    form: { date: 'text', answers: [{ question: 'text', answer: 'text' }], at: 'number' },
  }),
  lifeDesignSession: key<LifeDesignSession>({
    migrated: 83,
    exported: 11,
    form: { 'messages?': [{ role: 'text', content: 'text' }] },
  }),
  lifeDesignBlueprints: key<BlueprintRecord[]>({
    migrated: 84,
    exported: 12,
    form: [{ id: 'text', 'chapters?': [{ title: 'text', content: 'text' }] }],
  }), // newest first, at most 20
  // life/calendar
  checkInData: key<Record<Day, true | 'repaired'>>({
    migrated: 17,
    exported: 27,
    synced: [40, 'value'],
    form: {},
    parts: {},
  }),
  moodRecords: key<MoodRecord[]>({
    migrated: 18,
    exported: 28,
    synced: [6, 'value'],
    form: [{ date: 'text', mood: 'text' }],
    parts: { by: ['date'] },
  }), // in order of adding, one per date
  holidayCache: key<HolidayCache>({ migrated: 28, exported: 38, synced: [38, 'value'], form: {} }), // used for 7 days after `syncedAt`
  huangliCache: key<HuangliCache>({ migrated: 29, exported: 39, synced: [39, 'value'], form: {} }),
  // life/horoscope
  zodiacFortune: key<ZodiacFortune>({ exported: false, form: {} }),
  // life/growth
  lifeSimStats: key<Record<Attr, AttributeLevel>>({
    migrated: 52,
    exported: 61,
    synced: [44, 'value'],
    form: {},
    parts: {},
  }), // always all five
  lifeSimProfile: key<GrowthProfile>({ migrated: 53, exported: 62, synced: [45, 'value'], form: {}, parts: {} }),
  lifeSimEvents: key<GrowthEvent[]>({
    migrated: 54,
    exported: 63,
    synced: [13, 'records'],
    form: [{ id: 'text', timestamp: 'text', actionType: 'text', sourceId: 'text', attribute: 'text', value: 'number' }],
  }), // only appended to
  lifeSimMilestones: key<LifeSimMilestone[]>({
    migrated: 55,
    exported: 64,
    synced: [46, 'value'],
    form: [{ key: 'text', title: 'text' }],
    parts: { by: ['key'] },
  }), // in order of unlocking
  lifeSimLastCalcDate: key<string>({ migrated: 56, exported: 65, synced: [47, 'value'] }), // unused
  challengeInstances: key<ChallengeInstance[]>({
    migrated: 49,
    exported: 58,
    synced: [50, 'records'],
    form: [{ id: 'text', definitionId: 'text' }],
  }), // in order of creation
  challengeEvents: key<ChallengeEvent[]>({
    migrated: 47,
    exported: 56,
    synced: [48, 'records'],
    form: [{ id: 'text', instanceId: 'text', date: 'text' }],
  }), // in order of appending
  challengeProgress: key<Record<string, Record<Day, ChallengeDaySnapshot>>>({
    migrated: 48,
    exported: 57,
    synced: [49, 'value'],
    form: { '*': {} },
    parts: { each: {} },
  }), // by instance id
  challengeActiveInstanceId: key<string>({ migrated: 51, exported: 60, synced: [52, 'value'], form: 'text' }),
  challengeSetAside: key<unknown>({ exported: false }), // old data: unreadable values of these keys, as they were
  userAchievements: key<AchievementUnlock[]>({
    migrated: 50,
    exported: 59,
    synced: [51, 'records'],
    form: [{ definitionId: 'text' }],
  }), // one per definition
  dailyReflections: key<ReflectionRecord[]>({
    migrated: 43,
    exported: 48,
    synced: [8, 'records'],
    secret: 'items',
    newestBy: ['date'],
    form: [{ date: 'text', 'qaList?': [{}], 'reflectionList?': [{}] }],
  }), // newest `date` first, one per date
  dailyReflectionSummaries: key<ReflectionSummary[]>({
    migrated: 44,
    exported: 49,
    synced: [27, 'value'],
    form: [{ date: 'text', summary: 'text' }],
    parts: { by: ['date'] },
  }), // the last one counts
  // life/focus
  pomodoroHistory: key<PomodoroRound[]>({
    exported: 79,
    synced: [14, 'records'],
    newestBy: ['endedAt'],
    form: [{ minutes: 'number', endedAt: 'number' }],
  }), // newest first, at most 200
  focusBefore: key<FocusBefore>({
    exported: 81,
    form: { until: 'number', rounds: 'number', minutes: 'number', since: 'text' },
  }),
  // companion/pet
  petState: key<PetState>({
    migrated: 77,
    exported: 66,
    form: {
      'states?': {},
      'dailyInteractions?': {
        '*': { 'feed?': { count: 'number', foods: {} }, 'pet?': { count: 'number' }, 'play?': { count: 'number' } },
      },
      'history?': [{ ts: 'text' }],
      'dailyCoins?': {},
      'name?': 'text',
      'coinLog?': [{ t: 'number' }],
      'activeDays?': ['text'],
      'petDiaryRecentQuiet?': ['number'],
    },
  }),
  // companion/gacha
  petGacha: key<PetGacha>({ migrated: 78, exported: 68, form: {} }),
  // companion/engine
  petAppearance: key<AppearanceSpec>({ migrated: 82, exported: 67, form: {} }),
  // companion/float-window
  floatSettings: key<FloatSettings>({ migrated: 81, exported: 78, writer: 'shared', form: {} }),
  floatVisible: key<boolean>({ migrated: 80, exported: 77, writer: 'main' }),
  floatWindowPos: key<{ x: number; y: number }>({ migrated: 79, exported: 76, writer: 'main' }), // DIP; old, only read
  // desk/home
  learningStreak: key<LearningStreakState>({ exported: 80, form: {} }),
  changelogReadVersion: key<string>({ exported: false }), // `"v"` + version
  freshStartShownOn: key<Day>({ exported: false }),
  quizInviteDismissedOn: key<Day>({ exported: false }),
  graceDismissedOn: key<Day>({ exported: false }),
  // desk/weather
  weatherSource: key<'open-meteo' | 'qweather'>({ migrated: 58, exported: 16 }),
  qweatherApiHost: key<string>({ migrated: 60, exported: 18 }), // host name
  qweatherApiKey: key<string>({
    migrated: 59,
    exported: 17,
    blankedInExports: true,
    synced: [21, 'value'],
    secret: 'text',
  }),
  weatherCache: key<WeatherCache>({
    migrated: 13,
    exported: 15,
    synced: [37, 'value'],
    form: { 'ts?': 'number', 'data?': { forecast: [{ date: 'text' }], hourly: [{ time: 'text' }] } },
  }),
  // desk/search
  searchHistory: key<string[]>({ migrated: 32, exported: 43, synced: [36, 'value'], form: ['text'] }), // newest first, at most 10, no two equal
  // desk/work-mode
  workModeProjects: key<wmProject[]>({
    migrated: 33,
    exported: 41,
    form: [{ id: 'text', 'nodes?': [{ id: 'text' }] }],
    parts: { each: { fields: { nodes: {} } } },
  }), // in order of adding
  // desk/phone-sync
  userId: key<string>({ migrated: 57, exported: 69, synced: [31, 'value'] }), // 8 upper-case hex digits
  // agent/workbench
  agentLastWorkspace: key<string>({ migrated: 38, exported: false }), // absolute path; only read
  agentChatHistory: key<unknown>({ migrated: 37, exported: 53 }), // open; neither read nor written
  agentLastTaskState: key<unknown>({ migrated: 36, exported: false }), // open; neither read nor written
  // old data, carried along unread
  aiGreetingLog: key<unknown>({ migrated: 10, exported: 10 }), // open; neither read nor written
  fortuneCache: key<unknown>({ migrated: 27, exported: false }), // open; neither read nor written
  // shell/start
  exerciseRecords: key<unknown>({ exported: false }), // deleted at start
  exerciseSettings: key<unknown>({ exported: false }), // deleted at start
  exerciseTodaySelection: key<unknown>({ exported: false }), // deleted at start
};

export type StoreKey = keyof typeof STORE_KEYS;
export type StoreValue<K extends StoreKey> = (typeof STORE_KEYS)[K] extends TypedKeyInfo<infer T> ? T : never;

/** Keys that exist once for each conversation of the Agent page. */
const SESSION_KEYS = {
  agentChatHistory_: sessionKey<AgentHistoryEntry[]>({
    form: [{ timestamp: 'number', 'content?': 'text', 'meta?': {}, 'steps?': [{ kind: 'text' }] }],
    parts: { by: ['timestamp'] },
  }), // oldest first, at most 300
  agentLastTaskState_: sessionKey<LastTaskState>({ form: {} }),
  agentPictures_: sessionKey<SentPictures[]>({
    form: [{ timestamp: 'number', pictures: [{ dataUrl: 'text' }] }],
    parts: { by: ['timestamp'] },
  }), // of the latest messages that had any, oldest first
};
export type SessionStoreKey = `${keyof typeof SESSION_KEYS}${string}`;

/** What a key of either kind holds. */
export type AnyStoreValue<K extends string> = K extends StoreKey
  ? StoreValue<K>
  : K extends `agentChatHistory_${string}`
    ? AgentHistoryEntry[]
    : K extends `agentLastTaskState_${string}`
      ? LastTaskState
      : K extends `agentPictures_${string}`
        ? SentPictures[]
        : unknown;

/** Keys that pages read with `Store.read`, and all others, which they have from the start. */
export type OnDemandKey =
  | { [K in StoreKey]: (typeof STORE_KEYS)[K] extends { readonly onDemand: true } ? K : never }[StoreKey]
  | SessionStoreKey;
export type LoadedKey = Exclude<StoreKey, OnDemandKey>;

const infos = new Map<string, KeyInfo>(Object.entries(STORE_KEYS));
const sessionInfos = new Map<string, KeyInfo>(Object.entries(SESSION_KEYS));

export function keyInfo(key: string): KeyInfo {
  return infos.get(key) ?? sessionInfos.get(key.slice(0, key.indexOf('_') + 1)) ?? {};
}

/** What of a key's value changes apart; undefined: nothing. */
export function partsOfKey(key: string): Parts | undefined {
  const { parts, synced, form, blankedInExports } = keyInfo(key);
  // An API key must never end up beside another service's address.
  if (blankedInExports && !Array.isArray(form)) return undefined;
  return { ...parts, keepsTime: synced?.[1] === 'records' };
}

/** Whether a page gets the key's value at its start. */
export function isForStart(key: string): boolean {
  const { onDemand, late } = keyInfo(key);
  return !onDemand && !late;
}

export function isStoreKey(key: string): key is StoreKey {
  return infos.has(key);
}

function keysByPlace(place: (info: KeyInfo) => number | undefined): StoreKey[] {
  return [...infos]
    .map(([key, info]) => ({ key: key as StoreKey, at: place(info) ?? 0 }))
    .filter(({ at }) => at > 0)
    .sort((a, b) => a.at - b.at)
    .map(({ key }) => key);
}

export const LATE_KEYS = [...infos.keys()].filter((key) => keyInfo(key).late);
export const MIGRATE_KEYS = keysByPlace((info) => info.migrated);
export const EXPORT_KEY_WHITELIST = keysByPlace((info) => info.exported || undefined);
/** What the phone has as well. It knows them in this order. */
export const SYNC_KEYS = keysByPlace((info) => info.synced?.[0]);
