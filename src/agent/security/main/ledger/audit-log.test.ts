/*
 * These tests drive a real ledger in a fresh temporary folder and a clock that moves only when a
 * test moves it. Most follow one path: write entries, change the files behind the ledger's back,
 * open a new log on the same folder as a restart would, then compare the finding, the entries that
 * are left and the names of the files. A finding of null stands for traces that an interrupted
 * process may leave, and a reason for changes that count as tampering. The jobs run within the
 * test's own process.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { AuditLog, type AuditLogOptions } from './audit-log';
import { checkAudit, exportAudit, planRebuild, searchAudit } from './jobs';

/**
 * Keyed by the names that the ledger passes to `run`, so a job is called directly and its errors
 * reach the test unchanged.
 */
const JOBS = {
  'audit-check': checkAudit,
  'audit-export': exportAudit,
  'audit-rebuild': planRebuild,
  'audit-search': searchAudit,
};
const DAY = 86_400_000;

let dir: string;
let now: number;

// Months count from zero, so 5 is June and the first segment is named after 2026-06-01. At noon, a
// step of a whole day still lands on the next local date where the clocks change by an hour.
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'lorwen-audit-'));
  now = new Date(2026, 5, 1, 12).getTime();
});

/**
 * Calling it again on the same `dir` plays a restart: the new log knows just what the files tell.
 * `start` is what `init` found, put onto the log itself.
 */
async function open(
  options: Partial<AuditLogOptions> = {},
): Promise<AuditLog & { start: Awaited<ReturnType<AuditLog['init']>> }> {
  const run = async (job: string, data: unknown): Promise<unknown> => JOBS[job as keyof typeof JOBS](data as never);
  const log = new AuditLog({ dir, now: () => now, run, logger: { warn() {} }, ...options });
  return Object.assign(log, { start: await log.init() });
}

const path = (name: string): string => join(dir, 'audit', name);
/**
 * The prefix leaves out `state.json` and `segments.jsonl`, but files that were set aside keep it
 * and are counted.
 */
const files = (): string[] =>
  readdirSync(join(dir, 'audit'))
    .filter((name) => name.startsWith('audit-'))
    .sort();
const read = (name: string): string => readFileSync(path(name), 'utf8');
/**
 * Newest entry first, as a search gives them.
 */
const events = async (log: AuditLog): Promise<string[]> =>
  (await log.search()).entries.map(({ eventType }) => eventType);
const event = (eventType: string, more: object = {}) => ({ category: 'file' as const, eventType, ...more });

/**
 * Newest first as well: "c" gives c.2 and c.1, so spreading "cba" through it lists all six entries
 * of `threeDays` in the order of `events`.
 */
const twice = (day: string): string[] => [`${day}.2`, `${day}.1`];
/**
 * Writes past the ledger. A string replaces its first occurrence only.
 */
const edit = (name: string, from: string | RegExp, to: string): void =>
  writeFileSync(path(name), read(name).replace(from, to));

/** Three days with two entries each. */
async function threeDays(): Promise<void> {
  // The six entries get the sequences 1 to 6, and each new day closes the segment of the day
  // before.
  const log = await open();
  for (const day of ['a', 'b', 'c']) {
    await log.append(event(`${day}.1`));
    await log.append(event(`${day}.2`));
    now += DAY;
  }
  // The loop ends on 4 June. One day back, the clock stands on 3 June again, so what a test
  // appends next belongs to the day of the open segment.
  now -= DAY;
}

test('a first start opens a chain without a finding; it runs on across days and restarts', async () => {
  const log = await open();
  expect(log.start).toEqual({ recovered: true, tampered: null });
  expect(await log.append(event('a'))).toMatchObject({ sequence: 1, prevHash: '0'.repeat(64), timestamp: now });
  now += DAY;
  // The undefined field is gone from the stored line. It has to be gone before hashing too, or the
  // check below would compute another hash from the file.
  await (await open()).append(event('b', { detail: { path: '/x', none: undefined } }));
  expect(files()).toEqual(['audit-2026-06-01.jsonl', 'audit-2026-06-02.jsonl']);
  const next = await open();
  expect(next.start).toEqual({ recovered: false, tampered: null });
  expect(await next.verify()).toEqual({ ok: true, checked: 2, brokenAt: null });
  expect(await next.getStats()).toMatchObject({
    totalEntries: 2,
    segmentCount: 2,
    closedSegmentCount: 1,
    lastTimestamp: now,
  });
});

// With a limit of one byte each entry fills its segment, so eleven entries make eleven files.
// Sorted as plain text, "-10" would stand before "-9".
test('a full segment is followed by a numbered one, and the tenth is younger than the ninth', async () => {
  const log = await open({ maxSegmentBytes: 1 });
  for (let count = 1; count <= 11; count++) await log.append(event(`e${count}`));
  expect((await log.search({ limit: 3 })).entries.map(({ _segment }) => _segment)).toEqual([
    'audit-2026-06-01-11.jsonl',
    'audit-2026-06-01-10.jsonl',
    'audit-2026-06-01-9.jsonl',
  ]);
  expect((await (await open()).verify()).ok).toBe(true);
});

test.each([
  ['after the line', () => {}, ['b', 'a']],
  [
    'within the line',
    () => writeFileSync(path('audit-2026-06-01.jsonl'), read('audit-2026-06-01.jsonl').slice(0, -9)),
    ['a'],
  ],
])('a process that ends %s leaves no tampering behind', async (_, cut, left) => {
  // Putting back the state from before "b" leaves a segment that is one line ahead of it. A whole
  // line is taken over into the chain; one that lost its last nine characters is dropped. In both
  // cases "c" must continue the chain.
  const log = await open();
  await log.append(event('a'));
  const state = read('state.json');
  await log.append(event('b'));
  writeFileSync(path('state.json'), state);
  cut();
  const next = await open();
  expect(next.start.tampered).toBeNull();
  expect(await events(next)).toEqual(left);
  await next.append(event('c'));
  expect((await next.verify()).ok).toBe(true);
});

// Three moments of an interruption, each made by putting back an older file.
test('nor does one that ends while a segment closes, or while segments are deleted', async () => {
  const log = await open();
  await log.append(event('a'));
  const state = read('state.json');
  now += DAY;
  await log.append(event('b'));
  // This state dates from when the segment of 1 June was still the open one, although "b" has
  // closed it since.
  writeFileSync(path('state.json'), state);
  const opened = await open();
  expect([opened.start.tampered, await events(opened)]).toEqual([null, ['b', 'a']]);

  // Now the first segment is closed but its follower was not yet written.
  writeFileSync(path('state.json'), state);
  rmSync(path('audit-2026-06-02.jsonl'));
  const closed = await open();
  expect([closed.start.tampered, await events(closed)]).toEqual([null, ['a']]);
  await closed.append(event('c'));

  const old = read('audit-2026-06-01.jsonl');
  // Zero days keep only segments from today on. Today is 2 June, so the closed one of 1 June goes.
  // Writing it back looks like an end between the saving of the new list and the deletion.
  await closed.prune({ retentionDays: 0 });
  writeFileSync(path('audit-2026-06-01.jsonl'), old);
  expect((await open()).start.tampered).toBeNull();
  expect((await (await open()).verify()).ok).toBe(true);
});

test('an entry that could not be written is taken back', async () => {
  const log = await open();
  await log.append(event('a'));
  const before = read('audit-2026-06-01.jsonl');
  // A folder in the place of the file that would replace the state.
  mkdirSync(path('state.json.tmp'));
  // `record` turns the failure into null, where `append` would reject.
  expect(await log.record(event('b'))).toBeNull();
  expect(read('audit-2026-06-01.jsonl')).toBe(before);
  rmSync(path('state.json.tmp'), { recursive: true });
  // Sequence 2 shows that the failed entry moved neither the file nor the head in memory: no
  // number is skipped.
  expect(await log.append(event('c'))).toMatchObject({ sequence: 2 });
});

// Each row has the reason, the change, the entries that stay (newest first) and the number of
// files set aside. A break in a closed segment takes that segment and all later ones away: with
// b.1 changed, the files of 2 and 3 June go and only the entries of "a" stay. A break in the open
// segment shortens that file instead, so nothing is set aside.
test.each([
  ['file-hash-mismatch', () => edit('audit-2026-06-02.jsonl', 'b.1', 'B.1'), ['a.2', 'a.1'], 2],
  ['segment-missing', () => rmSync(path('audit-2026-06-01.jsonl')), [], 2],
  ['tail-mismatch', () => edit('audit-2026-06-03.jsonl', /\n.*c\.2.*/, ''), ['c.1', 'b.2', 'b.1', 'a.2', 'a.1'], 0],
  ['chain-broken-at-head', () => edit('audit-2026-06-03.jsonl', 'c.1', 'C.1'), ['b.2', 'b.1', 'a.2', 'a.1'], 0],
  ['orphan-segments', () => writeFileSync(path('audit-2026-06-04.jsonl'), '{}\n{}\n'), [...'cba'].flatMap(twice), 1],
  ['state-mismatch', () => writeFileSync(path('state.json'), '{'), [...'cba'].flatMap(twice), 0],
])('%s is found at the next start, set aside and told', async (reason, tamper, left, aside) => {
  await threeDays();
  tamper();
  const log = await open();
  // With the last line cut off, the state names an entry that the file lacks. Loading notices that
  // before the chain is checked, hence the other reason.
  expect(log.start.tampered?.reason).toBe(reason === 'tail-mismatch' ? 'state-mismatch' : reason);
  const shown = await events(log);
  expect(shown.filter((type) => type !== 'audit.tamper-detected')).toEqual(left);
  expect(shown[0]).toBe('audit.tamper-detected');
  expect(files().filter((name) => /\.tampered-\d+$/.test(name))).toHaveLength(aside);
  expect((await log.verify()).ok).toBe(true);
});

test.each(['', 'the first line'])(
  'a manifest that lacks segments is told, and they are found again (left: %j)',
  async (left) => {
    await threeDays();
    // The `s` flag lets the expression run from the first line break to the end of the file, so
    // the second case keeps just the first record.
    writeFileSync(path('segments.jsonl'), left && read('segments.jsonl').replace(/\n.*/s, '\n'));
    const log = await open();
    expect(log.start.tampered).toMatchObject({ reason: 'state-mismatch', subReason: 'state-no-segment' });
    expect(await events(log)).toEqual(['audit.tamper-detected', ...[...'cba'].flatMap(twice)]);
    // The finding is told at one start only; after that the rebuilt files agree with each other.
    expect((await open()).start.tampered).toBeNull();
  },
);

test.each([
  ['clearing', (log: AuditLog) => log.clear()],
  ['pruning', (log: AuditLog) => log.prune({ retentionDays: 0 })],
])('a process that ends while %s changes the files leaves no tampering behind', async (_, act) => {
  await threeDays();
  const log = await open();
  // Nothing can take the place of a folder: it ends before the manifest is written.
  renameSync(path('segments.jsonl'), path('before'));
  mkdirSync(path('segments.jsonl'));
  await expect(act(log)).rejects.toThrow();
  rmSync(path('segments.jsonl'), { recursive: true });
  // The old manifest returns before the restart, as a process that ended at this point would have
  // left it.
  renameSync(path('before'), path('segments.jsonl'));
  const next = await open();
  expect(next.start.tampered).toBeNull();
  await next.append(event('d'));
  expect((await (await open()).verify()).ok).toBe(true);
});

test('a clearing that could not be written changes nothing', async () => {
  await threeDays();
  const log = await open();
  mkdirSync(path('state.json.tmp'));
  await expect(log.clear()).rejects.toThrow();
  rmSync(path('state.json.tmp'), { recursive: true });
  // The same log writes on, so its head in memory must have stayed at sequence 6 as well;
  // otherwise "d" would not fit behind the old entries.
  await log.append(event('d'));
  const next = await open();
  expect([next.start.tampered, await events(next)]).toEqual([null, ['d', ...[...'cba'].flatMap(twice)]]);
});

test('closed segments are read at the start only when they were changed since; the full check reads all', async () => {
  await threeDays();
  edit('audit-2026-06-01.jsonl', 'a.1', 'A.1');
  // Resetting the time of change makes the edited file look untouched to the quick check at the
  // start.
  utimesSync(path('audit-2026-06-01.jsonl'), 0, 0);
  const log = await open();
  expect(log.start.tampered).toBeNull();
  expect(await log.verify()).toMatchObject({ ok: false, brokenAt: { reason: 'file-hash-mismatch' }, quarantined: [] });
  // The check before it moved nothing, so the break is still there. It lies in the first of three
  // segments, and all three go.
  expect((await log.verify({ quarantine: true })).quarantined).toHaveLength(3);
});

test('a file that cannot be read just now is no tampering, and nothing is written over it', async () => {
  await threeDays();
  const segment = path('audit-2026-06-03.jsonl');
  renameSync(segment, `${segment}.away`);
  mkdirSync(segment);
  // Built by hand, because `open` would reject together with `init` and leave no log to go on
  // with.
  const log = new AuditLog({ dir, now: () => now });
  await expect(log.init()).rejects.toThrow('EISDIR');
  const before = files();
  // Writers try the start again before their own work, so they fail with the same error and touch
  // no file.
  await expect(log.verify({ quarantine: true })).rejects.toThrow('EISDIR');
  await expect(log.clear()).rejects.toThrow('EISDIR');
  expect(files()).toEqual(before);
  rmSync(segment, { recursive: true });
  renameSync(`${segment}.away`, segment);
  // It goes on by itself as soon as everything can be read again.
  expect(await log.record(event('later'))).not.toBeNull();
  expect((await open()).start.tampered).toBeNull();
});

test('old segments go first, then the oldest while the ledger is too large; the open one stays', async () => {
  await threeDays();
  const log = await open();
  // 89 days ahead and 90 days back make 2 June the first day to keep, so only the segment of 1
  // June is too old.
  expect((await log.prune({ now: now + 89 * DAY })).pruned).toEqual([
    { segment: 'audit-2026-06-01.jsonl', why: 'retention' },
  ]);
  // Only closed segments count towards the limit and can be deleted. The open one stays although
  // it alone is larger than ten bytes.
  expect((await log.prune({ maxTotalBytes: 10 })).pruned).toEqual([
    { segment: 'audit-2026-06-02.jsonl', why: 'size-cap' },
  ]);
  // Nothing to delete means no entry either: the list below has two prunings, not three.
  expect(await log.prune()).toEqual({ pruned: [] });
  expect(await events(log)).toEqual(['audit.retention-pruned', 'audit.retention-pruned', 'c.2', 'c.1']);
  expect((await (await open()).verify()).ok).toBe(true);
});

test('the chain is found again without its state, also after the clock was set back and numbers became free', async () => {
  const log = await open({ maxSegmentBytes: 1 });
  for (const eventType of ['a', 'b', 'c']) await log.append(event(eventType));
  // The segments of "a" and "b" go, which frees their names. The pruning entry then closes the
  // segment of "c".
  await log.prune({ maxTotalBytes: 10 });
  // "d" gets an earlier date than the entries it follows, yet must still come out as the newest.
  now -= DAY;
  await log.append(event('d'));
  rmSync(path('state.json'));
  const found = await open();
  expect([found.start.tampered, await events(found)]).toEqual([null, ['d', 'audit.retention-pruned', 'c']]);
});

test('clearing leaves one entry and keeps the old files under other names', async () => {
  await threeDays();
  const log = await open();
  expect(await log.clear()).toEqual({ ok: true });
  // The count starts anew: the note about the clearing is entry 1 of the new chain.
  expect(await log.getStats()).toMatchObject({ totalEntries: 1, segmentCount: 1 });
  expect(files().filter((name) => name.includes('tampered'))).toHaveLength(3);
  expect([(await open()).start.tampered, await events(log)]).toEqual([null, ['audit.cleared']]);
});

test('pages of a search follow each other without repeating an entry', async () => {
  await threeDays();
  const log = await open();
  const first = await log.search({ limit: 4 });
  // Four entries from the newest, 6 to 3, end at b.1. The cursor names its segment and its
  // sequence, and the next page begins behind it.
  expect(first.nextCursor).toBe('audit-2026-06-02.jsonl:3');
  const second = await log.search({ limit: 2, cursor: first.nextCursor! });
  expect(second.entries.map(({ eventType }) => eventType)).toEqual(['a.2', 'a.1']);
  // The page before was exactly full and still gave a cursor, so the end shows only in an empty
  // page.
  expect(await log.search({ cursor: second.nextCursor! })).toEqual({ entries: [], nextCursor: null });
  await log.append(event('x', { category: 'network', decision: 'denied', detail: { url: 'https://Example.com' } }));
  // Letter case doesn't matter, but a leading space does: it is part of the keyword and occurs
  // nowhere before "Example".
  const finds = [
    { keyword: ' eXample' },
    { keyword: 'example' },
    { category: 'network' },
    { decision: 'allowed' },
  ] as const;
  const counts = await Promise.all(finds.map(async (query) => (await log.search(query)).entries.length));
  expect(counts).toEqual([0, 1, 1, 0]);
});

test('a search finds paths and commands as they are pasted', async () => {
  const log = await open();
  await log.append(event('a', { detail: { path: 'C:\\Users\\me', command: 'git commit -m "fix"' } }));
  // In the stored JSON the backslash is doubled and the quotes are escaped, so a plain comparison
  // with the raw line would miss both.
  for (const keyword of ['c:\\users', '-m "Fix"']) expect((await log.search({ keyword })).entries).toHaveLength(1);
});

test('an export holds every entry, and is an entry itself', async () => {
  await threeDays();
  const log = await open();
  const filePath = join(dir, 'out.json');
  // The entry about the export is written afterwards, so the file holds six entries and not seven.
  expect(await log.exportToFile(filePath)).toEqual({ entryCount: 6, filePath });
  const { entryCount, entries } = JSON.parse(readFileSync(filePath, 'utf8'));
  expect([entryCount, entries.map((entry: { sequence: number }) => entry.sequence)]).toEqual([6, [1, 2, 3, 4, 5, 6]]);
  expect((await events(log))[0]).toBe('audit.exported');
  await expect(log.exportToFile(join(dir, 'none', 'out.json'))).rejects.toThrow('ENOENT');
  // Neither the finished export nor the failed one leaves a temporary file behind.
  expect(readdirSync(dir)).toEqual(['audit', 'out.json']);
});

test('an id counts once, and a detail that is too long leaves its length', async () => {
  const log = await open();
  await log.append(event('a', { id: 'x' }));
  await expect(log.append(event('b', { id: 'x' }))).rejects.toThrow('[AuditLog] 重复 id 被拒: x');
  // The 20,000 letters gain two quotation marks as JSON, hence 20,002.
  const { detail } = await log.append(event('c', { detail: 'y'.repeat(20_000) }));
  expect(detail).toEqual({ truncated: true, reason: 'detail-too-large', originalBytes: 20_002 });
  await expect(new AuditLog({ dir }).append(event('d'))).rejects.toThrow('[AuditLog] 未初始化（先调用 init()）');
});
