import { addDays, localDateStr, mondayOf } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';
import type { UserRecords } from '../../../chat/context/shared/user-records';
import type { DataArea, Ms, TransactionRecord } from '../../../shell/store/shared/records';
import { moneyOf } from '../../accounting/shared/money';
import { plainYuan } from '../../accounting/shared/transactions';
import { isPetDiary } from '../../memo/shared/diaries';
import { dayDone } from '../../memo/shared/tasks';

/** Monday's first moment and Sunday's last. */
interface Week {
  start: Date;
  end: Date;
}

export function getWeekRange(now: Date = new Date()): Week {
  const start = mondayOf(now);
  return { start, end: new Date(addDays(start, 7).getTime() - 1) };
}

const isInWeek = (time: Ms | undefined, { start, end }: Week): boolean =>
  time !== undefined && start.getTime() <= time && time <= end.getTime();

/** As the model reads it: "3/3 - 3/9". */
function weekLabel({ start, end }: Week): string {
  return [start, end].map((date) => `${date.getMonth() + 1}/${date.getDate()}`).join(' - ');
}

const REQUEST = `以下是用户本周所有数据，请生成一份简洁的周报总结（200-400字），包含：
1. 本周概览
2. 财务分析（收支结构、消费建议）
3. 任务/备忘录回顾
4. 便利贴灵感提炼
5. 下周建议`;

/** Of a note without a title. */
const NOTE_LENGTH = 50;
/** A zero would be told as one. */
const UNSEEN = '用户没有让你看，周报里不用提，也别当成没有';

/** What the model writes the week's report from; null for a week without bill, diary and note. Only what it may read. */
export function weeklyReportRequest(records: UserRecords): string | null {
  const week = getWeekRange(records.now);
  const [monday, sunday] = [localDateStr(week.start), localDateStr(week.end)];
  const holds = (day: string): boolean => monday <= day && day <= sunday;
  const bills = records.allows('finance') ? records.list('transactions').filter(({ date }) => holds(date)) : [];
  const diaries = records.allows('diary') ? records.list('diaries').filter((diary) => !isPetDiary(diary)) : [];
  const written = diaries.filter(({ timestamp }) => isInWeek(timestamp, week)).length;
  const tasks = records.allows('tasks') ? records.list('tasks') : [];
  const notes = records.allows('stickynotes')
    ? records.list('stickynotes').filter(({ createdAt }) => isInWeek(createdAt, week))
    : [];
  if (bills.length === 0 && written === 0 && notes.length === 0) return null;

  const open = tasks.filter(({ completed }) => !completed);
  const seen = (area: DataArea, name: string, lines: string[]): string[] =>
    records.allows(area) ? lines : [`${name}：${UNSEEN}`];
  return [
    REQUEST,
    '',
    `=== 本周数据汇总（${weekLabel(week)}）===`,
    '',
    '【记账】',
    ...seen('finance', '收支', moneyLines(bills)),
    '',
    '【备忘录】',
    ...seen('diary', '日记', [`日记 ${written} 篇`]),
    ...seen('tasks', '任务', [
      `任务：${tasks.filter((task) => holds(dayDone(task))).length} 已完成 / ${open.length} 待完成`,
      ...(open.length > 0 ? [`待完成：${open.map(({ text }) => `「${text}」，`).join('')}`] : []),
    ]),
    '',
    '【便利贴】',
    ...seen('stickynotes', '便利贴', [
      `新增 ${notes.length} 张便利贴`,
      ...notes.map(({ title, content }) => `- ${title || cutText(content, NOTE_LENGTH)}`),
    ]),
  ].join('\n');
}

function moneyLines(bills: readonly TransactionRecord[]): string[] {
  const { income, expense, expenses } = moneyOf(bills);
  const sums = expenses.map(({ category, sum }) => `${category} ${plainYuan(sum)}，`);
  const total = `总收入：${plainYuan(income)} | 总支出：${plainYuan(expense)} | 结余：${plainYuan(income - expense)}`;
  return bills.length > 0 ? [total, `支出分类：${sums.join('')}`] : [total];
}
