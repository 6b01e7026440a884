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
import { renderConfirmCard } from './confirm-card';
import { executeActions } from './dispatcher';
import type { ActionType } from './kinds';

const NOW = new Date('2026-12-31T20:00:00');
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
for (const register of FEATURES) register();

const task = (id: string, text: string, completed = false) => ({ id, text, completed, period: 'daily', createdAt: 1 });
const diary = (id: string, date: string, content = id) => ({ id, date, content, timestamp: Date.parse(date) });
const note = (id: string, title: string, folderId: string | null = null) => ({ id, title, content: '', folderId });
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
  stickynotes: [note('s1', '周末爬山', 'f1'), note('s2', '菜谱')],
  stickyFolders: [
    { id: 'f1', name: '出行', order: 0 },
    { id: 'f2', name: '厨房', order: 1 },
  ],
  transactions: [bill('x1', 35, '打车去机场'), bill('x2', 18, '面')],
  budgets: { '2026-11': 3000 },
  checkInData: {},
  moodRecords: [{ date: TODAY, mood: 'sad', createdAt: 1, updatedAt: 1 }],
  currentMood: 'sad',
  userName: '小满',
  userData: { signature: '慢慢来' },
  aiMemories: [],
  aiUserProfile: '',
  aiCustomPersona: { instructions: '', history: [] },
  bodyStats: { heightCm: null, records: [] },
  challengeInstances: [{ id: 'c1', definitionId: 'self-drive-50', status: 'active', startDate: TODAY }],
  challengeActiveInstanceId: 'c1',
  challengeEvents: [],
  challengeProgress: {},
};

const stored = <K extends LoadedKey>(key: K): StoreValue<K> => Store.load(key)!;
const ids = (key: 'tasks' | 'diaries' | 'stickynotes' | 'stickyFolders' | 'transactions' | 'studyGoals'): string[] =>
  stored(key).map(({ id }) => id);

/** The cached values: whoever changes them in place fails. */
function freeze(value: unknown): void {
  if (typeof value !== 'object' || value === null) return;
  Object.freeze(value);
  Object.values(value).forEach(freeze);
}

const prefillTask = vi.fn();

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const [key, value] of Object.entries(RECORDS) as [LoadedKey, never][]) {
    void Store.save(key, value);
    freeze(Store.load(key));
  }
  modules.AgentModule = { prefillTask };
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
    { occupation: null, birthday: '09-03', comfort_style: 'hug' },
    () => stored('userData'),
    { occupation: '', birthday: '9-3', signature: '慢慢来' },
  ],
  set_budget: [{ amount: '2,500' }, () => stored('budgets'), { '2026-11': 3000, '2026-12': 2500 }],
  delete_transaction: [{ amount: '35', date: '2026-12-30' }, () => ids('transactions'), ['x2']],
  update_transaction: [
    { note_keyword: '机场', new_amount: 40, new_category: '交通' },
    () => stored('transactions')[0],
    { amount: 40, category: '交通', note: '打车去机场' },
  ],
  delete_diary: [{ date: '2026-12-30' }, () => ids('diaries'), ['petdiary_1']],
  update_diary: [
    { date: '2026-12-30', new_content: '改好了' },
    () => stored('diaries').filter(({ id }) => id === 'd1'),
    [{ content: '改好了', updatedAt: +NOW }],
  ],
  delete_goal: [{ title: '三体' }, () => ids('studyGoals'), []],
  delete_sticky: [{ note_title: '爬山' }, () => ids('stickynotes'), ['s2']],
  rename_sticky_folder: [{ old_name: '出行', new_name: '旅行' }, () => stored('stickyFolders')[0]!.name, '旅行'],
  delete_sticky_folder: [
    { name: '出行' },
    () => [ids('stickyFolders'), stored('stickynotes')[0]!.folderId],
    [['f2'], null],
  ],
  save_memory: [
    { content: '喜欢下雪', profile_update: '安静的人' },
    () => [stored('aiMemories')[0]?.content, stored('aiUserProfile')],
    ['喜欢下雪', '安静的人'],
  ],
  invoke_agent: [{ task: '整理桌面' }, () => prefillTask.mock.lastCall, ['整理桌面']],
  update_custom_persona: [{ instructions: '叫我队长' }, () => stored('aiCustomPersona').instructions, '叫我队长'],
  add_body_record: [
    { weight: '60.5', bodyFat: 0, height: 170 },
    () => stored('bodyStats'),
    { heightCm: 170, records: [{ date: TODAY, weight: 60.5, bodyFat: null }] },
  ],
};

test.each(Object.entries(WRITES))('%s', (type, [fields, result, expected]) => {
  expect(executeActions([{ type, ...fields }])).toEqual({ success: 1, fail: 0 });
  const after = result();
  if (typeof expected === 'object') expect(after).toMatchObject(expected!);
  else expect(after).toBe(expected);
});

const many = (count: number): unknown[] => Array.from({ length: count }, (_, n) => n);

test('a repeating task that the chat finishes comes back, and what is done stays done', () => {
  const rent = { ...task('t3', '交房租'), period: 'monthly', dueDate: TODAY, repeat: { type: 'monthly', interval: 1 } };
  void Store.save('tasks', [rent] as never);
  const tell = { type: 'complete_task', text: '房租' };
  const expected = [
    { id: 't3', completed: true, completedAt: +NOW },
    { completed: false, dueDate: '2027-01-31' },
  ];
  executeActions([tell]);
  expect(stored('tasks')).toMatchObject(expected);
  vi.setSystemTime(+NOW + 60_000);
  expect(cardOf(tell)).toBe('已经完成了「交房租」');
  executeActions([tell]);
  expect(stored('tasks')).toMatchObject(expected);
});

test('what is done with all tasks leaves the coming round of a repeating one alone', () => {
  const words = { ...task('t2', '背单词'), dueDate: '2027-01-01', repeat: { type: 'daily', interval: 1 } };
  void Store.save('tasks', [words, { ...words, id: 't3', dueDate: TODAY }] as never);
  executeActions([{ type: 'batch_move_tasks', action: 'mark_all_done', task_ids: [] }]);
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
  const done = many(60).map((n) => task(`t${n}`, '吃药', true));
  void Store.save('tasks', [...done, task('open', '吃药')] as never);
  executeActions([{ type: 'delete_task', text: '吃药' }]);
  expect(stored('tasks').filter(({ completed }) => !completed)).toEqual([]);
  expect(stored('tasks')).toHaveLength(60);
});

test('the mood of an earlier day doesn’t make up for its missed check-in', () => {
  executeActions([{ type: 'record_mood', mood: 'calm', date: '昨天' }]);
  expect(stored('moodRecords').at(-1)).toMatchObject({ date: '2026-12-30', mood: 'calm' });
  expect([stored('checkInData'), stored('currentMood')]).toEqual([{}, 'sad']);
});

test('the actions of one card build on each other, a failure stops none, and the pages follow once', () => {
  const refresh = vi.fn();
  modules.renderSidebar = refresh;
  const actions = [
    { type: 'add_task', text: '跑步' },
    { type: 'fly' },
    { type: 'complete_task', text: '跑步' },
    ...['add_diary', 'add_diary', 'add_sticky', 'add_sticky'].map((type) => ({ type, content: '同一刻' })),
  ];
  expect(executeActions(actions)).toEqual({ success: 6, fail: 1 });
  expect(stored('tasks').at(-1)).toMatchObject({ text: '跑步', completed: true });
  for (const key of ['diaries', 'stickynotes'] as const) expect(new Set(ids(key)).size).toBe(ids(key).length);
  expect(refresh).toHaveBeenCalledTimes(1);
});

test.each<[string, object, Partial<Record<LoadedKey, unknown>>?]>([
  ['an unknown type', { type: 'constructor' }],
  ['no type', {}],
  ['a category of the other kind', { type: 'add_transaction', txn_type: 'income', category: '餐饮', amount: 5 }],
  ['a day that is none', { type: 'add_transaction', category: '餐饮', amount: 5, date: '改天' }],
  ['a changed amount that is none', { type: 'update_transaction', note_keyword: '机场', new_amount: '很多' }],
  ['a change without anything new', { type: 'update_transaction', note_keyword: '机场' }],
  ['a bill without any trait', { type: 'delete_transaction', amount: ' ' }],
  ['a budget without a number', { type: 'set_budget', amount: '两千' }],
  ['a task without text', { type: 'add_task', text: ' ' }],
  ['a task that repeats in an unknown way', { type: 'add_task', text: '过生日', repeat: { type: 'yearly' } }],
  ['a batch without texts', { type: 'add_task', text: 'a', batch: true, tasks: [{ text: '' }, null] }],
  ['a keyword of one character', { type: 'complete_task', text: '背' }],
  [
    'six tasks at once',
    { type: 'delete_task', text: '任务' },
    { tasks: many(6).map((n) => task(`t${n}`, `任务${n}`)) },
  ],
  ['ids that are no list', { type: 'batch_move_tasks', action: 'mark_all_done', task_ids: 't2' }],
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
    { stickyFolders: [...RECORDS.stickyFolders, { id: 'f3', name: '出行清单' }] },
  ],
  ['a mood that is none', { type: 'record_mood', mood: '饿' }],
  ['no name', { type: 'set_nickname' }],
  ['only invalid facts', { type: 'set_user_profile', birthday: '2-30', comfort_style: 'hug' }],
  ['six check-ins', { type: 'check_in_challenge', tasks: many(6).map(() => ({ taskId: 'read' })) }],
  ['a check-in of yesterday', { type: 'check_in_challenge', date: '2026-12-30', tasks: [{ taskId: 'read' }] }],
  ['no running challenge', { type: 'check_in_challenge', tasks: [{ taskId: 'read' }] }, { challengeInstances: [] }],
  ['no measurement', { type: 'add_body_record', weight: 0 }],
])('%s is refused and changes nothing', (_name, action, records = {}) => {
  for (const [key, value] of Object.entries(records) as [LoadedKey, never][]) void Store.save(key, value);
  const save = vi.spyOn(Store, 'save');
  expect(executeActions([action as never])).toEqual({ success: 0, fail: 1 });
  expect(save).not.toHaveBeenCalled();
});

/** What the card says under the label of its last action. */
function cardOf(...actions: object[]): string {
  const messages = el('div', { id: 'ai-messages' });
  document.body.replaceChildren(messages);
  renderConfirmCard(actions as never);
  return [...messages.querySelectorAll('li')].at(-1)!.lastElementChild!.textContent;
}

test.each([
  [{ type: 'add_transaction', category: '餐饮', amount: 20, note: '午饭' }, '支出 · 餐饮 · ¥20 · 2026-12-31 · 午饭'],
  [{ type: 'add_transaction', category: '餐饮', amount: '1.5万', date: '昨天' }, '支出 · 餐饮 · ¥15000 · 2026-12-30'],
  [{ type: 'add_transaction', category: '餐饮', amount: '12，5' }, '餐饮 · 12，5现在做不了：金额看不懂'],
  [{ type: 'add_task', text: '开会', period: 'weekly', priority: 'high' }, '开会（周清单·高优先）'],
  [{ type: 'add_task', text: '开会', dueDate: '明天', repeat: { type: 'weekly' } }, '2027-01-01 每周重复'],
  [{ type: 'add_task', text: '吃药', time: '21:00', repeat: 'daily' }, '21:00 每天重复'],
  [{ type: 'add_task', batch: true, tasks: [{ text: '买菜' }, { text: '洗衣' }] }, '批量创建 2 个任务'],
  [
    { type: 'add_task', batch: true, tasks: [{ text: '买菜' }, { text: '洗衣', priority: 'low' }] },
    '洗衣（日清单·低优先）',
  ],
  [{ type: 'delete_task', text: '单词' }, '「单词」背单词背单词'],
  [{ type: 'delete_task', id: 't3', text: '背单词' }, '「交房租」'],
  [{ type: 'batch_move_tasks', action: 'mark_all_done', task_ids: ['t2'] }, '批量操作 · 全部标记完成（1 条）'],
  [{ type: 'delete_transaction', id: 'x1' }, '2026-12-30 · 餐饮 · ¥35 · 打车去机场'],
  [{ type: 'delete_transaction', id: 'x9' }, '现在做不了：没有找到这笔账'],
  [{ type: 'update_transaction', note_keyword: '机场', new_note: '打车' }, '备注改成「打车」'],
  [{ type: 'add_diary' }, '2026-12-31 · '],
  [{ type: 'add_diary', content: '雪'.repeat(50) }, `2026-12-31 · ${'雪'.repeat(40)}…全文${'雪'.repeat(50)}`],
  [{ type: 'update_diary', date: '2026-12-30', new_content: '改好了' }, '原来：d1改成：改好了'],
  [{ type: 'delete_diary', id: 'd2' }, '2026-12-30 · d2'],
  [{ type: 'delete_diary', date: '2026-12' }, '2026-12（整月 · 将删除 2 篇日记）'],
  [{ type: 'move_sticky', note_title: '爬山', folder_id: 'f2' }, '「周末爬山」移动到 厨房'],
  [{ type: 'delete_sticky_folder', name: '出行' }, '里面的 1 张便利贴会留下'],
  [{ type: 'add_goal', title: '写作', total: '10万字', unit: '字' }, '写作（目标 100000 字，分类：其他）'],
  [{ type: 'update_study', title: '读三体', delta: 30 }, '280 → 300'],
  [{ type: 'record_mood', mood: 'calm' }, '2026-12-31 · 心情「平静」'],
  [{ type: 'set_user_profile', occupation: null, birthday: '2-30', chronotype: 'night' }, '职业→清空，作息→夜猫子'],
  [{ type: 'add_body_record', weight: '60.5kg', bodyFat: null }, '2026-12-31 · 体重 60.5kg'],
  [{ type: 'add_body_record', weight: '120斤' }, '现在做不了：数字看不懂'],
  [{ type: 'save_memory', profile_update: '安静的人' }, '换掉现在的画像：安静的人'],
  [{ type: 'fly' }, '{"type":"fly"}'],
])('the card for %j says %s', (action, said) => {
  expect(cardOf(action)).toContain(said);
});

test('what an earlier action of the card may make is not missing yet', () => {
  const move = { type: 'move_sticky', note_title: '爬山', folder_name: '出差' };
  expect(cardOf(move)).toContain('现在做不了：没有找到这个分组');
  expect(cardOf({ type: 'add_sticky_folder', name: '出差' }, move)).toBe('爬山 · 出差');
});

test('a card that is confirmed after midnight writes the days that it shows', () => {
  const note = '夜宵';
  const said = cardOf(
    { type: 'add_transaction', category: '餐饮', amount: 20, note },
    { type: 'add_task', text: '还书', dueDate: '明天' },
  );
  expect(said).toContain('2027-01-01');
  vi.setSystemTime(new Date('2027-01-01T00:05:00'));
  document.querySelector<HTMLElement>('.btn-primary')!.click();
  expect(stored('transactions').find((bill) => bill.note === note)?.date).toBe(TODAY);
  expect(stored('tasks').at(-1)?.dueDate).toBe('2027-01-01');
});

test('a card whose records have changed since shows that before it writes anything', () => {
  expect(cardOf({ type: 'delete_task', text: '房租' })).toContain('「交房租」');
  void Store.save('tasks', [...stored('tasks'), task('t4', '核对房租') as never]);
  const confirm = (): void => document.querySelector<HTMLElement>('.btn-primary')!.click();
  confirm();
  expect(ids('tasks')).toEqual(['t1', 't2', 't3', 't4']);
  expect(document.querySelector('.ai-card li')!.textContent).toContain('核对房租');
  confirm();
  expect(ids('tasks')).toEqual(['t1', 't2']);
});

test('no field of a model’s making breaks the card', () => {
  const fields = 'date content text tasks task_ids title note amount mood birthday occupation folder_name task';
  for (const value of [null, 0, '', true, [null, [1]], { toString: 1 }])
    for (const type of [...Object.keys(WRITES), 'constructor'])
      expect(() =>
        cardOf({ ...Object.fromEntries(fields.split(' ').map((name) => [name, value])), type }),
      ).not.toThrow();
});
