/*
 * Runs whole agent tasks in the real app against a model server whose answers are scripted. The
 * app and the server are started once and shared, while each test gets an empty work folder of its
 * own. A test puts files there, hands the server its answers and starts a task; the script reads
 * the tool results in each request, so it can check them or build its next calls from them.
 * Afterwards the test compares the outcome, the files on disk and often what a rewind restores.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { apiConfigOf } from '../../../testing/agent-run';
import {
  type Answer,
  type ModelRequest,
  type ModelServer,
  type Reply,
  startModelServer,
} from '../../../testing/servers/chat-model';
import { rewind, runTask } from '../../harness/agent-page';
import { type App, startApp } from '../../harness/app';
import { useRealClock } from '../../harness/clock';

// The agent asks by their times whether files have changed since it read them.
useRealClock();

/**
 * The app keeps its user data from one test to the next, so every task here has a startMessageId
 * of its own; a rewind names the task by it.
 */
let app: App;
let server: ModelServer;
let root: string;
let workDir: string;

beforeAll(async () => {
  server = await startModelServer();
  app = await startApp();
});
beforeEach(() => {
  // Without links in it, the path equals those the app reports; on macOS the temporary folder
  // itself lies behind a link.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-job-')));
  // One level below root, so that a test can keep things beside it, such as the bare repository,
  // which contentsOf(workDir) doesn't see.
  workDir = join(root, 'shop');
  mkdirSync(workDir);
});
afterAll(async () => {});

/** Every file below a folder with its bytes. */
function contentsOf(folder: string): Record<string, string> {
  // Names are relative to the folder, so this drops .git with all below it, but also a .gitignore
  // at the top.
  const names = (readdirSync(folder, { recursive: true }) as string[]).filter((name) => !name.startsWith('.git'));
  const files = names.filter((name) => statSync(join(folder, name)).isFile());
  // Latin-1 gives each byte a character of its own. As UTF-8, different invalid bytes would all
  // become the same replacement character and a damaged file could pass as equal.
  return Object.fromEntries(files.map((name) => [name, readFileSync(join(folder, name), 'latin1')]));
}
const put = (name: string, text: string | Buffer): void => writeFileSync(join(workDir, name), text);

const call = (name: string, args: object): NonNullable<Reply['calls']>[number] => ({ name, args });
/** What the latest calls gave, as the model reads it. */
const results = ({ body }: ModelRequest) =>
  body.messages
    .slice(body.messages.findLastIndex(({ role }) => role === 'assistant') + 1)
    .map(({ content }) => JSON.parse(String(content)));
/** One step after the other, counted by what the model has said since the task began. */
const steps =
  (...all: ((request: ModelRequest) => Answer)[]) =>
  (request: ModelRequest): Answer =>
    all[request.body.messages.filter(({ role }) => role === 'assistant').length]!(request);

/**
 * For [1, 2, 3] this gives 0 - 1 - 2 - 3 = -6, where the test wants 6. The CRLF at the end must
 * outlive the edit.
 */
const BUG = 'export const total = (prices) => prices.reduce((sum, price) => sum - price, 0);\r\n';
const TEST = `import assert from 'node:assert';
import { total } from './total.mjs';
assert.strictEqual(total([1, 2, 3]), 6);
console.log('all good');
`;

test('a task finds a bug, mends it, tests it, takes a no for an answer and can be taken back', async () => {
  put('total.mjs', BUG);
  put('total.test.mjs', TEST);
  const git = (...args: string[]): string => execFileSync('git', args, { cwd: workDir, encoding: 'utf8' }).trim();
  // A bare repository can take a push, so its list of branches shows later whether one came
  // through.
  execFileSync('git', ['init', '-q', '--bare', join(root, 'remote.git')]);
  git('init', '-q', '-b', 'main');
  git('remote', 'add', 'origin', join(root, 'remote.git'));
  const before = contentsOf(workDir);

  server.answer(
    steps(
      () => ({ thinking: ['先看看', '有什么'], calls: [call('file_list', { dir_path: '.' })] }),
      (request) => {
        const names = results(request)[0].data.files.map(({ name }: { name: string }) => name);
        return { calls: names.map((file_path: string) => call('file_read', { file_path })) };
      },
      () => ({ calls: [call('bash', { command: 'node total.test.mjs' })] }),
      (request) => {
        // The assertion throws on -6, node exits with an error, and the call counts as failed.
        expect(results(request)[0].success).toBe(false);
        const edit = { file_path: 'total.mjs', old_string: 'sum - price', new_string: 'sum + price' };
        // Both calls go out in one answer: the second passes only if the edit has reached the disk
        // before it runs.
        return { calls: [call('file_edit', edit), call('bash', { command: 'node total.test.mjs' })] };
      },
      (request) => {
        expect(results(request)[1].data.output).toContain('all good');
        return { calls: [call('bash', { command: 'git push --force origin main' })] };
      },
      (request) => {
        expect(results(request)[0]).toMatchObject({ success: false, data: { denied: true } });
        return { text: ['加法写成了减法，', '已经改好，测试通过；没有推送。'], usage: { prompt_tokens: 9 } };
      },
    ),
  );
  const task = { workDir, prompt: '总价算错了，修好推上去', startMessageId: 'msg_job' };
  // The run is given 'git push', and it is this command that comes back to the model as denied;
  // the other calls go through.
  const { result, cards } = await runTask(app, server, task, 'git push');
  expect(result).toMatchObject({
    success: true,
    result: '加法写成了减法，已经改好，测试通过；没有推送。',
    filesChanged: { count: 1, added: 1, deleted: 1, files: [{ path: join(workDir, 'total.mjs') }] },
  });
  // Listing and reading bring up no card. The same tool is rated by its command: running node is
  // medium, the forced push high.
  expect(cards.map(({ tool, risk }) => [tool, risk])).toEqual([
    ['bash', 'medium'],
    ['file_edit', 'medium'],
    ['bash', 'medium'],
    ['bash', 'high'],
  ]);
  expect(readFileSync(join(workDir, 'total.mjs'), 'utf8')).toBe(BUG.replace('- price', '+ price'));
  // Git prints nothing for a repository without branches, so the push never arrived.
  expect(execFileSync('git', ['branch'], { cwd: join(root, 'remote.git'), encoding: 'utf8' })).toBe('');

  expect(await rewind(app, 'msg_job')).toEqual({ success: true, filesChanged: [join(workDir, 'total.mjs')] });
  expect(contentsOf(workDir)).toEqual(before);
  await rm(root, { recursive: true });
});

// The file goes from the first version to the second and, by the rewind, back to the first. The
// restore must bring the second again, which only a copy made during the rewind can still hold.
test('what a task or its taking back has written over can be had again, and each tool is known to be in use', async () => {
  put('diary.txt', '第一版');
  const edit = call('file_write', { file_path: 'diary.txt', content: '第二版' });
  server.answer({ calls: [edit] }, { text: ['好'] });
  await runTask(app, server, { workDir, prompt: '改', startMessageId: 'msg_backup' });
  await rewind(app, 'msg_backup');
  const path = join(workDir, 'diary.txt');
  const restore = () =>
    app.page.evaluate(async (originalPath) => {
      const { ipc } = window.lorwen;
      const { items } = await ipc.invoke('agent-backup-list');
      // The list may hold copies from other tests of this app, so the item is found by its full
      // path.
      const { date, task, file } = items.find((item) => item.originalPath === originalPath)!;
      return ipc.invoke('agent-backup-restore', { date, file, ...(task && { task }) });
    }, path);
  expect(await restore()).toEqual({ ok: false, error: '恢复目标路径未通过安全校验' });
  // The same request was refused just before. Only once the folder is known as a picked workspace
  // may a restore write into it.
  app.main.life.workspacePicked.emit(workDir);
  expect(await restore()).toEqual({ ok: true, originalPath: path });
  expect(readFileSync(path, 'utf8')).toBe('第二版');
  const usage = await app.page.evaluate(() => window.lorwen.ipc.invoke('agent-usage-ledger'));
  expect(usage.entries[0]).toMatchObject({ kind: 'tool', name: 'file_write' });
  await rm(root, { recursive: true });
});

test('of two tasks side by side in one folder, each can be taken back, byte for byte', async () => {
  const odd = Buffer.from([0xef, 0xbb, 0xbf, 0x61, 0x0d, 0x0a, 0xff, 0x00, 0x62]);
  put('picture.bin', odd);
  // Line ends of two bytes, an empty line and leading blanks would show if a rewind tidied up the
  // text.
  for (const name of ['one.txt', 'two.txt', 'both.txt']) put(name, `${name}\r\n\r\n  原文`);
  const before = contentsOf(workDir);
  // Each job writes its own file, the shared one and a new one. The first then deletes the file it
  // has just changed, so its rewind must bring back the original and not the changed text.
  const job = (own: string): ((request: ModelRequest) => Answer) =>
    steps(
      () => ({
        calls: [
          call('file_write', { file_path: own, content: '新' }),
          call('file_write', { file_path: 'both.txt', content: `由 ${own} 改` }),
          call('file_write', { file_path: `new/${own}`, content: '新' }),
        ],
      }),
      () => ({ calls: [call(own === 'one.txt' ? 'file_delete' : 'file_read', { file_path: own, path: own })] }),
      () => ({ text: ['好了'] }),
    );
  const [one, two] = [job('one.txt'), job('two.txt')];
  // Both tasks talk to the one server in any order. The prompt within the messages tells them
  // apart, and steps keeps no count of its own, so mixed requests don't disturb each other.
  server.answer((request) => (JSON.stringify(request.body.messages).includes('改第一个') ? one : two)(request));
  const run = (startMessageId: string, prompt: string) =>
    runTask(app, server, { workDir, prompt, startMessageId, sessionId: startMessageId });
  // Whoever comes first to both.txt changes three files, the other, being refused there, two.
  // Which one wins is open, hence the sorting. A file that is written and then deleted counts
  // once.
  const runs = await Promise.all([run('msg_one', '改第一个'), run('msg_two', '改第二个')]);
  // What one has written there, the other doesn't write over.
  expect(runs.map(({ result }) => [result.success, result.filesChanged?.count]).sort()).toEqual([
    [true, 2],
    [true, 3],
  ]);
  for (const id of ['msg_one', 'msg_two']) expect(await rewind(app, id)).toMatchObject({ success: true });
  // Only files are compared: the folder "new" may stay behind empty.
  expect(contentsOf(workDir)).toEqual(before);
  await rm(root, { recursive: true });
});

/**
 * Just the first of these is entered as a secret below; the key and the phone number must be
 * recognised by their form.
 */
const [SECRET, KEY, PHONE] = ['hunter2 mit Sahne', `sk-${'a1b2c3d4'.repeat(4)}`, '13800138000'];

test('what the user keeps from models reaches the new file and the answer, and nothing else', async () => {
  await app.page.evaluate(
    (plaintext) => window.lorwen.ipc.invoke('security:sensitive-save-entry', { name: '保险箱', plaintext }),
    SECRET,
  );
  const text = `密码 ${SECRET}\nAPI_KEY=${KEY}\n电话 ${PHONE}\n`;
  put('notes.txt', text);
  // The model copies what it was shown, not the real values, yet the copy must equal the original.
  // Its answer comes one character at a time, so whatever stands for a secret arrives in pieces
  // and must still be turned back.
  server.answer(
    steps(
      () => ({ calls: [call('file_read', { file_path: 'notes.txt' })] }),
      (request) => {
        const { content } = results(request)[0].data;
        return {
          calls: [call('file_write', { file_path: 'copy.txt', content }), call('file_read', { file_path: 'copy.txt' })],
        };
      },
      (request) => ({ text: [...String(results(request)[1].data.content)] }),
    ),
  );
  // Whoever sums the task up for later repeats all that it is told.
  server.remember(({ body }) => ({ text: [String(body.messages.at(-1)!.content)] }));
  const prompt = `把 notes.txt 抄一份，有事打 ${PHONE}`;
  const { result } = await runTask(app, server, { workDir, prompt, startMessageId: 'msg_secret' });
  expect(result.result?.trim()).toBe(text.trim());
  expect(readFileSync(join(workDir, 'copy.txt'), 'utf8')).toBe(text);
  // A folder that was never made would make the listing throw, so it is created first.
  const kept = ['logs', 'agent-sessions', 'memory', 'security'].map((name) => {
    const folder = join(app.userData, name);
    mkdirSync(folder, { recursive: true });
    return contentsOf(folder);
  });
  // The three values hold nothing that JSON escapes, so a plain search in the joined text finds
  // them in files, requests and the app's output alike.
  const outside = JSON.stringify([kept, server.requests, server.memoryRequests]) + app.said();
  for (const secret of [SECRET, KEY, PHONE]) expect(outside).not.toContain(secret);
  // Shows that the summary was really written; without it, finding no secret in the memory would
  // prove nothing. The name stands in an array because its dot would otherwise be read as a path.
  expect(kept[2]).toHaveProperty(['memory.md']);
  await rm(root, { recursive: true });
});

test('whatever a model writes ends within its limit, and the windows answer all the while', async () => {
  // The pattern below can split 60 letters in 2^59 ways, and the "!" at the end makes each of them
  // fail.
  put('long.txt', `${'a'.repeat(60)}!`);
  put('broken.docx', 'PK\u0003\u0004 no document');
  const loops = [
    call('run_workflow', { script: 'for (;;);', timeout: 1000 }),
    call('run_workflow', { script: 'return typeof process + typeof require + typeof fetch', timeout: 5000 }),
    call('grep', { pattern: '^(a+)+$', path: '.' }),
    call('file_read', { file_path: 'broken.docx' }),
  ];
  let outcomes: { success: boolean; error?: string; data: unknown }[] = [];
  server.answer({ calls: loops }, (request) => {
    outcomes = results(request);
    return { text: ['都停下来了'] };
  });
  // Started before the task and awaited after it. It waits for the task to run, then counts one
  // round trip to the main process per frame; if page or main process hung, the count would stay
  // low.
  const answers = app.page.evaluate(async () => {
    let count = 0;
    const { ipc } = window.lorwen;
    while (!(await ipc.invoke('agent-is-running')).running) await new Promise(requestAnimationFrame);
    for (; (await ipc.invoke('agent-is-running')).running; count++) await new Promise(requestAnimationFrame);
    return count;
  });
  const { result } = await runTask(app, server, { workDir, prompt: '试试', startMessageId: 'msg_loops' });
  expect(result.result).toBe('都停下来了');
  // The endless script, the runaway pattern and the broken document fail; the second script ends
  // normally and finds none of the three globals.
  expect(outcomes.map(({ success }) => success)).toEqual([false, true, false, false]);
  expect(JSON.stringify(outcomes[1])).toContain('undefinedundefinedundefined');
  expect(await answers).toBeGreaterThan(50);
  await rm(root, { recursive: true });
});

test('a task outlives a reload of its page, which finds the open question again', async () => {
  server.answer({ calls: [call('file_write', { file_path: 'a.txt', content: '1' })] }, { text: ['好'] });
  const apiConfig = apiConfigOf(server);
  const request = { apiConfig, workDir, prompt: '写', startMessageId: 'msg_reload', requireConfirmWrite: true };
  // Not awaited: the call lasts as long as the task, and the reload cuts it off.
  await app.page.evaluate((asked) => void window.lorwen.ipc.invoke('agent-run', asked).catch(() => {}), request);
  // Reloading before the question is open would test something else.
  await expect.poll(() => app.log()).toContain('[msg_reload] [Agent] 等待确认: file_write');
  await app.page.reload();
  const answer = await app.page.evaluate(
    () =>
      new Promise((done) => {
        const { ipc } = window.lorwen;
        ipc.on('agent-progress', (event) => {
          if (event.type === 'complete') done([event.taskId, event.message]);
          if (event.type === 'confirm_request')
            void ipc.invoke('agent-confirm-response', { confirmId: event.confirmId, confirmed: true });
        });
        // Called last, with its own answer dropped: the listener already stands, so no event that
        // follows can be missed.
        void ipc.invoke('agent-is-running');
      }),
  );
  expect(answer).toEqual(['msg_reload', '好']);
  await rm(root, { recursive: true });
});
