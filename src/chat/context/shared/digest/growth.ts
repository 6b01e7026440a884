/*
 * Renders the user's challenge, body measurements and life-sim growth as Chinese text blocks, each
 * a single string of lines under a heading in 【】. The three exported functions don't call each
 * other; they read what they need from the UserRecords passed in and change nothing there. A
 * challenge or body block with nothing to report is an empty string, while the life-sim block
 * comes out even with no events, milestones or achievements.
 */
import { localDayAndTime } from '../../../../base/data/shared/dates';
import { ownValue } from '../../../../base/data/shared/objects';
import { compareText } from '../../../../base/data/shared/text';
import { calcBMI, readBodyStats } from '../../../../life/body/shared/body';
import { getAchievementDef } from '../../../../life/growth/shared/achievement-definitions';
import { ATTR_META, ATTRS, completeStats, expForNextLevel } from '../../../../life/growth/shared/attributes';
import { getChallengeDef } from '../../../../life/growth/shared/challenge-definitions';
import { hasEnded, statsOf } from '../../../../life/growth/shared/challenge-progress';
import { activeRun, behaviourVariety, growthForce } from '../../../../life/growth/shared/momentum';
import type { BodyRecord, GrowthEvent } from '../../../../shell/store/shared/records';
import type { UserRecords } from '../user-records';

/**
 * The closing notice in bodyData spells this number out as 7, and the events heading in lifeSim
 * does the same with 5, so constant and wording have to change together.
 */
const SHOWN_RECORDS = 7;
const SHOWN_EVENTS = 5;
const SHOWN_MILESTONES = 5;

/**
 * An unlocked id that has no definition is dropped, because flatMap turns the empty array into no
 * entry at all.
 */
const achievementNames = (records: UserRecords): { id: string; name: string }[] =>
  records.list('userAchievements').flatMap(({ definitionId }) => getAchievementDef(definitionId) ?? []);

/** The item ids and names of this list are what a challenge check-in by the model has to quote. */
export function challenge(records: UserRecords): string {
  const { read, today } = records;
  // Both must agree: the instance has to be active and be the one the stored active id points to.
  // An active instance under another id is passed over.
  const running = records
    .list('challengeInstances')
    .find(({ id, status }) => status === 'active' && id === read('challengeActiveInstanceId'));
  const definition = getChallengeDef(running?.definitionId ?? '');
  if (!running || !definition || hasEnded(running, definition, today)) return '';
  // Stays undefined when this run has no progress stored yet. isDone then answers false for each
  // item, and the block still lists all the tasks.
  const days = read('challengeProgress')?.[running.id];
  const { totalDays, maxStreak } = statsOf(definition, running, days);
  const isDone = (id: string): boolean => days?.[today]?.[id] === true;
  const { name, items } = definition;
  const unlocked = achievementNames(records).map((achievement) => achievement.name);
  return [
    '【挑战与成就】',
    `进行中：${name}（累计 ${totalDays} 天 / 最长连续 ${maxStreak} 天）`,
    `今日进度：${items.filter(({ id }) => isDone(id)).length}/${items.length} 项完成`,
    '任务清单（id:name:已完成？）：',
    ...items.map((item) => `- ${item.id}:${item.name}:${isDone(item.id) ? '是' : '否'}`),
    ...(unlocked.length > 0 ? [`已解锁成就：${unlocked.join('、')}`] : []),
  ].join('\n');
}

export function bodyData({ read }: UserRecords): string {
  const { heightCm, records } = readBodyStats(read('bodyStats'));
  if (records.length === 0) return '';
  // Sorts a copy, so the stored array keeps its order. The swapped arguments put the latest date
  // first, and a missing date is compared as an empty string.
  const newest = [...records].sort((a, b) => compareText(b.date ?? '', a.date ?? '')).slice(0, SHOWN_RECORDS);
  return [
    '【身体数据】',
    ...(heightCm ? [`身高：${heightCm} cm`] : []),
    ...newest.flatMap((record) => bodyLine(record, heightCm)),
    ...(records.length > SHOWN_RECORDS ? ['仅展示最近 7 条记录。'] : []),
  ].join('\n');
}

function bodyLine({ date, weight, bodyFat, muscle, waist }: BodyRecord, heightCm: number | null | undefined): string[] {
  // The null checks keep a measured 0 but drop missing values, which leave false behind for the
  // filter. BMI appears only when calcBMI gives a truthy result for this weight and the shared
  // height.
  const parts = [
    weight != null && `体重 ${weight}kg`,
    bodyFat != null && `体脂率 ${bodyFat}%`,
    muscle != null && `肌肉量 ${muscle}kg`,
    waist != null && `腰围 ${waist}cm`,
    calcBMI(weight, heightCm) && `BMI ${calcBMI(weight, heightCm)}`,
  ].filter(Boolean);
  // An array rather than a string, so that a record without any measurement adds no line in the
  // flatMap of bodyData.
  return parts.length > 0 ? [`${date}：${parts.join(' · ')}`] : [];
}

export function lifeSim(records: UserRecords): string {
  const { now } = records;
  const stats = completeStats(records.read('lifeSimStats'));
  const events = records.list('lifeSimEvents');
  // Invalid events go first, so they don't use up the five places. The end of the list counts as
  // newest: of valid events 1 to 7 this gives 7, 6, 5, 4, 3. The force, run and variety figures
  // below get the unfiltered list.
  const newest = events
    .filter(({ valid }) => valid)
    .slice(-SHOWN_EVENTS)
    .reverse();
  const milestones = records.list('lifeSimMilestones').slice(-SHOWN_MILESTONES);
  // Only ids starting with "ls-" belong in this block; challenge lists the unlocked achievements
  // without that filter.
  const unlocked = achievementNames(records).filter(({ id }) => id.startsWith('ls-'));
  const force = Math.round(growthForce({ stats, events }, now));
  return [
    '【人生养成】',
    `成长力：${force}（连续活跃 ${activeRun(events, now)} 天，近7天行为类型 ${behaviourVariety(events, now)} 种）`,
    '五维属性（等级 经验/升级所需）：',
    ...ATTRS.map((attr) => {
      const { level, exp } = stats[attr];
      return `- ${ATTR_META[attr].label}：Lv.${level}（${exp}/${expForNextLevel(level)}）`;
    }),
    ...(newest.length > 0 ? ['最近成长事件（最多5条）：', ...newest.map(eventLine)] : []),
    ...(milestones.length > 0 ? [`最近里程碑：${milestones.map(({ title }) => title).join('、')}`] : []),
    ...(unlocked.length > 0 ? [`已解锁人生养成成就：${unlocked.map(({ name }) => name).join('、')}`] : []),
  ].join('\n');
}

function eventLine({ timestamp, actionType, attribute, value }: GrowthEvent): string {
  const time = new Date(timestamp);
  // An attribute without an entry in ATTR_META is shown under its raw stored key.
  const label = ownValue(ATTR_META, attribute)?.label ?? attribute;
  return `- ${localDayAndTime(time)} ${actionType} → ${label} +${value}`;
}
