// Does the scheduled jobs of the data folder given, each in a few milliseconds. Prints a line when one begins.
import { writeSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { Scheduler } from '../../src/agent/schedule/main/scheduler';
import { openStore } from '../harness/store';

const scheduler = new Scheduler({
  files: openStore(process.argv[2]!),
  log: { info() {}, warn() {}, error() {} },
  now: () => new Date(),
  isQuitting: () => false,
  onRun() {},
  async execute({ id }) {
    writeSync(1, `${id}\n`);
    await setTimeout(Math.random() * 5);
    return { status: 'success', result: id, detail: '' };
  },
});
scheduler.start();
setInterval(() => {
  scheduler.scan();
  if (scheduler.listJobs().length === 0) process.exit();
}, 1);
