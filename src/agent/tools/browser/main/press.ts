import type { ElementHandle, Locator } from 'playwright-core';
import { NEXT_TO_PRESS, OBSTACLE } from './click-script';
import { pageFunction } from './page-scripts';
import type { Way } from './targets';
import { ACT_TIMEOUT_MS } from './time-limits';

/** What hasn't come to rest by then never will. */
const REST_MS = 2000;

export const obstacleOf = (element: Locator | ElementHandle): Promise<string> =>
  (element as Locator).evaluate(pageFunction<[unknown], string>(OBSTACLE), undefined, { timeout: REST_MS });

/** Clicks as soon as the element can be clicked, which may take a while; fails with what stands in the way. */
export async function press(element: Locator | ElementHandle, task?: AbortSignal): Promise<void> {
  const end = Date.now() + ACT_TIMEOUT_MS;
  for (;;) {
    const isReady = await element.click({ trial: true, timeout: REST_MS }).then(
      () => true,
      () => false,
    );
    task?.throwIfAborted();
    const obstacle = isReady ? '' : await obstacleOf(element);
    if (!obstacle) return element.click({ timeout: ACT_TIMEOUT_MS, force: !isReady, noWaitAfter: true });
    if (Date.now() > end) throw new Error(obstacle);
  }
}

/** What one presses after typing into a field: the namesake that belongs to it. */
export async function nextToPress(field: ElementHandle, namesakes: Way, whole: RegExp): Promise<Locator | undefined> {
  const frame = await field.ownerFrame().catch(() => null);
  if (!frame) return undefined;
  const elements = namesakes(frame).filter({ visible: true });
  const choose = pageFunction<[unknown, unknown], number>(NEXT_TO_PRESS);
  // The field may be gone with its page.
  const at = await elements.evaluateAll(choose, { field, whole }).catch(() => -1);
  return at < 0 ? undefined : elements.nth(at);
}
