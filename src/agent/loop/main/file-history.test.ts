/*
 * Leads `FileHistory` through fixed stories on real files in a temporary folder and compares the
 * disk afterwards. A story begins a task, lets the history keep its targets before they change,
 * changes the files as a tool would, and mostly ends with a rewind. `open` gives another history
 * on the same snapshots, as after a restart. Histories from `open` share a clock that moves on
 * with each reading and that a test can set ahead by days. The trash of `setUp` deletes for good
 * and notes the paths in order.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { moveEntry } from '../../../base/files/main/move-entry';
import type { TargetPath } from '../../security/main/target-path';
import { FileHistory } from './file-history';
import type { Farewell } from './file-history-restoring';

function setUp() {
  // The real path matters: a rewind compares folders with their resolved paths, and a temporary
  // folder reached through a link would be taken for one that has become a link.
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-history-')));
  const clock = { now: Date.parse('2026-03-01') };
  const open = () => new FileHistory(join(root, '.agent-snapshots'), () => new Date(clock.now++));
  const at = (path: string) => join(root, path);
  const write = (path: string, content: string | Uint8Array) => {
    mkdirSync(join(at(path), '..'), { recursive: true });
    writeFileSync(at(path), content);
  };
  const read = (path: string) => (existsSync(at(path)) ? readFileSync(at(path), 'utf8') : null);
  const target = (path: string, operation: TargetPath['operation'] = 'write'): TargetPath => ({
    path: at(path),
    operation,
  });
  const trashed: string[] = [];
  // A regular file that an older one replaces isn't trashed, as `backUp` says yes. New files, and
  // whatever else stands in the way, go through `trash` and are noted relative to the root.
  const farewell = {
    backUp: () => true,
    trash: async (path: string) => {
      trashed.push(path.slice(root.length + 1));
      rmSync(path, { recursive: true });
    },
  };
  return { root, clock, open, at, write, read, target, trashed, farewell };
}

/** Whoever has changed the files. */
const rewind = async (history: FileHistory, task: string, farewell: Farewell) =>
  history.rewind(task, farewell, await history.othersSince(task));

test('a task is taken back byte for byte, also after the application was killed', async () => {
  const { root, open, at, write, read, target, trashed, farewell } = setUp();
  const bytes = Uint8Array.from([0xff, 0x00, 0xfe, 0x0d]);
  write('w/a.bin', bytes);
  write('w/run.sh', '#!/bin/sh');
  chmodSync(at('w/run.sh'), 0o755);
  write('w/old/deep/b.txt', 'b');
  symlinkSync('a.bin', at('w/link'));

  const history = open();
  await history.begin(at('w'), 'm1', 's1');
  await history.keep('m1', [
    target('w/a.bin'),
    target('w/run.sh', 'delete'),
    target('w/link', 'delete'),
    target('w/none', 'read'),
  ]);
  write('w/a.bin', 'changed');
  // `a.bin` is kept a second time when it already holds `changed`. The first copy has to win, or
  // the rewind would bring that text back.
  await history.keep('m1', [
    target('w/a.bin'),
    target('w/new/x/c.txt'),
    target('w/old', 'delete'),
    { ...target('w/old/deep/b.txt', 'delete'), withFolder: true },
  ]);
  for (const path of ['w/run.sh', 'w/link', 'w/old']) rmSync(at(path), { recursive: true });
  write('w/new/x/c.txt', 'new');
  await history.keep('m1', [target('w/old')]);
  write('w/old', 'a file now');

  const later = open();
  expect(later.pathsSince('m2')).toBeNull();
  const { changed, failures } = await rewind(later, 'm1', farewell);
  // `w/new` and `w/new/x` are removed too but not listed: a new folder that goes doesn't count as
  // a change.
  expect(changed.map((path) => path.slice(root.length + 1))).toEqual([
    'w/a.bin',
    'w/link',
    'w/new/x/c.txt',
    'w/old',
    'w/old/deep/b.txt',
    'w/run.sh',
  ]);
  expect(failures).toEqual([]);
  expect(new Uint8Array(readFileSync(at('w/a.bin')))).toEqual(bytes);
  expect([read('w/old/deep/b.txt'), read('w/new'), statSync(at('w/run.sh')).mode & 0o777]).toEqual(['b', null, 0o755]);
  expect(trashed).toEqual(['w/new/x/c.txt', 'w/old']);
  expect((await rewind(later, 'm1', farewell)).changed).toEqual([]);
});

test('later tasks of the conversation go with it, those of others stay and do not bring it back', async () => {
  const { open, at, write, read, target, farewell } = setUp();
  const history = open();
  const change = async (task: string, path: string) => {
    await history.keep(task, [target(path)]);
    write(path, `${read(path) ?? ''}${task}`);
  };
  write('w/f', 'o');
  await history.begin(at('w'), 'a', 's1');
  await history.begin(at('w'), 'b', 's2');
  await history.begin(at('v'), 'c', 's1');
  await change('a', 'w/f');
  await change('b', 'w/f');
  await change('b', 'w/g');
  await change('c', 'v/h');
  expect(read('w/f')).toBe('oab');

  await rewind(history, 'a', farewell);
  expect([read('w/f'), read('w/g'), read('v/h')]).toEqual(['o', 'b', null]);
  write('w/f', 'by hand');
  await rewind(history, 'b', farewell);
  // `f` held `oa` when `b` came to it. Giving that back would revive the work of `a`, which is
  // already undone, so it has to be `o`.
  expect([read('w/f'), read('w/g')]).toEqual(['o', null]);
});

test('what somebody else writes between two tasks and after them stays, unless they choose the old version', async () => {
  const { open, at, write, read, target, farewell } = setUp();
  const history = open();
  const change = async (task: string, path: string) => {
    await history.begin(at('w'), task, 's1');
    await history.keep(task, [target(path)]);
    write(path, `${read(path) ?? ''} ${task}`);
    // Notes what the task has left there. What differs from it later was written by somebody else,
    // and `othersSince` can name it.
    await history.written(task, [target(path)]);
  };
  for (const name of ['between', 'after', 'moved']) write(`w/${name}`, 'old');
  await change('one', 'w/between');
  await change('one', 'w/after');
  await history.keep('one', [{ ...target('w/moved', 'delete'), movedTo: at('w/x') }, target('w/x')]);
  renameSync(at('w/moved'), at('w/x'));
  await history.written('one', [{ ...target('w/moved', 'delete'), movedTo: at('w/x') }, target('w/x')]);
  await change('one', 'w/x');
  write('w/between', `${read('w/between')} mine`);
  await change('two', 'w/between');
  for (const name of ['after', 'x']) write(`w/${name}`, `${read(`w/${name}`)} mine`);

  // `two` has touched `between` alone, and what was added there by hand came before it. So there
  // is nothing to choose yet.
  expect(await history.othersSince('two')).toEqual([]);
  await history.rewind('two', farewell);
  expect(read('w/between')).toBe('old one mine');
  expect(await open().othersSince('one')).toEqual(['after', 'between', 'x'].map((name) => at(`w/${name}`)));
  // `after` is given up for its old version. `between` keeps the text written by hand, and `x`
  // goes back to the name `moved` with all that was written in it since.
  await history.rewind('one', farewell, [at('w/after')]);
  expect(readdirSync(at('w'))).toEqual(['after', 'between', 'moved']);
  expect(['after', 'between', 'moved'].map((name) => read(`w/${name}`))).toEqual([
    'old',
    'old one mine',
    'old one mine',
  ]);
});

test('a file stays as it is when its old content is gone or there is no place for the present one', async () => {
  const { root, open, at, write, read, target, farewell } = setUp();
  const history = open();
  await history.begin(at('w'), 'm1', null);
  write('w/f', 'old');
  await history.keep('m1', [target('w/f')]);
  write('w/f', 'new');
  const noTrash = { backUp: () => false, trash: () => Promise.reject(new Error('busy')) };
  expect((await rewind(history, 'm1', noTrash)).failures).toEqual([`${at('w/f')}：busy`]);
  rmSync(join(root, '.agent-snapshots/files'), { recursive: true });
  // Now the copy is missing. It is looked up before the present file is touched, so `new` stays
  // and nothing half made is left beside it.
  expect((await rewind(history, 'm1', farewell)).failures).toHaveLength(1);
  expect([read('w/f'), readdirSync(at('w'))]).toEqual(['new', ['f']]);
});

test('what is moved is not copied, and comes back from wherever it went, also when the user has changed it there', async () => {
  const { root, open, at, write, read, target, farewell } = setUp();
  const copies = () => readdirSync(join(root, '.agent-snapshots')).includes('files');
  let history = open();
  await history.begin(at('w'), 'm1', null);
  // With `isDone` false the task was cut off between the keeping and the move. The history then
  // names a place that the file never reached.
  const move = async (from: string, to: string, isDone = true) => {
    await history.keep('m1', [{ ...target(from, 'delete'), movedTo: at(to) }, target(to)]);
    mkdirSync(dirname(at(to)), { recursive: true });
    if (isDone) renameSync(at(from), at(to));
  };
  for (const name of ['film', 'plan', 'gone', 'late']) write(`w/${name}`, name);
  for (const name of ['film', 'plan', 'gone']) await move(`w/${name}`, `w/new/${name}`);
  await move('w/new/film', 'w/newer/film');
  await move('w/late', 'w/new/late', false);
  history = open();
  // The record says `newest`, but the file still lies in `newer`. Its stamp, unchanged at the
  // place before, tells where to fetch it.
  await move('w/newer/film', 'w/newest/film', false);
  expect(copies()).toBe(false);
  write('w/new/plan', 'by hand');
  rmSync(at('w/new/gone'));

  const { failures } = await rewind(history, 'm1', farewell);
  // `gone` is the one that can't come back. `plan` returns with the text it was given at its new
  // place, and `late`, which never left, is let be.
  expect(failures).toEqual([expect.stringContaining(`${join('w', 'gone')}：它被移走以后又删掉了`)]);
  expect(readdirSync(at('w'))).toEqual(['film', 'late', 'plan']);
  expect(['w/film', 'w/late', 'w/plan'].map(read)).toEqual(['film', 'late', 'by hand']);
  // It has been told.
  expect(await rewind(history, 'm1', farewell)).toEqual({ changed: [], failures: [], stayed: [] });
});

// A rename can't cross file systems, so the content has to be copied on the way back. The file
// first gets a temporary name on the disk where it lies and is then moved over.
test.skipIf(!existsSync('/dev/shm'))('what was moved to another disk comes back, with its time', async () => {
  const { open, at, write, read, target, farewell } = setUp();
  const disk = mkdtempSync('/dev/shm/lorwen-history-');
  write('w/photo', 'photo');
  const time = new Date('2020-01-01');
  utimesSync(at('w/photo'), time, time);
  const history = open();
  await history.begin(at('w'), 'm1', null);
  for (const [from, to] of [
    [at('w/photo'), join(disk, 'photo')],
    [join(disk, 'photo'), join(disk, 'again')],
  ] as const) {
    await history.keep('m1', [
      { path: from, operation: 'delete', movedTo: to },
      { path: to, operation: 'write' },
    ]);
    await moveEntry(from, to);
  }
  // A new file takes the name while the photo is away. It mustn't replace the record of the move,
  // or the rewind wouldn't know where the photo went.
  await history.keep('m1', [target('w/photo')]);
  write('w/photo', 'new');
  expect((await rewind(history, 'm1', farewell)).failures).toEqual([]);
  expect([read('w/photo'), statSync(at('w/photo')).mtime, readdirSync(disk)]).toEqual(['photo', time, []]);
  rmSync(disk, { recursive: true });
});

test('a rewind that was cut off is taken to its end by the next one', async () => {
  const { open, at, write, read, target, farewell } = setUp();
  write('w/film', 'film');
  write('w/a', 'a');
  const history = open();
  await history.begin(at('w'), 'm1', null);
  await history.keep('m1', [{ ...target('w/film', 'delete'), movedTo: at('w/films/film') }, target('w/films/film')]);
  mkdirSync(at('w/films'));
  renameSync(at('w/film'), at('w/films/film'));
  await history.keep('m1', [target('w/new')]);
  write('w/new', 'new');
  // Never settles, so the first rewind hangs in the trash for good, like one whose process was
  // killed.
  const killed = new Promise<never>(() => {});
  const reached = new Promise<void>((reach) => {
    const trash = () => {
      reach();
      return killed;
    };
    void rewind(history, 'm1', { ...farewell, trash });
  });
  await reached;
  // Moved files are set aside before new ones are trashed, so `film` has a temporary name at this
  // moment. The next rewind finds it by that name, which was saved beforehand.
  expect(read('w/films/film')).toBeNull();
  expect((await rewind(open(), 'm1', farewell)).failures).toEqual([]);
  expect([readdirSync(at('w')), read('w/film')]).toEqual([['a', 'film'], 'film']);
});

test('large files that are deleted lie in the trash only', async () => {
  const { root, open, at, write, read, target, farewell } = setUp();
  write('w/film', '');
  truncateSync(at('w/film'), 201 * 1024 * 1024);
  const history = open();
  await history.begin(at('w'), 'm1', null);
  await history.keep('m1', [target('w/film', 'delete')]);
  rmSync(at('w/film'));
  expect(existsSync(join(root, '.agent-snapshots/files'))).toBe(false);
  // There is no copy, and the rewind reports no failure for it: the file just doesn't come back.
  expect([(await rewind(history, 'm1', farewell)).failures, read('w/film')]).toEqual([[], null]);
});

test('a rewind touches nothing behind a folder that has become a link', async () => {
  const { open, at, write, read, target, farewell } = setUp();
  write('w/old/a', 'old');
  write('elsewhere/a', 'a');
  write('elsewhere/b', 'b');
  const history = open();
  await history.begin(at('w'), 'm1', null);
  await history.keep('m1', [target('w/old/a'), target('w/old/b')]);
  rmSync(at('w/old'), { recursive: true });
  symlinkSync(at('elsewhere'), at('w/old'));
  // `a` fails because its folder is a link now. `b` was new to the task, and removing it through
  // the link would delete the one in `elsewhere`; it is passed over without a failure.
  expect((await rewind(history, 'm1', farewell)).failures).toHaveLength(1);
  expect([read('elsewhere/a'), read('elsewhere/b')]).toEqual(['a', 'b']);
});

test('copying ends with the stop', async () => {
  const { root, open, at, write, target } = setUp();
  write('w/log', '');
  truncateSync(at('w/log'), 2 * 1024 ** 3);
  const history = open();
  await history.begin(at('w'), 'm1', null);
  const stop = new AbortController();
  // Not awaited: the stop has to come while the copy is being made, and 2 GiB leave time for that.
  const keeping = history.keep('m1', [target('w/log')], stop.signal);
  const copies = () =>
    existsSync(join(root, '.agent-snapshots/files')) ? readdirSync(join(root, '.agent-snapshots/files')) : [];
  await expect.poll(() => copies().length).toBe(1);
  stop.abort(new Error('stopped'));
  await expect(keeping).rejects.toThrow('stopped');
  await expect.poll(copies).toEqual([]);
  expect(history.pathsSince('m1')).toEqual([]);
  rmSync(root, { recursive: true });
});

test('snapshots are kept for thirty days, and no content longer', async () => {
  const { root, clock, open, at, write, target } = setUp();
  write('w/f', 'old');
  const history = open();
  await history.begin(at('w'), 'old', null);
  await history.keep('old', [target('w/f')]);
  clock.now += 20 * 86_400_000;
  write('w/f', 'newer');
  await history.begin(at('w'), 'new', null);
  await history.keep('new', [target('w/f')]);
  const contents = () => readdirSync(join(root, '.agent-snapshots/files')).length;
  expect(contents()).toBe(2);
  // Now `old` is 31 days old and `new` 11, on either side of the thirty.
  clock.now += 11 * 86_400_000;
  const later = open();
  expect([later.pathsSince('old'), later.pathsSince('new')]).toEqual([null, [at('w/f')]]);
  expect(contents()).toBe(1);
});

test('where copies take too much room, those of the oldest tasks go, never those of the latest', async () => {
  const { root, clock, at, write, read, target, farewell } = setUp();
  const history = new FileHistory(
    join(root, '.agent-snapshots'),
    () => new Date(clock.now++),
    () => true,
    async () => 2500,
  );
  const startedAt: number[] = [];
  for (const [index, task] of ['1', '2', '3', '4', '5'].entries()) {
    write(`w/${task}`, task.repeat(1000));
    startedAt.push(clock.now);
    await history.begin(at('w'), task, task);
    await history.keep(task, [target(`w/${task}`), target('w/1')]);
    write(`w/${task}`, 'new');
    // Copies take 1000, 2003 and 3003 bytes with the first three tasks. The third is over 2500,
    // but the latest three are spared. The fourth makes 4003, so `1` goes and 3003 remain; the
    // fifth makes 4003 again and `2` goes. The 3 bytes of `new` from `w/1` are one copy that the
    // later tasks share.
    expect(history.hearForgotten() > 0).toBe(index >= 3);
  }
  expect(['1', '2', '3', '4', '5'].map((task) => history.pathsSince(task) !== null)).toEqual([
    ...[false, false],
    ...[true, true, true],
  ]);
  await rewind(history, '3', farewell);
  expect(read('w/3')).toBe('3'.repeat(1000));
});

test('a damaged history is set aside; one that cannot be read is never replaced', async () => {
  const { root, open, at, write } = setUp();
  write('.agent-snapshots/history.json', '{"version":1,');
  await open().begin(at('w'), 'm1', null);
  const names = readdirSync(join(root, '.agent-snapshots'));
  expect(names).toEqual(['history.json', expect.stringMatching(/^history\.json\.corrupt-/)]);

  rmSync(at('.agent-snapshots/history.json'));
  // A folder in its place can't be read as a file, which is no sign of damage: `begin` has to fail
  // and not start an empty history.
  mkdirSync(at('.agent-snapshots/history.json'));
  const history = open();
  await expect(history.begin(at('w'), 'm1', null)).rejects.toThrow();
  rmSync(at('.agent-snapshots/history.json'), { recursive: true });
  // The same history goes on once nothing is in the way: the failed attempt isn't remembered.
  await history.begin(at('w'), 'm1', null);
});

test('copies go after 30 days, but not by a clock that may be wrong', async () => {
  const { root, open, at, write, read, target, farewell, clock } = setUp();
  write('w/f', 'old');
  const history = open();
  await history.begin(at('w'), 'm1', null);
  await history.keep('m1', [target('w/f')]);
  write('w/f', 'new');
  clock.now += 400 * 86_400_000;
  const folder = join(root, '.agent-snapshots');
  // With false as its third argument it doesn't forget by age: after 400 days the task can still
  // be taken back.
  const doubtful = new FileHistory(
    folder,
    () => new Date(clock.now),
    () => false,
  );
  await rewind(doubtful, 'm1', farewell);
  expect(read('w/f')).toBe('old');
  // One with the usual settings does forget, so it has to be opened after the rewind: the copies
  // go with the task.
  expect(open().pathsSince('m1')).toBeNull();
  expect(readdirSync(join(folder, 'files'))).toEqual([]);
});
