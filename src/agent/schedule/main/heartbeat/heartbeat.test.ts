/*
 * Runs the heartbeat over a temporary workspace against a local model server, and checks what the
 * user is told, what stands in the note, what is stored and how many requests the model got.
 * `beat` builds a new Heartbeat and NoteConsent for each call, so what one look hands on to the
 * next goes through `stored` and the files on disk. Model answers are queued before the beat that
 * uses them. A note carried out to its end takes two requests here, a tool call and a closing
 * text, which is why the request counts go up in twos.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { agentContext } from '../../../../../testing/agent-run';
import { type ModelServer, startModelServer } from '../../../../../testing/servers/chat-model';
import { buildFileSnapshot } from '../../../main/workspace-snapshot';
import { Heartbeat } from './heartbeat';
import { splitNote, writeNoteStatus } from './note';
import { NoteConsent } from './note-consent';
import { runNoteTask } from './note-task';

let server: ModelServer;
let stored: Record<string, unknown>;
let app: ReturnType<typeof agentContext>;
let notices: string[];
let isPicked: boolean;
let questions: string[];
/** What the user says to a note; null: nobody is there. */
let answer: boolean | null;

beforeEach(async () => {
  server = await startModelServer();
  stored = { aiConfig: { baseUrl: server.url, apiKey: '', model: 'lorwen-chat' } };
  app = agentContext(stored);
  // Only now is the folder known, as agentContext has made it; `stored` is changed in place
  // because the app was given this very object.
  stored.agentCurrentWorkspace = app.workDir;
  notices = [];
  isPicked = true;
  questions = [];
  answer = null;
  // A yes given beforehand holds for whatever text a test writes, as long as the folder is in no
  // git repository.
  stored.heartbeatRegistry = { noteAnswers: { [app.workDir]: { isYes: true, note: '' } } };
});
afterEach(async () => {
  await server.close();
  rmSync(app.workDir, { recursive: true, force: true });
});

const file = (name: string) => join(app.workDir, name);
const put = (name: string, text: string) => writeFileSync(file(name), text);
const note = () => readFileSync(file('jian.md'), 'utf8');

function beat(folder?: string) {
  const { context } = app;
  const notify = (title: string, body = '') => notices.push(`${title}\n${body}`);
  const store = {
    ...context.store,
    update: (key: string, change: (value: unknown) => unknown) => {
      stored[key] = change(stored[key] ?? null);
    },
  } as typeof context.store;
  // The question can be answered from within the callback, since isGiven notes its id before it
  // asks. isGiven still returns false then, so the note is carried out with the next beat at the
  // earliest.
  const consent = new NoteConsent(store, (found) => {
    questions.push(found.text);
    if (answer !== null) consent.answer(found.workspace, found.id, answer);
  });
  return new Heartbeat({
    store,
    consent,
    log: context.log,
    now: context.now,
    notify,
    snapshot: async (workspace) => buildFileSnapshot(workspace),
    isPicked: () => isPicked,
    // The flag answers alike for every moment asked about, whatever the file times are.
    wasAtWork: () => isAtWork,
    isQuitting: () => context.life.quitting,
    runNote: (task) => runNoteTask(context, task, notify),
  }).beat(folder);
}

const report = (status: string) => ({ calls: [{ name: 'jian_update_status', args: { status, note: '整理好了' } }] });

/**
 * beforeEach does not reset this, so a test that sets it has to put it back.
 */
let isAtWork = false;

test('what the agent has changed itself is no news', async () => {
  put('a.txt', 'a');
  await beat();
  put('a.txt', 'longer');
  put('b.txt', 'b');
  // The second look leaves both changes out but still stores its snapshot, so the third has
  // nothing left to tell.
  isAtWork = true;
  await beat();
  isAtWork = false;
  await beat();
  expect(notices).toEqual([]);
});

test('tells which files changed since the last look, and nothing of the first', async () => {
  put('a.txt', 'a');
  put('b.txt', 'b');
  await beat();
  put('a.txt', 'longer');
  put('.env', 'secret');
  put('~$周报.docx', '');
  put('新.txt', '');
  rmSync(file('b.txt'));
  await beat();
  // Compares with the snapshot that the beat before has stored, so the same changes are not told
  // twice.
  await beat();
  expect(notices).toEqual(['工作区有变化\n新增：\n  + 新.txt\n修改：\n  ~ a.txt\n删除：\n  - b.txt']);
  // A snapshot that is no list of pairs counts as none, and this look is silent like a first one.
  // The update spreads the stored record, so keys it doesn't know survive.
  stored.heartbeatRegistry = { deskSnapshot: { odd: true }, kept: 1 };
  await beat();
  expect(notices.length).toBe(1);
  expect(stored.heartbeatRegistry).toMatchObject({ kept: 1 });
});

test('another workspace is no change, and its note is not that of the first', async () => {
  const first = app.workDir;
  const other = mkdtempSync(join(tmpdir(), 'lorwen-other-'));
  stored.heartbeatRegistry = {
    noteAnswers: Object.fromEntries([first, other].map((at) => [at, { isYes: true, note: '' }])),
  };
  writeFileSync(join(other, 'x.txt'), 'x');
  for (const folder of [first, other]) writeFileSync(join(folder, 'jian.md'), '整理照片');
  const done = [report('completed'), { text: ['好了'] }];
  server.answer(...done, ...done);
  // Each look finds the snapshot of the other folder and compares nothing. The second round sends
  // no requests, because handled notes are remembered by folder: two runs of two requests make 4.
  for (const folder of [first, other, first, other]) {
    stored.agentCurrentWorkspace = folder;
    await beat();
  }
  rmSync(other, { recursive: true });
  expect([notices, server.requests.length]).toEqual([[], 4]);
});

test('a note that the agent has ticked off is done', async () => {
  put('jian.md', '- [ ] 整理照片\n- [ ] 写诗');
  // A function in the queue runs when its request comes in. By then the status block is written,
  // so the ticks go into the note as it stands after the report.
  server.answer(report('completed'), () => {
    put('jian.md', note().replace('- [ ] 整理照片\n- [ ] 写诗', '- [x] 整理照片\n- [x] 写诗'));
    return { text: ['好了'] };
  });
  await beat();
  await beat();
  // Ticked and open boxes compare as the same orders, so the ticked text is stored as handled and
  // the second beat starts no run.
  expect([note().startsWith('- [x]'), server.requests.length]).toEqual([true, 2]);
});

test('a home folder as workspace shows the user’s files, not those of programs', () => {
  for (const folder of ['Library/Caches', 'AppData/Local', 'Documents/Library']) {
    mkdirSync(file(folder), { recursive: true });
    put(`${folder}/a.txt`, 'a');
  }
  const shown = () => buildFileSnapshot(app.workDir).map(([path]) => path);
  expect(shown().length).toBe(3);
  // Which variable names the home folder depends on the platform, so both are set. Library and
  // AppData are then left out at the top only, not within Documents.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, app.workDir);
  expect(shown()).toEqual(['Documents/Library/a.txt']);
  vi.unstubAllEnvs();
});

test('carries out the note once, and again when the user has written more, also during the run', async () => {
  put('jian.md', '整理照片');
  server.answer(report('completed'), () => {
    // These words land behind the status block and still count as the user's. The orders now
    // differ from those that were read, so the hash of the old text is kept and the next beat sees
    // a new note.
    put('jian.md', `${note()}再写一首诗`);
    return { text: ['好了'] };
  });
  await beat();
  expect(note()).toContain('- 状态：completed\n- 进度：无\n- 说明：整理好了');
  server.answer(report('completed'), { text: ['好了'] });
  await beat();
  expect(server.requests.length).toBe(4);
  expect(JSON.stringify(server.requests[2]!.body.messages)).toContain('再写一首诗');
  expect(splitNote(note()).instructions).toBe('整理照片\n\n再写一首诗');
  await beat();
  expect(server.requests.length).toBe(4);
});

test('a yes holds for the folder that was asked about, also when the Agent works in another by now', async () => {
  put('jian.md', '整理照片');
  const { workDir } = app;
  // The folder handed to `beat` goes before the stored one.
  stored.agentCurrentWorkspace = tmpdir();
  server.answer(report('completed'), { text: ['好了'] });
  await beat(workDir);
  expect(note()).toContain('- 状态：completed');
});

test('a note that is reported unfinished goes on with the next look, as long as it gets on', async () => {
  put('jian.md', '整理照片');
  const unfinished = (progress: string, round: number) => [
    {
      calls: [
        { name: 'jian_update_status', args: { status: 'in_progress', progress, note: `第 ${round} 次，下次继续` } },
      ],
    },
    () => {
      // `round` is the index from flatMap, counted from 0. Here progress stays at 2/3, and only
      // the new file shows that the work gets on.
      if (round === 2) put('照片.txt', '整理好了');
      return { text: ['好了'] };
    },
  ];
  server.answer(...['1/3', '2/3', '2/3', '2/3', '2/3'].flatMap(unfinished));
  for (let i = 0; i < 6; i++) await beat();
  // Runs one and two bring new progress, the third a new file, the fourth neither, so it is the
  // last: 4 runs of 2 requests. The last two beats find the note handled.
  expect(server.requests.length).toBe(8);
});

test.each([
  ['the model refuses', { status: 401, body: { error: { message: 'wrong key' } } }, '笺任务未正常完成：'],
  ['no model is set up', null, 'AI 未配置，无法执行笺任务'],
])('says in the note, and to the user, why nothing came of it: %s', async (_, answer, reason) => {
  put('jian.md', '整理照片');
  if (answer) server.answer(answer);
  else stored.aiConfig = null;
  await beat();
  expect(note()).toMatch(/^整理照片\n\n<!-- exec-log -->\n/);
  expect(note()).toContain(`- 状态：failed\n- 进度：无\n- 说明：${reason}`);
  expect(notices).toEqual([expect.stringContaining(reason)]);
});

test('a folder that the user has not picked gives no orders, and a run that quitting stops is done again', async () => {
  put('jian.md', '整理照片');
  isPicked = false;
  await beat();
  expect(server.requests).toEqual([]);
  isPicked = true;
  const { life } = app.context;
  server.answer(() => {
    // Set before the run is ended, because both the note task and the heartbeat look at it
    // afterwards to decide that nothing is written.
    life.quitting = true;
    for (const end of life.onEnd) void end();
    return { silent: true };
  });
  const before = stored.heartbeatRegistry;
  await beat();
  expect([note(), stored.heartbeatRegistry]).toEqual(['整理照片', before]);
});

test('a note is carried out once the user has agreed; one that a pull can change needs a new yes for each text', async () => {
  stored.heartbeatRegistry = null;
  const git = (...args: string[]) => execFileSync('git', args, { cwd: app.workDir, stdio: 'ignore' });
  const done = () => server.answer(report('completed'), { text: ['好了'] });
  put('jian.md', '整理照片');
  await beat();
  answer = false;
  await beat();
  await beat();
  // With nobody there, no answer is kept and the second beat asks again. The no is kept with the
  // text's digest, so the third beat neither asks nor runs.
  expect([questions, server.requests.length]).toEqual([['整理照片', '整理照片'], 0]);
  put('jian.md', '写一首诗');
  answer = true;
  // This beat only gets the yes; the run comes with the next. That yes then covers the following
  // text without a question.
  await beat();
  done();
  await beat();
  put('jian.md', '再写一首');
  done();
  await beat();
  expect([questions.slice(2), server.requests.length]).toEqual([['写一首诗'], 4]);

  git('init');
  put('jian.md', '自己的项目，没有提交');
  done();
  await beat();
  // Being in the index is enough for git to list the note, so no commit is needed. From here on a
  // yes holds for one text only.
  git('add', 'jian.md');
  await beat();
  put('jian.md', '拉下来的新笺');
  answer = null;
  await beat();
  expect([questions.slice(3), server.requests.length]).toEqual([['拉下来的新笺'], 6]);
});

test('markers in a text do not end the status block, and what can not be read is not written', () => {
  put('jian.md', 'a');
  const odd = 'x <!-- /exec-log --> y <!-- exec-log -->';
  writeNoteStatus(file('jian.md'), odd, { status: 'completed', note: odd });
  writeNoteStatus(file('jian.md'), 'a', { status: 'completed', progress: ' ' });
  // Just the block's own two markers are left. Had one inside the text ended the block early, the
  // rest would have been kept as the user's words by the second write.
  expect(note().match(/exec-log/g)?.length).toBe(2);
  expect(splitNote(note()).instructions).toBe('a');
  expect(() => writeNoteStatus(app.workDir, 'a', { status: 'failed' })).toThrow();
});

// The first beat comes 8 seconds after the start, the others at multiples of the interval: from
// 12:17:38 it is 12:22 to 12:30:00. The clock stops at 13:32:30. Node fires a timeout longer than
// 2^31-1 ms almost at once, so a huge interval must be capped to give no flood of beats.
test.each([
  ['each half hour when nothing else is set', null, ['12:17:38', '12:30:00', '13:00:00', '13:30:00']],
  [
    'as the user has set it',
    { intervalMinutes: '20 分钟' },
    ['12:17:38', '12:20:00', '12:40:00', '13:00:00', '13:20:00'],
  ],
  ['more seldom than a timer can wait', { intervalMinutes: 99_999_999 }, ['12:17:38']],
  ['never', { enabled: false }, []],
])('beats %s', (_, heartbeatConfig, expected) => {
  vi.useFakeTimers({ now: new Date('2026-03-05T12:17:30') });
  const beats: string[] = [];
  const read = (key: string) => {
    // A beat without a folder reads this key first, so each read marks one beat. The null it gets
    // ends the beat there, which is why the other options can be missing.
    if (key === 'agentCurrentWorkspace') beats.push(new Date().toLocaleTimeString('sv'));
    return key === 'heartbeatConfig' ? heartbeatConfig : null;
  };
  const { log } = app.context;
  const heartbeat = new Heartbeat({ store: { read }, log, now: () => new Date() } as never);
  heartbeat.start();
  for (let minute = 0; minute < 75; minute++) vi.advanceTimersByTime(60_000);
  heartbeat.stop();
  vi.useRealTimers();
  expect(beats).toEqual(expected);
});

test('a note without orders is left alone', async () => {
  put('jian.md', '整理照片');
  server.answer(report('in_progress'), { text: ['还没做完'] });
  await beat();
  const before = server.requests.length;
  const status = note().slice(note().indexOf('<!--'));
  // Without a stored yes, a text taken for orders would show up as a question.
  stored.heartbeatRegistry = { ...(stored.heartbeatRegistry as object), noteAnswers: {} };
  for (const text of ['', ' \n', status]) {
    put('jian.md', text);
    await beat();
  }
  expect([server.requests.length - before, questions]).toEqual([0, []]);
});

test('a yes to a note that has changed since the question counts for nothing', async () => {
  const asked: string[] = [];
  const store = { read: () => null, update: () => {} } as unknown as typeof app.context.store;
  const consent = new NoteConsent(store, ({ id }) => asked.push(id));
  await consent.isGiven(app.workDir, '整理照片');
  // A yes that is turned down leaves the question open, so the same id is accepted once the note
  // says again what was asked about.
  const answers = ['', '删掉照片', '整理照片'].map((text) => {
    put('jian.md', text);
    return consent.answer(app.workDir, asked[0]!, true);
  });
  expect(answers).toEqual([false, false, true]);
});
