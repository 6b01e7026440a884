// Ten MCP servers that take 1 to 2 s to answer: how long a task needs for all of them, against the slowest alone.
// A picture in an event stream, against the same one in a plain answer.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { readEvents, readText } from '../src/agent/mcp/main/http-requests';
import { EventStreamParser } from '../src/base/net/shared/event-stream';
import { mcpApp } from '../testing/mcp';
import { byTurns, reportComparison } from './harness/report';

/**
 * Run as a process of its own for each server, with the delay as its first argument. Only
 * `initialize` waits that long; `tools/list` is answered without delay. A message without an id is
 * a notification and gets no answer.
 */
const SERVER = `import { createInterface } from 'node:readline';
const results = { initialize: { protocolVersion: '2025-11-25', capabilities: {} }, 'tools/list': { tools: [{ name: 'a' }] } };
createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method } = JSON.parse(line);
  const answer = () => console.log(JSON.stringify({ jsonrpc: '2.0', id, result: results[method] }));
  if (id !== undefined) setTimeout(answer, method === 'initialize' ? Number(process.argv[2]) : 0);
});
`;

/**
 * Evenly spread and all different, as the server names are made of them: 1000, 1111, 1222 and so
 * on to 2000.
 */
const delays = Array.from({ length: 10 }, (_, at) => 1000 + Math.round((at * 1000) / 9));
const app = mcpApp();
const script = join(app.userData, 'server.mjs');
writeFileSync(script, SERVER);
const servers = Object.fromEntries(
  delays.map((delay) => [`server-${delay}`, { command: process.execPath, args: [script, String(delay)] }]),
);
writeFileSync(app.path, JSON.stringify({ mcpServers: servers }));

/**
 * Gives the time for connecting alone, as disconnecting comes after the clock is read. One failed
 * server ends the benchmark, since a quick failure would otherwise pass for a quick connection.
 */
async function connect(names: string[]): Promise<number> {
  const { manager } = app.task();
  const began = performance.now();
  const outcomes = await manager.connectServers(names);
  const took = performance.now() - began;
  const failed = outcomes.find(({ success }) => !success);
  if (failed || outcomes.length !== names.length) throw new Error(`Not connected: ${failed?.error}`);
  await manager.disconnectAll();
  return took;
}

const names = Object.keys(servers);
/**
 * The last name is the slowest server, 2000 ms. One after another, the ten would wait 15,000 ms,
 * 7.5 times as long, so a goal of 1.2 can be met only if they wait at the same time.
 */
const { ours, plain } = await byTurns(
  3,
  () => connect(names),
  () => connect(names.slice(-1)),
);
reportComparison({ name: '十个 MCP 服务器一起连接，对最慢的一个单独连接', ours, plain, unit: 'ms', goal: 1.2 });

const picture = JSON.stringify({ result: { content: [{ type: 'image', data: 'A'.repeat(7_000_000) }] } });
/** In pieces of the size in which they come from the network. */
const answerOf = (text: string): Response =>
  new Response(
    new ReadableStream({
      start(stream) {
        const bytes = Buffer.from(text);
        // All pieces are queued before anybody reads, so no waiting for a network is measured.
        for (let at = 0; at < bytes.length; at += 16_384) stream.enqueue(bytes.subarray(at, at + 16_384));
        stream.close();
      },
    }),
  );
async function timeOf(text: string, read: (response: Response) => Promise<string>): Promise<number> {
  // Built before the clock starts; parsing the text, however, counts in both ways.
  const response = answerOf(text);
  const began = performance.now();
  if (JSON.parse(await read(response)).result.content.length !== 1) throw new Error('The picture is missing');
  return performance.now() - began;
}
const streamed = await byTurns(
  15,
  () =>
    timeOf(`data: ${picture}\n\n`, async (response) => {
      // The first event is enough: JSON without line breaks fits one `data:` line, so it holds the
      // whole picture.
      for await (const { data } of readEvents(response, new EventStreamParser())) return data;
      return '';
    }),
  () => timeOf(picture, readText),
);
reportComparison({ name: '7 MB 的图片从事件流来，对普通回答', ...streamed, unit: 'ms', goal: 3 });
// Ends the process even if something still keeps its event loop alive.
process.exit();
