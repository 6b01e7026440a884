/*
 * Tells of two things that hang together: the challenge with its daily ticks, and the life
 * simulation with its experience. Both take their achievements from `achievements`, which splits
 * them by the start of their ids. `underway` decides for `now` and `during` alike whether there is
 * a current challenge. Days of a challenge are reckoned by `eveningDay`, so that a late check-in
 * goes to the right day.
 */
import { eveningDay, localDateStr } from '../../../../../base/data/shared/dates';
import { ownValue } from '../../../../../base/data/shared/objects';
import { getAchievementDef } from '../../../../../life/growth/shared/achievement-definitions';
import type { ActionType } from '../../../../../life/growth/shared/action-rules';
import { ATTR_META, ATTRS, completeStats, expForNextLevel } from '../../../../../life/growth/shared/attributes';
import { gainsOf, newestBehaviours, sourceLabel } from '../../../../../life/growth/shared/behaviour-groups';
import { eventDay } from '../../../../../life/growth/shared/behaviours';
import { getChallengeDef } from '../../../../../life/growth/shared/challenge-definitions';
import {
  getDayIndex,
  hasEnded,
  isDayComplete,
  offsetDate,
  statsOf,
} from '../../../../../life/growth/shared/challenge-progress';
import { activeRun, behaviourVariety, growthForce } from '../../../../../life/growth/shared/momentum';
import type { ChallengeInstance, DataArea } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import { type Area, within } from '../area';
import { dayText, listed } from '../telling';

const SHOWN_BEHAVIOURS = 3;
/**
 * Taken from the end of the stored list.
 */
const SHOWN_MILESTONES = 5;
const SHOWN_ACHIEVEMENTS = 10;
const SHOWN_EARLIER = 3;
const SHOWN_MISSED = 3;
/** Achievements of the life simulation belong to it alone. */
const OF_LIFE_SIM = 'ls-';

function achievements(records: UserRecords, isOfLifeSim: boolean): string {
  // An id without a definition yields no name and is skipped. The later `reverse` turns this new
  // array only, and the Set then keeps the place of the last stored one.
  const names = records
    .list('userAchievements')
    .filter(({ definitionId }) => definitionId.startsWith(OF_LIFE_SIM) === isOfLifeSim)
    .flatMap(({ definitionId }) => getAchievementDef(definitionId)?.name ?? []);
  // Two devices may each have unlocked the same one.
  return names.length > 0 ? `已解锁成就：${listed([...new Set(names.reverse())], SHOWN_ACHIEVEMENTS, '个')}` : '';
}

/** The challenge that is underway, and what was ticked on its days. */
function underway(records: UserRecords) {
  // Taken off the object and called on its own, so `read` must not depend on `this`.
  const { read } = records;
  // Being active isn't enough: the instance also has to be the one that the user's data names as
  // the current one.
  const running = records
    .list('challengeInstances')
    .find(({ id, status }) => status === 'active' && id === read('challengeActiveInstanceId'));
  const definition = getChallengeDef(running?.definitionId ?? '');
  // Also null once the days of the challenge have run out, even if its status still says active.
  if (!running || !definition || hasEnded(running, definition, eveningDay(records.now))) return null;
  return { running, definition, days: read('challengeProgress')?.[running.id] ?? {} };
}

/** Those that have ended or were given up. */
function earlierChallenges(records: UserRecords, running?: ChallengeInstance): string {
  // Without `running`, an instance that is still marked active but has run out is told here, so it
  // doesn't vanish between the two lists. Deleted ones and those without a definition are skipped.
  const told = records.list('challengeInstances').flatMap((instance) => {
    const definition = getChallengeDef(instance.definitionId);
    if (!definition || instance.id === running?.id || instance.status === 'deleted') return [];
    const { totalDays } = statsOf(definition, instance, records.read('challengeProgress')?.[instance.id]);
    return [`${dayText(instance.startDate, records.today)}开始的${definition.name}做满 ${totalDays} 天`];
  });
  return told.length > 0 ? `以前的挑战：${listed(told.reverse(), SHOWN_EARLIER, '次')}` : '';
}

export const challenge: Area = {
  title: '挑战与成就',
  permission: 'challenge',
  tellsToday: true,

  /** The item ids and names of this list are what a challenge check-in by the model has to quote. */
  now(records) {
    // Hides the idea of `records.today` on purpose of this method: ticks, missed days and the
    // day's number all have to go by the same day.
    const today = eveningDay(records.now);
    const found = underway(records);
    const unlocked = achievements(records, false);
    // Without a current challenge there is no list of items, only what is past.
    if (!found) return [earlierChallenges(records), unlocked];
    const { running, definition, days } = found;
    const { name, items, durationDays } = definition;
    const { totalDays, maxStreak } = statsOf(definition, running, days);
    // Only a stored `true` is a tick; a missing day or item is not.
    const isDone = (id: string): boolean => days[today]?.[id] === true;
    // The index starts at 1, so on day 4 these are the three days from the start date on. Today is
    // left out, since it can still be completed.
    const before = Array.from({ length: getDayIndex(running, today) - 1 }, (_, n) => offsetDate(running.startDate, n));
    const missed = before.filter((day) => !isDayComplete(definition, days[day])).map((day) => dayText(day, today));
    // Counts every day with a tick for the item, also those on which other items were left open.
    const daysOf = (id: string): number => Object.values(days).filter((day) => day[id] === true).length;
    return [
      `进行中：${name}，${dayText(running.startDate, today)}开始，今天是第 ${getDayIndex(running, today)}/${durationDays} 天；全部做满的累计 ${totalDays} 天，最长连续 ${maxStreak} 天${missed.length > 0 ? `，没做满的有 ${listed(missed.reverse(), SHOWN_MISSED, '天')}` : ''}`,
      `今天完成 ${items.filter(({ id }) => isDone(id)).length}/${items.length} 项。清单（id:name:今天做了吗，共做到几天）：`,
      ...items.map((item) => `- ${item.id}:${item.name}:${isDone(item.id) ? '是' : '否'}，共 ${daysOf(item.id)} 天`),
      earlierChallenges(records, running),
      unlocked,
    ];
  },

  during(records, period) {
    // The empty object lets null be taken apart; both names are undefined then.
    const { definition, days } = underway(records) ?? {};
    // Only days that have an entry count as asked for, so the number told below is that of days
    // with a record, not the length of the period.
    const asked = Object.keys(days ?? {}).filter((day) => within(period, day));
    if (!definition || !days || asked.length === 0) return [];
    const counts = definition.items.map(({ id }) => asked.filter((day) => days[day]![id] === true).length);
    // For several days each item gets its number of days, say 2 of 3; for a single day that number
    // is 0 or 1 and becomes a cross or a tick.
    const told = definition.items.map(({ name }, place) =>
      asked.length > 1 ? `${name} ${counts[place]} 天` : name + (counts[place] ? '✓' : '✗'),
    );
    return [`${period.name}的挑战（记了 ${asked.length} 天）：${told.join('、')}`];
  },
};

/** How the numbers come about, in the words of the growth page. */
const HOW_IT_GROWS = `【人生养成】
用户的行动会变成五种属性的经验：力量（行动力、身体）、智慧（学习、思考）、阅历（经历、见识）、财富（理财自律）、从容（情绪、心态）。等级从 1 到 30，升到下一级要的经验 = 当前等级 × 10，30 级封顶。

什么行动涨什么（括号里是每天最多算几次）：完成任务（5）、写日记（1，写满 100 字智慧再加一点）涨智慧、阅历、从容；推进学习目标（3）涨智慧；挑战打卡（1）涨力量、阅历、从容；记账（5）涨财富；设好预算涨财富、从容；每日一省涨智慧、从容；记心情涨从容；运动涨力量、从容；记身体数据涨力量；写便利贴涨智慧、阅历。

成长力 = 50 + 平均进度 × 100 + 连续活跃天数（最多 10）× 2 + 行为种类（最多 5）× 3 − 懈怠扣分。平均进度是五种属性「近 7 天得到的经验 ÷ 升下一级要的经验」的平均值；连续 1、2、3 天及以上没有行动，扣 5、10、15。

用户问起来，就报出成长力，点出最强和最弱的一项。`;

/** Where the user did what brought experience. */
const TOOLS: Partial<Record<ActionType, DataArea>> = {
  'task-complete': 'tasks',
  diary: 'diary',
  'study-progress': 'study',
  'challenge-checkin': 'challenge',
  transaction: 'finance',
  'budget-category': 'finance',
  'monthly-positive': 'finance',
  'accounting-streak-7': 'finance',
  exercise: 'exercise',
  health: 'exercise',
  'sticky-note': 'stickynotes',
};

/**
 * The rule goes into the prompt along with the area, so its numbers have to be kept in step with
 * the code that grants experience.
 */
export const lifeSim: Area = {
  title: '人生养成',
  permission: 'lifesim',
  rule: HOW_IT_GROWS,

  now(records) {
    const { now } = records;
    // Every attribute is read from the result below without a check, so each needs an entry here.
    const stats = completeStats(records.read('lifeSimStats'));
    const events = records.list('lifeSimEvents');
    const attributes = ATTRS.map((attr) => {
      const { level, exp } = stats[attr];
      return `${ATTR_META[attr].label} Lv.${level}（${exp}/${expForNextLevel(level)}）`;
    });
    // Being allowed to see this area doesn't open the others: an event from accounting is named
    // only if 'finance' is allowed too. Actions that belong to no tool in the table pass.
    const mayBeTold = events.filter(({ actionType }) => {
      const tool = ownValue(TOOLS, actionType);
      return !tool || records.allows(tool);
    });
    // Picked after the filter, so events that may not be told don't use up the three places. The
    // growth force below still counts all events.
    const newest = newestBehaviours(mayBeTold, SHOWN_BEHAVIOURS, now).map((group) => {
      // An attribute that has no label is told by its key.
      const gains = gainsOf(group).map(
        ({ attribute, value }) => `${ownValue(ATTR_META, attribute)?.label ?? attribute}+${value}`,
      );
      return `${eventDay(group.items[0]!)} ${sourceLabel(group.actionType)}（${gains.join(' ')}）`;
    });
    // `slice` gives a copy, so `reverse` leaves the stored list alone and puts the last stored
    // milestone first.
    const milestones = records.list('lifeSimMilestones').slice(-SHOWN_MILESTONES).reverse();
    return [
      `成长力：${Math.round(growthForce({ stats, events }, now))}（连续活跃 ${activeRun(events, now)} 天，近 7 天有 ${behaviourVariety(events, now)} 种行动）`,
      `五维属性（等级，经验/升级所需）：${attributes.join('、')}`,
      newest.length > 0 && `最近成长事件：${newest.join('、')}`,
      milestones.length > 0 &&
        `最近里程碑：${milestones.map(({ title, unlockedAt }) => `${title}${unlockedAt ? `（${dayText(localDateStr(new Date(unlockedAt)), records.today)}）` : ''}`).join('、')}`,
      achievements(records, true),
    ];
  },

  during(records, period) {
    // Keyed by the name that is told, in the order in which the names first turn up.
    const sums = new Map<string, number>();
    for (const event of records.list('lifeSimEvents')) {
      // Events that aren't marked valid bring no experience and are left out of the sums.
      if (!event.valid || !within(period, eventDay(event))) continue;
      const name = ownValue(ATTR_META, event.attribute)?.label ?? event.attribute;
      // Two events of 3 and 5 for the same attribute end up as +8.
      sums.set(name, (sums.get(name) ?? 0) + event.value);
    }
    const told = [...sums].map(([name, sum]) => `${name}+${sum}`);
    return [told.length > 0 && `${period.name}涨的经验：${told.join('、')}`];
  },
};
