import { spawn } from 'node:child_process';

/** Starts a program that outlives the application. Gives the reason when it could not be started, else "". */
export function launchDetached(program: string, args: string[]): Promise<string> {
  return new Promise((done) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' });
    child.once('error', (error) => done(error.message));
    child.once('spawn', () => {
      child.unref();
      done('');
    });
  });
}
