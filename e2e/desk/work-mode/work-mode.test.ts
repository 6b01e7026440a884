/*
 * Works on the canvas as a user does, with mouse, keyboard, touch and the file chooser. Each test
 * opens its own canvas with openCanvas and usually compares the cards that nodes reads with the
 * expected ones. Where the drawing itself matters, it measures boxes in the window. Calls to the
 * system, such as opening a file or asking where to save, are replaced on main.host before the
 * press that leads to them.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { FileChooser, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { wmNode, wmProject } from '../../../src/shell/store/shared/records';
import { card, node, nodes, openCanvas, project, stored } from '../../harness/canvas';

/**
 * Takes the element by its middle. The way has two moves, so that the page sees a drag under way
 * before the pointer arrives, and the distance is counted in pixels of the window, not of the
 * canvas.
 */
async function drag(page: Page, from: string, by: { x: number; y: number }): Promise<void> {
  const box = (await page.locator(from).boundingBox())!;
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + by.x / 2, y + by.y / 2);
  await page.mouse.move(x + by.x, y + by.y);
  await page.mouse.up();
}

test('thoughts are written on an empty canvas, and taken back step by step', async () => {
  const { page } = await openCanvas();
  // There is no project yet. The double click makes one along with the card, under the name
  // checked below.
  await page.mouse.dblclick(700, 400);
  await page.keyboard.type('周末去哪');
  await page.keyboard.press('Enter');
  await page.locator('.wm-node-empty').dblclick();
  await page.keyboard.type('爬山');
  // Shift+Enter begins a new line, while Enter alone would end the text.
  await page.keyboard.press('Shift+Enter');
  await page.keyboard.type('看海');
  // A press on the empty canvas ends the text and saves it.
  await page.mouse.click(400, 600);
  expect(await nodes(page)).toMatchObject([{ title: '周末去哪', content: '爬山\n看海' }]);
  expect((await stored(page))[0]?.name).toBe('新项目');
  const texts: unknown[] = [];
  // There are three steps to take back: the content, the title and the card itself. After the
  // second one the card has its first name, 新文本节点, and after the third the canvas is empty.
  for (let steps = 0; steps < 3; steps++) {
    await page.keyboard.press('Control+z');
    texts.push((await nodes(page)).map(({ title, content }) => title + content));
  }
  expect(texts).toEqual([['周末去哪'], ['新文本节点'], []]);
  // Nothing changes unseen, under a dialog.
  await page.evaluate(() => window._animOpen?.(document.getElementById('help-modal')!));
  await page.keyboard.press('Control+Shift+z');
  await page.keyboard.press('Escape');
  await page.waitForSelector('#help-modal', { state: 'hidden' });
  expect(await nodes(page)).toEqual([]);
  await page.keyboard.press('Control+Shift+z');
  await page.waitForSelector('.workmode-node');
});

test('one Ctrl+Z too many neither restores old records nor takes the steps forward along', async () => {
  const task = { id: 'task_1_1', text: '洗车' };
  // The bin holds one task. An undo that finds no step of the canvas could restore it, and the
  // test tells when it may.
  const { page, told } = await openCanvas([project('甲', []), project('乙', [])], {
    data: { trash: [{ id: 'trash_1', type: 'task', item: task, label: '洗车', deletedAt: Date.now() }] } as never,
  });
  const tasks = () => page.evaluate(() => window.Store!.load('tasks', []).length);
  await page.evaluate(() => {
    // A mark on the window that a reload would wipe out. The last check finds it still there.
    Object.assign(window, { isSamePage: true });
    for (const title of ['一', '二']) window.WM!.addNode('甲', 'text', title);
  });
  // Two cards were added, so the third press has nothing left to undo. It must give a notice and
  // leave the task in the bin.
  for (const _ of [1, 2, 3]) await page.keyboard.press('Control+z');
  await told('没有可撤销的操作');
  expect([await tasks(), (await nodes(page)).length]).toEqual([0, 0]);
  // The same the other way: two steps forward and a notice. That both cards return shows that the
  // press too many has thrown no step away.
  for (const _ of [1, 2, 3]) await page.keyboard.press('Control+Shift+z');
  await told('没有可重做的操作');
  expect((await nodes(page)).map(({ title }) => title)).toEqual(['一', '二']);
  expect(await tasks()).toBe(0);

  // The newest step is another project's: the bin is next, and the page stays.
  await page.click('#wm-project-list >> text=乙');
  await page.keyboard.press('Control+z');
  await expect.poll(tasks).toBe(1);
  await told('已恢复');
  await page.click('#wm-project-list >> text=甲');
  // The step of 甲 was kept while 乙 was shown, and now takes back 二.
  await page.keyboard.press('Control+z');
  expect((await nodes(page)).map(({ title }) => title)).toEqual(['一']);
  expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true);
});

test('a new card never stands there without a name, and a text is written on where it was pressed', async () => {
  const { page } = await openCanvas([project('p', [node('a', 200, 96, { content: '周末去爬山' })])]);
  const titles = async (): Promise<string[]> => (await nodes(page)).map(({ title }) => title);
  await page.mouse.dblclick(800, 600);
  // The title of a new card is being written. Emptying it and pressing Enter gives the card its
  // first name again.
  await page.keyboard.press('Delete');
  await page.keyboard.press('Enter');
  expect(await titles()).toEqual(['a', '新文本节点']);
  // Somebody who takes away a name that was there means it.
  await page.locator(`${card('a')} .wm-node-title`).dblclick();
  // The name is a single letter, so one press leaves it empty.
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Enter');
  expect(await titles()).toEqual(['', '新文本节点']);

  const text = (await page.locator(`${card('a')} .wm-node-text`).boundingBox())!;
  // A point near the upper left corner of the text, so the cursor stands before the first
  // character and the typed words come in front.
  await page.mouse.dblclick(text.x + 13, text.y + 12);
  await page.keyboard.type('这个');
  await page.keyboard.press('Enter');
  expect((await nodes(page))[0]?.content).toBe('这个周末去爬山');
});

test('cards are dragged onto the grid, joined, cut apart and deleted', async () => {
  const { page } = await openCanvas([project('p', [node('a', 200, 96), node('b', 480, 360)])]);
  // The grid has steps of 24. 200 and 5 make 205, which is nearer to 216 than to 192, while 96 is
  // on the grid already.
  await drag(page, `${card('a')} .wm-node-type`, { x: 5, y: 0 });
  expect((await nodes(page))[0]).toMatchObject({ x: 216, y: 96 });

  const bottom = (await page.locator(`${card('a')} [data-port="bottom"]`).boundingBox())!;
  const top = (await page.locator(`${card('b')} [data-port="top"]`).boundingBox())!;
  // Ends 20 pixels beside the upper port of the other card and 10 above it: a line let go close to
  // a port still joins it.
  await drag(page, `${card('a')} [data-port="bottom"]`, { x: top.x - bottom.x + 20, y: top.y - bottom.y - 10 });
  expect((await nodes(page))[0]?.connections).toEqual([{ nodeId: 'b', fromPort: 'bottom', toPort: 'top' }]);

  // Waits for the line to be in the page, not to be visible, since this wide area for the pointer
  // need not show anything.
  await page.waitForSelector('.line-hitarea', { state: 'attached' });
  // Halfway between the two ports. The boxes give upper left corners, and 11 pixels lead from
  // there towards the middle of the ports.
  const [x, y] = [(bottom.x + top.x) / 2 + 11, (bottom.y + top.y) / 2 + 11];
  // Twice in a row means the line alone, not what lies below it.
  await page.mouse.dblclick(x, y, { delay: 30 });
  expect(await nodes(page)).toMatchObject([{ connections: [] }, { id: 'b' }]);
  // Brings the line back, so that the deletion of b has to take it along: a is left without
  // connections.
  await page.keyboard.press('Control+z');
  await page.locator(`${card('b')} .wm-node-type`).click();
  await page.keyboard.press('Delete');
  expect(await nodes(page)).toMatchObject([{ id: 'a', connections: [] }]);
  // The button takes back the deletion as one step, the card together with the line that led to
  // it.
  await page.click('#wm-undo-toast button');
  expect(await nodes(page)).toMatchObject([{ connections: [{ nodeId: 'b' }] }, { id: 'b' }]);

  // The button would take back the drag.
  await page.locator(`${card('b')} .wm-node-type`).click();
  await page.keyboard.press('Delete');
  await page.waitForSelector('#wm-undo-toast');
  await drag(page, `${card('a')} .wm-node-type`, { x: 48, y: 0 });
  expect(await page.locator('#wm-undo-toast').count()).toBe(0);
  // Nor does a menu that closes let the second click through.
  await page.mouse.click(900, 600, { button: 'right' });
  // The first click closes the menu and the second falls on the canvas, where a double click would
  // make a card. There must still be just one.
  await page.locator('#wm-context-menu >> text=适应视图').dblclick({ delay: 30 });
  expect(await nodes(page)).toHaveLength(1);
});

test('no line is cut and no button pressed by whoever means something else', async () => {
  const connections = [{ nodeId: 'b', fromPort: 'bottom', toPort: 'top' } as const];
  const file = node('c', 600, 96, { type: 'file', content: '/gone/计划.txt' });
  const { page, main, heard } = await openCanvas([
    project('p', [node('a', 200, 96, { connections }), node('b', 200, 480), file]),
  ]);
  // This drag begins on the line and moves away before the button is let go, so it is no click and
  // must not cut.
  const line = (await page.locator('.line-hitarea').boundingBox())!;
  await page.mouse.move(line.x + line.width / 2, line.y + line.height / 2);
  await page.mouse.down();
  await page.mouse.move(line.x + 60, line.y + 60);
  await page.mouse.move(line.x + 120, line.y + 80);
  await page.mouse.up();
  // A click that ends a text or closes a menu does just that.
  const pressLine = async (): Promise<void> => {
    // Measured for each press, because the drag above may have moved the line.
    const { x, y, width, height } = (await page.locator('.line-hitarea').boundingBox())!;
    await page.mouse.click(x + width / 2, y + height / 2);
  };
  // While the title is being written, the press on the line ends the writing and does nothing
  // else. After that the same is tried with an open menu.
  await page.locator(`${card('b')} .wm-node-title`).dblclick();
  await pressLine();
  await page.click('#wm-more');
  await pressLine();
  await page.waitForSelector('#wm-tb-menu', { state: 'hidden' });
  expect((await nodes(page))[0]?.connections).toEqual(connections);

  const opened: string[] = [];
  // Notes each path instead of opening it. The new length as a string serves as the answer, and
  // the test expects no call.
  main.host.system.openPath = async (path) => opened.push(path).toString();
  const row = (await page.locator('[data-open]').boundingBox())!;
  // The card is taken by the button that opens its file. After 48 pixels this is a drag, and
  // letting go must not press the button.
  await page.mouse.move(row.x + 20, row.y + 10);
  await page.mouse.down();
  await page.mouse.move(row.x + 68, row.y + 10);
  // The canvas moves on below the card, which stays in hand.
  await page.mouse.wheel(0, 240);
  // A precision of -1.5 allows a difference of just under 16 pixels, half of 10 to the power of
  // 1.5. The card may be off by its way to the grid, but not by the 240 of the wheel.
  await expect.poll(async () => (await page.locator('[data-open]').boundingBox())!.y).toBeCloseTo(row.y, -1.5);
  await page.mouse.up();
  // 600 and 48 make 648. The canvas moved by 240 under the held card, so 96 became 336 although
  // the pointer stayed at its height.
  expect((await nodes(page))[2]).toMatchObject({ x: 648, y: 336 });
  await heard();
  expect(opened).toEqual([]);
  expect(await page.locator('.toast').count()).toBe(0);
});

test('the canvas is moved and scaled, and each project keeps its own view', async () => {
  const { page, main } = await openCanvas([project('旅行', [node('a', 0, 0)]), project('读书', [])]);
  await page.mouse.move(700, 400);
  // With Ctrl held down the wheel scales the canvas instead of moving it.
  await page.keyboard.down('Control');
  await page.mouse.wheel(0, -500);
  await page.waitForSelector('#wm-zoom-display >> text=130%');
  await page.keyboard.up('Control');
  await page.click('.wm-project-item >> text=读书');
  expect(await page.textContent('#wm-zoom-display')).toBe('100%');
  // Drawn with the next frame.
  await page.waitForSelector('#wm-empty-hint');
  await page.click('.wm-project-item >> text=旅行');
  // The view of 旅行 has outlasted the visit to the other project, which was shown at 100%.
  expect(await page.textContent('#wm-zoom-display')).toBe('130%');

  // While a task runs, these keys reload no page; here they show all cards.
  main.life.tasks.begin();
  await page.keyboard.press('Control+r');
  await page.waitForSelector('#wm-zoom-display >> text=150%');
  const touchpad = await page.context().newCDPSession(page);
  const pinch = { x: 700, y: 400, scaleFactor: 0.5, gestureSourceType: 'mouse' } as const;
  // Half of the 150% reached before is 75%.
  await touchpad.send('Input.synthesizePinchGesture', pinch);
  await page.waitForSelector('#wm-zoom-display >> text=75%');

  await page.click('.wm-project-item >> text=旅行', { button: 'right' });
  await page.click('#wm-project-ctx-menu >> text=删除');
  await page.click('#confirm-ok');
  await page.waitForSelector('text=项目已移入回收站');
  expect((await stored(page)).map(({ name }) => name)).toEqual(['读书']);
});

test('a card shows a picture from the disk, small and large', async () => {
  const connections = [{ nodeId: 'a', fromPort: 'left', toPort: 'right' } as const];
  const cards = [node('a', 200, 96, { type: 'image' }), node('b', 600, 96, { connections })];
  const { page, userData, told } = await openCanvas([project('p', cards)]);
  const choose = async (file: Parameters<FileChooser['setFiles']>[0], press: () => Promise<unknown>): Promise<void> => {
    // The wait begins before the press, so that a chooser that opens at once isn't missed.
    const chosen = page.waitForEvent('filechooser');
    await press();
    await (await chosen).setFiles(file);
  };
  // Only the first 20,000 bytes: the file begins like a picture but can't be drawn to its end.
  const half = readFileSync('assets/icon.png').subarray(0, 20_000);
  await choose({ name: 'half.png', mimeType: 'image/png', buffer: half }, () => page.click('.wm-upload'));
  await told('图片打不开');
  // A picture that can't be opened must leave nothing on the disk, not even the folder.
  expect(existsSync(join(userData, 'workmode-assets'))).toBe(false);
  await choose('assets/icon.png', () => page.click('.wm-upload'));
  const picture = page.locator('.wm-node-image');
  // The width stays 0 until the browser has really read the picture, so the element alone proves
  // nothing.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
  // The card has grown, and its line still ends in the middle of its side.
  const port = (await page.locator(`${card('a')} [data-port="right"]`).boundingBox())!;
  // The last point of the path is in the drawing's own coordinates. The matrix turns it into those
  // of the window, where it can be compared with the box of the port.
  const lineEnd = (): Promise<number> =>
    page.locator('.wm-line').evaluate((line: SVGPathElement) => {
      const end = line.getPointAtLength(line.getTotalLength());
      return end.matrixTransform(line.getScreenCTM()!).y;
    });
  // Within half a pixel. The line is polled because it may be drawn again a moment after the card
  // has grown.
  await expect.poll(lineEnd).toBeCloseTo(port.y + port.height / 2, 0);
  const [content] = (await nodes(page)).map((stored) => stored.content);
  // There is exactly one file, and the card names it: the broken picture before has left none.
  expect(readdirSync(join(userData, 'workmode-assets')).map((name) => `wmasset://${name}`)).toEqual([content]);
  await picture.dblclick();
  await page.waitForSelector('#wm-picture img');
  await page.keyboard.press('Escape');
  await page.waitForSelector('#wm-picture', { state: 'detached' });

  // The store takes no drawings; they stand in the card itself, which takes their shape.
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="500"><rect width="9" height="9"/></svg>';
  const file = { name: 'plan.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) };
  await choose(file, async () => {
    await picture.click({ button: 'right' });
    await page.click('#wm-context-menu >> text=更换图片');
  });
  // The drawing is 1000 by 500 and the card 220 wide, so it must be 110 high.
  await expect.poll(() => picture.evaluate(({ offsetHeight }: HTMLElement) => offsetHeight)).toBe(110);
  expect((await nodes(page))[0]?.content).toMatch(/^data:image\/svg/);

  // Neither tells by itself, or to the browser, that it is a picture.
  const nameless = { name: '照片', mimeType: '', buffer: readFileSync('assets/icon.png') };
  // The first has the bytes of a PNG file but neither an ending nor a type, and must be known by
  // its content. The second is stored as a JPEG picture.
  for (const [other, ending] of [
    [nameless, 'png'],
    ['e2e/harness/photo.heic', 'jpg'],
  ] as const) {
    await choose(other, async () => {
      await picture.click({ button: 'right' });
      await page.click('#wm-context-menu >> text=更换图片');
    });
    await expect.poll(async () => (await nodes(page))[0]?.content).toMatch(new RegExp(`^wmasset://.*${ending}$`));
  }

  // Its file is gone: the card asks for another one, also by a double click.
  await page.evaluate((lost) => window.WM!.updateNode(null, 'a', { content: lost }), `wmasset://${'0'.repeat(64)}.png`);
  await page.waitForSelector('.wm-upload >> text=换一张');
  // The card has no picture to enlarge, so the double click opens the chooser instead.
  await choose('assets/icon.png', () => page.locator(`${card('a')} .wm-node-type`).dblclick());
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
});

test('a double click opens a file once, and says why where it cannot', async () => {
  const { page, main, told } = await openCanvas([
    project('p', [node('a', 200, 96, { type: 'file', content: '/gone/计划.txt' }), node('b', 480, 96)]),
  ]);
  const opened: string[] = [];
  // Notes the path and answers with an empty string, which the app takes as success. The failure
  // told below must therefore come from elsewhere.
  main.host.system.openPath = async (path) => {
    opened.push(path);
    return '';
  };
  await page.locator(`${card('a')} .wm-node-type`).dblclick();
  await told('打开失败');
  const file = join(main.userData, 'plan.txt');
  writeFileSync(file, '');
  // With null as the project, updateNode changes a card of the shown one. An id that belongs to no
  // project must change nothing, so b keeps its title.
  await page.evaluate((path) => {
    window.WM!.updateNode(null, 'a', { files: [{ path, name: 'plan.txt' }] });
    window.WM!.updateNode('gone', 'b', { title: 'no' });
  }, file);
  await page.locator('.wm-node-files button').dblclick();
  // A double click is two presses, but there is one entry. The missing file isn't in the list
  // either: for it, openPath was never called.
  await expect.poll(() => opened).toEqual([file]);
  expect((await nodes(page))[1]?.title).toBe('b');
});

test('old pictures move out of their cards into files, and files that nobody names go', async () => {
  // A picture written into the card itself as a data URL, which the app has to turn into a file
  // when it loads the project.
  const content = `data:image/png;base64,${readFileSync('assets/icon.png').toString('base64')}`;
  const { page, userData } = await openCanvas([project('p', [node('a', 200, 96, { type: 'image', content })])]);
  const folder = join(userData, 'workmode-assets');
  await expect.poll(async () => (await nodes(page))[0]?.content).toMatch(/^wmasset:/);
  // Written after the first picture has moved, since the folder exists by then. No card names this
  // file, so it must disappear while the other one stays.
  writeFileSync(join(folder, `${'0'.repeat(64)}.png`), '');
  await expect
    .poll(() => readdirSync(folder).map((name) => `wmasset://${name}`))
    .toEqual([(await nodes(page))[0]?.content]);
});

test('hundreds of cards in view can be pressed, dragged and written on like a few', async () => {
  // 20 columns and 20 rows, 240 apart across and 144 down. At a zoom of 0.2 the columns take 960
  // pixels of the window.
  const many = Array.from({ length: 400 }, (_, index) =>
    node(`n${index}`, (index % 20) * 240, Math.floor(index / 20) * 144, { height: 100 }),
  );
  const { page } = await openCanvas([{ ...project('p', many), viewport: { x: 0, y: 0, zoom: 0.2 } }]);
  await page.waitForSelector('#wm-plain:not([hidden])');
  // No card is an element of its own here, so the test can't find one by a selector and has to
  // work out where to press.
  expect(await page.locator('.workmode-node').count()).toBe(0);
  const canvas = (await page.locator('#wm-canvas-viewport').boundingBox())!;
  // The card in column 5 and row 10, number 10 × 20 + 5 = 205. The point lies 100 and 50 inside
  // it, which at a zoom of 0.2 is 260 and 298 pixels from the corner of the canvas.
  const [x, y] = [canvas.x + (5 * 240 + 100) * 0.2, canvas.y + (10 * 144 + 50) * 0.2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // 48 pixels of the window are 240 on the canvas at this zoom, a whole number of grid steps.
  await page.mouse.move(x + 48, y);
  await page.mouse.up();
  expect((await nodes(page))[205]).toMatchObject({ x: 5 * 240 + 240, y: 10 * 144 });
  // The dragged card is still selected, so it is the one that goes.
  await page.keyboard.press('Delete');
  expect(await nodes(page)).toHaveLength(399);
});

test('a picture of the canvas has the whole text of cards that nobody has scrolled to', async () => {
  // Enough cards that the last one lies far below the window, with a text whose full height is
  // known only once it is laid out.
  const many = Array.from({ length: 210 }, (_, index) => node(`n${index}`, 0, index * 20));
  const far = node('far', 0, 5000, { content: '写了很多行\n'.repeat(100) });
  const { page, main, told } = await openCanvas([project('p', [...many, far])]);
  const path = join(main.userData, 'canvas.png');
  // Answers the question where to save, so that no dialog of the system opens.
  main.host.dialog.save = async () => path;
  await page.click('#wm-more');
  await page.click('#wm-tb-menu >> text=导出 PNG 图片');
  await told('已导出');
  // Its sides stand in the head of a PNG file. A card is 220 wide, with 40 beside it, and 100 lines are 2000 high.
  const head = readFileSync(path);
  // The picture should be 220 and twice 40 wide, which is 300, so its real width gives the scale.
  // The last card begins at 5000 and its text takes 2000: a height above 7000 means that nothing
  // of it was cut off.
  const scale = head.readUInt32BE(16) / 300;
  expect(head.readUInt32BE(20) / scale).toBeGreaterThan(7000);
});

test('thoughts are written one after the other without the mouse, and found again', async () => {
  const { page } = await openCanvas();
  for (const thought of ['爬山', '看海', '读书', '做饭']) {
    // One round for each thought: a new card, its title, Enter to end it, Enter again to begin the
    // text, and Enter to end that.
    await page.keyboard.press('Control+n');
    await page.keyboard.type(thought);
    await page.keyboard.press('Enter');
    await page.keyboard.press('Enter');
    await page.keyboard.type(`${thought}的理由`);
    await page.keyboard.press('Enter');
  }
  const written = await nodes(page);
  expect(written.map(({ title, content }) => `${title}：${content}`)).toContain('做饭：做饭的理由');
  // A child that comes below the edge brings the view along.
  await page.click('.selected .wm-node-type', { button: 'right' });
  await page.click('#wm-context-menu >> text=添加子节点');
  const child = (await page.locator('.workmode-node', { hasText: '新节点' }).boundingBox())!;
  // The window is 800 high. The new card must lie inside it with its lower edge, though its parent
  // was the last of the column.
  expect(child.y + child.height).toBeLessThan(800);
  const [{ x, y }] = written as [wmNode];
  // Each card stands 144 below the one before, six grid steps, and none is moved sideways.
  expect(written.map((one) => [one.x - x, one.y - y])).toEqual([0, 144, 288, 432].map((below) => [0, below]));

  await page.keyboard.press('Control+f');
  const pinyin = await page.context().newCDPSession(page);
  // Letters that are still being composed into Chinese are no search yet, so no card may be
  // dimmed. insertText then ends the composition with the finished word.
  await pinyin.send('Input.imeSetComposition', { text: 'li you', selectionStart: 6, selectionEnd: 6 });
  expect(await page.locator('.wm-search-dim').count()).toBe(0);
  await pinyin.send('Input.insertText', { text: '理由' });
  const found: (string | null)[] = [];
  // Four cards match, so the fifth press shows that the search begins again at the first.
  for (let hit = 0; hit < 5; hit++) {
    const last = await page.textContent('.selected h3');
    await page.keyboard.press('Enter');
    // Waits until another card is selected, or a slow step would put the same title into the list
    // twice.
    await page.waitForFunction((title) => document.querySelector('.selected h3')?.textContent !== title, last);
    found.push(await page.textContent('.selected h3'));
  }
  expect(found).toEqual(['爬山', '看海', '读书', '做饭', '爬山']);
});

test('the canvas follows the keys to cards outside the window', async () => {
  // The second card lies to the right and below the small window, the third to the left and above,
  // and higher than the window with its 60 lines.
  const cards = [node('a', 100, 100), node('b', 1500, 900), node('c', -500, -600, { content: '很长\n'.repeat(60) })];
  const { page } = await openCanvas([project('p', cards)]);
  await page.setViewportSize({ width: 960, height: 540 });
  await page
    .locator(`${card('a')} button`)
    .first()
    .focus();
  for (const id of ['a', 'b', 'c']) {
    for (const act of ['collapse', 'menu']) {
      // The focus must be one that the browser shows, as it does for keys, and must arrive at the
      // two buttons of each card in this order.
      const button = page.locator(`${card(id)} [data-act="${act}"]:focus-visible`);
      await button.waitFor();
      // Nothing lies over it, and it is in the window.
      const isSeen = await button.evaluate((element) => {
        const { x, y, width, height } = element.getBoundingClientRect();
        // elementFromPoint gives the topmost element at the middle of the button, or null outside
        // the window. Both a cover and a place out of view thus make this false.
        return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
      });
      expect([id, act, isSeen]).toEqual([id, act, true]);
      await page.keyboard.press('Tab');
    }
  }
});

test('of a text that is being typed, all but the last second is on the disk', async () => {
  const { page, stored } = await openCanvas([project('p', [node('a', 200, 96)])], {
    fakeTimers: true,
    now: new Date(2026, 5, 1),
  });
  // Reads the data on the disk, not what the page has in its memory.
  const onDisk = (): string => (stored('workModeProjects') as wmProject[])[0]!.nodes[0]!.content;
  await page.locator('.wm-node-empty').dblclick();
  // From here the page's time stands still and moves only with runFor, so a save can't come from
  // seconds that pass during the test.
  await page.clock.pauseAt(new Date(2026, 5, 1, 1));
  for (const text of ['没有停下来，', '一直写着，', '写了很久。']) {
    await page.keyboard.type(text);
    const typed = await page.inputValue('textarea.wm-editing');
    // The editor stays open throughout. One second after each piece, the disk must have the text
    // typed so far, although nobody has pressed Enter.
    await page.clock.runFor(1000);
    await expect.poll(onDisk).toBe(typed);
  }
});

test('a text that the disk refused is there again, and takes no key from the dialog that opened meanwhile', async () => {
  const { page, without, told } = await openCanvas([project('p', [node('a', 200, 96)])]);
  await without('workModeProjects', async () => {
    await page.locator(`${card('a')} .wm-node-title`).dblclick();
    await page.keyboard.type('计划');
    // Opens the dialog for a new project and ends the title at the same time, and that is the
    // write which is refused.
    await page.click('#wm-new-project');
    await told('数据保存到磁盘失败');
  });
  await page.waitForSelector('input.wm-editing');
  // The editor is back on the card while the dialog is open. The keys must go to the dialog: the
  // title still reads a计划, without 读书.
  await page.keyboard.type('读书');
  expect(await page.inputValue('input.wm-editing')).toBe('a计划');
  expect(await page.inputValue('#prompt-modal input')).toContain('读书');
});

test('all that was typed while the disk refused it is there once it has room', async () => {
  const { page, without } = await openCanvas([project('p', [node('a', 200, 96)])]);
  // A place without cards, where a press does no more than end the text.
  const leave = () => page.mouse.click(1150, 750);
  // The first two make new cards by a double click on the empty canvas. The other two write on the
  // title and the text of the card that is there.
  const texts: [text: string, open: () => Promise<void>][] = [
    ['爬山', () => page.mouse.dblclick(800, 300)],
    ['看海', () => page.mouse.dblclick(800, 600)],
    ['计划', () => page.locator(`${card('a')} .wm-node-title`).dblclick()],
    ['理由', () => page.locator(`${card('a')} .wm-node-text`).dblclick()],
  ];
  await without('workModeProjects', async () => {
    for (const [text, open] of texts) {
      await open();
      await page.keyboard.type(text);
      await leave();
      // An editor must be open again after each refusal, since the text would otherwise be lost
      // from sight.
      await page.waitForSelector('.wm-editing');
    }
  });
  // Several texts may be waiting, so each poll first ends the editor that is open and then reads
  // the cards again, until all have been saved. Sorting makes the order of the cards irrelevant.
  const written = async (): Promise<string[]> => {
    await leave();
    return (await nodes(page)).map(({ title, content }) => title + content).sort();
  };
  await expect.poll(written).toEqual(['a计划理由', '爬山', '看海']);
});

test('fingers move the canvas, scale it, carry cards and open their menus', async () => {
  const { page } = await openCanvas([project('p', [node('a', 240, 96)])]);
  const browser = await page.context().newCDPSession(page);
  await browser.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  // The page is loaded again so that it starts with touch already switched on.
  await page.reload();
  await page.waitForSelector(card('a'));
  /** Each step says where the fingers are. */
  const touch = async (...steps: [x: number, y: number][][]): Promise<void> => {
    for (const [index, fingers] of steps.entries()) {
      // The place in the list is the id of the finger. A test has to name the fingers in the same
      // order in each step, or the browser would see them change places.
      const touchPoints = fingers.map(([x, y], id) => ({ x, y, id }));
      await browser.send('Input.dispatchTouchEvent', { type: index ? 'touchMove' : 'touchStart', touchPoints });
    }
    // The end has no points, which lifts all fingers at once.
    await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  };
  const boxOf = async (selector: string) => (await page.locator(selector).boundingBox())!;
  const more = await boxOf(`${card('a')} [data-act="menu"]`);
  await touch([[more.x + 9, more.y + 9]]);
  await page.click('#wm-node-menu >> text=折叠节点');
  await page.waitForSelector(`${card('a')}.wm-node-collapsed`);

  const before = await boxOf(card('a'));
  // One finger on the empty canvas goes 100 to the right and 50 down, and the card must move by
  // the same in the window.
  await touch([[600, 600]], [[640, 620]], [[700, 650]]);
  await expect.poll(() => boxOf(card('a'))).toMatchObject({ x: before.x + 100, y: before.y + 50 });

  const title = await boxOf(`${card('a')} .wm-node-title`);
  const [x, y] = [title.x + 10, title.y + 10];
  // On a card the finger carries it instead: 240 and 48 make 288, 96 and 48 make 144, both on the
  // grid.
  await touch([[x, y]], [[x + 20, y]], [[x + 48, y + 48]]);
  await expect.poll(() => nodes(page)).toMatchObject([{ x: 288, y: 144 }]);

  // The system takes the pointer, such as for a notice: the card stays where it was carried.
  await browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 48, y: y + 48 }] });
  await browser.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ x: x + 96, y: y + 48 }] });
  await browser.send('Input.dispatchTouchEvent', { type: 'touchCancel', touchPoints: [] });
  await expect.poll(() => nodes(page)).toMatchObject([{ x: 336, y: 144 }]);

  const still: [number, number] = [600, 600];
  // One finger rests and the other goes away from it: the distance grows from 100 to 150, and the
  // zoom with it from 100% to 150%.
  await touch([still, [700, 600]], [still, [750, 600]]);
  await page.waitForSelector('#wm-zoom-display >> text=150%');
});
