import { createServer } from 'node:http';
import { listen } from '../servers/listen';

/** A port that a server can be started on, and again after its end. */
export async function freePort(): Promise<number> {
  const server = createServer();
  const port = await listen(server);
  await new Promise((done) => server.close(done));
  return port;
}
