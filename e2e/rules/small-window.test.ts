/*
 * Visits every page in two small window sizes, once for each theme, with overlong titles and large
 * amounts in the data, and gathers the controls that stick out. The findings are kept by address
 * and width and compared with an empty record after the last page, so one run lists them all. The
 * same application then serves for the contrast of placeholders, the place of the newest milestone
 * and the way to a settings category. At the end the errors it has collected are examined.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type AppOptions, startApp } from '../harness/app';
import { visit } from '../harness/driver';
import { everyPage } from '../harness/pages';

/**
 * Months count from 0, so this is the evening of 3 June 2025, the day of the diary entry and the
 * transaction below.
 */
const NOW = new Date(2025, 5, 3, 20, 30);
const LONG = '一个特别特别长的标题，长到没有人会这样写，可是总有人会这样写，所以它必须放得下才行';
const times = { createdAt: NOW.getTime(), updatedAt: NOW.getTime() };
const goal = { completed: 30_000, total: 100_000, deadline: null, dailyTarget: 0, weeklyTarget: 0, progressLog: [] };
const fewHolidays = { holidays: {}, workdays: { '2025-01-26': '班' } };
const DATA: AppOptions['data'] = {
  // Nobody is asked for them.
  holidayCache: { years: { 2024: fewHolidays, 2025: fewHolidays, 2026: fewHolidays }, syncedAt: NOW.getTime() },
  diaries: [{ id: 'diary_1_1', date: '2025-06-03', content: LONG, timestamp: 1 }],
  stickynotes: [{ id: 'sticky_1', title: LONG, content: LONG, color: 'pink', folderId: null, ...times }],
  studyGoals: [{ id: 'goal_1_1', title: LONG, unit: LONG, category: LONG, ...goal, ...times }],
  transactions: [
    {
      id: 'txn_1_1',
      type: 'expense',
      category: LONG,
      amount: 123_456.78,
      date: '2025-06-03',
      note: LONG,
      timestamp: 1,
    },
  ],
};
/**
 * Unlocked on 1 to 16 May 2025 in this order, which makes the last of the sixteen the newest.
 */
const milestones = Array.from({ length: 16 }, (_, index) => ({
  key: `growth_force_${index}`,
  title: `成长力 ${index}`,
  description: '',
  unlockedAt: new Date(2025, 4, index + 1).toISOString(),
}));
/** What can be pressed or written in, and reaches out of the window or of the card that holds it. */
const beyondTheEdge = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const controls = document.querySelectorAll<HTMLElement>(
      ':is(.main-content, .sub-sidebar, .top-navbar) :is(button, input, select, textarea)',
    );
    // The right limit is the nearer of window and card, with one pixel of tolerance for rounding:
    // in a card that ends at 780, a control ending at 781 passes and one ending at 782 is cut.
    // Without a card the window alone counts. Controls of no width are left out.
    const isCut = (control: HTMLElement): boolean => {
      const { left, right, width } = control.getBoundingClientRect();
      const card = control.closest('.card')?.getBoundingClientRect();
      return width > 0 && (left < 0 || right > Math.min(innerWidth, card?.right ?? innerWidth) + 1);
    };
    return [...controls]
      .filter((control) => control.checkVisibility({ visibilityProperty: true }) && isCut(control))
      .map((control) => control.id || control.className);
  });

/** Fields whose placeholder stands out from its ground by less than 4.5 to 1. */
const faintPlaceholders = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    // Drawing a pixel lets the browser turn whatever notation a colour has into plain red, green
    // and blue, and blend translucent colours.
    const drawing = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
    // Paints the colours over one another, the last on top, and gives the relative luminance of
    // the result, from 0 for black to 1 for white. White comes first in the calls because a ground
    // may be transparent.
    const lightness = (...colors: string[]): number => {
      for (const color of colors) {
        drawing.fillStyle = color;
        drawing.fillRect(0, 0, 1, 1);
      }
      const [red, green, blue] = [...drawing.getImageData(0, 0, 1, 1).data].map((value) =>
        value <= 10 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4,
      ) as [number, number, number];
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    };
    const fields = document.querySelectorAll<HTMLInputElement>('.input[placeholder]');
    const isFaint = (field: HTMLInputElement): boolean => {
      const ground = getComputedStyle(field).backgroundColor;
      const { color, opacity } = getComputedStyle(field, '::placeholder');
      // The ground is expected to be the lighter of the two. On white, a placeholder of #767676
      // reaches about 4.54 and passes, while #777777 gives about 4.48 and is faint. An opacity
      // other than 1 counts as faint outright, since the colour alone does not show it.
      return opacity !== '1' || (lightness('white', ground) + 0.05) / (lightness('white', ground, color) + 0.05) < 4.5;
    };
    return [...fields].filter(isFaint).map(({ id }) => id);
  });

test.each(['classic', 'journal'] as const)('every page fits into a small window (%s)', async (appTheme) => {
  const app = await startApp({
    now: NOW,
    data: { ...DATA, lifeSimMilestones: milestones, appTheme },
    size: { width: 800, height: 600 },
  });
  const { page } = app;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  const cut: Record<string, string[]> = {};
  const addresses = await everyPage(page);
  // The second is a window of 1440 px at a zoom of 200 %.
  for (const size of [
    { width: 800, height: 600 },
    { width: 720, height: 450 },
  ]) {
    await page.setViewportSize(size);
    for (const address of addresses) {
      await visit(page, address);
      const found = await beyondTheEdge(page);
      if (found.length > 0) cut[`${address} ${size.width}`] = found;
    }
  }
  expect(cut).toEqual({});
  expect(await faintPlaceholders(page)).toEqual([]);
  // The newest milestone is in view at once.
  await app.go('challenge');
  const [list, newest] = [page.locator('.ls-milestones'), page.locator('.ls-milestones > .newest')];
  // Compares the left edges: a milestone scrolled out to the left would give a negative distance.
  // It is polled because the list may still be moving.
  await expect.poll(async () => (await newest.boundingBox())!.x - (await list.boundingBox())!.x).toBeGreaterThan(0);
  // The categories of the settings can be reached.
  await app.go('settings');
  // The click itself is part of the test, as it fails if the button cannot be brought into view or
  // is covered.
  await page.click('[data-settings-nav=about]');
  await page.waitForFunction(() => location.hash === '#settings/about');
  // The calendar has asked a service for the holidays.
  expect(app.errors.filter((error) => !error.startsWith('Failed to load resource'))).toEqual([]);
});
