/*
 * Bundles a small worker script into a temporary folder and drives it through one `JobRunner`, so
 * the threads and processes are real. The first test covers answers and errors that come back as
 * rejections. The second lets jobs hang, fill memory or exit, and expects the matching `reason`
 * while ordinary jobs still get their answers.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildSync } from 'esbuild';
import { expect, test } from 'vitest';
import { JobRunner } from './jobs';

const script = join(mkdtempSync(join(tmpdir(), 'lorwen-jobs-')), 'worker.mjs');
const contents = `
  import { threadId } from 'node:worker_threads';
  import { serveJobs } from './job-server';
  serveJobs({
    thread: () => threadId,
    size: async ({ text }) => text.length,
    match: ({ pattern, text }) => new RegExp(pattern).test(text),
    fill: () => { const all = []; for (;;) all.push(Buffer.alloc(1e7, 1)); },
    die: () => process.exit(),
    nest: () => JSON.parse('['.repeat(9999) + ']'.repeat(9999)),
  });`;
buildSync({
  stdin: { contents, resolveDir: import.meta.dirname },
  outfile: script,
  bundle: true,
  platform: 'node',
  format: 'esm',
});
const jobs = new JobRunner(script);
/**
 * The nested quantifiers can split the 60 letters in a vast number of ways, and the final "b"
 * makes each of them fail, so the match practically never returns.
 */
const endless = { pattern: '^(a+)+$', text: `${'a'.repeat(60)}b` };

test('jobs answer from warm threads and from a process of their own; errors arrive as errors', async () => {
  expect(await jobs.run('size', { text: '日记'.repeat(1e6) })).toBe(2e6);
  // The runs follow each other, so the second takes the idle thread that the first gave back, and
  // the ids agree.
  expect(await jobs.run('thread', null)).toBe(await jobs.run('thread', null));
  expect(await jobs.run('size', { text: '日记' }, { maxMemoryMb: 500 })).toBe(2);
  await expect(jobs.run('match', { pattern: '(' })).rejects.toThrow('Invalid regular expression');
  await expect(jobs.run('constructor', null)).rejects.toThrow('No job named constructor');
  await expect(jobs.run('size', { text: () => {} })).rejects.toThrow('could not be cloned');
  await expect(jobs.run('nest', null)).rejects.toThrow('太深');
  await expect(jobs.run('nest', null, { maxMemoryMb: 500 })).rejects.toThrow('太深');
});

test('what never ends, takes too much or dies costs only itself', async () => {
  const cancel = new AbortController();
  const cancelled = jobs.run('match', endless, { signal: cancel.signal });
  const limits = { timeoutMs: 200 };
  // More than there are threads: those that wait have their whole time before them.
  const stuck = Array.from({ length: 12 }, () => jobs.run('match', endless, limits));
  // At most 8 threads exist, so these queue behind the stuck jobs. Each timeout ends a thread and
  // hands its place to the next in line.
  const answers = Promise.all(Array.from({ length: 12 }, () => jobs.run('size', { text: 'a' })));
  cancel.abort(new Error('stopped'));
  await expect(cancelled).rejects.toThrow('stopped');
  for (const job of await Promise.allSettled(stuck)) expect(job).toMatchObject({ reason: { reason: 'timeout' } });
  expect(await answers).toEqual(Array(12).fill(1));
  // The buffers are filled with ones so that they count as resident memory, which the process
  // compares with its limit every 20 ms.
  await expect(jobs.run('fill', null, { maxMemoryMb: 300 })).rejects.toMatchObject({ reason: 'memory' });
  await expect(jobs.run('match', endless, { maxMemoryMb: 300, timeoutMs: 300 })).rejects.toMatchObject({
    reason: 'timeout',
  });
  // Inside a worker `process.exit` ends just that thread, whose exit without an answer counts as a
  // crash.
  await expect(jobs.run('die', null)).rejects.toMatchObject({ reason: 'crash' });
});
