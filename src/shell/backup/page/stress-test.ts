// Fills the running main window with plausible records, to try lists and views under load. No page loads this script:
// add it from the console, `document.head.append(Object.assign(document.createElement('script'), { src: 'stress-test.js' }))`.
import { addDays, DAY_MS, localDateStr } from '../../../base/data/shared/dates';
import { randomText } from '../../../base/data/shared/ids';
import { twoDigits } from '../../../base/data/shared/numbers';
import type { StoreApi } from '../../store/page/api';
import type { DiaryRecord, StickyFolder, StickyNote, TaskRecord, TransactionRecord } from '../../store/shared/records';
import * as texts from './stress-texts';

// The window's own: a second one would not share its cache.
const { Store } = globalThis as unknown as { Store: StoreApi };

/** Both bounds included. */
const between = (min: number, max: number): number => min + Math.floor(Math.random() * (max - min + 1));
/**
 * An empty list gives index 0 and so undefined, which the `!` hides from the type check: callers
 * must pass at least one entry.
 */
const pick = <T>(list: readonly T[]): T => list[between(0, list.length - 1)]!;
const chance = (probability: number): boolean => Math.random() < probability;
const times = <T>(count: number, make: () => T): T[] => Array.from({ length: count }, make);
const newestFirst = (a: { timestamp: number }, b: { timestamp: number }): number => b.timestamp - a.timestamp;
/**
 * Records of one batch can share the millisecond, so the random parts have to keep their ids
 * apart.
 */
const id = (prefix: string): string => `${prefix}_${Date.now()}_${randomText(6)}_${between(0, 9999)}`;
const day = (daysAhead: number): string => localDateStr(addDays(new Date(), daysAhead));
const clock = (): string => [between(6, 22), between(0, 59)].map(twoDigits).join(':');

/**
 * Texts are taken in turn, dates at random from today back to 180 days ago. A pair of date and
 * text that exists already, stored or just made, is skipped and not drawn again, so fewer than
 * `count` records may be added.
 */
function stressMemos(count: number): void {
  const stored = Store.load('diaries', []);
  const known = new Set(stored.map(({ date, content }) => date + content));
  const added: DiaryRecord[] = [];
  for (let i = 0; i < count; i++) {
    const date = day(-between(0, 180));
    const content = texts.DIARIES[i % texts.DIARIES.length]!;
    if (known.has(date + content)) continue;
    known.add(date + content);
    added.push({ id: id('diary'), date, content, timestamp: Date.parse(date) + between(0, DAY_MS) });
  }
  // The spread makes a new array, so sorting leaves the list that the store handed out untouched.
  const all = [...stored, ...added].sort(newestFirst);
  void Store.save('diaries', all);
  console.log(`日记: ${all.length} 条（新增 ${added.length} 条）`);
}

function task(): TaskRecord {
  // Drawn once, since two fields hang on it: a finished task gets a completedAt and no dueDate, an
  // open one the reverse.
  const completed = chance(0.3);
  const createdAt = Date.now() - between(0, 30 * DAY_MS);
  // About half of the dates lie 0 to 29 days ahead, the others 0 to 14 days back, so overdue open
  // tasks occur as well.
  const due = chance(0.5) ? day(between(0, 29)) : day(-between(0, 14));
  return {
    id: id('task'),
    text: pick(texts.TASKS),
    completed,
    period: pick(['daily', 'weekly', 'monthly', 'yearly']),
    dueDate: completed ? null : due,
    time: chance(0.4) ? clock() : null,
    createdAt,
    completedAt: completed ? createdAt + between(3_600_000, DAY_MS) : null,
  } as TaskRecord;
}

function stressTasks(count: number): void {
  const all = [...Store.load('tasks', []), ...times(count, task)];
  void Store.save('tasks', all);
  // The finished ones are not counted: 0.3 repeats the chance in task(), so 500 new tasks show 150
  // whatever was drawn.
  console.log(`待办任务: ${all.length} 个（新增 ${count} 个，${Math.round(count * 0.3)} 个已完成）`);
}

function transaction(): TransactionRecord {
  // Type, category and amount must all follow this one draw: an income takes its category from
  // INCOMES and an amount from 500 to 20,000.
  const isExpense = chance(0.7);
  return {
    id: id('txn'),
    type: isExpense ? 'expense' : 'income',
    category: pick(isExpense ? texts.EXPENSES : texts.INCOMES),
    amount: isExpense ? between(5, 2000) : between(500, 20_000),
    date: day(-between(0, 180)),
    note: pick(texts.NOTES),
    timestamp: Date.now() - between(0, 180 * DAY_MS),
  };
}

function stressTransactions(count: number): void {
  const all = [...Store.load('transactions', []), ...times(count, transaction)].sort(newestFirst);
  void Store.save('transactions', all);
  const [income, expense] = [0.3, 0.7].map((share) => Math.round(count * share));
  console.log(`记账: ${all.length} 条（新增 ${count} 条，收入 ${income} 条/支出 ${expense} 条）`);
}

/**
 * Keeps the user's folders if there are any. The result is never empty, which pick() in
 * stressStickies relies on.
 */
function foldersForStickies(): StickyFolder[] {
  const stored = Store.load('stickyFolders', []);
  if (stored.length > 0) return stored;
  const now = Date.now();
  const folders = ['工作', '生活', '学习'].map((name, index) => {
    // The three share `now`, so the letter alone tells their ids apart. A fourth name needs a
    // fourth letter, or its id ends in "undefined".
    return { id: `folder_${now}_${'abc'[index]}`, name, order: index + 1, createdAt: now };
  });
  void Store.save('stickyFolders', folders);
  console.log('自动创建便利贴文件夹: 工作 / 生活 / 学习');
  return folders;
}

function stressStickies(count: number): void {
  const folders = foldersForStickies();
  const notes = times(count, () => {
    const createdAt = Date.now() - between(0, 90 * DAY_MS);
    return {
      id: id('sticky'),
      title: pick(texts.STICKY_TITLES),
      content: pick(texts.STICKIES),
      color: pick(texts.COLORS),
      folderId: chance(0.8) ? pick(folders).id : null,
      createdAt,
      updatedAt: createdAt + between(0, 30 * DAY_MS),
    } as StickyNote;
  });
  const all = [...Store.load('stickynotes', []), ...notes];
  void Store.save('stickynotes', all);
  console.log(`便利贴: ${all.length} 个（新增 ${count} 个）`);
}

/**
 * The default of 1000 asks for 1000 diaries and transactions, 500 tasks and 200 stickies. Halves
 * and fifths are rounded down: 4 makes 2 tasks and no stickies, though folders may still be
 * created.
 */
function stressAll(count = 1000): void {
  console.log(`===== 开始生成压力测试数据（每类 ${count} 条）=====`);
  console.time('stressAll');
  stressMemos(count);
  stressTransactions(count);
  stressTasks(Math.floor(count / 2));
  stressStickies(Math.floor(count / 5));
  console.timeEnd('stressAll');
  console.log('===== 生成完成，请手动切换模块测试流畅度 =====');
  console.log('刷新页面后数据仍保留，如需清除请调用 stressClear()');
}

/** Empties the lists, the user's own records included. */
function stressClear(): void {
  // The folders go too, so the next stressStickies() creates its three again.
  for (const key of ['diaries', 'tasks', 'transactions', 'stickynotes', 'stickyFolders'] as const)
    void Store.save(key, []);
  console.log('已清除所有测试数据，刷新页面生效');
}

// Functions of a module can't be reached from the console, so they are put on the global object.
Object.assign(globalThis, { stressMemos, stressTasks, stressTransactions, stressStickies, stressAll, stressClear });
console.log('Lorwen压力测试脚本已加载');
console.log(
  '可用: stressMemos(n) | stressTransactions(n) | stressTasks(n) | stressStickies(n) | stressAll(n) | stressClear()',
);
