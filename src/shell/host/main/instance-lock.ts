import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Dispose } from '../../../base/data/shared/disposers';
import { normPath } from '../../../base/files/main/paths';

/**
 * A local socket named after the user folder: whoever listens on it is the one running instance. On Linux and Windows
 * the name vanishes with its process; on macOS it is a file, which a killed instance leaves behind.
 */
function socketPath(userData: string): string {
  const name = `lorwen-${createHash('sha256').update(normPath(userData)).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return process.platform === 'linux' ? `\0${name}` : join(tmpdir(), `${name}.sock`);
}

function listen(path: string, onSecondStart: () => boolean): Promise<Dispose | null> {
  return new Promise((done) => {
    const asking = new Set<Socket>();
    const server = createServer((socket) => {
      asking.add(socket);
      socket.on('error', () => {});
      socket.on('close', () => asking.delete(socket));
      if (onSecondStart()) socket.end('here');
    });
    const stop = (): void => {
      server.close();
      for (const socket of asking) socket.destroy();
    };
    server.once('error', () => done(null));
    server.listen(path, () => {
      server.unref();
      done(stop);
    });
  });
}

/** here: another instance came forward. gone: it was quitting, and now is. nobody: a left-over name. */
function askOther(path: string): Promise<'here' | 'gone' | 'nobody'> {
  return new Promise((done) => {
    const socket = connect(path, () => socket.on('close', () => done('gone')));
    socket.on('data', () => done('here'));
    socket.on('error', () => done('nobody'));
  });
}

/** An owner that is just ending, or a left-over name, is gone by then. */
const TRIES = 20;
const PAUSE_MS = 50;

/**
 * Gives the stopper of the lock, or null when another instance holds it and came forward.
 * `onSecondStart` answers false while this instance is quitting; the other start then waits for its end.
 */
export async function holdInstanceLock(userData: string, onSecondStart: () => boolean): Promise<Dispose | null> {
  const path = socketPath(userData);
  for (let tries = 0; tries < TRIES; tries++) {
    const stop = await listen(path, onSecondStart);
    if (stop) return stop;
    const other = await askOther(path);
    if (other === 'here') return null;
    if (other === 'nobody' && process.platform === 'darwin') rmSync(path, { force: true });
    await pause(PAUSE_MS);
  }
  // On Windows, for instance, one that an administrator's terminal has started.
  throw new Error(`已有一个Lorwen在使用它，却联系不上（${path}）`);
}
