/*
 * Plays random tool calls on a small folder and checks that taking tasks back restores the tree
 * from before them. `randomWork` makes the files and a `FileHistory`, and hands out functions that
 * share one dice, one clock and one log. A call finds its targets, lets the history keep them,
 * runs the tool and reports what was written, in that order; a killed one ends after the keeping.
 * The log goes with the assertions, so a failing seed tells its story.
 */
import { chmodSync, lstatSync, mkdirSync, readdirSync, readFileSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { workspace } from '../../../../testing/tool-run';
import { attempt } from '../../../base/data/shared/attempt';
import { DeleteTool } from '../../tools/files/main/delete-tool';
import { FileWriteTool } from '../../tools/files/main/file-write-tool';
import { MkdirTool } from '../../tools/files/main/mkdir-tool';
import { MoveTool } from '../../tools/files/main/move-tool';
import { SearchReplaceTool } from '../../tools/files/main/search-replace-tool';
import { ToolRegistry } from '../../tools/main/registry';
import { targetPaths } from '../../tools/main/target-paths';
import { FileHistory } from './file-history';

const NAMES = ['a', 'b', 'c', 'd'];
/** More of them find what is rarer. */
const SEEDS = Array.from({ length: Number(process.env.SEEDS ?? 8) }, (_, seed) => seed);

/** Everything below a folder, with its permissions and content. */
function treeOf(folder: string): Record<string, string> {
  // `lstatSync` and `readlinkSync` look at a link itself, so one that points nowhere is listed
  // too. Folders have entries of their own: an empty one that is lost or left over makes two trees
  // differ.
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true }).map((entry) => {
    const path = join(entry.parentPath, entry.name);
    const content = entry.isSymbolicLink() ? readlinkSync(path) : entry.isFile() ? readFileSync(path, 'utf8') : '/';
    return [path.slice(folder.length + 1), `${(lstatSync(path).mode & 0o777).toString(8)} ${content}`];
  });
  return Object.fromEntries(entries);
}

/** Gives numbers below `max`, the same ones for the same seed. */
function dice(seed: number): (max: number) => number {
  let state = Math.imul(seed + 1, 0x9e3779b1);
  return (max) => {
    state = (Math.imul(state ^ (state >>> 15), 0x85ebca6b) + 0xc2b2ae35) | 0;
    // `>>> 0` makes the number unsigned before the remainder is taken: -1 becomes 4294967295. A
    // negative index would give `pick` nothing.
    return ((state ^ (state >>> 13)) >>> 0) % max;
  };
}

/** A folder with random files, and tasks that change it at random. The application is killed now and then. */
function randomWork(seed: number) {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'info').mockImplementation(() => {});
  const roll = dice(seed);
  const pick = <T>(all: readonly T[]): T => all[roll(all.length)]!;
  // One to three names out of four, 84 paths in all. So few make the calls meet the same files,
  // folders and links again.
  const anyPath = (): string => Array.from({ length: 1 + roll(3) }, () => pick(NAMES)).join('/');
  const { root, workDir, add, path, context } = workspace();
  const makers: ((name: string) => void)[] = [
    (name) => mkdirSync(path(name), { recursive: true }),
    (name) => symlinkSync('a', path(name)),
    (name) => {
      add(name, `text ${roll(9)}`);
      chmodSync(path(name), pick([0o444, 0o644]));
    },
  ];
  // What doesn't fit to the others is left out.
  for (let i = 0; i < 12; i++) attempt('', () => pick([...makers, makers[2]!, makers[2]!])(anyPath()));

  const toolRegistry = new ToolRegistry();
  for (const AnyTool of [FileWriteTool, DeleteTool, MoveTool, MkdirTool, SearchReplaceTool])
    toolRegistry.register(new AnyTool());
  Object.assign(context, { toolRegistry });
  let now = Date.parse('2026-03-01');
  const open = () => new FileHistory(join(root, 'snapshots'), () => new Date(now++));
  let history = open();
  const log: string[] = [];

  async function call(task: string): Promise<void> {
    const there = Object.keys(treeOf(workDir));
    // Five times in six a path that exists now, else any. In an empty folder `pick` would have
    // nothing to choose from.
    const known = (): string => (there.length > 0 && roll(6) > 0 ? pick(there) : anyPath());
    const move = () => ['file_move', { source: known(), destination: anyPath() }] as const;
    // Functions are drawn, so the dice are rolled for the arguments of the chosen call alone.
    // Moves are three of the seven.
    const [name, args] = pick([
      () => ['file_write', { file_path: known(), content: `text ${roll(1000)}` }] as const,
      () => ['file_delete', { path: known() }] as const,
      () => ['file_mkdir', { path: anyPath() }] as const,
      () => ['search_replace', { directory: '.', search: 'text', replace: `text${roll(10)}` }] as const,
      move,
      move,
      move,
    ])();
    const isKilled = roll(8) === 0;
    log.push(`${task} ${name} ${JSON.stringify(args)}${isKilled ? ' killed' : ''}`);
    const targets = await targetPaths(name, args, context).catch(() => null);
    if (!targets) return;
    // Has to come before the tool, while the old state is still on the disk. A killed call ends
    // here: the history has noted a change that never came, and the one opened next must cope with
    // that.
    await history.keep(task, targets);
    if (isKilled) history = open();
    else {
      await toolRegistry.execute(name, args, Object.assign(context, { targets }));
      await history.written(task, targets);
    }
  }

  const others = (task: string): Promise<string[]> => history.othersSince(task);

  async function rewind(task: string): Promise<string[]> {
    const trash = async (gone: string) => rmSync(gone, { recursive: true });
    // Passing all that `othersSince` names chooses the old version for these too. As `backUp` says
    // yes, a regular file that an older one replaces is written over and not trashed.
    const { failures } = await history.rewind(task, { backUp: () => true, trash }, await others(task));
    log.push(`${task} taken back ${failures.join()}`);
    return failures;
  }
  const begin = (task: string, session: string): Promise<void> => history.begin(workDir, task, session);
  return { roll, begin, call, others, rewind, tree: () => treeOf(workDir), story: () => log.join('\n') };
}

test.each(SEEDS)('a conversation can be taken back to any of its tasks (%i)', async (seed) => {
  const { roll, begin, call, others, rewind, tree, story } = randomWork(seed);
  const before: object[] = [];
  for (const task of [0, 1, 2, 3]) {
    before.push(tree());
    await begin(String(task), 'one');
    for (let i = 0; i < 5; i++) await call(String(task));
  }
  // The second rewind starts from what the first has left. If the first goes to 2, tasks 2 and 3
  // are undone, and 0 and 1 follow from there.
  for (const task of [1 + roll(3), 0]) {
    expect(await others(String(task)), story()).toEqual([]);
    expect(await rewind(String(task)), story()).toEqual([]);
    expect(tree(), story()).toEqual(before[task]);
  }
});

test.each(SEEDS)('two tasks that worked side by side can be taken back in any order (%i)', async (seed) => {
  const { roll, begin, call, rewind, tree, story } = randomWork(seed);
  const before = tree();
  const tasks = roll(2) ? ['a', 'b'] : ['b', 'a'];
  // Each gets a session of its own, so that taking one back doesn't take the other along.
  for (const task of tasks) await begin(task, task);
  for (let i = 0; i < 12; i++) await call(tasks[roll(2)]!);
  const failures = await rewind(tasks[0]!);
  await rewind(tasks[1]!);
  // What the second one had put in the way of the first is gone now.
  if (failures.length > 0) await rewind(tasks[0]!);
  expect(tree(), story()).toEqual(before);
});
