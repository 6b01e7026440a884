/*
 * Gathers the text from which the daily profile is written. Each source, from the settings and the
 * portrait so far to the memories and the areas of AREAS, becomes a titled section through one
 * shared Told, in the order of the array. Sections that come back empty are dropped, and with none
 * left the result is null. What remains is joined below a line with today's date, has its logins
 * hidden and is held to MAX_SOURCE.
 */
import { shiftDay } from '../../../base/data/shared/days';
import { cutText } from '../../../base/data/shared/text';
import { hideLogins } from '../../../shell/log/shared/logins';
import { MAX_PROFILE } from './daily-profile';
import type { Area } from './digest/area';
import { days } from './digest/areas/days';
import { diaries } from './digest/areas/diaries';
import { money } from './digest/areas/money';
import { projects, stickyNotes } from './digest/areas/notes';
import { study } from './digest/areas/study';
import { tasks } from './digest/areas/tasks';
import { ownLines, Told } from './digest/digest';
import { holdsLogin } from './digest/nearest';
import { memoryLine } from './digest/person';
import { brief } from './digest/telling';
import { selectMemoriesForContext } from './memories';
import { portraitOf } from './portrait';
import { userFactLines, userRuleLines } from './user-facts';
import type { UserRecords } from './user-records';

const MAX_SOURCE = 14_000; // characters
const DAYS_BEFORE = 90;
const DAYS_AHEAD = 30;
const MEMORIES = 18;
const NOTES = 10;
const MAX_NOTE = 50; // characters

/** What says something of the person: what these months hold of it, or how it stands now. */
const AREAS: readonly (readonly [Area, 'during' | 'now'])[] = [
  [diaries, 'during'],
  [tasks, 'during'],
  [money, 'during'],
  [days, 'during'],
  [study, 'now'],
  [{ ...stickyNotes, now: noteLines }, 'now'],
  [projects, 'now'],
];

/** What the profile is written from; null when there is nothing to tell. */
export function dailyProfileSource(records: UserRecords): string | null {
  const { user, read, today, now } = records;
  const name = '这几个月';
  // With today at 2026-03-07 this runs from 2025-12-07 to 2026-04-06.
  const months = { from: shiftDay(today, -DAYS_BEFORE), to: shiftDay(today, DAYS_AHEAD), name, title: name };
  const memories = (): string[] =>
    selectMemoriesForContext(records.list('aiMemories'), 'neutral', MEMORIES).map((memory) =>
      memoryLine(memory, now.getTime()).trim(),
    );
  const told = new Told();
  // An area that names a permission is told only when the user allows it; one without a permission
  // goes along regardless.
  const sections = [
    told.part('用户资料', [() => userFactLines(user, read)]),
    told.part('用户相处偏好', [() => userRuleLines(user)]),
    told.part('已有画像', [() => [brief(portraitOf(records), MAX_PROFILE)]]),
    told.part('记忆银行', [memories]),
    ...AREAS.filter(([{ permission }]) => !permission || records.allows(permission)).map(([area, tell]) =>
      told.part(area.title, [() => ownLines(records, (of) => area[tell]?.(of, months))]),
    ),
    told.part('每日一省画像摘要', [() => [records.list('dailyReflectionSummaries').at(-1)?.summary]]),
  ].filter((lines) => lines.length > 0);
  // Checked before the opening is added, since the date alone would make the text look as if there
  // were something to tell.
  if (sections.length === 0) return null;
  const opening = `今天是 ${today}。以下是用于每日更新用户画像的本地记录摘要。`;
  // Logins are hidden before the cut: one that the limit had split might no longer be recognised.
  return cutText(hideLogins([opening, ...sections.map((lines) => lines.join('\n'))].join('\n\n')), MAX_SOURCE);
}

/** The newest ones. A login says nothing of the person. */
function noteLines(records: UserRecords): string[] {
  // The filter gives a new array, so the sort leaves the stored list as it is. It also comes
  // before the slice, so that notes with a login take none of the ten places.
  return records
    .list('stickynotes')
    .filter((note) => !holdsLogin(note))
    .sort((a, b) => b.updatedAt - a.updatedAt)
    .slice(0, NOTES)
    .map(({ title, content }) => brief(`${title} ${content}`, MAX_NOTE));
}
