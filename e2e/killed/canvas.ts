// The whole application on the user folder given. Somebody writes on its canvas and puts pictures there without end. For
// every answered save, and every letter, it prints how much must be on each card.
import { readFileSync, writeSync } from 'node:fs';
import type { wmProject } from '../../src/shell/store/shared/records';
import { startApp } from '../harness/app';

const { page, go } = await startApp({ userData: process.argv[2] });
page.on('console', (message) => {
  if (message.text().startsWith('{')) writeSync(1, `${message.text()}\n`);
});
await go('workmode');
await page.waitForSelector('.sub-panel:not([inert]) > #wm-project-list');
const icon = readFileSync('assets/icon.png');
const LETTER_MS = 60;
/** At most so many are typed within a second, and until that is on the disk. */
const UNSAVED = 1500 / LETTER_MS;
await page.evaluate((unsaved) => {
  const kept: Record<string, number> = {};
  const say = (): void => console.log(JSON.stringify(kept));
  document.addEventListener('input', ({ target }) => {
    const { id } = (target as Element).closest<HTMLElement>('.workmode-node')!.dataset;
    kept[id!] = Math.max(kept[id!] ?? 0, (target as HTMLInputElement).value.length - unsaved);
    say();
  });
  type Save = (changes: { workModeProjects?: wmProject[] }, value?: unknown) => Promise<unknown>;
  const store = window.Store as unknown as { save: Save };
  const { save } = store;
  store.save = (changes, value) => {
    const answer = save(changes, value);
    const cards = changes.workModeProjects?.flatMap(({ nodes }) => nodes);
    const sizes = cards?.map(({ id, title, content }) => [id, title.replace(/^新.*/, '').length + content.length]);
    void answer.then((isKept) => {
      if (!isKept || !sizes) return;
      Object.assign(kept, Object.fromEntries(sizes));
      say();
    });
    return answer;
  };
}, UNSAVED);
for (;;) {
  await page.click('#wm-add-node');
  await page.click('#wm-tb-menu >> text=图片节点');
  await page.keyboard.type('想到哪里就写到哪里，一直写下去，不用停下来等它保存。'.repeat(3), { delay: LETTER_MS });
  await page.keyboard.press('Enter');
  // Those of earlier rounds may lie below.
  const empty = await page.locator('.wm-upload').count();
  const chosen = page.waitForEvent('filechooser');
  await page.locator('.wm-upload').last().click();
  // What stands behind its end makes it another one.
  const buffer = Buffer.concat([icon, Buffer.from(`${Math.random()}`)]);
  await (await chosen).setFiles({ name: '图.png', mimeType: 'image/png', buffer });
  await page.waitForFunction((count) => document.querySelectorAll('.wm-upload').length < count, empty);
}
