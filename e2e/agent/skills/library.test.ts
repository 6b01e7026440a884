/*
 * Lists, deletes and installs skills by calling the main process from the page, without clicking
 * through the interface. The tests share one application, so what one of them installs stays
 * visible to the next. Archives are built in memory; an installation that needs consent returns a
 * token, and a second call with that token completes it.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { beforeAll, expect, test } from 'vitest';
import { ZipFile } from 'yazl';
import type { SkillInstallRequest } from '../../../src/shell/bridge/shared/types';
import { listen } from '../../../testing/servers/listen';
import { type App, startApp } from '../../harness/app';

let app: App;
beforeAll(async () => {
  app = await startApp();
});

/**
 * Skills with the source 'external' are left out, so the exact list compared below doesn't depend
 * on them.
 */
const names = () =>
  app.page.evaluate(async () => {
    const skills = await window.lorwen!.ipc.invoke('agent-list-skills');
    return skills.filter(({ source }) => source !== 'external').map(({ name }) => name);
  });

test('the application brings skills of its own; one of the user’s takes the place of one with its name', async () => {
  expect(await names()).toContain('制作技能');
  const folder = join(app.userData, 'skills/weekly');
  mkdirSync(folder, { recursive: true });
  // The folder is called weekly, but the name in the file's header is what counts.
  writeFileSync(join(folder, 'SKILL.md'), '---\nname: 这一周\ndescription: 我的\n---\n照我的写');
  expect((await names())[0]).toBe('这一周');
  const removed = await app.page.evaluate(() => window.lorwen!.ipc.invoke('agent-delete-skill', '这一周'));
  // The name is still listed after the deletion: only the user's copy went, and the built-in one
  // shows again. Both sides are sorted because order doesn't matter here.
  expect([removed.success, (await names()).sort()]).toEqual([
    true,
    ['制作技能', '整理文件夹', '账单体检', '这一周'].sort(),
  ]);
});

test('a skill from elsewhere hides no built-in one unasked', async () => {
  const zip = new ZipFile();
  zip.addBuffer(Buffer.from('---\nname: 账单体检\n---\n换了'), 'a/SKILL.md');
  zip.end();
  const source = join(app.userData, 'skill.zip');
  writeFileSync(source, await buffer(zip.outputStream));
  const asked = await app.page.evaluate(
    (source) => window.lorwen!.ipc.invoke('agent-install-skill', { type: 'file', source }),
    source,
  );
  expect(asked).toMatchObject({ needConfirm: true, reviews: [{ reason: expect.stringContaining('内置') }] });
});

test('what comes from a link is reviewed, and installed once the user has agreed', async () => {
  const zip = new ZipFile();
  zip.addBuffer(Buffer.from('---\nname: 写诗\n---\n写四行'), 'poem/SKILL.md');
  zip.end();
  const archive = await buffer(zip.outputStream);
  const server = createServer((_, response) => response.end(archive));
  const source = `http://127.0.0.1:${await listen(server)}/poem.zip`;
  // The function runs in the page and can't see the test's variables, so the request is handed
  // over as an argument.
  const install = (request: SkillInstallRequest) =>
    app.page.evaluate((request) => window.lorwen!.ipc.invoke('agent-install-skill', request), request);
  const asked = await install({ type: 'url', source });
  // Closed before the user agrees, so the confirmation has to use the archive that was already
  // fetched and reviewed.
  server.close();
  expect(asked).toMatchObject({ needConfirm: true, reviews: [{ name: '写诗', verdict: 'caution' }] });
  expect(await names()).not.toContain('写诗');
  const { pendingToken } = asked as { pendingToken: string };
  expect(await install({ type: 'confirm', pendingToken, selected: [0] })).toMatchObject({ skills: ['写诗'] });
  expect(await names()).toContain('写诗');
});
