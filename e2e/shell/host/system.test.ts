/*
 * Drives the started application through its page and checks what the host side lets that page
 * learn, read, open and configure. One application is started before the tests and shared by them,
 * so its log, the files in its user folder and the spies on its host objects outlast the test that
 * made them. Requests run inside the page and cross the bridge to the main process, while spies
 * are set on app.main directly. The list of errors must be empty at the end, so a test that
 * provokes one on purpose has to take it out itself.
 */
import { mkdirSync, mkdtempSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { InvokeChannels } from '../../../src/shell/bridge/shared/channels';
import { type App, startApp } from '../../harness/app';

let app: App;
/**
 * The system's temporary folder can itself lie behind a link, as it does on macOS. Paths are
 * compared below as exact strings, so the real one is taken from the start.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-files-')));

beforeAll(async () => {
  app = await startApp();
});
afterAll(async () => {
  await app.remove();
  expect(app.errors).toEqual([]);
});

/**
 * The function given to evaluate is serialized and runs in the page, so it can't close over the
 * channel or its arguments. They travel as one tuple, and the casts restore the types that are
 * lost on the way.
 */
function invoke<C extends keyof InvokeChannels>(channel: C, ...args: Parameters<InvokeChannels[C]>) {
  return app.page.evaluate(
    ([name, values]) => window.lorwen.ipc.invoke(name as C, ...(values as Parameters<InvokeChannels[C]>)),
    [channel, args] as const,
  );
}

test('pages learn what runs and where, and read the music folder', async () => {
  expect(await invoke('get-app-version')).toBe('0.0.0-test');
  expect(await app.page.evaluate(() => window.lorwen.getAppVersion())).toBe('0.0.0-test');
  expect(await invoke('get-userdata-path')).toBe(app.userData);
  expect(await invoke('autostart-get')).toEqual({ success: true, supported: false, enabled: false });

  const builtIn = ['Fennick.mp3', 'Lorwen.mp3', '听雨.mp3'];
  expect(await invoke('bgm-list-tracks')).toEqual(builtIn);
  // The ending counts in either case, so B.MP3 is listed and notes.txt isn't. The expected order
  // goes by character code, capitals before small letters before Chinese: B.MP3, Fennick.mp3,
  // Lorwen.mp3, a.mp3, 听雨.mp3.
  for (const name of ['a.mp3', 'B.MP3', 'notes.txt']) writeFileSync(join(app.userData, 'bgm', name), '');
  expect(await invoke('bgm-list-tracks')).toEqual(['B.MP3', ...builtIn.slice(0, 2), 'a.mp3', builtIn[2]]);
});

test('a picture from the web is not even asked for', async () => {
  await app.page.evaluate(() => {
    new Image().src = 'https://example.org/a.png';
  });
  // Reading with splice(0) also empties the list, or the refusal expected here would fail the
  // check in afterAll.
  await expect.poll(() => app.errors.splice(0)).toEqual([expect.stringContaining('img-src')]);
});

test('what a page warns of stands in the log, without secrets', async () => {
  await app.page.evaluate(() => console.warn('读取失败', { apiKey: 'secret-key' }, new Error('断线了')));
  await expect.poll(app.log).toMatch(/\[warn\] \[Renderer\] 读取失败.*断线了/);
  // This says something only after the poll above: the line has arrived by then, so the key was
  // left out and isn't merely late.
  expect(app.log()).not.toContain('secret-key');
});

test('files open with the system, programs are only shown, system folders are refused', async () => {
  const { system, dialog } = app.main.host;
  // Both are replaced, so nothing opens on the machine that runs the tests, and the recorded calls
  // show which way each path took.
  const openPath = vi.spyOn(system, 'openPath').mockResolvedValue('');
  const reveal = vi.spyOn(system, 'reveal').mockReturnValue();
  const [notes, program] = [join(folder, 'notes.md'), join(folder, 'setup.exe')];
  for (const path of [notes, program]) writeFileSync(path, '');

  expect(await invoke('open-file', notes)).toEqual({ ok: true });
  expect(await invoke('open-file', program)).toEqual({ ok: true });
  // Behind the link, the system would find another file than the text says.
  mkdirSync(join(folder, 'real/inner'), { recursive: true });
  symlinkSync(join(folder, 'real/inner'), join(folder, 'link'), 'junction');
  writeFileSync(join(folder, 'real/notes.md'), '');
  // Read as text, link/.. cancels out and leaves notes.md in the folder itself. Followed on disk,
  // it would lead to real/notes.md.
  expect(await invoke('open-file', `${folder}/link/../notes.md`)).toEqual({ ok: true });
  expect(await invoke('open-file', '/etc/hosts')).toEqual({ ok: false, error: '非法的文件路径' });
  expect(await invoke('show-item-in-folder', join(folder, 'not-yet.md'))).toEqual({ ok: true });
  // On macOS such a folder is a program.
  const bundle = join(folder, 'Tool.app');
  mkdirSync(bundle);
  expect(await invoke('show-item-in-folder', join(bundle, 'not-yet.md'))).toEqual({ ok: true });
  // The notes come twice, once by the plain path and once by the one through the link; the third
  // call is the folder of the file that doesn't exist yet. The program and the bundle are found
  // only among the reveals, and /etc/hosts in neither list.
  expect(openPath.mock.calls).toEqual([[notes], [notes], [folder]]);
  expect(reveal.mock.calls).toEqual([[program], [bundle]]);

  const workspace = join(folder, 'workspace');
  mkdirSync(workspace);
  const picked = vi.fn();
  app.main.life.workspacePicked.add(picked);
  vi.spyOn(dialog, 'open').mockResolvedValue(workspace);
  expect(await invoke('pick-file-or-folder', { properties: ['openDirectory'] })).toEqual({
    path: workspace,
    isFolder: true,
  });
  // A pick with options of its own just answers with the path. Only the one without arguments
  // tells the listeners of a workspace.
  expect(picked).not.toHaveBeenCalled();
  await invoke('pick-file-or-folder');
  expect(picked).toHaveBeenCalledExactlyOnceWith(workspace);
});

test('no key and no menu of the browser leads out of the application', async () => {
  const { page, main } = app;
  const openExternal = vi.spyOn(main.host.system, 'openExternal').mockReturnValue();
  const browser = await page.context().browser()!.newBrowserCDPSession();
  await browser.send('Target.createTarget', { url: 'https://search.example/?q=words' });
  await expect.poll(() => openExternal.mock.calls).toEqual([['https://search.example/?q=words']]);
  await expect.poll(() => page.context().pages()).toHaveLength(1);

  // The handle refers to the array living in the page, so it can be read after the keys were
  // pressed. The listener notes single characters that no earlier listener has prevented; longer
  // key names, such as Control, are skipped.
  const left = await page.evaluateHandle(() => {
    const keys: string[] = [];
    addEventListener('keydown', ({ key, defaultPrevented }) => defaultPrevented || key.length > 1 || keys.push(key));
    return keys;
  });
  for (const key of ['t', 's', 'p', 'a']) await page.keyboard.press(`ControlOrMeta+${key}`);
  expect(await left.jsonValue()).toEqual(['a']);
});

test('a proxy is checked before it is taken, and its password stays out of the log', async () => {
  expect(await invoke('proxy-set', { mode: 'manual', http: ' ', https: '' })).toEqual({
    success: false,
    error: '手动模式至少填写一项代理地址',
  });
  expect(await invoke('proxy-set', { mode: 'manual', http: 'a:b', https: '' })).toEqual({
    success: false,
    error: 'HTTP 代理地址无效：端口必须为数字',
  });
  // The blanks around the address are trimmed, and the https that was left out comes back as an
  // empty string. The answer keeps the password, while the log gets only host and port.
  expect(await invoke('proxy-set', { mode: 'manual', http: ' me:secret-word@proxy.example:8080 ' })).toEqual({
    success: true,
    config: { mode: 'manual', http: 'me:secret-word@proxy.example:8080', https: '' },
    restartNeeded: true,
  });
  expect(app.log()).toContain('proxy.example:8080');
  expect(app.log()).not.toContain('secret-word');
});
