// A page of 2 MB becomes text: how long it takes beside the installed browser, which only parses it.
import { readFileSync } from 'node:fs';
import { chromium } from 'playwright-core';
import { readPage } from '../src/agent/tools/web/main/read-page';
import { findBrowser } from '../src/shell/host/main/chromium/browser';
import { byTurns, reportComparison } from './harness/report';

const SIZE = 2 * 1024 * 1024;
const ROUNDS = 15;
const folder = 'src/agent/tools/web/main/test-pages';

const parts = ['news', 'docs', 'forum', 'shop'].map((name) => readFileSync(`${folder}/${name}.page`, 'utf8'));
/**
 * Takes what stands inside the body, up to the last closing tag. A page without a body ends the
 * benchmark here.
 */
const part = parts.map((page) => /<body[^>]*>([\s\S]*)<\/body>/.exec(page)![1]).join('\n');
/**
 * Counts bytes, not characters, and rounds up: a part of 600,000 bytes is repeated 4 times, since
 * 3 would stay below 2 MB.
 */
const html = `<title>很长的一页</title>${part.repeat(Math.ceil(SIZE / Buffer.byteLength(part)))}`;
const bytes = Buffer.from(html);

/**
 * Chromium doesn't start with its sandbox as root on Linux. Windows has no `getuid`, and there the
 * sandbox stays on.
 */
const browser = await chromium.launch({ executablePath: findBrowser()!, chromiumSandbox: process.getuid?.() !== 0 });
const page = await browser.newPage();
/**
 * The text is handed over once and stays in the page, so no round pays for sending it.
 */
const texts = await page.evaluateHandle((text) => ({ text }), html);

const ours = (): number => {
  const start = performance.now();
  if (readPage({ bytes, contentType: 'text/html' }).length < SIZE / 20) throw new Error('Most of the page is missing');
  return performance.now() - start;
};
const plain = (): Promise<number> =>
  texts.evaluate(({ text }) => {
    // Both times are taken inside the page, which leaves the way there and back out.
    const start = performance.now();
    new DOMParser().parseFromString(text, 'text/html');
    return performance.now() - start;
  });

const times = await byTurns(ROUNDS, ours, plain);
reportComparison({ name: '读 2 MB 的网页', ...times, unit: 'ms', goal: 3 });
await browser.close();
