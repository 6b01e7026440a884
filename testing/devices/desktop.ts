/*
 * Runs the store and the sync server inside the test's own process, on a temporary folder. `start`
 * makes both anew and `restart` goes through it again, so what carries over is what the folder
 * holds and this object's other fields. Tests steer the server through `from` and `ahead`, and
 * find what it reported in `heard` and `logged`.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Limits } from '../../src/desk/phone-sync/main/limits';
import { SyncServer } from '../../src/desk/phone-sync/main/sync-server';
import { StoreFiles } from '../../src/shell/store/main/store-files';
import { type Edit, edited } from './edit';
import type { Desk } from './history';
import { Phone } from './phone';

const codec = { encode: (_key: string, value: unknown) => value, decode: (_key: string, value: unknown) => value };
const secrets = {
  encrypt: (text: string) => `sealed ${text}`,
  decrypt: (text: string) => text.slice('sealed '.length),
};

export function damageFile(userData: string, key: string): void {
  // The text breaks off after a colon, so it can't be parsed as JSON.
  writeFileSync(join(userData, 'data', `${key}.json`), '[{"id":');
}

/** The desktop's store and sync server, without the application around them. */
export class Desktop implements Desk {
  store!: StoreFiles;
  server!: SyncServer;
  /** Where new connections seem to come from. */
  from = '127.0.0.1';
  /** How far the clock is ahead of the real one. */
  ahead = 0;
  readonly heard: string[] = [];
  /** What the log says of the day's business. */
  readonly logged: string[] = [];

  constructor(
    private readonly limits: Partial<Limits> = {},
    readonly userData = mkdtempSync(join(tmpdir(), 'lorwen-sync-')),
  ) {}

  async start(): Promise<void> {
    const log = { info: (line: string) => void this.logged.push(line), warn() {}, error() {} };
    this.store = new StoreFiles({ dir: join(this.userData, 'data'), log, codec });
    this.server = new SyncServer({
      userData: this.userData,
      store: this.store,
      secrets,
      log,
      // Worked out at each call, so a test can set `ahead` while the server runs: 60000 puts it a
      // minute ahead.
      now: () => Date.now() + this.ahead,
      interfaces: () => ({}),
      onUpdate: (key) => this.heard.push(key),
      onPaired: ({ name }) => this.heard.push(name),
      ports: [0],
      limits: this.limits,
      addressOf: () => this.from,
    });
    await this.server.setEnabled(true);
  }

  get port(): number {
    // Port 0 lets the system choose, so the number is known only after `start` and may differ
    // after a restart.
    return this.server.getStatus().port!;
  }

  async restart(between = (): void => {}): Promise<void> {
    await this.server.close();
    // Flushed before `between`, which may damage a file: a later write by the old store could undo
    // that.
    this.store.flush();
    between();
    await this.start();
  }

  damage(key: string): void {
    damageFile(this.userData, key);
  }

  drop(key: string): void {
    this.store.remove(key);
  }

  clear(): void {
    for (const key of this.store.keys()) this.store.remove(key);
    // After this a phone has to pair anew before it can sync.
    this.server.forgetDevices();
  }

  async beginPairing(): Promise<string> {
    return this.server.beginPairing().code;
  }

  async read(key: string): Promise<unknown> {
    return this.store.readWhole(key);
  }

  async edit(edit: Edit): Promise<boolean> {
    this.store.update(edit.key, (value) => edited(value, edit));
    // Nothing can kill this desktop midway, so an edit counts as kept.
    return true;
  }

  async paired(id: string, clock?: () => number): Promise<Phone> {
    const phone = new Phone(id, this.port, clock);
    await phone.pair(await this.beginPairing());
    return phone;
  }

  async remove(): Promise<void> {
    await this.server.close();
    rmSync(this.userData, { recursive: true });
  }
}
