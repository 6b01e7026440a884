// The whole application on the user folder given. Somebody writes on its canvas and puts pictures there without end. For
// every answered save it prints, for each card, how much is on it.
import { writeSync } from 'node:fs';
import type { wmProject } from '../../src/shell/store/shared/records';
import { startApp } from '../harness/app';

const { page } = await startApp({ userData: process.argv[2] });
page.on('console', (message) => {
  if (message.text().startsWith('{')) writeSync(1, `${message.text()}\n`);
});
await page.waitForSelector('#splash-screen', { state: 'hidden' });
await page.evaluate(() => window.Router?.navigateTo('workmode'));
await page.waitForSelector('.sub-panel:not([inert]) > #wm-project-list');
await page.waitForFunction(() => !window.Motion?.isBusy);
await page.evaluate(() => {
  const store = window.Store as unknown as { save(changes: { workModeProjects?: wmProject[] }): Promise<unknown> };
  const { save } = store;
  store.save = (changes) => {
    const answer = save(changes);
    const cards = changes.workModeProjects?.flatMap(({ nodes }) => nodes);
    const sizes = cards?.map(({ id, title, content }) => [id, title.replace(/^新.*/, '').length + content.length]);
    void answer.then((isKept) => isKept && sizes && console.log(JSON.stringify(Object.fromEntries(sizes))));
    return answer;
  };
});
for (;;) {
  await page.click('#wm-add-node');
  await page.click('#wm-toolbar-menu >> text=图片节点');
  await page.keyboard.type('想到哪里就写到哪里，一直写下去，不用停下来等它保存。', { delay: 60 });
  await page.keyboard.press('Enter');
  // Those of earlier rounds may lie below.
  const empty = await page.locator('.wm-upload').count();
  const chosen = page.waitForEvent('filechooser');
  await page.locator('.wm-upload').last().click();
  const buffer = Buffer.from(`a picture of ${Math.random()}`);
  await (await chosen).setFiles({ name: '图.png', mimeType: 'image/png', buffer });
  await page.waitForFunction((count) => document.querySelectorAll('.wm-upload').length < count, empty);
}
