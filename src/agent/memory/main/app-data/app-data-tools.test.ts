/*
 * Runs the agent's tools for reading and writing app data against a store in a temporary folder.
 * `appData` fills that folder with JSON files, builds a store and a context on it, and hands out
 * short functions that call a tool or read the files back. The reading tests look at what the
 * agent gets: whole records, an overview of long ones, or a range of days. The writing tests
 * compare the tool's answer with the task file and the audit log, so a change counts only once it
 * is on the disk.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import { addDays, localDateStr } from '../../../../base/data/shared/dates';
import { StoreFiles } from '../../../../shell/store/main/store-files';
import { ListAppDataKeysTool, ReadAppDataTool } from './read-app-data-tools';
import { WriteAppDataTool } from './write-app-data-tool';

/**
 * The clock that the tools see. Without a zone it is local time, so the day is 5 March wherever
 * the tests run.
 */
const NOW = new Date('2026-03-05T10:00:00');

/**
 * Makes a new folder on each call, so that no test sees the files of another.
 */
function appData(stored: Record<string, unknown> = {}) {
  const appDataDir = mkdtempSync(join(tmpdir(), 'lorwen-data-'));
  const dir = join(appDataDir, 'data');
  mkdirSync(dir);
  // A string is written as it stands, which lets a test store broken JSON such as `{`; anything
  // else is serialised.
  for (const [key, value] of Object.entries(stored))
    writeFileSync(join(dir, `${key}.json`), typeof value === 'string' ? value : JSON.stringify(value));
  // Passes values through unchanged both ways, so the files hold plain JSON that the tests can
  // write and read themselves.
  const plain = { encode: (_key: string, value: unknown) => value, decode: (_key: string, value: unknown) => value };
  const log = { info() {}, warn() {}, error() {} };
  const store = new StoreFiles({ dir, log, codec: plain as never });
  const context = toolContext({ appDataDir, store, now: () => NOW });
  return {
    store,
    read: (key: string, days = {}) => new ReadAppDataTool().call({ key, ...days }, context),
    write: (action: string, items: unknown, dataset = 'tasks') =>
      new WriteAppDataTool().call({ dataset, action, items }, context),
    // Reads the file anew on each call instead of asking the store, to see what was really
    // written.
    tasks: () => JSON.parse(readFileSync(join(dir, 'tasks.json'), 'utf8')),
    // The log lies beside the `data` folder and holds one JSON object per line. `trim` drops a
    // line break at the end, which would otherwise leave an empty line that can't be parsed.
    audit: () =>
      readFileSync(join(appDataDir, 'agent-write-audit.jsonl'), 'utf8')
        .trim()
        .split('\n')
        .map((line) => JSON.parse(line)),
    hasAudit: () => existsSync(join(appDataDir, 'agent-write-audit.jsonl')),
  };
}

test('the agent reads the records of its list, and an overview of long ones', async () => {
  const { data } = await new ListAppDataKeysTool().call({}, toolContext());
  // The `1` is an index and means the second entry. The total is pinned, so it has to follow when
  // a key is added or removed.
  expect(data).toMatchObject({ total: 41, keys: { 1: { key: 'aiChatHistoryArchive', description: '（无说明）' } } });

  // `['']` takes 4 characters as JSON, so a fill of 51,196 brings the stored list to exactly
  // 51,200, which must still be read whole. `budgets` with its 60,000 gets an overview instead.
  const fill = 51_200 - JSON.stringify(['']).length;
  const { read } = appData({
    userData: { city: '杭州', avatar: 'data:'.repeat(2000) },
    searchHistory: ['x'.repeat(fill)],
    budgets: { big: 'x'.repeat(60_000), small: 1 },
    aiUserProfile: '{',
    aiConfig: { apiKey: 'sk-1' },
  });
  expect(await read('userData')).toMatchObject({ data: { exists: true, data: { city: '杭州' } } });
  // `toMatchObject` lets further fields pass, so the absence of `avatar` needs a check of its own.
  expect(JSON.stringify(await read('userData'))).not.toContain('avatar');
  expect(await read('searchHistory')).toMatchObject({ data: { data: ['x'.repeat(fill)] } });
  expect(await read('budgets')).toMatchObject({
    data: { truncated: true, overview: { key_count: 2, top_keys: ['big', 'small'] } },
  });
  // Data that was never stored is a successful answer with null; a file that can't be parsed, as
  // on the next line, is a failure.
  expect(await read('diaries')).toMatchObject({ success: true, data: { exists: false, data: null } });
  expect(await read('aiUserProfile')).toMatchObject({ success: false, data: { parse_error: true } });
  // `aiConfig` is refused although its file exists. `Tasks` shows that case counts, and
  // `constructor` that a name inherited from `Object.prototype` doesn't pass for a key.
  for (const key of ['aiConfig', 'agentSessions', 'Tasks', 'constructor'])
    expect(await read(key)).toMatchObject({
      success: false,
      error: expect.stringContaining(`不可读取的数据键: "${key}"`),
    });
});

test('of a long list, the agent reads the days that it asks for', async () => {
  // Noon keeps a timestamp well inside its local day.
  const at = (day: string) => Date.parse(`${day}T12:00:00`);
  // All the payments have a timestamp within the week, but only the first three a `date` in it, so
  // the range must go by `date`.
  const { read } = appData({
    transactions: Array.from({ length: 1000 }, (_, n) => ({
      id: `t${n}`,
      amount: n,
      date: n < 3 ? '2026-03-04' : '2025-01-01',
      timestamp: at('2026-03-04'),
      note: '午饭'.repeat(20),
    })),
    tasks: [
      { id: 'due', text: '交稿', dueDate: '2026-03-05', createdAt: at('2025-01-01') },
      { id: 'done', text: '跑步', dueDate: null, createdAt: at('2025-01-01'), completedAt: at('2026-03-03') },
      { id: 'old', text: '旧的', createdAt: at('2026-03-01') },
      { id: 'odd', text: '没有日子', createdAt: '？' },
    ],
  });
  const week = { date_from: '2026-03-02', date_to: '2026-03-05' };
  expect(await read('transactions')).toMatchObject({ data: { truncated: true } });
  expect(await read('transactions', week)).toMatchObject({
    data: { data: [{ id: 't0' }, { id: 't1' }, { id: 't2' }] },
  });
  // `due` counts by its due date and `done` by the day it was finished, although both were created
  // in 2025. `old` has only its creation on 1 March, one day before the range.
  expect(await read('tasks', week)).toMatchObject({ data: { data: [{ id: 'due' }, { id: 'done' }] } });
  // Without `date_from` the range is open at its start. `due` and `done` now match by their
  // creation, `old` comes in, and `odd` stays out as its creation is no time.
  expect(await read('tasks', { date_to: '2026-03-02' })).toMatchObject({
    data: { data: [{ id: 'due' }, { id: 'done' }, { id: 'old' }] },
  });
  expect(await read('tasks', { date_from: '上周' })).toMatchObject({ success: false });
  expect(await read('tasks', { date_from: '2026-03-05', date_to: '2026-03-02' })).toMatchObject({ success: false });
});

test('money comes with its sums, times as people write them, and the pet’s diaries stay out', async () => {
  const timestamp = Date.parse('2026-03-04T08:05:00');
  const paid = (amount: number, category: string) => ({
    id: `t${amount}`,
    note: '',
    type: 'expense',
    amount,
    category,
    date: '2026-03-04',
    timestamp,
  });
  const { read, store } = appData({
    transactions: [paid(0.1, '餐饮'), paid(0.2, '餐饮'), paid(9, '交通')],
    diaries: [
      { id: 'petdiary_1', date: '2026-03-04', content: '🐾', timestamp },
      { id: 'diary_1', date: '2026-03-04', content: '累', timestamp },
    ],
  });
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so the 0.3 holds only if sums are rounded.
  // The larger sum comes first, although the other category was stored first.
  const sums = [
    { category: '交通', sum: 9, count: 1 },
    { category: '餐饮', sum: 0.3, count: 2 },
  ];
  // `toMatchObject` compares the length of arrays, so the two empty objects stand for payments
  // that must be there but whose content doesn't matter.
  expect((await read('transactions')).data).toMatchObject({
    sums: { expense: 9.3, expense_by_category: sums },
    data: [{ timestamp: '2026-03-04 08:05' }, {}, {}],
  });
  // The key may also come as `dataset`, the name that the writing tool uses. A list of one shows
  // that the pet's diary is left out.
  const named = { dataset: 'diaries' };
  expect((await new ReadAppDataTool().call(named, toolContext({ store }))).data).toMatchObject({
    data: [{ id: 'diary_1' }],
  });
});

test('what isn’t a list is read by days, too', async () => {
  // Newest first: index 0 is 5 March 2026 and index 1 is 4 March, the two days that `since` lets
  // through.
  const days = Array.from({ length: 400 }, (_, n) => localDateStr(addDays(NOW, -n)));
  // The days sit in a different place in each value: in `records`, in the keys of an object, in
  // the `at` of log entries, in months, or one level deeper under a challenge.
  const { read } = appData({
    bodyStats: {
      heightCm: 170,
      records: days.map((date, n) => ({ id: `bs-${n}`, date, weight: 60, note: '早上空腹'.repeat(20) })),
    },
    checkInData: Object.fromEntries(days.map((day) => [day, true])),
    studyGoals: [
      {
        id: 'read',
        title: '读书',
        createdAt: addDays(NOW, -500).getTime(),
        progressLog: days.map((day) => ({
          from: 1,
          to: 2,
          at: Date.parse(`${day}T12:00:00`),
          note: '读完一章'.repeat(40),
        })),
      },
      { id: 'old', title: '旧的', createdAt: addDays(NOW, -500).getTime() },
    ],
    budgets: { '2026-02': 3000, '2026-03': 4000 },
    challengeProgress: { water: { '2026-03-04': { done: 1 }, '2025-03-04': { done: 0 } } },
  });
  const since = { date_from: '2026-03-04' };
  expect(await read('bodyStats', since)).toMatchObject({
    data: { data: { heightCm: 170, records: [{ date: '2026-03-05' }, { date: '2026-03-04' }] } },
  });
  // `read` was created 500 days ago and is found through its log, which is itself cut to two
  // entries. `old` has nothing in the range and drops out.
  expect((await read('studyGoals', since)).data).toMatchObject({ data: [{ id: 'read', progressLog: [{}, {}] }] });
  expect((await read('checkInData', since)).data).toMatchObject({ data: { '2026-03-05': true, '2026-03-04': true } });
  // A month must stay when the range begins in the middle of it, as 4 March does here.
  expect((await read('budgets', since)).data).toMatchObject({ data: { '2026-03': 4000 } });
  // `toHaveProperty` compares the whole value, so this also shows that the day in 2025 is gone,
  // which `toMatchObject` would let pass.
  expect((await read('challengeProgress', since)).data).toHaveProperty('data', {
    water: { '2026-03-04': { done: 1 } },
  });
});

test('new tasks stand in the list at once, beside what a page has just changed', async () => {
  const { write, tasks, audit, store } = appData({ tasks: [{ id: 't1', text: '旧的', completed: false }] });
  // Not awaited until the tool has run, so the page's change and the agent's meet. If the tool
  // wrote back an older list, `completed: true` would be lost.
  const waiting = store.save({
    changes: [{ key: 'tasks', change: { to: [{ id: 't1', text: '旧的', completed: true }] } }],
  } as never);
  // The first three items are valid, and a null `period` counts as left out. The eleven behind
  // them are refused, in the order of the reasons expected below.
  const items = [
    { text: ' 背单词 ', dueDate: '2026-03-06', time: '08:30', priority: 'high' },
    { text: '周计划', period: 'weekly' },
    { text: '浇花', period: null, repeat: 'weekly' },
    'x',
    { text: 5 },
    { text: ' ' },
    { text: '长'.repeat(201) },
    { text: 'x', dueDate: '2026-02-30' },
    { text: 'x', time: '24:00' },
    { text: 'x', priority: 'urgent' },
    { text: 'x', period: 'week' },
    { text: 'x', repeat: 'yearly' },
    { text: 'x', repeat: { type: 'weekly', interval: 1, until: null, days: [1, 3] } },
    { text: 'x', due: '2026-03-06' },
  ];
  const result = await write('add_tasks', items);
  await waiting;
  expect(result).toMatchObject({
    message:
      '已写入任务清单：新增 3 条待办，跳过 11 条（校验未过）。新任务会立即出现在用户的任务列表里（来源标记为 agent）。',
  });
  // The reasons follow the order of the items, so another bad item needs its reason at the same
  // place. `2026-02-30` has the right shape and is refused because there is no such day.
  expect((result.data as { skipped: { reason: string }[] }).skipped.map(({ reason }) => reason)).toEqual([
    '条目必须是对象',
    '缺少 text 字段',
    'text 不能为空',
    'text 过长（>200 字）',
    'dueDate 格式应为 YYYY-MM-DD：2026-02-30',
    'time 格式应为 HH:MM：24:00',
    'priority 只能是 high/medium/low',
    'period 只能是 daily/weekly/monthly',
    'repeat：只能按天、按周或按月重复',
    expect.stringMatching(/^repeat 里没有 days/),
    '没有 due 这个字段，可以写的有：text、dueDate、time、priority、period、repeat',
  ]);
  const ms = NOW.getTime();
  // The old task stays first and carries the page's change. The new text is trimmed, an absent or
  // null `period` becomes `daily`, and the short `weekly` is stored as a rule with an interval of
  // 1.
  expect(tasks()).toMatchObject([
    { id: 't1', completed: true },
    {
      text: '背单词',
      dueDate: '2026-03-06',
      time: '08:30',
      priority: 'high',
      period: 'daily',
      createdAt: ms,
      source: 'agent',
    },
    { period: 'weekly', dueDate: null },
    { period: 'daily', repeat: { type: 'weekly', interval: 1 } },
  ]);
  // The clock stands still, so the three new tasks share one `createdAt`; their ids must differ
  // all the same.
  expect(new Set(tasks().map(({ id }: { id: string }) => id)).size).toBe(4);
  // One call leaves one line in the log, even though it added three tasks.
  expect(audit()).toMatchObject([
    { actor: 'agent', action: 'add_tasks', added: [{ text: '背单词' }, {}, {}], skippedCount: 11 },
  ]);
});

test('a repeating task that the agent finishes comes back', async () => {
  const rent = { id: 't1', text: '交房租', completed: false, dueDate: '2099-12-31' };
  const { write, tasks } = appData({ tasks: [{ ...rent, repeat: { type: 'monthly', interval: 1 } }] });
  await write('update_tasks', [{ id: 't1', completed: true }]);
  // The finished task stays, and an open copy follows one month on: 31 December 2099 leads to 31
  // January 2100.
  expect(tasks()).toMatchObject([{ completed: true }, { text: '交房租', completed: false, dueDate: '2100-01-31' }]);
});

test('tasks are changed by their id', async () => {
  const open = { id: 't1', text: '甲', completed: false, completedAt: null, dueDate: '2026-03-09', priority: 'low' };
  const { write, tasks } = appData({
    tasks: [open, { ...open, id: 't2', completed: true, completedAt: 5 }, { ...open, id: 't3' }, { ...open, id: 't4' }],
  });
  // The first four changes are accepted and the six behind them skipped. The string `'true'` is
  // taken as the boolean, while `'done'` isn't.
  const result = await write('update_tasks', [
    { id: 't1', completed: true, text: ' 乙 ' },
    { id: 't2', completed: true },
    { id: 't3', completed: 'true', dueDate: null },
    // All that isn't meant is null.
    { id: 't4', completed: true, text: null, dueDate: null, priority: null },
    { id: 't9' },
    { text: 'x' },
    { id: 't3', text: ' ' },
    { id: 't3', status: 'done' },
    { id: 't3', completed: 'done' },
    { id: 't3' },
  ]);
  const ms = NOW.getTime();
  const done = { completed: true, completedAt: ms, updatedAt: ms };
  // `t2` was finished before and keeps its `completedAt` of 5; only `updatedAt` moves. The null
  // `dueDate` clears the day of `t3`, but in `t4`, where text, day and priority are all null, the
  // nulls count as left out and the values stay.
  expect(tasks()).toEqual([
    { ...open, text: '乙', ...done },
    { ...open, id: 't2', completed: true, completedAt: 5, updatedAt: ms },
    { ...open, id: 't3', ...done, dueDate: null },
    { ...open, id: 't4', ...done },
  ]);
  expect(result.data).toMatchObject({
    updatedIds: ['t1', 't2', 't3', 't4'],
    skipped: [
      { reason: 'id 不存在' },
      { id: '', reason: '缺少 id' },
      { reason: 'text 为空或超过 200 字' },
      { reason: '没有 status 这个字段，可以写的有：id、text、completed、dueDate、time、priority' },
      { reason: 'completed 只能是 true/false' },
      { reason: '没有写要改什么，可以改的有：text、completed、dueDate、time、priority' },
    ],
  });
});

test('a task that loses its day keeps no time that would give it one again', async () => {
  const { write, tasks } = appData({ tasks: [{ id: 't1', text: '甲', dueDate: '2026-03-09', time: '10:00' }] });
  // Only `dueDate` is sent, so the null `time` has to come from the tool itself.
  await write('update_tasks', [{ id: 't1', dueDate: null }]);
  expect(tasks()).toMatchObject([{ dueDate: null, time: null }]);
});

test('what is no list of tasks stays as it is', async () => {
  // `[{` can't be parsed, and `{ odd: true }` is good JSON but no list. Both get the same answer,
  // and neither leaves a line in the audit log.
  for (const stored of ['[{', { odd: true }]) {
    const { write, hasAudit } = appData({ tasks: stored });
    expect(await write('add_tasks', [{ text: 'x' }])).toMatchObject({
      error: '读取现有任务失败（文件损坏？）：原文件已隔离保留',
    });
    expect(hasAudit()).toBe(false);
  }
  const { write } = appData();
  // A call with 21 items is refused as a whole, not cut to the first 20. The array of the third
  // row is accepted as such, but its only item fails, so nothing is written.
  for (const [items, error] of [
    [[], 'items 必须是非空数组'],
    [Array(21).fill({ text: 'x' }), '单次最多 20 条（当前 21 条），请分批或精简'],
    [[{ text: '' }], '没有任何一条通过校验，未写入'],
  ] as const)
    expect(await write('add_tasks', items)).toMatchObject({ success: false, error });
  // The item would do for `tasks`, so the refusal is about the dataset alone.
  expect(await write('add_tasks', [{ text: 'x' }], 'diaries')).toMatchObject({
    error: expect.stringContaining('"diaries" 不可写入'),
  });
});
