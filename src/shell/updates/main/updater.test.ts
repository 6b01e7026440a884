/*
 * Runs Updater, registerUpdates and removeOldDownloads, for the most part against a local HTTPS
 * update server with signing keys of its own. The host is a fake that records events for the page,
 * opened files and quitting, and gives each updater a new temporary folder. The tests share the
 * server, whose answers are cleared before each one; publish puts up a signed manifest and its
 * installer, which a test may then replace. A download needs a check before it, since that stores
 * the offer.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { HttpsProxyAgent } from 'https-proxy-agent';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { listen } from '../../../../testing/servers/listen';
import { sha512, startUpdateServer, type UpdateServer } from '../../../../testing/servers/updates';
import { Listeners } from '../../../base/data/shared/listeners';
import { Lifecycle, type MainContext } from '../../start/main/context';
import { removeOldDownloads } from './download';
import type { UpdateManifest } from './manifest';
import { registerUpdates } from './register';
import type { UpdateLine } from './request';
import { signLatestJson, signLatestMacJson } from './update-sign';
import { type Machine, Updater } from './updater';

let server: UpdateServer;
beforeAll(async () => {
  server = await startUpdateServer();
});
beforeEach(() => server.answers.clear());
afterAll(() => server.close());

/** An updater of version 0.2.10 on a machine of its own, and what it tells the page. */
function installed(machine: Machine = { isMac: false, arch: 'x64' }, more: Partial<UpdateLine> = {}) {
  // A copy that the Updater keeps by reference: a test can change idleMs on it later without
  // touching the server's settings.
  const line: UpdateLine = { ...server.settings, ...more };
  const temp = mkdtempSync(join(tmpdir(), 'lorwen-updater-'));
  const events: unknown[][] = [];
  const opened: string[] = [];
  const quit = vi.fn();
  const context = {
    host: {
      app: { version: '0.2.10', path: () => temp, quit },
      system: {
        openPath: async (path: string) => {
          opened.push(path);
          return '';
        },
      },
    },
    bridge: { send: (_window: unknown, ...event: unknown[]) => void events.push(event) },
    life: new Lifecycle(),
    log: { info: vi.fn(), warn: vi.fn(), error: vi.fn() },
  } as unknown as MainContext;
  const { life } = context;
  return {
    updater: new Updater(context, line, machine),
    line,
    events,
    opened,
    temp,
    quit,
    life,
    context,
  };
}

/**
 * The first private key belongs to signature, the second to signature2.
 */
const first = (manifest: UpdateManifest): string => signLatestJson(server.privateKeys[0], manifest);
/**
 * The payload holds no signature fields, so the old signature2 may still be in the manifest while
 * the new one is made.
 */
const resigned = (manifest: UpdateManifest): UpdateManifest => ({
  ...manifest,
  signature2: signLatestJson(server.privateKeys[1], manifest),
});
/**
 * The part before the first colon comes from failingAs in fetchManifest, the rest from
 * checkSignature.
 */
const NOT_SIGNED = '检查更新失败: 更新信息缺少有效签名，已拒绝（可到官网 https://lorwen.example 手动下载）';
const WRONGLY_SIGNED = '检查更新失败: 更新信息签名校验失败，已拒绝';

// Size is part of the signed payload, so changing it breaks the signature, while the notes may
// differ. The form of the version is tested before the signature: 1.2.3-beta fails for its form,
// though its signature no longer fits either.
test.each<[outcome: string, change: (manifest: UpdateManifest) => UpdateManifest]>([
  ['update-available', (manifest) => manifest],
  ['update-available', (manifest) => ({ ...manifest, releaseNotes: 'the notes are not signed' })],
  ['update-available', ({ signature2: _, ...manifest }) => ({ ...manifest, signature: first(manifest) })],
  ['update-not-available', (manifest) => resigned({ ...manifest, version: '0.2.10' })],
  ['update-not-available', (manifest) => resigned({ ...manifest, version: '0.2.9' })],
  ['检查更新失败: 远端版本号格式非法', (manifest) => ({ ...manifest, version: '1.2.3-beta' })],
  [WRONGLY_SIGNED, (manifest) => ({ ...manifest, size: 1 })],
  // A right first signature does not make up for a wrong second one.
  [WRONGLY_SIGNED, (manifest) => ({ ...manifest, signature: first(manifest), signature2: first(manifest) })],
  [NOT_SIGNED, ({ signature2: _, ...manifest }) => manifest],
])('a check ends with %s', async (outcome, change) => {
  // Refused signatures are also logged to the console, which would clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const manifest = change(server.publish('0.3.0', 'installer'));
  // Replaces the answer that publish has just put up with the changed manifest.
  server.answers.set('/desktop/latest.json', { body: JSON.stringify(manifest) });
  const { updater, events } = installed();
  // A failure joins the same list as the events, so one column of the table can name either
  // outcome.
  await updater.check().catch((error: Error) => events.push([error.message]));
  expect(events.map(([name]) => name)).toEqual([outcome]);
});

test('redirects: five are followed, never to another host, and an error page is no manifest', async () => {
  server.publish('0.3.0', 'installer');
  const manifest = server.answers.get('/desktop/latest.json')!;
  // The manifest's own address is the first redirect, so 4 steps make five in all and 5 steps make
  // six, one more than requestUpdate follows.
  const redirect = (steps: number): void => {
    for (let i = 0; i < steps; i++) server.answers.set(`/step/${i}`, { status: 302, location: `/step/${i + 1}` });
    server.answers.set('/desktop/latest.json', { status: 307, location: '../step/0' });
    // Set after the loop, as the end of the chain. In the second call the loop has already turned
    // /step/4, which held the manifest, into a redirect.
    server.answers.set(`/step/${steps}`, manifest);
  };
  const { updater, events } = installed();
  redirect(4);
  await updater.check();
  expect(events).toHaveLength(1);
  redirect(5);
  await expect(updater.check()).rejects.toThrow('更新重定向次数过多');
  // The second address has the right host and port but plain http, and isTrusted asks for both.
  for (const location of ['https://elsewhere.example/', server.origin.replace('https', 'http')]) {
    server.answers.set('/desktop/latest.json', { status: 302, location });
    await expect(updater.check()).rejects.toThrow('更新重定向目标不在信任白名单');
  }
  // A check does not look at the status; the body of the error page fails as a manifest, hence the
  // prefix.
  server.answers.clear();
  await expect(updater.check()).rejects.toThrow(/^检查更新失败: /);
});

test('an installer is taken only as it was signed, and a refused one leaves nothing behind', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { updater, events, temp } = installed();
  // Nothing has been checked yet, so there is no offer to download.
  await expect(updater.download()).rejects.toThrow('未检测到新版本信息');
  server.publish('0.3.0', 'installer');
  await updater.check();

  // "Installer" has the same nine bytes in length as the signed "installer", so only the hash
  // tells them apart. After each failure the offer forgets its download, which lets the next round
  // try again without another check.
  for (const [answer, message] of [
    [{ body: 'Installer' }, '更新文件完整性校验失败，已中止'],
    [{ status: 500 }, '更新下载失败: HTTP 500'],
  ] as const) {
    server.answers.set('/files/setup.exe', answer);
    await expect(updater.download()).rejects.toThrow(message);
    // The folder is made before the request goes out, so even an HTTP 500 has one to remove.
    expect(readdirSync(temp)).toEqual([]);
  }

  server.answers.set('/files/setup.exe', { body: 'installer' });
  await updater.download();
  expect(events.slice(-2)).toEqual([
    ['update-progress', { percent: 100, transferred: 9, total: 9 }],
    ['update-downloaded', { version: '0.3.0' }],
  ]);
  // The folder's name ends in random characters, so it is looked up; it is the only one in temp.
  expect(readFileSync(join(temp, readdirSync(temp)[0]!, 'LorwenSetup.exe'), 'utf8')).toBe('installer');
});

test('a download that is gone is fetched again, and one that stalls says so', async () => {
  const { updater, line, events, temp } = installed();
  server.publish('0.3.0', 'installer');
  await updater.check();
  await updater.download();
  // The offer still holds the path of the finished download. It must notice that the file is gone
  // instead of handing out that path.
  rmSync(join(temp, readdirSync(temp)[0]!), { recursive: true });
  server.answers.set('/files/setup.exe', { body: 'inst', stalls: true });
  // Ends the wait after a tenth of a second; the message is a fixed text and stays the same.
  line.idleMs = 100;
  await expect(updater.download()).rejects.toThrow('更新下载超时（60 秒无数据）');
  delete line.idleMs;
  server.answers.set('/files/setup.exe', { body: 'installer' });
  await updater.download();
  expect(events.at(-1)).toEqual(['update-downloaded', { version: '0.3.0' }]);
  // The stalled attempt has removed its own folder, so only that of the last download is left.
  expect(readdirSync(temp)).toHaveLength(1);
});

test("updates come through the user's proxy", async () => {
  const asked: string[] = [];
  // Answers CONNECT with a plain tunnel: the bytes pass in both directions as they are, and TLS
  // stays between updater and server.
  const proxy = createServer().on('connect', ({ url }, socket) => {
    asked.push(url!);
    const { hostname, port } = new URL(`http://${url}`);
    const server = connect(Number(port), hostname, () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      server.pipe(socket).pipe(server);
    });
  });
  const agent = new HttpsProxyAgent(`http://127.0.0.1:${await listen(proxy)}`);
  const { updater, events } = installed({ isMac: false, arch: 'x64' }, { agentFor: async () => agent });
  server.publish('0.3.0', 'installer');
  await updater.check();
  await updater.download();
  expect(events.at(-1)).toEqual(['update-downloaded', { version: '0.3.0' }]);
  // One tunnel for the manifest and one for the installer, both to the server's host with its
  // port.
  expect(asked).toEqual([new URL(server.origin).host, new URL(server.origin).host]);
  proxy.close();
});

// The installer here is a shell script, which Windows can't start.
test.runIf(process.platform !== 'win32')(
  'yes to a downloaded update installs it, also when a newer one was found since',
  async () => {
    const { updater, events, temp, quit, life } = installed();
    const ended = vi.fn();
    life.onEnd.push(ended);
    const ran = join(temp, 'ran');
    // Writes its first argument to a file, which shows both that it ran and what it was given.
    server.publish('0.3.0', `#!/bin/sh\necho "$1" > '${ran}'`);
    await updater.check();
    // While a task is open, the event carries interrupts: true. Otherwise the field is undefined,
    // which toEqual ignores in the other tests.
    const end = life.tasks.begin();
    await updater.download();
    expect(events.at(-1)).toEqual(['update-downloaded', { version: '0.3.0', interrupts: true }]);
    end();
    // The check replaces the offer but not the installer that is ready, so install must still
    // launch 0.3.0.
    server.publish('0.4.0', 'newer');
    await updater.check();
    await updater.install();
    expect(events.at(-1)).toEqual(['update-launching', { version: '0.3.0' }]);
    // The script is a process of its own, so its file is waited for.
    await expect.poll(() => existsSync(ran) && readFileSync(ran, 'utf8')).toContain('--default-path=');
    expect(quit).toHaveBeenCalledOnce();
    // Also the programs of the agent.
    expect(ended).toHaveBeenCalledOnce();
  },
);

test('macOS: the image of this machine is opened; without one the user downloads by hand', async () => {
  // The "../" keeps this name from matching MAC_IMAGE_NAME, so the updater builds one from version
  // and arch: Lorwen-0.3.0-x64.dmg.
  const image = { url: `${server.origin}/mac.dmg`, sha512: sha512('image'), size: 5, name: '../Lorwen-0.3.0-x64.dmg' };
  const manifest = { version: '0.3.0', releaseDate: '2026-12-31', files: { x64: image } };
  const signature2 = signLatestMacJson(server.privateKeys[1], manifest);
  server.answers.set('/desktop/mac/latest-mac.json', { body: JSON.stringify({ ...manifest, signature2 }) });
  server.answers.set('/mac.dmg', { body: 'image' });

  // The manifest has files for x64 only. On arm64 the offer has no file, and the check ends with
  // the download by hand.
  const arm = installed({ isMac: true, arch: 'arm64' });
  await arm.updater.check();
  expect(arm.events.map(([name]) => name)).toEqual(['update-manual-mac']);

  const intel = installed({ isMac: true, arch: 'x64' });
  await intel.updater.check();
  await intel.updater.download();
  expect(intel.events.at(-1)).toEqual(['update-dmg-opened', { version: '0.3.0' }]);
  expect(intel.opened.map((path) => basename(path))).toEqual(['Lorwen-0.3.0-x64.dmg']);
  expect(existsSync(intel.opened[0]!)).toBe(true);
});

test('who is offline hears of it only when they have asked', async () => {
  const { context, events } = installed();
  const listeners = new Map<string, () => unknown>();
  // Nothing is expected to listen on port 1, so the connection is refused. A firstCheckMs of 0 is
  // kept, as only a missing one falls back to the default.
  const gone = { ...server.settings, server: 'https://localhost:1/', hosts: ['localhost:1'], firstCheckMs: 0 };
  const loaded = new Listeners<[]>();
  // Has to be there before registerUpdates, which reads the settings once and makes the updater
  // from them.
  Object.assign(context.host.app, { updates: gone });
  Object.assign(context.host, { session: { resolveProxy: async () => 'DIRECT' } });
  Object.assign(context.bridge, { listen: (name: string, act: () => unknown) => listeners.set(name, act) });
  Object.assign(context, { store: { read: () => null } });
  context.life.mainWindow = { on: (_event: string, hear: () => void) => loaded.add(hear) } as never;
  registerUpdates(context);
  loaded.emit();
  // The warning tells that the automatic check has failed; without waiting for it, an empty list
  // of events would prove nothing.
  await expect.poll(() => vi.mocked(context.log.warn).mock.calls.length).toBe(1);
  expect(events).toEqual([]);
  // The same failure, now through the listener of the page, does reach it.
  await listeners.get('check-for-updates')!();
  expect(events).toEqual([
    ['update-error', { message: expect.stringContaining('网络错误: 本机的 1 端口上没有程序在运行') }],
  ]);
});

test('installers of earlier updates go, but not one that may be in use', async () => {
  const temp = mkdtempSync(join(tmpdir(), 'lorwen-updater-'));
  for (const name of ['lorwen-update-old', 'lorwen-update-mac-old', 'lorwen-update-new', 'others']) {
    mkdirSync(join(temp, name));
    writeFileSync(join(temp, name, 'LorwenSetup.exe'), '');
    // Times count in seconds from 1970, so these folders are far older than a day. They are set
    // after the file is written, since a new file renews its folder's time.
    if (!name.endsWith('new')) utimesSync(join(temp, name), 1, 1);
  }
  await removeOldDownloads(temp);
  // The mac folder goes too, as its name begins with the same prefix; "others" is just as old but
  // has another name.
  expect(readdirSync(temp).sort()).toEqual(['lorwen-update-new', 'others']);
});
