/*
 * Draws the monthly trend chart as an eye with deuteranopia sees it and checks that swapping
 * income with expense still changes it in lightness, not in hue alone. Two mirrored sets of sums
 * are saved one after the other, and each new picture is compared with the last one. The
 * comparison runs inside the page, where the browser decodes the pictures.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

const MONTHS = ['2026-01', '2026-02', '2026-03'];
const bills = (type: 'income' | 'expense', sums: readonly number[]) =>
  sums.map((amount, place) => {
    const id = `txn_${type}_${place}`;
    // The place picks the month, so there can be no more sums than months.
    return { id, type, category: '其他', amount, date: `${MONTHS[place]}-02`, note: '', timestamp: place };
  });

/** How many points of two pictures differ in their lightness, as a line and the paper below it do. */
const difference = (page: Page, pictures: Buffer[]): Promise<number> =>
  page.evaluate(
    async (addresses) => {
      const [one, other] = await Promise.all(
        addresses.map(async (address) => {
          const picture = new Image();
          picture.src = address;
          await picture.decode();
          const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
          canvas.drawImage(picture, 0, 0);
          return canvas.getImageData(0, 0, picture.width, picture.height).data;
        }),
      );
      const lightness = (data: Uint8ClampedArray, at: number): number =>
        0.3 * data[at]! + 0.6 * data[at + 1]! + 0.1 * data[at + 2]!;
      let count = 0;
      // Each point takes four bytes. Pure red (76.5) and pure green (153) are 76.5 apart and don't
      // count; green and white (255) are 102 apart and do.
      for (let at = 0; at < one!.length; at += 4)
        if (Math.abs(lightness(one!, at) - lightness(other!, at)) > 80) count++;
      return count;
    },
    pictures.map((picture) => `data:image/png;base64,${picture.toString('base64')}`),
  );

test('who sees red and green alike tells what came in from what went out', async () => {
  const [rising, falling] = [
    [100, 200, 300],
    [300, 200, 100],
  ] as const;
  const app = await startApp();
  const { page } = app;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  const eyes = await page.context().newCDPSession(page);
  await eyes.send('Emulation.setEmulatedVisionDeficiency', { type: 'deuteranopia' });
  await app.go('finance', 'monthly');
  const chart = () => page.locator('#trend-chart').screenshot();
  // Without these sums yet; only the second round compares the two mirrored charts.
  let before = await chart();
  for (const [income, expense] of [
    [rising, falling],
    [falling, rising],
  ] as const) {
    const transactions = [...bills('income', income), ...bills('expense', expense)];
    await page.evaluate((all) => window.Store!.save('transactions', all), transactions);
    await expect.poll(async () => difference(page, [before, await chart()])).toBeGreaterThan(100);
    before = await chart();
  }
});
