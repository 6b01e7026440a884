/*
 * Drives the running application from outside, through a real page, and checks how its dialogs,
 * keyboard, notices, page changes and animations behave together. The tests share one app and one
 * page, so what a test leaves behind is there for the next, and the order of tests matters.
 * Questions are asked inside the page and their answers kept on its window, which lets a test
 * press keys while a question is still open and read the outcome later. A failed test reloads the
 * page and puts the welcome section back, which a reload discards. The errors that the harness has
 * gathered are judged once, at the very end.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type App, startApp } from '../../harness/app';

let app: App;
let page: Page;

/** An empty page in the place of a feature that the application doesn't have yet. */
function addPage([route, section]: readonly ['welcome' | 'agent', string]): void {
  // The function is sent to the browser as text, so it may use only its argument and browser
  // globals, nothing from this module. Without the container, the optional call adds nothing and
  // raises no error.
  const add = (): void => {
    const place = route === 'welcome' ? '.main-content' : '.modules-grid';
    document.querySelector(place)?.prepend(Object.assign(document.createElement('section'), { id: section }));
  };
  if (window.registerPage) {
    // The section has to be in the document before its route is registered, so that a register
    // function that looks for it can find it.
    add();
    window.registerPage({ route, section });
    return;
  }
  // The page's own scripts run next.
  document.addEventListener('readystatechange', add, { once: true });
  // Too early to call, since the application's scripts haven't run. The setter catches the moment
  // when they assign registerPage and calls the assigned function at once with this page. By then
  // the listener above has added the section, because the first change of readyState comes before
  // deferred scripts run.
  Object.defineProperty(window, 'registerPage', {
    configurable: true,
    set: (register) => register({ route, section }),
  });
}

const addWelcome = () => page.evaluate(addPage, ['welcome', 'welcome-section'] as const);

beforeAll(async () => {
  app = await startApp();
  page = app.page;
  // The section is added to the live document only, so it has to be added again after a reload.
  await addWelcome();
});

afterAll(async () => {
  // An error that a test didn't notice itself still fails the run here.
  expect(app.errors).toEqual([]);
});

beforeEach(async ({ onTestFailed }) => {
  // Emulated media outlive the test that set them. Two tests below switch to reduced motion, and
  // those that follow need the animations back.
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  // A pointer left where the last test clicked could hover or cover something in this one, so each
  // test starts from the same point.
  await page.mouse.move(600, 400);
  // A question that was left standing would fail all that follow.
  onTestFailed(async () => {
    await app.reload();
    await addWelcome();
  });
});

/**
 * Answers for this very moment and doesn't wait, so a caller has to wait first for whatever makes
 * the answer final.
 */
const shown = (selector: string) => page.locator(selector).isVisible();

/** Asks in the page and keeps the answer there, so that the test can act meanwhile. */
async function ask(name: string, call: 'showConfirm' | 'showAlert' | 'showPrompt', ...texts: string[]): Promise<void> {
  await page.evaluate(
    ([name, call, texts]) => {
      // Takes up the record left by earlier questions, or starts one in a fresh document. Answers
      // pile up under their names across tests, which is why they are compared with toMatchObject
      // and why names differ.
      const { answers = {} } = window as { answers?: Record<string, unknown> };
      Object.assign(window, { answers });
      // Marks the question as asked but open. Without it an alert, which resolves to undefined,
      // couldn't be told from one that nobody has closed yet.
      answers[name] = 'waiting';
      const asked = (window[call] as (...texts: string[]) => Promise<unknown>)(...texts);
      // The promise is deliberately not returned: evaluate would wait for it, and the test could
      // never press the button that settles it.
      void asked.then((answer) => {
        answers[name] = answer;
      });
    },
    [name, call, texts] as const,
  );
}

/** Once a question can be answered. */
const stands = (text: string) =>
  page.locator('#confirm-modal.show .modal-content:not([inert])', { hasText: text }).waitFor();

/**
 * Undefined until the first question has been asked in the current document.
 */
const answers = () => page.evaluate(() => (window as { answers?: Record<string, unknown> }).answers);

test('one click answers one question; the next is asked after it', async () => {
  await ask('update', 'showConfirm', '是否下载更新？');
  // Asked while the first still stands, so it has to queue up rather than replace it.
  await ask('clear', 'showConfirm', '清空所有数据？');
  await page.click('#confirm-ok');
  await page.getByText('清空所有数据？').waitFor();
  // The click that agreed to the first question must not reach the second, which has just appeared
  // with its button in the same place.
  expect(await answers()).toMatchObject({ update: true, clear: 'waiting' });
  await page.click('#confirm-cancel');
  await page.waitForSelector('#confirm-modal', { state: 'hidden' });
  expect(await answers()).toMatchObject({ clear: false });
});

test('a double click asks and answers nothing, whatever comes to lie under it', async () => {
  await ask('first', 'showConfirm', '删除？');
  // Measured while the dialog is visible, because the position is needed later, when the dialog is
  // gone and the click has to land where the button will appear.
  const { x, y } = (await page.locator('#confirm-ok').boundingBox())!;
  await page.keyboard.press('Escape');
  // Nine pixels inside the button's corner the second click would agree; at 300 it falls beside
  // the dialog and would refuse. Neither may count.
  for (const [place, left] of [['the answer', x + 9] as const, ['the ground', 300] as const]) {
    await page.waitForSelector('#confirm-modal', { state: 'hidden' });
    await page.evaluate((message) => {
      // The first click of the pair opens the question, in the capture phase and once only, so the
      // second click meets whatever now lies there. Resolving with the promise of showConfirm
      // makes this one settle with the user's answer.
      const asked = new Promise((answer) =>
        document.addEventListener('click', () => answer(window.showConfirm?.(message)), { once: true, capture: true }),
      );
      // Stored inside an object and not returned, so evaluate comes back while the question is
      // still open.
      Object.assign(window, { asked });
    }, place);
    await page.mouse.dblclick(left, y + 9);
    // If the double click had refused, the result below would be false; if it had agreed, there
    // would be no button left to click here. Only a question that is still open gives true.
    await page.click('#confirm-ok');
    expect(await page.evaluate(() => (window as { asked?: unknown }).asked), place).toBe(true);
  }
});

test('quick presses of Enter ask, and answer nothing; once the question has stood, Enter agrees', async () => {
  await page.waitForSelector('#confirm-modal', { state: 'hidden' });
  await page.evaluate(async () => {
    // The next question waits until the last has left the screen.
    await new Promise((done) => setTimeout(done, 250));
    // Enter on a focused button fires its click, so the key that asks is also the key that would
    // agree.
    const button = document.createElement('button');
    button.id = 'clears';
    button.addEventListener('click', () => {
      const asked = window.showConfirm?.('清空所有数据？').then((answer) => Object.assign(window, { cleared: answer }));
      // Set in the same turn as the question, before the answer can arrive, so that 'waiting'
      // never overwrites an answer.
      Object.assign(window, { cleared: 'waiting', asked });
    });
    document.querySelector('.main-content')!.prepend(button);
    button.focus();
  });
  // The first press clicks the button and asks; the other two follow before the question has stood
  // long enough to take them.
  await app.quickly('Enter', 'Enter', 'Enter');
  const cleared = () => page.evaluate(() => (window as { cleared?: unknown }).cleared);
  expect(await cleared()).toBe('waiting');
  // While the content is inert it takes no input. Enter counts once the attribute is gone.
  await page.waitForSelector('#confirm-modal.show .modal-content:not([inert])');
  await page.keyboard.press('Enter');
  await expect.poll(cleared).toBe(true);
  // The page is shared, and this button would otherwise stay in it for the tests that follow.
  await page.evaluate(() => document.getElementById('clears')!.remove());
});

test('a question that comes by itself leaves the keys to who is typing', async () => {
  await app.go('memo', 'task');
  await page.click('#task-text');
  await page.keyboard.type('买');
  // Sent from the main side, so no key or click in the page called for this question.
  app.main.bridge.broadcast('update-available', { version: '9.9.9', releaseDate: '', releaseNotes: '' });
  await page.getByText('发现新版本 v9.9.9，是否下载更新？').waitFor();
  await page.keyboard.type('牛奶');
  for (const key of ['Escape', 'Enter']) await page.keyboard.press(key);
  // One character was typed before the question and two after it. The whole text in one task shows
  // that the field kept the focus, and that Escape and Enter went to the field and not to the
  // question.
  await expect.poll(() => page.textContent('#task-list')).toContain('买牛奶');
  // Gives the question time to become answerable, so that the next Enter would be taken if the
  // dialog had the keys.
  await page.waitForTimeout(500);
  await page.keyboard.press('Enter');
  expect(await page.isVisible('#confirm-modal.show')).toBe(true);
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('task-text');
  await page.click('#confirm-cancel');
  await page.waitForSelector('#confirm-modal', { state: 'hidden' });
  // Closing the question must not move the focus either.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('task-text');
});

test('a question that comes by itself makes way for what is called for, and stands there again afterwards', async () => {
  const question = page.getByText('发现新版本 v9.9.10，是否下载更新？');
  // A dialog on its way out still carries the class show, so those marked as leaving are left out.
  // The ids come in document order.
  const open = () =>
    page.evaluate(() => [...document.querySelectorAll('.modal.show:not(.leaving)')].map(({ id }) => id));
  // Each announcement in these tests has its own version number, so its text can't be mistaken for
  // an earlier one.
  app.main.bridge.broadcast('update-available', { version: '9.9.10', releaseDate: '', releaseNotes: '' });
  for (const [key, dialog] of [
    ['Control+k', 'search-modal'],
    ['Control+Shift+N', 'sticky-quick-modal'],
  ] as const) {
    // In the second round this also proves that the question came back after the first dialog was
    // closed.
    await question.waitFor();
    await page.keyboard.press(key);
    await expect.poll(open).toEqual([dialog]);
    // The list is checked again after a while, because a question that returns too early would
    // only show up with some delay.
    await page.waitForTimeout(800);
    expect(await open()).toEqual([dialog]);
    await page.keyboard.press('Escape');
  }
  await question.waitFor();
  // So does it for a question of the user's own.
  await ask('own', 'showConfirm', '删除？');
  await stands('删除？');
  // This agrees to the user's question. The announced one then has to return unanswered, and is
  // refused separately below.
  await page.click('#confirm-ok');
  await question.waitFor();
  await page.click('#confirm-cancel');
  await expect.poll(open).toEqual([]);

  // Nor does it cover what is being written.
  await page.keyboard.press('Control+Shift+N');
  // Typing before the field has the focus would send the letter elsewhere, and there would be
  // nothing written to protect.
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('sticky-quick-input');
  await page.keyboard.type('a');
  app.main.bridge.broadcast('update-available', { version: '9.9.11', releaseDate: '', releaseNotes: '' });
  await page.waitForTimeout(800);
  expect(await open()).toEqual(['sticky-quick-modal']);
  // Empties the field again, so Escape leaves a dialog with no text in it.
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Escape');
  await page.getByText('发现新版本 v9.9.11，是否下载更新？').waitFor();
  await page.click('#confirm-cancel');
  await expect.poll(open).toEqual([]);
});

test('a double click on what opens a dialog presses nothing in it', async () => {
  await page.evaluate(() => {
    const dialog = document.createElement('div');
    dialog.className = 'modal';
    // The whole content is one button that counts its clicks. At 60% of the window's height it is
    // meant to lie under the pointer when the dialog opens.
    const inner = Object.assign(document.createElement('button'), { className: 'modal-content', textContent: '0' });
    inner.style.height = '60vh';
    inner.addEventListener('click', () => {
      inner.textContent = String(Number(inner.textContent) + 1);
    });
    dialog.append(inner);
    document.body.append(dialog);
    // Opens on the first click of the pair, so the second one comes down on the counting button.
    document.addEventListener('click', () => window._animOpen?.(dialog), { once: true });
  });
  const inner = page.locator('.modal.show > button');
  await page.mouse.dblclick(600, 400);
  // Zero means that the second click was swallowed; the deliberate click after it has to count,
  // giving one.
  expect(await inner.textContent()).toBe('0');
  await inner.click();
  expect(await inner.textContent()).toBe('1');
  await inner.evaluate((button) => button.parentElement!.remove());
});

// Each row names a route, the control that steps away, the one that steps back, and the element
// whose text shows the position.
test.each([
  ['finance', '#month-prev-btn', '#month-next-btn', '#month-nav-label'],
  ['workmode', '#wm-zoom-in', '#wm-zoom-out', '#wm-zoom-display'],
] as const)('a double click takes two steps on %s', async (route, there, back, place) => {
  await page.evaluate((hash) => window.Router!.navigateTo(hash), route);
  await page.locator(there).waitFor();
  const shows = () => page.innerText(place);
  const first = await shows();
  // Two steps there need two steps back: after the first the text must still differ from the
  // start, after the second it must match. Had the double click counted once, the first step back
  // would already show the starting text.
  await page.dblclick(there);
  await page.click(back);
  await expect.poll(shows).not.toBe(first);
  await page.click(back);
  await expect.poll(shows).toBe(first);
});

test.each([
  ['#navbar-hamburger', '#nav-drawer'],
  ['#navbar-pomodoro-btn', '#pomodoro-panel'],
])('a double click on %s opens what it opens', async (button, panel) => {
  // These buttons could close again what the first click opened, so the second click of the pair
  // has to be ignored.
  await page.dblclick(button);
  await page.waitForSelector(`${panel}.show`);
  await page.keyboard.press('Escape');
  // A closed panel is not visible, and waitForSelector waits for visible elements by default, so
  // being attached has to be enough.
  await page.waitForSelector(`${panel}:not(.show)`, { state: 'attached' });
});

test('a question is answered however its dialog is closed', async () => {
  // The name of each way serves as the question's text, as the key of its answer and as the
  // message of a failure.
  const ways: [string, () => Promise<unknown>][] = [
    ['Escape', () => page.keyboard.press('Escape')],
    ['a click beside it', () => page.mouse.click(20, 500, { delay: 600 })], // Within half a second it is still the one that asked.
    [
      'the wheel beside it',
      async () => {
        // The wheel turns wherever the pointer is, so it first has to be moved off the dialog.
        await page.mouse.move(20, 500);
        await page.mouse.wheel(0, 100);
      },
    ],
    ['another feature', () => page.evaluate(() => document.getElementById('confirm-modal')!.classList.remove('show'))],
  ];
  for (const [way, close] of ways) {
    await ask(way, 'showConfirm', way);
    await page.locator('#confirm-message', { hasText: way }).waitFor();
    await close();
    // The starting value is 'waiting', so false shows that the promise was really settled, also
    // when the dialog merely lost its class.
    await expect.poll(answers, { message: way }).toMatchObject({ [way]: false });
  }
  // The answer doesn't wait for the dialog's exit.
  await ask('at once', 'showConfirm', '删除？');
  await page.locator('#confirm-message', { hasText: '删除？' }).waitFor();
  // Click and reading happen in one call inside the page, one timer turn apart. Doing it from the
  // test would take round trips, in which the exit could have finished.
  const answer = await page.evaluate(async () => {
    document.getElementById('confirm-ok')!.click();
    await new Promise((resolve) => setTimeout(resolve));
    return (window as { answers?: Record<string, unknown> }).answers!['at once'];
  });
  expect(answer).toBe(true);
  await ask('notice', 'showAlert', '已经好了');
  await page.getByText('笑纳').waitFor();
  expect(await shown('#confirm-cancel')).toBe(false);
  await page.keyboard.press('Enter');
  // An alert has nothing to decide, so it resolves to undefined, in place of the 'waiting' that
  // was there before.
  await expect.poll(answers).toMatchObject({ notice: undefined });
});

test('the keyboard stays inside the top dialog and returns to where it came from', async () => {
  // The starting point of the focus, to which it has to return when the prompt closes.
  await page.focus('#navbar-hamburger');
  await ask('name', 'showPrompt', '新文件夹', '读书');
  await page.waitForSelector('#prompt-modal.show');
  const focused = () => page.evaluate(() => document.activeElement?.id);
  expect(await focused()).toBe('prompt-input');
  const order = [];
  // Three steps from the field visit both buttons and come round to the field again, so the focus
  // can't leave the dialog at its end; Shift+Tab then checks the other end.
  for (let step = 0; step < 3; step++) {
    await page.keyboard.press('Tab');
    order.push(await focused());
  }
  expect(order).toEqual(['prompt-cancel', 'prompt-ok', 'prompt-input']);
  await page.keyboard.press('Shift+Tab');
  expect(await focused()).toBe('prompt-ok');
  // Two blanks are confirmed below and come back as an empty string: the text is trimmed, and
  // agreeing to nothing still differs from the null of a cancelled prompt.
  await page.fill('#prompt-input', '  ');
  // A selection that slips out of the field is no answer.
  await page.hover('#prompt-input');
  // Pressed in the field and released beside the dialog. The prompt must still be open afterwards,
  // or Enter would have nothing to confirm.
  await page.mouse.down();
  await page.mouse.move(20, 500);
  await page.mouse.up();
  await page.keyboard.press('Enter');
  await expect.poll(answers).toMatchObject({ name: '' });
  await expect.poll(focused).toBe('navbar-hamburger');
});

test('whatever is called for while a question stands turns it down, and Enter there agrees to nothing', async () => {
  const keys = ['Control+k', 'Control+Shift+N'];
  for (const key of keys) {
    await ask(key, 'showConfirm', `要${key}吗？`);
    await stands(`要${key}吗？`);
    // The shortcut works although a question is open: it refuses the question and opens its own
    // dialog.
    await page.keyboard.press(key);
    await page.waitForSelector('#confirm-modal', { state: 'hidden' });
    // This Enter falls into the newly opened dialog. If it still reached the question, the answer
    // would be true.
    await page.keyboard.press('Enter');
    await page.keyboard.press('Escape');
    await expect.poll(() => page.locator('.modal.show').count()).toBe(0);
  }
  // Builds the expected record from the keys, with false for both.
  expect(await answers()).toMatchObject(Object.fromEntries(keys.map((key) => [key, false])));
});

test('whatever is called for comes to lie on top, and has the keys', async () => {
  // Search is called for twice, with the other dialog in between, so it also has to come to the
  // top when it has been opened before.
  for (const [key, field] of [
    ['Control+k', 'search-modal-input'],
    ['Control+Shift+N', 'sticky-quick-input'],
    ['Control+k', 'search-modal-input'],
  ] as const) {
    await page.keyboard.press(key);
    await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe(field);
    // Playwright clicks only if the element itself would receive the pointer, so a field covered
    // by another dialog fails here.
    await page.click(`#${field}`);
  }
  // Three calls were made, yet one Escape has to leave no dialog open.
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('.modal.show').count()).toBe(0);
});

test('what opens by itself under a question leaves it the keys', async () => {
  await ask('below', 'showConfirm', '彻底删除？');
  await stands('彻底删除？');
  // Called from script, without a key or click, so this counts as opening by itself and must not
  // take the focus from the question.
  await page.evaluate(() => window.openSearch?.());
  await page.waitForSelector('#search-modal.show');
  await page.keyboard.type('a');
  expect(await page.textContent('#search-modal-input')).toBe('');
  // The first Escape belongs to the question on top. The search below survives it and receives the
  // focus, and the second Escape closes it.
  await page.keyboard.press('Escape');
  await expect.poll(answers).toMatchObject({ below: false });
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('search-modal-input');
  await page.keyboard.press('Escape');
  await page.waitForSelector('#search-modal', { state: 'hidden' });
});

test('the question about a typed text keeps the keyboard, though the text lies below it', async () => {
  await ask('renamed', 'showPrompt', '新文件夹', '读书');
  await page.waitForSelector('#prompt-modal.show');
  await page.keyboard.type('旅行');
  // Text has been typed, so Escape doesn't drop the prompt at once but asks first whether to give
  // the text up.
  await page.keyboard.press('Escape');
  await stands('放弃刚才输入的内容？');
  const order = [];
  // Only two buttons take part, so the third step is back at the first. The prompt's field, still
  // open below, must not appear in the order.
  for (let step = 0; step < 3; step++) {
    await page.keyboard.press('Tab');
    order.push(await page.evaluate(() => document.activeElement?.id));
  }
  expect(order).toEqual(['confirm-cancel', 'confirm-ok', 'confirm-cancel']);
  // Moves from cancel to ok, so Enter agrees to giving up the text and the prompt ends with null.
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Enter');
  await expect.poll(answers).toMatchObject({ renamed: null });
  await page.waitForSelector('#prompt-modal', { state: 'hidden' });
});

test('Escape in a question for a text closes nothing below', async () => {
  // Lies under the prompt, to show whether one Escape closes more than the top dialog.
  await page.evaluate(() => window._animOpen?.(document.getElementById('pet-records-modal')!));
  await ask('text', 'showPrompt', '新文件夹');
  await page.waitForSelector('#prompt-modal.show');
  await page.keyboard.press('Escape');
  await page.waitForSelector('#prompt-modal', { state: 'hidden' });
  // Null stands for a cancelled prompt; an empty string would mean that an empty text was
  // confirmed.
  expect(await answers()).toMatchObject({ text: null });
  expect(await shown('#pet-records-modal')).toBe(true);
  await page.keyboard.press('Escape');
  await page.waitForSelector('#pet-records-modal', { state: 'hidden' });
});

test('of two dialogs Escape closes the upper one', async () => {
  const ids = ['pet-records-modal', 'pet-manual-modal'];
  await page.evaluate((ids) => {
    for (const id of ids) window._animOpen?.(document.getElementById(id)!);
  }, ids);
  // The last one opened is the upper one, so they close in reverse. After the dialog at index 1
  // one remains, after the one at index 0 none.
  for (const id of ids.toReversed()) {
    await page.keyboard.press('Escape');
    await page.waitForSelector(`#${id}`, { state: 'hidden' });
    expect(await page.locator('.modal.show').count()).toBe(ids.indexOf(id));
  }
});

test('a dialog that is opened again while it closes stays open', async () => {
  await page.evaluate(async () => {
    const dialog = Object.assign(document.createElement('div'), { id: 'reopened', className: 'modal' });
    dialog.append(Object.assign(document.createElement('div'), { className: 'modal-content', textContent: '笔记' }));
    document.body.append(dialog);
    window._animOpen?.(dialog);
    // The callback leaves a class as a trace, so a closing that finishes after the dialog was
    // reopened can be seen.
    window._animClose?.(dialog, () => dialog.classList.add('closed'));
    // Two frames let the closing get under way, so the opening below interrupts a running
    // animation.
    await new Promise((next) => requestAnimationFrame(() => requestAnimationFrame(next)));
    // On a slow machine two pictures can take as long as the closing.
    dialog.classList.remove('closed');
    window._animOpen?.(dialog);
  });
  // To open takes longer than the closing that was cut short.
  const look = () =>
    page.$eval('#reopened', (dialog) => [dialog.className, getComputedStyle(dialog.firstElementChild!).opacity]);
  // The exact class list rules out both traces: 'closed' from a late callback and a missing 'show'
  // from a closing that won.
  await expect.poll(look).toEqual(['modal show', '1']);
  // A row that its own click draws anew was still inside.
  await page.$eval('#reopened > div', (panel) => {
    // The row is already out of the document when its click reaches the dialog. A check whether
    // the target lies inside would then take it for a click beside the content.
    const row = Object.assign(document.createElement('button'), { textContent: '置顶', onclick: () => row.remove() });
    panel.append(row);
  });
  await page.click('#reopened button');
  // Read right after the click, since a closing that has just begun wouldn't be visible yet.
  expect(await page.$eval('#reopened', (dialog) => (dialog as HTMLElement)._motionClosing)).toBe(false);
  await page.evaluate(() => window._animClose?.(document.getElementById('reopened')!));
  await page.waitForSelector('#reopened', { state: 'hidden' });
  await page.$eval('#reopened', (dialog) => dialog.remove());
});

/** What can be seen of the pages, and what animations have left on them. */
const pages = () =>
  page.evaluate(() => {
    // A section with display none has no client rectangles, so it doesn't count as visible. For
    // the leftovers display is cut out, since it is what shows and hides pages: 'display: none;
    // opacity: 0.5;' leaves 'opacity: 0.5;'. A section without a style attribute adds nothing.
    const sections = [...document.querySelectorAll<HTMLElement>('#welcome-section, .module')];
    return {
      visible: sections.filter((section) => section.getClientRects().length > 0).map((section) => section.id),
      leftovers: sections
        .map((section) =>
          section
            .getAttribute('style')
            ?.replace(/display: \w+;/, '')
            .trim(),
        )
        .join(''),
    };
  });

test('quick navigation ends on the last page alone, whatever it interrupts', async () => {
  const routes = ['challenge', 'welcome', 'settings', 'challenge', 'settings'];
  // The pauses let the next change fall at different points of the running one: at once, somewhat
  // later, and later still.
  for (const pause of [0, 120, 260]) {
    for (const route of routes) {
      await page.evaluate((to) => window.Router?.navigateTo(to as 'settings'), route);
      await page.waitForTimeout(pause);
    }
    const message = `every ${pause} ms`;
    // Polled, because the last change may still be running. It ends with one visible page and no
    // inline styles from changes that were cut off.
    await expect.poll(pages, { message }).toEqual({ visible: ['settings-module'], leftovers: '' });
  }
  await app.go('welcome');
  await expect.poll(pages).toEqual({ visible: ['welcome-section'], leftovers: '' });
});

test('with reduced motion everything is in its place at once, and notices still stay', async () => {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  const seen = await page.evaluate(async () => {
    const [settings, challenge] = ['settings-module', 'challenge-module'].map((id) => document.getElementById(id)!);
    const order: string[] = [];
    // Both callbacks write into one list, so their order is checked as well as the fact that each
    // came exactly once.
    const options = { onShown: () => order.push('shown'), onDone: () => order.push('done') };
    window.Motion?.pageTo(challenge, settings, 1, options);
    window.showToast?.('已保存', 'success', 1000);
    // After two frames the page change must be finished, while the notice, asked to stay for 1000
    // ms, must still be there. Skipping animations must not shorten its time.
    await new Promise((next) => requestAnimationFrame(() => requestAnimationFrame(next)));
    const notices = document.querySelectorAll('#lw-motion-toasts > .toast').length;
    return { order, notices, visible: settings!.offsetHeight > 0 };
  });
  expect(seen).toEqual({ order: ['shown', 'done'], notices: 1, visible: true });
  await page.waitForSelector('#lw-motion-toasts > .toast', { state: 'detached' });
});

test('notices show their text as it is, three at a time', async () => {
  // All four are raised in one call, so none can expire in between. The fourth pushes out the
  // oldest, which leaves the second to the fourth.
  const notices = await page.evaluate(() => {
    window.showToast?.('一');
    // The second argument may be a number: it is then taken as the duration, and the kind stays
    // 'info'.
    window.showToast?.('二', 5000);
    window.showToast?.('三', 'warning', 0);
    // Read back with its tags as text. Had it been parsed as markup, textContent would hold only
    // the character between them.
    window.showToast?.('<b>四</b>', 'error');
    return [...document.querySelectorAll('.toast')].map((toast) => [toast.className, toast.textContent]);
  });
  expect(notices).toEqual([
    ['toast info', '二'],
    ['toast warning', '三'],
    ['toast error', '<b>四</b>'],
  ]);
});

test('a page that is told of its hidden window counts as hidden, until the window is back', async () => {
  const told = () => page.evaluate(() => [document.hidden, document.visibilityState]);
  // Ends with true, so the page counts as visible again for the tests that follow.
  for (const isSeen of [false, true]) {
    // Not awaited yet: it settles only with the event that the broadcast below sets off.
    const changed = page.evaluate(
      () => new Promise<void>((done) => document.addEventListener('visibilitychange', () => done(), { once: true })),
    );
    // An empty round trip. The page has handled the call before it by the time this one returns,
    // so the listener is in place before the broadcast.
    await page.evaluate(() => {});
    app.main.bridge.broadcast('window-seen', isSeen);
    await changed;
    expect(await told()).toEqual([!isSeen, isSeen ? 'visible' : 'hidden']);
  }
});

test('a row that flies out is deleted once, also when the user leaves the page meanwhile', async () => {
  const deleted = await page.evaluate(async () => {
    const [settings, challenge] = ['settings-module', 'challenge-module'].map((id) => document.getElementById(id)!);
    const list = document.createElement('ul');
    list.append(...['a', 'b', 'c'].map((text) => Object.assign(document.createElement('li'), { textContent: text })));
    settings!.append(list);
    let deletions = 0;
    const flown = new Promise<void>((done) => {
      // Counted rather than just noted, because the interrupted animation and its clean-up could
      // both report the end.
      const onDone = (): void => {
        deletions++;
        done();
      };
      window.Motion?.flipRemove(list.firstElementChild as HTMLElement, { onDone });
    });
    // Started while the row is still flying. Here the last argument is a plain function, where
    // another test passes an object with callbacks.
    await new Promise<void>((done) => window.Motion?.pageTo(settings, challenge, -1, done));
    await flown;
    // The first row is gone and its neighbours are untouched, so 'abc' has become 'bc'.
    const left = list.textContent;
    list.remove();
    return { deletions, left };
  });
  expect(deleted).toEqual({ deletions: 1, left: 'bc' });
});

test('shortcuts lead to the pages and leave typing alone', async () => {
  const hash = () => page.evaluate(() => location.hash);
  // The shortcuts must not find a field with the focus, where they could count as typing.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await page.keyboard.press('Control+9');
  expect(await hash()).toBe('#settings');
  // What lies open over a page doesn't stay over the next one.
  await page.click('#navbar-trash-btn');
  await page.waitForSelector('#trash-modal.show');
  // The drawer is opened by keyboard on top of the trash dialog, so that two different kinds of
  // overlay have to go with one change of page.
  await page.focus('#navbar-hamburger');
  await page.keyboard.press('Enter');
  // Meta works like Control here.
  await page.keyboard.press('Meta+7');
  expect(await hash()).toBe('#challenge');
  for (const panel of ['#trash-modal', '#nav-drawer']) await page.waitForSelector(panel, { state: 'hidden' });
  await page.keyboard.press('Control+6');
  expect(await hash()).toBe('#workmode');
  await page.keyboard.press('Control+5');
  await page.click('#navbar-trash-btn');
  await page.waitForSelector('#trash-modal.show');
  // This shortcut has to close the dialog as well, and then puts the cursor into the title field.
  await page.keyboard.press('Control+n');
  await page.waitForSelector('#trash-modal', { state: 'hidden' });
  await page.waitForFunction(() => document.activeElement?.id === 'sticky-quick-title');
  await ask('typing', 'showPrompt', '名字');
  await page.waitForSelector('#prompt-modal.show');
  // With a prompt open the shortcut must do nothing: the address stays, and the prompt is still
  // there for Escape to cancel.
  await page.keyboard.press('Control+9');
  expect(await hash()).toBe('#stickynotes');
  await page.keyboard.press('Escape');
  await expect.poll(answers).toMatchObject({ typing: null });
});

test('a page that was chosen has the focus at its heading; its parts, fields and dialogs keep theirs', async () => {
  const focused = () =>
    page.evaluate(() => {
      // Falls back from the id to the label and then to the text, so a heading without an id is
      // recognised by its words.
      const { activeElement: element } = document;
      return element?.id || element?.ariaLabel || element?.textContent;
    });
  await app.go('ai');
  for (const [key, heading] of [
    ['3', '记账本'],
    ['2', 'memo-module'],
    ['4', '规划'],
  ] as const) {
    await page.keyboard.press(`Control+${key}`);
    await expect.poll(focused).toBe(heading);
  }
  await page.click('.nav-item[data-module="agent"]');
  // On this page the focus goes to its input field, not to a heading.
  await expect.poll(focused).toBe('agent-input');
  await page.keyboard.press('Control+k');
  await page.waitForSelector('#search-modal.show');
  // The pages change below an open dialog, and the focus must not follow them out of it.
  await app.go('memo');
  await app.go('finance');
  expect(await focused()).toBe('search-modal-input');
  await page.keyboard.press('Escape');
});

test('blank places have a menu of their own; fields, buttons and selected text keep theirs', async () => {
  await page.waitForSelector('.modal', { state: 'hidden' });
  const menu = page.locator('#global-ctx-menu');
  const { width, height } = page.viewportSize()!;
  await page.click('#navbar-hamburger', { button: 'right' });
  expect(await menu.isVisible()).toBe(false);
  await page.evaluate(() => {
    const words = Object.assign(document.createElement('p'), { id: 'words', textContent: '晚饭吃面' });
    document.querySelector('.main-content')!.prepend(words);
    // With a selection, the right click on this text belongs to the browser's own menu.
    getSelection()!.selectAllChildren(words);
  });
  await page.click('#words', { button: 'right', position: { x: 8, y: 8 } });
  expect(await menu.isVisible()).toBe(false);
  await page.evaluate(() => document.getElementById('words')!.remove());
  // Only 20 pixels are left to the right and below, so the menu has to open up and to the left,
  // with its far corner exactly at the pointer.
  await page.mouse.click(width - 20, height - 20, { button: 'right' });
  const box = (await menu.boundingBox())!;
  expect([box.x + box.width, box.y + box.height]).toEqual([width - 20, height - 20]);
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  expect(await page.evaluate(() => location.hash)).toBe('#settings');
  expect(await menu.isVisible()).toBe(false);
});

test('addresses that lead nowhere lead on', async () => {
  // Pairs of the address entered and the one it ends at. An unknown page leads to the start, a
  // missing or unknown part to a default one, while the settings keep an address they don't know.
  const addresses = [
    ['#nowhere', '#welcome'],
    ['#memo/nowhere', '#memo/diary'],
    ['#finance', '#finance/monthly'],
    ['#settings/nowhere', '#settings/nowhere'],
  ];
  for (const [from, to] of addresses) {
    await page.evaluate((hash) => {
      location.hash = hash!;
    }, from);
    // Waiting for the animation too keeps one change from being cut off by the next address.
    await page.waitForFunction((hash) => location.hash === hash && !window.Motion?.isBusy, to);
  }
  await expect.poll(pages).toMatchObject({ visible: ['settings-module'] });
  // Stepping back meets only the corrected addresses. If '#finance' had stayed in the history
  // beside '#finance/monthly', the first step back would land on it and be led on again.
  for (const earlier of ['#finance/monthly', '#memo/diary']) {
    await page.goBack();
    await page.waitForFunction((hash) => location.hash === hash, earlier);
  }
});

test('a step back closes what was opened over the page: a question is refused, and what was written stays', async () => {
  const open = (route: string) => page.evaluate((route) => window.Router?.navigateTo(route as 'memo'), route);
  const stepBack = async (): Promise<void> => {
    // The settings are opened first below, so they are the page that lies one step back.
    await page.goBack();
    await expect.poll(pages).toMatchObject({ visible: ['settings-module'] });
    await page.waitForFunction(() => !document.querySelector('.modal.show, #diary-focus-overlay.show'));
  };
  await open('settings');
  await open('memo');
  await page.click('#navbar-trash-btn');
  // The question stands over the trash dialog, which stands over the page, so one step back has to
  // clear both layers.
  await ask('leaving', 'showConfirm', '清空回收站？');
  await page.waitForSelector('#confirm-modal.show');
  await stepBack();
  expect(await answers()).toMatchObject({ leaving: false });

  await page.goForward();
  await expect.poll(pages).toMatchObject({ visible: ['memo-module'] });
  await page.keyboard.press('Control+n');
  await page.click('#diary-focus-btn');
  await page.fill('#diary-focus-text', '写到一半');
  // Leaves in the middle of writing, without saving or confirming anything.
  await stepBack();
  await page.goForward();
  await expect.poll(pages).toMatchObject({ visible: ['memo-module'] });
  await page.keyboard.press('Control+n');
  // After going forward and opening the editor again, the unfinished text has to be there.
  await page.getByText('写到一半').waitFor();
  await page.keyboard.press('Escape');
});

test('the marker stands on the page that is shown, and a narrow bar folds its pages into a menu', async () => {
  // Runs before the page's own scripts on each load from now on, so the section is there from the
  // start and registers as soon as registerPage is assigned.
  await page.addInitScript(addPage, ['agent', 'agent-module'] as const);
  await app.reload();
  const offset = () =>
    page.evaluate(() => {
      // Compares the marker with the active entry in position and width, and adds the marker's
      // opacity. '0,0,1' means exactly on it and fully visible; without an active entry the result
      // is undefined.
      const [pill, item] = ['#navbar-pill', '.nav-item.active'].map((part) => document.querySelector(part));
      const at = pill!.getBoundingClientRect();
      const wanted = item?.getBoundingClientRect();
      return wanted && [at.x - wanted.x, at.width - wanted.width, getComputedStyle(pill!).opacity].join();
    });
  await page.getByRole('button', { name: 'Agent' }).click();
  await expect.poll(offset).toBe('0,0,1');
  // The page takes the focus once it stands.
  await page.waitForSelector('#agent-module:focus', { state: 'attached' });

  const { width, height } = page.viewportSize()!;
  // Narrow enough for the bar to fold; the entries that don't fit are then reached through a menu.
  await page.setViewportSize({ width: 480, height });
  await page.waitForSelector('.nav-collapsed');
  await page.getByRole('button', { name: 'Agent' }).press('Enter');
  await page.getByRole('menuitem', { name: 'Pet' }).click();
  expect(await page.evaluate(() => location.hash)).toBe('#pet');
  await page.setViewportSize({ width, height });
  // The page was chosen while the bar was folded, so the marker has to find its new place once the
  // width is back.
  await expect.poll(offset).toBe('0,0,1');

  await page.dblclick('#navbar-hamburger');
  await page.waitForSelector('#nav-drawer.show');
  await page.click('#navbar-hamburger');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Shift+Tab');
  await page.waitForSelector('#nav-drawer', { state: 'hidden' });
  await page.focus('#navbar-hamburger');
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => location.hash === '#settings');
  await page.waitForSelector('#nav-drawer', { state: 'hidden' });
  // On the settings page, reached through the drawer, the marker must not be shown.
  expect(await page.locator('#navbar-pill').evaluate((pill) => pill.classList.contains('show'))).toBe(false);
});

test('a celebration that cuts off another leaves nothing of it behind', async () => {
  const celebrate = (count: number) =>
    page.evaluate((count) => {
      window.Motion?.checkinCelebrate(document.getElementById('checkin-celebrate-overlay'), { count, hold: 0.3 });
    }, count);
  const particles = () => page.locator('.checkin-celebrate-particle').count();
  // One more element carries the particle class, so it is added to each expected count.
  const ring = 1;

  await celebrate(200);
  // The 200 asked for are capped at 80, which makes 81 with the ring.
  await expect.poll(particles).toBe(80 + ring);
  await celebrate(5);
  // Exactly 6: if anything of the first celebration were left, the count would be higher.
  await expect.poll(particles).toBe(5 + ring);
  await page.mouse.click(300, 300);
  await page.waitForSelector('#checkin-celebrate-overlay', { state: 'hidden' });
  expect(await particles()).toBe(0);

  await page.emulateMedia({ reducedMotion: 'reduce' });
  // With reduced motion it still has to appear, and to go away by itself, without a click.
  await celebrate(24);
  await page.waitForSelector('#checkin-celebrate-overlay', { state: 'visible' });
  await page.waitForSelector('#checkin-celebrate-overlay', { state: 'hidden' });
});

test('what comes after the start waits for no click, and shares what the start holds', async () => {
  await page.addInitScript(() => {
    // Notes which scripts the document holds at the moment of store-ready. A script added later
    // isn't in the list, so the comparison below shows what belongs to the start.
    const note = () => Object.assign(window, { atStart: [...document.scripts].map(({ src }) => src.split('/').pop()) });
    document.addEventListener('store-ready', note, { once: true });
  });
  await page.reload();
  // Waits until the note exists, since the event may come after the reload has returned.
  const files = await page.waitForFunction(() => (window as { atStart?: string[] }).atStart);
  expect(await files.jsonValue()).toEqual(['main-window-shared.js', 'main-window.js', 'early.js']);
  // Called from script right after the start, with no click before it, so whatever the call needs
  // has to be loaded without one.
  await page.evaluate(() => window.openQuickCapture?.());
  await page.waitForFunction(() => document.activeElement?.id === 'sticky-quick-input');
  await page.keyboard.type('浇花');
  await page.keyboard.press('Enter');
  // Written by the later script, read by the first one.
  const notes = () => page.evaluate(() => window.getStickyNotes?.().map(({ content }) => content));
  await expect.poll(notes).toEqual(['浇花']);
});
