/*
 * Shows a text in a browser window with a temporary profile of its own. The text travels in the
 * fragment of the page's address, and the promise settles only after the browser is gone and the
 * profile has been deleted.
 */
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ChromiumHostOptions } from './host';
import { launchBrowser } from './launch';

const PAGE = 'failure.html';

/** Shows a text in a window that needs nothing of the user folder, until it is closed. */
export async function showFailure(
  { program, pagesDir, headless = false }: Pick<ChromiumHostOptions, 'program' | 'pagesDir' | 'headless'>,
  text: string,
): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'lorwen-failure-'));
  const address = `${pathToFileURL(join(pagesDir, PAGE)).href}#${encodeURIComponent(text)}`;
  const browser = await launchBrowser({ program, profile, headless, args: [] }, { address, width: 640, height: 440 });
  // On macOS a browser outlives its windows.
  const { browser: session } = browser.pipe;
  // The event for a closed target carries only its id, so the ids that showed our page are noted
  // beforehand.
  const pages = new Set<string>();
  session.on('Target.targetInfoChanged', ({ targetInfo }) => {
    if (targetInfo.url.includes(PAGE)) pages.add(targetInfo.targetId);
  });
  session.on('Target.targetDestroyed', ({ targetId }) => {
    if (pages.has(targetId)) void browser.close();
  });
  // Sent after both listeners are in place, so that they miss no event.
  session.send('Target.setDiscoverTargets', { discover: true }).catch(() => {});
  await browser.gone;
  await rm(profile, { recursive: true, force: true, maxRetries: 20 });
}
