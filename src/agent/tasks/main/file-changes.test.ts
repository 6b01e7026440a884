/*
 * Checks the counting of changed files and lines on real files in temporary folders. The tests
 * play the part of a task: they send a start event, change the disk, send the end event and then
 * compare the summary. Each step must be awaited, since the state before a call is read while its
 * start event is handled. Totals add up within one `FileChanges`, so later expectations include
 * the earlier steps.
 */
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { countLines, FileChanges } from './file-changes';

// Lines are matched by content, whatever their place, so swapping a and b counts nothing, and
// neither do other line ends. An empty text is one empty line, which is why '' to 'a' is one added
// and one deleted, while null has no lines.
test.each([
  [null, 'a\nb\nc\n', 3, 0],
  ['a\nb\n', null, 0, 2],
  ['a\nb', 'b\na', 0, 0],
  ['a\r\nb\r\n', 'a\nb\nb\n', 1, 0],
  ['', 'a', 1, 1],
])('%j to %j: %i added, %i deleted', (before, after, added, deleted) =>
  expect(countLines(before, after)).toEqual({ added, deleted }),
);

test('only what lies between shared lines is compared, however long the file is', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'lorwen-changes-')), 'a.txt');
  const line = 'the same\n';
  // Each line has 9 bytes, so the two blocks make 5.4 million: below the 10 MB that are read, but
  // far above the 512 KB that are compared line by line.
  const all = (middle: string): string => line.repeat(300_000) + middle + line.repeat(300_000);
  const changes = new FileChanges('/');
  const change = async (before: string, after: string) => {
    const event = { toolName: 'file_edit', toolCallId: '1' };
    writeFileSync(path, before);
    await changes.onEvent({ type: 'tool_start', ...event, args: { path } as never });
    writeFileSync(path, after);
    await changes.onEvent({ type: 'tool_error', ...event, error: '' });
    return changes.summary();
  };
  // Between the shared blocks, b is in both texts: c and d are added, a is deleted.
  expect(await change(all('a\nb\n'), all('b\nc\nd\n'))).toMatchObject({ added: 2, deleted: 1 });
  // One more equal line: added goes from 2 to 3.
  expect(await change(all(''), all(line))).toMatchObject({ added: 3, deleted: 1 });
  // The line b only gets its line end, which is no change; the empty line after it is the one that
  // counts.
  expect(await change('a\nb', 'a\nb\n\n')).toMatchObject({ added: 4, deleted: 1 });
  // No line is shared, so all 600,000 count on both sides, on top of the 4 and 1 from before.
  expect(await change(all(''), all('').replaceAll('same', 'other'))).toMatchObject({
    added: 600_004,
    deleted: 600_001,
  });
  // One that grows too large tells nothing of its lines.
  expect(await change('a\n', `a\n${all('').repeat(3)}`)).toMatchObject({ added: 600_004, deleted: 600_001 });
});

test('a file counts once, also where a link beside it leads to it', async () => {
  const workDir = mkdtempSync(join(tmpdir(), 'lorwen-changes-'));
  const path = join(workDir, 'a.txt');
  writeFileSync(path, 'a');
  symlinkSync('a.txt', join(workDir, 'link'));
  const changes = new FileChanges(workDir);
  const call = { toolName: 'search_replace', toolCallId: '1' };
  // The paths of the event win over its args. The folder among them gives the same empty stamp
  // before and after, so it makes no entry.
  await changes.onEvent({ type: 'tool_start', ...call, args: {}, paths: [workDir, path] });
  // Another size than before, so the stamp differs even if the clock has not moved on.
  writeFileSync(path, 'bc');
  await changes.onEvent({ type: 'tool_complete', ...call, success: true, elapsed: 1 });
  expect(changes.summary()).toMatchObject({ count: 1, files: [{ path }] });
});

test('each file counts by what really changed in it', async () => {
  const workDir = mkdtempSync(join(tmpdir(), 'lorwen-changes-'));
  const at = (name: string): string => join(workDir, name);
  const changes = new FileChanges(workDir);
  // Calls wait under their id until they end, so each one gets its own.
  let id = 0;
  const call = async (toolName: string, args: string | object, change: () => void, paths?: string[]): Promise<void> => {
    const toolCallId = String(id++);
    await changes.onEvent({ type: 'tool_start', toolName, toolCallId, args: args as never, paths });
    change();
    // Ending with an error shows that a failed call counts for what it did.
    await changes.onEvent({ type: 'tool_error', toolName, toolCallId, error: '后来出错了' });
  };
  writeFileSync(at('old.txt'), '1\n2\n');
  await call('file_write', { path: 'new.txt' }, () => writeFileSync(at('new.txt'), 'a\nb\n'));
  // Args may also come as JSON text. The file stays as it is, so its stamp is equal and nothing is
  // counted.
  await call('file_edit', '{"file_path":"new.txt"}', () => {});
  // Does not show up in the summary: this file is not counted from the args of a bash call.
  await call('bash', { path: 'bash.txt' }, () => writeFileSync(at('bash.txt'), 'a'));
  await call('file_edit', { path: 'new.txt' }, () => writeFileSync(at('new.txt'), 'a\n'));
  // old.txt gets one line added and one deleted; new.txt is named too, but is unchanged.
  await call('search_replace', { path: '.' }, () => writeFileSync(at('old.txt'), '1\n3\n'), [
    at('old.txt'),
    at('new.txt'),
  ]);
  // Its two lines bring the deleted ones to 3. The entry stays, because the file was there before
  // the task.
  await call('file_delete', { path: 'old.txt' }, () => rmSync(at('old.txt')));
  await call('file_read', { path: 'read.txt' }, () => writeFileSync(at('read.txt'), 'by somebody else'));
  await call('file_move', { source: 'read.txt', destination: 'moved.txt' }, () =>
    renameSync(at('read.txt'), at('moved.txt')),
  );
  // Added is 2 + 1 + 0, deleted is 1 + 3 + 0.
  expect(changes.summary()).toEqual({
    count: 3,
    added: 3,
    deleted: 4,
    files: expect.arrayContaining([
      { path: at('new.txt'), added: 2, deleted: 1 },
      { path: at('old.txt'), added: 1, deleted: 3 },
      { path: at('moved.txt'), added: 0, deleted: 0, movedFrom: at('read.txt') },
    ]),
  });
});

test('moved is moved, whatever was changed before; pictures have no lines, and a folder counts with its files', async () => {
  const workDir = mkdtempSync(join(tmpdir(), 'lorwen-changes-'));
  const at = (name: string): string => join(workDir, name);
  const changes = new FileChanges(workDir);
  let id = 0;
  const call = async (toolName: string, args: object, change: () => void, paths?: string[]): Promise<void> => {
    const event = { toolName, toolCallId: String(id++) };
    await changes.onEvent({ type: 'tool_start', ...event, args: args as never, paths });
    change();
    await changes.onEvent({ type: 'tool_complete', ...event, success: true, elapsed: 1 });
  };
  const move = (from: string, to: string) =>
    call('file_move', {}, () => renameSync(at(from), at(to)), [at(from), at(to)]);
  for (const folder of ['notes', 'kept']) mkdirSync(at(folder));
  writeFileSync(at('notes/a.md'), '1\n2\n');
  writeFileSync(at('notes/b.md'), '1\n2\n');
  // Holds three line break bytes, but isn't text, so deleting it later adds no lines.
  writeFileSync(at('photo.jpg'), Buffer.from([255, 0, 10, 10, 10]));
  await call('file_edit', { path: 'notes/a.md' }, () => writeFileSync(at('notes/a.md'), '1\n3\n'));
  // Moving the folder moves the entry of each file in it: a.md keeps its 1 and 1, b.md gets an
  // entry without lines.
  await move('notes', 'kept/notes');
  await move('photo.jpg', 'kept/photo.jpg');
  expect(changes.summary()).toEqual({
    count: 3,
    added: 1,
    deleted: 1,
    files: [
      { path: at('kept/notes/a.md'), added: 1, deleted: 1, movedFrom: at('notes/a.md') },
      { path: at('kept/notes/b.md'), added: 0, deleted: 0, movedFrom: at('notes/b.md') },
      { path: at('kept/photo.jpg'), added: 0, deleted: 0, movedFrom: at('photo.jpg') },
    ],
  });
  // Back at its first place and without changed lines, the picture loses its entry; deleting it
  // then makes a new one.
  await move('kept/photo.jpg', 'photo.jpg');
  await call('file_delete', { path: 'photo.jpg' }, () => rmSync(at('photo.jpg')));
  // Stands for the files in it: a.md and b.md lose two lines each, so deleted is 1 + 2 + 2.
  await call('file_delete', { path: 'kept' }, () => rmSync(at('kept'), { recursive: true }));
  expect(changes.summary()).toMatchObject({ count: 3, added: 1, deleted: 5 });
});

test('what a program has changed counts, but for what the task has made and taken away again', async () => {
  const workDir = mkdtempSync(join(tmpdir(), 'lorwen-changes-'));
  const at = (name: string): string => join(workDir, name);
  const none = { added: [], lost: [], moved: [] };
  const changes = new FileChanges(workDir);
  for (const path of ['sum.py', 'notes.txt']) {
    const call = { toolName: 'file_write', toolCallId: path };
    await changes.onEvent({ type: 'tool_start', ...call, args: { path } });
    writeFileSync(at(path), 'print(1)');
    await changes.onEvent({ type: 'tool_complete', ...call, success: true, elapsed: 1 });
  }
  for (const name of ['sum.csv', 'bills.csv', 'new.txt']) writeFileSync(at(name), 'a\nb\n');
  // notes.txt still has the stamp it was counted with, so it keeps its one line. bills.csv is
  // there, but what it held before is unknown: it is listed without lines.
  await changes.onProgram({
    // The notes were written while it ran.
    added: [at('sum.csv'), at('notes.txt')],
    lost: [at('bills.csv')],
    moved: [{ from: at('old.txt'), to: at('new.txt') }],
  });
  renameSync(at('sum.py'), at('run.py'));
  // That the task made the file goes along with the move, so losing run.py below removes the entry
  // altogether.
  await changes.onProgram({ ...none, moved: [{ from: at('sum.py'), to: at('run.py') }] });
  rmSync(at('run.py'));
  await changes.onProgram({ ...none, lost: [at('run.py')] });
  // The order is that of the first entry, and `onProgram` takes moves before added and lost files.
  expect(changes.summary().files).toEqual([
    { path: at('notes.txt'), added: 1, deleted: 0 },
    { path: at('new.txt'), added: 0, deleted: 0, movedFrom: at('old.txt') },
    { path: at('sum.csv'), added: 2, deleted: 0 },
    { path: at('bills.csv'), added: 0, deleted: 0 },
  ]);
});
