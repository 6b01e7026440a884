// Panning, zooming and dragging on a canvas with 2,000 cards and 3,000 connections.
import { startApp } from '../e2e/harness/app';
import type { wmNode } from '../src/shell/store/shared/records';
import { median, reportLimit } from './harness/report';

const CARDS = 2000;
const ROW = 50;

const nodes = Array.from({ length: CARDS }, (_, index): wmNode => {
  const targets = [index + 1, ...(index % 2 ? [index + ROW] : [])].filter((target) => target < CARDS);
  const connections = targets.map((target) => ({ nodeId: `n${target}`, fromPort: 'right', toPort: 'left' }) as const);
  const place = { x: (index % ROW) * 288, y: Math.floor(index / ROW) * 192, width: 220, height: 120 };
  const text = { type: 'text', title: `想法 ${index}`, content: '记下来再说。', collapsed: false } as const;
  return { id: `n${index}`, ...text, ...place, connections, createdAt: 1 };
});
const viewport = { x: -6000, y: -3500, zoom: 1 };
const project = { id: 'p', name: '很多想法', nodes, viewport, createdAt: 1, updatedAt: 1 };
const app = await startApp({ data: { workModeProjects: [project] }, size: { width: 1400, height: 900 } });
const { page } = app;
await page.waitForSelector('#splash-screen', { state: 'hidden' });
await page.evaluate(() => window.Router?.navigateTo('workmode'));
await page.waitForSelector('.workmode-node');
await page.waitForFunction(() => !window.Motion?.isBusy);

type Act = 'pan' | 'zoom' | 'drag';

/** Of 60 frames: what scripts took in each, and the time from one picture to the next. */
const frames = (act: Act): Promise<{ scripts: number[]; pictures: number[] }> =>
  page.evaluate(async (act) => {
    const canvas = document.getElementById('wm-canvas-viewport')!;
    const { left, top, width, height } = canvas.getBoundingClientRect();
    const plainFrame = window.requestAnimationFrame.bind(window);
    let script = 0;
    const timed = (run: () => void): void => {
      const start = performance.now();
      run();
      script += performance.now() - start;
    };
    window.requestAnimationFrame = (draw) => plainFrame((time) => timed(() => draw(time)));
    const point = (type: string, shift: number): void => {
      const [clientX, clientY] = [left + width / 2 + shift, top + height / 2];
      const target = type === 'pointerdown' ? document.elementFromPoint(clientX, clientY)! : document;
      target.dispatchEvent(new PointerEvent(type, { clientX, clientY, bubbles: true, pointerType: 'mouse' }));
    };
    const scripts: number[] = [];
    const pictures: number[] = [];
    let last = performance.now();
    for (let frame = 0; frame < 60; frame++) {
      const way = frame < 30 ? 1 : -1;
      script = 0;
      timed(() => {
        if (act === 'drag') point(frame === 0 ? 'pointerdown' : frame === 59 ? 'pointerup' : 'pointermove', frame * 4);
        else {
          const turn = act === 'pan' ? { deltaX: way * 25, deltaY: way * 15 } : { deltaY: way * 20, ctrlKey: true };
          const at = { clientX: left + width / 2, clientY: top + height / 2, cancelable: true };
          canvas.dispatchEvent(new WheelEvent('wheel', { ...turn, ...at }));
        }
      });
      await new Promise(plainFrame);
      scripts.push(script);
      pictures.push(performance.now() - last);
      last = performance.now();
    }
    window.requestAnimationFrame = plainFrame;
    return { scripts, pictures };
  }, act);

for (const [scale, steps] of [
  ['100%', 0],
  ['30%', 7],
  ['10%', 2],
] as const) {
  for (let step = 0; step < steps; step++) await page.click('#wm-zoom-out');
  for (const [act, name] of [
    ['pan', '移动'],
    ['zoom', '缩放'],
    ['drag', '拖动节点'],
  ] as const) {
    const { scripts, pictures } = await frames(act);
    reportLimit({ name: `${scale} ${name}，每帧脚本（最长）`, value: Math.max(...scripts), unit: 'ms', goal: 8 });
    reportLimit({ name: `${scale} ${name}，两帧之间`, value: median(pictures), unit: 'ms', goal: 20 });
  }
}
await app.quit();
await app.remove();
