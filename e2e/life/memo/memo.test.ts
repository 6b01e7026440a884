/*
 * Works with diaries, tasks and the film collection through the page, and checks both what is
 * shown and what is stored. Each test starts its own app with a fake clock set to `now` and goes
 * to its tab with `openMemo`. Existing records are handed in as `data`, and results are read with
 * `app.stored`, polled where writing may lag behind the display. Many steps are awkward ones, such
 * as double presses, open compositions, a refused write or a crash, because text, focus and order
 * have to survive them.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { oneOf, rng } from '../../../src/base/data/shared/random';
import { groupTasks } from '../../../src/life/memo/shared/task-groups';
import type { DiaryRecord, TaskRecord } from '../../../src/shell/store/shared/records';
import { type App, startApp } from '../../harness/app';

/**
 * Tuesday, 3 June 2025, at 20:30, as months count from 0. The due dates and weekday names expected
 * below rest on this day.
 */
const now = new Date(2025, 5, 3, 20, 30);

async function openMemo({ page, go }: App, tab: string): Promise<void> {
  await go('memo', 'reflection');
  await page.click(`.tab-btn[data-tab=${tab}]`);
}

/**
 * Settles once the draft status contains the text. The crash below waits for this, as a draft that
 * isn't saved yet couldn't be restored.
 */
const status = (page: Page, text: string): Promise<unknown> =>
  page.waitForFunction((part) => document.getElementById('diary-draft-status')!.textContent!.includes(part), text);

/** A closing line break takes no line of its own. */
const editorText = async (page: Page): Promise<string> => (await page.innerText('#diary-text')).trimEnd();

test('a diary outlives a crash, a change of date and a failed write, and is exported as a PDF', async () => {
  const first = await startApp({ fakeTimers: true, now });
  await openMemo(first, 'diary');
  await first.page.click('#diary-new-btn');
  await first.page.keyboard.type('今天下了一整天的雨。');
  await first.page.keyboard.press('Enter');
  await first.page.keyboard.type('看到了彩虹');
  await status(first.page, '草稿已保存');
  const debugging = await first.page.context().newCDPSession(first.page);
  // Listened for before the crash is asked for, so that the event can't be missed. The command may
  // itself fail along with its page, hence the empty catch.
  const crashed = first.page.waitForEvent('crash');
  debugging.send('Page.crash').catch(() => {});
  await crashed;
  await first.quit();

  // With the same user data the second app finds the draft that the crashed one left behind.
  const app = await startApp({ fakeTimers: true, now, userData: first.userData });
  const { page } = app;
  await openMemo(app, 'diary');
  await page.click('#diary-new-btn');
  await status(page, '已恢复草稿');
  expect(await editorText(page)).toBe('今天下了一整天的雨。\n看到了彩虹');

  await page.click('#diary-draft-discard');
  // Discarding asks first, and a no keeps the draft: the same text is continued below.
  await page.click('#confirm-cancel');

  // Typed and left within the two seconds of the autosave.
  await page.focus('#diary-text');
  await page.keyboard.press('ControlOrMeta+End');
  await page.keyboard.type('！');
  // One day back and one forward lead to 3 June again, the date that is stored later. The text has
  // to come along on both steps, although the autosave may not have seen the last character.
  for (const step of ['before', 'after']) {
    await page.click(`#diary-day-${step}`);
    expect(await editorText(page)).toBe('今天下了一整天的雨。\n看到了彩虹！');
  }

  // In here writing `diaries` is refused. The editor must keep its text so that saving can be
  // tried again.
  await app.without('diaries', async () => {
    await page.click('#diary-save-btn');
    await app.told('数据保存到磁盘失败');
    expect(await editorText(page)).toContain('彩虹！');
  });

  // Ctrl+Enter saves, but not while an input method is composing, when Enter belongs to the
  // composition. The event is built by hand to set `isComposing`.
  const savedWhileComposing = await page.evaluate(() => {
    const key = { key: 'Enter', ctrlKey: true, isComposing: true, bubbles: true };
    document.getElementById('diary-text')!.dispatchEvent(new KeyboardEvent('keydown', key));
    return window.Store?.load('diaries') ?? [];
  });
  expect(savedWhileComposing).toEqual([]);
  await page.focus('#diary-text');
  // Two presses must make one diary. `toMatchObject` also compares the length of an array, so a
  // second record would fail the check below.
  for (const _ of ['pressed', 'twice']) await page.keyboard.press('Control+Enter');
  await app.told('日记保存成功');
  expect(app.stored('diaries')).toMatchObject([{ date: '2025-06-03', content: '今天下了一整天的雨。\n看到了彩虹！' }]);
  await expect.poll(() => app.stored('diaryDrafts')).toEqual([]);

  await page.click('.diary-card');
  await page.click('#diary-preview-pdf');
  const pdf = join(app.userData, 'downloads/Lorwen日记-2025-06-03.pdf');
  // A PDF starts with %PDF-, so the first five bytes tell that the export has arrived. In latin1
  // one byte is one character.
  await expect.poll(() => readFileSync(pdf, 'latin1').slice(0, 5)).toBe('%PDF-');
});

test('an edited diary keeps its unsaved text apart from a new one of the same day, also from focus mode', async () => {
  const diary: DiaryRecord = { id: 'diary_1_1', date: '2025-06-03', content: '原文', timestamp: now.getTime() - 9000 };
  const app = await startApp({ fakeTimers: true, now, data: { diaries: [diary] } });
  const { page } = app;
  await openMemo(app, 'diary');
  const edit = async (): Promise<void> => {
    await page.hover('.diary-card');
    await page.click('[data-action=edit]');
  };
  await edit();
  await page.click('#diary-focus-btn');
  await page.waitForSelector('#diary-edit-modal', { state: 'hidden' });
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.type('改到一半');
  await page.keyboard.press('Escape');
  await page.click('#diary-cancel-btn');
  // The unsaved change belongs to the diary that was edited and not to its date, so a new diary of
  // the same day opens empty, and editing brings the change back.
  await page.click('#diary-new-btn');
  expect(await editorText(page)).toBe('');
  await page.click('#diary-cancel-btn');

  await edit();
  expect(await editorText(page)).toBe('改到一半');
  // A pasted picture holds no text to put in the place of what is selected.
  await page.keyboard.press('ControlOrMeta+A');
  // The clipboard holds a file and no plain text. Handled as a paste of empty text, it would wipe
  // out the selected words.
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(['…'], '照片.png', { type: 'image/png' }));
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
  });
  expect(await editorText(page)).toBe('改到一半');
  await page.click('#diary-draft-discard');
  expect(await editorText(page)).toBe('原文');
  // The template goes in behind 原文 on a line of its own, and 早睡 is typed after its three numbers.
  // Saving keeps the id and the timestamp of the first writing.
  await page.selectOption('#diary-template', 'tomorrow-plan');
  await page.keyboard.type('早睡');
  await page.click('#diary-save-btn');
  await app.told('日记已更新');
  expect(app.stored('diaries')).toMatchObject([
    { id: diary.id, timestamp: diary.timestamp, content: '原文\n明日计划：\n\n1. \n2. \n3. \n早睡' },
  ]);
  expect(app.errors).toEqual([]);
});

test('an edited diary takes its text along to another day, whatever is written there', async () => {
  // Index 0 is 晚上的 on 3 June, index 1 is 白天的 on 2 June, with timestamps one day, or 86,400,000 ms,
  // apart.
  const diaries = ['晚上的', '白天的'].map((content, index): DiaryRecord => {
    const timestamp = now.getTime() - index * 86_400_000;
    return { id: `diary_${timestamp}_1`, date: `2025-06-0${3 - index}`, content, timestamp };
  });
  const app = await startApp({ fakeTimers: true, now, data: { diaries } });
  const { page } = app;
  await openMemo(app, 'diary');
  const edit = async (): Promise<void> => {
    await page.hover('.diary-card >> nth=0');
    await page.click('[data-action=edit] >> nth=0');
  };
  await edit();
  await page.fill('#diary-date', '2025-06-01');
  // One step on from 1 June leads to 2 June, where 白天的 already is. The editor has to go on with
  // the text being edited and must not load the one of that day.
  await page.click('#diary-day-after');
  await page.focus('#diary-text');
  await page.keyboard.press('ControlOrMeta+End');
  await page.keyboard.type('雨');
  expect(await editorText(page)).toBe('晚上的雨');
  await page.click('#diary-cancel-btn');
  // Opening and leaving a new diary in between must neither take over nor clear the draft of the
  // edited one.
  await page.click('#diary-new-btn');
  await page.click('#diary-cancel-btn');

  await edit();
  expect(await editorText(page)).toBe('晚上的雨');
  // The field accepts this as a date, so it is the saving that has to stop, with a word beside the
  // field.
  await page.fill('#diary-date', '2612-06-03');
  await page.click('#diary-save-btn');
  await page.waitForSelector('.field-word:has-text("日期写成了 2612 年")');
  await page.fill('#diary-date', '2025-06-03');
  await page.click('#diary-day-before');
  await page.click('#diary-save-btn');
  await app.told('日记已更新');
  // Both diaries are on 2 June now. They are told apart by their ids, so neither replaces the
  // other.
  expect(app.stored('diaries')).toMatchObject([
    { id: diaries[0]!.id, date: '2025-06-02', content: '晚上的雨' },
    { id: diaries[1]!.id, date: '2025-06-02', content: '白天的' },
  ]);
  await expect.poll(() => app.stored('diaryDrafts')).toEqual([]);
  expect(app.errors).toEqual([]);
});

test('diaries and tasks are read, changed and deleted with the keyboard, which goes on where the deleted one stood', async () => {
  const diaries = ['今天的', '昨天的', '前天的'].map((content, index): DiaryRecord => {
    const timestamp = now.getTime() - index * 86_400_000;
    return { id: `diary_${timestamp}_1`, date: '2025-06-03', content, timestamp };
  });
  // Only id, text and creation time are given, hence the cast below. Each task is 1 ms older than
  // the one before, and the list shows them in this order.
  const tasks = ['交稿', '体检', '买菜'].map((text, index) => ({
    id: `task_${index}`,
    text,
    createdAt: now.getTime() - index,
  }));
  const app = await startApp({ fakeTimers: true, now, data: { diaries, tasks: tasks as never } });
  const { page } = app;
  const focused = (): Promise<string> => page.evaluate(() => document.activeElement!.textContent!.trim());
  await openMemo(app, 'diary');
  await page.locator('.diary-card').first().press('Enter');
  await page.waitForSelector('#diary-preview-modal.show');
  expect(await focused()).toBe('今天的');
  await page.click('#diary-preview-edit');
  expect(await editorText(page)).toBe('今天的');
  // The click is part of what is polled, so it is repeated until the dialog is gone.
  const clickBeside = async () => {
    await page.mouse.click(5, 300);
    return page.isVisible('#diary-edit-modal');
  };
  await expect.poll(clickBeside).toBe(false);

  // Two quick presses ask, and answer nothing.
  await page.locator('[data-action=remove]').first().focus();
  // The first Enter brings up the question, and the second follows too quickly to be meant as an
  // answer. Only once the dialog is no longer inert may Enter delete.
  await app.quickly('Enter', 'Enter');
  await page.waitForSelector('#confirm-modal.show .modal-content:not([inert])');
  await page.keyboard.press('Enter');
  await page.waitForSelector('#confirm-modal', { state: 'hidden' });
  await expect.poll(() => focused()).toContain('昨天的');

  await openMemo(app, 'task');
  await page.focus('.task-item-text');
  const setSpeed = (factor: number) => page.evaluate((speed) => window.Motion!.setSpeed(speed), factor);
  // Halts the running animations of the first row or brings them to their end, which decides
  // whether the row or the question leaves first.
  const flight = (act: 'pause' | 'finish') =>
    page.evaluate((does) => {
      for (const move of document.querySelector('.task-item')!.getAnimations()) move[does]();
    }, act);
  // In the first round the row is paused until the question is gone; in the second it is finished
  // while the question is still moving slowly. Focus has to land on the next task both times: 体检
  // after 交稿, then 买菜 after 体检.
  for (const [first, next] of [
    ['question', '体检'],
    ['task', '买菜'],
  ]) {
    await page.keyboard.press('Control+d');
    await page.waitForSelector('#confirm-modal.show .modal-content:not([inert])');
    // Either may be the first to leave the screen.
    await setSpeed(0.01);
    await page.keyboard.press('Enter');
    await flight(first === 'task' ? 'finish' : 'pause');
    await setSpeed(1);
    await page.waitForSelector('#confirm-modal', { state: 'hidden' });
    if (first === 'question') await flight('finish');
    await app.told('任务已移入回收站');
    expect(await focused(), `${first} first`).toBe(next);
  }
  expect(app.errors).toEqual([]);
});

test('a long list of diaries grows in its order when its end comes near', async () => {
  const diaries = Array.from({ length: 120 }, (_, index): DiaryRecord => {
    const timestamp = now.getTime() - index * 86_400_000;
    return { id: `diary_${timestamp}_1`, date: '2025-01-01', content: `第 ${index} 篇`, timestamp };
  });
  const app = await startApp({ fakeTimers: true, now, data: { diaries } });
  const { page } = app;
  await openMemo(app, 'diary');
  const shown = (): Promise<string[]> =>
    page.locator('.diary-card').evaluateAll((cards) => cards.map((card) => card.dataset.id!));
  // The records are made newest first, so the cards expected are simply the first 50 of the array,
  // and the first 100 after scrolling.
  const first = (count: number): string[] => diaries.slice(0, count).map(({ id }) => id);
  expect(await shown()).toEqual(first(50));
  await page.locator('.diary-card').last().scrollIntoViewIfNeeded();
  await expect.poll(() => shown()).toEqual(first(100));
  await page.focus('#diary-search');
  // Ordinary key presses don't compose, so the DevTools protocol plays the input method: di11 is
  // composed, then 第 11 takes its place.
  const keyboard = await page.context().newCDPSession(page);
  await keyboard.send('Input.imeSetComposition', { text: 'di11', selectionStart: 4, selectionEnd: 4 });
  await keyboard.send('Input.insertText', { text: '第 11' });
  // 第 11 is found in number 11 and in 110 to 119, which makes eleven. Those last ten lie beyond
  // the 100 cards loaded so far, so the search must cover all diaries.
  await expect.poll(() => shown()).toHaveLength(11);
  await keyboard.send('Input.imeSetComposition', { text: 'tian', selectionStart: 4, selectionEnd: 4 });
  // Key code 229 marks a key that the input method is handling. This Escape is not for the search,
  // which has to keep its text along with the composed tian.
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Escape', windowsVirtualKeyCode: 229 });
  expect(await page.inputValue('#diary-search')).toBe('第 11tian');
});

test('a repeating task is added, ticked off, and the next one appears', async () => {
  const app = await startApp({ fakeTimers: true, now });
  const { page } = app;
  await openMemo(app, 'task');
  await page.fill('#task-text', '背单词');
  await page.selectOption('#task-repeat', 'custom');
  await page.fill('#task-repeat-interval', '2');
  await page.fill('#task-due-date', '2025-06-03');
  await page.press('#task-due-date', 'Enter');
  expect(await page.innerText('.task-item')).toMatch(/背单词[\s\S]*每2天[\s\S]*今日截止/);
  await page.click('.task-item-text');
  expect(await page.inputValue('#task-repeat-interval')).toBe('2');
  // Escape gives up the change: the form is empty, and its button adds again instead of updating.
  await page.keyboard.press('Escape');
  expect(await page.inputValue('#task-text')).toBe('');
  expect(await page.innerText('#task-add-btn')).toBe('添加');
  await page.click('.task-item-text');
  await page.fill('#task-text', '背五十个单词');
  // The first click saves and empties the form. The second must not be taken for an attempt to add
  // a task without text.
  await page.dblclick('#task-add-btn');
  await app.told('任务已更新');
  expect(await page.locator('.toast:has-text("请输入任务内容")').count()).toBe(0);
  expect(await page.innerText('.task-item')).toMatch(/背五十个单词[\s\S]*每2天[\s\S]*今日截止/);

  await page.press('.task-item .task-check', 'Space');
  await page.waitForSelector('.task-item.completed');
  expect(await page.evaluate(() => document.activeElement?.className)).toBe('task-check');
  // Two days after 3 June is 5 June, a Thursday, so the next task carries that weekday in place of
  // 今日截止.
  expect(await page.innerText('.task-item:not(.completed)')).toMatch(/背五十个单词[\s\S]*周四/);
  await app.keeps('tasks', [{ completed: true }, { completed: false }]);

  await page.click('.task-tab[data-period=itinerary]');
  await page.waitForSelector('#itinerary-view >> text=背五十个单词');
  expect(await page.innerText('#itinerary-view')).toMatch(/本周内[\s\S]*背五十个单词[\s\S]*6月5日 周四/);
  await page.focus('#itinerary-view .task-item-text');
  // Ctrl+D merely asks. After a no the open task has to stay, and it is the one changed further
  // down.
  await page.keyboard.press('Control+d');
  await page.click('#confirm-cancel');
  await page.click('.task-tab[data-period=daily]');
  await page.click('[data-status=completed]');
  await page.hover('.task-item');
  // A double click must still come down to one question and one deletion. The filter shows
  // completed tasks only, so the list is empty afterwards although the open task remains.
  await page.dblclick('.task-delete');
  await page.click('#confirm-ok');
  await app.told('任务已移入回收站');
  expect(await page.innerText('#task-list')).toContain('没有匹配的任务');

  // Deleted while it is being changed, a task can be added again.
  await page.click('[data-status=all]');
  await page.click('.task-item-text');
  await page.hover('.task-item');
  await page.click('.task-delete');
  await page.click('#confirm-ok');
  await page.waitForSelector('#task-add-btn:has-text("添加")');
  // The text of the deleted task is still in the form, which now adds instead of updating. Only
  // the date is filled in again before Enter.
  await page.fill('#task-due-date', '2025-06-03');
  await page.press('#task-text', 'Enter');
  await page.waitForSelector('.task-item:has-text("今日截止")');
  // Four hours after 20:30 it is past midnight, and the label has to go without any click.
  await page.clock.fastForward('04:00:00');
  await page.waitForSelector('.task-item:not(:has-text("今日截止"))');
  expect(app.errors).toEqual([]);
});

test('the task list keeps its order, whatever is ticked, deleted and looked at meanwhile', async () => {
  // Numbers 0, 3, 6 and 9 are weekly and the other eight daily; 0, 4 and 8 start out completed.
  const tasks = Array.from({ length: 12 }, (_, index) => ({
    id: `task_${index}`,
    text: `任务 ${index}`,
    period: index % 3 === 0 ? ('weekly' as const) : ('daily' as const),
    completed: index % 4 === 0,
    createdAt: now.getTime() - index,
    completedAt: index % 4 === 0 ? now.getTime() : null,
    dueDate: null,
    time: null,
    priority: null,
    repeat: null,
  }));
  const app = await startApp({ fakeTimers: true, now, data: { tasks } });
  const { page } = app;
  await openMemo(app, 'task');
  // Rows give their id, and headings, which have none, give their text. Separators are left out,
  // so the result has the same shape as `wanted` below.
  const shown = (): Promise<string[]> =>
    page.locator('#task-list > :not(hr)').evaluateAll((rows) => rows.map((row) => row.dataset.id ?? row.textContent!));
  // Ticks and deletes the middle row, which is the fifth of eight, since 8 / 2 = 4 counts from 0.
  // If no such row is visible, the step does nothing. `dispatchEvent` doesn't wait for the row to
  // stand still, so a step may well hit a list that is still moving.
  const take = async (step: string): Promise<void> => {
    const rows = page.locator('#task-list .task-item');
    const row = rows.nth(Math.floor((await rows.count()) / 2));
    if (step === 'rest') await page.clock.runFor(700);
    else if (step !== 'tick' && step !== 'delete') await page.click(`.task-tab[data-period=${step}]`);
    else if (await row.isVisible()) {
      await row.locator(step === 'tick' ? '.task-check' : '.task-delete').dispatchEvent('click');
      if (step === 'delete') await page.click('#confirm-ok');
    }
  };
  // A fixed seed, so that the twenty drawn steps are the same in each run and a failure can be
  // repeated.
  const random = rng(1);
  const steps = ['daily', 'weekly', 'itinerary', 'tick', 'delete', 'rest'];
  const history = ['weekly', 'daily', 'itinerary', 'rest', 'rest', 'rest', 'rest', 'daily', 'tick'];
  for (const step of [...history, ...Array.from({ length: 20 }, () => oneOf(steps, random))]) await take(step);
  for (const period of ['daily', 'weekly']) {
    await page.click(`.task-tab[data-period=${period}]`);
    const differences = async () => {
      const stored = (app.stored('tasks') as TaskRecord[]).filter((task) => task.period === period);
      // The order wanted is worked out from the stored tasks: each title, followed by the ids of
      // its group.
      const wanted = groupTasks(stored, 'all', now).flatMap(({ title, tasks }) => [
        title,
        ...tasks.map(({ id }) => id),
      ]);
      const found = await shown();
      // Null stands for no difference. Otherwise both lists are returned, so that a poll that
      // fails shows what was found and what was wanted.
      return isDeepStrictEqual(found, wanted) ? null : { found, wanted };
    };
    await expect.poll(differences).toBeNull();
  }
});

test('a film is collected, rated, found by its state and deleted into the recycle bin', async () => {
  // This record has no id. Opening it with the keyboard, changing it and deleting it have to work
  // without one.
  const stored = { title: '没有编号', type: 'movie', status: 'want' };
  const app = await startApp({ fakeTimers: true, now, data: { mediaCollection: [stored] as never } });
  const { page } = app;
  await openMemo(app, 'media');
  await page.click('#media-add-btn');
  await page.click('#media-type-seg [data-type=movie]');
  await page.click('#media-status-seg [data-status=done]');
  await page.click('[data-star="4"]');
  await page.fill('#media-title', '小森林');
  // Two quick presses must add one film: the filter for finished ones shows exactly one card, with
  // four of five stars filled.
  await app.quickly('Enter', 'Enter');
  await page.click('[data-status=done].chip');
  expect(await page.locator('.media-cover-card').allInnerTexts()).toEqual([
    expect.stringMatching(/影\s*小森林\s*★★★★☆/),
  ]);

  await page.click('[data-status=want].chip');
  await page.click('[data-view=list]');
  await page.press('.media-list-row', 'Enter');
  await page.fill('#media-review', '等有空');
  await page.click('#media-save-btn');
  await page.click('.media-action-btn');
  await page.click('#confirm-ok');
  await app.told('已删除');
  // Only these fields are compared, so whatever else the bin keeps with the film doesn't matter
  // here.
  const discarded = { type: 'mediaItem', label: '没有编号', item: stored };
  await expect.poll(() => app.stored('trash')).toMatchObject([discarded]);
  expect(app.errors).toEqual([]);
});

test('two thousand lines are pasted at once, as they are', async () => {
  const app = await startApp({ fakeTimers: true, now });
  const { page } = app;
  await openMemo(app, 'diary');
  await page.click('#diary-new-btn');
  // The tags are there to show that pasted text stays text: they must come out as characters and
  // not as bold words.
  const lines = Array.from({ length: 2000 }, (_, line) => `<b>第 ${line} 行</b>`);
  await page.evaluate(
    (text) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData('text/plain', text);
      document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
    },
    `${lines.join('\r\n')}\r\n`,
  );
  // The pasted text ends with a line break, so these words get a line of their own, the 2001st.
  // The CRLF breaks come out as plain line feeds, and the signs of the list item stay as typed.
  await page.keyboard.type('- [ ] 买牛奶');
  expect(await editorText(page)).toBe([...lines, '- [ ] 买牛奶'].join('\n'));
  expect(app.errors).toEqual([]);
});
