/*
 * Drives the running app through its pages under a faked clock and checks the pet through three
 * windows: the DOM, the emotion id of the live avatar, and the stored petState. Each test starts
 * its own app, opens the pet page by its hash and then acts with clicks, keys or raw mouse moves,
 * jumping the clock between steps. Emotion ids depend on what came before, so the order of steps
 * and the length of each jump are part of what is checked. Errors gathered by the harness must be
 * empty at the end of each test.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { defaultGachaState } from '../../../src/companion/gacha/shared/record';
import { startApp } from '../../harness/app';

/**
 * With no zone in the string this is local noon, so the local date is 2026-03-02 wherever the
 * tests run.
 */
const NOON = new Date('2026-03-02T12:00:00');

/**
 * The hash alone does not mean that the pet is there. Waiting for the mate of the pet-page
 * instance keeps later reads of its emotion from giving undefined.
 */
async function openPet(page: Page): Promise<void> {
  await page.evaluate(() => {
    location.hash = '#pet';
  });
  await page.waitForFunction(() => window.LorwenAvatar?._instances['pet-page']?.mate);
}
/**
 * Returns a function, so that expect.poll can ask again until the face has changed; called
 * directly, it reads the face once.
 */
const emotion = (page: Page) => () => page.evaluate(() => window.LorwenAvatar?._instances['pet-page']?.mate?.emotionId);

test('care pays once, however fast it is clicked, cools down, begins anew the next day, and a restart changes nothing', async () => {
  const first = await startApp({ fakeTimers: true, now: NOON });
  const { page } = first;
  await openPet(page);
  const dish = page.getByRole('button', { name: '点心碟' });
  await dish.click();
  // Wherever the keyboard is.
  await page.focus('#pet-dex-btn');
  await page.keyboard.press('Escape');
  expect(await dish.getAttribute('aria-expanded')).toBe('false');
  // The second click of a double click would shut a dish that merely toggles, and getByRole would
  // then not find the strawberry in it.
  await dish.dblclick();
  const strawberry = page.getByRole('button', { name: '草莓' });
  // The clicks run in one go inside the page: no timer or promise callback gets a turn between
  // them, so a guard that is only set after a save would let several through.
  await strawberry.evaluate((button) => {
    for (let n = 0; n < 20; n++) (button as HTMLElement).click();
  });
  const petting = page.locator('#pet-stage-btns button', { hasText: '抚摸' });
  await petting.focus();
  // Enter goes to whatever has the focus, so the button must keep it even after the first press
  // has made it unavailable.
  for (let n = 0; n < 20; n++) await page.keyboard.press('Enter');
  // Twenty clicks and twenty presses pay 8 + 5 = 13 once, on top of 200 coins, and the day's own
  // count says 13 as well.
  await expect
    .poll(() => first.stored('petState'))
    .toMatchObject({
      coins: 200 + 8 + 5,
      intimacy: 3,
      states: { hunger: 100, mood: 93, energy: 83 },
      dailyCoins: { date: '2026-03-02', got: 13 },
      activeDays: ['2026-03-02'],
    });

  expect(await petting.getAttribute('aria-disabled')).toBe('true');
  // A handle holds this very element, whereas a locator would also find a replacement. The check
  // below thus fails if the end of the cooldown redraws the button and drops the focus.
  const button = await petting.elementHandle();
  await page.clock.fastForward(16_000);
  expect(await petting.getAttribute('aria-disabled')).toBe('false');
  expect(await button!.evaluate((element) => document.activeElement === element)).toBe(true);

  await page.clock.fastForward('24:00:00');
  await page.evaluate(() => window.LorwenPet?.refresh());
  // One day takes 12 from hunger (100 to 88), 6 from mood (93 to 87) and 8 from energy (83 to 75),
  // and the coins of the day count from 0 again.
  await expect
    .poll(() => first.stored('petState'))
    .toMatchObject({
      lastDecayDate: '2026-03-03',
      dailyCoins: { date: '2026-03-03', got: 0 },
      states: { hunger: 88, mood: 87, energy: 75 },
    });
  expect(await petting.textContent()).toContain('0/10');
  expect(first.errors).toEqual([]);
  const before = first.stored('petState');
  await first.quit();

  // Three in the afternoon of the day that has already been reckoned: the same folder must come
  // through a whole run without a second decay, so the record is compared in full.
  const second = await startApp({ fakeTimers: true, now: new Date('2026-03-03T15:00:00'), userData: first.userData });
  await openPet(second.page);
  await second.quit();
  expect(second.stored('petState')).toEqual(before);
});

test('the pet answers clicks, a long press, candy and a waved pointer', async () => {
  const app = await startApp({
    fakeTimers: true,
    now: NOON,
    data: { petGacha: defaultGachaState() },
    size: { width: 1200, height: 800 },
  });
  const { page } = app;
  await openPet(page);
  const pet = page.locator('#pet-page-avatar-stage');
  const face = emotion(page);

  // The chat comes while the user is here already, and leaves the pet its face.
  await page.waitForFunction(() => window.LorwenAvatar?._instances['ai-empty-avatar']?.mate);
  expect(await face()).toBe('10');
  await pet.click();
  await expect.poll(face).toBe('03');
  await page.clock.fastForward(2000);
  await expect.poll(face).toBe('02');
  await page.clock.fastForward(6500);
  await expect.poll(face).toBe('10');

  // With the click above these make four, yet intimacy and coins show a single reward. The record
  // starts from 0 coins here, not 200, since petGacha is given.
  await pet.evaluate((element) => {
    for (let n = 0; n < 3; n++) (element as HTMLElement).click();
  });
  await expect.poll(face).toBe('10');
  await expect.poll(() => app.stored('petState')).toMatchObject({ intimacy: 2, coins: 5 });
  await page.clock.fastForward(10_000);

  const box = (await pet.boundingBox())!;
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // The button is still down as the pointer goes half a width past the right edge, so this must
  // not count as a long press 700 ms later.
  await page.mouse.move(x + box.width, y);
  await page.mouse.up();
  await page.clock.fastForward(700);
  expect(await face()).not.toBe('34');
  // This click has a face of its own due within 2000 ms, as seen above. The press is held for 3700
  // ms, and that later face must not replace 34.
  await pet.click();
  await page.mouse.down();
  await page.clock.fastForward(700);
  await page.clock.fastForward(3000);
  expect(await face()).toBe('34');
  // The pet follows a held pointer only in part: 100 pixels up lift it by 46.
  await page.mouse.move(x, y - 100);
  expect(await pet.evaluate((element) => element.style.translate)).toBe('0px -46px');
  await page.mouse.up();
  expect(await face()).toBe('12');
  await page.clock.fastForward(10_000);

  await pet.click({ button: 'right' });
  expect(await face()).toBe('98');
  await page.clock.fastForward(10_000);

  // The right click left the pointer in the middle, so the first step moves nothing; three swings
  // of 90 pixels follow, 95 ms apart.
  for (const way of [0, 90, 0, 90]) {
    await page.mouse.move(x + way, y);
    await page.clock.fastForward(95);
  }
  expect(await face()).toBe('10');

  await page.clock.fastForward(2000);
  // Sets another resting face by hand: a poke then shows 01 instead of 03, and 1800 ms later the
  // pet is back at 00, not at 10.
  await page.evaluate(() => window.LorwenAvatar?._instances['pet-page']?.mate?.setEmotion('00'));
  await page.mouse.down();
  await page.mouse.up();
  expect(await face()).toBe('01');
  await page.clock.fastForward(900);
  await page.clock.fastForward(900);
  expect(await face()).toBe('00');

  // A new level outshines the faces that a poke still has in store.
  await page.mouse.down();
  await page.mouse.up();
  await page.evaluate(() => {
    const stats = { ...window.LifeSim!.getStats(), wisdom: { level: 5, exp: 0 } };
    void window.Store!.save('lifeSimStats', stats);
  });
  await expect.poll(face).toBe('98');
  // The two jumps make 1800 ms, the time after which the poke above had gone back to the resting
  // face.
  await page.clock.fastForward(700);
  await page.clock.fastForward(1100);
  expect(await face()).toBe('98');
  expect(app.errors).toEqual([]);
});

test("the keeper's manual names the pet and sets how it lives; another page that shows it opens its state", async () => {
  const app = await startApp({ fakeTimers: true, now: NOON, data: { petGacha: defaultGachaState() } });
  const { page } = app;
  await openPet(page);
  await page.getByRole('button', { name: '饲养手册' }).click();
  await page.fill('#pet-manual-name-input', '  团子  ');
  await page.press('#pet-manual-name-input', 'Enter');
  await page.selectOption('#pet-man-select-density', 'rich');
  await expect.poll(() => app.stored('petState')).toMatchObject({ behavior: { speechDensity: 'rich' } });
  // While petState cannot be saved, the choice of quiet must not stay on the screen: the field
  // goes back to rich, the value last stored.
  await app.without('petState', async () => {
    await page.selectOption('#pet-man-select-density', 'quiet');
    await expect.poll(() => page.inputValue('#pet-man-select-density')).toBe('rich');
  });
  // splice empties the list while comparing it, so the check at the end of the test sees only
  // errors that came later.
  expect(app.errors.splice(0)).toEqual([expect.stringContaining('petState')]);
  await page.fill('#pet-man-input-address', '同学');
  await page.locator('#pet-man-toggle-speech').uncheck();
  // There is no pet on the desktop here that could hold up a sign: the switches for it are hidden.
  expect(await page.getByText('浮标').filter({ visible: true }).count()).toBe(0);
  // A hidden switch cannot be clicked by the pointer, so the event is sent to it directly; the
  // stored agent: false shows that it arrived.
  await page.locator('#pet-man-toggle-placard-agent').dispatchEvent('click');
  await page.getByRole('button', { name: '去打扮间' }).press('Enter');
  await page.getByRole('dialog', { name: 'Lorwen · 角色形象' }).getByRole('button', { name: '取消' }).press('Enter');
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toContain('饲养手册');
  expect(await page.textContent('#pet-nameplate')).toBe('团子');
  await app.go('settings', 'pet');
  await page.fill('#settings-pet-dnd-start', '22:30');
  await page.selectOption('#settings-pet-sleep', '1h');
  // Only the start of the quiet hours and one placard switch were touched. The end at 08:00 and
  // the other two switches must survive, so a change may not replace the whole behavior record.
  await expect
    .poll(() => app.stored('petState'))
    .toMatchObject({
      name: '团子',
      behavior: {
        speech: false,
        speechDensity: 'rich',
        address: '同学',
        sleepAfter: '1h',
        dnd: { start: '22:30', end: '08:00' },
        placard: { tasks: true, calendar: true, agent: false },
      },
    });

  await page.reload();
  await expect.poll(() => page.inputValue('#settings-pet-dnd-start')).toBe('22:30');
  expect(await page.inputValue('#settings-pet-sleep')).toBe('1h');

  // Puts a stage with the home page's id on the settings page, and refresh() lets the pet take
  // notice of it before the state is opened from there.
  await page.evaluate(() => {
    const stage = document.createElement('div');
    stage.id = 'welcome-avatar-stage';
    document.querySelector('#settings-module')!.prepend(stage);
    window.LorwenPet?.refresh();
  });
  await page.click('#pet-hud');
  await page.locator('#pet-modal .pet-care', { hasText: '玩耍' }).click();
  await expect.poll(() => app.stored('petState')).toMatchObject({ intimacy: 3, coins: 5 });
  expect(await page.locator('#pet-modal-stage svg').count()).toBe(1);
  expect(app.errors).toEqual([]);
});
