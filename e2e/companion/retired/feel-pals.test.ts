/*
 * Loads the built feel-pals script into an otherwise empty browser page, draws all its emotions
 * there and measures them, then searches the built application pages for its name. The browser and
 * page are shared, and both tests need dist/pages to be built beforehand.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { FeelPalsModule } from '../../../src/companion/retired/page/feel-pals';
import { findBrowser } from '../../../src/shell/host/main/chromium/browser';

const pages = join(import.meta.dirname, '../../../dist/pages');

/**
 * Only a type for the compiler: the value exists inside the browser, once the script tag has run.
 */
declare const FeelPals: FeelPalsModule;

let browser: Browser;
let page: Page;
const errors: string[] = [];

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser()!, args: ['--no-sandbox'] });
  page = await browser.newPage({ viewport: { width: 1200, height: 700 } });
  // The listeners come before the script, so errors while it loads count too, as does a console
  // message of any level.
  page.on('pageerror', (error) => errors.push(error.message));
  page.on('console', (message) => errors.push(message.text()));
  await page.addScriptTag({ path: join(pages, 'feel-pals.js') });
});

afterAll(() => browser?.close());

test('the former engine alone draws every emotion on one sheet, each with a face of its own', async () => {
  const faces = await page.evaluate(() => {
    document.body.style.cssText = 'display: grid; grid-template-columns: repeat(8, 120px); gap: 20px';
    // Elements cannot leave the page, so measuring happens here and plain values go back.
    return FeelPals.config.list().map(({ id }) => {
      const place = document.body.appendChild(document.createElement('div'));
      const { ball } = FeelPals.create(place, { emotion: id, autostart: false });
      const head = ball.svg.querySelector('g > path')!.getBoundingClientRect();
      const marks = [...ball.svg.querySelectorAll('g > path')].slice(1).map((mark) => mark.getBoundingClientRect());
      // Ids made of fp and a number would make two equal drawings look different, so they are cut
      // out before comparing.
      return {
        id,
        drawing: ball.svg.innerHTML.replace(/fp\d+/g, ''),
        // Both eyes and the mouth lie on the head, and can be seen.
        isWhole:
          marks.length === 3 &&
          marks.every(({ left, right, top, bottom, height }) => {
            const isInside = left > head.left && right < head.right && top > head.top && bottom < head.bottom;
            return isInside && height > 0.4;
          }),
      };
    });
  });
  // Checked first, since an empty list would pass the next line.
  expect(faces.length).toBe(32);
  expect(faces.filter(({ isWhole }) => !isWhole).map(({ id }) => id)).toEqual([]);
  expect(new Set(faces.map(({ drawing }) => drawing)).size).toBe(32);
  expect(errors).toEqual([]);
});

test('no page of the application names it', () => {
  for (const name of ['index.html', 'float.html', 'main-window-shared.js', 'main-window.js', 'float.js'])
    expect(readFileSync(join(pages, name), 'utf8')).not.toMatch(/feel-?pals/i);
});
