/*
 * Drives the sync card of the settings while a simulated Phone pairs with the running app and
 * exchanges records with it. Each test starts its own app and puts it into the shared variable,
 * which the second test fills again after a restart on the same data folder. Values are compared
 * on the card, in the page's Store, on the disk and in the phone, and most checks poll because the
 * ends agree only after a while.
 */
import { mkdirSync, renameSync, rmdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Phone } from '../../../testing/devices/phone';
import { type App, startApp } from '../../harness/app';
import { useRealClock } from '../../harness/clock';

// Phone and desktop compare the times of their files.
useRealClock();

let app: App;

/**
 * Reads the shared variable when called, so it also works on the app that was started again.
 */
const openCard = () => app.go('settings', 'data');

async function picture(name: string): Promise<void> {
  // Without PICTURES this does nothing, and the test runs the same.
  const folder = process.env.PICTURES;
  if (folder) await app.page.locator('#settings-sync').screenshot({ path: `${folder}/${name}.png` });
}

test('a code that nobody uses disappears after its time, and a new one begins anew', async () => {
  app = await startApp({ fakeTimers: true, now: new Date('2026-03-03T10:00:00') });
  const { page } = app;
  await openCard();
  await page.locator('#settings-sync .switch').click();
  await page.click('#sync-pair-btn');
  // The pattern takes 110 to 129 seconds, so a fresh count may already have ticked a few times.
  await expect.poll(() => page.innerText('#sync-pair-count')).toMatch(/^1[12]\d 秒后过期$/);
  const code = await page.innerText('#sync-pair-code');
  // The fake clock passes this minute at once: from about 120 seconds the count falls to about 60,
  // and 50 to 69 is accepted.
  await page.clock.runFor(60_000);
  expect(await page.innerText('#sync-pair-count')).toMatch(/^[56]\d 秒后过期$/);
  await page.click('#sync-pair-btn');
  await expect.poll(() => page.innerText('#sync-pair-count')).toMatch(/^1[12]\d 秒后过期$/);
  expect(await page.innerText('#sync-pair-code')).not.toBe(code);
  await page.clock.runFor(121_000);
  await expect.poll(() => page.isVisible('#sync-pair-active')).toBe(false);
  expect(app.errors).toEqual([]);
});

test('a phone pairs through the card, and from then on both have what either writes', async () => {
  app = await startApp({ data: { tasks: [{ id: 'a', text: '买菜', completed: false, createdAt: 1 }] as never } });
  const { page } = app;
  await expect.poll(() => app.stored('userId')).toMatch(/^[0-9A-F]{8}$/);
  // Kept to show later that the phone receives this id and that a restart doesn't make a new one.
  const id = app.stored('userId');
  await openCard();
  expect(await page.isVisible('#sync-body')).toBe(false);
  await page.locator('#settings-sync .switch').click();
  await page.click('#sync-pair-btn');
  await expect.poll(() => page.innerText('#sync-pair-count')).toMatch(/^1[12]\d 秒后过期$/);
  await picture('pairing');
  // The string has parts divided by colons: the first is skipped, the second is the port, the
  // third the code.
  const [, port, code] = (await page.innerText('#sync-pair-string')).split(':');
  expect(await page.innerText('#sync-pair-code')).toBe(code);

  const phone = new Phone('mi', Number(port));
  await phone.pair(code!);
  await expect.poll(() => page.innerText('#sync-devices')).toContain('mi 的手机');
  await expect.poll(() => page.isVisible('#sync-pair-active')).toBe(false);
  await picture('paired');

  await phone.sync();
  expect(phone.values.get('userId')?.value).toBe(id);
  const tasks = phone.values.get('tasks')!.value as object[];
  // The phone adds to the list it has just received, so its edit needs the sync before it.
  phone.edit('tasks', [...tasks, { id: 'b', text: '在手机上写的', completed: false, createdAt: 2 }]);
  phone.edit('userName', '阿满');
  // The desktop writes its own task before the phone syncs again. Both lists have grown from the
  // same [a], one to [a, b] and one to [a, c], and neither may replace the other.
  await page.evaluate(() => {
    const mine = { id: 'c', text: '在电脑上写的', completed: false, createdAt: 3 };
    return window.Store?.save('tasks', [...(window.Store.load('tasks') ?? []), mine] as never);
  });
  await phone.sync();
  // Sorted, because the order of the merged tasks is not what is tested.
  const ids = (list: unknown) => (list as { id: string }[]).map((task) => task.id).sort();
  expect(ids(phone.values.get('tasks')?.value)).toEqual(['a', 'b', 'c']);
  await expect.poll(async () => ids(await page.evaluate(() => window.Store?.load('tasks')))).toEqual(['a', 'b', 'c']);
  await expect.poll(() => page.evaluate(() => window.Store?.load('userName'))).toBe('阿满');

  // The switch stays on: the next start listens again.
  await app.quit();
  app = await startApp({ userData: app.userData });
  await openCard();
  await expect.poll(() => app.page.isVisible('#sync-body')).toBe(true);
  expect(app.stored('userId')).toBe(id);
  await app.page.evaluate(() => window.Store?.save('appTheme', 'journal'));
  await picture('journal');
  expect(app.errors).toEqual([]);

  // A phone that could not be removed is still there, and its owner knows.
  const file = join(app.userData, 'syncDevices.json');
  renameSync(file, `${file}.aside`);
  // A folder under the name of the file makes each attempt to write the file fail.
  mkdirSync(file);
  await app.page.click('#sync-devices button');
  await app.page.getByText('「mi 的手机」没有移除掉').waitFor();
  expect(await app.page.innerText('#sync-devices')).toContain('mi 的手机');
  // So does who has switched all of it off, but not for good.
  await app.page.locator('#settings-sync .switch').click();
  await app.page.getByText('下次打开Lorwen会变回开启').waitFor();
  await expect.poll(() => app.page.isVisible('#sync-body')).toBe(false);
  await app.page.locator('#settings-sync .switch').click();
  await expect.poll(() => app.page.isVisible('#sync-body')).toBe(true);
  // The file has to be back before the second removal, which is meant to succeed.
  rmdirSync(file);
  renameSync(`${file}.aside`, file);
  await app.page.click('#sync-devices button');
  await expect.poll(() => app.page.innerText('#sync-devices')).toBe('还没有配对过的手机');
});
