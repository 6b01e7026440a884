/*
 * Runs SessionArchive against real files in a temporary folder and reads back what it wrote. The
 * tests share that folder and the list of warnings, and they build on each other: the last one
 * needs the file that the one before it leaves, and counts on no earlier warnings.
 */
import { appendFileSync, mkdtempSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ChatMessage } from '../shared/messages';
import { SessionArchive } from './archive';

const folder = join(mkdtempSync(join(tmpdir(), 'lorwen-archive-')), 'agent-sessions');
const warnings: string[] = [];
const log = { info() {}, warn: (message: string) => warnings.push(message), error() {} };
const archiveOf = (id: string) => new SessionArchive(folder, id, log, () => new Date(1000));
const say = (content: string): ChatMessage => ({ role: 'user', content });
const meta = (prompt: string) => ({ taskId: 'msg_1', prompt, workDir: '/w', sessionId: null, model: 'm' });
/**
 * Also checks that the file ends with a line break, since only then is the last piece of the split
 * empty.
 */
const linesOf = (name: string) => {
  const lines = readFileSync(join(folder, name), 'utf8').split('\n');
  expect(lines.pop()).toBe('');
  return lines.map((line) => {
    try {
      return JSON.parse(line);
    } catch {
      return 'torn';
    }
  });
};

test('a resumed task writes on behind a torn line, a new one begins anew', () => {
  // The dots and the slash of the id each become "_", so the file stays inside the folder under
  // the name below.
  const first = archiveOf('../msg_1');
  first.begin(meta('查错'), false);
  first.turn(1, [say('a'), say('b')]);
  const name = '___msg_1.archive.jsonl';
  expect(readdirSync(folder)).toEqual([name]);
  // A line cut off in the middle, without its line break. The resumed archive must end it first,
  // or turn 2 would be glued to it and lost as well.
  appendFileSync(join(folder, name), '{"type":"turn","tu');

  const second = archiveOf('../msg_1');
  second.begin(meta('继续'), true);
  second.turn(2, [say('a'), say('b'), say('c')]);
  second.done();
  // The first line still has the old prompt: resuming keeps the meta line in the file and doesn't
  // write the new one.
  expect(linesOf(name)).toEqual([
    { type: 'meta', ...meta('查错'), startedAt: 1000 },
    { type: 'turn', turn: 1, ts: 1000, messages: [say('a'), say('b')] },
    'torn',
    { type: 'turn', turn: 2, ts: 1000, messages: [say('a'), say('b'), say('c')] },
    { type: 'done' },
  ]);

  archiveOf('../msg_1').begin(meta('另一件事'), false);
  expect(linesOf(name)).toHaveLength(1);
});

test('a long archive keeps its first line and its last turn', () => {
  const archive = archiveOf('long');
  archive.begin(meta('长'), false);
  // The character takes 3 bytes in UTF-8, so each turn is about 3 MB. Five fit into the 16 MiB,
  // the sixth would make 18 MB; the file is then replaced by the meta line and turn 6 alone.
  const messages = [say('好'.repeat(1_000_000))];
  for (let turn = 1; turn <= 6; turn++) archive.turn(turn, messages);
  expect(linesOf('long.archive.jsonl').map(({ type, turn }) => turn ?? type)).toEqual(['meta', 6]);
  expect(statSync(join(folder, 'long.archive.jsonl')).size).toBeLessThan(4_000_000);
});

test('a folder that takes nothing costs only the archive', () => {
  // The folder given here is a file, so both `begin` and `turn` fail. Each logs one warning and
  // neither throws.
  const archive = new SessionArchive(join(folder, 'long.archive.jsonl'), 'x', log, () => new Date());
  archive.begin(meta('查错'), false);
  archive.turn(1, []);
  expect([archive.isSaved, warnings.length]).toEqual([false, 2]);
});
