// Begins or goes on with a task of the agent in the folder given, with the model server given. Prints for each tool
// call how many turns are finished, at the beginning how many the last start had left behind, and the answer.
import { existsSync, readFileSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { parseJson, recordOf } from '../../src/base/data/shared/objects';
import { runProgram } from '../../src/base/process/main/run-program';
import type { ModelMessage } from '../../src/shell/bridge/shared/types';
import { agentContext, agentRun } from '../harness/agent-run';

const TASK = '一行一行写完';
const [root = '', url = ''] = process.argv.slice(2);
const app = agentContext({}, root);
const sessionsDir = join(app.userData, 'agent-sessions');

const say = (word: string, value: unknown): void => void writeSync(1, `${word} ${value}\n`);

function lastTurn() {
  const archive = join(sessionsDir, 'msg_1.archive.jsonl');
  const lines = existsSync(archive) ? readFileSync(archive, 'utf8').split('\n') : [];
  const turn = lines.map((line) => recordOf(parseJson(line))).findLast(({ type }) => type === 'turn');
  return turn ? { taskId: 'msg_1', messages: turn.messages as ModelMessage[], turns: Number(turn.turn) } : null;
}

const left = lastTurn();
if (left) say('resumed', left.turns);
let turn = 0;
const { runtime } = agentRun({ url } as never, {
  ...{ app, sessionsDir, maxTurns: 1000, timeout: 600_000 },
  tools: {
    bash: async ({ command }, { workDir, abortSignal }) =>
      (await runProgram('sh', ['-c', String(command)], { cwd: workDir, signal: abortSignal })).out,
    file_write: ({ path, content }, { workDir }) => writeFileSync(join(workDir, String(path)), String(content)),
  },
  resume: left && { ...left, prompt: TASK, sessionId: 's' },
  onProgress(event) {
    if (event.type === 'turn_start') turn = event.turns;
    if (event.type === 'tool_start') say('finished', (left?.turns ?? 0) + turn - 1);
  },
});
const { result, error } = await runtime.run(TASK);
say('answer', result ?? error);
process.exit();
