import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { defaultGachaState } from '../../../src/companion/gacha/shared/record';
import { startApp } from '../../harness/app';

const NOON = new Date('2026-03-02T12:00:00');
/** A dog with its own eyes and mouth, a flower, and the second limited colour. */
const SOUL = [0, 0.45, 0, 0.5, 0.5, 0.01];
const SOUL_LOOK = { body: 'dog', face: 'droopy', mouth: 'flat', accessory: 'flower', bodyColor: '#D5EADB' };

const purse = (coins: number) => ({ petGacha: defaultGachaState(), petState: { coins } as never });

/** Presses the draw button many times at once, while these numbers decide. */
async function drawWith(page: Page, numbers: number[]): Promise<void> {
  await page.click('#pet-gacha-draw-btn', { trial: true });
  await page.evaluate((chances) => {
    const { random } = Math;
    let taken = 0;
    Math.random = () => chances[taken++ % chances.length]!;
    for (let n = 0; n < 20; n++) document.getElementById('pet-gacha-draw-btn')!.click();
    Math.random = random;
  }, numbers);
}

const card = (page: Page) => page.getByRole('dialog', { name: /小/ });

test('a draw pays once, waits through leaving and a restart, and is kept once', async () => {
  const first = await startApp({ fakeTimers: true, now: NOON, data: purse(250) });
  const { page } = first;
  await first.go('pet');
  await drawWith(page, SOUL);
  await page.clock.fastForward(1500);
  await first.go('memo');
  await page.clock.fastForward(5000);
  expect(await card(page).isVisible()).toBe(false);
  await expect
    .poll(() => first.stored('petGacha'))
    .toMatchObject({ count: 1, undecided: SOUL_LOOK, seen: { soul: ['dog'], color: ['#D5EADB'] } });
  expect(first.stored('petState')).toMatchObject({ coins: 150 });
  expect(first.errors).toEqual([]);
  await first.quit();

  const second = await startApp({ fakeTimers: true, now: NOON, userData: first.userData });
  await second.go('pet');
  await second.page.clock.fastForward(3000);
  const look = card(second.page);
  await look.waitFor();
  await second.page.emulateMedia({ reducedMotion: 'reduce' });
  await second.page.keyboard.press('Control+n'); // Opens the search, and decides nothing.
  await second.page.keyboard.press('Escape');
  await expect.poll(() => look.isVisible()).toBe(true);
  await second.page.keyboard.press('Control+2');
  await look.waitFor({ state: 'hidden' });
  await second.go('pet');
  await look.waitFor();
  expect(await look.textContent()).toMatch(/小狗·丧萌 × 丧丧眼 × 丧平嘴 × 小花 × 薄荷奶昔\s*#0001/);
  expect(await look.getByText('天生一对').isVisible()).toBe(true);
  await look.getByRole('button', { name: '就它了！' }).evaluate((button) => {
    for (let n = 0; n < 20; n++) (button as HTMLElement).click();
  });
  await expect.poll(() => second.stored('petAppearance')).toEqual(SOUL_LOOK);
  const gacha = second.stored('petGacha');
  expect(gacha).toMatchObject({ count: 1, drawnAccessory: 'flower', stamps: { ids: ['soul-hit'] } });
  expect(gacha).not.toHaveProperty('undecided');
  expect(second.stored('petState')).toMatchObject({ coins: 150 });
  expect(second.errors).toEqual([]);
});

test('the companion that a draw has replaced comes back, from the notice and later, and so does the drawn one', async () => {
  const cat = { body: 'cat', bodyColor: '#FFE3E0', face: 'almond', mouth: 'smirk', accessory: 'bow' } as const;
  const app = await startApp({ now: NOON, data: { ...purse(250), petAppearance: cat } });
  const { page } = app;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await app.go('pet');
  await drawWith(page, SOUL);
  await card(page).getByRole('button', { name: '就它了！' }).click();
  await expect.poll(() => app.stored('petAppearance')).toEqual(SOUL_LOOK);
  await page.getByRole('button', { name: '换回来' }).click();
  await expect.poll(() => app.stored('petAppearance')).toEqual(cat);
  await page.getByRole('button', { name: '角色形象定制' }).click();
  const room = page.getByRole('dialog', { name: 'Lorwen · 角色形象' });
  await room.getByRole('button', { name: '换回上一只' }).click();
  await room.getByRole('button', { name: '保存形象' }).click();
  await expect.poll(() => app.stored('petAppearance')).toEqual(SOUL_LOOK);
  expect(app.stored('petGacha')).toMatchObject({ earlier: cat, drawnAccessory: 'flower' });
});

test('clicks too many decide nothing; drawing again needs the coins; a discarded look stays in the dex', async () => {
  const app = await startApp({ fakeTimers: true, now: NOON, data: purse(250) });
  const { page } = app;
  await app.go('pet');
  await drawWith(page, SOUL);
  await page.clock.pauseAt(Date.now() + 30_000);
  const look = card(page);
  await look.waitFor();
  await page.keyboard.press('Enter');
  for (let n = 0; n < 3; n++) await page.mouse.click(1060, 620);
  expect(await look.isVisible()).toBe(true);
  await page.clock.resume();

  await look.getByRole('button', { name: '再抽一次' }).click();
  await page.clock.fastForward(1000);
  // On a busy machine the show is over by itself.
  await page.locator('#pet-gacha-skip-btn').dispatchEvent('click');
  await page.waitForFunction(() => document.getElementById('pet-card-no')?.textContent === '#0002');
  await look.getByRole('button', { name: '再抽一次' }).click();
  await app.told('硬币不够，还差 50 枚');
  expect(await look.isVisible()).toBe(true);
  await page.keyboard.press('Escape');
  await expect.poll(() => app.stored('petGacha')).not.toHaveProperty('undecided');
  expect(app.stored('petState')).toMatchObject({ coins: 50 });
  expect(app.stored('petGacha')).toMatchObject({ count: 2 });

  await page.getByRole('button', { name: '图鉴' }).click();
  const dex = page.getByRole('dialog', { name: '命运图鉴' });
  expect(await dex.textContent()).toContain('累计抽蛋 #0002 · 印章 1 / 7');
  expect(await dex.getByTitle('小狗·丧萌').count()).toBe(2);
  expect(await dex.getByTitle('命中本命 · 命运转盘停在了你身上。').textContent()).toContain('2026-03-02');
  expect(app.errors).toEqual([]);
});

test('the dressing room places parts by mouse, keys and sliders, takes mistakes back, and changes nothing until saved', async () => {
  const worn = { body: 'cat', face: 'almond', mouth: 'smirk', accessory: 'flower', bodyColor: '#FFE3E0' } as const;
  const app = await startApp({ fakeTimers: true, now: NOON, data: { ...purse(0), petAppearance: worn } });
  const { page } = app;
  await app.go('pet');
  const open = page.getByRole('button', { name: '角色形象定制' });
  await open.click();
  const room = page.getByRole('dialog', { name: 'Lorwen · 角色形象' });
  const preview = room.getByRole('group', { name: 'Lorwen的形象' });
  // Once the dialog stands still.
  await preview.hover();
  const unit = (await preview.boundingBox())!.width / 312;
  const flower = (await preview.locator('.lw-acc-front').boundingBox())!;
  const [x, y] = [flower.x + flower.width / 2, flower.y + flower.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 10 * unit, y);
  await page.mouse.move(x + 20 * unit, y - 5 * unit);
  await page.mouse.up();
  const sideways = room.getByRole('slider', { name: '左右' });
  expect(await sideways.inputValue()).toBe('20');
  await preview.press('Shift+ArrowRight');
  expect(await sideways.inputValue()).toBe('25');
  await room.getByRole('slider', { name: '旋转' }).press('ArrowRight');
  await room.getByRole('button', { name: '天使翅膀' }).click();
  expect(await preview.locator('.lw-acc-back').count()).toBe(1);
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await room.getByRole('button', { name: '嘴', exact: true }).click();
  await room.getByRole('slider', { name: '大小' }).press('End');
  await page.mouse.click(5, 300);
  expect(await room.isVisible()).toBe(true);
  await room.getByRole('button', { name: '保存形象' }).click();
  const placed = { ...worn, mouth: { id: 'smirk', scale: 1.8 }, accessory: { id: 'flower', offsetX: 25, offsetY: -5 } };
  await expect.poll(() => app.stored('petAppearance')).toEqual(placed);
  await room.waitFor({ state: 'hidden' });

  await open.click();
  await room.getByRole('button', { name: '全部重置' }).click();
  await page.keyboard.press('Escape');
  await page.getByText('放弃刚才输入的内容？').waitFor();
  await page.click('#confirm-ok');
  await room.waitFor({ state: 'hidden' });
  await expect.poll(() => open.evaluate((button) => button === document.activeElement)).toBe(true);
  expect(app.stored('petAppearance')).toEqual(placed);
  expect(app.errors).toEqual([]);
});
