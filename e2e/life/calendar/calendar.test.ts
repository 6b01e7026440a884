/*
 * Drives the calendar in month and week view, along with the check-in, the moods and the date
 * picker, on a clock that starts at 5 March 2026 unless a test sets another. `start` launches the
 * app and fills the shared `app` and `page`, which the helpers below read, so each test calls it
 * first. It also answers the requests to the holiday service or cuts them off. After each test the
 * errors of the app are checked, apart from those of a cut connection.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { shiftDay } from '../../../src/base/data/shared/days';
import { localAlmanac } from '../../../src/life/calendar/shared/almanac';
import { type App, type AppOptions, startApp } from '../../harness/app';

const TODAY = '2026-03-05';
/**
 * Months count from 0, so this is 09:00 local time on TODAY.
 */
const NOW = new Date(2026, 2, 5, 9);

let app: App;
let page: Page;

/** Without `holidays` the service can't be reached. */
async function start(options: AppOptions = {}, holidays?: object): Promise<void> {
  // The options come last, so a test can set its own `now`.
  app = await startApp({ fakeTimers: true, now: NOW, ...options });
  page = app.page;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  // The page asks another origin and couldn't read the answer without this header.
  const headers = { 'Access-Control-Allow-Origin': '*' };
  await page
    .context()
    .route('https://timor.tech/**', (route) =>
      holidays ? route.fulfill({ json: { code: 0, holiday: holidays }, headers }) : route.abort(),
    );
}

afterEach(async () => {
  // Chromium reports an aborted request this way, which is expected without `holidays`.
  expect(app.errors.filter((error) => !error.includes('net::ERR_FAILED'))).toEqual([]);
});

const open = async (hash: string, element: string): Promise<void> => {
  await page.evaluate((address) => {
    location.hash = address;
  }, hash);
  await page.waitForSelector(element);
};
const text = (selector: string) => page.locator(selector).innerText();
const cell = (day: string) => `.calendar-day[data-day="${day}"]`;
const column = (day: string) => `.week-column[data-day="${day}"]`;
const dots = (day: string) =>
  page.$$eval(`${cell(day)} i`, (marks) => marks.map((mark) => (mark as HTMLElement).title));

const task = (id: number, dueDate: string, more = {}) => ({
  id: `task_${id}_1`,
  text: `任务 ${id}`,
  completed: false,
  completedAt: null,
  dueDate,
  createdAt: id,
  period: 'daily' as const,
  time: null,
  priority: null,
  repeat: null,
  ...more,
});
/**
 * Today has two open tasks, a diary of each of the two kinds told apart by the id, and one entry
 * of everything else. The 3rd has only a `petdiary_` entry and the 4th only an overdue task, to
 * show what they do by themselves.
 */
const oneOfEach = {
  tasks: [task(1, TODAY), task(2, '2026-03-04'), task(3, TODAY, { priority: 'high' })],
  diaries: [
    { id: 'petdiary_9', date: TODAY, content: '它今天很乖', timestamp: 9 },
    { id: 'diary_1', date: TODAY, content: '今天去看了<b>玉兰</b>，开得正好，花期 <5 天、>3 天', timestamp: 1 },
    { id: 'petdiary_8', date: '2026-03-03', content: '睡了一天', timestamp: 8 },
  ],
  transactions: [
    { id: 'x', type: 'expense' as const, category: '餐饮', amount: 12.5, date: TODAY, note: '', timestamp: 1 },
  ],
  studyGoals: [{ id: 'g', title: '三体', total: 4, completed: 3, unit: '本', category: '阅读', deadline: TODAY }],
  moodRecords: [{ date: TODAY, mood: '快乐', createdAt: 1, updatedAt: 1 }],
  userData: { birthday: '3-5' },
} as unknown as AppOptions['data'];

test('without a network the month is there at once; a day with one of each shows them in month, week and card', async () => {
  await start({ data: oneOfEach });
  await open('calendar', cell(TODAY));
  expect((await text('#current-month')).replace(/\s+/g, ' ')).toBe('03 MARCH 2026 · 农历正月');
  // Tasks are counted together, while the mood has no dot but a face in the cell.
  expect(await dots(TODAY)).toEqual(['截止任务 ×2', '有日记', '有支出', '学习目标截止 ×1', '🎂 生日']);
  expect(await dots('2026-03-01')).toEqual(['吉日']);
  expect(await dots('2026-03-04')).toEqual(['过期任务 ×1']);
  expect((await text(cell(TODAY))).split('\n')).toEqual(['5', '十七', '😊']);
  expect(await dots('2026-03-03')).not.toContain('有日记');

  // In a window this low the card has to stay clear of the day's cell, on either side, and still
  // end above the lower edge.
  await page.setViewportSize({ width: 900, height: 600 });
  await page.click(cell(TODAY));
  const [day, beside] = await Promise.all(
    [cell(TODAY), '#day-detail-popup'].map((element) => page.locator(element).boundingBox()),
  );
  expect(beside!.x >= day!.x + day!.width || beside!.x + beside!.width <= day!.x).toBe(true);
  expect(beside!.y + beside!.height).toBeLessThan(600);
  // The card drops the `<b>` tags but keeps `<5` and `>3`, which only look like tags; 3 of 4 books
  // make 75%.
  const card = await text('#day-detail-popup');
  for (const part of [
    '2026年3月5日',
    '今天是你的生日',
    '任务 3',
    '75%',
    '今天去看了玉兰，开得正好，花期 <5 天、>3 天',
    '支出 ¥12.50',
    '农历正月十七',
  ])
    expect(card).toContain(part);
  await page.keyboard.press('Escape');
  expect(await page.isVisible('#day-detail-popup')).toBe(false);

  await page.click('[data-view=week]');
  expect(await text('#week-range')).toBe('3月1日 - 3月7日');
  // The tick circle of each task is a line of its own and is left out. The task with high priority
  // comes before the plain one. The diary is cut after ten characters with its tags left as text:
  // five signs, `<b>` and two more.
  const shown = (await text(column(TODAY))).split('\n').filter((line) => line !== '○');
  expect(shown).toEqual(['任务 3', '任务 1', '今天去看了<b>玉兰...', '-¥12.50 餐饮', '三体 (75%)']);
  expect(await text('.week-day-head.today')).toMatch(/😊🎂/);
});

test('a ticked task shows so at once, and not when the disk refuses it', async () => {
  await start({ data: { tasks: [task(1, TODAY)] } });
  await open('calendar', cell(TODAY));
  await page.click(cell(TODAY));
  const row = page.locator('.day-detail-task');
  await app.without('tasks', async () => {
    await row.click();
    await app.told('保存到磁盘失败');
    expect(await row.innerText()).toContain('○');
    // What the refused save reported is expected here; the list is emptied in place, since
    // `afterEach` reads it again.
    app.errors.length = 0;
  });
  await row.click();
  expect(await row.innerText()).toContain('✓');
});

test('a new month takes the page along, but not whoever has turned to another', async () => {
  await start({ now: new Date(2026, 0, 31, 23, 58) });
  await open('calendar', cell('2026-01-31'));
  // Three minutes from 23:58 lead past midnight into February.
  await page.clock.runFor(180_000);
  await page.waitForSelector(`${cell('2026-02-01')}.today`);
  await page.click('#next-month');
  await page.clock.fastForward(86_400_000);
  // Once the bar shows the new day the page has noticed it; only then does it mean something that
  // March is still open.
  await page.waitForFunction(() => document.getElementById('navbar-time-date')?.textContent?.includes('2月2日'));
  expect(await page.isVisible(cell('2026-03-01'))).toBe(true);
  await page.click('#week-today-btn');
  await page.waitForSelector(`${cell('2026-02-02')}.today`);
  // With the keyboard it opens at its element, not in the window's corner.
  await page.focus('#current-month');
  await page.keyboard.press('Enter');
  const [title, picker] = await Promise.all(
    ['#current-month', '.month-picker-popup'].map((element) => page.locator(element).boundingBox()),
  );
  expect(picker!.y).toBeGreaterThan(title!.y + title!.height);
  await page.click('#month-picker-grid >> text=十二月');
  await page.waitForSelector(cell('2026-12-31'));
});

test('the year is synchronised: holidays of the service, and the almanac, also where a model’s guess stood', async () => {
  // As many days as are kept, all of them later.
  const later = Array.from({ length: 799 }, (_, index) => shiftDay('2028-01-02', index));
  const dates = Object.fromEntries(later.map((day) => [day, localAlmanac(day)]));
  const guess = { ...localAlmanac('2028-01-01'), yi: '乱猜' };
  // With the guess there are 800 days, so the year 2026 only gets in if later days make way.
  const huangliCache = { dates: { ...dates, '2028-01-01': guess }, syncedAt: 1 };
  await start({ data: { huangliCache } }, { '03-09': { holiday: true, name: '植树假', wage: 1 } });
  await open('calendar', cell(TODAY));
  await expect.poll(() => text(cell('2026-03-09'))).toContain('植树假');
  const almanac = () => page.evaluate(() => window.Store?.load('huangliCache')?.dates ?? {});
  // No button has been pressed yet: the guess has to be replaced without one.
  await expect.poll(async () => (await almanac())['2028-01-01']?.yi).not.toBe('乱猜');
  await page.click('#sync-calendar-btn');
  await page.waitForSelector('#sync-calendar-btn:not(.loading):text("黄历同步")');
  const thisYear = async () => Object.keys(await almanac()).filter((day) => day.startsWith('2026-')).length;
  await expect.poll(thisYear).toBe(365);
});

test('a check-in is praised with its streak, also the one that makes up for yesterday', async () => {
  // Six days in a row, then a gap on the 4th. Making up for it gives 6 + 1 = 7, and today's
  // check-in 8.
  const days = ['02-26', '02-27', '02-28', '03-01', '03-02', '03-03'];
  await start({ data: { checkInData: Object.fromEntries(days.map((day) => [`2026-${day}`, true as const])) } });
  await page.click('#grace-repair-btn');
  await expect.poll(() => text('#mood-select-heading')).toBe('昨天是什么心情？');
  await page.click('[data-mood=calm]');
  await expect.poll(() => text('#checkin-celebrate-streak')).toBe('连续 7 天 · 一周达成');
  await expect.poll(() => app.stored('checkInData')).toMatchObject({ '2026-03-04': 'repaired' });
  // It may be over by itself.
  await page.dispatchEvent('#checkin-celebrate-overlay', 'click');
  await page.clock.runFor(3000);
  await page.click('#mood-checkin-btn');
  await page.click('[data-mood=happy]');
  await expect.poll(() => text('#checkin-celebrate-streak')).toBe('已连续签到 8 天');
  // Arrays must match in length too, so each day has one mood, yesterday's first.
  await expect.poll(() => app.stored('moodRecords')).toMatchObject([{ mood: 'calm' }, { date: TODAY, mood: 'happy' }]);
  await page.clock.runFor(5000);
  await page.click('#mood-checkin-btn');
  expect(await page.getAttribute('.mood-option.active', 'data-mood')).toBe('happy');
});

test('a question for today’s mood is gone tomorrow, and yesterday keeps its own', async () => {
  await start({
    now: new Date(2026, 0, 31, 23, 58),
    data: { moodRecords: [{ date: '2026-01-31', mood: 'sad', createdAt: 1, updatedAt: 1 }] },
  });
  await page.click('#mood-checkin-btn');
  await page.waitForSelector('[data-mood=sad].active');
  // Midnight passes while the question is open. It has to close, or the answer could land on a day
  // it wasn't asked for.
  await page.clock.runFor(180_000);
  await page.waitForSelector('#mood-select-modal', { state: 'hidden' });
  await page.click('#mood-checkin-btn');
  await page.click('[data-mood=happy]');
  const moods = [{ mood: 'sad' }, { date: '2026-02-01', mood: 'happy' }];
  await expect.poll(() => app.stored('moodRecords')).toMatchObject(moods);
});

test('a double click opens the card of a day or the choice of months, and presses nothing in them', async () => {
  const tasks = [1, 2, 3, 4, 5].map((id) => task(id, TODAY));
  // The small window leaves little room beside the task, so the card may open under the pointer
  // and receive the second click.
  await start({ size: { width: 720, height: 450 }, data: { tasks } });
  await open('calendar', cell(TODAY));
  await page.dblclick('#current-month');
  // This click only succeeds if the choice of months is still open after the double click.
  await page.click('#month-picker-grid .active');
  await page.click('[data-view=week]');
  await page.locator('.week-task-text').first().waitFor();
  for (const name of await page.locator('.week-task-text').all()) {
    await name.dblclick();
    await page.click('#day-detail-close');
  }
  expect(await page.locator('.week-task.completed').count()).toBe(0);
});

test('a free place in the week takes a task for its day', async () => {
  await start();
  await open('calendar', cell(TODAY));
  await page.click('[data-view=week]');
  // The click lands in the middle of the column, which is free because no tasks are stored.
  await page.click(column('2026-03-03'));
  await page.press('#task-quick-text', 'Enter');
  await app.told('请输入任务内容');
  await page.fill('#task-quick-text', '背单词');
  await page.fill('#task-quick-start', '08:00');
  await page.fill('#task-quick-end', '09:00');
  await page.selectOption('#task-quick-repeat', 'weekly');
  await page.press('#task-quick-end', 'Enter');
  await page.waitForSelector(`${column('2026-03-03')} >> text=背单词（08:00-09:00）`);
  // Only these fields are compared; the end time is checked through the text in the column above.
  const stored = { dueDate: '2026-03-03', time: '08:00', repeat: { type: 'weekly', interval: 1 } };
  await expect.poll(() => app.stored('tasks')).toMatchObject([stored]);
});

test('every date field has the picker, by pointer and by keys, also in a dialog', async () => {
  const goal = { id: 'g', title: '三体', total: 4, completed: 3, unit: '本', category: '阅读', createdAt: 1 };
  await start({ data: { studyGoals: [{ ...goal, deadline: '2026-02-14' }] } as never });
  // It comes with the calendar's script.
  await page.waitForFunction(() => window.CalendarMood?.quotes);
  await open('study', '.goal-card');
  await page.click('.goal-card [title="编辑"]');
  // The dialog moves the focus to its title; going on before that could take the focus from the
  // date field again.
  await page.waitForSelector('#goal-edit-title:focus');
  const field = page.locator('#goal-edit-deadline');
  const picker = page.locator('.date-picker-popup');
  await field.click({ position: { x: 20, y: 12 } }); // On the year.
  await expect.poll(() => text('#dp-day-grid .active')).toBe('14');
  await page.click('#dp-month-grid >> text="三月"');
  // Another month starts at its first day and doesn't keep the 14th.
  await expect.poll(() => text('#dp-day-grid .active')).toBe('1');
  await page.click('#dp-day-grid [data-day="2026-03-20"]');
  expect(await field.inputValue()).toBe('2026-03-20');

  await page.keyboard.press('F4');
  // From 20 March: a week down is the 27th, one to the right the 28th, a page down 28 April.
  for (const key of ['ArrowDown', 'ArrowRight', 'PageDown', 'Enter']) await page.keyboard.press(key);
  expect(await field.inputValue()).toBe('2026-04-28');
  expect(await picker.isVisible()).toBe(false);
  // Beside the picker is not beside the dialog.
  await field.click();
  await page.mouse.click(5, 300);
  expect([await picker.isVisible(), await field.isVisible()]).toEqual([false, true]);
  await field.click();
  await page.keyboard.press('Escape');
  expect([await picker.isVisible(), await field.isVisible()]).toEqual([false, true]);
  await field.click();
  await page.click('#dp-clear');
  expect(await field.inputValue()).toBe('');
  await page.focus('#goal-edit-title');
  // Coming back starts at the first part of the field, so eight digits fill year, month and day in
  // turn.
  await field.focus();
  await page.keyboard.type('20260328');
  expect(await field.inputValue()).toBe('2026-03-28');
  await field.evaluate((input: HTMLInputElement) => {
    input.min = '2026-03-10';
  });
  // Opens the picker as F4 does. The limit was set while the field was already in use, so the
  // picker has to read it on opening; the 10th itself is allowed.
  await page.keyboard.press('Alt+ArrowDown');
  expect(await page.isDisabled('#dp-day-grid [data-day="2026-03-09"]')).toBe(true);
  await page.click('#dp-day-grid [data-day="2026-03-10"]');
  await page.click('#goal-edit-save');
  await expect.poll(() => app.stored('studyGoals')).toMatchObject([{ deadline: '2026-03-10' }]);
});
