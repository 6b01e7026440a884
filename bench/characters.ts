// Eight characters at once on one page, first at rest, then celebrating: the script time of each frame. A hidden page
// must take none.
import { startApp } from '../e2e/harness/app';
import { median, reportLimit } from './harness/report';

const CHARACTERS = 8;
const WATCH_MS = 4000;

const { page, remove } = await startApp({ size: { width: 1200, height: 800 } });

// Has to run before the characters are made, so that the frames they ask for go through the
// wrapper.
await page.evaluate((count) => {
  const request = window.requestAnimationFrame.bind(window);
  const frames = new Map<number, number>();
  window.requestAnimationFrame = (callback) =>
    request((now) => {
      const start = performance.now();
      callback(now);
      // Callbacks of one frame get the same `now`, so their times add up under one key: eight
      // callbacks of 0.1 ms give one entry of 0.8.
      frames.set(now, (frames.get(now) ?? 0) + performance.now() - start);
    });
  Object.assign(window, { frames });
  for (let i = 0; i < count; i++) {
    const stage = document.createElement('div');
    // Four in a row: number 5 stands at left 290, top 400.
    stage.style.cssText = `position:fixed;width:280px;height:280px;left:${(i % 4) * 290}px;top:${i < 4 ? 60 : 400}px`;
    document.body.append(stage);
    window.LorwenAvatar?.createNamed(`bench-${i}`, stage);
  }
}, CHARACTERS);

/** Script milliseconds of each frame that a while brings. */
const watch = (): Promise<number[]> =>
  page.evaluate(async (ms) => {
    const { frames } = window as unknown as { frames: Map<number, number> };
    frames.clear();
    await new Promise((done) => setTimeout(done, ms));
    return [...frames.values()];
  }, WATCH_MS);

// The result is dropped, so that loading and first drawing don't count as rest.
await watch();
reportLimit({ name: '八个形象静立时每帧脚本用时', value: median(await watch()), unit: 'ms', goal: 2 });

await page.evaluate((count) => {
  for (let i = 0; i < count; i++) window.LorwenAvatar?.celebrate(`bench-${i}`);
}, CHARACTERS);
reportLimit({ name: '八个形象一起庆祝时每帧脚本用时', value: median(await watch()), unit: 'ms', goal: 2 });

await page.evaluate(() => {
  // An own property hides the one that `document` inherits. It must be set before the event, whose
  // listeners read it.
  Object.defineProperty(document, 'hidden', { configurable: true, value: true });
  document.dispatchEvent(new Event('visibilitychange'));
});
// Counts frames instead of timing them, since even a cheap one is too many here.
reportLimit({ name: '页面隐藏时还在运行的帧', value: (await watch()).length, unit: '', goal: 0 });
await remove();
