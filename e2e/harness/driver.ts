import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { MainContext } from '../../src/shell/start/main/context';
import type { Route } from '../../src/shell/ui/page/pages';

/** What a user does and sees, so that neither a busy machine nor a quick one changes what comes of it. */
export interface Driver {
  /** Goes to a page and, if given, to a part of it; settles once it stands there and can be used. */
  go(route: Route, ...part: string[]): Promise<void>;
  /** Loads the page anew; with an act, waits until that has made it load. */
  reload(act?: () => Promise<unknown>): Promise<void>;
  /** Presses keys right behind one another, like "Enter", "a" or "Control+Enter". */
  quickly(...keys: string[]): Promise<void>;
  /** Waits until a notice has said this; it may have gone since. Each notice counts once. */
  told(text: string): Promise<void>;
  /** Waits until the page and the main process have all that they told each other before, and the disk what was saved. */
  heard(): Promise<void>;
  /** Waits until the data file of a key holds this; of records some fields are enough. */
  keeps(key: string, value: unknown): Promise<void>;
  /** Lets the disk refuse a key while `act` runs, and all that is saved by its end; what was saved before is written. */
  without(key: string, act: () => Promise<unknown>): Promise<void>;
}

interface Driven {
  page: Page;
  main: MainContext;
  userData: string;
  notices: string[];
  stored(key: string): unknown;
}

export function driverOf({ page, main, userData, notices, stored }: Driven): Driver {
  const told = async (text: string): Promise<void> => {
    await expect.poll(() => notices).toContainEqual(expect.stringContaining(text));
    notices.splice(
      notices.findIndex((notice) => notice.includes(text)),
      1,
    );
  };
  const keeps = async (key: string, value: unknown): Promise<void> => {
    const kept = expect.poll(() => stored(key), { message: `${key}.json` });
    await (typeof value === 'object' && value !== null ? kept.toMatchObject(value) : kept.toEqual(value));
  };
  // Messages keep their order: this question comes behind all that the page has sent, its answer behind all it is to hear.
  const heard = async (): Promise<void> => {
    await page.evaluate(() => window.lorwen.ipc.invoke('store-read', 'userData'));
    main.store.flush();
  };
  const without = async (key: string, act: () => Promise<unknown>): Promise<void> => {
    await heard();
    const file = join(userData, 'data', `${key}.json`);
    const isThere = existsSync(file);
    if (isThere) renameSync(file, `${file}.kept`);
    mkdirSync(file);
    try {
      await act();
      // A notice may have told of an earlier save than the last one.
      await heard();
    } finally {
      rmSync(file, { recursive: true });
      if (isThere) renameSync(`${file}.kept`, file);
    }
    // What is saved on top of a refused change is refused as well, until the page has heard of that.
    await heard();
  };
  return {
    go: (...address) => visit(page, address.join('/')),
    async reload(act = () => page.reload()) {
      await Promise.all([page.waitForEvent('load'), act()]);
      await page.waitForFunction(isReady);
    },
    quickly: (...keys) => press(page, keys),
    told,
    heard,
    keeps,
    without,
  };
}

/** Runs in a page: whether it has started. */
export function isReady(): boolean {
  const splash = document.getElementById('splash-screen');
  const hasData = document.body?.classList.contains('is-reading') === false;
  return hasData && (!splash || splash.style.opacity === '0');
}

/** For addresses that aren't written out; otherwise `go`. */
export async function visit(page: Page, address: string): Promise<void> {
  await page.evaluate(async (hash) => {
    if (location.hash === `#${hash}`) return;
    const shown = new Promise((done) => window.addEventListener('hashchange', done, { once: true }));
    location.hash = hash;
    await shown;
  }, address);
  // What comes later, or moves, takes no press yet.
  await page.waitForFunction(
    () =>
      !window.Motion?.isBusy &&
      !document.querySelector('.module[inert], .home[inert], .sub-panel[inert], .settings-section[inert]'),
  );
}

const MODIFIERS: Record<string, number> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };
const KEY_CODES: Record<string, number> = { Backspace: 8, Tab: 9, Enter: 13, Escape: 27, Delete: 46 };

/** Pressed one by one, as the driver's own keys are, they may be half a second apart on a busy machine. */
async function press(page: Page, presses: string[]): Promise<void> {
  const keyboard = await page.context().newCDPSession(page);
  // In seconds. The test's own clock stands elsewhere.
  const timestamp = (performance.timeOrigin + performance.now()) / 1000;
  const events = presses.flatMap((name) => {
    const held = name.split('+');
    const key = held.pop()!;
    const modifiers = held.reduce((sum, modifier) => sum + MODIFIERS[modifier]!, 0);
    const text = key === 'Enter' ? '\r' : key.length === 1 && modifiers === 0 ? key : undefined;
    const event = {
      timestamp,
      key,
      text,
      modifiers,
      windowsVirtualKeyCode: KEY_CODES[key] ?? key.toUpperCase().charCodeAt(0),
    };
    return [
      { ...event, type: text ? ('keyDown' as const) : ('rawKeyDown' as const) },
      { ...event, text: undefined, type: 'keyUp' as const },
    ];
  });
  await Promise.all(events.map((event) => keyboard.send('Input.dispatchKeyEvent', event)));
  await keyboard.detach();
}
