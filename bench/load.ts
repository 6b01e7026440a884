// What all data take from the disk into memory, against plainly reading and parsing them: 100 MB in 100 files, and ten
// years of use, of which diaries and recycle bin are encrypted.
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openStore } from '../e2e/harness/store';
import { byTurns, reportComparison } from './harness/report';
import { tenYearsFolder } from './harness/ten-years';

const record = {
  id: 'task_1772668800000_abc123',
  text: '把复杂的事拆成今天能做完的一小步。',
  completed: false,
  createdAt: 1,
};

/** No key of ours holds so much: any file of the data folder is read. */
function largeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-bench-'));
  openStore(folder);
  const list = Array.from({ length: 1024 ** 2 / Buffer.byteLength(JSON.stringify(record)) }, () => record);
  for (let i = 0; i < 100; i++) writeFileSync(join(folder, 'data', `large-${i}.json`), JSON.stringify(list));
  return folder;
}

function time(act: () => unknown): number {
  globalThis.gc?.();
  const start = performance.now();
  act();
  return performance.now() - start;
}

async function measure(name: string, folder: string, goal: number): Promise<void> {
  const dir = join(folder, 'data');
  const readPlainly = (): unknown[] =>
    readdirSync(dir).map((file) => JSON.parse(readFileSync(join(dir, file), 'utf8')));
  const load = (): number => {
    // What a store has read once it keeps.
    const store = openStore(folder);
    return time(() => store.loadAll());
  };
  const times = await byTurns(9, load, () => time(readPlainly));
  reportComparison({ name: `读入${name}，对比直接读取解析`, ...times, unit: 'ms', goal });
  rmSync(folder, { recursive: true });
}

await measure(' 100 MB 数据', largeFolder(), 1.3);
await measure('十年的数据', tenYearsFolder(), 2.5);
