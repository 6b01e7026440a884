// A whole day with the Agent by the keyboard alone, in a small window, every Chinese word through an input method.
import { existsSync, mkdirSync, mkdtempSync, realpathSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CDPSession } from 'playwright-core';
import { expect, test } from 'vitest';
import { type Road, realRoad, recordedRoad } from '../../harness/agent-roads';
import { type App, startApp } from '../../harness/app';
import { useRealClock } from '../../harness/clock';

// The agent asks by their times whether files have changed since it read them.
useRealClock();

/**
 * Both runs write into this folder; the skin at the front of each name keeps their pictures apart.
 */
const PICTURES = join(import.meta.dirname, '../../../.cache/pictures/agent-day');
const SIZE = { width: 800, height: 600 };

/**
 * Plays the user of one day. The parts must be called in order, since each starts from what the
 * one before left: morning leaves a task running and a file written, noon finishes the task,
 * afternoon takes the file back, evening leaves a new task open, and `nextDay` resumes it in a
 * newly started app.
 */
class Day {
  /**
   * Belongs to one page, so `begin` makes it anew for each app. `type` can't be used before that.
   */
  private method!: CDPSession;
  /**
   * Goes on counting after the restart, so the pictures of the next day don't overwrite earlier
   * ones.
   */
  private station = 0;

  constructor(
    private app: App,
    private readonly road: Road,
    private readonly skin: 'classic' | 'journal',
    private readonly folder: string,
  ) {}

  /**
   * Run once for each started app: the replaced dialog, the input session and the skin set on the
   * document are all gone with the old one.
   */
  async begin(): Promise<void> {
    this.app.main.host.dialog.open = async () => this.folder;
    this.method = await this.page.context().newCDPSession(this.page);
    await this.page.evaluate((skin) => {
      document.documentElement.dataset.theme = skin;
      window.Router!.navigateTo('agent');
    }, this.skin);
    // The page takes no keys before it can answer.
    const focused = async () => {
      // Focus is asked for again in every round, because a single call made too early would have
      // no effect.
      await this.page.locator('#agent-input').focus();
      return this.page.evaluate(() => document.activeElement?.id);
    };
    await expect.poll(focused).toBe('agent-input');
  }

  get page() {
    return this.app.page;
  }

  /**
   * A composition is opened first, with the caret behind its seven characters, and the inserted
   * text then replaces it. The page sees the events of an input method instead of single keys.
   */
  async type(text: string): Promise<void> {
    await this.method.send('Input.imeSetComposition', { text: 'pin yin', selectionStart: 7, selectionEnd: 7 });
    await this.method.send('Input.insertText', { text });
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key);
  }

  async send(text: string): Promise<void> {
    await this.type(text);
    await this.press('Enter');
  }

  /** Waits until something is to be read on the page, and keeps a picture of it. */
  async see(what: string, text: string | RegExp, place = '#agent-module'): Promise<void> {
    await expect.poll(() => this.page.textContent(place), { message: what }).toMatch(text);
    // The number is raised before use and padded, so the first picture of the classic run is
    // classic-01-选好了文件夹.png and the files sort in the order of the day.
    const name = `${this.skin}-${String(++this.station).padStart(2, '0')}-${what}.png`;
    await this.page.screenshot({ path: join(PICTURES, name) });
  }

  /**
   * Waits until the queue holds exactly one picture, so a message sent right after takes it along.
   * The queue has to be empty beforehand.
   */
  async paste(): Promise<void> {
    await this.page.locator('#agent-input').evaluate(async (box) => {
      const canvas = new OffscreenCanvas(40, 30);
      canvas.getContext('2d')!.fillRect(0, 0, 20, 20);
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' }));
      box.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    });
    await expect.poll(() => this.page.locator('#agent-image-queue img').count()).toBe(1);
  }

  readonly box = () => this.page.inputValue('#agent-input');

  async morning(): Promise<void> {
    const { road } = this;
    await this.press('/');
    await this.page.keyboard.type('workspace');
    // The first Enter takes the command from the menu into the box, the second sends it.
    await this.press('Enter', 'Enter');
    // While the page starts, the question comes a little later.
    const answer = async () => {
      if (await this.page.locator('#confirm-ok').isVisible()) await this.press('Enter');
      return this.page.textContent('#agent-workspace-path');
    };
    await expect.poll(answer).toBe('shop');
    await this.see('选好了文件夹', /shop/, '#agent-workspace-path');
    await this.send('把总价算对');
    // A task is addressed by the prompt that started it, which is how several running ones are
    // told apart later.
    await road.does('把总价算对', { asks: '用整数还是小数？', options: ['整数', '小数'] });
    await this.see('被问了一句', /用整数还是小数/);
    // From the box back through the card: the last button refuses, the one before is the last choice.
    await this.press('Shift+Tab', 'Shift+Tab', 'Enter');
    await road.does('把总价算对', { writes: 'total.txt', content: '12' });
    await this.see('要写一个文件', /写入文件/);
    // Shift+Tab leaves the box for the card; inside the box, y would just be typed. The file on
    // disk then shows that the consent got through.
    await this.press('Shift+Tab', 'y');
    await expect.poll(() => existsSync(join(this.folder, 'total.txt'))).toBe(true);
  }

  async noon(): Promise<void> {
    const { road } = this;
    // The morning's task is still running, so plain text is added to it as an interjection. The
    // messages with a picture below become tasks of their own.
    await this.send('顺便看看运费');
    await this.see('插了一句话', /插话：顺便看看运费/);
    await this.paste();
    await this.send('记下这张发票');
    await road.does('记下这张发票', { asks: '记在哪个月？', options: ['六月', '七月'] });
    await this.paste();
    // Two tasks are running by now, so this third one has to wait in the queue.
    await this.send('再看一张');
    await this.see('两个在做一个在等', /排队1：再看一张 · 图×1/);
    await this.press('Escape');
    await this.see('停下了一个', /Agent 已取消/);
    // Shows which task Escape stopped: the newer of the two running ones, whose prompt is back in
    // the box. The waiting one can move up.
    expect(await this.box()).toBe('记下这张发票');
    // Cleared by hand, or the returned prompt would stand in front of the next text typed.
    await this.press('Control+a', 'Delete');
    await road.does('把总价算对', { says: '总价**算对了**，一共 12 元。' });
    await road.does('顺便看看运费', { says: '运费没有问题。' });
    await road.does('再看一张', { says: '这张也记下了。' });
    await this.see('都做完了', /总价算对了[\s\S]*运费没有问题[\s\S]*这张也记下了/);
    await expect.poll(() => this.page.textContent('#agent-send-btn')).toBe('发送');
  }

  async afternoon(): Promise<void> {
    // Up through the conversation to its first message.
    const isAtFirst = () =>
      this.page.evaluate(() => document.activeElement?.textContent?.includes('把总价算对') ?? false);
    // Looks before every step, so it stops on the first message. The limit of 20 turns a lost
    // focus into a failed expectation below instead of an endless loop.
    for (let step = 0; step < 20 && !(await isAtFirst()); step++) await this.press('ArrowUp');
    await this.press('Enter', 'ArrowDown');
    await this.see('要收回改动', /对话和代码回退到此处/, '#agent-msg-ctx-menu');
    await this.press('Enter');
    // The task had created this file, so going back to before it means that the file is gone.
    await expect.poll(() => existsSync(join(this.folder, 'total.txt'))).toBe(false);
    await this.see('收回了改动', /已恢复 1 个文件/, 'body');
  }

  async evening(): Promise<void> {
    const { road } = this;
    // The focus was last among the messages, and typed text goes wherever the focus is.
    await this.page.locator('#agent-input').focus();
    await this.send('整理一下清单');
    await road.does('整理一下清单', { writes: 'list.txt', content: '一' });
    await this.see('又要写一个文件', /写入文件/);
    await this.press('Shift+Tab', 'y');
    // The write is done but the task gets no end, so the app is closed in the middle of it.
    await expect.poll(() => existsSync(join(this.folder, 'list.txt'))).toBe(true);
  }

  /** The application was closed in mid-task, and is there again. */
  async nextDay(app: App): Promise<void> {
    // Replaced first, because `page` and `begin` reach the new window through this field.
    this.app = app;
    await this.begin();
    await this.see('发现没做完的任务', /发现中断的任务[\s\S]*整理一下清单/);
    await this.page.locator('#agent-input').focus();
    await this.send('继续');
    // The resumed task still goes by its first prompt, not by the 继续 that woke it.
    await this.road.does('整理一下清单', { says: '清单整理好了。' });
    await this.see('接着做完了', /清单整理好了/);
  }
}

test.each([
  ['the real engine', 'classic'],
  ['recorded events', 'journal'],
] as const)('a whole day goes through with the keyboard alone: %s, %s', async (behind, skin) => {
  mkdirSync(PICTURES, { recursive: true });
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-day-')));
  const folder = join(root, 'shop');
  mkdirSync(folder);
  const road = behind === 'the real engine' ? await realRoad() : await recordedRoad(folder);
  const data = { aiConfig: { baseUrl: road.url, apiKey: 'k', model: 'test-model' } };
  let app = await startApp({ ...road.options, data, size: SIZE });
  try {
    const day = new Day(app, road, skin, folder);
    await day.begin();
    await day.morning();
    await day.noon();
    await day.afternoon();
    await day.evening();
    await app.quit();
    road.quit();
    // The same user data is what lets the new app find the interrupted task. No seed data is given
    // this time; the settings come from there too.
    app = await startApp({ ...road.options, userData: app.userData, size: SIZE });
    await day.nextDay(app);
  } finally {
    // `app` is whichever was started last, so this holds for a failure on either day. The folder
    // goes last, after app and road have let go of it.
    await app.remove();
    await road.close();
    await rm(root, { recursive: true });
  }
});
