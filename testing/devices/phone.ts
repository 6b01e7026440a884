import { isRecord, type JsonRecord } from '../../src/base/data/shared/objects';
import { isRecordArray, recordHashes } from '../../src/desk/phone-sync/shared/merge';
import { SyncEngine } from '../../src/desk/phone-sync/shared/sync-engine';
import { keyInfo } from '../../src/shell/store/shared/keys';

export interface Held {
  value: unknown;
  mtime: number;
}
type Cut = 'request' | 'answer' | undefined;

/** A phone that keeps to the wire: it pairs, pushes what it holds, and takes what the desktop made of it. */
export class Phone {
  readonly engine = new SyncEngine();
  readonly values = new Map<string, Held>();
  private readonly bases = new Map<string, unknown>();
  token = '';
  key!: CryptoKey;
  /** What becomes of the next request. */
  cut: (path: string) => Cut = () => undefined;
  /** Called when the desktop has a key's value from here, or the phone the desktop's. */
  onPushed = (_key: string): void => {};
  onPulled = (_key: string): void => {};
  /** Keys that it has pushed without hearing what came of it. */
  readonly unanswered = new Set<string>();
  /** Keys with changes that the desktop doesn't know. */
  readonly unsent = new Set<string>();
  /** As the base of what is merged as one value it sends a hash, instead of the value that it had. */
  hashesBases = false;

  constructor(
    readonly id: string,
    public port: number,
    readonly clock: () => number = Date.now,
  ) {}

  async send(method: string, path: string, body?: unknown, headers: Record<string, string> = {}): Promise<Response> {
    const cut = this.cut(path);
    if (cut === 'request') throw new Error('cut');
    const response = await fetch(`http://127.0.0.1:${this.port}${path}`, {
      method,
      headers: { ...(this.token && { Authorization: `Bearer ${this.token}` }), ...headers },
      body: body === undefined ? undefined : typeof body === 'string' ? body : JSON.stringify(body),
    });
    if (method === 'PUT' && response.ok) this.onPushed(path.slice('/key/'.length));
    if (method === 'PUT') this.unanswered.add(path.slice('/key/'.length));
    if (cut === 'answer') throw new Error('cut');
    return response;
  }

  async seal(message: JsonRecord): Promise<JsonRecord> {
    const stamp = () => ({ ts: this.clock(), jti: crypto.randomUUID() });
    return { ...stamp(), s: await this.engine.sealPayload(this.key, { ...stamp(), ...message }) };
  }

  async pair(code: string): Promise<void> {
    const { engine } = this;
    const own = await engine.genEcdhKeyPair();
    const nonceC = engine.b64encode(engine.randBytes(16));
    const answer = await this.send('POST', '/pair', { code, pub: await engine.exportPubRaw(own), nonceC });
    if (!answer.ok) throw new Error(await answer.text());
    const { pub, nonceS, ticket } = (await answer.json()) as Record<string, string>;
    this.key = await engine.deriveLongKey(own.privateKey, pub!, nonceC, nonceS!);
    const proof = await this.seal({ deviceId: this.id, name: `${this.id} 的手机` });
    const { token } = await this.open(await this.send('POST', '/confirm', { ...proof, ticket }));
    this.token = String(token);
    this.bases.clear();
  }

  async open(response: Response): Promise<JsonRecord> {
    const body = (await response.json()) as JsonRecord;
    if (!response.ok) throw new Error(`${response.status} ${body.error}`);
    return this.engine.openPayload(this.key, body.s);
  }

  async ask(method: string, path: string, message?: JsonRecord): Promise<JsonRecord> {
    return this.open(await this.send(method, path, message && (await this.seal(message))));
  }

  /** Gives a key another value, as the user does; undefined removes it. */
  edit(key: string, value: unknown): void {
    this.unsent.add(key);
    if (value === undefined) this.values.delete(key);
    else this.values.set(key, { value, mtime: Math.max(this.clock(), (this.values.get(key)?.mtime ?? 0) + 1) });
  }

  /** The base of a key that the desktop didn't have says as little as none. */
  hasBase(key: string): boolean {
    return this.bases.get(key) != null;
  }

  private async hashOf(key: string): Promise<string | null> {
    const held = this.values.get(key);
    return held ? this.engine.hashValue(held.value) : null;
  }

  /** Early phones sent a list of records whole. */
  baseOfList = async (list: JsonRecord[]): Promise<unknown> => ({
    __recHashes: await recordHashes(list, this.engine.hashValue),
  });

  private async baseFrom(key: string, value: unknown): Promise<unknown> {
    if (isRecordArray(value)) return this.baseOfList(value);
    const isHashed = this.hashesBases && value !== undefined && keyInfo(key).synced?.[1] === 'value';
    return isHashed ? this.engine.hashValue(value) : value;
  }

  async sync(): Promise<void> {
    const { keys } = await this.ask('GET', '/manifest');
    const there = isRecord(keys) ? keys : {};
    for (const key of new Set([...this.values.keys(), ...this.bases.keys(), ...Object.keys(there)])) {
      const entry = there[key];
      const hash = isRecord(entry) ? (entry.hash ?? 'unreadable') : null;
      if (hash !== (await this.hashOf(key))) await this.syncKey(key);
    }
  }

  private async syncKey(key: string): Promise<void> {
    const held = this.values.get(key);
    const message = { value: held?.value ?? null, mtime: held?.mtime ?? 0, deviceId: this.id };
    const { hash } = await this.ask('PUT', `/key/${key}`, { ...message, base: this.bases.get(key) ?? null });
    this.unsent.delete(key);
    this.unanswered.delete(key);
    this.bases.set(key, await this.baseFrom(key, held?.value));
    if (hash === (await this.hashOf(key))) this.onPulled(key);
    else await this.pull(key);
  }

  async pull(key: string): Promise<void> {
    const held = this.values.get(key);
    const pulled = await this.ask('GET', `/key/${key}`);
    this.onPulled(key);
    const remoteMtime = Number(pulled.mtime ?? 0);
    const times = { localMtime: held?.mtime ?? 0, remoteMtime };
    const { merged } = await this.engine.mergeKey(key, held?.value, pulled.value, this.bases.get(key), times);
    if (merged === undefined) this.values.delete(key);
    else this.values.set(key, { value: merged, mtime: Math.max(remoteMtime, held?.mtime ?? 0) });
    this.bases.set(key, await this.baseFrom(key, pulled.value));
  }
}
