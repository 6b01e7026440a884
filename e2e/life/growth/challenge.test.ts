/*
 * Runs one challenge from start to worn seal in a single app session, then edits the profile
 * beside it. The steps lean on each other: the trash gives back the check-ins that the first reset
 * cleared, the second reset leaves today open for the final completion, and the body record seeded
 * at the start supplies the first profile figures.
 */
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

test('a challenge is started, checked in by keyboard, reset, and its seals are worn', async () => {
  const unlock = { id: 'c-u', instanceId: '', unlockedAt: '', equipped: false, equippedOrder: -1 };
  const body = { id: 'bs-1', date: '2027-02-28', weight: 52, bodyFat: null, muscle: null, waist: null, note: '' };
  const data = {
    userAchievements: [{ ...unlock, definitionId: 'self-drive-7-total' }],
    bodyStats: { heightCm: 163, records: [{ ...body, createdAt: '', updatedAt: '' }] },
  };
  // The fixed clock makes today 1 March 2027, the day right after the last one seeded below,
  // whatever day the test runs on.
  const app = await startApp({ data, now: new Date('2027-03-01T08:00:00') });
  const { page } = app;
  const summary = page.locator('#challenge-sidebar-summary');
  await app.go('challenge');
  await page.click('text=开始挑战');

  // Space on the second item and a click on the fourth give 2/5. The second Space takes its
  // check-in back, so completing everything starts from one done item and must not toggle that one
  // off.
  await page.locator('.js-checkin-item').nth(1).press('Space');
  await page.click('.checkin-item >> nth=3');
  expect(await summary.textContent()).toContain('今日 2/5');
  await page.locator('.js-checkin-item').nth(1).press('Space');
  await page.click('text=全部完成');
  expect(await page.locator('.checkin-item.done').count()).toBe(5);
  expect(await page.locator('text=全部完成').count()).toBe(0);
  expect(await page.evaluate(() => document.activeElement?.className)).toBe('js-checkin-item');

  const reset = async () => {
    await page.click('text=重置挑战');
    await page.click('#confirm-ok');
    await page.waitForFunction(() => document.querySelectorAll('.checkin-item.done').length === 0);
    expect(await summary.textContent()).toContain('今日 0/5');
  };
  await reset();
  await page.click('#navbar-trash-btn');
  await page.click('.trash-row >> text=恢复');
  await page.waitForFunction(() => document.querySelectorAll('.checkin-item.done').length === 5);
  await page.click('#trash-modal-close');
  await reset();

  await page.evaluate(() => {
    const { ChallengeStore, ChallengeDefinitions } = window;
    const { id, definitionId } = ChallengeStore!.getActiveInstance()!;
    const { items } = ChallengeDefinitions!.getChallengeDef(definitionId)!;
    const done = Object.fromEntries(items.map((item) => [item.id, true]));
    // Six full days, 23 to 28 February, and today completed below make seven in a row. Today is
    // left out of the saved map, so its button is still there to click.
    const days = [23, 24, 25, 26, 27, 28].map((day) => [`2027-02-${day}`, done]);
    ChallengeStore!.saveProgress({ [id]: Object.fromEntries(days) });
  });
  await page.click('text=全部完成');

  await page.click('#challenge-sidebar-album');
  await page.click('.achievement-cell.unlocked >> nth=0');
  expect(await page.locator('.achievement-cell.equipped').textContent()).toContain('已装备');
  expect(await page.locator('.achievement-cell.locked:enabled').count()).toBe(0);
  await page.click('#achievement-modal-close');

  // Every ordinary object inherits a `constructor`, so a careless lookup by this name would find
  // something. The address has to fall back to the plain challenge page.
  await app.go('challenge', 'constructor');
  await page.waitForFunction(() => location.hash === '#challenge');
  // What the body page knows is known here, until the profile says otherwise.
  expect(await page.locator('.ls-infos').textContent()).toContain('身高 163cm 体重 52kg BMI 19.6');
  await page.click('text=编辑资料');
  await page.fill('#ls-input-height', '170');
  await page.fill('#ls-input-weight', '65');
  await page.press('#ls-input-weight', 'Enter');
  // 65 / 1.70² is 22.49, shown as 22.5; the seeded 52 kg at 163 cm gave 19.57, shown as 19.6.
  expect(await page.locator('.ls-infos').textContent()).toContain('身高 170cm 体重 65kg BMI 22.5');
  await page.waitForSelector('#challenge-growth .life-sim-logs >> text=身体数据');
  expect(app.errors).toEqual([]);
});
