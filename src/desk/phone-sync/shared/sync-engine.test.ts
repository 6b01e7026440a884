/*
 * Pins down what SyncEngine promises to the other end: the list of synced keys, the canonical text
 * and its hash, the outcome of merges, and the derivation and use of keys. Merges run from tables,
 * where each row gives both sides, the base they once shared and the expected result. One engine
 * serves all tests.
 */
import { createHash } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { SyncEngine } from './sync-engine';

const engine = new SyncEngine();
/**
 * Computed apart from the engine, so that a change in its way of hashing shows up.
 */
const hash = (text: string) => createHash('sha256').update(text).digest('hex');
/**
 * Builds the base in the form that a merge of lists gives back: the hash of each record under its
 * id as text.
 */
const hashes = async (...records: JsonRecord[]) => {
  const entries = records.map(async (record) => [String(record.id), await engine.hashValue(record)] as const);
  return { __recHashes: Object.fromEntries(await Promise.all(entries)) };
};

test('the synced keys stand in the order that the phone knows', () => {
  expect(engine.SYNC_KEYS).toHaveLength(52);
  expect([engine.SYNC_KEYS[0], engine.SYNC_KEYS[15], engine.SYNC_KEYS[51]]).toEqual([
    'diaries',
    'aiConfig',
    'challengeActiveInstanceId',
  ]);
  // The names are case-sensitive, and one that every plain object inherits does not count as a
  // key.
  expect(['Diaries', 'appTheme', 'constructor'].some((key) => engine.isSyncKey(key))).toBe(false);
});

// Fields sort by UTF-16 code units: the emoji begins with the unit d83d and so comes before ff5e,
// though its code point is higher. Negative zero loses its sign, NaN turns into null, and a lone
// surrogate is written as an escape.
test.each<[unknown, string]>([
  [{ b: 1, a: [true, null] }, '{"a":[true,null],"b":1}'],
  [{ '\uff5e': 1, '\u{1f600}': 2, é: 3 }, '{"é":3,"\u{1f600}":2,"\uff5e":1}'],
  [[1e21, 1.5e-7, -0, 12.5, 42, Number.NaN], '[1e+21,1.5e-7,0,12.5,42,null]'],
  ['"\\/\u0001\n\ud800中', '"\\"\\\\/\\u0001\\n\\ud800中"'],
])('%j has one text and one hash', async (value, text) => {
  expect(engine.stableStringify(value)).toBe(text);
  expect(await engine.hashValue(value)).toBe(hash(text));
});

/**
 * These three share one id and have no time, so only the base can tell which side changed.
 */
const old = { id: 'a', text: 'old' };
const ours = { id: 'a', text: 'ours' };
const theirs = { id: 'a', text: 'theirs' };
const at = (updatedAt: number | string, text: string) => ({ id: 'a', text, updatedAt });

describe('two lists of records become one', () => {
  // `lost` counts the versions reported as conflicts. An older version gives way unreported, and
  // so does one that equals the base; only a change that no time or base can rank is counted. In
  // "all deleted here", record a still has its base hash and stays deleted, while b has gained a
  // field since and returns. In "numbers first", our z keeps its place, then 9, 10 and y follow in
  // the order of visiting.
  test.each<[what: string, local: unknown[], remote: unknown[], base: JsonRecord[], merged: unknown[], lost: number]>([
    ['the later change stays', [at(2, 'ours')], [at(3, 'theirs')], [at(1, 'old')], [at(3, 'theirs')], 0],
    ['dates count as times', [at('2025-06-02', 'ours')], [at(5, 'x')], [], [at('2025-06-02', 'ours')], 0],
    ['without times ours stays', [ours], [theirs], [old], [ours], 1],
    ['only we changed it', [ours], [old], [old], [ours], 0],
    ['only they changed it', [old], [theirs], [old], [theirs], 0],
    ['deleted there', [old, { id: 'b' }], [{ id: 'b' }], [old, { id: 'b' }], [{ id: 'b' }], 0],
    ['deleted there, changed here', [ours, { id: 'b' }], [{ id: 'b' }], [old, { id: 'b' }], [ours, { id: 'b' }], 0],
    ['all deleted here', [], [old, { id: 'b', n: 1 }], [old, { id: 'b' }], [{ id: 'b', n: 1 }], 0],
    [
      'new ones follow, numbers first',
      [{ id: 'z' }],
      [{ id: 'y' }, { id: 10 }, { id: '9' }],
      [],
      [{ id: 'z' }, { id: '9' }, { id: 10 }, { id: 'y' }],
      0,
    ],
    [
      'names of objects are ids like any other',
      [{ id: 'constructor' }],
      [{ id: '__proto__' }],
      [],
      [{ id: 'constructor' }, { id: '__proto__' }],
      0,
    ],
    [
      'what has no id of its own stays once',
      [old, ours, { n: 1 }],
      [old, { id: 'b' }],
      [old],
      [old, ours, { n: 1 }, { id: 'b' }],
      0,
    ],
  ])('%s', async (_, local, remote, base, merged, lost) => {
    // An empty list on one side still merges record by record, because the other side holds
    // records.
    const result = await engine.mergeKey('tasks', local, remote, await hashes(...base));
    expect(result.merged).toEqual(merged);
    expect(result.conflicts).toHaveLength(lost);
    expect(result.changed).toBe(JSON.stringify(merged) !== JSON.stringify(local));
  });
});

// In the notes, the suffix names the side that no longer holds a list although the base was one;
// without a base it is "unknown" and the local value stays. The last element of a row is the
// remote time. With 5 against the local 0 the remote 3 wins, while equal times keep the local 2
// and report the other.
test.each<[string, unknown, unknown, unknown, { merged?: unknown; changed: boolean; notes?: string[] }, number?]>([
  ['deleted there, unchanged here', { a: 1 }, undefined, { a: 1 }, { changed: true }],
  ['deleted there, changed here', { a: 2 }, undefined, { a: 1 }, { merged: { a: 2 }, changed: false }],
  ['new here', undefined, [old], [old], { merged: [old], changed: true }],
  ['only they changed it', 1, 2, 1, { merged: 2, changed: true }],
  ['only we changed it', 2, 1, 1, { merged: 2, changed: false }],
  ['both changed it, they later', 2, 3, 1, { merged: 3, changed: true }, 5],
  ['both changed it at once', 2, 3, 1, { merged: 2, changed: false, notes: ['k'] }],
  ['a list against an object', [old], {}, [old], { merged: [old], changed: false, notes: ['k#type-mutated-remote'] }],
  ['an object against a list', {}, [old], [old], { merged: [old], changed: true, notes: ['k#type-mutated-local'] }],
  ['the same without a base', [old], {}, null, { merged: [old], changed: false, notes: ['k#type-mutated-unknown'] }],
])('a whole value: %s', async (_, local, remote, base, expected, remoteMtime = 0) => {
  const { merged, changed, conflicts } = await engine.mergeKey('k', local, remote, base, { remoteMtime });
  // A row without `merged` expects the key to be deleted, as toEqual treats a missing field like
  // an undefined one.
  expect({ merged, changed, notes: conflicts.map(({ note }) => note) }).toEqual({ notes: [], ...expected });
});

test('two ends derive one key, and open nothing that was changed', async () => {
  const [desktop, phone] = await Promise.all([engine.genEcdhKeyPair(), engine.genEcdhKeyPair()]);
  // Their lengths may differ, but both ends must pass them in the same order.
  const nonces = [engine.b64encode(engine.randBytes(16)), engine.b64encode(engine.randBytes(12))] as const;
  const secret = await engine.deriveLongSecretB64(desktop.privateKey, await engine.exportPubRaw(phone), ...nonces);
  expect(await engine.deriveLongSecretB64(phone.privateKey, await engine.exportPubRaw(desktop), ...nonces)).toBe(
    secret,
  );

  const key = await engine.importLongKey(secret);
  const sealed = await engine.sealPayload(key, { text: '日记' });
  expect(await engine.openPayload(key, sealed)).toEqual({ text: '日记' });
  const changed = engine.b64decode(sealed.c);
  // A single flipped bit is enough for the tag to fail.
  changed[0]! ^= 1;
  await expect(engine.openPayload(key, { ...sealed, c: engine.b64encode(changed) })).rejects.toThrow();
  // Without a ciphertext the engine's own error comes, before any decryption.
  await expect(engine.openPayload(key, { n: sealed.n })).rejects.toThrow('密文载荷格式不对');
});
