import { spawn } from 'node:child_process';

/**
 * Starts a program that outlives the application. Gives the reason when it could not be started, else "".
 * `verbatim`: on Windows the program gets the arguments as they are, without quotes around those with spaces.
 */
export function launchDetached(program: string, args: string[], { verbatim = false } = {}): Promise<string> {
  return new Promise((done) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore', windowsVerbatimArguments: verbatim });
    child.once('error', (error) => done(error.message));
    child.once('spawn', () => {
      child.unref();
      done('');
    });
  });
}
