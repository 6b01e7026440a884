import { createServer } from 'node:http';

/**
 * A port that a server can be started on, and again after its end. Below those that systems lend to anybody who opens a
 * connection meanwhile.
 */
export async function freePort(): Promise<number> {
  const port = 20_000 + Math.floor(Math.random() * 12_000);
  const server = createServer();
  const isFree = await new Promise((done) =>
    server.once('error', () => done(false)).listen(port, '127.0.0.1', () => done(true)),
  );
  if (!isFree) return freePort();
  await new Promise((done) => server.close(done));
  return port;
}
