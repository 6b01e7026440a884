import type { ElementHandle, Locator } from 'playwright-core';
import { FIRST_FREE, OBSTACLE } from './click-script';
import type { FrontTab } from './front-tab';
import { pageFunction } from './page-scripts';
import { PATIENCE_MS } from './time-limits';

/** What hasn't come to rest by then never will. */
const REST_MS = 2000;

/** The first of those that a selector matches. While a dialog covers it, the one in the dialog. */
export const firstFree = async (matches: Locator): Promise<Locator> =>
  matches.nth(await matches.evaluateAll(pageFunction<[unknown], number>(FIRST_FREE)));

/** Clicks as soon as the element can be clicked, which may take a while; fails with what stands in the way. */
export async function press(element: ElementHandle, { task }: FrontTab): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  for (;;) {
    const isReady = await element.click({ trial: true, timeout: REST_MS }).then(
      () => true,
      () => false,
    );
    task?.throwIfAborted();
    const obstacle = isReady ? '' : await element.evaluate(pageFunction<[unknown], string>(OBSTACLE));
    if (!obstacle) return element.click({ timeout: PATIENCE_MS, force: !isReady, noWaitAfter: true });
    if (Date.now() > end) throw new Error(obstacle);
  }
}
