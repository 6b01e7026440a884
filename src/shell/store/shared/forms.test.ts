import fc from 'fast-check';
import { expect, test } from 'vitest';
import { type Form, type FormOf, seenPart, withUnseen } from './forms';
import { keyInfo, STORE_KEYS } from './keys';

// @ts-expect-error Without "?", a field that was added later would hide all records from before.
const _form: FormOf<{ id: string; added?: string }> = { id: 'text', added: 'text' };

const diary = (id: unknown, more = {}) => ({ id, date: '2026-03-04', content: '好', ...more });

test.each<[string, string, unknown, unknown]>([
  ['an element that is none', 'diaries', [null, 'x', diary('a'), {}, [diary('b')]], [diary('a')]],
  ['a record that cannot be decrypted', 'diaries', [diary('a', { content: 'lwenc:v1:x' }), diary('b')], [diary('b')]],
  ['an encrypted element', 'trash', ['lwenc:v1:x'], []],
  ['an id that is a number', 'diaries', [diary(17)], [diary('17')]],
  [
    'an amount in quotes',
    'transactions',
    [{ id: 'a', amount: '12.5', date: '' }],
    [{ id: 'a', amount: 12.5, date: '' }],
  ],
  ['a name that was taken for a number', 'userName', 123, '123'],
  [
    'lists inside a record',
    'bodyStats',
    { heightCm: 170, records: [null, { date: 'd' }] },
    { heightCm: 170, records: [{ date: 'd' }] },
  ],
  [
    'fields of another form',
    'petState',
    { coins: 5, states: null, history: 'x', coinLog: [null, { t: 1 }], name: 7, activeDays: 1 },
    { coins: 5, coinLog: [{ t: 1 }], name: '7' },
  ],
  ['an empty entry under a name of its own', 'agentSessions', { a: null, b: {} }, { b: {} }],
  [
    'a job without its times',
    'cronJobs',
    [
      { id: 'a', name: '', payload: {} },
      { id: 'b', name: '', payload: {}, spec: 60 },
    ],
    [{ id: 'b', name: '', payload: {}, spec: '60' }],
  ],
  [
    'a message of an earlier version, and one with odd sources',
    'aiChatHistory',
    [
      { role: 'user', content: '早' },
      { id: 'b', role: 'assistant', content: '早呀', sources: 'x' },
    ],
    [
      { role: 'user', content: '早' },
      { id: 'b', role: 'assistant', content: '早呀' },
    ],
  ],
  ['a goal with an odd log', 'studyGoals', [{ id: 'g', title: '', progressLog: 'x' }], [{ id: 'g', title: '' }]],
  ['another shape', 'tasks', { length: 7 }, undefined],
  [
    'a project without nodes',
    'workModeProjects',
    [{ id: 'p' }, { id: 'q', nodes: [null] }],
    [{ id: 'p' }, { id: 'q', nodes: [] }],
  ],
])('%s', (_name, key, stored, seen) => {
  expect(seenPart(keyInfo(key).form!, stored)).toEqual(seen);
});

test('what features change in their part of a value leaves the rest of it where it was', () => {
  const form: Form = [{ id: 'text', 'parts?': [{ id: 'text' }] }];
  const stored = [null, { id: 'a', parts: ['odd', { id: 'p' }], more: 1 }, { id: 'b' }, { odd: true }, { id: 'c' }];
  const seen = seenPart(form, stored) as object[];
  const [a, b, c] = seen;
  const next = [{ ...a, parts: [{ id: 'q' }, { id: 'p' }] }, c, { id: 'new' }];
  expect(withUnseen(form, stored, seen, next)).toEqual([
    null,
    { id: 'a', parts: ['odd', { id: 'q' }, { id: 'p' }], more: 1 },
    { odd: true },
    { id: 'c' },
    { id: 'new' },
  ]);
  expect(withUnseen(form, stored, seen, [b])).toEqual([null, { id: 'b' }, { odd: true }]);
});

test('nothing unseen is ever lost, and nothing seen is changed by it', () => {
  const form: Form = { '*': [{ id: 'text' }] };
  const good = fc.record({ id: fc.constantFrom('a', 'b', 'c', 'd'), n: fc.nat(2) });
  const odd = fc.constantFrom(null, 'odd', { odd: 1 });
  const lists = (element: fc.Arbitrary<unknown>) =>
    fc.dictionary(
      fc.constantFrom('x', 'y'),
      fc.uniqueArray(element, { maxLength: 6, selector: (item) => JSON.stringify(item) }),
    );
  const oddOnes = (value: unknown): string[] => JSON.stringify(value).match(/null|"odd"/g) ?? [];
  fc.assert(
    fc.property(lists(fc.oneof(good, odd)), lists(good), (stored, change) => {
      const seen = seenPart(form, stored) as Record<string, unknown>;
      const next = { ...seen, ...change };
      const all = withUnseen(form, stored, seen, next);
      expect(seenPart(form, all)).toEqual(next);
      expect(oddOnes(all)).toHaveLength(oddOnes(stored).length);
    }),
    { numRuns: 2000 },
  );
});

test('each key has a place of its own in exports and on the phone', () => {
  const keys = Object.values(STORE_KEYS) as { exported: number | false; synced?: [number, string] }[];
  for (const places of [keys.map(({ exported }) => exported), keys.map(({ synced }) => synced?.[0])]) {
    const taken = places.filter((place) => typeof place === 'number');
    expect(taken).toEqual([...new Set(taken)]);
  }
});
