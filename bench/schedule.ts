// What 200 jobs cost while none of them is due.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openStore } from '../e2e/harness/store';
import { Scheduler } from '../src/agent/schedule/main/scheduler';
import { reportLimit } from './harness/report';

const MINUTES = 500;
const folder = mkdtempSync(join(tmpdir(), 'lorwen-bench-'));
const log = { info() {}, warn() {}, error() {} };
/**
 * Without a zone the string is read as local time. The clock goes from 12:00 to 20:20 in 500
 * minutes, and only the scans below move it on.
 */
let clock = new Date('2026-03-05T12:00').getTime();

const scheduler = new Scheduler({
  files: openStore(folder),
  log,
  now: () => new Date(clock),
  isQuitting: () => false,
  onRun() {},
  execute: () => Promise.reject(new Error('Nothing is due')),
});
const payload = { title: '喝水' };
for (let i = 0; i < 200; i++) {
  // The hour runs from 0 to 7, so every job is due between 00:00 and 07:59, which the clock never
  // reaches: job 199 gets `19 7 * * *`. A later start or more MINUTES could make jobs due.
  const spec = `${i % 60} ${i % 8} * * *`;
  await scheduler.upsertJob({ name: `任务 ${i}`, type: 'cron', spec, executor: 'notify', payload });
}
scheduler.start();

const costs: number[] = [];
for (let minute = 0; minute < MINUTES; minute++) {
  const before = process.cpuUsage();
  // A minute holds two scans.
  for (let scan = 0; scan < 2; scan++) {
    clock += 30_000;
    scheduler.scan();
  }
  // The difference since `before`, in microseconds, hence the division by 1000 for ms.
  const { user, system } = process.cpuUsage(before);
  costs.push((user + system) / 1000);
}
scheduler.stop();
rmSync(folder, { recursive: true });
const mean = costs.reduce((sum, cost) => sum + cost, 0) / MINUTES;
reportLimit({ name: '200 个定时任务，都没到时间，每分钟占用的 CPU', value: mean, unit: 'ms', goal: 1 });
