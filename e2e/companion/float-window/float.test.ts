import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type App, startApp } from '../../harness/app';

let app: App;
let float: Page;

beforeAll(async () => {
  vi.stubEnv('LORWEN_FLOAT', '1');
  app = await startApp({
    data: {
      petAppearance: { body: 'cat', bodyColor: '#F5C98F' },
      floatSettings: { pos: { x: 40, y: 50 }, alwaysOnTop: true },
    },
  });
  const find = () =>
    app.page
      .context()
      .pages()
      .find((other) => other.url().endsWith('float.html'));
  while (!find()) await app.page.waitForTimeout(50);
  float = find()!;
  await float.setViewportSize({ width: 132, height: 162 });
  await float.locator('.lw-body').waitFor();
});

afterAll(async () => {
  vi.unstubAllEnvs();
});

const colour = (): Promise<string | null> => float.locator('.lw-body path').first().getAttribute('fill');

test('the companion wears its stored look, and another one as soon as it is chosen; only wings make it smaller', async () => {
  expect(await colour()).toBe('#F5C98F');
  await app.page.evaluate(() => window.Store!.save('petAppearance', { body: 'bear', bodyColor: '#C0FFEE' }));
  await expect.poll(() => colour()).toBe('#C0FFEE');
  const view = (): Promise<string | null> => float.locator('.float-body > svg').getAttribute('viewBox');
  expect(await view()).toBe('0 0 240 240');
  await app.page.evaluate(() => window.Store!.save('petAppearance', { body: 'cat', accessory: 'wings' }));
  await expect.poll(() => view()).toBe('-80 0 400 240');
  expect(app.errors).toEqual([]);
});

test('a double click opens the main window, a right click its menu', async () => {
  const asked: string[] = [];
  const window = app.main.host.windows().find(({ name }) => name === 'float')!;
  window.popupMenu = () => void asked.push('menu');
  app.main.life.mainWindow!.focus = () => void asked.push('main window');

  const pet = float.locator('#float-pet');
  await pet.click({ button: 'right' });
  await expect.poll(() => asked).toEqual(['menu']);
  await pet.dblclick();
  await expect.poll(() => asked).toEqual(['menu', 'main window']);
  expect(app.errors).toEqual([]);
});

test('only what is drawn takes the pointer', async () => {
  const told: unknown[] = [];
  const hostWindow = app.main.host.windows().find(({ name }) => name === 'float')!;
  const setIgnoreMouse = vi.spyOn(hostWindow, 'setIgnoreMouse').mockImplementation((on) => void told.push(!on));
  const { x, y, width, height } = (await float.locator('.lw-body').boundingBox())!;
  await float.mouse.move(2, 2);
  await float.mouse.move(x + width / 2, y + height / 2);
  await expect.poll(() => told.at(-1)).toBe(true);
  told.length = 0;
  // Carried about, it stays in hand.
  await float.mouse.down();
  await float.mouse.move(2, 2);
  await float.mouse.up();
  // What it has told before this question is known when that is answered.
  await float.evaluate(() => window.lorwen.ipc.invoke('store-read', 'petState'));
  expect(told).toEqual([]);
  await float.mouse.move(3, 3);
  await expect.poll(() => told).toEqual([false]);
  setIgnoreMouse.mockRestore();
});

test('the layer chosen in the settings takes nothing back that changed meanwhile', async () => {
  await app.page.evaluate(() => window.lorwen.ipc.invoke('float-set-settings', { theater: false }));
  await app.page.evaluate(() =>
    document.querySelector<HTMLElement>('#settings-float-layer:not([hidden]) [value="false"]')!.click(),
  );
  await expect
    .poll(() => app.stored('floatSettings'))
    .toMatchObject({ pos: { x: 40, y: 50 }, alwaysOnTop: false, theater: false });
});
