/*
 * Runs the file tools and bash through one registry and checks that an agent does not replace what
 * others have written since it last knew a file. A refused write leaves the file alone and gives
 * the added lines in its error; after that the agent knows them, and its next write goes through.
 * What an agent knows hangs on its `_seenFiles`, or on its context and conversation where that is
 * not given. The tests build several such agents over one workspace, and the order of reads,
 * writes and pauses decides the outcome.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { workspace } from '../../../../testing/tool-run';
import { FileEditTool } from '../files/main/file-edit-tool';
import { FileReadTool } from '../files/main/file-read-tool';
import { FileWriteTool } from '../files/main/file-write-tool';
import { BashTool } from '../shell/main/bash-tool';
import type { ToolContext } from './context';
import { ToolRegistry } from './registry';
import { filesSeenBy, SeenFiles } from './seen-files';

const registry = new ToolRegistry();
for (const tool of [new FileReadTool(), new FileWriteTool(), new FileEditTool(), new BashTool()])
  registry.register(tool);

/** Two agents in one workspace. */
async function setUp(files: Record<string, string>) {
  // The pause puts the files clearly before the agents' start, and the one below puts what follows
  // clearly after it. For a file that an agent has not read, this time decides whether it counts
  // as news.
  const { context, path } = workspace(files);
  await pause(30);
  const agent = () => {
    // The registry is shared, but each agent has its own record of what it has seen; with a common
    // one, the work of one would be no news to the other.
    const own: ToolContext = { ...context, toolRegistry: registry, sessionId: null, _seenFiles: new SeenFiles() };
    return (name: string, args: object) => registry.execute(name, { ...args }, own);
  };
  const [one, other] = [agent(), agent()];
  await pause(30);
  return { one, other, path, text: () => readFileSync(path('sum.md'), 'utf8') };
}

/**
 * Lacks whatever the others add, so a write that went through would lose their lines.
 */
const write = { file_path: 'sum.md', content: 'old\nmine\n' };

test('what another agent or the user has added since is shown, and not replaced', async () => {
  const { one, other, path, text } = await setUp({ 'sum.md': 'old\n' });
  for (const agent of [one, other]) await agent('file_read', { file_path: 'sum.md' });
  expect(await other('file_write', { file_path: 'sum.md', content: 'old\ntheirs\n' })).toMatchObject({ success: true });
  registry.clearCache();
  expect((await one('file_write', write)).error).toMatch(/没有覆盖.*\+ theirs$/s);
  expect(text()).toBe('old\ntheirs\n');
  // No read is needed in between: the refusal has already shown the change.
  expect(await one('file_write', { ...write, content: 'old\ntheirs\nmine\n' })).toMatchObject({ success: true });
  writeFileSync(path('sum.md'), 'typed\n');
  expect((await one('file_write', write)).error).toContain('+ typed');
});

test.skipIf(process.platform === 'win32')(
  'what others write while a command runs is no work of the agent',
  async () => {
    const { one, other, path, text } = await setUp({
      'sum.md': 'old\n',
      'seen.md': 'old\n',
      'add.sh': 'echo more >> sum.md',
    });
    await one('file_read', { file_path: 'sum.md' });
    // Lets `act` happen surely while a command of `one` runs: bash makes `begun`, and waits until
    // `over` is there. Without the poll, `act` could come before the command and prove nothing.
    // The command removes both files, so that the next round starts afresh.
    const beside = async (act: () => unknown): Promise<void> => {
      const command = one('bash', { command: 'touch begun; until [ -e over ]; do sleep 0.01; done; rm begun over' });
      await expect.poll(() => existsSync(path('begun'))).toBe(true);
      await act();
      writeFileSync(path('over'), '');
      await command;
    };
    // The command does not name sum.md, so a change to it in the meantime is not put down to the
    // agent.
    await beside(() => writeFileSync(path('sum.md'), 'old\ntyped\n'));
    expect((await one('file_write', write)).error).toContain('+ typed');
    await beside(() => other('file_write', { file_path: 'new.md', content: 'theirs' }));
    expect((await one('file_write', { file_path: 'new.md', content: 'mine' })).error).toContain('+ theirs');
    // `one` has never read seen.md, but the edit came after its start, and that is enough.
    await beside(() => other('file_edit', { file_path: 'seen.md', old_string: 'old', new_string: 'theirs' }));
    expect((await one('file_write', { file_path: 'seen.md', content: 'mine' })).error).toContain('+ theirs');
    for (const [i, command] of [
      'cat > sum.md <<E\nmine\nE',
      'echo mine | tee sum.md',
      'cp add.sh sum.md',
      'mv sub/sum.md .',
    ].entries()) {
      // A new text each round, since the refusal before has made the last one known. The commands
      // are stopped before they run: the file still holds the typed text. For `mv sub/sum.md .`
      // the target follows from the moved name, as only the folder is given.
      writeFileSync(path('sum.md'), `typed ${i}\n`);
      expect((await one('bash', { command })).error).toContain(`+ typed ${i}`);
      expect(text()).toBe(`typed ${i}\n`);
    }
    expect(await one('bash', { command: 'echo more | tee -a sum.md' })).toMatchObject({ success: true });
    // sum.md stands only in the script, not in the command, and yet the added line counts as the
    // agent's own work, so the write after it passes.
    await one('bash', { command: 'sh add.sh' });
    expect(await one('file_write', write)).toMatchObject({ success: true });
  },
);

test('a file that came while the agent was at work counts, too; an older one may be replaced unread', async () => {
  const { one, other } = await setUp({ 'old.md': 'old' });
  expect(await other('file_write', write)).toMatchObject({ success: true });
  // Both write the same text, and still the second is refused: what counts is that the file came
  // after its start.
  expect((await one('file_write', write)).error).toContain('+ mine');
  expect(await one('file_write', { file_path: 'old.md', content: 'new' })).toMatchObject({ success: true });
});

test('what was written while a task was cut off counts when it goes on', async () => {
  const { context, path } = workspace({ 'sum.md': 'old\n' });
  await pause(30);
  const cutOffAt = Date.now();
  await pause(30);
  writeFileSync(path('new.md'), 'typed overnight');
  // The second argument is the time from which changes count. new.md came after it and is shown in
  // full; sum.md is older and may be replaced unread.
  const own: ToolContext = {
    ...context,
    toolRegistry: registry,
    sessionId: null,
    _seenFiles: new SeenFiles(undefined, cutOffAt),
  };
  const { error } = await registry.execute('file_write', { file_path: 'new.md', content: 'mine' }, own);
  expect(error).toMatch(/改动是：\n\+ typed overnight$/);
  expect(await registry.execute('file_write', { ...write }, own)).toMatchObject({ success: true });
});

test('two tasks of a conversation are two, also when one follows the other', async () => {
  const { context, path } = workspace({ 'sum.md': 'old\n' });
  const task = () => {
    // Each task keeps one context for all its calls, and only the conversation's id is common to
    // them.
    const own: ToolContext = { ...context, toolRegistry: registry, sessionId: 'between', _seenFiles: undefined };
    return (name: string, args: object) => registry.execute(name, { ...args }, own);
  };
  const [first, beside] = [task(), task()];
  for (const run of [first, beside]) {
    // Otherwise the second read would be answered from the registry's memory, and the tool would
    // not run for that task.
    registry.clearCache();
    await run('file_read', { file_path: 'sum.md' });
  }
  expect(await beside('file_write', { file_path: 'sum.md', content: 'old\ntheirs\n' })).toMatchObject({
    success: true,
  });
  expect((await first('file_write', write)).error).toContain('+ theirs');
  writeFileSync(path('sum.md'), 'old\ntyped\n');
  // This task has read nothing, and the change came before its first call. It is news only because
  // the task takes over what the conversation has seen.
  expect((await task()('file_write', write)).error).toContain('+ typed');
});

test('a task that goes on knows nothing that others in its conversation have seen meanwhile', async () => {
  const { context } = workspace({ 'sum.md': 'old\n' });
  const task = (id: string, resumedSince?: number) => {
    const own = { ...context, toolRegistry: registry, _seenFiles: filesSeenBy(id, 'resumed', resumedSince) };
    return (name: string, args: object) => registry.execute(name, { ...args }, own);
  };
  await task('one')('file_read', { file_path: 'sum.md' });
  const stoppedAt = Date.now();
  await pause(30);
  const theirs = { file_path: 'sum.md', content: 'old\ntheirs\n' };
  expect(await task('two')('file_write', theirs)).toMatchObject({ success: true });
  expect(await task('three')('file_write', { ...theirs, content: 'old\ntheirs too\n' })).toMatchObject({
    success: true,
  });
  // The last task left the file just as it is now. Had the resumed one taken over that knowledge,
  // its write would pass and lose the line.
  expect((await task('one', stoppedAt)('file_write', write)).error).toContain('+ theirs too');
});

test.skipIf(process.platform === 'win32')('what the agent has changed itself is no news to it', async () => {
  const { one, path } = await setUp({ 'sum.md': 'old\n' });
  await one('file_read', { file_path: 'sum.md' });
  for (const [name, args] of [
    ['file_edit', { file_path: 'sum.md', old_string: 'old', new_string: 'older' }],
    ['bash', { command: 'echo more >> sum.md; echo a > new.md' }],
  ] as const) {
    expect(await one(name, args)).toMatchObject({ success: true });
    await pause(50);
    expect(await one('file_write', write)).toMatchObject({ success: true });
  }
  expect(await one('file_write', { file_path: 'new.md', content: 'b' })).toMatchObject({ success: true });
  writeFileSync(path('sum.md'), 'typed\n');
  // The command changes the file on top of something the agent has not seen. Its own line must not
  // make the typed one known, too.
  await one('bash', { command: 'echo more >> sum.md' });
  expect((await one('file_write', write)).error).toContain('+ typed');
});

test('whoever has read a part of a long file is told once that the rest would go', async () => {
  // Long enough to be read in several parts.
  const long = Array.from({ length: 6000 }, (_, line) => `line ${line} of a long file\n`).join('');
  const { one, text } = await setUp({ 'sum.md': long });
  const read = async (part?: number) =>
    (await one('file_read', { file_path: 'sum.md', part })).data as { parts: number };
  await read();
  expect((await one('file_write', write)).error).toContain('只读过其中一部分');
  expect(text()).toBe(long);
  // Reading a part again renews the notice; only when every part has been read does the first
  // write pass.
  const { parts } = await read(1);
  expect((await one('file_write', write)).error).toContain('只读过其中一部分');
  for (let part = 1; part <= parts; part++) await read(part);
  // Writes the same long text, so that there is again a file of several parts for the round below.
  expect(await one('file_write', { ...write, content: long })).toMatchObject({ success: true });
  await read();
  // The answer is not looked at, as this write takes the one notice; the same write after it must
  // pass.
  await one('file_write', write);
  expect(await one('file_write', write)).toMatchObject({ success: true });
});
