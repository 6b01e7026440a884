/*
 * Drives a desktop in a forked child by messages, so that a test can kill it at any moment and
 * start it again on the same folder. `start` must come first: it forks, waits for a first message
 * and then asks for the port. Questions go through `ask` and `answer`, which reject once the child
 * has ended. The folder outlives each child until `remove`.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { damageFile } from './desktop';
import type { Edit } from './edit';
import type { Desk } from './history';

/**
 * A child ended by a signal has a null `exitCode`, so both are looked at.
 */
const hasEnded = ({ exitCode, signalCode }: ChildProcess): boolean => exitCode !== null || signalCode !== null;

/** A desktop in a process of its own, which can be killed: the whole application or its store and sync server alone. */
export class DeskProcess implements Desk {
  private readonly userData = mkdtempSync(join(tmpdir(), 'lorwen-sync-'));
  private child!: ChildProcess;
  port = 0;

  /** `script`: `e2e/killed/desk.ts`, bundled. */
  constructor(
    private readonly script: string,
    private readonly kind: 'app' | 'server',
  ) {}

  async start(): Promise<void> {
    this.child = fork(this.script, [this.userData, this.kind]);
    await this.answer();
    this.port = (await this.ask('port')) as number;
  }

  /** One question at a time. */
  private ask(act: string, input: unknown = null): Promise<unknown> {
    // With a callback, a failed send goes there instead of raising an `error` event; `answer` then
    // reports the ended child.
    this.child.send({ act, input }, () => {});
    return this.answer();
  }

  /** Throws when the process ends before it answers. */
  private async answer(): Promise<unknown> {
    const { child } = this;
    if (hasEnded(child)) throw new Error('killed');
    const ended = new AbortController();
    const giveUp = (): void => ended.abort();
    child.once('exit', giveUp);
    try {
      // Takes whichever message comes next, since answers carry no id. `ended` serves as the
      // options because of its `signal`.
      const [{ answer }] = (await once(child, 'message', ended)) as [{ answer: unknown }];
      return answer;
    } finally {
      child.off('exit', giveUp);
    }
  }

  beginPairing(): Promise<string> {
    return this.ask('pair') as Promise<string>;
  }

  read(key: string): Promise<unknown> {
    return this.ask('read', key);
  }

  async edit(edit: Edit): Promise<boolean> {
    // A rejection becomes false here, while `read` passes it on.
    return this.ask('edit', edit).then(
      (isKept) => isKept === true,
      () => false,
    );
  }

  kill(): void {
    this.child.kill('SIGKILL');
  }

  async restart(between = (): void => {}): Promise<void> {
    await this.end();
    between();
    await this.start();
  }

  private async end(): Promise<void> {
    const { child } = this;
    // An exit that has already happened isn't emitted again, so waiting for it would never finish.
    if (hasEnded(child)) return;
    this.kill();
    await once(child, 'exit');
  }

  damage(key: string): void {
    damageFile(this.userData, key);
  }

  async remove(): Promise<void> {
    await this.end();
    // A killed application's browser may still write its last files.
    await rm(this.userData, { recursive: true, force: true, maxRetries: 20 });
  }
}
