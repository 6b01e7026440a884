import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A local socket named after the user folder: whoever listens on it is the one running instance. */
function socketPath(userData: string): string {
  const name = `lorwen-${createHash('sha256').update(userData).digest('hex').slice(0, 16)}`;
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`);
}

/** Gives the stopper of the lock, or null when another instance holds it; that one was told of this start. */
export async function holdInstanceLock(userData: string, onSecondStart: () => void): Promise<(() => void) | null> {
  const path = socketPath(userData);
  const listen = (): Promise<Server | null> =>
    new Promise((done) => {
      const server = createServer((socket) => {
        socket.on('error', () => {});
        socket.end();
        onSecondStart();
      });
      server.once('error', () => done(null));
      server.listen(path, () => done(server.unref()));
    });
  const reachOther = (): Promise<boolean> =>
    new Promise((done) => {
      const socket = connect(path);
      socket.once('error', () => done(false));
      socket.once('close', (failed) => done(!failed));
    });

  let server = await listen();
  if (!server) {
    if (await reachOther()) return null;
    // Nobody answers: the socket is left over from a killed instance.
    rmSync(path, { force: true });
    server = await listen();
  }
  return server && (() => void server.close());
}
