/*
 * Provokes real connection failures, mostly on this machine, and checks the Chinese sentences
 * people get for them. Each passes through `nodeFetch`, which rejects with the system's reason,
 * and then through `inWords`. The last two expectations need no network.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { expect, test } from 'vitest';
import { inWords } from '../../data/shared/in-words';
import { nodeFetch } from './node-fetch';

/**
 * A request that succeeds gives an empty text, so it shows up as a mismatch in the list.
 */
const failure = (address: string, init?: RequestInit): Promise<string> =>
  nodeFetch(address, init).then(
    () => '',
    (error: Error) => inWords(`扫描失败：${error.message}`),
  );

test('what the system says of a failed connection reaches people in words', async () => {
  const server = createServer((socket) => socket.destroy());
  const port = await new Promise<number>((done) => {
    server.listen(0, '127.0.0.1', () => done((server.address() as { port: number }).port));
  });
  // Accepts connections but never answers, so only the 50 ms signal ends the request.
  const silent = createServer();
  const waiting = await new Promise<number>((done) => {
    silent.listen(0, '127.0.0.1', () => done((silent.address() as { port: number }).port));
  });
  const said = [
    await failure(`http://127.0.0.1:${port}`),
    await failure(`http://127.0.0.1:${waiting}`, { signal: AbortSignal.timeout(50) }),
    await failure('http://nowhere.invalid/x'),
  ];
  // Once closed, the port that has just cut a connection refuses the next one.
  await new Promise((done) => server.close(done));
  said.push(await failure(`http://127.0.0.1:${port}`));
  silent.close();
  expect(said).toEqual([
    '扫描失败：连接中途断开了，请再试一次',
    '扫描失败：等了太久没有回应',
    '扫描失败：找不到 nowhere.invalid，请检查网络和地址',
    `扫描失败：本机的 ${port} 端口上没有程序在运行`,
  ]);
  const refusal = (act: () => unknown): string => {
    try {
      act();
    } catch (error) {
      return inWords(`保存失败：${(error as Error).message}`);
    }
    return '';
  };
  expect(refusal(() => readFileSync('/没有/这个文件'))).toBe('保存失败：找不到这个文件或文件夹');
  expect(inWords('「fetch」这个词留着')).toBe('「fetch」这个词留着');
});
