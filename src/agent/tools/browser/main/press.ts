import type { ElementHandle, Locator } from 'playwright-core';
import { FIRST_FREE, LIKELY, NEXT_TO_PRESS, OBSTACLE } from './click-script';
import { ambiguous } from './fields';
import type { FrontTab } from './front-tab';
import { pageFunction } from './page-scripts';
import type { Way } from './targets';

/** What hasn't come to rest by then never will. */
const REST_MS = 2000;

const obstacleOf = (element: Locator | ElementHandle): Promise<string> =>
  (element as Locator).evaluate(pageFunction<[unknown], string>(OBSTACLE), undefined, { timeout: REST_MS });

/** The first of those that a selector matches. While a dialog covers it, the one in the dialog. */
export const firstFree = async (matches: Locator): Promise<Locator> =>
  matches.nth(await matches.evaluateAll(pageFunction<[unknown], number>(FIRST_FREE)));

/** The one of several alike that some words mean; fails where they may mean others as well. */
export const meantBy =
  (words: string, onlyPressed = false) =>
  async (matches: Locator): Promise<Locator | undefined> => {
    const likely = await matches.evaluateAll(pageFunction<[unknown, boolean], number[]>(LIKELY), onlyPressed);
    const [first, ...others] = likely.map((at) => matches.nth(at));
    if (!first || others.length === 0) return first;
    const elements = await Promise.all([first, ...others].map((match) => match.elementHandle()));
    throw await ambiguous(
      words,
      elements.flatMap((element) => element ?? []),
    );
  };

/** Clicks as soon as the element can be clicked, which may take a while; fails with what stands in the way. */
export async function press(
  element: Locator | ElementHandle,
  { task, patience }: FrontTab,
): Promise<ElementHandle | null> {
  const end = Date.now() + patience;
  for (;;) {
    const isReady = await element.click({ trial: true, timeout: REST_MS }).then(
      () => true,
      () => false,
    );
    task?.throwIfAborted();
    const obstacle = isReady ? '' : await obstacleOf(element);
    if (!obstacle) {
      const pressed = 'elementHandle' in element ? await element.elementHandle() : element;
      await element.click({ timeout: patience, force: !isReady, noWaitAfter: true });
      return pressed;
    }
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
  const at = await elements.evaluateAll(choose, { field, name: whole }).catch(() => -1);
  return at < 0 ? undefined : elements.nth(at);
}
