/*
 * Tells the user's own diaries, leaving out those of the pet. `diariesOf` sorts them latest first,
 * and the other steps build on that: the newest are told at some length, older ones by their
 * opening words, and whatever is cut off is the earliest. Where no question is asked for certain
 * words, the text goes through `opened`.
 */
import { clamp } from '../../../../../base/data/shared/numbers';
import { compareText } from '../../../../../base/data/shared/text';
import { moodName, moodOfDay } from '../../../../../life/calendar/shared/moods';
import { isPetDiary } from '../../../../../life/memo/shared/diaries';
import { hideLogins } from '../../../../../shell/log/shared/logins';
import type { DiaryRecord } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import { type Area, searchable, within } from '../area';
import { brief, dayText, fullDay } from '../telling';

const SHOWN = 3;
/** Of the ones before these, how they begin. */
const NAMED = 7;
const CHARS_OF_NAMED = 16;
/**
 * Keeps the share of each at 75 characters or more.
 */
const MOST_OF_PERIOD = 20;
const CHARS = 200;
/** All diaries of a period share this room; a single one isn't cut before it is full. */
const CHARS_OF_PERIOD = 1500;

/** Who asks for a login gets it with what is near the question. */
const opened = (content: string, length: number): string => hideLogins(brief(content, length));

/** The latest day first. */
const diariesOf = (records: UserRecords): DiaryRecord[] =>
  records
    .list('diaries')
    .filter((diary) => !isPetDiary(diary))
    .sort((a, b) => compareText(b.date, a.date));

/**
 * The mood comes from the mood records of that day, not from the diary. Without a mood or an `ai`
 * mark, the brackets are left out as well.
 */
function told(records: UserRecords, { date, ai }: DiaryRecord, text: string): string {
  const mood = moodOfDay(records.list('moodRecords'), date);
  const remarks = [mood && `心情${moodName(mood)}`, ai && 'Lorwen代记'].filter(Boolean).join('，');
  return `${fullDay(date, records.today)}日记${remarks && `（${remarks}）`}：${text}`;
}

export const diaries: Area = {
  title: '日记',
  permission: 'diary',

  now(records) {
    const all = diariesOf(records);
    const first = all.at(-1);
    const opening = ({ date, content }: DiaryRecord): string =>
      `${dayText(date, records.today)} ${opened(content, CHARS_OF_NAMED)}`;
    // The fourth to the tenth newest.
    const earlier = all.slice(SHOWN, SHOWN + NAMED).map(opening);
    return [
      first && `共 ${all.length} 篇，第一篇（${opening(first)}），最近的：`,
      ...all.slice(0, SHOWN).map((diary) => told(records, diary, opened(diary.content, CHARS))),
      earlier.length > 0 && `再往前，只列开头：${earlier.join('；')}`,
    ];
  },

  during(records, period) {
    if (period.from > records.today) return [];
    const all = diariesOf(records).filter(({ date }) => within(period, date));
    const shown = all.slice(0, MOST_OF_PERIOD);
    // One diary gets all 1500 characters, five get 300 each, twenty get 75. The lower limit of 60
    // would matter only for more than 25. With none, the division gives Infinity, which is clamped
    // and then not used.
    const room = clamp(Math.floor(CHARS_OF_PERIOD / shown.length), 60, CHARS_OF_PERIOD);
    // A single diary needs no line with the count, as its own line names the day.
    return [
      all.length === 0 ? `${period.name}没有写日记` : all.length > 1 && `${period.name}写了 ${all.length} 篇日记`,
      ...shown.map((diary) => told(records, diary, opened(diary.content, room))),
      all.length > shown.length && `${period.name}还有 ${all.length - shown.length} 篇更早的日记`,
    ];
  },

  // Of diaries with the same words the first is told, which is the latest in this order.
  byWords: (records) =>
    searchable(
      diariesOf(records),
      ({ content }) => content,
      ([diary], excerpt) => told(records, diary!, excerpt),
    ),
};
