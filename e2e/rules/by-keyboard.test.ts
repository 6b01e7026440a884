/*
 * Goes through a day's jobs with key presses alone, from diary, tasks, money and weight to a note,
 * a search and a chat. Small helpers walk the focus to a named control and check on the way that
 * every stop can be seen. After a job the test looks at what the app keeps, not just at the page.
 * The jobs build on each other: the search finds the diary entry written first, and the chat adds
 * to the task list begun earlier.
 */
import { expect, test } from 'vitest';
import { startModelServer } from '../../testing/servers/chat-model';
import { startApp } from '../harness/app';

/**
 * The reply of the model server carries this block, from which the app makes the card that is
 * confirmed at the end.
 */
const ACTION = '@@ACTION_START\n[{"type":"add_task","text":"买牛奶"}]\n@@ACTION_END';
/** So many presses of Tab nobody minds. */
const NEAR = 16;

/** What has the focus: its name, and whether somebody sees that in a window of this size, without colours and shadows. */
function focused(): { name: string; isSeen: boolean } {
  const element = document.activeElement as HTMLInputElement;
  const { left, top, right, bottom } = element.getBoundingClientRect();
  const { outlineStyle, outlineWidth } = getComputedStyle(element);
  // The element must lie wholly inside the window; one that is cut off at an edge counts as
  // unseen.
  const isInside = left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight;
  // Only a missing name leads on to the next source; an empty aria-label ends the search with an
  // empty name.
  const label = element.getAttribute('aria-label') ?? element.labels?.[0]?.textContent ?? element.textContent ?? '';
  return { name: label.trim(), isSeen: isInside && outlineStyle !== 'none' && outlineWidth !== '0px' };
}

test('the jobs of a day are done by keyboard alone, in a small window and in high contrast', async () => {
  const server = await startModelServer({ text: [`好，记下来了。\n${ACTION}`] });
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
  const app = await startApp({ size: { width: 960, height: 540 }, data: { aiConfig } });
  const { page } = app;
  const { keyboard } = page;
  await page.emulateMedia({ forcedColors: 'active', reducedMotion: 'reduce' });

  // Presses the key at least once, even if the focus is already there, and matches the beginning
  // of the name. Each stop on the way must be visible too, so a hidden control in between fails
  // the test. After 16 presses it gives up and lists what it passed.
  const reach = async (name: string, key = 'Tab'): Promise<void> => {
    const passed: string[] = [];
    for (let presses = 0; presses < NEAR; presses++) {
      await keyboard.press(key);
      const now = await page.evaluate(focused);
      expect(now.isSeen, now.name).toBe(true);
      if (now.name.startsWith(name)) return;
      passed.push(now.name);
    }
    throw new Error(`${name} isn’t near: ${passed.join('、')}`);
  };
  const press = async (name: string, key?: string): Promise<void> => {
    await reach(name, key);
    await keyboard.press('Enter');
  };
  const write = async (name: string, text: string): Promise<void> => {
    await reach(name);
    await keyboard.type(text);
  };
  const open = async (number: number, module: string): Promise<void> => {
    await keyboard.press(`Control+${number}`);
    // The address changes before the page does.
    await page.waitForSelector(`#${module}-module`);
    await page.waitForFunction(() => !window.Motion?.isBusy);
  };
  /** For a moment the next Enter goes with it, as if it were still leaving. */
  const gone = async (dialog: string): Promise<void> => {
    await page.waitForSelector(dialog, { state: 'hidden' });
    await page.waitForTimeout(250);
  };

  await open(2, 'memo');
  await press('写日记');
  // Keys typed before the field has the focus would be lost.
  await page.waitForSelector('#diary-text:focus');
  await keyboard.type('今天都用键盘');
  await keyboard.press('Control+Enter');
  await app.keeps('diaries', [{ content: '今天都用键盘' }]);
  await gone('#diary-edit-modal');

  // The tabs lie before the page's content, so the way there is backwards.
  await press('任务清单', 'Shift+Tab');
  await write('新任务', '浇花');
  await keyboard.press('Enter');
  await app.keeps('tasks', [{ text: '浇花', completed: false }]);
  await reach('完成');
  await keyboard.press('Space');
  await app.keeps('tasks', [{ text: '浇花', completed: true }]);

  await open(3, 'finance');
  await write('金额', '12.5');
  await write('备注', '面');
  await keyboard.press('Enter');
  await app.keeps('transactions', [{ type: 'expense', amount: 12.5, note: '面' }]);

  // While a field has the focus, its page stays.
  await reach('记一笔');
  await open(8, 'exercise');
  await write('体重', '61');
  await press('保存');
  await app.keeps('bodyStats', { records: [{ weight: 61 }] });

  await keyboard.press('Control+Shift+N');
  await page.waitForSelector('#sticky-quick-input:focus');
  await keyboard.type('生日礼物');
  await keyboard.press('Enter');
  await app.keeps('stickynotes', [{ content: '生日礼物' }]);
  await gone('#sticky-quick-modal');

  await keyboard.press('Control+k');
  await page.waitForSelector('#search-modal-input:focus');
  await keyboard.type('键盘');
  // Enter opens a hit, so one has to be on the page first.
  await page.waitForSelector('#search-hits mark');
  await keyboard.press('Enter');
  await page.waitForSelector('#diary-preview-modal.show');
  await keyboard.press('Escape');
  await gone('#diary-preview-modal');

  // The bar at the top lies before the page.
  await press('导航', 'Shift+Tab');
  await press('Chat');
  await page.waitForSelector('#ai-input:focus');
  await keyboard.type('记一下买牛奶');
  await keyboard.press('Enter');
  await page.waitForSelector('.ai-card');
  // The card stands above the input that has the focus, hence backwards again.
  await press('确认', 'Shift+Tab');
  // The watered flowers of the earlier step are still first, and the confirmed task comes after
  // them.
  await app.keeps('tasks', [{ text: '浇花' }, { text: '买牛奶' }]);
});
