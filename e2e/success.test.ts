import { existsSync, mkdirSync, renameSync, rmdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import type { StoreKey } from '../src/shell/store/shared/keys';
import type { Route } from '../src/shell/ui/page/api';
import { type App, startApp } from './harness/app';

interface Form {
  name: string;
  /** Where it stands. */
  at: [module: Route, subModule?: string];
  /** The data files that it writes: without one of them it has failed. */
  files: StoreKey[];
  use(page: Page): Promise<void>;
  /** What was typed, by its field: it must be there again. */
  typed?: Record<string, string>;
}

const now = new Date(2026, 2, 5, 9);

async function fill(page: Page, typed: Record<string, string>): Promise<void> {
  for (const [field, text] of Object.entries(typed)) await page.fill(field, text);
}

/** Fills the fields and presses the button. */
function filled(typed: Record<string, string>, button: string): Pick<Form, 'use' | 'typed'> {
  return {
    typed,
    async use(page) {
      await fill(page, typed);
      await page.click(button);
    },
  };
}

const FORMS: Form[] = [
  {
    name: '写日记',
    at: ['memo', 'diary'],
    files: ['diaries'],
    typed: { '#diary-text': '今天下了一整天的雨' },
    async use(page) {
      await page.click('#diary-new-btn');
      await page.keyboard.type('今天下了一整天的雨');
      await page.click('#diary-save-btn');
    },
  },
  {
    name: '添加任务',
    at: ['memo', 'task'],
    files: ['tasks'],
    ...filled({ '#task-text': '浇花', '#task-due-date': '2026-03-09' }, '#task-add-btn'),
  },
  {
    name: '完成任务',
    at: ['memo', 'task'],
    files: ['tasks'],
    use: (page) => page.click('.task-check'),
  },
];

const data = {
  diaries: [{ id: 'diary_1', date: '2026-03-04', content: '昨天', timestamp: 1 }],
  tasks: [{ id: 'task_1', text: '交房租', period: 'daily', completed: false, createdAt: 1 }],
};

/** All that was said to the user since the last call. */
async function watchNotices(page: Page): Promise<() => Promise<string[]>> {
  await page.evaluate(() => {
    const notices: string[] = [];
    Object.assign(window, { notices });
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes)
        for (const node of addedNodes)
          if (node instanceof Element && node.matches('.toast')) notices.push(node.textContent!);
    }).observe(document.body, { childList: true, subtree: true });
  });
  return () => page.evaluate(() => (window as never as { notices: string[] }).notices.splice(0));
}

/** What the user owns and has earned. */
const possessions = (page: Page): Promise<unknown> =>
  page.evaluate(
    (keys) => keys.map((key) => JSON.stringify(window.Store?.load(key as 'tasks'))),
    [
      ...Object.keys(data),
      ...['trash', 'lifeSimEvents', 'lifeSimStats', 'lifeSimMilestones', 'userAchievements', 'challengeEvents'],
    ],
  );

const coins = (page: Page): Promise<unknown> => page.evaluate(() => window.Store?.load('petState')?.coins);

/** Puts a folder in the place of a data file while `act` runs. */
async function without({ userData }: App, key: string, act: () => Promise<void>): Promise<void> {
  const file = join(userData, 'data', `${key}.json`);
  const isThere = existsSync(file);
  if (isThere) renameSync(file, `${file}.kept`);
  mkdirSync(file);
  await act();
  rmdirSync(file);
  if (isThere) renameSync(`${file}.kept`, file);
}

const textOf = (page: Page, field: string): Promise<string> =>
  page.$eval(field, (element) => ('value' in element ? String(element.value) : element.textContent!.trim()));

test('what the disk did not take is no success: nothing is earned or praised, and the typed text is there again', async () => {
  const app = await startApp({ now, data: data as never });
  const { page } = app;
  const notices = await watchNotices(page);
  for (const { name, at, files, use, typed = {} } of FORMS) {
    for (const file of files) {
      await page.evaluate(([module, subModule]) => window.Router?.navigateTo(module, subModule), at);
      await page.waitForFunction(() => !window.Motion?.isBusy);
      await page.clock.runFor(6000);
      await notices();
      const before = [await possessions(page), await coins(page)];
      await without(app, file, async () => {
        await use(page);
        await vi.waitFor(
          async () => expect(await page.$('.toast.error'), `${name} without ${file}`).not.toBeNull(),
          15_000,
        );
        await page.clock.runFor(1000);
        expect({ [name]: await notices() }).toEqual({ [name]: [expect.stringContaining('数据保存到磁盘失败')] });
        expect({ [name]: [await possessions(page), await coins(page)] }).toEqual({ [name]: before });
        for (const [field, text] of Object.entries(typed))
          expect(await textOf(page, field), `${name} ${field}`).toBe(text);
      });
      await page.evaluate(() => {
        for (const dialog of document.querySelectorAll('.modal.show')) dialog.classList.remove('show');
      });
    }
  }
  await app.remove();
});
