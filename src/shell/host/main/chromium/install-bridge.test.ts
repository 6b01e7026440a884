import { expect, test } from 'vitest';
import { installBridge } from './install-bridge';
import type { BrowserSession } from './pipe';

/** A page that writes down the commands it gets; `looks` are the answers to `Runtime.evaluate`, null for a broken one. */
async function commandsFor(looks: ({ blank: boolean } | null)[]): Promise<string[]> {
  const commands: string[] = [];
  const send = async (command: string): Promise<unknown> => {
    commands.push(command);
    if (command !== 'Runtime.evaluate') return {};
    const value = looks.shift();
    if (!value) throw new Error('Inspected target navigated or closed');
    return { result: { value } };
  };
  await installBridge({ send } as unknown as BrowserSession, 'preload');
  return commands.slice(5);
}

test.each<[string, ({ blank: boolean } | null)[], string[]]>([
  ['a blank page', [{ blank: true }], []],
  ['a blank page that came just now', [null, { blank: true }], ['Runtime.evaluate']],
  ['our page, loaded too early', [null, { blank: false }], ['Runtime.evaluate', 'Page.reload']],
  ['our page at the first look', [{ blank: false }], ['Page.reload']],
])('%s gets the bridge', async (_name, looks, more) => {
  expect(await commandsFor(looks)).toEqual(more);
});
