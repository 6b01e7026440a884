/*
 * Checks that neither single tools nor a whole agent run get stuck on a named pipe. The pipes are
 * made with `mkfifo`, which is why the tests are skipped on Windows. One registry, filled while
 * the module loads, supplies tools by name to the first tests and is handed to the agent in the
 * last one, whose model answers come from a local server.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { agentContext, agentRun } from '../../../../../testing/agent-run';
import { startModelServer } from '../../../../../testing/servers/chat-model';
import { workspace } from '../../../../../testing/tool-run';
import { TASK_TOOLS } from '../../../tasks/main/task-tools';
import { ToolRegistry } from '../../main/registry';

const server = await startModelServer();
afterAll(() => server.close());
const toolRegistry = new ToolRegistry();
for (const TaskTool of TASK_TOOLS) toolRegistry.register(new TaskTool());

const makePipe = (path: string): Buffer => execFileSync('mkfifo', [path]);

// Who opens a pipe that nobody writes to waits for ever, and the application with him.
test.skipIf(process.platform === 'win32').each<[string, object]>([
  ['file_read', { file_path: 'pipe' }],
  ['file_write', { file_path: 'pipe', content: 'a' }],
  ['file_edit', { file_path: 'pipe', old_string: 'a', new_string: 'b' }],
  ['file_edit', { file_path: 'pipe', old_string: '', new_string: 'b' }],
  ['search_replace', { path: 'pipe', search: 'a', replace: 'b' }],
  ['grep', { path: 'pipe', pattern: 'a' }],
  ['file_search', { dir_path: 'pipe', query: 'a' }],
  ['json_query', { source: 'pipe' }],
  ['file_compare', { left: 'pipe', right: 'a.txt' }],
])('%s %j opens no pipe', async (name, args) => {
  // `a.txt` gives `file_compare` a proper right side, which leaves the pipe as the only reason to
  // refuse.
  const { call, path } = workspace({ 'a.txt': 'a' });
  makePipe(path('pipe'));
  expect((await call(toolRegistry.get(name)!, { ...args })).error).toBe('Not a file: pipe');
});

test.skipIf(process.platform === 'win32')(
  'folders with pipes are searched, changed and compared without them',
  async () => {
    const { call, path } = workspace({ 'src/a.txt': 'a', 'other/a.txt': 'a' });
    makePipe(path('src/pipe'));
    const run = (name: string, args: object) => call(toolRegistry.get(name)!, { ...args });
    expect(await run('grep', { pattern: 'a' })).toMatchObject({ data: { numFiles: 2 } });
    expect(await run('file_compare', { left: 'src', right: 'other' })).toMatchObject({ stats: { total_left: 1 } });
    // This has to come after `grep` and the comparison, because it changes the text that they look
    // at.
    expect(await run('search_replace', { directory: 'src', search: 'a', replace: 'b' })).toMatchObject({
      files_scanned: 1,
    });
    // Describing a pipe needs no opening, so here it is an answer and not an error.
    expect(await run('file_stat', { path: 'src/pipe' })).toMatchObject({ type: 'other' });
  },
);

test.skipIf(process.platform === 'win32')('a task that writes to a pipe goes on', async () => {
  const app = agentContext();
  mkdirSync(app.workDir, { recursive: true });
  writeFileSync(join(app.workDir, 'a.txt'), 'a');
  makePipe(join(app.workDir, 'pipe'));
  // What only stands for a text is looked up in the file that it goes to.
  const args = { file_path: 'pipe', content: '[[SEC:0099]]' };
  // One answer for each turn: a write with a placeholder, a write with plain text, then the
  // closing words. Both writes aim at the pipe.
  server.answer(
    { calls: [{ name: 'file_write', args }] },
    { calls: [{ name: 'file_write', args: { ...args, content: 'a' } }] },
    { text: ['好'] },
  );
  const { runtime } = agentRun(server, { app, toolRegistry });
  const run = runtime.run('写');
  // A run that waits for a confirmation would never end by itself, so one is granted every 5 ms.
  // The timer has to start before the run is awaited.
  const answering = setInterval(() => runtime.resolveConfirmation(true), 5);
  expect(await run).toMatchObject({ success: true });
  clearInterval(answering);
});
