/*
 * Runs the whole app on a faked Monday morning and checks the home page, the top bar and the
 * dialogs opened from them. Each test calls start, which fills the shared app and page that the
 * small helpers below read, so no helper works before it. Records are given at the start or saved
 * through the page's own Store, and the clock is moved by hand. After each test the list of errors
 * must be empty; a test that provokes one has to take it out itself.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import type { StoreKey, StoreValue } from '../../../src/shell/store/shared/keys';
import { WeatherServices } from '../../../testing/servers/weather';
import { type App, type AppOptions, startApp } from '../../harness/app';

/** A Monday. */
const MONDAY = new Date(2026, 2, 2, 9, 5, 3);
/**
 * Counted back from Monday 09:05, so 30 hours ago is Sunday 03:05 and already belongs to last
 * week.
 */
const hoursAgo = (hours: number): number => MONDAY.getTime() - hours * 3_600_000;

let app: App;
let page: Page;

async function start(options: AppOptions = {}): Promise<void> {
  // The options come last, so a test can replace the date or any other default.
  app = await startApp({ fakeTimers: true, now: MONDAY, ...options });
  page = app.page;
  await page.emulateMedia({ reducedMotion: 'reduce' });
}

afterEach(async () => {
  expect(app.errors).toEqual([]);
});

const text = (id: string) => page.locator(`#${id}`).innerText();
/**
 * Answers at once without waiting, so what should appear or vanish later has to be waited for
 * before asking.
 */
const shown = (id: string) => page.locator(`#${id}`).isVisible();
/**
 * Only changes the address. A test that needs the other page to be there waits for its section
 * afterwards.
 */
const go = (hash: string) =>
  page.evaluate((address) => {
    location.hash = address;
  }, hash);
/** Saves as a feature does, and waits for the disk. */
const save = <K extends StoreKey>(key: K, value: StoreValue<K>) =>
  page.evaluate(([name, content]) => window.Store?.save(name, content as never), [key, value] as const);

/**
 * A task is completed exactly when completedAt is given, so the two fields cannot contradict each
 * other.
 */
const task = (id: number, dueDate: string, completedAt: number | null = null) => ({
  id: `task_${id}_1`,
  text: `任务 ${id}`,
  completed: completedAt !== null,
  completedAt,
  dueDate,
  period: 'daily' as const,
  time: null,
  createdAt: hoursAgo(200),
  priority: null,
  repeat: null,
});
const round = (id: string, endedAt: number) => ({ id, minutes: 25, endedAt });

/** Notes what changes in the bar, beside the page and on it, clock and weather aside. */
const watchChanges = () =>
  page.evaluate(() => {
    const changed = new Set<string>();
    const expected = ['navbar-time-clock', 'weather-widget'].map((id) => document.getElementById(id)!);
    // A text node has no id and is noted by its node name, so a failure may list #text beside the
    // ids of elements.
    const watcher = new MutationObserver((changes) => {
      for (const { target } of changes)
        if (!expected.some((part) => part.contains(target))) changed.add((target as Element).id || target.nodeName);
    });
    for (const part of document.querySelectorAll('.top-navbar, [data-sub-panel=welcome], #welcome-section'))
      watcher.observe(part, { subtree: true, childList: true, attributes: true, characterData: true });
    // Kept on window because changes() reads it in a later call, which shares no variables with
    // this one.
    Object.assign(window, { changed });
  });
const changes = () => page.evaluate(() => [...(window as unknown as { changed: Set<string> }).changed]);

test('the very first start: a letter, then a page that is whole and stands still', async () => {
  await start({ data: { changelogReadVersion: '' } });
  const list = page.locator('#changelog-list');
  await list.waitFor();
  expect(await shown('navbar-bell-dot')).toBe(true);
  // Escape must not close the letter: the Tab that follows still lands on something inside its
  // dialog.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Tab');
  expect(await page.evaluate(() => document.activeElement?.closest('.modal')?.id)).toBe('changelog-modal');
  expect(await list.innerText()).toContain('—— Lorwen');
  // Not what is new, but what can be done at once.
  expect(await list.innerText()).toContain('初次见面');
  expect(await shown('changelog-first-diary')).toBe(true);
  await page.click('#changelog-close');
  await list.waitFor({ state: 'hidden' });
  expect(await shown('navbar-bell-dot')).toBe(false);
  await expect.poll(() => app.stored('changelogReadVersion')).toMatch(/^v\d/);

  expect(await text('profile-name')).toBe('朋友');
  expect(await text('navbar-time-date')).toBe('3月2日 周一');
  expect(await text('navbar-time-clock')).toMatch(/^09:05:\d\d$/);
  await expect.poll(() => text('user-id-badge')).toMatch(/^ID\s[0-9A-F]{8}$/);
  for (const id of ['profile-badge', 'overdue-banner', 'checkin-grace-card', 'gf-invite-slot'])
    expect(await shown(id), id).toBe(false);
  expect(await text('gf-line')).toBe('今天还没开始，先来 25 分钟？');

  // Read once, it is still there for the bell.
  await page.click('#navbar-bell');
  // Gives the reopened dialog time to settle, since the next line asks only once whether the
  // button is there.
  await page.clock.runFor(1000);
  expect(await shown('changelog-first-diary')).toBe(false);
  await page.mouse.click(5, 5);
  await list.waitFor({ state: 'hidden' });
});

test('at the start the page is drawn once, however many records are there', async () => {
  await start({ data: { tasks: [task(1, '2026-03-01')], pomodoroHistory: [round('a', hoursAgo(1))] } });
  // Takes effect with the reload below, so the drawings of the first start are not counted.
  await page.addInitScript(() => {
    const drawings: number[] = [];
    Object.assign(window, { drawings });
    // Whatever is drawn in one go is heard of in one go.
    const count = new MutationObserver(() => drawings.push(performance.now()));
    // This script runs before the page has any content, so it watches the document until the line
    // exists and only then counts changes to its children.
    const wait = new MutationObserver(() => {
      const line = document.getElementById('completed-goals');
      if (!line) return;
      wait.disconnect();
      count.observe(line, { childList: true });
    });
    wait.observe(document, { childList: true, subtree: true });
  });
  await app.reload();
  const drawings = () => page.evaluate(() => (window as unknown as { drawings: number[] }).drawings.length);
  await page.clock.runFor(10_000);
  expect(await drawings()).toBe(1);
  // One more drawing after a save proves that the counter works, and that the single one before
  // was not a counter gone deaf.
  await save('tasks', []);
  await expect.poll(drawings).toBe(2);
});

test('once the start picture begins to fade, nothing on the page moves down or up, whatever comes later', async () => {
  // Takes the date from the same Monday as the app, so that its answers fit the faked day.
  const services = new WeatherServices(() => MONDAY.getTime());
  const card = (id: string) => ({ id, title: id, points: ['一条'], tags: [], createdAt: 1 });
  await start({
    splash: true,
    weather: services.answer,
    data: {
      knowledgeCards: ['a', 'b', 'c'].map(card) as never,
      tasks: [task(1, '2026-03-01')],
      checkInData: { '2026-02-28': true },
      pomodoroHistory: [round('a', hoursAgo(30))],
    },
  });
  await page.addInitScript(() => {
    const moved: string[] = [];
    Object.assign(window, { moved });
    type Shift = PerformanceEntry & {
      sources: { node: Element | null; previousRect: DOMRect; currentRect: DOMRect }[];
    };
    new PerformanceObserver((list) => {
      const splash = document.getElementById('splash-screen');
      // Shifts behind the opaque start picture are ignored; they count once its opacity is set to
      // 0 or it is gone.
      if (splash && splash.style.opacity !== '0') return;
      // Only a changed y counts, so a part that merely grows or moves sideways is let through.
      for (const { sources } of list.getEntries() as Shift[])
        for (const { node, previousRect, currentRect } of sources)
          if (previousRect.y !== currentRect.y) moved.push(node?.id || String(node?.nodeName));
    }).observe({ type: 'layout-shift' });
  });
  // Both were seen just now, which is once a day.
  await save('freshStartShownOn', '2026-02-23');
  // Both dates lie a week back, so the reload may show the banner and the invitation again.
  await save('quizInviteDismissedOn', '2026-02-23');
  await page.reload();
  // Each of these can push the others about, so all must have appeared before an empty list means
  // anything. The grace card comes from a check-in on Saturday the 28th with none on Sunday.
  for (const id of ['overdue-banner', 'fresh-start-banner', 'checkin-grace-card', 'gf-invite-text', 'zodiac-entry'])
    await page.waitForSelector(`#${id}`, { state: 'visible' });
  await page.waitForSelector('.weather-day');
  await page.clock.runFor(5000);
  expect(await page.evaluate(() => (window as unknown as { moved: string[] }).moved)).toEqual([]);
});

test('left alone for an hour, the page writes its clock and asks for the weather, nothing else', async () => {
  const services = new WeatherServices(() => MONDAY.getTime());
  // The record in the top bar turns while music plays.
  const data = { tasks: [task(1, '2026-03-02')], bgmSettings: { autoPlay: false } };
  await start({ data, weather: services.answer });
  // Lets the start finish first, so that its own drawing is not taken for a change.
  await page.clock.runFor(10_000);
  await watchChanges();
  // runFor fires each timer as often as it falls due, unlike a jump, so a tick that writes
  // needlessly once a minute would be caught.
  await page.clock.runFor(3_600_000);
  expect(await text('navbar-time-clock')).toMatch(/^10:05/);
  expect(await changes()).toEqual([]);
  // At the start, then every half an hour.
  expect(services.count('forecast')).toBeLessThanOrEqual(3);
});

test('a Monday greets with last week until it is closed, also after a restart', async () => {
  // The round ended on Sunday at 03:05 and the task on Saturday at 17:05, both in the week before
  // this Monday: one round, one task and no cards.
  const data = { pomodoroHistory: [round('a', hoursAgo(30))], tasks: [task(1, '2026-03-01', hoursAgo(40))] };
  await start({ data });
  expect(await text('fresh-start-sub')).toBe('上周：番茄 1 轮 · 任务 1 件 · 知识卡 0 张');
  await go('study');
  await page.waitForSelector('#study-module', { state: 'visible' });
  await go('welcome');
  await page.waitForSelector('#fresh-start-banner', { state: 'visible' });
  await app.quit();
  // The folder is read from the old app before start puts the new one in its place. Nothing has
  // clicked the banner away, yet on the same Monday it does not come a second time.
  await start({ userData: app.userData });
  expect(await shown('fresh-start-banner')).toBe(false);
});

test('a window that stays open over midnight has the new day without a click', async () => {
  await start({
    now: new Date(2026, 2, 1, 23, 58),
    data: { tasks: [task(1, '2026-03-01')], pomodoroHistory: [round('a', new Date(2026, 2, 1, 20).getTime())] },
  });
  await expect.poll(() => text('gf-pomo-num')).toBe('1');
  expect(await shown('overdue-banner')).toBe(false);
  // Three minutes from 23:58 lead to 00:01 on Monday. The round of Sunday evening moves from
  // today's count to last week's, and the task due on Sunday becomes overdue only now.
  await page.clock.runFor(180_000);
  expect(await text('navbar-time-date')).toBe('3月2日 周一');
  expect(await text('gf-pomo-num')).toBe('0');
  expect(await text('overdue-banner-text')).toBe('你有 1 条逾期任务需要处理');
  expect(await text('fresh-start-sub')).toBe('上周：番茄 1 轮 · 任务 0 件 · 知识卡 0 张');
  await page.click('#fresh-start-close');
  expect(await shown('fresh-start-banner')).toBe(false);
});

test('what changes while another page is shown stands on the home page', async () => {
  await start();
  await go('study');
  await page.waitForSelector('#study-module', { state: 'visible' });
  await save('tasks', [task(1, '2026-03-01'), task(2, '2026-03-02')]);
  // Task 1 was due yesterday and task 2 is due today, so one is overdue.
  await expect.poll(() => text('overdue-banner-text')).toBe('你有 1 条逾期任务需要处理');
  // A click needs a visible target, so the banner has to stand above the study page as well.
  await page.click('#overdue-banner-close');
  // Now both are overdue. The hint on the home page must count two, while the banner that was
  // closed stays closed.
  await save('tasks', [task(1, '2026-03-01'), task(2, '2026-02-02')]);
  await go('welcome');
  await page.waitForSelector('#welcome-section', { state: 'visible' });
  expect(await text('today-tasks-hint2')).toBe('已过期 2 项');
  expect(await shown('overdue-banner')).toBe(false);
  await page.click('[data-nav=tasks]');
  await page.waitForFunction(() => location.hash.startsWith('#memo/task'));
});

test('a task that the disk refuses earns no coins; one that it takes does', async () => {
  await start();
  // Whatever the start itself may pay has to be in the account before the coins are read.
  await page.clock.runFor(5000);
  const coins = () => page.evaluate(() => window.Store?.load('petState')?.coins ?? 0);
  const before = await coins();
  const finished = [task(1, '2026-03-02', MONDAY.getTime())];
  // The save fails in here, and the coins must stay as they were. The poll takes the error out of
  // the list, which the check after each test wants empty.
  await app.without('tasks', async () => {
    await save('tasks', finished);
    expect(await coins()).toBe(before);
    await expect.poll(() => app.errors.splice(0).join()).toContain('tasks');
  });
  // The same record again, this time written: the refused attempt must not have used up the
  // reward.
  await save('tasks', finished);
  await expect.poll(coins).toBe(before + 15);
  await app.told('📚 连续学习 1 天，奖励 +15 硬币');
});

test('a round that runs is not ended by the invitation to another', async () => {
  await start();
  await page.click('#gf-pomo');
  // Of 25 minutes, 24:00 are left after one. The pattern also allows 23:59, and a round begun anew
  // by the second click would show 25:00 or 24:59.
  await page.clock.runFor(60_000);
  await page.click('#gf-pomo');
  expect(await text('navbar-pomodoro-label')).toMatch(/^2[34]:/);
  expect(await shown('pomodoro-panel')).toBe(true);
});

test('the profile is changed where it stands; a picture from elsewhere is never asked for', async () => {
  await start({ data: { userData: { avatar: 'https://pictures.example/me.png', city: '杭州' } } });
  const avatar = () => page.$eval('#profile-avatar', (element) => (element as HTMLElement).style.backgroundImage);
  expect(await avatar()).toBe('');
  // Draws a wide picture in the page and takes what follows the comma of its data URL, the base64
  // part that the upload needs as bytes.
  const picture = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1600, height: 400 });
    return canvas.toDataURL().split(',')[1]!;
  });
  const file = { name: 'me.png', mimeType: 'image/png', buffer: Buffer.from(picture, 'base64') };
  await page.setInputFiles('#avatar-upload', file);
  await app.told('头像上传成功');
  const size = await page.evaluate(
    async (image) => {
      // Cuts url(" from the front and ") from the end of the CSS value, leaving the bare data URL.
      const { width, height } = await window.ImageUtils!.loadImageFromDataURL(image.slice(5, -2));
      return [width, height];
    },
    await avatar(),
  );
  // The longer side goes from 1600 to 512, a factor of 0.32, and 400 × 0.32 = 128 keeps the
  // proportions.
  expect(size).toEqual([512, 128]);

  await page.click('#profile-name');
  // A name of blanks only is not taken, and the old one stays; the next one loses the blanks
  // around it.
  await page.fill('#name-input', '  ');
  await page.keyboard.press('Enter');
  expect(await text('profile-name')).toBe('朋友');
  await page.click('#profile-name');
  await page.fill('#name-input', ' 小满 ');
  await page.keyboard.press('Enter');
  await app.told('名称修改成功');
  // No Enter follows here: the signature has to be saved by typing or by the click that moves on.
  await page.fill('#profile-signature', ' 慢慢来 ');
  await page.click('#mbti-personality');
  await page.click('#mbti-modal >> text=INFP');
  await app.told('MBTI人格类型已更新');
  expect(app.stored('userName')).toBe('小满');
  // The city was there from the start and is touched by no step, so each change must keep the
  // other fields of the record.
  expect(app.stored('userData')).toMatchObject({ signature: '慢慢来', mbti: 'INFP', city: '杭州' });
});

test('every card, entry and key of the day leads where it says', async () => {
  const services = new WeatherServices(() => MONDAY.getTime());
  await start({ data: { tasks: [task(1, '2026-03-01')] }, weather: services.answer });
  // Where a dialog is named, the address is #welcome before and after, so only the dialog proves
  // that the press worked. The logo is pressed from the study page for the same reason.
  const ways: [way: string, press: () => Promise<void>, address: string, dialog?: string][] = [
    ['任务', () => page.click('[data-nav=tasks]'), '#memo/task'],
    ['日记', () => page.click('[data-nav=diary]'), '#memo/diary'],
    ['支出', () => page.click('[data-nav=finance]'), '#finance/monthly'],
    ['学习', () => page.click('[data-nav=study]'), '#study'],
    ['逾期', () => page.click('#overdue-banner >> text=查看'), '#memo/task/itinerary'],
    ['时钟', () => page.click('#navbar-time-clock'), '#calendar'],
    ['头像', () => page.click('#navbar-avatar'), '#settings/profile'],
    ['标志', () => go('study').then(() => page.click('.navbar-logo')), '#welcome'],
    ['Ctrl+1', () => page.keyboard.press('Control+1'), '#calendar'],
    ['Ctrl+N', () => page.keyboard.press('Control+n'), '#welcome', 'search-modal'],
    ['星座', () => page.click('#zodiac-entry'), '#welcome', 'zodiac-modal'],
    ['签到', () => page.click('#mood-checkin-btn'), '#welcome', 'mood-select-modal'],
  ];
  for (const [way, press, address, dialog] of ways) {
    await press();
    // The message names the way in a failure, since all of them share this one line.
    await expect.poll(() => page.evaluate(() => location.hash), { message: way }).toBe(address);
    if (dialog) {
      await page.waitForSelector(`#${dialog}.show`);
      await page.keyboard.press('Escape');
      await page.waitForSelector(`#${dialog}`, { state: 'hidden' });
    }
    // Back to the start each time, as the next card or entry may exist only on the home page.
    await go('welcome');
    await page.waitForSelector('#welcome-section', { state: 'visible' });
  }
});

test('the help opens where it is asked to, at its top, and Escape leaves it', async () => {
  await start();
  await page.click('#help-open-btn');
  const heading = page.locator('#help-body h2');
  expect(await heading.innerText()).toBe('任务清单');
  await page.click('.help-nav-item >> text=记忆系统');
  expect(await heading.innerText()).toBe('记忆系统');
  // The search leads to sections that have no entry.
  await page.evaluate(() => window.openHelp?.('sync'));
  expect(await heading.innerText()).toBe('手机与电脑同步');
  expect(await page.locator('.help-nav-item.active').count()).toBe(0);
  const body = page.locator('#help-body');
  // Scrolled away from the top in another section, so that the reopened help has both to forget:
  // it must show the first section at position 0.
  await body.evaluate((element) => element.scrollTo(0, 100));
  await page.keyboard.press('Escape');
  await heading.waitFor({ state: 'hidden' });
  await page.click('#help-open-btn');
  expect(await heading.innerText()).toBe('任务清单');
  expect(await body.evaluate(({ scrollTop }) => scrollTop)).toBe(0);
});
