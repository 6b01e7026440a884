import { attempt } from '../../../base/data/shared/attempt';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { StoreKey } from '../../../shell/store/shared/keys';
import { onNewDay, onNightOver } from '../../../shell/ui/page/new-day';
import { isPageSeen } from '../../../shell/ui/page/pages';
import { renderGrowthFootprint } from './growth-footprint';
import { updateOverdueBanner } from './overdue-banner';
import { loadUserData, renderProfileBadge, showCheckinStreak, showOpenGoals } from './profile-card';
import { maybeShowFreshStart, maybeShowGraceCard, maybeShowQuizInvite } from './prompts';
import { updateTodayOverview } from './today-overview';

type Steps = Readonly<Record<string, () => unknown>>;

/** At each visit, also where no record has changed: prompts use up their day by being seen, and weather gets old. */
const VISIT: Steps = {
  新的一周: maybeShowFreshStart,
  连胜保护: maybeShowGraceCard,
  考我邀请: maybeShowQuizInvite,
  天气: () => modules.refreshWeather?.(),
};

const CARDS: Steps = {
  进行中目标: showOpenGoals,
  连续签到: showCheckinStreak,
  今日概览: updateTodayOverview,
  成就: renderProfileBadge,
  成长力: () => modules.LifeSim?.renderGrowthForce(),
  五维成长: () => modules.LifeSim?.renderAttributes('life-sim-attrs-grid'),
  最近成长: () => modules.LifeSim?.renderLogs('life-sim-logs-list', 12),
  宠物: () => modules.LorwenPet?.refresh(),
  今日成长: renderGrowthFootprint,
  今日运势: () => modules.Zodiac?.renderEntry(),
  ...VISIT,
};

/** What every page shows. */
const FRAME: Steps = { 个人档案: loadUserData, 逾期提醒: updateOverdueBanner };

/** Whatever the cards tell of. */
const SHOWN_KEYS: readonly StoreKey[] = [
  'tasks',
  'trash',
  'diaries',
  'transactions',
  'budgets',
  'studyGoals',
  'pomodoroHistory',
  'knowledgeCards',
  'checkInData',
  'userData',
  'userName',
  'userId',
  'userAchievements',
  'learningRewardSettings',
  'lifeSimStats',
  'lifeSimEvents',
];

let isStale = true;
let frame = 0;
let idle = 0;

function run(steps: Steps): void {
  for (const [name, step] of Object.entries(steps)) attempt(`首页「${name}」`, step);
}

function drawCards(): void {
  cancelIdleCallback(idle);
  isStale = false;
  run(CARDS);
}

/** Brings the whole page up to date: at once while it is seen, else when the application rests. */
export function updateWelcomeData(): void {
  cancelAnimationFrame(frame);
  run(FRAME);
  if (isPageSeen('welcome')) {
    drawCards();
    return;
  }
  isStale = true;
  cancelIdleCallback(idle);
  idle = requestIdleCallback(drawCards);
}

/** However much changes in one event, it is drawn once. A hidden window has no next picture: it waits to be shown. */
function updateSoon(): void {
  isStale = true;
  cancelAnimationFrame(frame);
  frame = requestAnimationFrame(updateWelcomeData);
}

/** The page comes into view. */
export function showHome(): void {
  if (!isPageSeen('welcome')) return;
  if (isStale) updateWelcomeData();
  else run(VISIT);
}

export function followData(): void {
  for (const key of SHOWN_KEYS) Store.on(key, updateSoon);
  onNewDay(updateWelcomeData);
  onNightOver(updateWelcomeData);
  window.addEventListener('online', updateWelcomeData);
  document.addEventListener('visibilitychange', showHome);
  // With the first picture: whatever is drawn before would be laid out twice.
  updateSoon();
}
