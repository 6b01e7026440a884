import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { bundle } from './child';
import type { Played } from './electron-shell';

export interface ElectronOptions {
  /** Holds the package.json that names the main script. */
  appDir: string;
  /** The system to play; what is built into Node remains that of this one. */
  platform: NodeJS.Platform;
  /** The folder in which the system keeps the user's things. */
  home: string;
}

export interface ElectronRun {
  /** Where another process finds the same things of the user. */
  env: NodeJS.ProcessEnv;
  /** Runs a function in the application's process; it sees nothing but its arguments. */
  evaluate<Answer, Arg = undefined>(
    act: (shell: Played, arg: Arg) => Answer | Promise<Answer>,
    arg?: Arg,
  ): Promise<Answer>;
  /** The exit code, once the process has ended. */
  ended: Promise<number | null>;
  kill(): void;
}

let script: Promise<string> | undefined;

/** Starts the built application with a stand-in for Electron. */
export async function startElectron({ appDir, platform, home }: ElectronOptions): Promise<ElectronRun> {
  script ??= bundle('e2e/harness/electron-shell.ts');
  const { LORWEN_USER_DATA: _, ...others } = process.env;
  const env = { ...others, HOME: home, USERPROFILE: home, APPDATA: home, XDG_CONFIG_HOME: home };
  const child = spawn(process.execPath, [await script, appDir, platform], {
    // There the name of a Windows pipe becomes a file.
    cwd: home,
    env,
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  const waiting = new Map<number, (answer: { value: never; error?: string }) => void>();
  child.on('message', (answer: { id: number; value: never; error?: string }) => waiting.get(answer.id)?.(answer));
  let count = 0;
  return {
    env,
    evaluate: (act, arg) =>
      new Promise((done, fail) => {
        const id = ++count;
        waiting.set(id, ({ value, error }) => (error === undefined ? done(value) : fail(new Error(error))));
        child.send({ id, act: String(act), arg });
      }),
    ended: once(child, 'exit').then(([code]) => code as number | null),
    kill: () => void child.kill('SIGKILL'),
  };
}
