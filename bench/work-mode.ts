// Opening, panning, zooming, dragging and taking back on a canvas with 2,000 cards and 3,000 connections.
import { startApp } from '../e2e/harness/app';
import type { wmNode } from '../src/shell/store/shared/records';
import { median, reportLimit } from './harness/report';
import { scriptPerPicture, trace } from './harness/trace';

/**
 * 2,000 cards in rows of 50 make 40 rows, a canvas of 14,400 by 7,680.
 */
const CARDS = 2000;
const ROW = 50;
const COLUMN_WIDTH = 288;
const ROW_HEIGHT = 192;

const nodes = Array.from({ length: CARDS }, (_, index): wmNode => {
  // Each card leads to the next one, and each with an odd index also to the one below: card 1 to
  // n2 and n51. The filter drops targets past the last card, which leaves 1999 + 975 = 2974
  // connections.
  const targets = [index + 1, ...(index % 2 ? [index + ROW] : [])].filter((target) => target < CARDS);
  const connections = targets.map((target) => ({ nodeId: `n${target}`, fromPort: 'right', toPort: 'left' }) as const);
  const place = { x: (index % ROW) * COLUMN_WIDTH, y: Math.floor(index / ROW) * ROW_HEIGHT, width: 220, height: 120 };
  const text = { type: 'text', title: `想法 ${index}`, content: '记下来再说。', collapsed: false } as const;
  return { id: `n${index}`, ...text, ...place, connections, createdAt: 1 };
});
const viewport = { x: -6000, y: -3500, zoom: 1 };
const project = { id: 'p', name: '很多想法', nodes, viewport, createdAt: 1, updatedAt: 1 };
const data = { workModeProjects: [project] };
const app = await startApp({ data, size: { width: 1400, height: 900 }, freeze: false });
const { page } = app;
await page.waitForSelector('#splash-screen', { state: 'hidden' });
// The page's script comes when the start is at rest.
await page.waitForFunction(() => document.querySelector('#wm-project-list')?.childElementCount);

/** From the press to the picture that shows the cards. */
const open = (): Promise<number> =>
  page.evaluate(async () => {
    const start = performance.now();
    window.Router?.navigateTo('workmode');
    // A card that is in the document but not displayed doesn't count yet.
    const isShown = (): boolean => !!document.querySelector('#wm-nodes .workmode-node')?.checkVisibility();
    // The body runs before the first check, so at least one frame passes even when the cards are
    // there at once.
    do await new Promise(requestAnimationFrame);
    while (!isShown());
    // What a frame has drawn is seen once the next one begins.
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
reportLimit({ name: '打开页面', value: await open(), unit: 'ms', goal: 100 });
// The opening's own movement must not fall into the measurements that follow.
await page.waitForFunction(() => !window.Motion?.isBusy);

type Act = 'pan' | 'zoom' | 'drag';
const MOVES = 60;
/** Longer than it takes until a change is on the disk. */
const SAVED_MS = 1000;

/**
 * There is a box only for something visible, so this has to come after open().
 */
const { x, y, width, height } = (await page.locator('#wm-canvas-viewport').boundingBox())!;
const middle = { x: x + width / 2, y: y + height / 2 };

/** On the card in the middle, wherever the canvas stands. */
async function cardInMiddle(): Promise<{ x: number; y: number }> {
  // Read anew for each drag, because panning and zooming change it. The first three numbers are
  // taken as left, top and zoom.
  const transform = await page.evaluate(() => document.getElementById('wm-canvas-world')!.style.transform);
  const [left, top, zoom] = transform.match(/-?[\d.]+/g)!.map(Number) as [number, number, number];
  // Finds the cell nearest to the middle and a point 40 inside its card: with at 700, start -6000,
  // zoom 1 and cell 288, 6700 / 288 rounds to 23, and 23 * 288 - 6000 + 40 = 664.
  const inCell = (at: number, start: number, cell: number): number =>
    Math.round((at - start) / zoom / cell) * cell * zoom + start + 40 * zoom;
  return { x: x + inCell(width / 2, left, COLUMN_WIDTH), y: y + inCell(height / 2, top, ROW_HEIGHT) };
}

async function act(kind: Act): Promise<void> {
  const start = kind === 'drag' ? await cardInMiddle() : middle;
  await page.mouse.move(start.x, start.y);
  if (kind === 'drag') await page.mouse.down();
  // Held during all of the wheel's turns, since Control is what tells zooming from panning.
  if (kind === 'zoom') await page.keyboard.down('Control');
  for (let move = 1; move <= MOVES; move++) {
    // 30 moves one way and 30 back, so panning and zooming end about where they began and the next
    // measurement finds a similar view.
    const way = move <= MOVES / 2 ? 1 : -1;
    // A drag doesn't turn back. It ends 240 pixels to the right, which leaves a step to undo.
    if (kind === 'drag') await page.mouse.move(start.x + move * 4, start.y);
    else await page.mouse.wheel(kind === 'pan' ? way * 25 : 0, way * (kind === 'pan' ? 15 : 20));
  }
  if (kind === 'drag') await page.mouse.up();
  if (kind === 'zoom') await page.keyboard.up('Control');
}

/** The script's time for each picture until all is saved, and the times from one picture to the next meanwhile. */
async function watch(kind: Act): Promise<{ scripts: number[]; pictures: number[] }> {
  let pictures: number[] = [];
  const events = await trace(page, async () => {
    // Not awaited here: the promise is fulfilled only after `acted`, which is sent once act() is
    // through. Awaiting it at this point would wait forever.
    const watching = page.evaluate(async () => {
      const times: number[] = [];
      const isOver = new Promise((over) => document.addEventListener('acted', over, { once: true }));
      let isActing = true;
      void isOver.then(() => {
        isActing = false;
      });
      // The frame callback gets the frame's time, and with it the promise is fulfilled.
      while (isActing) times.push(await new Promise(requestAnimationFrame));
      // From times to gaps: 0, 16, 33 becomes 16, 17. `index` counts in the shortened list and so
      // points at the time before.
      return times.slice(1).map((time, index) => time - times[index]!);
    });
    await act(kind);
    await page.evaluate(() => document.dispatchEvent(new Event('acted')));
    pictures = await watching;
    // Still inside the trace, so the script that saves the change counts, while the list of
    // pictures is closed already.
    await page.waitForTimeout(SAVED_MS);
  });
  return { scripts: scriptPerPicture(events), pictures };
}

// The steps add up, as the zoom stays from one scale to the next: seven clicks lead from 100% to
// 30%, two more to 10%.
for (const [scale, steps] of [
  ['100%', 0],
  ['30%', 7],
  ['10%', 2],
] as const) {
  for (let step = 0; step < steps; step++) await page.click('#wm-zoom-out');
  // Dragging has to be last. It leaves its card selected and its move as the latest step, and the
  // undo below needs both.
  for (const [kind, name] of [
    ['pan', '移动'],
    ['zoom', '缩放'],
    ['drag', '拖动节点'],
  ] as const) {
    const { scripts, pictures } = await watch(kind);
    // The worst frame counts for scripts, but the median for pictures, which one late frame
    // doesn't shift.
    reportLimit({ name: `${scale} ${name}，每帧脚本（最长）`, value: Math.max(...scripts), unit: 'ms', goal: 8 });
    reportLimit({ name: `${scale} ${name}，两帧之间`, value: median(pictures), unit: 'ms', goal: 20 });
  }
  /** From the key to the picture in which the card is back. */
  const undone = await page.evaluate(async () => {
    const card = document.querySelector<HTMLElement>('.workmode-node.selected')!;
    const { translate } = card.style;
    const start = performance.now();
    // Sent from inside the page, so the key and the time before it lie right beside each other.
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true }));
    // The loop ends once the card's place differs from the one it was dropped at. The frame after
    // it is the one in which that has been seen.
    while (card.style.translate === translate) await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
  reportLimit({ name: `${scale} 撤销一步`, value: undone, unit: 'ms', goal: 50 });
}
await app.remove();
