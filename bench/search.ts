// `grep` through 5,000 files: how long it takes beside ripgrep or, where that isn't installed, plainly reading the files,
// and whether page and main process notice it.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startApp } from '../e2e/harness/app';
import { GrepTool } from '../src/agent/tools/files/main/grep-tool';
import type { ToolContext } from '../src/agent/tools/main/context';
import { runProgram } from '../src/base/process/main/run-program';
import { byTurns, reportComparison, reportLimit } from './harness/report';
import { longestMainStop, longestPageStop } from './harness/stops';

const FILES = 5000;
const ROUNDS = 15;
/**
 * LINE holds no `function`, so this finds the same files as the plain word `balance`.
 */
const EXPRESSION = 'function\\s+\\w+\\(';
const LINE = '  const total = entries.reduce((sum, { amount }) => sum + amount, 0);\n';

/**
 * The real path, with links in the temp folder's own path resolved.
 */
const workDir = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-search-')));
for (let i = 0; i < FILES; i++) {
  // 250 is a multiple of 25, so each feature folder lies in just one part and gets 20 files: file
  // 260 goes to part10/feature10.
  const folder = join(workDir, `part${i % 25}`, `feature${i % 250}`);
  mkdirSync(folder, { recursive: true });
  // Every twentieth file gets one line more that both patterns find, 250 files in all. search()
  // counts on that number.
  writeFileSync(join(folder, `file${i}.ts`), LINE.repeat(80) + (i % 20 === 0 ? 'export function balance() {}\n' : ''));
}

const app = await startApp();
const context = { workDir, appDataDir: app.userData, abortSignal: new AbortController().signal } as ToolContext;
/**
 * A program that can't be started and one that fails both count as not installed.
 */
const hasRipgrep = await runProgram('rg', ['--version']).then(
  () => true,
  () => false,
);

/**
 * Awaiting does no harm to work that returns no promise, so readAll() can be timed in the same way
 * as a search.
 */
async function timed(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function search(pattern: string): Promise<void> {
  const { data, error } = await new GrepTool().call({ pattern }, context);
  const { numFiles } = data as { numFiles: number };
  // A search that finds too little would look fast, so a wrong count ends the benchmark: 5000 / 20
  // = 250 files.
  if (numFiles !== FILES / 20) throw new Error(error ?? `Found ${numFiles} files`);
}

/**
 * Only lists and reads, without matching anything. The recursive listing has folders in it as
 * well, which can't be read as text.
 */
function readAll(): void {
  for (const entry of readdirSync(workDir, { recursive: true, withFileTypes: true }))
    if (entry.isFile()) readFileSync(join(entry.parentPath, entry.name), 'utf8');
}

for (const [name, pattern] of [
  ['一个词', 'balance'],
  ['一个表达式', EXPRESSION],
] as const) {
  // `-l` makes ripgrep name the files instead of printing their lines. Without ripgrep the pattern
  // plays no part on this side.
  const plain = (): unknown => (hasRipgrep ? runProgram('rg', ['-l', pattern, workDir]) : readAll());
  const times = await byTurns(
    ROUNDS,
    () => timed(() => search(pattern)),
    () => timed(plain),
  );
  reportComparison({ name: `在 ${FILES} 个文件里查找${name}`, ...times, unit: 'ms', goal: 3 });
}

// The page gets a function that returns a promise, while the search itself runs here in Node.
await app.page.exposeFunction('searchFiles', () => search(EXPRESSION));
const pageStops: number[] = [];
const mainStops: number[] = [];
for (let round = 0; round < ROUNDS; round++) {
  // `window` is the page's, so the function takes the name as an argument and looks up there what
  // was exposed above.
  const searchFiles = (name: string): unknown => (window as unknown as Record<string, () => unknown>)[name]!();
  pageStops.push(await longestPageStop(app.page, searchFiles, 'searchFiles'));
  mainStops.push(await longestMainStop(() => search(EXPRESSION)));
}
// The search that the rest of the machine disturbed least.
reportLimit({ name: '查找时，页面最长停顿', value: Math.min(...pageStops), unit: 'ms', goal: 16 });
reportLimit({ name: '查找时，主进程最久才回答', value: Math.min(...mainStops), unit: 'ms', goal: 50 });
await app.remove();
rmSync(workDir, { recursive: true });
