import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

test('characters on a page live while they are seen, follow the pointer and the stored look, and sleep when the page is hidden', async () => {
  const app = await startApp({
    data: { petAppearance: { body: 'cat', bodyColor: '#FFE0C0' } },
    size: { width: 1200, height: 800 },
  });
  const { page } = app;
  const shown = (): Promise<string | undefined> =>
    page.evaluate(() => document.querySelector('#here .lw-root')?.getAttribute('transform') ?? undefined);
  const fill = (): Promise<string | null | undefined> =>
    page.evaluate(() => document.querySelector('#here .lw-body path')?.getAttribute('fill'));
  const moves = async (): Promise<boolean> => {
    const before = await shown();
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
    return (await shown()) !== before;
  };

  await page.evaluate(() => {
    const stage = document.createElement('div');
    stage.id = 'here';
    stage.style.cssText = 'position:fixed;left:500px;top:300px;width:200px;height:200px;display:none';
    document.body.append(stage);
    window.LorwenAvatar?.createNamed('here', stage, { entrance: false });
  });
  expect(await fill()).toBe('#FFE0C0');
  expect(await moves()).toBe(false);
  await page.evaluate(() => document.getElementById('here')!.style.removeProperty('display'));
  await expect.poll(moves).toBe(true);

  const eyes = (): Promise<number> =>
    page.evaluate(() =>
      Number(
        /translate\(([-\d.]+)/.exec(document.querySelector('#here .lw-eye')?.getAttribute('transform') ?? '')?.[1],
      ),
    );
  await page.mouse.move(1190, 400);
  await expect.poll(eyes).toBeGreaterThan(2.5);
  await page.mouse.move(10, 400);
  await expect.poll(eyes).toBeLessThan(-2.5);

  await page.evaluate(() => window.Store?.save('petAppearance', { body: 'bear', bodyColor: '#C0FFEE' }));
  expect(await fill()).toBe('#C0FFEE');
  await expect.poll(moves).toBe(true);

  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { configurable: true, value: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });
  expect(await moves()).toBe(false);
  expect(app.errors).toEqual([]);
});
