/*
 * Tests the conversation's list and input box in a real browser, but without the application
 * around them. A harness page is bundled once and evaluated in a fresh page before each test,
 * where it puts its parts on window.conversation. The tests act on those parts or by mouse and
 * keyboard, then measure positions and read texts. The styles come from dist, so the pages must
 * have been built first.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { findBrowser } from '../../../src/shell/host/main/chromium/browser';
import type { ConversationPage } from '../../harness/conversation-page';

declare global {
  interface Window {
    conversation: ConversationPage;
  }
}

let browser: Browser;
let page: Page;
let script: string;

beforeAll(async () => {
  const entryPoints = [join(import.meta.dirname, '../../harness/conversation-page.ts')];
  // An iife runs when it's evaluated as a plain script, without a module loader, and write: false
  // keeps the result in memory.
  const built = await build({ entryPoints, bundle: true, write: false, format: 'iife', target: 'chrome120' });
  script = built.outputFiles[0]!.text;
  browser = await chromium.launch({ executablePath: findBrowser()!, args: ['--no-sandbox'] });
});
afterAll(() => browser.close());

beforeEach(async () => {
  const styles = readFileSync(join(import.meta.dirname, '../../../dist/pages/main-window.css'), 'utf8');
  page = await browser.newPage({ viewport: { width: 900, height: 700 } });
  await page.setContent(`<!doctype html><style>${styles}</style>`);
  await page.evaluate(script);
  // Vitest calls a function returned from beforeEach after the test, so each page is closed with
  // its own test.
  return () => page.close();
});

/** Two pictures later, all that follows a change has happened. */
const settled = (): Promise<void> =>
  page.evaluate(async () => {
    for (let i = 0; i < 4; i++) await new Promise((done) => requestAnimationFrame(done));
  });
/**
 * How many pixels are left below the visible part; 0 means that the list stands at its end.
 */
const wayToEnd = (): Promise<number> =>
  page.$eval('#list', (list) => Math.round(list.scrollHeight - list.clientHeight - list.scrollTop));
const topOf = (id: number): Promise<number> =>
  page.$eval(`[data-id="${id}"]`, (message) => message.getBoundingClientRect().top);

test('whatever comes, goes or is loaded, the reader keeps their place', async () => {
  await page.evaluate(() => window.conversation.transcript.show(30));
  await settled();
  expect(await wayToEnd()).toBe(0);
  expect(await page.innerText('#more')).toBe('加载更早的 270 条消息');

  await page.hover('#list');
  await page.mouse.wheel(0, -1500);
  await page.waitForSelector('#way-back');
  await settled();
  // The first message that begins more than 100 pixels down is the one to watch. Its distance from
  // the top of the window must hold through everything that follows.
  const seen = await page.$$eval('.ai-message', (all) =>
    Number(all.find((message) => message.getBoundingClientRect().top > 100)!.getAttribute('data-id')),
  );
  const place = await topOf(seen);
  const cards = page.locator('.work');
  await page.evaluate(async () => {
    const { transcript, list, el } = window.conversation;
    for (let i = 0; i < 30; i++) {
      // The user looks at another page in between.
      list.parentElement!.hidden = i > 10 && i < 20;
      transcript.append([el('details', { class: 'card work', open: true }, `命令 ${i}\n`.repeat(i))]);
      // Runs for i = 0, 3, … 27 and so takes away 10 of the 30 cards, which leaves the 20 counted
      // below.
      if (i % 3 === 0) list.querySelector('.work')?.remove();
      await new Promise((done) => requestAnimationFrame(done));
    }
    // The callback waits until the reader is back at the newest message. So the count is still 20
    // right after this and falls to 5 only when the way back has been taken.
    transcript.newest.whenThere(() => {
      for (const card of [...list.querySelectorAll('.work')].slice(0, -5)) card.remove();
    });
  });
  expect([await topOf(seen), await cards.count()]).toEqual([place, 20]);

  // A real click would first scroll the button into view and so move the very place that is being
  // checked.
  await page.dispatchEvent('#more', 'click');
  await page.waitForFunction(() => document.querySelectorAll('.ai-message').length === 300);
  await settled();
  // The list scrolls by whole pixels.
  expect(Math.abs((await topOf(seen)) - place)).toBeLessThan(1);
  const ids = await page.$$eval('.ai-message', (all) => all.map((message) => Number(message.getAttribute('data-id'))));
  expect(ids).toEqual(Array.from({ length: 300 }, (_, i) => i));
  expect(await page.isVisible('#more')).toBe(false);

  await page.click('#way-back');
  await expect.poll(wayToEnd).toBe(0);
  expect(await cards.count()).toBe(5);
  // Folding puts the first 200 messages away again, as the button's text then tells. Neither this
  // nor bringing them back may move a reader who stands at the end.
  await page.evaluate(() => window.conversation.transcript.fold(window.conversation.transcript.messages.slice(0, 200)));
  await settled();
  expect([await wayToEnd(), await page.innerText('#more')]).toEqual([0, '加载更早的 200 条消息']);
  await page.evaluate(() => window.conversation.transcript.addEarlier());
  expect([await wayToEnd(), await page.isVisible('[data-id="0"]')]).toEqual([0, true]);
});

test('the box carries quotes, pictures and remarks, and leaves its keys to a menu that is open', async () => {
  const sent = (): Promise<string[]> => page.evaluate(() => window.conversation.sent);
  await page.evaluate(() => {
    const { quotes, pictures } = window.conversation;
    quotes.quote('先写测试');
    pictures.add('data:,1', 'data:,2');
  });
  expect(await page.innerText('#quotes')).toContain('引用 · 先写测试');
  await page.click('[title=移除这张图片]');
  expect(await page.innerText('#pictures')).toMatch(/^01/);
  // Nothing clicks into the box first. Typed keys go to whatever has the focus, so it must be back
  // in the box after the picture was removed.
  await page.keyboard.type('开始吧');
  await page.keyboard.press('Control+Shift+Enter');
  // The quote goes ahead as a Markdown quotation, with an empty line before the typed text.
  expect(await sent()).toEqual(['> 先写测试\n\n开始吧 1']);
  for (const bar of ['#quotes', '#pictures']) expect(await page.isVisible(bar)).toBe(false);

  await page.evaluate(() => {
    const { conversation } = window;
    // With a menu open, the first Enter belongs to it and adds no remark. The second reaches the
    // box and, as something is running, turns the text into a remark instead of sending it.
    Object.assign(conversation, { menu: true, running: true });
    conversation.composer.showAction();
  });
  expect(await page.innerText('#send')).toBe('停止');
  await page.keyboard.type('别忘了文档');
  await page.keyboard.press('Enter');
  expect(await page.isVisible('#remarks')).toBe(false);
  await page.keyboard.press('Enter');
  expect(await page.innerText('#remarks')).toContain('插话：别忘了文档');
  await page.keyboard.type('还有');
  await page.evaluate(() => window.conversation.composer.saveDraft());
  // The draft joins the text in the box with the remark still waiting, the box first, so neither
  // is lost.
  expect(await page.evaluate(() => window.conversation.Store.load('agentInputDraft'))).toBe('还有\n别忘了文档');

  // A text for a page that isn't shown yet waits until the box can take it, and can be undone.
  await page.evaluate(() => {
    const { suggestText, composer } = window.conversation;
    document.querySelector('main')!.hidden = true;
    suggestText(composer.box, '/compact ');
    document.querySelector('main')!.hidden = false;
  });
  await expect.poll(() => page.inputValue('#box')).toBe('/compact \n还有');
  // The suggestion went in front of what was already typed, and undoing it must bring back exactly
  // that.
  await page.keyboard.press('Control+z');
  expect(await page.inputValue('#box')).toBe('还有');
});

test('of two quick presses the second doesn’t stop what the first has sent, whatever is pressed', async () => {
  await page.clock.install({ time: 0 });
  // From here on, time moves only by runFor, so the gaps between the presses are exact however
  // slow the machine is.
  await page.clock.pauseAt(10_000);
  // A press that gets through during a run shows as one more remark, so their number tells whether
  // it counted.
  const stops = (): Promise<number> => page.evaluate(() => window.conversation.composer.remarks.items.length);
  const run = (running: boolean): Promise<void> =>
    page.evaluate((on) => {
      window.conversation.running = on;
      window.conversation.composer.showAction();
    }, running);
  // Key and button go through the same rounds, because either could be pressed twice in haste.
  for (const press of [() => page.press('#box', 'Enter'), () => page.click('#send')]) {
    const before = await stops();
    await run(false);
    await page.fill('#box', '开始');
    await press();
    // What was sent takes a moment to begin.
    await page.clock.runFor(800);
    await run(true);
    // The presses come 60, 310 and 710 ms after the run has shown, and none of them may count.
    // After another 600 ms without a press, the next one does.
    for (const wait of [60, 250, 400]) {
      await page.clock.runFor(wait);
      await press();
      expect(await stops()).toBe(before);
    }
    await page.clock.runFor(600);
    await press();
    expect(await stops()).toBe(before + 1);
  }
});
