/*
 * Runs the built application in the harness's Electron, under the platform that a test names, and
 * checks what depends on that host: menus, windows, saving at the end of a session, links, music
 * and second starts. Tests pass functions to `run.evaluate`, which get the harness's tools and
 * hand back plain values to compare. `start` notes each run, and the hook after each test ends
 * them. Most tests wait with `opened` first, since before that the application may not hear its
 * pages.
 */
import { spawnSync } from 'node:child_process';
import { copyFileSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { type ElectronRun, startElectron } from '../../harness/electron';

const root = join(import.meta.dirname, '../../..');
const track = join(root, 'assets/bgm/Lorwen.mp3');
/** The names of packages, not of Node's own modules or of files. */
const IMPORTED = /(?:\bfrom |^import |\bimport\()"(?!node:)([@a-z][\w./-]*)"/gm;
const runs: ElectronRun[] = [];
// `splice(0)` empties the list while handing over its runs, so none is killed again after a later
// test.
afterEach(() => {
  for (const run of runs.splice(0)) run.kill();
});

/**
 * Each call gets a fresh home unless one is passed in. Two starts meet each other only when they
 * share it.
 */
async function start(platform: NodeJS.Platform, home = mkdtempSync(join(tmpdir(), 'lw-'))): Promise<ElectronRun> {
  const run = await startElectron({ appDir: root, platform, home });
  runs.push(run);
  return run;
}
/** Once its windows are there, the application hears its pages. */
const opened = (run: ElectronRun) =>
  expect
    .poll(() => run.evaluate(({ windows }) => windows().map(({ options }) => options.title)))
    .toEqual(['Lorwen', 'Lorwen浮标']);

/** A page's save that waits for its turn when the system ends the session. */
const SAVE = {
  page: 'p',
  save: 1,
  changes: [{ key: 'bgmSettings', change: { to: { volume: 0.25 } }, knownFailure: 0 }],
};

test('Windows: notices bear the shortcut’s name, text has a menu, and what waits is written when the system ends', async () => {
  const run = await start('win32');
  await opened(run);
  expect(await run.evaluate(({ app, Menu }) => [app.userModelId, Menu.bar])).toEqual(['app.lorwen.desktop', null]);

  const editFlags = { canUndo: false, canCut: true, canCopy: true, canPaste: true, canSelectAll: true };
  // The answer lists label and whether it can be chosen, in the menu's order. `canUndo` is false,
  // so 撤销 is there but greyed out.
  const menuFor = (isEditable: boolean, selectionText: string) =>
    run.evaluate(({ rightClick }, params) => rightClick(params), { isEditable, selectionText, editFlags });
  expect(await menuFor(true, '晚饭')).toEqual([
    ['撤销', false],
    ['剪切', true],
    ['复制', true],
    ['粘贴', true],
    ['全选', true],
  ]);
  expect(await menuFor(false, '晚饭')).toEqual([
    ['复制', true],
    ['全选', true],
  ]);
  // With nothing to edit and nothing selected there is no menu at all.
  expect(await menuFor(false, '')).toEqual([]);

  // All three steps run in one turn: the save is not awaited, the session ends, and the value is
  // read at once. A write that is put off, even by a promise, would come too late here.
  const written = run.evaluate(({ invoke, windows, stored }, save) => {
    void invoke('store-save', save);
    windows()[0]!.emit('session-end');
    return stored('bgmSettings');
  }, SAVE);
  expect(await written).toEqual({ volume: 0.25 });
});

test('the page hears whether its window can be seen, which the shell tells no page that is never throttled', async () => {
  const run = await start(process.platform);
  await opened(run);
  // Picks the messages about visibility from all that the main window's page has been sent;
  // `String([true])` gives `'true'`.
  const heard = () =>
    run.evaluate(({ windows }) =>
      windows()[0]!
        .webContents.heard.filter(([, channel]) => channel === 'window-seen')
        .map(([, , args]) => String(args)),
    );
  // Nobody is to take the start for a return.
  await expect.poll(heard).toEqual(['true', 'true']);
  await run.evaluate(({ windows }) => {
    // Hiding and showing follow each other without a pause, and still both have to be told. The
    // first two entries belong to the start and are cut off below.
    windows()[0]!.hide();
    windows()[0]!.show();
  });
  expect((await heard()).slice(2)).toEqual(['false', 'true']);
});

// Its lock is a file, which Windows doesn't take for one.
const testMac = test.skipIf(process.platform === 'win32');

testMac('macOS: the menu bar is Chinese, and nothing holds up a shutdown', async () => {
  const run = await start('darwin');
  await opened(run);
  const foreign = await run.evaluate(({ Menu }) => {
    // The bar's own entries and those one level below go into one list. Each entry of the bar
    // needs a submenu, or the spread throws.
    const entries = Menu.bar!.items.flatMap((item) => [item, ...(item.submenu as (typeof item)[])]);
    // A label passes if it is exactly `Lorwen` or has at least one Chinese character; a missing
    // one counts as foreign. Separators have no label to judge.
    return entries.filter(({ type, label }) => type !== 'separator' && !/^Lorwen$|[一-龥]/.test(label ?? ''));
  });
  expect(foreign).toEqual([]);

  // The value is read before `quit` is called, as array elements are evaluated from left to right,
  // so it was the shutdown that wrote it. The `true` from `quit` means that nothing put the end
  // off.
  const ending = run.evaluate(({ app, invoke, powerMonitor, stored }, save) => {
    void invoke('store-save', save);
    powerMonitor.emit('shutdown');
    return [stored('bgmSettings'), app.quit()];
  }, SAVE);
  expect(await ending).toEqual([{ volume: 0.25 }, true]);
  expect(await run.ended).toBe(0);
});

test('a crashed page of the main window loads anew, where the window is', async () => {
  const run = await start(process.platform);
  await opened(run);
  const reloaded = run.evaluate(async ({ windows }) => {
    const [window] = windows();
    // The listener is there before the crash is reported, so the new load can't be missed. The
    // window is hidden first to show that loading anew doesn't bring it forward.
    const loaded = new Promise((done) => window!.webContents.once('did-finish-load', done));
    window!.hide();
    window!.webContents.emit('render-process-gone');
    await loaded;
    return window!.isVisible();
  });
  expect(await reloaded).toBe(false);
});

test('links of a page open in the system’s browser, and the page stays', async () => {
  const run = await start(process.platform);
  await opened(run);
  const follow = (address: string) => run.evaluate(({ followLink }, address) => followLink(address), address);
  const site = 'https://example.com/a?b=1#c';
  // A web address is handed to the system and the page stays; a `file:` address is dropped without
  // being opened anywhere.
  expect(await follow(site)).toEqual({ leaves: false, opened: [site] });
  expect(await follow('file:///etc/passwd')).toEqual({ leaves: false, opened: [] });
});

testMac('macOS: closed in full screen, the window leaves that first', async () => {
  const run = await start('darwin');
  await opened(run);
  const hidden = run.evaluate(async ({ windows }) => {
    const [window] = windows();
    const hears = (event: string) => new Promise((done) => window!.once(event, done));
    window!.setFullScreen(true);
    // Full screen is entered with a delay, and closing before this event would test an ordinary
    // window.
    await hears('enter-full-screen');
    // The wait for `hide` begins before `close`, which may set it off. The window can still be
    // asked afterwards, so closing hides it and doesn't destroy it.
    const hidden = hears('hide');
    window!.close();
    await hidden;
    return [window!.isVisible(), window!.isFullScreen()];
  });
  expect(await hidden).toEqual([false, false]);
});

test('Windows: clicks beside the companion’s drawing reach what lies below', async () => {
  const run = await start('win32');
  await opened(run);
  // Window 1 is the companion's; the array holds what its mouse setting was last called with.
  const mouse = () => run.evaluate(({ windows }) => windows()[1]!.ignoresMouse);
  const pointAt = (on: boolean) => run.evaluate(({ say }, on) => void say(1, 'float-pointed-at', on), on);
  // `forward` keeps mouse moves coming to a window that lets clicks through. Without them its page
  // couldn't notice that the pointer has reached the drawing.
  const passed = [true, { forward: true }];
  await expect.poll(mouse).toEqual(passed);
  await pointAt(true);
  expect(await mouse()).toEqual([false]);
  await pointAt(false);
  expect(await mouse()).toEqual(passed);
});

test('music streams from any place in a track, and from no other folder', async () => {
  const home = mkdtempSync(join(tmpdir(), 'lw-'));
  const run = await start(process.platform, home);
  await opened(run);
  const userData = (await run.evaluate(({ app }) => app.getPath('userData')))!;
  // Blank, percent, hash and ampersand each mean something in an address, so the name is found
  // only if it is encoded and decoded exactly once.
  copyFileSync(track, join(userData, 'bgm/50% #1&.mp3'));
  // Lies right beside the music folder, where `../` would lead.
  copyFileSync(track, join(userData, 'outside.mp3'));
  const ask = (name: string, range?: string) =>
    run.evaluate(
      async ({ invoke, load }, [name, range]) => {
        const { value } = await invoke('bgm-address');
        // Encoding also turns the slash of `../outside.mp3` into `%2F`, so the address isn't
        // shortened on the way and the `..` gets as far as the handler.
        const answer = await load(`${value}${encodeURIComponent(name!)}`, range ? { Range: range } : {});
        const body = Buffer.from(await answer.arrayBuffer()).toString('base64');
        return [answer.status, answer.headers.get('Content-Range'), body];
      },
      [name, range],
    );
  const bytes = readFileSync(track);
  // `subarray` leaves out its end, while a range in HTTP includes it: `bytes=100-199` is
  // `piece(100, 200)`, a hundred bytes.
  const piece = (from: number, to: number) => bytes.subarray(from, to).toString('base64');
  const size = bytes.length;
  const name = '50% #1&.mp3';
  expect(await ask(name)).toEqual([200, null, piece(0, size)]);
  expect(await ask(name, 'bytes=100-199')).toEqual([206, `bytes 100-199/${size}`, piece(100, 200)]);
  expect(await ask(name, `bytes=${size - 5}-`)).toEqual([
    206,
    `bytes ${size - 5}-${size - 1}/${size}`,
    piece(size - 5, size),
  ]);
  // The last byte has the number `size - 1`, so a range that starts at `size` has nothing to give.
  expect(await ask(name, `bytes=${size}-`)).toEqual([416, `bytes */${size}`, '']);
  expect(await ask('../outside.mp3')).toEqual([404, null, '']);
  // The scheme is found from the address that the page is given, so the test doesn't need to know
  // its name.
  const scheme = await run.evaluate(async ({ invoke, schemes }) => {
    const { value } = await invoke('bgm-address');
    return schemes().find(({ scheme }) => String(value).startsWith(`${scheme}:`))?.privileges;
  });
  expect(scheme).toMatchObject({ standard: true, stream: true });
});

test('a second start, in either host, brings the window of the first one forward', async () => {
  const home = mkdtempSync(join(tmpdir(), 'lw-'));
  const first = await start(process.platform, home);
  await opened(first);
  const isShown = () => first.evaluate(({ windows }) => windows()[0]!.isVisible());
  const hide = () => first.evaluate(({ windows }) => windows()[0]!.hide());
  await expect.poll(isShown).toBe(true);
  // Hidden again before each further start, as a window that was visible anyway would prove
  // nothing.
  await hide();
  // The second start gives way by itself and ends with 0, without opening windows of its own that
  // one would have to wait for.
  expect(await (await start(process.platform, home)).ended).toBe(0);
  expect(await isShown()).toBe(true);
  await hide();
  // The Chromium host gets the first run's variables on top of this process's own, and so comes
  // upon the application that is running already.
  const { status } = spawnSync(process.execPath, [join(root, 'dist/chromium.js')], {
    env: { ...process.env, ...first.env },
  });
  expect([status, await isShown()]).toEqual([0, true]);

  // A usual end is put off until all that runs has come to its own.
  expect(await first.evaluate(({ app }) => app.quit())).toBe(false);
  expect(await first.ended).toBe(0);
});

test('the packed application has the packages that the main process asks for, and no other', () => {
  // The names come from the built files, so `dist` has to be up to date.
  const { dependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const asked = new Set<string>();
  for (const file of readdirSync(join(root, 'dist')).filter((name) => name.endsWith('.js')))
    for (const [, name] of readFileSync(join(root, 'dist', file), 'utf8').matchAll(IMPORTED)) asked.add(name!);
  // `electron` is asked for but is not among the dependencies, so it is added by hand.
  expect([...asked].sort()).toEqual([...Object.keys(dependencies), 'electron'].sort());
});
