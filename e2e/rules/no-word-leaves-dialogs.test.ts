/*
 * Opens dialogs and settings pages filled with hostile text, then a search hit, and expects no
 * request to the outside. Skills and servers are described by answers that the test puts into the
 * bridge itself, so their names and descriptions are hostile too. Each place must show the text
 * before it counts, since an empty dialog would ask for nothing in any case.
 */
import { expect, test } from 'vitest';
import { visit } from '../harness/driver';
import { hostile, startWatched } from '../harness/hostile';

/** Opens a place; its text must have come. */
const PLACES: [address: string, clicks: string[], shown: string][] = [
  ['welcome', ['#weather-widget'], '#weather-detail-modal'],
  ['welcome', ['#navbar-trash-btn'], '#trash-modal'],
  ['settings/cron', [], '#cron-jobs-list'],
  ['settings/cron', ['.cron-run'], '#cron-run-modal'],
  ['settings/extensions', [], '#mcp-server-list'],
  ['settings/memory', [], '#memory-bank-list'],
  ['settings/archive', [], '#archived-sessions-list'],
  ['knowledge', ['.knowledge-card'], '#knowledge-view-modal'],
  ['agent', ['#agent-toolbar-skills', '.skill-card'], '#skill-detail-modal'],
  ['ai', ['#ai-life-design-btn'], '#ai-messages'],
];

test('drawing dialogs, search hits, and what skills and servers say of themselves asks the network for nothing', async () => {
  const { page, asked } = await startWatched({
    outside({ bridge }) {
      const skill = {
        name: hostile,
        description: hostile,
        tags: [hostile],
        source: 'lorwen-global',
        sourceLabel: hostile,
      };
      bridge.handle('agent-list-skills', () => [skill as never]);
      const server = { name: hostile, segment: 'x', command: hostile, args: [hostile], envKeys: [hostile] };
      bridge.handle('mcp-server-list', () => ({
        ok: true,
        servers: [{ ...server, authType: 'none', oauth: null, disabled: false }],
      }));
    },
  });
  for (const [address, clicks, shown] of PLACES) {
    await visit(page, address);
    // The clicks build on each other: the skill card can be pressed only after the toolbar button
    // has opened the list.
    for (const button of clicks) await page.click(button);
    await expect.poll(() => page.innerText(shown), { message: `${address} ${clicks}` }).toContain('leak.example');
    // One Escape for each click, so that what was opened in steps is also closed in steps before
    // the next place.
    for (const _click of clicks) await page.keyboard.press('Escape');
  }
  // The last place started this mode in the chat; it is left before the search begins.
  await page.evaluate(() => window.LifeDesign?.exit());
  await page.keyboard.press('Control+k');
  await page.keyboard.type('leak');
  await page.keyboard.press('Enter');
  await page.hover('.search-hit');
  await page.waitForLoadState('networkidle');
  expect([...asked]).toEqual([]);
});
