// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { el } from '../../../base/dom/page/elements';
import { registerAccounting } from '../../../life/accounting/page/register';
import { registerBody } from '../../../life/body/page/register';
import { registerCalendar } from '../../../life/calendar/page/register';
import { registerGrowth } from '../../../life/growth/page/register';
import { registerMemo } from '../../../life/memo/page/register';
import { registerStickyNotes } from '../../../life/sticky-notes/page/register';
import { registerStudy } from '../../../life/study/page/register';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { LoadedKey, StoreValue } from '../../../shell/store/shared/keys';
import { newCard } from './cards';
import { cardElement, renderConfirmCard } from './confirm-card';
import { executeActions } from './dispatcher';
import { type ActionType, actionTexts } from './kinds';

/**
 * Without a zone the string is read as local time, so the day is TODAY wherever the tests run. It
 * is a Thursday evening at the end of a year: tomorrow lies in another month and year, and a task
 * for 19:30 today is already too late.
 */
const NOW = new Date('2026-12-31T20:00:00');
/**
 * Must stay the local day of NOW; the records, the expected results and the words 今天 and 昨天 on the
 * cards are reckoned from it.
 */
const TODAY = '2026-12-31';

const FEATURES = [
  registerMemo,
  registerAccounting,
  registerStudy,
  registerBody,
  registerGrowth,
  registerCalendar,
  registerStickyNotes,
];
// Runs once while the module loads, before the first beforeEach, so every test shares what is
// registered here.
for (const register of FEATURES) register();

/**
 * There is no dueDate unless a test adds one, which is why the finished t1 is expected to have an
 * undefined one after the batch move.
 */
const task = (id: string, text: string, completed = false) => ({ id, text, completed, period: 'daily', createdAt: 1 });
/**
 * The content is the id unless given. That is how a card for d2 comes to say 「12月30日 · d2」 and how
 * the recycle bin can be checked for the text d1.
 */
const diary = (id: string, date: string, content = id) => ({ id, date, content, timestamp: Date.parse(date) });
const note = (id: string, title: string, folderId: string | null = null) => ({ id, title, content: '', folderId });
/**
 * Each bill is an expense in 餐饮 and dates from the day before TODAY unless told otherwise, so
 * tests that need an order of days pass the last argument.
 */
const bill = (id: string, amount: number, text: string, date = '2026-12-30') => ({
  id,
  amount,
  date,
  type: 'expense',
  category: '餐饮',
  timestamp: 1,
  note: text,
});

/** What the user has before each action. */
const RECORDS = {
  tasks: [task('t1', '背单词', true), task('t2', '背单词'), task('t3', '交房租')],
  diaries: [diary('petdiary_1', '2026-12-30'), diary('d1', '2026-12-30'), diary('d2', '2026-12-30')],
  studyGoals: [{ id: 'g1', title: '三体', total: 300, completed: 280, unit: '页', category: '阅读' }],
  stickynotes: [note('s1', '周末爬山', 'f1'), note('s2', '菜谱'), { ...note('s3', ''), content: '记得带伞' }],
  stickyFolders: [
    { id: 'f1', name: '出行', order: 0 },
    { id: 'f2', name: '厨房', order: 1 },
  ],
  transactions: [bill('x1', 35, '打车去机场'), bill('x2', 18, '面'), bill('x3', 12, '')],
  budgets: { '2026-11': 3000 },
  checkInData: {},
  moodRecords: [{ date: TODAY, mood: 'sad', createdAt: 1, updatedAt: 1 }],
  currentMood: 'sad',
  userName: '小满',
  userData: { signature: '慢慢来', avoidTopics: '加班' },
  aiMemories: [],
  aiUserProfile: '',
  aiCustomPersona: { instructions: '', history: [] },
  bodyStats: { heightCm: null, records: [] },
  challengeInstances: [{ id: 'c1', definitionId: 'self-drive-50', status: 'active', startDate: TODAY }],
  challengeActiveInstanceId: 'c1',
  challengeEvents: [],
  challengeProgress: {},
};

/**
 * The `!` holds for the keys of RECORDS, which beforeEach saves. Tests that read another key, such
 * as trash, save it first.
 */
const stored = <K extends LoadedKey>(key: K): StoreValue<K> => Store.load(key)!;
/**
 * Keeps the stored order, so comparing with a list of ids checks the positions too.
 */
const ids = (key: 'tasks' | 'diaries' | 'stickynotes' | 'stickyFolders' | 'transactions' | 'studyGoals'): string[] =>
  stored(key).map(({ id }) => id);

/** The cached values: whoever changes them in place fails. */
function freeze(value: unknown): void {
  // null is an object to typeof and needs its own check. Plain values end the recursion; a record
  // that contained itself would never end it, so the test data must be a tree.
  if (typeof value !== 'object' || value === null) return;
  // Modules run in strict mode, where writing to a frozen object throws instead of being ignored.
  // An action therefore has to build new records and save those.
  Object.freeze(value);
  Object.values(value).forEach(freeze);
}

/**
 * The invoke_agent entry of WRITES reads the last call of this mock, since that action leaves its
 * result with the agent module and not in a stored record.
 */
const prefillTask = vi.fn();

beforeEach(() => {
  // The clock stands at NOW until a test sets it on. Ids and stamps made from the time, such as
  // `aidiary_${+NOW}`, can therefore be expected to the millisecond.
  vi.useFakeTimers({ now: NOW });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Puts each key of RECORDS back before every test, so changes to those don't reach the next one.
  // Keys outside RECORDS, such as trash and customCategories, aren't reset here.
  for (const [key, value] of Object.entries(RECORDS) as [LoadedKey, never][]) {
    void Store.save(key, value);
    // Freezes what the store hands out after saving, which are the objects that the actions will
    // work on. Records that a test saves for itself later are not frozen.
    freeze(Store.load(key));
  }
  modules.AgentModule = { prefillTask, openConversation: async () => {} };
  // Vitest runs a function returned from beforeEach after the test. It brings back the real clock
  // and takes the spies off again, among them the one on Store.save.
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

/** For every type: an action as a model writes it, and what the tool holds afterwards. */
const WRITES: Record<ActionType, [fields: object, result: () => unknown, expected: unknown]> = {
  add_transaction: [
    { txn_type: 'expense', category: '餐饮', amount: '20', note: '午饭' },
    () => stored('transactions')[0],
    { type: 'expense', category: '餐饮', amount: 20, date: TODAY, note: '午饭' },
  ],
  add_task: [
    { text: '开会', dueDate: '2027-01-01', time: '9:30', priority: 'high', repeat: { type: 'weekly', interval: 2 } },
    () => stored('tasks').at(-1),
    { text: '开会', period: 'daily', dueDate: '2027-01-01', time: '09:30', repeat: { type: 'weekly', interval: 2 } },
  ],
  add_diary: [
    { content: '下雪了' },
    () => stored('diaries')[0],
    { id: `aidiary_${+NOW}`, content: '下雪了', date: TODAY, ai: true },
  ],
  add_goal: [
    { title: '跑步' },
    () => stored('studyGoals')[1],
    { title: '跑步', total: 100, unit: '次', category: '其他' },
  ],
  update_study: [{ title: '读三体', delta: 30 }, () => stored('studyGoals')[0]!.completed, 300],
  move_sticky: [{ note_title: '菜谱', folder_name: '厨房' }, () => stored('stickynotes')[1]!.folderId, 'f2'],
  add_sticky: [
    { title: '买菜', content: '番茄', folder_name: '厨房' },
    () => stored('stickynotes')[0],
    { title: '买菜', content: '番茄', color: 'yellow', folderId: 'f2' },
  ],
  edit_sticky: [
    { note_title: '爬山', new_title: null, new_content: '六点出发' },
    () => stored('stickynotes')[0],
    { title: '周末爬山', content: '六点出发', updatedAt: +NOW },
  ],
  add_sticky_folder: [
    { name: '灵感' },
    () => stored('stickyFolders')[2],
    { id: `folder_${+NOW}`, name: '灵感', order: 2 },
  ],
  complete_task: [{ text: '单词' }, () => stored('tasks')[1], { id: 't2', completed: true, completedAt: +NOW }],
  delete_task: [{ text: '背单词' }, () => ids('tasks'), ['t3']],
  update_task: [
    { text: '房租', new_dueDate: '2027-01-01', new_time: '18:30' },
    () => stored('tasks')[2],
    { id: 't3', text: '交房租', dueDate: '2027-01-01', time: '18:30', updatedAt: +NOW },
  ],
  batch_move_tasks: [
    { action: 'move_to_next_week' },
    () => stored('tasks').map(({ dueDate }) => dueDate),
    [undefined, '2027-01-07', '2027-01-07'],
  ],
  check_in: [{}, () => stored('checkInData'), { [TODAY]: true }],
  check_in_challenge: [
    { tasks: [{ taskId: 'read' }, { taskName: '运动 1 小时' }] },
    () => stored('challengeProgress').c1?.[TODAY],
    { read: true, exercise: true },
  ],
  record_mood: [
    { mood: '担心' },
    () => [stored('moodRecords'), stored('checkInData')],
    [[{ date: TODAY, mood: 'fear', createdAt: 1 }], { [TODAY]: true }],
  ],
  set_mbti: [{ mbti: 'INFP' }, () => stored('userData'), { mbti: 'INFP', signature: '慢慢来' }],
  set_nickname: [{ nickname: ' 阿满 ' }, () => stored('userName'), '阿满'],
  set_user_profile: [
    { occupation: '老师', avoid_topics: null, birthday: '09-03', comfort_style: 'hug' },
    () => stored('userData'),
    { occupation: '老师', birthday: '9-3', signature: '慢慢来', avoidTopics: '加班' },
  ],
  set_budget: [{ amount: '2,500' }, () => stored('budgets'), { '2026-11': 3000, '2026-12': 2500 }],
  delete_transaction: [{ amount: '35', date: '2026-12-30' }, () => ids('transactions'), ['x2', 'x3']],
  update_transaction: [
    { note_keyword: '机场', new_amount: 40, new_category: '交通' },
    () => stored('transactions')[0],
    { amount: 40, category: '交通', note: '打车去机场' },
  ],
  delete_diary: [{ date: '2026-12-30' }, () => ids('diaries'), ['petdiary_1']],
  update_diary: [
    { id: 'd1', new_content: '改好了' },
    () => stored('diaries').filter(({ id }) => id === 'd1'),
    [{ content: '改好了', updatedAt: +NOW }],
  ],
  delete_goal: [{ title: '三体' }, () => ids('studyGoals'), []],
  delete_sticky: [{ note_title: '爬山' }, () => ids('stickynotes'), ['s2', 's3']],
  rename_sticky_folder: [{ old_name: '出行', new_name: '旅行' }, () => stored('stickyFolders')[0]!.name, '旅行'],
  delete_sticky_folder: [
    { name: '出行' },
    () => [ids('stickyFolders'), stored('stickynotes')[0]!.folderId],
    [['f2'], null],
  ],
  save_memory: [
    { content: '喜欢下雪', profile_update: '安静的人' },
    () => [stored('aiMemories')[0]?.content, stored('aiUserProfile')],
    ['喜欢下雪', ''],
  ],
  invoke_agent: [{ task: '整理桌面' }, () => prefillTask.mock.lastCall, ['整理桌面']],
  update_custom_persona: [{ instructions: '叫我队长' }, () => stored('aiCustomPersona').instructions, '叫我队长'],
  add_body_record: [
    { weight: '60.5', bodyFat: 0, height: 170 },
    () => stored('bodyStats'),
    { heightCm: 170, records: [{ date: TODAY, weight: 60.5, bodyFat: null }] },
  ],
};

// The Record type of WRITES makes the compiler ask for an entry when an action type is added. The
// rows also pin down limits: 280 + 30 pages stop at the goal's 300, 单词 finishes t2 because t1 is
// done already, moving by a week leaves the finished t1 alone, and deleting the diaries of a day
// spares petdiary_1.
test.each(Object.entries(WRITES))('%s', (type, [fields, result, expected]) => {
  // The counts come first: an action that was refused shows up here and not as a puzzling
  // difference in the records.
  expect(executeActions([{ type, ...fields }])).toEqual({ success: 1, fail: 0 });
  // The entry holds a function, not a value, because the table is built before anything has been
  // stored.
  const after = result();
  // toMatchObject looks only at the fields named in the table, so new fields of a record don't
  // break a row, while arrays must have the same length. Strings and numbers such as f2 or 300
  // have no fields and are compared with toBe.
  if (typeof expected === 'object') expect(after).toMatchObject(expected!);
  else expect(after).toBe(expected);
});

/**
 * Counts from 0 to count - 1. The numbers are typed as unknown, so a caller that calculates with
 * one needs Number(n), as the diaries of a month do.
 */
const many = (count: number): unknown[] => Array.from({ length: count }, (_, n) => n);

test('a repeating task that the chat finishes comes back, and what is done stays done', () => {
  // Due on the last day of December and monthly, so the next round is expected on 31 January 2027.
  const rent = { ...task('t3', '交房租'), period: 'monthly', dueDate: TODAY, repeat: { type: 'monthly', interval: 1 } };
  void Store.save('tasks', [rent] as never);
  const tell = { type: 'complete_task', text: '房租' };
  // The list has two entries, and toMatchObject insists on that length: a second round added by
  // mistake would fail just as a missing one.
  const expected = [
    { id: 't3', completed: true, completedAt: +NOW },
    { completed: false, dueDate: '2027-01-31' },
  ];
  executeActions([tell]);
  expect(stored('tasks')).toMatchObject(expected);
  // A minute passes so that finishing the same task again would show: completedAt has to remain
  // +NOW, and the open round for January has to stay open.
  vi.setSystemTime(+NOW + 60_000);
  expect(cardOf(tell)).toContain('这条已经完成了');
  executeActions([tell]);
  expect(stored('tasks')).toMatchObject(expected);
});

test('what is done with all tasks leaves the coming round of a repeating one alone', () => {
  // Two repeating tasks of the same name, t2 due tomorrow and t3 due today. Only the one that is
  // due may be ticked, although the action speaks of all.
  const words = { ...task('t2', '背单词'), dueDate: '2027-01-01', repeat: { type: 'daily', interval: 1 } };
  void Store.save('tasks', [words, { ...words, id: 't3', dueDate: TODAY }] as never);
  // The empty task_ids names no task in particular, so the action has to find out by itself which
  // ones are meant.
  executeActions([{ type: 'batch_move_tasks', action: 'mark_all_done', task_ids: [] }]);
  // Finishing a repeating task adds its next round, so the list may have grown; the slice keeps to
  // the two tasks saved above.
  expect(
    stored('tasks')
      .map(({ id, completed }) => [id, completed])
      .slice(0, 2),
  ).toEqual([
    ['t2', false],
    ['t3', true],
  ]);
});

test('a reminder is deleted by its name, however often it has been ticked', () => {
  // Sixty finished namesakes and one open task. Six open tasks at once are refused in the table of
  // refusals further down, so this shows that the finished ones don't count towards that limit.
  const done = many(60).map((n) => task(`t${n}`, '吃药', true));
  void Store.save('tasks', [...done, task('open', '吃药')] as never);
  executeActions([{ type: 'delete_task', text: '吃药' }]);
  expect(stored('tasks').filter(({ completed }) => !completed)).toEqual([]);
  // 61 were saved and 60 remain, so just the open one went. In WRITES, by contrast, the single
  // finished 背单词 is deleted along with the open one.
  expect(stored('tasks')).toHaveLength(60);
});

test('the mood of an earlier day doesn’t make up for its missed check-in', () => {
  // 昨天 is 30 December here. The mood is written for that day, but neither a check-in nor the
  // current mood may follow from it.
  executeActions([{ type: 'record_mood', mood: 'calm', date: '昨天' }]);
  expect(stored('moodRecords').at(-1)).toMatchObject({ date: '2026-12-30', mood: 'calm' });
  expect([stored('checkInData'), stored('currentMood')]).toEqual([{}, 'sad']);
});

test('who checks in after midnight does so for the evening, unless that has its mood already', () => {
  const calm = { type: 'record_mood', mood: 'calm' };
  // Half an hour into the new year. RECORDS has a mood for 31 December, so that evening is taken
  // and the first call must count for 1 January.
  vi.setSystemTime(new Date('2027-01-01T00:30:00'));
  executeActions([calm]);
  expect(stored('checkInData')).toEqual({ '2027-01-01': true });
  // Without any mood the evening of the 31st is free again, and the same action at the same hour
  // now belongs to it.
  void Store.save('moodRecords', []);
  executeActions([calm]);
  // The check-in for 1 January comes from the first call and stays; the second call adds TODAY to
  // it.
  expect(stored('checkInData')).toEqual({ '2027-01-01': true, [TODAY]: true });
  // Although the calendar says 1 January, the record carries the date of the evening before, and
  // its mood still becomes the current one.
  expect([stored('moodRecords'), stored('currentMood')]).toMatchObject([[{ date: TODAY }], 'calm']);
});

test('the actions of one card build on each other, a failure stops none, and the pages follow once', () => {
  const refresh = vi.fn();
  modules.renderSidebar = refresh;
  // Seven actions. The unknown fly stands between two others to show that the rest goes on, and
  // complete_task can only succeed if it sees the task that the first action has just added.
  const actions = [
    { type: 'add_task', text: '跑步' },
    { type: 'fly' },
    { type: 'complete_task', text: '跑步' },
    ...['add_diary', 'add_diary', 'add_sticky', 'add_sticky'].map((type) => ({ type, content: '同一刻' })),
  ];
  // Everything but fly succeeds, which makes six of seven.
  expect(executeActions(actions)).toEqual({ success: 6, fail: 1 });
  expect(stored('tasks').at(-1)).toMatchObject({ text: '跑步', completed: true });
  // The clock stands still, so two diaries or two notes of one card are made in the same
  // millisecond. An id built from the time alone would occur twice, and the set would be smaller
  // than the list.
  for (const key of ['diaries', 'stickynotes'] as const) expect(new Set(ids(key)).size).toBe(ids(key).length);
  // Six successful writes may redraw the sidebar just once, after the whole card.
  expect(refresh).toHaveBeenCalledTimes(1);
});

// Each row has a name, an action and, where RECORDS doesn't suit, records to put in place first.
// The type `constructor` is there because every plain object inherits a property of that name, so
// a careless lookup in a table of kinds would find something. Several rows mark a limit by going
// one above it: six tasks, six diaries of a month, six ticks of a challenge.
test.each<[string, object, Partial<Record<LoadedKey, unknown>>?]>([
  ['an unknown type', { type: 'constructor' }],
  ['no type', {}],
  ['a day that is none', { type: 'add_transaction', category: '餐饮', amount: 5, date: '改天' }],
  ['a changed amount that is none', { type: 'update_transaction', note_keyword: '机场', new_amount: '很多' }],
  ['a change without anything new', { type: 'update_transaction', note_keyword: '机场' }],
  ['a bill without any trait', { type: 'delete_transaction', amount: ' ' }],
  ['a budget without a number', { type: 'set_budget', amount: '很多' }],
  ['a task without text', { type: 'add_task', text: ' ' }],
  ['a task that repeats in an unknown way', { type: 'add_task', text: '过生日', repeat: { type: 'yearly' } }],
  ['a batch without texts', { type: 'add_task', text: 'a', batch: true, tasks: [{ text: '' }, null] }],
  ['a keyword of one character', { type: 'complete_task', text: '背' }],
  ['a task changed to no time', { type: 'update_task', text: '房租', new_time: '下班后' }],
  ['a task changed to what it is', { type: 'update_task', text: '房租', new_text: '交房租' }],
  [
    'six tasks at once',
    { type: 'delete_task', text: '任务' },
    { tasks: many(6).map((n) => task(`t${n}`, `任务${n}`)) },
  ],
  ['a task to move that is not there', { type: 'batch_move_tasks', action: 'mark_all_done', task_ids: ['买菜'] }],
  ['a diary without a text', { type: 'add_diary', date: '昨天' }],
  ['a check-in that was made', { type: 'check_in' }, { checkInData: { [TODAY]: true } }],
  ['a check-in of tomorrow', { type: 'check_in', date: '明天' }],
  ['the budget of a kind that the book doesn’t know', { type: 'set_budget', amount: 1500, category: '吃饭' }],
  ['the budget of a week', { type: 'set_budget', amount: 300, period: 'weekly' }],
  ['bills of another category', { type: 'delete_transaction', date: '2026-12-30', category: '交通' }],
  ['the budget of a category', { type: 'set_budget', amount: 1500, category: '餐饮' }],
  ['an unknown batch operation', { type: 'batch_move_tasks', action: 'delete_all' }],
  ['the pet’s diary', { type: 'update_diary', id: 'petdiary_1', new_content: '改' }],
  ['a diary changed to nothing', { type: 'update_diary', id: 'd1', new_content: null }],
  [
    'six diaries of a month',
    { type: 'delete_diary', date: '2026-11' },
    { diaries: many(6).map((n) => diary(`d${n}`, `2026-11-0${1 + Number(n)}`)) },
  ],
  ['a folder that is not there', { type: 'move_sticky', note_title: '爬山', folder_name: '出差' }],
  ['a folder that is there', { type: 'add_sticky_folder', name: '出行' }],
  [
    'two folders at once',
    { type: 'delete_sticky_folder', name: '出行' },
    { stickyFolders: ['出行清单', '周末出行'].map((name) => ({ id: name, name })) },
  ],
  ['a mood that is none', { type: 'record_mood', mood: '饿' }],
  ['no name', { type: 'set_nickname' }],
  ['only invalid facts', { type: 'set_user_profile', birthday: '2-30', comfort_style: 'hug' }],
  ['six check-ins', { type: 'check_in_challenge', tasks: many(6).map(() => ({ taskId: 'read' })) }],
  ['a check-in of yesterday', { type: 'check_in_challenge', date: '2026-12-30', tasks: [{ taskId: 'read' }] }],
  [
    'a check-in that the challenge has',
    { type: 'check_in_challenge', tasks: [{ taskId: 'read' }] },
    { challengeProgress: { c1: { [TODAY]: { read: true } } } },
  ],
  ['no running challenge', { type: 'check_in_challenge', tasks: [{ taskId: 'read' }] }, { challengeInstances: [] }],
  ['no measurement', { type: 'add_body_record', weight: 0 }],
])('%s is refused and changes nothing', (_name, action, records = {}) => {
  // These saves have to come before the spy is set, or they would be counted as writes of the
  // action.
  for (const [key, value] of Object.entries(records) as [LoadedKey, never][]) void Store.save(key, value);
  const save = vi.spyOn(Store, 'save');
  // The cast lets actions through that the types forbid, such as one without a type; a model can
  // send those all the same.
  expect(executeActions([action as never])).toEqual({ success: 0, fail: 1 });
  // Stricter than comparing the records: even saving an unchanged value would fail.
  expect(save).not.toHaveBeenCalled();
});

/** What the card says under the label of its last action. */
function cardOf(...actions: object[]): string {
  // The card goes into the element with this id, so the element has to be in the document before
  // renderConfirmCard is called.
  const messages = el('div', { id: 'ai-messages' });
  // Throws away whatever an earlier call has drawn. confirm and row take the first match in the
  // document, which would otherwise belong to an old card.
  document.body.replaceChildren(messages);
  renderConfirmCard(actions as never);
  // Reads the last row only, so in a test with several actions the one of interest goes last.
  // textContent joins neighbouring elements without a space, which is why expected texts run
  // together, as in 「12，5现在做不了」.
  return [...messages.querySelectorAll('li')].at(-1)!.lastElementChild!.textContent;
}

// The rows pair what a model may write with what the user gets to read. Amounts are worked out:
// 1.5万 is 15,000, 12块5 is 12.50, and 120斤 is 60 kg. Days are counted from Thursday, 31 December:
// for a bill 周二 is the one that has passed, the 29th, while a task for 周六 lies ahead. At 20:00 a
// weekly task for Thursday 19:30 begins on 7 January, one for 20:30 still today. What can't be
// read is named on the card and not silently left out.
test.each([
  [{ type: 'add_transaction', category: '餐饮', amount: 20, note: '午饭' }, '支出 · 餐饮 · ¥20.00 · 今天 · 午饭'],
  [{ type: 'add_transaction', category: '餐饮', amount: '1.5万', date: '昨天' }, '支出 · 餐饮 · ¥15,000.00 · 昨天'],
  [{ type: 'add_transaction', category: '餐饮', amount: '12，5' }, '餐饮 · 12，5现在做不了：金额看不懂'],
  [{ type: 'add_task', text: '开会', period: 'weekly', priority: 'high' }, '开会（周清单·高优先）'],
  [{ type: 'add_task', text: '开会', dueDate: '明天', repeat: { type: 'weekly' } }, '明天 每周重复'],
  [{ type: 'add_task', text: '跑步', repeat: { type: 'weekly', days: ['周六', 0] } }, '周日 每周重复'],
  [{ type: 'add_task', text: '跑步', repeat: { type: 'weekly', days: '周六、周日' } }, '周日 每周重复'],
  [{ type: 'add_task', text: '倒垃圾', repeat: { type: 'weekly', weekday: 'Monday' } }, '周一 每周重复'],
  [{ type: 'add_task', text: '还款', repeat: { type: 'monthly', days: [5, 20] } }, '1月20日 每个月重复'],
  [{ type: 'add_task', text: '吃药', time: '21:00', repeat: 'Daily' }, '21:00 每天重复'],
  // It is 20:00 on a Thursday.
  [
    { type: 'add_task', text: '跳操', time: '19:30', repeat: { type: 'weekly', days: ['周四'] } },
    '1月7日 19:30 每周重复',
  ],
  [
    { type: 'add_task', text: '跳操', time: '20:30', repeat: { type: 'weekly', days: ['周四'] } },
    '今天 20:30 每周重复',
  ],
  [{ type: 'add_task', text: '写周报', repeat: '不重复' }, '写周报（日清单）'],
  [{ type: 'add_task', batch: true, tasks: [{ text: '买菜' }, { text: '洗衣' }] }, '批量创建 2 个任务'],
  [
    { type: 'add_task', batch: true, tasks: [{ text: '买菜' }, { text: '洗衣', priority: 'low' }] },
    '洗衣（日清单·低优先）',
  ],
  [{ type: 'update_task', text: '房租', time: '下午3点' }, '交房租 → 15:00原来：不定时间'],
  [{ type: 'update_task', text: '房租', new_text: '交房租和水电', date: '明天' }, '交房租 → 交房租和水电 → 明天'],
  [{ type: 'reschedule_task', text: '背单词', due: '周六' }, '背单词 → 周六'],
  [{ type: 'update_task', text: '周五的交房租', new_dueDate: '周六' }, '交房租 → 周六'],
  [{ type: 'delete_task', text: '单词' }, '「单词」背单词 （已完成）背单词'],
  [{ type: 'delete_task', id: 't3', text: '背单词' }, '「交房租」'],
  [{ type: 'batch_move_tasks', action: 'mark_all_done', task_ids: ['t2'] }, '批量操作 · 全部标记完成（1 条）'],
  [{ type: 'delete_transaction', id: 'x1' }, '12月30日 · 餐饮 · ¥35.00 · 打车去机场'],
  [{ type: 'delete_transaction', note: '餐饮', amount: 12 }, '12月30日 · 餐饮 · ¥12.00'],
  [{ type: 'edit_sticky', note_title: '记得带伞', new_content: '带伞和水' }, '原来：记得带伞'],
  [{ type: 'delete_transaction', id: 'x9' }, '现在做不了：没有找到这笔账'],
  [{ type: 'update_transaction', note_keyword: '机场', new_note: '打车' }, '备注改成「打车」'],
  [{ type: 'add_diary', content: '雪'.repeat(50) }, `今天 · ${'雪'.repeat(40)}…全文${'雪'.repeat(50)}`],
  [{ type: 'add_diary', text: '今天很累' }, '今天 · 今天很累'],
  [{ type: 'add_task', title: '买菜', priority: 'high' }, '买菜（日清单·高优先）'],
  [{ type: 'update_diary', id: 'd1', new_content: '改好了' }, '原来：d1改成：改好了'],
  [{ type: 'delete_diary', id: 'd2' }, '12月30日 · d2'],
  [{ type: 'delete_diary', date: '2026-12' }, '12月（整月 · 将删除 2 篇日记）'],
  [{ type: 'move_sticky', note_title: '爬山', folder_id: 'f2' }, '「周末爬山」移动到 厨房'],
  [{ type: 'delete_sticky_folder', name: '出行' }, '里面的 1 张便利贴会留下'],
  [{ type: 'add_goal', title: '写作', total: '10万字', unit: '字' }, '写作（目标 100000 字，分类：其他）'],
  [{ type: 'add_goal', title: '写作', deadline: '明年6月底' }, '2027年6月30日前完成'],
  [{ type: 'update_study', title: '读三体', delta: 30 }, '280 → 300'],
  [{ type: 'record_mood', mood: 'calm' }, '今天 · 心情「平静」'],
  [
    { type: 'set_user_profile', occupation: '', avoid_topics: '清空', chronotype: 'night' },
    '作息：夜猫子，不主动提起：清空',
  ],
  [{ type: 'set_user_profile', birthday: '2-30', chronotype: 'night' }, '作息：夜猫子生日「2-30」看不懂，先不改'],
  [{ type: 'add_body_record', weight: '60.5kg', bodyFat: null }, '今天 · 体重 60.5kg'],
  [{ type: 'add_body_record', weight: '120斤' }, '体重 60kg'],
  [{ type: 'add_body_record', weight: 121, unit: '斤' }, '体重 60.5kg'],
  [{ type: 'add_body_record', weight: 60, waist: '有点粗' }, '腰围「有点粗」看不懂'],
  [{ type: 'add_body_record', weight: 7000 }, '现在做不了：数字看不懂'],
  [{ type: 'add_task', text: '交报告', dueDate: '2027-1-5' }, '周二'],
  [{ type: 'add_task', text: '交报告', dueDate: '下周一下午3点' }, '周一 15:00'],
  [{ type: 'add_task', text: '交报告', dueDate: '2027-01-05T15:30:00', time: null }, '周二 15:30'],
  [{ type: 'add_task', text: '开会', dueDate: 'Tomorrow', time: '下午' }, '明天「下午」没说清是几点，时间先空着'],
  [{ type: 'add_task', text: '开会', note: '带电脑', status: 'open' }, '开会（日清单）「带电脑」这里记不了，先不写'],
  [{ type: 'add_task', tasks: [{ text: '开会', room: '302' }] }, '「302」这里记不了'],
  [{ type: 'add_goal', title: '读书', pages: 300 }, '「300」这里记不了'],
  [{ type: 'delete_diary', date: '昨天 12月30日 周三' }, '将删除 2 篇日记'],
  [{ type: 'delete_transaction', note: '打车去机场 ¥35（12月30日）' }, '12月30日 · 餐饮 · ¥35.00 · 打车去机场'],
  [{ type: 'delete_task', text: '「交房租」（15:30 每月）' }, '「交房租」'],
  [{ type: 'set_budget', amount: 3000, month: '明年' }, '现在做不了：预算要一个月一个月地设'],
  [{ type: 'add_transaction', category: '餐饮', amount: '12块5', date: '周二' }, '¥12.50 · 12月29日'],
  [{ type: 'add_transaction', txn_type: '收入', category: '工资', amount: 8000 }, '收入 · 工资 · ¥8,000.00'],
  [{ type: 'add_transaction', category: '工资', amount: 8000, date: 'null' }, '收入 · 工资 · ¥8,000.00 · 今天'],
  [{ type: 'add_task', text: '交报告', due_date: '2027-01-05', priority: '高' }, '高优先）周二'],
  [{ type: 'add_task', text: '写周报', date: '明天', repeat: '每两周' }, '明天 每 2 周重复'],
  [{ type: 'set_user_profile', birthday: '1998年1月5日', chronotype: '夜猫子' }, '生日：1月5日，作息：夜猫子'],
  [{ type: 'set_budget', amount: '三千', month: '下个月' }, '1月预算 ¥3,000.00'],
  [{ type: 'fly_to', to: { city: '上海' }, via: 'air' }, '上海现在做不了：还不会做这件事'],
  [
    { type: 'add_transaction', category: '美食', amount: 35 },
    '其他 · ¥35.00 · 今天账本里没有「美食」这一类，先记在「其他」',
  ],
  [{ type: 'update_transaction', note_keyword: '打车', new_amount: 20, new_category: 'Taxi' }, '这一类，分类不改'],
  [{ type: 'add_transaction', txn_type: 'income', category: '餐饮', amount: 5 }, '收入 · 其他 · ¥5.00'],
  // Names that can mean only one thing.
  [{ type: 'add_expense', category: '餐饮', price: 35, description: '午饭' }, '支出 · 餐饮 · ¥35.00 · 今天 · 午饭'],
  [{ type: 'addTransaction', category: '餐饮', amount: 35 }, '支出 · 餐饮 · ¥35.00'],
  [{ type: 'record_income', amount: 60, note: '旧书' }, '收入 · 其他 · ¥60.00 · 今天 · 旧书'],
  [{ type: 'expense', action: 'add_transaction', amount: 35 }, '支出 · 其他 · ¥35.00'],
  [{ type: 'create_task', title: '买菜', due_date: '明天', remind_at: '18:00' }, '买菜（日清单）明天 18:00'],
  [{ type: 'update_transaction', note: '打车', amount: 20 }, '打车去机场 → ¥20.00'],
  [{ type: 'complete_task', task: '交房租' }, '完成「交房租」'],
  [{ type: 'invoke_agent', prompt: '整理下载文件夹' }, '整理下载文件夹'],
  [{ type: 'add_diary', text: '下雪了' }, '今天 · 下雪了'],
  [{ type: 'editStickyNote', title: '菜谱', content: '土豆' }, '「菜谱」 改内容'],
  [{ type: '记账', amount: 35 }, '支出 · 其他 · ¥35.00'],
  [{ type: 'share_task', text: '交房租' }, '还不会做这件事'],
])('the card for %j says %s', (action, said) => {
  // The expected text is a part of the row, so a row of the table tells what must be there and not
  // that nothing else is.
  expect(cardOf(action)).toContain(said);
});

test('what an earlier action of the card may make is not missing yet', () => {
  // RECORDS has the folders 出行 and 厨房 but no 出差, so this action can't be done by itself.
  const move = { type: 'move_sticky', note_title: '爬山', folder_name: '出差' };
  expect(cardOf(move)).toContain('现在做不了：没有找到这个分组');
  // The same move is accepted behind an action that will make the folder. cardOf returns the text
  // of the last row, which is the move, and toBe shows that no complaint is left in it.
  expect(cardOf({ type: 'add_sticky_folder', name: '出差' }, move)).toBe('爬山 · 出差');
  expect(cardOf({ type: 'rename_sticky_folder', old_name: '厨房', new_name: '出差' }, move)).toBe('爬山 · 出差');
  // Confirms the card drawn last, the one with the renaming. `confirm` is declared further down,
  // which works because the test body runs only after the whole module has loaded.
  confirm();
  // f2 is the id of 厨房. Renaming keeps the id, so the note ends up in the same folder under its
  // new name.
  expect(stored('stickynotes')[0]!.folderId).toBe('f2');
});

test('what the card says otherwise than its user stands there, and the sum of the day', () => {
  // The user's words say 68 and the action says 86. newCard doesn't get the words here, so they
  // are added by hand together with an id.
  const told = { ...newCard([{ type: 'add_transaction', amount: 86, note: '晚饭' }], NOW), id: '', words: '晚饭 68' };
  expect(cardElement(told).textContent).toContain('你说的是「68」，这里是「86」');
  // The log holds 30 pages with the time NOW, so they count for today. With the 40 of the action
  // the card has to speak of 70, the sum of the day, not just of what is being added.
  const goal = { ...RECORDS.studyGoals[0]!, completed: 30, progressLog: [{ from: 0, to: 30, at: +NOW }] };
  void Store.save('studyGoals', [goal] as never);
  expect(cardOf({ type: 'update_study', title: '三体', delta: 40 })).toContain('今天一共会是 70 页');
});

test('a card that is confirmed after midnight writes the days that it shows', () => {
  const note = '夜宵';
  // Neither action holds a date of its own: the bill has none and the task says 明天. Both depend on
  // the day on which the card was made.
  const said = cardOf(
    { type: 'add_transaction', category: '餐饮', amount: 20, note },
    { type: 'add_task', text: '还书', dueDate: '明天' },
  );
  expect(said).toContain('明天');
  // Five minutes past midnight 今天 and 明天 would each mean one day later than what the card has
  // shown.
  vi.setSystemTime(new Date('2027-01-01T00:05:00'));
  confirm();
  expect(stored('transactions').find((bill) => bill.note === note)?.date).toBe(TODAY);
  // 明天 was said on 31 December and stays 1 January. Reckoned anew at the click it would be the
  // 2nd.
  expect(stored('tasks').at(-1)?.dueDate).toBe('2027-01-01');
});

test('so does one that shows only then', () => {
  const note = '夜宵';
  // Here the new day has begun before the card is drawn, unlike in the test above, where it begins
  // between drawing and confirming.
  vi.setSystemTime(new Date('2027-01-01T00:05:00'));
  document.body.replaceChildren(el('div', { id: 'ai-messages' }));
  // The second argument tells when the actions were said. cardOf has no way to pass it, so this
  // test builds its container itself.
  renderConfirmCard([{ type: 'add_transaction', category: '餐饮', amount: 20, note }], NOW);
  expect(document.body.textContent).toContain('这是昨天说的');
  confirm();
  // The bill gets the day on which it was said, and the line about yesterday has told the user so.
  expect(stored('transactions').find((bill) => bill.note === note)?.date).toBe(TODAY);
});

/**
 * Looks for the button at every call, because a card may have been drawn anew since the last one.
 * It clicks the first primary button in the document, which relies on there being a single card.
 */
const confirm = (): void => document.querySelector<HTMLElement>('.btn-primary')!.click();
/**
 * The first row of the card, also looked up afresh. cardOf reads the last row, so the two agree
 * only for a card with one action.
 */
const row = (): HTMLElement => document.querySelector('.ai-card li')!;

test('a card means the records that it showed, not others that fit by now', () => {
  // At this moment t3 is the one task that contains 房租.
  expect(cardOf({ type: 'delete_task', text: '房租' })).toContain('「交房租」');
  // The new t4 contains 房租 as well. Searching again at the click would find two tasks, yet the
  // user has agreed to one.
  void Store.save('tasks', [...stored('tasks'), task('t4', '核对房租') as never]);
  confirm();
  expect(ids('tasks')).toEqual(['t1', 't2', 't4']);
});

test('where the records of a card are gone, no others are meant', () => {
  cardOf({ type: 'delete_task', text: '房租' });
  // Now the task that was shown is gone and another one fits the words.
  void Store.save('tasks', [task('t4', '核对房租') as never]);
  confirm();
  // Confirming a second time matters: after the first attempt the card may have been drawn anew,
  // and that must not turn t4 into the task that is meant.
  confirm();
  expect(ids('tasks')).toEqual(['t4']);
  // The row names the reason, so the user isn't left with a button that seems to do nothing.
  expect(row().textContent).toContain('没有找到这条任务');
});

// Each row gives an action, the key of its records and a change that happens while the card is
// waiting. Deleting is covered like editing: a text that has grown since must not vanish unseen.
test.each<[action: object, key: 'diaries' | 'stickynotes' | 'transactions' | 'studyGoals', change: object]>([
  [
    { type: 'update_diary', id: 'd1', new_content: '改好了' },
    'diaries',
    { content: `${'雪'.repeat(200)}，又写了一段` },
  ],
  [{ type: 'delete_diary', id: 'd1' }, 'diaries', { content: `${'雪'.repeat(200)}，又写了一段` }],
  [{ type: 'edit_sticky', note_title: '菜谱', new_content: '土豆' }, 'stickynotes', { content: '番茄' }],
  [{ type: 'delete_transaction', note: '机场' }, 'transactions', { amount: 53 }],
  [{ type: 'update_study', title: '三体', delta: 5 }, 'studyGoals', { completed: 290 }],
])('%j isn’t done to a record that has changed since, until the card has shown that', (action, key, change) => {
  cardOf(action);
  // The change goes into every record of that key, so the row needn't say which one the action
  // means.
  const changed = (stored(key) as object[]).map((record) => ({ ...record, ...change }));
  void Store.save(key, changed as never);
  confirm();
  // The first click must write nothing at all, neither the action nor parts of it.
  expect(stored(key)).toEqual(changed);
  // The action is still possible. The card has only been brought up to date, so it mustn't say
  // that it can't be done.
  expect(row().textContent).not.toContain('现在做不了');
  confirm();
  // By now the card has shown the changed record, so the second click counts as consent and the
  // write goes through.
  expect(stored(key)).not.toEqual(changed);
});

// In the first four rows the new record is added before a deletion by the same name or day. The
// deletion means what was there before the card, so the new record has to survive: of 背单词 both old
// tasks go and the new one stays.
test.each([
  [
    'a task that is moved by making it anew',
    [
      { type: 'add_task', text: '背单词', dueDate: '明天' },
      { type: 'delete_task', text: '背单词' },
    ],
    () => stored('tasks').map(({ text }) => text),
    ['交房租', '背单词'],
  ],
  [
    'a diary that is written anew',
    [
      { type: 'add_diary', date: '2026-12-30', content: '重写过的' },
      { type: 'delete_diary', date: '2026-12-30' },
    ],
    () => stored('diaries').map(({ content }) => content),
    ['重写过的', 'petdiary_1'],
  ],
  [
    'a bill that is corrected by making it anew',
    [
      { type: 'add_transaction', category: '交通', amount: 53, note: '打车去机场' },
      { type: 'delete_transaction', note: '打车去机场' },
    ],
    () => stored('transactions').map(({ amount }) => amount),
    [53, 18, 12],
  ],
  [
    'a task that is deleted before it was there',
    [
      { type: 'add_task', text: '开会' },
      { type: 'delete_task', text: '开会' },
    ],
    () => stored('tasks').at(-1)!.text,
    '开会',
  ],
  [
    'a goal that has grown twice',
    [
      { type: 'update_study', title: '三体', delta: 1.1 },
      { type: 'update_study', title: '三体', delta: 2.2 },
    ],
    () => stored('studyGoals')[0]!.completed,
    283.3,
  ],
])('no action of a card undoes another: %s', (_name, actions, result, expected) => {
  // The counts aren't looked at, since in the row with 开会 the deletion finds nothing that was
  // there before the card.
  executeActions(actions);
  // For the goal this is 280 + 1.1 + 2.2 = 283.3, compared without tolerance, so a remainder from
  // adding binary fractions would fail. It also shows that the second step builds on the first and
  // doesn't start from 280 again.
  expect(result()).toEqual(expected);
});

// In most rows a longer name that contains the wanted one comes first, so taking the first match
// would hit the wrong record. Quotation marks around a name don't count as part of it. A name that
// ends in … was cut short and means the record that begins that way, not the shorter 报告 that it
// happens to contain.
test.each<[action: object, key: 'tasks' | 'stickynotes' | 'studyGoals', names: string[], changed: string]>([
  [{ type: 'complete_task', text: '背单词' }, 'tasks', ['背单词复习卷', '背单词'], '背单词'],
  [{ type: 'delete_task', text: '开会' }, 'tasks', ['准备开会的材料', '开会'], '开会'],
  [{ type: 'edit_sticky', note_title: '计划', new_content: '新' }, 'stickynotes', ['周末计划', '计划'], '计划'],
  [{ type: 'move_sticky', note_title: '计划', folder_name: '厨房' }, 'stickynotes', ['周末计划', '计划'], '计划'],
  [{ type: 'update_study', title: '英语口语', delta: 5 }, 'studyGoals', ['英语', '英语口语'], '英语口语'],
  [{ type: 'delete_goal', title: '英语' }, 'studyGoals', ['英语口语', '英语'], '英语'],
  [{ type: 'complete_task', text: '「买菜」' }, 'tasks', ['买菜做饭', '买菜'], '买菜'],
  [{ type: 'complete_task', text: '整理季度报告…' }, 'tasks', ['整理季度报告和附件', '报告'], '整理季度报告和附件'],
])('%j means the exact name first', (action, key, names, name) => {
  const goal = { total: 100, completed: 0, unit: '页', category: '语言' };
  // One shape serves tasks, notes and goals: the name is id, text and title at once. That lets the
  // last line report the record by its name.
  const records = names.map((text) => ({ ...task(text, text), title: text, content: '', folderId: null, ...goal }));
  // `completed` is a yes or no for a task but a number for a goal, so it is set by the key.
  void Store.save(key, records.map((record) => ({ ...record, completed: key === 'tasks' ? false : 0 })) as never);
  const before = stored(key);
  expect(executeActions([action as never])).toEqual({ success: 1, fail: 0 });
  // A set of objects compares by identity. A record that the action leaves alone has to be the
  // very same object as before.
  const untouched = new Set(stored(key) as object[]);
  // What is missing from the set was either replaced by a changed copy or deleted, so one check
  // covers both kinds of action.
  expect((before as { id: string }[]).filter((record) => !untouched.has(record)).map(({ id }) => id)).toEqual([name]);
});

test('where several fit as well, the user says which', () => {
  // Both titles contain 计划 and neither equals it, so no exact name decides.
  void Store.save('stickynotes', [note('s1', '周计划'), note('s2', '月计划')] as never);
  cardOf({ type: 'edit_sticky', note_title: '计划', new_content: '新' });
  confirm();
  // Without a choice the click changes neither note.
  expect(stored('stickynotes').map(({ content }) => content)).toEqual(['', '']);
  const choice = document.querySelector('select')!;
  choice.value = 's2';
  // Setting the value from a script fires no event, so the change that a user's choice would cause
  // is sent by hand.
  choice.dispatchEvent(new Event('change'));
  // The row has to name the chosen note before it is confirmed, so that the user sees what the
  // click will do.
  expect(row().textContent).toContain('「月计划」 改内容');
  confirm();
  expect(stored('stickynotes').map(({ content }) => content)).toEqual(['', '新']);
});

test('of several bills with one note the newest is meant, unless the user says otherwise', () => {
  // Same note, different days: x1 is from 30 December and x2 from the 29th. Being the newer one,
  // x1 is what the card proposes.
  void Store.save('transactions', [bill('x1', 20, '午饭'), bill('x2', 18, '午饭', '2026-12-29')] as never);
  cardOf({ type: 'update_transaction', note_keyword: '午饭', new_amount: 25 });
  expect(row().textContent).toContain('原来：12月30日 · 餐饮 · ¥20.00 · 午饭');
  const choice = document.querySelector('select')!;
  // The choice overrules the proposal: x2 goes from 18 to 25 and x1 keeps its 20.
  choice.value = 'x2';
  choice.dispatchEvent(new Event('change'));
  confirm();
  expect(stored('transactions').map(({ amount }) => amount)).toEqual([20, 25]);
});

// `listed` is what the user can choose from and `chosen` what is preselected. Old bills alone are
// offered without a preselection, even though one is called exactly 打车. A bill of today is
// preselected. A date that fits a single bill leaves no choice to make, so the list is empty.
test.each<[string, object, expected: { listed: string[]; chosen: string }]>([
  ['older ones alone', { note_keyword: '打车' }, { listed: ['打车上班', '打车回来', '打车'], chosen: '' }],
  ['the day of one', { note_keyword: '打车', date: '2026-12-14' }, { listed: [], chosen: '打车回来' }],
  [
    'one of today',
    { note_keyword: '打车' },
    { listed: ['打车买菜', '打车上班', '打车回来', '打车'], chosen: '打车买菜' },
  ],
])('a bill is chosen among all whose note holds the word: %s', (_name, action, { listed, chosen }) => {
  const older = [
    bill('打车上班', 30, '打车上班', '2026-12-16'),
    bill('打车回来', 30, '打车回来', '2026-12-14'),
    bill('打车', 30, '打车', '2026-12-12'),
  ];
  // The bill of today exists only in the row that expects it in its list.
  const today = listed.includes('打车买菜') ? [bill('打车买菜', 30, '打车买菜', TODAY)] : [];
  void Store.save('transactions', [...today, ...older] as never);
  // The row's fields come on top of a new amount of 20, which none of the saved bills has.
  cardOf({ type: 'update_transaction', new_amount: 20, ...action });
  const choice = document.querySelector('select');
  // There may be no select at all, hence the empty list instead. The filter drops an option with
  // an empty value, which stands for no bill.
  expect([...(choice?.options ?? [])].map(({ value }) => value).filter(Boolean)).toEqual(listed);
  confirm();
  // All bills began with 30, so an amount of 20 marks the one that was changed. Where nothing was
  // chosen, none may have it.
  expect(
    stored('transactions')
      .filter(({ amount }) => amount === 20)
      .map(({ id }) => id),
  ).toEqual(chosen ? [chosen] : []);
});

test('of several bills the user ticks those that go, at most five', () => {
  // Twelve bills that fit equally well, two more than the card lists.
  void Store.save('transactions', many(12).map((n) => bill(`x${n}`, 9, `打车${n}`)) as never);
  expect(cardOf({ type: 'delete_transaction', note: '打车' })).toContain('只列出最近的 10 笔');
  const boxes = [...document.querySelectorAll<HTMLInputElement>('input[type=checkbox]')];
  // The boxes begin empty: with so many that fit, none may be deleted unless the user has ticked
  // it.
  expect(boxes.map(({ checked }) => checked)).toEqual(many(10).map(() => false));
  confirm();
  // Six ticks are one above the limit, so the next click must delete nothing, and not the first
  // five either.
  for (const box of boxes.slice(0, 6)) box.click();
  confirm();
  // Checks both clicks at once: the one without a tick and the one with six.
  expect(stored('transactions')).toHaveLength(12);
  // Takes the tick off x0 again, which leaves the five from x1 to x5.
  boxes[0]!.click();
  confirm();
  // Twelve less five are seven: x0, which was unticked, x6 to x9, which were listed but not
  // ticked, and x10 and x11, which weren't listed.
  expect(ids('transactions')).toEqual(['x0', 'x6', 'x7', 'x8', 'x9', 'x10', 'x11']);
});

test('of several records that a card removes, the user can keep some; what is removed can be got back', () => {
  // Seven diaries of one day may be offered, while the table of refusals turns down six of a
  // month.
  void Store.save('diaries', many(7).map((n) => diary(`d${n}`, TODAY)) as never);
  // trash isn't among RECORDS, so it has to be emptied here for the comparison at the end to hold.
  void Store.save('trash', []);
  expect(cardOf({ type: 'delete_diary', date: TODAY })).toMatch(/d0.*d1.*d2.*d3.*d4.*d5.*d6/);
  // These records begin ticked, unlike the bills above, so the click takes d3 out of what will be
  // deleted.
  document.querySelector<HTMLInputElement>('input[value=d3]')!.click();
  confirm();
  expect(ids('diaries')).toEqual(['d3']);
  // The six deleted diaries lie in the bin in their old order, and the one that was kept isn't
  // among them.
  expect(stored('trash').map(({ item }) => (item as { id: string }).id)).toEqual(['d0', 'd1', 'd2', 'd4', 'd5', 'd6']);
});

test('a text that another one takes the place of is in the recycle bin', () => {
  void Store.save('trash', []);
  // The first text replaces d1 entirely. The second one begins with the old text d2 and adds to
  // it, so nothing of it is lost.
  executeActions([
    { type: 'update_diary', id: 'd1', new_content: '改好了' },
    { type: 'update_diary', id: 'd2', new_content: 'd2，又加了一句' },
  ]);
  // The array must match in length, so this also says that the extended d2 has left no copy in the
  // bin.
  expect(stored('trash')).toMatchObject([{ type: 'diary', item: { content: 'd1', date: '2026-12-30' } }]);
});

/**
 * Like task, but with a due day, which may be null, and a period that takes the place of daily.
 */
const due = (id: string, text: string, dueDate: string | null, period = 'daily') => ({
  ...task(id, text),
  dueDate,
  period,
});

// Without names the move takes the daily tasks that are due today or have no day; overdue ones,
// the birthday in February and the monthly one stay. A task that is named moves whatever its day,
// whether the name comes as an id, a text or an object. The unknown 洗车 doesn't stop 买菜, and `all`
// takes the five of them.
test.each([
  [{ task_ids: [] }, ['today', 'undated']],
  [{ tasks: ['买菜'] }, ['today']],
  [{ task_ids: ['买菜', '洗车'] }, ['today']],
  [{ task_ids: ['birthday'] }, ['birthday']],
  [{ tasks: [{ text: '妈妈生日' }] }, ['birthday']],
  [{ text: '交报告' }, ['late']],
  [{ tasks: ['all'] }, ['late', 'today', 'undated', 'birthday', 'month']],
])('%j moves these tasks to tomorrow', (named, moved) => {
  const tasks = [
    due('late', '交报告', '2026-12-29'),
    due('today', '买菜', TODAY),
    due('undated', '喝水', null),
    due('birthday', '妈妈生日', '2027-02-09'),
    due('month', '体检', null, 'monthly'),
  ];
  void Store.save('tasks', tasks as never);
  executeActions([{ type: 'batch_move_tasks', action: 'move_to_tomorrow', ...named }]);
  // None of the tasks was due on 1 January before, so those that are now are the ones that have
  // moved.
  const now = stored('tasks').filter(({ dueDate }) => dueDate === '2027-01-01');
  expect(now.map(({ id }) => id)).toEqual(moved);
});

test('of a batch, what isn’t understood is named, and the rest is added', () => {
  // Four entries of different worth: a good one, one with a day that can't be read, a bare string
  // instead of an object, and one without text.
  const tasks = [{ text: '买菜' }, { text: '交报告', dueDate: '改天' }, '洗衣服', { text: '' }];
  expect(cardOf({ type: 'add_task', tasks })).toContain('「交报告」日期看不懂');
  confirm();
  // The first three tasks are those of RECORDS. Behind them only two of the four entries may
  // follow: 交报告 is left out and not added without its day.
  expect(
    stored('tasks')
      .slice(3)
      .map(({ text }) => text),
  ).toEqual(['买菜', '洗衣服']);
});

// Models tend to fill in fields that they don't mean to change. Each row mixes one or more real
// changes with blanks, written as an empty string or as null.
test.each([
  { type: 'edit_sticky', note_title: '周末爬山', new_content: '', new_title: '爬山' },
  { type: 'edit_sticky', note_title: '周末爬山', new_content: null, new_title: '爬山' },
  { type: 'update_transaction', note_keyword: '机场', new_note: '', new_category: '', new_date: null, new_amount: 40 },
  { type: 'set_user_profile', chronotype: 'night', occupation: '', avoid_topics: null },
])('what %j leaves blank stays', (action) => {
  // The note needs a content here, as the one in RECORDS is empty and couldn't show that a blank
  // had wiped it.
  void Store.save('stickynotes', [{ ...note('s1', '周末爬山'), content: '六点出发' }] as never);
  expect(executeActions([action])).toEqual({ success: 1, fail: 0 });
  // The checks from here on run for every row, though a row touches only one of the three records;
  // the others hold by themselves.
  expect(stored('stickynotes')[0]!.content).toBe('六点出发');
  expect(stored('userData').avoidTopics).toBe('加班');
  // The amount is left out on purpose: the row for the bill does change it, to 40.
  expect(stored('transactions')[0]).toMatchObject({ note: '打车去机场', category: '餐饮', date: '2026-12-30' });
});

test('what can’t be done is told in words and isn’t offered', () => {
  cardOf({ type: 'send_email', to: 'a@b.cn', subject: '请假' });
  // The button is in the document but hidden, since this card has no action that could be
  // confirmed.
  expect(document.querySelector<HTMLElement>('.btn-primary')!.hidden).toBe(true);
  // Neither raw JSON nor the name of the type may reach the user.
  expect(document.querySelector('.ai-card')!.textContent).not.toMatch(/[{}]|send_email/);
});

test('the model is told of the user’s own categories', () => {
  // Goes in before the texts are asked for, because the list for the model has to include what the
  // user has added.
  void Store.save('customCategories', [{ type: 'expense', name: '宠物' }]);
  // The predicate says yes to everything it is asked. 宠物 has to stand right behind 其他 in the list
  // of categories.
  expect(actionTexts(() => true).records).toContain('其他、宠物');
  executeActions([{ type: 'add_transaction', category: '宠物', amount: 80 }]);
  // An unknown category such as 美食 ends up under 其他, as the table of cards shows. The user's own
  // one must be kept as it is.
  expect(stored('transactions')[0]).toMatchObject({ category: '宠物', amount: 80 });
});

test('no field of a model’s making breaks the card', () => {
  // The names are split at the spaces, and each round gives all of them the same odd value at
  // once.
  const fields = 'date content text tasks task_ids title note amount mood birthday occupation folder_name task';
  // Each value breaks a different assumption: null has no properties, 0 and the empty string count
  // as false, and the array is nested. `{ toString: 1 }` can't be turned into a string, so
  // String() or a template would throw. Every known type is tried with each value, and
  // `constructor` besides. The cards are only drawn, not confirmed.
  for (const value of [null, 0, '', true, [null, [1]], { toString: 1 }])
    for (const type of [...Object.keys(WRITES), 'constructor'])
      expect(() =>
        cardOf({ ...Object.fromEntries(fields.split(' ').map((name) => [name, value])), type }),
      ).not.toThrow();
});
