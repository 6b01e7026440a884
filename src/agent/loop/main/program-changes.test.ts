/*
 * Checks that what a task did to files can be taken back, and that the report is honest about what
 * can't. Most tests go through one helper: it fills a workspace, lets a scripted model make real
 * tool calls there, optionally edits files as a user would, rewinds the task and returns the
 * report with the files then on disk. Two tests call the word finder and the folder watcher
 * directly. Tests whose commands need a POSIX shell are skipped on Windows.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { agentContext, agentRun } from '../../../../testing/agent-run';
import { startModelServer } from '../../../../testing/servers/chat-model';
import { TASK_TOOLS } from '../../tasks/main/task-tools';
import { ToolRegistry } from '../../tools/main/registry';
import { wordsOf } from './program-changes';
import { rewindFiles } from './rewind';
import { watchFolder } from './workspace-changes';

const server = await startModelServer();
afterAll(() => server.close());

/** A task that makes these calls, all allowed; then it is taken back. */
async function undone(
  files: Record<string, string>,
  calls: [name: string, args: object][],
  meanwhile: (workDir: string) => void = () => {},
) {
  const app = agentContext();
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(app.workDir, name)), { recursive: true });
    writeFileSync(join(app.workDir, name), text);
  }
  const toolRegistry = new ToolRegistry();
  for (const TaskTool of TASK_TOOLS) toolRegistry.register(new TaskTool());
  // One answer holds one call, so the calls run one after the other in the given order; the text
  // at the end finishes the task.
  server.answer(...calls.map(([name, args]) => ({ calls: [{ name, args }] })), { text: ['好'] });
  // People also pick a folder by a link to it.
  const workDir = `${app.workDir}-link`;
  symlinkSync(app.workDir, workDir);
  const { runtime, all } = agentRun(server, { app, toolRegistry, workDir });
  const run = runtime.run('改');
  // A question may come at any moment of the run, so a yes is sent every 5 ms until the run is
  // over.
  const answering = setInterval(() => runtime.resolveConfirmation(true), 5);
  expect(await run).toMatchObject({ success: true });
  clearInterval(answering);
  // A call that failed would have changed nothing, and the comparison after the rewind could then
  // pass without proving anything.
  expect(all('tool_complete').map(({ success }) => success)).toEqual(calls.map(() => true));
  // This comes after the task's end and before the rewind, and gets the real folder, not the link.
  meanwhile(app.workDir);
  const result = await rewindFiles(app.context, 'msg_1');
  // Folders are left out, so an empty one that stays behind doesn't show in the comparison.
  const names = readdirSync(app.workDir, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
  const now = Object.fromEntries(names.map((path) => [path.slice(app.workDir.length + 1), readFileSync(path, 'utf8')]));
  return { result, now };
}

const bash = (command: string): [string, object] => ['bash', { command }];

test('a plan that another one has replaced under its name comes back', async () => {
  const files = { '.lorwen/plans/周报.json': '{"steps":["收集"]}' };
  const { result, now } = await undone(files, [
    ['plan', { action: 'save', plan: { steps: ['写'] }, plan_file: '周报.json' }],
  ]);
  expect(result).toMatchObject({ success: true, filesChanged: [expect.stringContaining('周报.json')] });
  // Contents are compared without names, as the keys carry the platform's separator. A leftover
  // file would still show as a second value.
  expect(Object.values(now)).toEqual(Object.values(files));
});

test.skipIf(process.platform === 'win32')(
  'what a command names comes back, whatever it does: change, move, delete',
  async () => {
    const files = {
      'a.txt': 'one',
      'b.txt': 'b',
      '会议 记录.md': 'c',
      'docs/x/1.md': '1',
      'docs/.hidden': 'h',
      'src/d.ts': 'd',
    };
    // a.txt goes from one to two to three and must return to one, across a command and an edit.
    // The other commands name files by quotes, by a whole folder with a hidden file in it, and by
    // a pattern that holds after a cd. The echoed text is 100 characters, 300 bytes in UTF-8,
    // which is longer than common file systems allow for a name, so looking it up as a path may
    // fail.
    const { result, now } = await undone(files, [
      bash("sed -i.bak 's/one/two/' a.txt"),
      ['file_edit', { file_path: 'a.txt', old_string: 'two', new_string: 'three' }],
      bash('mv b.txt c.txt'),
      bash('rm "会议 记录.md" && rm -r docs'),
      bash('cd src && rm *.ts'),
      bash(`echo '${'一句比文件名还长的话'.repeat(10)}' > e.txt`),
    ]);
    expect(result).toMatchObject({ success: true, notUndone: expect.stringContaining('a.txt.bak 还留着') });
    // Exact equality also shows that c.txt and e.txt are gone; the backup that sed made is the one
    // extra file.
    expect(now).toEqual({ ...files, 'a.txt.bak': 'one' });
  },
);

const terminal = (command: string): [string, object] => ['terminal', { action: 'spawn', command }];

// The first two cases change files after a delay, when the call that started them may have
// returned already. In all three, c.md is written last, which the waiting call below relies on.
// The third also changes a file's mode without its content and creates a hidden file.
test.skipIf(process.platform === 'win32').each<[string, [string, object][]]>([
  ['in a terminal', [terminal('sleep 0.2; rm src/a.ts; echo 2 >> b.md; echo 3 > c.md')]],
  ['in the background', [bash('(sleep 0.2; rm src/a.ts; echo 2 >> b.md; echo 3 > c.md) >/dev/null 2>&1 &')]],
  [
    'where results are built',
    [bash('mkdir -p out/x && echo 1 > out/x/a.md && chmod +x b.md && echo 2 > .rc && echo 3 > c.md')],
  ],
])('what a program does %s is taken back', async (_, calls) => {
  const files = { 'src/a.ts': 'a', 'b.md': 'b' };
  // The last call waits until c.md has content. By then the earlier changes are done, so the task
  // doesn't end before them.
  const { result, now } = await undone(files, [...calls, bash('until [ -s c.md ]; do sleep 0.1; done')]);
  expect(result.success).toBe(true);
  expect(now).toEqual(files);
});

test.skipIf(process.platform === 'win32')('what it changes besides is named, and never called restored', async () => {
  // The path is written in two pieces that are joined when the script runs, such as "do" and
  // "cs/note.md", so no word of the script or the command spells docs/note.md.
  const write = (...name: string[]) => `require('fs').writeFileSync(${JSON.stringify(name)}.join(''), 'new');`;
  const script = write('do', 'cs/note.md') + write('do', 'cs/out.md') + write('pack', 'age.json');
  const files = { 'docs/note.md': 'old', 'package.json': '{}', 'fix.js': script };
  const { result, now } = await undone(files, [bash('node fix.js')]);
  expect(result).toMatchObject({
    success: true,
    filesChanged: [],
    // The user may have written it meanwhile.
    stayed: expect.stringMatching(/^package\.json 后来又改过/),
    notUndone: '命令还改过 note.md，当时没有副本，恢复不了；命令新建的 out.md 还留着',
  });
  // Both files keep the new content, which is what the report has to admit.
  expect(now).toMatchObject({ 'docs/note.md': 'new', 'package.json': 'new' });
});

// In the second case a.txt ends up as a/a.txt, a folder name that exists only once the shell has
// worked it out.
test.skipIf(process.platform === 'win32').each([
  ['at once', 'mkdir x && mv *.txt x/'],
  ['one by one, by a name that no word holds', 'for f in *.txt; do d=$(basename $f .txt); mkdir $d; mv $f $d/; done'],
  ['as a whole folder', 'mv docs x'],
])('what a command moves is moved back %s, with what the user has written in it since', async (_, command) => {
  const files = { 'a.txt': 'a', 'b.txt': 'b', 'docs/c.md': 'c', 'docs/.hidden': 'h' };
  // Files whose path wasn't there at the start: after the first command these are x/a.txt and
  // x/b.txt, while docs/c.md is left out.
  const moved = (folder: string) =>
    readdirSync(folder, { recursive: true, withFileTypes: true }).filter(
      (entry) => entry.isFile() && !(join(entry.parentPath, entry.name).slice(folder.length + 1) in files),
    );
  let count = 0;
  const { result, now } = await undone(files, [bash(command)], (folder) => {
    for (const { parentPath, name } of moved(folder)) {
      appendFileSync(join(parentPath, name), '+');
      count++;
    }
  });
  expect(result).toEqual({ success: true, filesChanged: expect.anything() });
  expect(Object.keys(now).sort()).toEqual(Object.keys(files).sort());
  // Guards the next check, which would hold with nothing moved and nothing marked. Each of the
  // three commands moves two files.
  expect(count).toBeGreaterThan(0);
  // As many marked files as were marked before the rewind: the additions came back with the files
  // and weren't overwritten by older copies.
  expect(Object.values(now).filter((text) => text.endsWith('+'))).toHaveLength(count);
});

test('what a program moves into a folder elsewhere that its call names is found there', async () => {
  const [workDir, outside] = ['in', 'out'].map((name) => mkdtempSync(join(tmpdir(), `lorwen-${name}-`))) as [
    string,
    string,
  ];
  mkdirSync(join(workDir, 'docs'));
  for (const name of ['a.txt', 'docs/c.md']) writeFileSync(join(workDir, name), name);
  // Watching has to begin before the renames; the function it returns compares afterwards and
  // gives the result.
  const end = await watchFolder(workDir, [outside]);
  for (const name of ['a.txt', 'docs']) renameSync(join(workDir, name), join(outside, name));
  const move = (name: string) => ({ from: join(workDir, name), to: join(outside, name) });
  // The folder counts as one move, without a separate entry for docs/c.md, and nothing that moved
  // is taken for lost.
  expect(await end()).toMatchObject({ lost: [], moved: [move('a.txt'), move('docs')] });
});

test.skipIf(process.platform === 'win32')('what a command has left alone is none of its changes', async () => {
  const { result, now } = await undone(
    { 'src/a.ts': 'a', 'b.md': 'b' },
    [bash('test -d src && touch c.md')],
    (folder) => {
      writeFileSync(join(folder, 'src/a.ts'), 'typed');
      writeFileSync(join(folder, 'b.md'), 'typed');
    },
  );
  expect(result).toEqual({ success: true, filesChanged: [expect.stringMatching(/c\.md$/)] });
  expect(now).toEqual({ 'src/a.ts': 'typed', 'b.md': 'typed' });
});

test('names are found in commands, requests and addresses', () => {
  // Covers an escaped space, quotes, a redirection without spaces, nested values, and names that
  // end at Chinese punctuation. Other words may be found as well, as the check asks for these at
  // least.
  const args = {
    a: 'rm My\\ File.txt "b c.md" x=1;cat<d.txt',
    b: { c: ['请改 src/e.ts，再看《周报.docx》'], d: 'file:///w/f' },
  };
  expect(wordsOf(args)).toEqual(
    expect.arrayContaining(['My File.txt', 'b c.md', 'd.txt', 'src/e.ts', '周报.docx', 'file:///w/f']),
  );
});

test('what has the longest name that there is comes back, too', async () => {
  // 83 characters of three bytes and ".txt" make 253 bytes, and common file systems allow 255. A
  // copy named after such a file has no room for a longer suffix.
  const [long, other] = [`${'名'.repeat(83)}.txt`, `${'字'.repeat(83)}.txt`];
  const files = { [long]: 'a', [other]: 'b' };
  const { result, now } = await undone(files, [
    ['file_edit', { file_path: long, old_string: 'a', new_string: 'aa' }],
    ['file_move', { source: other, destination: 'short.txt' }],
    ['file_move', { source: 'short.txt', destination: `${'新'.repeat(83)}.txt` }],
  ]);
  expect(result.success).toBe(true);
  expect(now).toEqual(files);
});

// The temporary folder's path in capitals exists where the file system ignores letter case;
// elsewhere these names would be different files.
test.runIf(existsSync(tmpdir().toUpperCase()))(
  'a new name that differs in letter case alone is taken back, too',
  async () => {
    const files = { 'Readme.md': 'a', 'docs/b.md': 'b', 'docs/sub/c.md': 'c' };
    const { result, now } = await undone(files, [
      ['file_move', { source: 'Readme.md', destination: 'README.md' }],
      ['file_edit', { file_path: 'README.md', old_string: 'a', new_string: 'aa' }],
      ['file_move', { source: 'docs', destination: 'Docs' }],
      ['file_move', { source: 'Docs/b.md', destination: 'Docs/B.md' }],
    ]);
    expect(result.success).toBe(true);
    // Keys are compared with their case, as the folder listing gives them, so a README.md left in
    // place of Readme.md would fail here.
    expect(now).toEqual(files);
  },
);
