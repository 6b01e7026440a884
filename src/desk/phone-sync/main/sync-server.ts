/*
 * Answers the HTTP requests of phones and keeps the switch, the pairing window and the list of
 * devices. A request goes from `serve` through `respond` to `answer`, which handles discovery and
 * pairing itself and otherwise finds the device by its token. `answerDevice` then leads to
 * `manifest`, `pull` or `push`, and what comes back is sealed with the device's key unless it is a
 * refusal. The queue puts work in order under three kinds of names: the switch, a device's GETs,
 * and pushes to one key. Devices can go while a request waits, so `shareOf` is asked again after
 * waiting.
 */
import { randomBytes, type webcrypto } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { NetworkInterfaceInfo, networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { KeyedQueue } from '../../../base/data/shared/keyed-queue';
import { errorMessage } from '../../../base/data/shared/objects';
import { JsonFile } from '../../../base/files/main/json-file';
import type { Ok, SyncStatus } from '../../../shell/bridge/shared/types';
import type { Log } from '../../../shell/log/main/log';
import type { Secrets } from '../../../shell/store/main/secrets';
import type { StoreFiles } from '../../../shell/store/main/store-files';
import type { StoreKey } from '../../../shell/store/shared/keys';
import { SyncEngine } from '../shared/sync-engine';
import { type Answer, refuse } from './answer';
import { Bodies } from './bodies';
import { Devices, hashOfToken, type SyncDevice } from './devices';
import { Envelopes } from './envelopes';
import { Failures } from './failures';
import { LIMITS, type Limits } from './limits';
import { Listener } from './listener';
import { type NewDevice, PAIR_MS, Pairing, TOO_MANY } from './pairing';
import { Pushes, type PushResult, UnreadableError } from './push';
import { SyncState } from './sync-state';
import { ValueHashes } from './value-hashes';

const PORT_CANDIDATES = [37215, 37216, 37217, 37218, 37219];
const SERVER_ID = 'desktop';
/** In the queue, beside keys and devices. */
const SWITCH = 'switch';
const LOGGED_IDS = 20;
/**
 * Letters, digits, `_` and `-` up to the end of the path. `/key/..%2Fsecret` has dots and a
 * percent sign, so it doesn't match and gets 404.
 */
const KEY_ROUTE = /^\/key\/([\w-]+)$/;
const HEADERS = {
  'Access-Control-Allow-Origin': '*', // the phone's own page asks from another origin
  'Access-Control-Allow-Headers': 'Authorization, Content-Type',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, OPTIONS',
};

interface SyncServerOptions {
  userData: string;
  store: StoreFiles;
  secrets: Pick<Secrets, 'encrypt' | 'decrypt'>;
  log: Log;
  now: () => number;
  interfaces: typeof networkInterfaces;
  /** Hears what a phone changed; `undefined`: it removed the key. */
  onUpdate: (key: StoreKey, value: unknown) => void;
  /**
   * Called when the device is stored, but before the answer with its token is sealed.
   */
  onPaired: (device: { name: string }) => void;
  /** 0: any free one. */
  ports?: readonly number[];
  /**
   * Laid over `LIMITS`, so what is left out keeps its default.
   */
  limits?: Partial<Limits>;
  /**
   * Without it the socket's `remoteAddress` is taken.
   */
  addressOf?: (socket: Socket) => string | undefined;
}

/** Lets paired phones in the home network read and change what is synced. */
export class SyncServer {
  /**
   * Must stand before `engine`, whose initializer reads it. Engine and pushes share this one
   * instance, so a hash worked out for one is known to the other.
   */
  private readonly hashes = new ValueHashes();
  private readonly engine = new SyncEngine({
    hashValue: this.hashes.hashValue,
    // The bytes may be a view of part of a larger buffer. Without offset and length, all of that
    // buffer would be encoded.
    b64encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
    b64decode: (text) => Buffer.from(text, 'base64'),
  });
  private readonly devices: Devices;
  private readonly state: SyncState;
  private readonly envelopes: Envelopes;
  private readonly pairing: Pairing;
  private readonly pushes: Pushes;
  private readonly tokenFailures: Failures;
  private readonly limits: Limits;
  private readonly bodies: Bodies;
  private readonly listener: Listener;
  /** Settles once it is known what a kill has left half done. */
  private readonly ready: Promise<unknown>;
  private readonly queue = new KeyedQueue();
  /**
   * Imported long keys by device id, filled at pairing or at the first request. An entry must go
   * with its device, and pairing anew overwrites it.
   */
  private readonly keys = new Map<string, webcrypto.CryptoKey>();

  constructor(private readonly options: SyncServerOptions) {
    const { userData, log, now, store } = options;
    const file = (name: string): JsonFile =>
      new JsonFile(join(userData, name), {
        mode: 0o600,
        onDamaged: (aside) => log.warn('[sync] 文件已损坏，已隔离为:', aside),
      });
    this.devices = new Devices(file('syncDevices.json'));
    this.state = new SyncState(file('syncState.json'), join(userData, 'syncPushes'), now);
    // A device whose state was lost starts with an empty share. The `!` on `shareOf` further down
    // relies on this.
    for (const { id } of this.devices.list) if (!this.state.shareOf(id)) this.state.addDevice(id);
    this.envelopes = new Envelopes(this.state, now);
    this.pairing = new Pairing(this.engine, this.envelopes, log, now);
    this.pushes = new Pushes(this.engine, this.hashes, store, this.state);
    this.tokenFailures = new Failures(log, now);
    this.limits = { ...LIMITS, ...options.limits };
    this.bodies = new Bodies(this.limits.unfinished);
    this.listener = new Listener({
      ports: this.ports,
      limits: this.limits,
      addressOf: (socket) => this.addressOf(socket),
      log,
      onStart: (port) => log.info(`[sync] 服务已启动，端口 ${port}，候选地址 ${this.hosts.join('/')}`),
      serve: (request, response) => this.serve(request, response),
    });
    // Comes after the loop over the devices: a copy is marked as lost only for shares that exist,
    // and is then known and not looked at again. The listener below does the same for files
    // damaged while running.
    this.state.noteSetAside(store.setAsideCopies());
    store.damaged.add(() => this.state.noteSetAside(store.setAsideCopies()));
    // Only the last step counts: a key removed and then written again in one update is not
    // removed. With no steps at all it counts as having a value.
    store.updates.add(({ values }) => {
      for (const { key, steps } of values) {
        const change = steps.at(-1)?.change;
        if (this.engine.isSyncKey(key)) this.state.noteRemoved(key, !!change && 'gone' in change);
      }
    });
    const shares = this.devices.list.map(({ id }) => this.state.shareOf(id)!);
    // A failure is logged and swallowed, so `ready` never rejects and can't keep the server from
    // starting.
    this.ready = Promise.all(shares.map((share) => this.pushes.settleLeft(share))).catch((error) =>
      log.error('[sync] 中断的同步无法核对:', errorMessage(error)),
    );
  }

  /** Listens again when the switch was on at the last end. */
  resume(): Promise<void> {
    // A failed start leaves `devices.enabled` as it is, unlike in `switchTo`, so the next launch
    // tries again.
    return this.queue.run(SWITCH, async () => {
      if (this.devices.enabled && !(await this.start()))
        this.options.log.error('[sync] 恢复同步服务失败（端口被占用）');
    });
  }

  /** One after the other: of two quick presses the last counts. */
  setEnabled(on: boolean): Promise<Ok<{ port?: number; hosts?: string[] }>> {
    return this.queue.run(SWITCH, () => this.switchTo(on));
  }

  private async switchTo(on: boolean): Promise<Ok<{ port?: number; hosts?: string[] }>> {
    // False when switching off, and also when no port could be had. A switch that failed to start
    // is therefore stored as off.
    const runs = on && (await this.start());
    if (!on) await this.listener.stop();
    this.devices.enabled = runs;
    // Comes after the listener has changed. If it throws, the caller sees a rejection although the
    // listener is already in its new state.
    this.devices.save();
    if (!on) return { ok: true };
    if (runs) return { ok: true, port: this.port!, hosts: this.hosts };
    return { ok: false, error: `同步服务启动失败：端口 ${this.ports.join(' / ')} 都被占用` };
  }

  getStatus(): SyncStatus {
    const devices = this.devices.list.map(({ id, name, createdAt, lastSeen }) => ({ id, name, createdAt, lastSeen }));
    // `enabled` tells whether the server listens now, not what is stored. The device entries above
    // are picked field by field, so `tokenHash` and `keyEnc` stay here.
    return { enabled: this.port !== null, port: this.port, hosts: this.hosts, devices, pairing: this.pairing.status };
  }

  beginPairing(): { code: string; hosts: string[]; port: number | null; expiresIn: 120000 } {
    this.options.log.info('[sync] 配对窗口已打开，120 秒内有效');
    // `port` is null while the server is off; the code is made all the same, so the caller has to
    // look at the port. The literal type of `expiresIn` stops compiling if `PAIR_MS` changes.
    return { code: this.pairing.begin(), hosts: this.hosts, port: this.port, expiresIn: PAIR_MS };
  }

  endPairing(): { ok: true } {
    this.pairing.end();
    return { ok: true };
  }

  removeDevice(id: string): { ok: true } {
    this.devices.remove(id);
    // From here on it is out, whatever becomes of the rest.
    this.keys.delete(id);
    // Without a share, a push that still waits in the queue fails in `shareOf` instead of writing
    // for a removed phone.
    this.state.removeDevice(id);
    attempt('[sync] 保存同步状态', () => this.state.save());
    return { ok: true };
  }

  /** Their files have gone: none may come back without being paired anew, whatever the disk says. */
  forgetDevices(): void {
    this.pairing.end();
    // `splice(0)` empties the list itself and hands over what was in it, so no token finds a
    // device even while the loop runs.
    for (const { id } of this.devices.list.splice(0)) {
      this.keys.delete(id);
      this.state.removeDevice(id);
    }
  }

  /** When quitting: keeps when the phones were here last. */
  async close(): Promise<void> {
    // Stopped first, so that no request can change `lastSeen` after the save. With no devices left
    // nothing is written, and a file that has gone isn't made anew.
    await this.listener.stop();
    if (this.devices.list.length > 0) this.devices.save();
  }

  private get ports(): readonly number[] {
    return this.options.ports ?? PORT_CANDIDATES;
  }

  /**
   * Null while nothing is listened on.
   */
  private get port(): number | null {
    return this.listener.port;
  }

  /** The addresses under which phones in the home network find this computer. */
  private get hosts(): string[] {
    const all = Object.values(this.options.interfaces()).flat() as NetworkInterfaceInfo[];
    // Keeps the private IPv4 ranges. For those that begin with 172 the second number must lie from
    // 16 to 31: 172.20 passes, 172.32 doesn't.
    return all
      .filter(({ family, internal }) => family === 'IPv4' && !internal)
      .map(({ address }) => address)
      .filter((address) => /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./.test(address));
  }

  private async start(): Promise<boolean> {
    // No push may be taken before it is settled what the last run left half done.
    await this.ready;
    return this.listener.start();
  }

  private addressOf(socket: Socket): string {
    // All sockets without a known address share '?', and so share one count of failures.
    return (this.options.addressOf ?? (({ remoteAddress }: Socket) => remoteAddress))(socket) ?? '?';
  }

  private async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Only GETs with a known token queue up by device. The rest goes straight on, and a PUT queues
    // later under its key.
    const device = request.method === 'GET' && this.devices.ofToken(request.headers.authorization);
    if (!device) return this.respond(request, response);
    // It may wait for others, and then for the hashes of ten years.
    request.socket.setTimeout(0);
    // Whoever overhears a token can ask without end: there is never more than one long answer in memory.
    return this.queue.run(`device ${device.id}`, () => this.respond(request, response));
  }

  private async respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // The phone may have left while this waited for its turn; then no work is done for it.
    if (request.socket.destroyed) return;
    let answer: Answer;
    try {
      // Whatever is thrown on the way ends up as a 500 with a general text. The details go only to
      // the log.
      answer = await this.answer(request);
    } catch (error) {
      this.options.log.error(`[sync] 请求处理异常: ${errorMessage(error)}`);
      answer = error instanceof UnreadableError ? refuse(500, '读取失败') : refuse(500, '服务内部错误');
    }
    if (request.socket.destroyed) return;
    // Puts back the limit that `serve` or `answerDevice` took off for the time of waiting, so a
    // phone that stops reading doesn't hold the connection for good.
    request.socket.setTimeout(this.limits.silentMs);
    // What was not read is not waited for.
    const ending = request.complete ? {} : { Connection: 'close' };
    const { status, body } = answer;
    // A 204 has neither body nor content type. An array is taken as pieces of finished text and
    // written one by one, so a list meant as JSON must not be passed bare.
    const isEmpty = status === 204;
    response.writeHead(status, { ...HEADERS, ...ending, ...(!isEmpty && { 'Content-Type': 'application/json' }) });
    if (Array.isArray(body)) for (const piece of body) response.write(piece);
    response.end(isEmpty || Array.isArray(body) ? undefined : JSON.stringify(body));
    // Holds the device's place in the queue until the answer is out. Its next GET isn't worked out
    // before that.
    await closed(response, request.socket);
  }

  private async answer(request: IncomingMessage): Promise<Answer> {
    // The query is cut off: `GET /ping?x=1` becomes `GET /ping`.
    const route = `${request.method} ${request.url?.split('?')[0]}`;
    const address = this.addressOf(request.socket);
    // A function, so that pairing can refuse without reading the body at all.
    const read = () => this.bodies.read(request, this.limits.pairing);
    if (request.method === 'OPTIONS') return { status: 204, body: {} };
    if (route === 'GET /discover')
      return { status: 200, body: { lorwen: 1, serverId: SERVER_ID, pairing: this.pairing.isOpen } };
    if (route === 'POST /pair') return this.pairing.pair(address, read);
    if (route === 'POST /confirm') return this.pairing.confirm(address, read, (device) => this.welcome(device));
    const device = this.devices.ofToken(request.headers.authorization);
    // A missing token counts as a failure just like a wrong one.
    if (!device) return this.tokenFailures.add(address, 'token') ? TOO_MANY : refuse(401, '未授权');
    // Comes before `lastSeen`, so a device whose key can't be had isn't shown as having been here.
    // The time is set in memory only and reaches the disk with a later save.
    const key = await this.keyOf(device);
    device.lastSeen = this.options.now();
    const message = await this.answerDevice(device, key, route, request);
    // A field named `status` marks a refusal, which goes out unsealed. No message meant for
    // sealing may have a field of that name.
    return 'status' in message ? (message as Answer) : { status: 200, body: await this.envelopes.seal(key, message) };
  }

  private async welcome({ id, name, secret }: NewDevice): Promise<Answer> {
    const { now, log, secrets, onPaired } = this.options;
    // 48 hex characters. They leave this method only inside the sealed answer.
    const token = randomBytes(24).toString('hex');
    const key = await this.engine.importLongKey(secret);
    // Encrypted before anything is stored, so a failure here leaves no half-made device.
    const keyEnc = secrets.encrypt(secret);
    // The share goes in before the device is put in the list, so no listed device is ever without
    // one. Pairing anew also drops the pushes remembered under the same id.
    this.state.addDevice(id);
    this.state.save();
    this.devices.put({ id, name, tokenHash: hashOfToken(token), keyEnc, createdAt: now(), lastSeen: now() });
    this.keys.set(id, key);
    log.info(`[sync] 设备已配对：${name}（${id}）`);
    onPaired({ name });
    return { status: 200, body: await this.envelopes.seal(key, { ok: true, token, serverId: SERVER_ID }) };
  }

  private async keyOf({ id, keyEnc }: SyncDevice): Promise<webcrypto.CryptoKey> {
    const known = this.keys.get(id);
    if (known) return known;
    const secret = this.options.secrets.decrypt(keyEnc);
    // Nothing is cached on failure, so the next request tries to decrypt again.
    if (!secret) throw new Error('长期密钥解密失败（可能换了系统钥匙串）');
    const key = await this.engine.importLongKey(secret);
    this.keys.set(id, key);
    return key;
  }

  /** The message to seal, or a refusal. */
  private async answerDevice(
    device: SyncDevice,
    key: webcrypto.CryptoKey,
    route: string,
    request: IncomingMessage,
  ): Promise<object> {
    if (route === 'GET /ping') return { ok: true, now: this.options.now(), serverId: SERVER_ID };
    if (route === 'GET /manifest') return this.manifest(device);
    const [method, path = ''] = route.split(' ');
    const name = KEY_ROUTE.exec(path)?.[1];
    // `POST /key/userName` ends here too. Both this check and the next come before the body is
    // read, so a refused push costs no memory.
    if (name === undefined || (method !== 'GET' && method !== 'PUT')) return refuse(404, 'not found');
    if (!this.engine.isSyncKey(name)) return refuse(400, '该键不在同步范围');
    if (method === 'GET') return this.pull(device, name);
    const body = await this.bodies.read(request, this.limits.push);
    // The push may have to wait behind others for the same key, with nothing moving on the socket
    // meanwhile.
    request.socket.setTimeout(0);
    const message = await this.envelopes.open(key, body);
    // Before anything changes: a kill must not let the message pass again.
    this.state.save();
    // Queued by key and not by device: two phones that push the same key must not both merge into
    // the same former value.
    return this.queue.run(`key ${name}`, () => this.push(device, name, message));
  }

  /**
   * Compares the token's hash, not just the id. A phone paired anew keeps its id but has a new
   * share, which a request with the old token must not touch.
   */
  private shareOf({ id, tokenHash }: SyncDevice) {
    const share = this.state.shareOf(id);
    // Removed or paired anew while the request was under way.
    if (!share || !this.devices.list.some((device) => device.tokenHash === tokenHash)) throw new Error('设备已移除');
    return share;
  }

  private async manifest(device: SyncDevice): Promise<object> {
    const keys: Record<string, object> = {};
    for (const key of this.engine.SYNC_KEYS) {
      try {
        const { value, time } = this.pushes.read(key);
        // The share is fetched again for each key, since hashing the one before gave time for the
        // device to be removed. A key without a value is left out of the answer altogether.
        if (this.shareOf(device).lost.has(key)) keys[key] = { error: true };
        else if (value !== undefined) keys[key] = { hash: await this.engine.hashValue(value), mtime: time };
      } catch (error) {
        // One unreadable key is marked and the others still follow. Any other error ends the whole
        // manifest.
        if (!(error instanceof UnreadableError)) throw error;
        keys[key] = { error: true };
      }
    }
    return { keys };
  }

  private async pull(device: SyncDevice, key: StoreKey): Promise<object> {
    const share = this.shareOf(device);
    const { value, time } = await this.pushes.give(share, key);
    // Only who reads a damaged file learns that it is.
    if (share.lost.has(key)) return refuse(500, '读取失败');
    // A key without a value is still a sealed success, so the phone can tell it from a failed
    // read.
    return value === undefined ? { key, missing: true } : { key, value, mtime: time };
  }

  private async push(device: SyncDevice, key: StoreKey, message: Record<string, unknown>): Promise<object> {
    const raised = this.state.raised.size;
    // Gets a function rather than the share, so that the push can check again that the device is
    // still there.
    const pushed = await this.pushes.take(() => this.shareOf(device), key, message);
    const { hash, conflicts, changed, value } = pushed;
    this.options.log.info(`[sync] ${device.name} 推送 ${key}：${outcomeOf(pushed)}`);
    if (changed) this.tell(key, value);
    // A push that went through gives the device a fresh start with this key, so it is no longer
    // lost. `delete` stands first because it must run in any case. Nothing is saved when neither
    // list has changed.
    if (this.shareOf(device).lost.delete(key) || this.state.raised.size > raised) this.state.save();
    return { ok: true, key, hash, conflicts };
  }

  /**
   * The value is already stored by now. An error in the listener must not reach the phone as a
   * failed push.
   */
  private tell(key: StoreKey, value: unknown): void {
    try {
      this.options.onUpdate(key, value);
    } catch (error) {
      this.options.log.warn(`[sync] 通知渲染层失败: ${errorMessage(error)}`);
    }
  }
}

/** For whoever wonders where a change went; without anything that the user wrote. */
function outcomeOf({ changed, taken, refused }: PushResult): string {
  // Changed and taken: the phone's value; changed only: both sides merged; taken only: no
  // difference; neither: the desktop's value stays.
  const outcome = !changed ? (taken ? '没有变化' : '电脑上的不变') : taken ? '采用手机上的' : '两边已合并';
  if (refused.length === 0) return outcome;
  const more = refused.length > LOGGED_IDS ? ` 等 ${refused.length} 条` : '';
  // Of 25 refused ids the first 20 are named, followed by the total of 25.
  return `${outcome}，没有采用手机上改过的 ${refused.slice(0, LOGGED_IDS).join('、')}${more}`;
}

/** Settles when all is sent or nobody is there any more. An answer that still waits for its turn never closes by itself. */
function closed(response: ServerResponse, socket: Socket): Promise<void> {
  return new Promise((done) => {
    // Takes off both listeners whichever event came first. The socket can outlive this answer, and
    // one listener for each request would pile up on it.
    const end = (): void => {
      response.off('close', end);
      socket.off('close', end);
      done();
    };
    response.on('close', end);
    socket.on('close', end);
  });
}
