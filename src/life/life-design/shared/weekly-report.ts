import { addDays, localDateStr, mondayOf, tsToLocalDate } from '../../../base/data/shared/dates';
import { shiftDay } from '../../../base/data/shared/days';
import { cutText } from '../../../base/data/shared/text';
import { periodParts } from '../../../chat/context/shared/digest/digest';
import { holdsLogin } from '../../../chat/context/shared/digest/nearest';
import { periodOf } from '../../../chat/context/shared/digest/periods';
import { weekDay } from '../../../chat/context/shared/digest/telling';
import type { UserRecords } from '../../../chat/context/shared/user-records';
import type { DataArea, Day } from '../../../shell/store/shared/records';

/** Monday's first moment and Sunday's last. */
export interface Week {
  start: Date;
  end: Date;
}

export function getWeekRange(now: Date = new Date()): Week {
  const start = mondayOf(now);
  return { start, end: new Date(addDays(start, 7).getTime() - 1) };
}

const REQUEST = `请根据下面的记录写一份周报，200 到 400 字，像平时说话一样分几段写，不用标题。

- 先说这一周最值得记住的一两件事，再说和前一周比有什么变化，最后给接下来几天一条做得到的建议。
- 没有给出前一周的数字，就不比。房租、工资这样每月一次的，不算省下来或多花了。
- 只写记录里有的。没有记录的方面一个字也不提，也别说「没有记录」。
- 这里只能写，不能动任何记录：不说「我帮你挪到今天」这类做不到的话。`;

const NOTE_LENGTH = 50;
const COMPARED = ['任务', '记账', '学习', '身体数据'];

/** How the same days of the week before went, in a line for each area: without it models make up what has changed. */
function weekBefore(records: UserRecords, from: Day, to: Day): string[] {
  const last = to < records.today ? to : records.today;
  return periodParts(records, periodOf(shiftDay(from, -7), shiftDay(last, -7), records.today))
    .filter(({ title }) => COMPARED.includes(title))
    .flatMap(({ lines }) => lines.slice(0, 1));
}

/** What the model writes the report of a week from; null when there is nothing to tell. Only what it may read. */
export function weeklyReportRequest(records: UserRecords, { start, end }: Week): string | null {
  const [from, to] = [localDateStr(start), localDateStr(end)];
  const holds = (day: Day): boolean => from <= day && day <= to;
  const period = periodOf(from, to, records.today);
  // "本周没有…" is an answer for who asks, and no part of a report.
  const areas = periodParts(records, period).filter(({ lines }) => !lines[0]!.startsWith(`${period.name}没有`));
  const isDiary = ({ title }: { title: string }): boolean => title === '日记';
  const list = (area: DataArea | null, texts: readonly string[]): string[] =>
    !area || records.allows(area) ? texts.map((text) => `- ${text}`) : [];
  const noteLines = records
    .list('stickynotes')
    .filter(({ createdAt }) => holds(tsToLocalDate(createdAt)))
    .filter((note) => !holdsLogin(note))
    .map(({ title, content }) => title || cutText(content, NOTE_LENGTH));
  const memories = records.list('aiMemories').filter(({ created_at }) => holds(tsToLocalDate(created_at)));
  const parts = [
    {
      title: '记在心里的事',
      lines: list(
        null,
        memories.map(({ content }) => content),
      ),
    },
    ...areas.filter(isDiary),
    ...areas.filter((area) => !isDiary(area)),
    { title: '新写的便利贴', lines: list('stickynotes', noteLines) },
  ].filter(({ lines }) => lines.length > 0);
  if (parts.length === 0) return null;
  const before = { title: '前一周的同样几天，只用来比较', lines: weekBefore(records, from, to) };
  return [
    `${REQUEST}\n\n今天是 ${weekDay(records.today, records.today)}。\n\n=== ${period.title} ===`,
    ...[...parts, ...(before.lines.length > 0 ? [before] : [])].map(
      ({ title, lines }) => `【${title}】\n${lines.join('\n')}`,
    ),
  ].join('\n\n');
}
