/*
 * Tests the bridge between page and main process in one running app that all tests share. Calls go
 * from the page through `window.lorwen`, and their effect is looked for in the main process's
 * store; events and stored data go the other way. As the app is shared, what a test saves or adds
 * to the page stays for the next ones, so each uses keys of its own and leaves a loaded page
 * behind.
 */
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { PageBridge } from '../../../src/shell/bridge/shared/page-bridge';
import { CALL } from '../../../src/shell/host/shared/chromium-wire';
import { cutIntoPieces } from '../../../src/shell/host/shared/pieces';
import { type App, startApp } from '../../harness/app';

let app: App;
beforeAll(async () => {
  app = await startApp();
});

test('channels that are not listed lead nowhere, and those of a feature that is missing say so', async () => {
  const answers = await app.page.evaluate(async () => {
    const ipc = window.lorwen.ipc as unknown as Record<keyof PageBridge['ipc'], (...args: unknown[]) => unknown>;
    // Both a refusal thrown later and a plain answer become a string, so a channel that did answer
    // would show up in the comparison instead of ending the test early.
    const failed = async (channel: string) =>
      String(await Promise.resolve(ipc.invoke(channel)).catch((e) => e.message));
    // A send has no answer to look at; what counts here is that it doesn't throw and end the
    // script.
    ipc.send('store-save', 'userName', 'x');
    // Even for an unknown event the caller gets a function to stop with, so code that cleans up
    // needs no special case.
    const stop = ipc.on('unknown-event', () => {}) as () => void;
    return [await failed('get-app-versions'), await failed('float-get-settings'), typeof stop, stop()];
  });
  expect(answers).toEqual([
    'Blocked invoke: get-app-versions',
    'No handler for: float-get-settings',
    'function',
    undefined,
  ]);
});

test('events reach exactly those who still listen', async () => {
  // Not awaited yet: the promise is fulfilled only by event `b`, which is sent further down.
  const heard = app.page.evaluate(
    () =>
      new Promise<string[]>((done) => {
        const { ipc } = window.lorwen;
        const list: string[] = [];
        const stop = ipc.on('sync-event', ({ key }) => list.push(`stopped ${key}`));
        // This listener stands before the last one, so a wrong `once b` would be in the list
        // before `done` hands it over.
        ipc.once('sync-event', ({ key }) => list.push(`once ${key}`));
        ipc.on('sync-event', ({ key }) => {
          list.push(`on ${key}`);
          if (key === 'b') done(list);
        });
        stop();
        // Stopping twice must not take away a listener that is still wanted.
        stop();
        setTimeout(() => window.Store?.save({ sfxHintShown: true }));
      }),
  );
  // Events sent before the page listens would be lost. The saved flag comes after the listeners
  // are in place, so its arrival on disk is the sign to begin.
  await expect.poll(() => app.main.store.readFromDisk('sfxHintShown')).toBe(true);
  for (const key of ['a', 'b']) app.main.bridge.broadcast('sync-event', { key });
  expect(await heard).toEqual(['once a', 'on a', 'on b']);
});

test('a frame inside the page has no way to the main process', async () => {
  const doors = await app.page.evaluate(async () => {
    const frame = document.createElement('iframe');
    frame.src = 'index.html';
    const loaded = new Promise((done) => {
      frame.onload = done;
    });
    document.body.append(frame);
    await loaded;
    const inner = frame.contentWindow as unknown as Record<string, unknown>;
    // Names are gathered while the frame is still in the page, since removing it takes its window
    // away. Capital `Lorwen` at the start is let through; `lorwen` or `__lorwen` would count as a
    // door.
    const names = Object.getOwnPropertyNames(inner).filter((name) => /lorwen/i.test(name) && !/^Lorwen/.test(name));
    frame.remove();
    return names;
  });
  expect(doors).toEqual([]);

  // Whatever hands the frame the browser's own line to the host: only the page itself is heard there.
  const save = (key: string) => {
    const changes = [{ key, change: { to: true }, knownFailure: 0 }];
    const args = [{ page: key, save: 1, changes }];
    return cutIntoPieces(JSON.stringify({ kind: 'invoke', id: 0, channel: 'store-save', args }));
  };
  // A frame without an address has the page's origin, so the script below may reach into its
  // window.
  const frame = await app.page.evaluateHandle(() => document.body.appendChild(document.createElement('iframe')));
  const tool = await app.page.context().newCDPSession(app.page);
  // Without a context named, the browser puts this function into the frame's window as well as
  // into the page's.
  await tool.send('Runtime.addBinding', { name: CALL });
  await frame.evaluate(
    ({ contentWindow }, [line, fromFrame, fromPage]) => {
      // Each window has its own function under this name, so `scope` settles where the message
      // comes from.
      const say = (scope: unknown, piece: string) => (scope as Record<string, (piece: string) => void>)[line]!(piece);
      for (const piece of fromFrame) say(contentWindow, piece);
      for (const piece of fromPage) say(window, piece);
    },
    [CALL, save('frame'), save('page')] as const,
  );
  // The frame spoke first. Once the page's save is on disk, the frame's has had its turn, and its
  // absence means that it was not heard.
  await expect.poll(() => app.main.store.readFromDisk('page')).toBe(true);
  expect(app.main.store.readFromDisk('frame')).toBeNull();
});

test('a page learns where a chosen file lies, and that one of its own lies nowhere', async () => {
  // The blank and the Chinese characters show that the path comes through unencoded.
  const path = join(app.userData, '照 片.txt');
  writeFileSync(path, '照片');
  await app.page.evaluate(() => {
    document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'chosen' }));
  });
  // Playwright itself would hand over the content alone.
  const tool = await app.page.context().newCDPSession(app.page);
  // An element with an id is also a property of `window`, so the bare word `chosen` gives the
  // input and with it the object's id.
  const { result } = await tool.send('Runtime.evaluate', { expression: 'chosen' });
  await tool.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId! });
  const found = await app.page.evaluate(async () => {
    const { files } = document.getElementById('chosen') as HTMLInputElement;
    return Promise.all([files![0]!, new File(['x'], 'x.txt')].map((file) => window.lorwen.filePath(file)));
  });
  expect(found).toEqual([path, '']);
});

test('a long list is saved also when the page reloads at once', async () => {
  // The wait starts before the reload is set off, or the event could pass unheard.
  const reloaded = app.page.waitForEvent('load');
  await app.page.evaluate(() => {
    const tasks = Array.from({ length: 3000 }, (_, index) => ({ id: `task_${index}`, text: '浇花' }));
    // Nothing waits for the save: the page begins to leave in the same turn in which it hands the
    // list over.
    void window.Store?.save('tasks', tasks as never);
    location.reload();
  });
  await expect.poll(() => app.main.store.readFromDisk('tasks')).toHaveLength(3000);
  // The next test needs a page that has finished loading.
  await reloaded;
});

test('lists of thousands reach the page whole and under their own names', async () => {
  const list = Array.from({ length: 5000 }, (_, index) => ({ id: index, text: `第 ${index} 条` }));
  // Each list ends with its own name, so a list cut short or put under the other's name differs
  // from what is expected.
  for (const name of ['long', 'longer']) app.main.store.write(name, [...list, name]);
  const arrived = await app.page.evaluate(async () => {
    const { data } = await window.lorwen.ipc.invoke('store-load-all');
    return ['long', 'longer'].map((name) => (data as Record<string, unknown>)[name]);
  });
  expect(arrived).toEqual([
    [...list, 'long'],
    [...list, 'longer'],
  ]);
});

test('a whole data folder of 30 MB arrives unharmed', async () => {
  // The text has 9 characters a time, 17 bytes in UTF-8, and 6 million random bytes make 8 million
  // characters of base64. Quotes and backslashes are doubled up in JSON, which brings the whole to
  // about 28 million bytes.
  const value = { text: '记录 "生活"\\n'.repeat(1_000_000), picture: randomBytes(6_000_000).toString('base64') };
  app.main.store.write('large', value);
  const arrived = await app.page.evaluate(async () => {
    const { large } = (await window.lorwen.ipc.invoke('store-load-all')).data as { large: typeof value };
    // A digest and two lengths go back instead of the value, so that only the way to the page is
    // tested. Both sides hash the UTF-8 bytes of the same joined string.
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(large.text + large.picture));
    return [large.text.length, large.picture.length, btoa(String.fromCharCode(...new Uint8Array(digest)))];
  });
  const { createHash } = await import('node:crypto');
  const digest = createHash('sha256')
    .update(value.text + value.picture)
    .digest('base64');
  expect(arrived).toEqual([value.text.length, value.picture.length, digest]);
});
