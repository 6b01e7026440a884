/*
 * Plans daily check-ins, ticks in the running challenge and mood records. Each plan settles the
 * day and the items with the time of the proposal, and refuses what is in the future or already
 * ticked. The deeds then use those fixed values and write through the calendar or the challenge
 * store. Check-ins, with or without a mood, share one path that celebrates once the data is kept.
 */
import { eveningDay, localDateStr } from '../../../../base/data/shared/dates';
import { isRecord } from '../../../../base/data/shared/objects';
import { checkInDay } from '../../../../life/calendar/shared/check-ins';
import { MOOD_KEYS, moodName, moodOfDay, normalizeMood } from '../../../../life/calendar/shared/moods';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { keeping } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { Day, MoodKey } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { dayOf, Refusal, saidIn, textOf, trimmedText, Unclear } from '../../shared/fields';
import { type ActionKind, before, spoken } from './kind';

const MAX_ITEMS = 5;

/** What people and models also call the moods. */
const MOOD_WORDS: Record<MoodKey, readonly string[]> = {
  happy: ['开心'],
  sad: ['难过', '伤心'],
  angry: ['生气', '恼火'],
  fear: ['害怕', '担心'],
  surprised: ['意外', '吃惊'],
  disgusted: ['反感', '嫌弃'],
  anxious: ['紧张'],
  lonely: ['寂寞'],
  jealous: ['羡慕'],
  guilty: ['内疚'],
  expectant: ['期盼'],
  calm: ['安宁', '放松'],
  bored: ['乏味'],
  confused: ['迷茫', '犹豫'],
  positive: ['积极'],
  negative: ['消极'],
  love: ['喜爱'],
  grateful: ['感谢'],
  ashamed: ['羞愧', '尴尬'],
};

function moodOf(said: unknown): MoodKey {
  const word = saidIn(said).toLowerCase();
  // normalizeMood has the first say, and the word lists above serve what it doesn't know. There a
  // word must match a whole entry: "担心" gives fear, but a longer sentence around it doesn't.
  const key = normalizeMood(word) ?? MOOD_KEYS.find((mood) => MOOD_WORDS[mood].includes(word));
  if (!key) throw new Unclear('没听懂这是什么心情');
  return key;
}

/** After midnight "today" may still mean the evening, as on the home page. */
function reachedDay(date: unknown, now: Date): Day {
  const day = dayOf(date, now);
  const today = localDateStr(now);
  // Days are written as YYYY-MM-DD, so comparing them as text follows the calendar.
  if (day > today) throw new Refusal('还没到那一天');
  // Just the current date may be shifted by checkInDay; an earlier day that was named stays as it
  // is.
  return day === today ? checkInDay(Store.load('checkInData', {}), Store.load('moodRecords') ?? [], now) : day;
}

function calendar(): NonNullable<typeof modules.CalendarMood> {
  if (!modules.CalendarMood) throw new Refusal('日历还没准备好');
  return modules.CalendarMood;
}

/** As on the calendar's own button, with the day's mood or without. */
function checkIn(day: Day, mood: MoodKey | null): void {
  // Inside this function checkIn is the calendar's own method, which hides the outer name, so the
  // call below isn't a recursion.
  const { save, checkIn } = calendar();
  const { answer: streak, kept } = keeping(() => (mood ? save(day, mood) : checkIn(day)));
  // Waits for the result of the saving, so a check-in that wasn't kept isn't celebrated.
  void kept.then((isKept) => isKept && modules.CalendarInstance?.celebrateCheckin(mood, streak));
}

/** The running challenge and its items that the action ticks. */
function challengeItems({ date, tasks }: ChatAction, now: Date) {
  const challenge = modules.ChallengeStore?.getActiveInstance();
  const definition = challenge && modules.ChallengeDefinitions?.getChallengeDef(challenge.definitionId);
  if (!definition) throw new Refusal('没有正在进行的挑战');
  const today = eveningDay(now);
  // After midnight the evening's day and the calendar date can differ, and either is accepted. The
  // ticks are recorded under the evening's day in both cases.
  if (![today, localDateStr(now)].includes(dayOf(date, now))) throw new Refusal('挑战只能打今天的卡');
  if (!Array.isArray(tasks) || tasks.length === 0 || tasks.length > MAX_ITEMS)
    throw new Refusal(`一次能打 1 到 ${MAX_ITEMS} 项`);
  const named = tasks.map((task) => {
    // A bare entry such as "跑步" is tried both as an id and as a name.
    const { taskId, taskName } = isRecord(task) ? task : { taskId: task, taskName: task };
    const item = definition.items.find(({ id, name }) => id === taskId || name === taskName);
    return { item, word: trimmedText(taskName ?? taskId) };
  });
  // Naming an item twice ticks it once. With ["跑步", "跑步", "游泳"] and a challenge that has just
  // "跑步", one item remains and "游泳" goes to leftOut.
  const meant = [...new Set(named.flatMap(({ item }) => item ?? []))];
  if (meant.length === 0) throw new Refusal('挑战里没有这一项');
  const done = modules.ChallengeStore!.getDailyState(challenge.id, today) ?? {};
  // Items already done today are skipped and reported, and the action is refused only when nothing
  // else remains.
  const items = meant.filter(({ id }) => !done[id]);
  if (items.length === 0) throw new Refusal('今天已经打过卡了');
  const leftOut = [
    ...named.filter(({ item }) => !item).map(({ word }) => `挑战里没有「${word}」`),
    ...meant.filter(({ id }) => done[id]).map(({ name }) => `「${name}」今天已经打过卡了`),
  ];
  return { challenge, items, today, leftOut };
}

export const checkInKinds = {
  check_in: {
    label: '打卡',
    fields: 'date（YYYY-MM-DD，不写就是今天）',
    plan({ date }, now) {
      const day = reachedDay(date, now);
      // Asked about the day after the shift in reachedDay, so the refusal concerns the day that
      // would really be written.
      if (Store.load('checkInData')?.[day]) throw new Refusal('这天已经打过卡了');
      return {
        line: `${spoken(day, now)}打卡`,
        act: () => checkIn(day, null),
      };
    },
  },
  check_in_challenge: {
    label: '挑战打卡',
    needs: 'challenge',
    fields:
      'date（只能是今天）、tasks（如 [{"taskId":"…","taskName":"…"}]，照抄【挑战与成就】里的任务清单，不要编）。用户说今天已经做完了某一项才用；计划、打算、明天、昨天都不算，来问建议（练什么、怎么练）也不算；一次最多 5 项',
    plan(action, now) {
      const { challenge, items, today, leftOut } = challengeItems(action, now);
      return {
        line: `今天挑战打卡 · ${items.map(({ name }) => `「${name}」`).join('、')}`,
        leftOut,
        act() {
          for (const { id } of items)
            modules.ChallengeStore!.recordItemEvent(challenge.id, id, 'complete', 'ai', today);
          // Comes after all the ticks, so that achievements are judged on the complete set.
          modules.ChallengeStore!.checkAchievements(challenge.id);
          followUp(() => modules.ChallengeModule?.renderDetail(challenge.id));
        },
      };
    },
  },
  record_mood: {
    label: '记录心情',
    fields: `mood（${MOOD_KEYS.map((key) => `${key} ${moodName(key)}`).join('、')}）、date（选填）`,
    plan({ date, mood }, now) {
      const key = moodOf(mood);
      const day = reachedDay(date, now);
      const old = moodOfDay(Store.load('moodRecords') ?? [], day);
      // The earlier mood is mentioned only where it differs from the new one.
      return {
        details: old && old !== key ? [before(moodName(old))] : [],
        line: `${spoken(day, now)} · 心情「${key === mood ? moodName(key) : textOf(mood)}」`,
        // For the current evening or later the mood is also a check-in, with its celebration. For
        // an earlier day just the mood is saved, so filling in the past makes no check-in through
        // this path.
        act: () => (day >= eveningDay(now) ? checkIn(day, key) : void calendar().saveMood(day, key)),
      };
    },
  },
} satisfies Record<string, ActionKind>;
