import { existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { parseJson, recordOf } from '../../../src/base/data/shared/objects';
import { type Answer, type ModelRequest, startModelServer } from '../../../testing/servers/chat-model';
import { rewind } from '../../harness/agent-page';
import { startApp } from '../../harness/app';
import { bundle, startChild } from '../../harness/child';
import { useRealClock } from '../../harness/clock';

// The agent asks by their times whether files have changed since it read them.
useRealClock();

const LINES = 8;
/** Looks only once the command that was cut off has ended. */
const LOOK = 'while ps -o stat= -p "$(cat pid)" | grep -q "^[^Z]"; do sleep 0.01; done; wc -l < lines.txt';
const write = (line: number): string => `echo $$ > pid; echo ${line} >> lines.txt; wc -l < lines.txt`;

/** Writes the next lines, up to three in one go; where it can't know what became of a call, it looks first. */
function nextStep({ body }: ModelRequest): Answer {
  const lastAsked = body.messages.findLastIndex(({ role }) => role === 'assistant');
  const results = body.messages.slice(lastAsked + 1).filter(({ role }) => role === 'tool');
  const outputs = results.map(({ content }) => JSON.parse(String(content)));
  if (outputs.some(({ success }) => success === false)) return { calls: [{ name: 'bash', args: { command: LOOK } }] };
  const written = Number(outputs.findLast(({ data }) => data?.output)?.data.output ?? 0);
  if (written >= LINES) return { text: [`写了 ${written} 行`] };
  const lines = Array.from({ length: Math.min(1 + (written % 3), LINES - written) }, (_, i) => written + i + 1);
  return {
    calls: [
      { name: 'file_write', args: { path: 'notes.txt', content: `写到第 ${written} 行` } },
      ...lines.map((line) => ({ name: 'bash', args: { command: write(line) } })),
    ],
  };
}

/** What the task's journal tells of its success; "" before it. */
function answerIn(journal: string): string {
  const lines = existsSync(journal) ? readFileSync(journal, 'utf8').split('\n') : [];
  const complete = lines.map((line) => recordOf(parseJson(line))).find(({ type }) => type === 'complete');
  return String(complete?.message ?? '');
}

test('a task that is killed again and again does nothing twice and comes to its end', async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-killed-agent-')));
  const at = (name: string): string => join(folder, 'work', name);
  mkdirSync(join(folder, 'work'));
  writeFileSync(at('lines.txt'), '');
  writeFileSync(at('notes.txt'), '原来的笔记');
  const script = await bundle('e2e/killed/agent-task.ts');
  const server = await startModelServer(nextStep);

  let answer = '';
  let finished = -1;
  let starts = 0;
  while (!answer) {
    let resumed = -1;
    // At first too early for an end: it is to be killed more than once.
    let left = Math.random() * (starts < 2 ? 2 : 6);
    const child = startChild(script, [folder, server.url], (line) => {
      const [word = '', value = ''] = line.split(/ (.*)/);
      if (word === 'answer') answer = value;
      if (word === 'resumed') resumed = Number(value);
      if (word !== 'finished') return;
      finished = Math.max(finished, Number(value));
      if (--left < 0) setTimeout(() => child.process.kill('SIGKILL'), Math.random() * 10);
    });
    const before = finished;
    await child.ended;
    expect(child.process.exitCode ?? 0).toBe(0);
    expect(resumed).toBeGreaterThanOrEqual(before);
    starts++;
    // Killed between its success and our hearing of it: the task isn't offered again.
    answer ||= answerIn(join(folder, 'user-data/agent-sessions/msg_1.jsonl'));
  }
  await server.close();

  expect(starts).toBeGreaterThan(2);
  expect(answer).toBe(`写了 ${LINES} 行`);
  expect(readFileSync(at('lines.txt'), 'utf8').trim().split('\n').map(Number)).toEqual(
    Array.from({ length: LINES }, (_, i) => i + 1),
  );
  const app = await startApp({ userData: join(folder, 'user-data') });
  // Of a write that was cut off nobody knows whose it is: the user is asked.
  expect(await rewind(app, 'msg_1', [at('notes.txt')])).toMatchObject({ success: true });
  expect(readFileSync(at('notes.txt'), 'utf8')).toBe('原来的笔记');
  await app.remove();
  await rm(folder, { recursive: true });
});
