/*
 * Checks searching from the stored records to the finished rows and previews, and on their own the
 * excerpt, the marking of matches and the query history. Most searches run against `RECORDS`, or
 * against `NOTHING` with one kind filled in, and compare ids or texts in the order shown. `find`
 * and `ids` build a new `RecordSearch` for each call, so no test leans on what another has read.
 */
import { expect, test } from 'vitest';
import type { DiaryRecord, StickyNote, StudyGoal, TaskRecord, TrashEntry } from '../../../shell/store/shared/records';
import { excerpt } from './excerpt';
import { withQuery } from './history';
import type { SearchFilterState, SearchHit } from './kinds';
import { RecordSearch, type SearchRecords, splitAtMatches } from './search';

/**
 * Narrows nothing; tests spread their own limits over it.
 */
const ALL: SearchFilterState = {
  kind: 'all',
  start: '',
  end: '',
  taskStatus: 'all',
  taskPriority: '',
  financeType: '',
};
/**
 * Months count from 0, so 2 is March. Local noon keeps clear of the day's edges, where a time
 * could fall on the neighbouring date.
 */
const noon = (day: number): number => new Date(2026, 2, day, 12).getTime();

/**
 * `petdiary_2` and `diary_3` hold words that are searched for below and must still stay out of the
 * hits. The 25 notes, made on March 1 to 25, are more than one portion.
 */
const RECORDS: SearchRecords = {
  diary: [
    { id: 'diary_1', date: '2026-03-01', content: '今天和小林去爬山，晚上喝了姜茶', timestamp: 1 },
    { id: 'petdiary_2', date: '2026-03-01', content: '🐾 他们去爬山了', timestamp: 2 },
    { id: 'diary_3', date: '2026-03-02', content: 'Read a CHAPTER', timestamp: 3, pet: true },
  ] as DiaryRecord[],
  task: [
    { id: 'task_1', text: '买爬山鞋', dueDate: '2026-03-05', completed: true, priority: 'high' },
    { id: 'task_2', text: '爬山前查天气', dueDate: null, completed: false, priority: null },
  ] as TaskRecord[],
  stickynote: Array.from({ length: 25 }, (_, index) => ({
    id: `sticky_${index}`,
    title: '',
    content: 'Chapter one',
    createdAt: noon(1 + index),
  })) as StickyNote[],
  transaction: [
    { id: 'txn_1', type: 'expense', category: '运动', amount: 35.5, date: '2026-03-01', note: '爬山', timestamp: 1 },
  ],
  goal: [{ id: 'goal_1', title: '爬山十次', completed: 1, total: 3, unit: '次', deadline: null }] as StudyGoal[],
  trash: [{ id: 'trash_1', type: 'diary', label: '2026-02-01', deletedAt: noon(1) }] as TrashEntry[],
  help: [{ id: 'diary', title: '日记本', text: `${'前'.repeat(80)}爬山${'后'.repeat(80)}` }],
};

const NOTHING: SearchRecords = { diary: [], task: [], stickynote: [], transaction: [], goal: [], trash: [], help: [] };
/**
 * The word begins at index 204: two pairs of a character and a line break, then 200 more
 * characters. A row that started with the text would not show it.
 */
const LONG_TEXT = `${'前\n'.repeat(2)}${'前'.repeat(200)}独角兽${'后'.repeat(200)}`;

const find = (keyword: string, filter: Partial<SearchFilterState> = {}) =>
  new RecordSearch().searchAll(RECORDS, keyword, { ...ALL, ...filter });
const ids = (keyword: string, filter?: Partial<SearchFilterState>): string =>
  find(keyword, filter)
    .groups.flatMap(({ items }) => items.map(({ id }) => id))
    .join(' ');

test('a word out of the middle of a sentence finds the record; the pet keeps its diaries to itself', () => {
  expect(ids('小林去爬')).toBe('diary_1');
  // Kinds come in their fixed order. Among the tasks, the open `task_2` precedes the finished
  // `task_1`, although it is stored second.
  expect(ids(' 爬山 ')).toBe('diary_1 task_2 task_1 txn_1 goal_1 diary');
  // Part of a date is enough for a diary or a task. The bill of March 1 is missing because only
  // its note and category are searched.
  expect(ids('2026-03-0')).toBe('diary_1 task_1');
  // Found by the type of the deleted entry. Ids aren't searched, or the help section "diary" would
  // be here too.
  expect(ids('diary')).toBe('trash_1');
  const { total, groups } = find('CHAPTER');
  // `total` counts all 25 matches while the group carries only the first 20; the dialog takes the
  // number left over from this difference.
  expect([total, groups[0]!.items.length]).toEqual([25, 20]);
  expect([find('  ').total, find('没有').total]).toEqual([0, 0]);
  // Days as the rows write them.
  expect([ids('3月1日'), ids('2026年3月5号'), ids('1月1日')]).toEqual(['diary_1', 'task_1', '']);
  // Every word counts, in any order and field; without one, the days alone.
  expect(ids('姜茶 爬山') + ids('爬山 运动') + ids('姜茶 天气')).toBe('diary_1txn_1');
  // Without a word, only kinds marked as dated answer, so goals, trash and help are absent. Both
  // ends are inclusive: one day as start and end finds that day.
  expect(ids('', { start: '2026-03-01', end: '2026-03-01' })).toBe('diary_1 sticky_0 txn_1');
  // Two fields are no sentence.
  expect(ids('运动爬山') + ids('爬山运动')).toBe('');
});

// Once a bound is set, `task_2` drops out for want of a due date, while goals and help have no day
// check and stay. The third row gives its range backwards, March 1 to February 1, and still finds
// the records of March 1.
test.each<[filter: Partial<SearchFilterState>, found: string]>([
  [{ start: '2026-03-02' }, 'task_1 goal_1 diary'],
  [{ end: '2026-03-01' }, 'diary_1 txn_1 goal_1 diary'],
  [{ start: '2026-03-01', end: '2026-02-01' }, 'diary_1 txn_1 goal_1 diary'],
  [{ kind: 'task', taskStatus: 'active' }, 'task_2'],
  [{ kind: 'task', taskPriority: 'high' }, 'task_1'],
  [{ kind: 'transaction', financeType: 'income' }, ''],
  // What no chip shows doesn't count.
  [{ taskStatus: 'completed', financeType: 'income' }, 'diary_1 task_2 task_1 txn_1 goal_1 diary'],
])('narrowed by %o', (filter, found) => {
  expect(ids('爬山', filter)).toBe(found);
});

test('rows and previews', () => {
  const hits = find('爬山').groups.flatMap(({ items }) => items);
  // The help section matches in its text, yet its row shows the title; the match turns up in the
  // preview.
  expect(hits.map(({ text }) => text)).toEqual([
    '今天和小林去爬山，晚上喝了姜茶',
    '爬山前查天气',
    '买爬山鞋',
    '运动 35.5 爬山',
    '爬山十次 (1/3 次)',
    '日记本',
  ]);
  // The help text is 162 characters long with its match at 80. The preview runs from 30 to 140: 50
  // characters, the word's two and 58 more, with a mark at each cut.
  expect(hits.slice(3).map(({ fullContent }) => fullContent)).toEqual([
    '支出 运动 ¥35.50 爬山',
    '进度 33% | 分类: 未分类',
    `…${'前'.repeat(50)}爬山${'后'.repeat(58)}…`,
  ]);
});

test('a sentence of a diary is found as it reads, bold words included', () => {
  const diary = [{ id: 'd', date: '2026-03-01', content: '今天**很开心**，因为 **Anna** 来了' }] as DiaryRecord[];
  // The last query holds the asterisks themselves, so the text is found as it was typed as well as
  // in the form the row shows.
  for (const words of ['今天很开心', '因为 anna 来了', '**很开心']) {
    const [group] = new RecordSearch().searchAll({ ...NOTHING, diary }, words, ALL).groups;
    expect(group?.items[0]?.text, words).toBe('今天很开心，因为 Anna 来了');
  }
});

test('lines and blanks are found as the row shows them', () => {
  const stickynote = [
    { id: 's', title: '', content: `${'前'.repeat(80)}牛奶\n\n两盒  鸡蛋`, createdAt: 1 },
  ] as StickyNote[];
  // Line breaks and double blanks count as one blank in the note and in the query alike. The 80
  // characters in front make the row start with a cut.
  for (const words of ['牛奶 两盒', '两盒 鸡蛋', '两盒  鸡蛋']) {
    const [group] = new RecordSearch().searchAll({ ...NOTHING, stickynote }, words, ALL).groups;
    expect(group?.items[0]?.text, words).toMatch(/^….*牛奶 两盒 鸡蛋$/);
  }
});

test('the newest records are found first, and open tasks before finished ones', () => {
  const task = (number: number, completed: boolean) => ({
    id: `task_${number}`,
    text: '背单词',
    createdAt: number,
    completed,
  });
  // The open task stands behind 25 finished ones, beyond the first portion in stored order. It can
  // come first only if sorting happens before the cut. The same holds for `goal_24`, the last of
  // its list.
  const rounds = Array.from({ length: 25 }, (_, index) => task(index, true));
  const tasks = [...rounds, task(30, false), task(25, true)] as TaskRecord[];
  const goals = Array.from({ length: 25 }, (_, index) => ({ id: `goal_${index}`, title: '背单词', createdAt: index }));
  const records = { ...RECORDS, task: tasks, goal: goals as StudyGoal[] };
  // Diaries come before tasks but hold no match, so the first group being the tasks also shows
  // that empty groups are left out.
  const [first, second] = new RecordSearch().searchAll(records, '背单词', ALL).groups;
  expect(first!.items.slice(0, 3).map(({ id }) => id)).toEqual(['task_30', 'task_25', 'task_24']);
  expect(second!.items[0]!.id).toBe('goal_24');
});

test.each<[where: string, records: Partial<SearchRecords>]>([
  ['a diary', { diary: [{ id: 'd', date: '2026-03-01', content: LONG_TEXT }] as DiaryRecord[] }],
  ['a sticky note', { stickynote: [{ id: 's', title: '周末', content: LONG_TEXT, createdAt: 1 }] as StickyNote[] }],
  ['a task', { task: [{ id: 't', text: LONG_TEXT }] as TaskRecord[] }],
  ['a bill', { transaction: [{ id: 'b', category: '其他', amount: 1, date: '2026-03-01', note: LONG_TEXT }] as never }],
])('a word in the middle of %s is in view in its row and its preview', (_, records) => {
  const [group] = new RecordSearch().searchAll({ ...NOTHING, ...records }, '独角兽', ALL).groups;
  const [{ text, fullContent }] = group!.items as [SearchHit];
  // For the bill, the index counts the category and amount in front of the excerpt, too.
  expect(text.indexOf('独角兽')).toBeLessThan(20);
  expect(text).toMatch(/^(其他 1 )?….*…$/);
  expect(fullContent).toMatch(/^….{40,}独角兽.{40,}…$/);
});

// The second row drops 11 of 40 leading characters and keeps the category and amount whole, as
// they stand outside the excerpt. The fourth drops 15 of 36, and the sum stays in one piece. The
// other two fit from their beginning.
test.each<[keyword: string, records: Partial<SearchRecords>, row: string]>([
  [
    '房租',
    { transaction: [{ id: 'b', category: '信用卡还款', amount: 12800.55, note: '给妈妈转三月份的房租' }] as never },
    '信用卡还款 12800.55 给妈妈转三月份的房租',
  ],
  [
    '水电',
    { transaction: [{ id: 'b', category: '其他', amount: 1288.5, note: `${'三'.repeat(40)}水电` }] as never },
    `其他 1288.5 …${'三'.repeat(29)}水电`,
  ],
  [
    '材料',
    { task: [{ id: 't', text: '周五之前把报销单和出差的材料交给财务' }] as TaskRecord[] },
    '周五之前把报销单和出差的材料交给财务',
  ],
  [
    '尾款',
    { task: [{ id: 't', text: `${'一'.repeat(36)}共12800.55元，其余三月底付清尾款` }] as TaskRecord[] },
    `…${'一'.repeat(21)}共12800.55元，其余三月底付清尾款`,
  ],
])('a row begins where its text does while "%s" is in view, and cuts no sum', (keyword, records, row) => {
  const [group] = new RecordSearch().searchAll({ ...NOTHING, ...records }, keyword, ALL).groups;
  expect(group!.items[0]!.text).toBe(row);
});

test('imported records are found with what they have', () => {
  const records = {
    ...NOTHING,
    task: [{ id: 't', text: '爬山' }],
    stickynote: [{ id: 's', content: '爬山' }],
    transaction: [{ id: 'x', amount: 5, category: '爬山', note: 2027, date: '2025-12-01' }],
    goal: [{ id: 'g', title: '爬山', completed: null, total: null }],
    trash: [{ id: 'r', type: 'transaction', label: 18, deletedAt: 1 }],
  } as unknown as SearchRecords;
  const find = (filter: Partial<SearchFilterState>) =>
    new RecordSearch().searchAll(records, '爬山', { ...ALL, ...filter }).groups.flatMap(({ items }) => items);
  // The list must have exactly these four, so the numeric trash label neither matches nor stops
  // the search. Null counts are shown as 0, and a note without a creation time has an empty date.
  expect(find({})).toMatchObject([
    { id: 't' },
    { id: 's', date: '' },
    { text: '爬山 5 2027' },
    { text: '爬山 (0/0 )', fullContent: '进度 0% | 分类: 未分类' },
  ]);
  // The task and the note have no day and the bill is from 2025; the goal isn't held to a range.
  expect(find({ start: '2026-01-01' }).map(({ id }) => id)).toEqual(['g']);
});

test('an excerpt cuts no character in half, and the beginning stands for a text without the word', () => {
  const size = { length: 6, before: 3, seen: 4 };
  // The match is at index 5, so the excerpt starts at 2, between the two halves of the emoji. The
  // stray half is dropped, which leaves five characters instead of six.
  expect(excerpt('一😀三四五六七八', '五', size)).toBe('…三四五六七…');
  // Here the end, index 8, falls inside the emoji.
  expect(excerpt('一二三四五六七😀八', '六', size)).toBe('…三四五六七…');
  expect(excerpt('一二三四五六七', '八', size)).toBe('一二三四五六…');
  // Six characters would end after "28"; the cut moves five further, to the end of the number.
  expect(excerpt('房租一共2800.50元', '房租', size)).toBe('房租一共2800.50…');
  expect(excerpt('一\n\n二', '二', size)).toBe('一 二');
});

test('what is read ahead is found as before, and a changed list is read anew', () => {
  const search = new RecordSearch();
  // Runs the generator to its end, which the dialog does piece by piece in idle time.
  for (const _ of search.prepare(RECORDS));
  expect(search.searchAll(RECORDS, '姜茶', ALL).total).toBe(1);
  // `map` makes a new array, and the same `search` object must notice it instead of answering from
  // what it read before.
  const diary = RECORDS.diary.map((entry) => ({ ...entry, content: '绿茶' }));
  expect(search.searchAll({ ...RECORDS, diary }, '姜茶', ALL).total).toBe(0);
});

test('matches are marked in the text itself, whatever signs it holds', () => {
  // A match at the very end is followed by an empty part, which keeps matches at the odd places
  // the dialog relies on.
  expect(splitAtMatches('a&b 0', '0')).toEqual(['a&b ', '0', '']);
  // An entity in a record is plain text: the "amp" within it is marked and nothing is decoded.
  expect(splitAtMatches('AMP &amp; <b>', 'amp')).toEqual(['', 'AMP', ' &', 'amp', '; <b>']);
  // The plus sign is taken literally, not as a pattern, and blanks around the keyword are dropped.
  expect(splitAtMatches('1+1 (a|b)', ' 1+1 ')).toEqual(['', '1+1', ' (a|b)']);
  expect(splitAtMatches('abc', ' ')).toEqual(['abc']);
});

test('the history holds whole queries, the newest first, each once', () => {
  // The newest entry is the beginning of the new query and gives way to it.
  expect(withQuery(['今', '茶'], '今天')).toEqual(['今天', '茶']);
  // An older duplicate moves to the front instead of appearing twice.
  expect(withQuery(['茶', '今天'], ' 今天 ')).toEqual(['今天', '茶']);
  expect(withQuery(['茶'], '  ')).toEqual(['茶']);
  // Eleven queries would be one too many, so the oldest, "j", falls out.
  expect(withQuery([...'abcdefghij'], 'k')).toHaveLength(10);
});
