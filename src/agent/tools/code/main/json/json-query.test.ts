import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../../testing/tool-run';
import { JsonQueryTool } from './json-query-tool';
import { queryText, type WrittenQuery } from './query';

const bills = [
  { id: 1, type: '饭', amount: 30, tag: null, on: '2026/3/5', tags: [], paid: true },
  { id: 2, type: '车', amount: 10, by: { name: '李' }, tags: ['急'], paid: true },
  { id: 3, type: '饭', amount: '120' },
  { id: 4, amount: 100, type: 0, on: '2026/10/1' },
];
const ask = (document: unknown, query: WrittenQuery) =>
  queryText(JSON.stringify(document), query) as { data: never; groups?: object; result?: object; stats: object };
const ids = (filter: NonNullable<WrittenQuery['filter']>) =>
  (ask(bills, { filter }).data as { id: number }[]).map(({ id }) => id);

test.each<[object, number[]]>([
  [{}, [1, 2, 3, 4]],
  [{ amount: { '>=': 100 } }, [3, 4]],
  [{ amount: { '>': 10, '<': 100 } }, [1]],
  [{ tag: null }, [1]],
  [{ tag: { '!=': null } }, []],
  [{ amount: { '!=': 120 } }, [1, 2, 4]],
  [{ type: '饭', amount: { in: [30, 120] } }, [1, 3]],
  [{ type: { contains: '0' } }, [4]],
  [{ tag: { contains: 'null' } }, []],
  [{ constructor: { '!=': null } }, []],
  [{ amount: { $gte: 100, lte: 110 } }, [4]],
  [{ amount: { between: [10, '30'] } }, [1, 2]],
  [{ type: { in: '饭' } }, [1, 3]],
  [{ type: { not_in: '饭' } }, [2, 4]],
  [{ amount: { '==': 120 } }, [3]],
  [{ amount: 120 }, [3]],
  [{ amount: '>= 100' }, [3, 4]],
  [{ id: [1, 4] }, [1, 4]],
  [{ 'by.name': '李' }, [2]],
  [{ by: { name: { startsWith: '李' } } }, [2]],
  [{ on: { '>=': '2026-04-01' } }, [4]],
  [{ tags: '急' }, [2]],
  [{ tags: { '!=': '急' }, paid: 'true' }, [1]],
])('filter %j', (filter, found) => {
  expect(ids(filter as never)).toEqual(found);
});

test.each<[string | object, number]>([
  ['2026-03-31', 2],
  ['2026/3/31', 2],
  [{ between: ['2026-03-01', '2026-03-31'] }, 3],
  [{ '<=': '2026-03' }, 3],
  [{ '>': '2026-03-31' }, 1],
  [{ '>=': '2026-03-31T12:00' }, 2],
  [{ '!=': '2026-03-31' }, 2],
])('a day stands for all of it: %j', (on, count) => {
  const times = ['2026-03-01', '2026-03-31', '2026-03-31T20:00:00', '2026-04-01 00:00'].map((on) => ({ on }));
  expect(ask(times, { filter: { on } }).data).toHaveLength(count);
  for (const unit of [1, 1000]) {
    const counted = times.map(({ on }) => ({ on: new Date(on.length > 10 ? on : `${on} 00:00`).getTime() / unit }));
    expect(ask(counted, { filter: { on } }).data).toHaveLength(count);
  }
});

const users = { users: [{ name: '甲', age: 3 }, { age: 5 }, { name: '乙' }], one: { a: 1 }, list: [[1, 2], 3] };
test.each<[string, unknown]>([
  ['users.*.name', ['甲', '乙']],
  ['users.0.name', '甲'],
  ['list.*', [1, 2, 3]],
  ['one', { a: 1 }],
  ['one.*', [1]],
  ['users.length', []],
  ['users.0.name.x', undefined],
  ['one.toString', undefined],
  ['none.x', undefined],
  ['$.users[0].name', '甲'],
  ['.users[].age', [3, 5]],
  ['one["a"]', 1],
])('path %s', (path, data) => {
  expect(ask(users, { path }).data).toEqual(data);
});

test('lists are sorted, grouped, counted and cut', () => {
  expect(ask([1, 5, null, 3], { sort: { order: 'desc' } }).data).toEqual([5, 3, 1, null]);
  expect(ask(bills, { sort: { field: 'type' }, select: ['id'], limit: 2.5 })).toMatchObject({
    data: [{ id: 4 }, { id: 2 }],
    stats: { limited: { from: 4, to: 2 } },
  });
  expect(ask([...bills, 7], { group_by: 'type', aggregate: { field: 'amount' } }).groups).toEqual({
    饭: { count: 2, sum: 150, avg: 75, min: 30, max: 120 },
    车: { count: 1, sum: 10, avg: 10, min: 10, max: 10 },
    '(空)': { count: 1, sum: 100, avg: 100, min: 100, max: 100 },
    '(非对象)': { count: 1 },
  });
  const amounts = [1, 2, 3, 4].map((amount) => ({ amount }));
  expect(ask(amounts, { aggregate: { field: 'amount', ops: ['median', 'x'] } }).result).toEqual({
    count: 4,
    median: 2.5,
  });
  for (const aggregate of [{ field: 'amount', ops: 'sum' }, { amount: ['SUM'] }, { sum: 'amount' }])
    expect(ask(amounts, { aggregate }).result).toEqual({ count: 4, sum: 10 });
  expect(ask(bills, { aggregate: { field: 'none' } }).result).toEqual({ count: 0 });
});

test.each<[WrittenQuery, string]>([
  [{ filter: { amount: { regex: 1 } } }, 'filter 里不认识 "regex"。可以用：>=、'],
  [{ filter: { type: { constructor: 1 } } }, 'filter 里不认识 "constructor"'],
  [{ filter: { $or: [{ id: 1 }, { id: 2 }] } }, 'filter 不支持 "$or"'],
  [{ filter: { amount: { between: { min: 1, max: 9 } } } }, 'between 要写成 [最小, 最大]'],
  [{ sort: { field: 'amount', order: 'down' } }, 'sort 里不认识 "down"'],
  [{ aggregate: { field: 'amount', by: 'type' } }, 'aggregate 里不认识 "by"'],
])('%j is refused', (query, reason) => {
  expect(() => ask(bills, query)).toThrow(reason);
});

test('the largest comes first however its order and its amounts are written; what no record has is told', () => {
  const prices = ['9', '待定', '¥1,200', '', '35元', 40].map((price) => ({ price }));
  const sorted = ['¥1,200', 40, '35元', '9', '待定', ''].map((price) => ({ price }));
  for (const sort of [{ price: 'DESC' }, { field: 'price', order: 'Descending' }, { price: -1 }])
    expect(ask(prices, { sort })).toMatchObject({ data: sorted, stats: { sorted: true } });
  expect(ask(prices, { aggregate: { field: 'price' } }).result).toEqual({ count: 4, sum: 1284, avg: 321 });
  expect(ask(prices, { sort: { cost: 'desc' } })).toMatchObject({
    message: '没有一条记录有字段 cost，结果里当作空的。记录里有：price',
    stats: { sorted: false },
  });
  expect(ask({ data: { rows: [] } }, { path: 'data.row' })).toMatchObject({ message: expect.stringContaining('rows') });
  expect(ask({ rows: [{ id: 1 }] }, { path: 'rows[?(@.id>0)]' })).toMatchObject({
    message: expect.stringContaining('id'),
  });
  expect(ask({ data: { rows: [] } }, { path: 'data.rows' })).not.toHaveProperty('message');
  expect(queryText('[{"id":1234567890123456789}]', {})).toMatchObject({ data: [{ id: '1234567890123456789' }] });
});

test('an object that is reached by a path is searched like a list of what it holds', () => {
  const users = { u1: { age: 3 }, u2: { age: 9 }, u3: { age: 6 } };
  expect(ask({ users }, { path: 'users' })).toMatchObject({ type: 'object', data: users });
  const empty = { filter: {}, sort: {}, group_by: '', aggregate: {}, select: [] };
  expect(ask({ users }, { path: 'users', ...empty })).toMatchObject({ type: 'object' });
  expect(ask({ users }, { path: 'users', filter: { age: { '>': 5 } }, sort: { age: 'desc' } }).data).toEqual([
    { age: 9 },
    { age: 6 },
  ]);
  const grouped = ask({ users }, { path: 'users', group_by: 'x', aggregate: { field: 'age', ops: ['median'] } });
  expect(grouped.groups).toMatchObject({ '(空)': { count: 3, median: 6 } });
  expect(ask([3, 4], { aggregate: { field: 'age' } })).toMatchObject({ message: expect.stringContaining('单个的值') });
});

test('a file is read beside the main process, in whatever encoding it is', async () => {
  const { call, path } = workspace({ 'a.json': '\uFEFF{"a":[1,2]}', 'b.json': '{' });
  const tool = new JsonQueryTool();
  expect(await call(tool, { source: 'a.json', path: 'a.1' })).toMatchObject({ success: true, type: 'scalar', data: 2 });
  writeFileSync(path('c.json'), Buffer.from('{"\xc3\xfb":"\xc0\xee"}', 'latin1'));
  expect(await call(tool, { source: 'c.json', path: '名' })).toMatchObject({ data: '李' });
  expect((await call(tool, { source: 'b.json' })).error).toMatch(/^JSON 解析失败 \(b\.json\): /);
  expect((await call(tool, { source: ' [1]' })).error).toBe('文件不存在:  [1]');
});
