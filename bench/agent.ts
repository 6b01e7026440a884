// 50 turns of the agent with results of 10,000 characters and more: how much of each request providers know from the one
// before, and how long a turn takes outside model and tools.
import { createServer } from 'node:http';
import { bundle, startChild } from '../e2e/harness/child';
import { listen } from '../testing/servers/listen';
import { sharedNow } from './harness/clock';
import { median, reportComparison, reportLimit } from './harness/report';

const TURNS = 50;
const script = await bundle('bench/children/agent.ts');

interface Turn {
  /** Tools and messages as they were sent. */
  sent: string;
  arrived: number;
  answered: number;
}

async function run(model: string, resultLength: number, earlier = 0, skills = 0) {
  const turns: Turn[] = [];
  const server = createServer(async (request, response) => {
    const arrived = sharedNow();
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    const { tools, messages, stream } = JSON.parse(Buffer.concat(chunks).toString());
    if (!stream) {
      response.setHeader('Content-Type', 'application/json');
      return response.end('{"choices":[{"message":{"content":"看过了全部文件，还没有改。"}}]}');
    }
    response.setHeader('Content-Type', 'text/event-stream');
    const called = {
      name: 'file_read',
      arguments: JSON.stringify({ path: `src/${turns.length}.ts`, length: resultLength }),
    };
    const delta =
      turns.length < TURNS
        ? { tool_calls: [{ index: 0, id: `c${turns.length}`, function: called }] }
        : { content: '好' };
    turns.push({ sent: JSON.stringify({ tools, messages }), arrived, answered: 0 });
    const frames = [{ choices: [{ delta }] }, { choices: [{ delta: {}, finish_reason: 'stop' }] }];
    response.end(frames.map((frame) => `data: ${JSON.stringify(frame)}\n\n`).join(''));
    turns.at(-1)!.answered = sharedNow();
  });
  const calls: { began: number; ended: number }[] = [];
  const shortened = new Set<number>();
  const url = `http://127.0.0.1:${await listen(server)}`;
  await startChild(script, [url, model, String(earlier), String(skills)], (line) => {
    if (!line.startsWith('{')) return;
    const said = JSON.parse(line);
    if (said.shortened) shortened.add(said.shortened);
    else calls.push(said);
  }).ended;
  server.close();
  if (turns.length !== TURNS + 1 || calls.length !== TURNS) throw new Error(`Only ${turns.length} turns`);
  return { turns, calls, shortened };
}

/** How many characters two texts begin with alike. */
function alike(before: string, after: string): number {
  let length = 0;
  while (length < before.length && before[length] === after[length]) length++;
  return length;
}
/** How much of `before` a text begins with, in percent. */
const repeated = (before: string, after: string): number => (alike(before, after) / before.length) * 100;

const long = await run('gpt-4o', 10_000);
const shares = long.turns.flatMap(({ sent }, i) =>
  i === 0 || long.shortened.has(i + 1) ? [] : [repeated(long.turns[i - 1]!.sent, sent)],
);
reportLimit({ name: '每次请求里和上一次不同的部分（最多，%）', value: 100 - Math.min(...shares), unit: '', goal: 5 });
reportLimit({ name: '压缩上下文的轮次', value: long.shortened.size, unit: '' });

// What a provider doesn't know from the request before costs about ten times as much. Each result is new to it once.
for (const length of [10_000, 20_000, 24_000]) {
  const { turns } = await run('deepseek-chat', length);
  const unknown = turns.map(({ sent }, i) => sent.length - alike(turns[i - 1]?.sent ?? '', sent));
  reportComparison({
    name: `deepseek-chat，每轮读 ${length} 字：缓存之外的字数，和读到的相比`,
    ours: unknown.reduce((sum, count) => sum + count, 0) / 1000,
    plain: (TURNS * length) / 1000,
    unit: '',
    goal: 2,
  });
}

for (const skills of [0, 200]) {
  const { turns, calls } = await run('deepseek-v4', 200, 500_000, skills);
  const outside = calls.map(({ began, ended }, i) => turns[i + 1]!.arrived - turns[i]!.answered - (ended - began));
  const name = `50 万字的上下文${skills > 0 ? `和 ${skills} 个技能` : ''}，一轮在模型和工具之外的时间`;
  reportLimit({ name, value: median(outside), unit: 'ms', goal: 20 });
}
