/*
 * Feeds the pet once, then starts the app again on the same user data and expects the stored state
 * unchanged an hour later.
 */
import { expect, test } from 'vitest';
import { startApp } from './harness/app';

test('the pet starts with its gift, is fed from the dish once, and tells it after a restart', async () => {
  const now = new Date('2026-03-02T14:00:00');
  const first = await startApp({ now });
  const { page } = first;
  await page.evaluate(() => {
    location.hash = '#pet';
  });
  await page.getByRole('button', { name: '点心碟' }).click();
  // Two clicks must count as one feeding: intimacy is 1, and 8 of the 208 coins were got today.
  await page.getByRole('button', { name: '草莓' }).dblclick();
  await expect.poll(() => page.textContent('.pet-coins strong')).toBe('208');
  await expect
    .poll(() => first.stored('petState'))
    .toMatchObject({
      coins: 208,
      states: { hunger: 100, mood: 85, energy: 80 },
      intimacy: 1,
      dailyCoins: { date: '2026-03-02', got: 8 },
      activeDays: ['2026-03-02'],
    });
  expect(first.errors).toEqual([]);
  const before = first.stored('petState');
  // Quitting, unlike removing, leaves the user data for the second start.
  await first.quit();

  const second = await startApp({ now: new Date('2026-03-02T15:00:00'), userData: first.userData });
  expect(second.stored('petState')).toEqual(before);
  expect(second.errors).toEqual([]);
  await second.remove();
});
