// 100 MB in 100 files: what all data take from the disk into memory, against plainly reading and parsing them.
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openStore } from '../e2e/harness/store';
import { byTurns, reportComparison } from './harness/report';

const folder = mkdtempSync(join(tmpdir(), 'lorwen-bench-'));
const dir = join(folder, 'data');
const store = openStore(folder);

const record = {
  id: 'task_1772668800000_abc123',
  text: '把复杂的事拆成今天能做完的一小步。',
  completed: false,
  createdAt: 1,
};
const list = Array.from({ length: 1024 ** 2 / Buffer.byteLength(JSON.stringify(record)) }, () => record);
for (let i = 0; i < 100; i++) writeFileSync(join(dir, `agentChatHistory_${i}.json`), JSON.stringify(list));

function time(act: () => unknown): number {
  globalThis.gc?.();
  const start = performance.now();
  act();
  return performance.now() - start;
}

const readPlainly = (): unknown[] => readdirSync(dir).map((name) => JSON.parse(readFileSync(join(dir, name), 'utf8')));
const times = await byTurns(
  9,
  () => time(() => store.loadAll()),
  () => time(readPlainly),
);
reportComparison({ name: '读入 100 MB 数据，对比直接读取解析', ...times, unit: 'ms', goal: 1.3 });
rmSync(folder, { recursive: true });
