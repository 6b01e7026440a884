/*
 * Plays a scripted agent run against a local model server and then takes all of it back. The
 * folder is filled and read once before the run. The run carries out the calls in the order of the
 * list, each on what the earlier ones left. After the rewind the folder is read again and must
 * equal the first reading.
 */
import { mkdirSync, readdirSync, readFileSync, readlinkSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { agentContext, agentRun } from '../../../../../testing/agent-run';
import { startModelServer } from '../../../../../testing/servers/chat-model';
import { rewindFiles } from '../../../loop/main/rewind';
import { TASK_TOOLS } from '../../../tasks/main/task-tools';
import { ToolRegistry } from '../../main/registry';

const server = await startModelServer();
afterAll(() => server.close());

/** All files and links of a folder with what they hold. */
function contentsOf(folder: string): Record<string, string> {
  // A link to a folder is no directory here, so it stays in the list and is not followed. Folders
  // themselves leave no entry.
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => !entry.isDirectory());
  return Object.fromEntries(
    entries.map((entry) => {
      const path = join(entry.parentPath, entry.name);
      // latin1 gives one character for each byte, so bytes that are not valid UTF-8 are compared
      // exactly too.
      return [path, entry.isSymbolicLink() ? readlinkSync(path) : readFileSync(path, 'latin1')];
    }),
  );
}

test('whatever the file tools change in a task can be taken back, byte for byte', async () => {
  const app = agentContext();
  const files = {
    'src/a.ts': '\uFEFFold\r\n',
    'src/b/c.ts': 'old old',
    'src/d.png': 'ÿold',
    'notes/e.md': 'e',
    'f.txt': 'f',
  };
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(app.workDir, name)), { recursive: true });
    writeFileSync(join(app.workDir, name), text, name.endsWith('png') ? 'latin1' : 'utf8');
  }
  symlinkSync(app.userData, join(app.workDir, 'out'));
  const before = contentsOf(app.workDir);

  const toolRegistry = new ToolRegistry();
  for (const TaskTool of TASK_TOOLS) toolRegistry.register(new TaskTool());
  // The order counts: the replacement turns src/a.ts into new with CR LF, which the edit then
  // finds by new and a bare LF; src/b is moved after its text was changed, so lib/b/c.ts holds new
  // new.
  const calls: [string, object][] = [
    ['search_replace', { directory: 'src', search: 'old', replace: 'new' }],
    ['file_edit', { file_path: 'src/a.ts', old_string: 'new\n', new_string: 'newer\n' }],
    ['file_write', { file_path: 'f.txt', content: 'g' }],
    ['file_write', { path: 'x/y/z.txt', content: 'z' }],
    ['file_move', { source: 'src/b', destination: 'lib/b' }],
    ['file_mkdir', { path: 'made' }],
    ['file_delete', { path: 'notes' }],
    ['file_delete', { path: 'out' }],
  ];
  server.answer(...calls.map(([name, args]) => ({ calls: [{ name, args }] })), { text: ['好'] });
  const { runtime, all, events } = agentRun(server, { app, toolRegistry });
  const run = runtime.run('整理');
  // A tool may wait for the user's yes, and nobody is there to give it, so one is sent every 5 ms
  // until the run ends.
  const answering = setInterval(() => runtime.resolveConfirmation(true), 5);
  expect(await run).toMatchObject({ success: true });
  clearInterval(answering);
  expect(all('tool_error')).toEqual([]);
  expect(events.filter(({ type }) => type === 'tool_complete')).toHaveLength(calls.length);
  expect(readFileSync(join(app.workDir, 'src/a.ts'), 'utf8')).toBe('\uFEFFnewer\r\n');
  expect(readFileSync(join(app.workDir, 'lib/b/c.ts'), 'utf8')).toBe('new new');

  expect(await rewindFiles(app.context, 'msg_1')).toMatchObject({ success: true });
  expect(contentsOf(app.workDir)).toEqual(before);
});
