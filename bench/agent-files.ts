// What the agent does to many or large files, with all that has to be kept for the way back: how long it takes beside a
// plain copy, and whether the main process notices it.
import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import { TASK_TOOLS } from '../src/agent/tasks/main/task-tools';
import { ToolRegistry } from '../src/agent/tools/main/registry';
import { useWorkerScript } from '../src/base/process/main/jobs';
import { agentContext, agentRun } from '../testing/agent-run';
import { startModelServer } from '../testing/servers/chat-model';
import { reportComparison, reportLimit } from './harness/report';
import { longestMainStop, parseTime, STOP_GOAL } from './harness/stops';

// Must come before the first run, so that jobs find the built worker script in `dist`, which has
// to exist by then.
useWorkerScript(join(process.cwd(), 'dist/worker.js'));
const FILM_BYTES = 250 * 1024 * 1024;
const server = await startModelServer();
const app = agentContext();
// Deleted files land in the user folder under a random name, so equal names never collide and the
// computer's own trash stays untouched. A rename works only within one file system, so both
// folders have to be on the same one.
app.context.host.system.trash = (path) => rename(path, join(app.userData, crypto.randomUUID()));
const toolRegistry = new ToolRegistry();
for (const TaskTool of TASK_TOOLS) toolRegistry.register(new TaskTool());
const at = (name: string): string => join(app.workDir, name);

/**
 * Spreads the files over at most 200 folders: file 205 goes to `part5`, and 20,000 files make 100
 * a folder.
 */
function makeFiles(folder: string, count: number): void {
  for (let i = 0; i < count; i++) {
    const place = at(join(folder, `part${i % 200}`));
    // The first 200 files each meet a new folder; later ones find theirs already there.
    if (i < 200) mkdirSync(place, { recursive: true });
    // Sizes run from almost nothing to about 4,000 characters. Each file holds `old` once, which
    // the replacement below looks for.
    writeFileSync(join(place, `${i}.js`), `const old${i} = '${'x'.repeat(i % 4000)}';\n`);
  }
}

function timed(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** How long the calls of one run take, from the model's reply to their end, and the longest stop meanwhile. */
async function call(...calls: { name: string; args: object }[]): Promise<{ ms: number; stop: number }> {
  // Each call gets a model reply of its own, so several calls run one after another in separate
  // turns; the closing text ends the run.
  server.answer(...calls.map((one) => ({ calls: [one] })), { text: ['好'] });
  const { runtime, all } = agentRun(server, { app, toolRegistry, startMessageId: crypto.randomUUID() });
  // Agrees every millisecond, so a call that waits for confirmation loses hardly any time to it.
  const answering = setInterval(() => runtime.resolveConfirmation(true), 1);
  const start = performance.now();
  const stop = await longestMainStop(() => runtime.run('整理'));
  clearInterval(answering);
  const done = all('tool_complete').filter(({ success }) => success);
  // A failed call would look like a very fast one, so anything but full success ends the
  // benchmark.
  if (done.length !== calls.length) throw new Error(all('tool_error')[0]?.error ?? 'A call has failed');
  return { ms: performance.now() - start, stop };
}

// The first run loads what all of them need.
makeFiles('first', 1);
await call({ name: 'file_delete', args: { path: 'first' } });

const films = [1, 2, 3].map((film) => `${film}.mkv`);
for (const film of films) {
  writeFileSync(at(film), '');
  // Growing the empty file gives it its full size without 250 MB having to be written from here.
  truncateSync(at(film), FILM_BYTES);
}
const moved = await call(
  ...films.map((film) => ({ name: 'file_move', args: { source: film, destination: `films/${film}` } })),
);
/**
 * Copies from `films`, where the files are only after the move.
 */
const filmCopies = timed(() => cpSync(at('films'), at('copy'), { recursive: true }));
reportComparison({
  name: '移动三个 250 MB 的文件，和复制一遍相比',
  ours: moved.ms,
  plain: filmCopies,
  unit: 'ms',
  goal: 1,
});
for (const folder of ['films', 'copy']) rmSync(at(folder), { recursive: true });

const json = JSON.stringify(
  Array.from({ length: 400_000 }, (_, i) => ({ id: i, text: '一条普通的记录，和别的差不多' })),
);
/**
 * `copy` must not exist yet: `cp -r` would otherwise put `many` inside it instead of copying to
 * that name.
 */
const copy = (): void => void execFileSync('cp', ['-r', at('many'), at('copy')]);
/** Each file anew, and safe on the disk before the next one. */
function rewrite(): void {
  // Works on the copy, so `copy` has to run first, and the agent still finds `many` unchanged.
  for (const entry of readdirSync(at('copy'), { recursive: true, withFileTypes: true }))
    if (entry.isFile()) {
      const path = join(entry.parentPath, entry.name);
      writeFileSync(path, readFileSync(path), { flush: true });
    }
}

const replacement = { directory: 'many', search: 'old', replace: 'new' };
const move = { source: 'many', destination: 'moved' };
// Without `plainly`, the time of `cp -r` itself is what the agent is compared with.
for (const { title, count, name, args, plainly, goal } of [
  {
    title: '替换 3000 个小文件，和逐个重写相比',
    count: 3000,
    name: 'search_replace',
    args: replacement,
    plainly: rewrite,
    goal: 10,
  },
  { title: '移动 20000 个小文件，和 cp -r 相比', count: 20_000, name: 'file_move', args: move, goal: 5 },
  { title: '删除 20000 个小文件，和 cp -r 相比', count: 20_000, name: 'file_delete', args: { path: 'many' }, goal: 10 },
]) {
  makeFiles('many', count);
  const copied = timed(copy);
  const plain = plainly ? timed(plainly) : copied;
  const { ms, stop } = await call({ name, args });
  reportComparison({ name: title, ours: ms, plain, unit: 'ms', goal });
  reportComparison({
    name: '期间主进程最长的停顿',
    ours: stop,
    plain: await parseTime(json),
    unit: 'ms',
    goal: STOP_GOAL,
  });
  // `force` is needed because a case leaves only some of these: after a move `many` is gone, and
  // without one `moved` never existed.
  for (const folder of ['many', 'moved', 'copy']) rmSync(at(folder), { recursive: true, force: true });
}
// `du` prints the size, a tab and the path; only the part before the tab is a number.
reportLimit({
  name: '留下的副本',
  value: Number(
    execFileSync('du', ['-sm', join(app.userData, '.agent-snapshots')])
      .toString()
      .split('\t')[0],
  ),
  unit: 'MB',
});
await server.close();
process.exit();
