/*
 * Rewards learning with coins and announces new learning stamps. A change to tasks or diaries
 * leads to the streak, one to pomodoros or knowledge cards to the stamps. Each step waits until
 * the one before it is stored: first the record, then the streak, then the coins, and only then
 * the toast. So nothing is announced that a failed write would take back.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { eveningDay } from '../../../base/data/shared/dates';
import { LearningStreak } from '../../../life/growth/shared/learning-streak';
import { modules } from '../../../shell/modules/page/modules';
import { keep, keeping, whenKept } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';

/**
 * Used while the gacha module, which holds the real amount, is not there.
 */
const DAILY_COINS = 15;

async function rewardDays(days: number): Promise<void> {
  const bonus = LearningStreak.milestoneBonus(days);
  const daily = modules.LorwenGacha?.ECONOMY?.REWARD_STREAK ?? DAILY_COINS;
  // keeping hands back both the answer and a promise for what was written during the call. Without
  // a companion the answer is undefined and counts as 0 coins.
  const { answer: coins = 0, kept } = keeping(() => modules.LorwenPet?.rewardStreak?.(daily + bonus));
  // The toast names the sum the companion answers with, which need not be the sum asked for.
  if (coins > 0 && (await kept))
    showToast(`📚 连续学习 ${days} 天，奖励 +${coins} 硬币${bonus > 0 ? '（含连登里程碑加成）' : ''}`, 'success');
}

/** A record that the disk refuses is taken back and earns nothing. */
export function checkLearningStreak(): void {
  void whenKept(['tasks', 'diaries'], markLearningDay);
}

/** The first task or diary of a day makes it a learning day, which pays coins once. */
function markLearningDay(): void {
  attempt('连续学习', () => {
    const today = eveningDay();
    const isActive = LearningStreak.hasActivityToday(Store.load('tasks', []), Store.load('diaries', []), today);
    const { changed, state, rewardDays: days } = LearningStreak.advance(Store.load('learningStreak'), isActive, today);
    // The payment is the follow-up of storing the streak. A later record of the same day that
    // changes nothing neither writes nor pays; 0 days means that there is nothing to pay.
    if (changed) void keep({ learningStreak: state }, () => days > 0 && void rewardDays(days));
  });
}

/** Tells of new stamps for learning. */
async function checkLearningStamps(): Promise<void> {
  const { answer: fresh = [], kept } = keeping(() =>
    attempt('学习印章', () => modules.ChallengeStore?.checkGlobalAchievements()),
  );
  // The check covers stamps of other kinds too; here only those whose id begins with learning- are
  // told.
  const names = fresh
    .filter(({ definitionId }) => definitionId.startsWith('learning-'))
    .map(({ definitionId }) => modules.ChallengeDefinitions?.getAchievementDef(definitionId)?.name);
  // The names are looked at first, so without news nobody waits for the disk.
  if (names.length === 0 || !(await kept)) return;
  // One sound for all, but a toast for each stamp.
  Sfx.levelup();
  for (const name of names) showToast(`解锁印章「${name}」🏅`);
}

/**
 * To be called once, as the listeners are not removed. The streak itself is not followed, so
 * storing it does not start the check again.
 */
export function followLearning(): void {
  Store.on('tasks', checkLearningStreak);
  Store.on('diaries', checkLearningStreak);
  Store.on('pomodoroHistory', () => void whenKept(['pomodoroHistory'], checkLearningStamps));
  Store.on('knowledgeCards', () => void whenKept(['knowledgeCards'], checkLearningStamps));
}
