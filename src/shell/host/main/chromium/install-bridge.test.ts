/*
 * Runs `installBridge` against a fake session that notes the commands and evaluates the look at
 * the page for real, in a fresh context. Each case lists the pages met in turn and the commands
 * expected after the first look.
 */
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { installBridge } from './install-bridge';
import type { BrowserSession } from './pipe';

const blank = { location: { pathname: '/pages/blank.html' } };
const ours = { location: { pathname: '/pages/index.html' } };
const oursWithBridge = { ...ours, lorwen: {} };

/** The commands that a window's page gets after the bridge; `pages` are those that each look meets, null for one just leaving. */
async function commandsFor(pages: (object | null)[]): Promise<string[]> {
  const commands: string[] = [];
  const send = async (command: string, { expression }: { expression?: string } = {}): Promise<unknown> => {
    commands.push(command);
    if (command !== 'Runtime.evaluate') return {};
    const page = pages.shift();
    // Fails as a look at a page that is just being replaced does, which makes `installBridge` look
    // a second time.
    if (!page) throw new Error('Inspected target navigated or closed');
    return { result: { value: runInNewContext(expression!, { screen: {}, window: page, ...page }) } };
  };
  await installBridge({ send } as unknown as BrowserSession, 'preload');
  // The first five are the same in each case: four that set up the bridge, then the first look.
  return commands.slice(5);
}

test.each<[string, (object | null)[], string[]]>([
  ['a blank page', [blank], []],
  ['a blank page that came just now', [null, blank], ['Runtime.evaluate']],
  ['our page, loaded too early', [null, ours], ['Runtime.evaluate', 'Page.reload']],
  ['our page, loaded too early, at the first look', [ours], ['Page.reload']],
  ['our page, which was quick and has it already,', [oursWithBridge], []],
])('%s gets the bridge', async (_name, pages, more) => {
  expect(await commandsFor(pages)).toEqual(more);
});
