/*
 * Drives the window and tray code with a desktop that exists only in memory and records the calls
 * it receives. Each `Desktop` runs the real start functions over one shared `Lifecycle`; a test
 * then sets flags, fires events or picks menu entries, and compares the record. The last tests
 * check the window's colour and compare the content policy with the HTML pages on disk.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { Listeners } from '../../../base/data/shared/listeners';
import type { Host, HostWindow, Preventable, TrayOptions } from '../../host/main/host';
import { Lifecycle, type MainContext } from '../../start/main/context';
import { CONTENT_POLICY, createWindow, readThemeWindowBg, registerMainWindow } from './main-window';
import { createTray } from './tray';

/** A desktop that writes down what is asked of it. */
class Desktop {
  /**
   * Each entry is a name followed by its argument. Window calls have a space between, so one
   * without an argument ends in it: "hide ", but "quit".
   */
  calls: string[] = [];
  /**
   * Recorded calls don't change these flags: after "show " the window is as visible as before.
   * Tests set them by hand.
   */
  visible = true;
  minimized = false;
  focused = false;
  policy = '';
  menu: TrayOptions['menu'] = () => [];
  private readonly events = new Map<string, Listeners<[]>>();
  /**
   * Kept apart from the other events because its listeners receive a request that they can
   * prevent.
   */
  private readonly closing = new Listeners<[Preventable]>();
  readonly life = new Lifecycle();

  /**
   * An arrow function, as it is passed on without its object. Window and application share it, and
   * with it one set of event names. It returns what `add` gives, which `createWindow` and
   * `comeForward` call to stop listening.
   */
  private listen = (event: string, listener: () => void) => {
    const listeners = this.events.get(event) ?? new Listeners();
    this.events.set(event, listeners);
    return listeners.add(listener);
  };

  happen(event: string): void {
    this.events.get(event)?.emit();
  }

  /** Whether the window stays. */
  close(): boolean {
    // The window's own code keeps it open by calling this, so one call is enough to mean that it
    // stays.
    const preventDefault = vi.fn();
    this.closing.emit({ preventDefault });
    return preventDefault.mock.calls.length > 0;
  }

  constructor(readonly can = { tray: true }) {
    // `??` drops only null and undefined, so a false argument is still written down, as in
    // "setAlwaysOnTop false".
    const note = (name: string) => (value?: unknown) => void this.calls.push(`${name}${value ?? ''}`);
    const window = {
      name: 'main',
      on: this.listen,
      onClose: this.closing.add.bind(this.closing),
      isVisible: () => this.visible,
      isFocused: () => this.focused,
      isMinimized: () => this.minimized,
      isFullScreen: () => false,
      isDestroyed: () => false,
      ...Object.fromEntries(
        [
          'show',
          'hide',
          'focus',
          'restore',
          'reload',
          'loadPage',
          'openDevTools',
          'setAlwaysOnTop',
          'setRefreshKeysLocked',
        ].map((name) => [name, note(`${name} `)]),
      ),
    } as unknown as HostWindow;
    const host = {
      can,
      app: {
        resourcesDir: '/app',
        on: this.listen,
        quit: note('quit'),
        dock: { show: note('dock shown'), hide: note('dock hidden') },
      },
      session: {
        setContentPolicy: (policy: string) => {
          this.policy = policy;
        },
      },
      system: { openPath: note('open ') },
      createWindow: () => window,
      createTray: (options: TrayOptions) => {
        this.menu = options.menu;
      },
      windows: () => [window],
    } as unknown as Host;
    const bridge = {
      listen: () => {},
      handle: () => {},
      handleFrom: () => {},
      send: (_window: unknown, channel: string) => this.calls.push(channel),
    };
    const context = { host, bridge, life: this.life, userData: '/data', store: { read: () => null } };
    // The start functions run for real, so the tests meet the listeners that the application
    // registers.
    for (const start of [createWindow, registerMainWindow, createTray]) start(context as unknown as MainContext);
    // Starting has already recorded calls such as "loadPage index.html"; tests begin with an empty
    // record.
    this.calls = [];
  }

  choose(label: string): void {
    // The menu is built anew, so a label must fit the present state: "显示窗口" is found only while
    // the window is unseen.
    const item = this.menu().find((entry) => 'label' in entry && entry.label === label);
    if (item && 'click' in item) item.click();
    else throw new Error(`No entry ${label}`);
  }
}

let desktop: Desktop;
beforeEach(() => {
  desktop = new Desktop();
});

test('closing hides the window where a tray can bring it back, and quits where none can', () => {
  expect(desktop.close()).toBe(true);
  expect(desktop.calls).toEqual(['hide ']);
  // Once the application is quitting, hiding the window instead of closing it would hold that up.
  desktop.life.quitting = true;
  expect(desktop.close()).toBe(false);

  const plain = new Desktop({ tray: false });
  expect(plain.close()).toBe(false);
  plain.happen('closed');
  // Not an exact comparison, because the dock's own listener records "dock hidden" on the same
  // event.
  expect(plain.calls).toContain('quit');
});

test('a minimised window, which Windows calls visible, comes back by the tray', () => {
  desktop.minimized = true;
  desktop.choose('显示窗口');
  // No "show " here: `isVisible` still answers true, and so `showMainWindow` goes straight on to
  // restoring.
  expect(desktop.calls).toEqual(['restore ', 'focus ']);
});

test('the tray menu follows the window and reaches everything while it is hidden', () => {
  desktop.life.checkForUpdates = () => desktop.calls.push('check');
  const labels = desktop.menu().map((entry) => ('label' in entry ? entry.label : '-'));
  expect(labels.join(' ')).toBe('隐藏窗口 - 刷新页面 打开设置 - 检查更新 打开数据目录 - 退出应用');
  desktop.visible = false;
  for (const label of ['显示窗口', '刷新页面', '打开设置', '检查更新', '打开数据目录', '退出应用'])
    desktop.choose(label);
  // The flag stays false throughout, so every entry that brings the window up records "show " and
  // "focus " again. The last two leave the window alone.
  expect(desktop.calls.join('|')).toBe(
    'show |focus |reload |show |focus |open-settings|show |focus |check|show |focus |open /data|quit',
  );
});

test('a second start brings the window forward, on top of all until it gets the focus', () => {
  desktop.visible = false;
  desktop.happen('second-instance');
  desktop.happen('focus');
  // The listener removes itself at the first focus; were it still there, this would record a
  // second "setAlwaysOnTop false".
  desktop.happen('focus');
  expect(desktop.calls).toEqual(['show ', 'focus ', 'setAlwaysOnTop true', 'setAlwaysOnTop false']);
});

test('the refresh keys are locked while anything runs', () => {
  const [first, second] = [desktop.life.tasks.begin(), desktop.life.tasks.begin()];
  first();
  // Ending a task twice must count once, or the second task would lose its lock while it still
  // runs.
  first();
  expect(desktop.calls.at(-1)).toBe('setRefreshKeysLocked true');
  second();
  expect(desktop.calls.at(-1)).toBe('setRefreshKeysLocked false');
});

test('macOS: the dock icon goes with the window, but not for a moment out of sight', () => {
  vi.useFakeTimers();
  desktop.happen('hide');
  // 500 ms is short of the 600 ms delay, and the show that follows cancels the timer.
  vi.advanceTimersByTime(500);
  desktop.happen('show');
  vi.advanceTimersByTime(1000);
  expect(desktop.calls).toEqual(['dock shown']);
  // When its time is up, the timer asks again whether the window is visible, so the event alone
  // would not hide the dock icon.
  desktop.visible = false;
  desktop.happen('hide');
  vi.advanceTimersByTime(600);
  expect(desktop.calls).toEqual(['dock shown', 'dock hidden']);
  vi.useRealTimers();
});

test('the window has the colour of the skin before its page is drawn', () => {
  const colour = (read: () => unknown): string =>
    readThemeWindowBg({ store: { read } as unknown as MainContext['store'] });
  const broken = (): never => {
    throw new SyntaxError('damaged');
  };
  // Only "journal" has a colour of its own. An unknown theme, none at all and a store that throws
  // all end at the default.
  expect([() => 'journal', () => 'classic', () => null, broken].map(colour)).toEqual([
    '#FAF4E8',
    '#FFFEF9',
    '#FFFEF9',
    '#FFFEF9',
  ]);
});

test('the pages carry the policy that hosts add to every answer', () => {
  for (const name of ['index.html', 'float.html']) {
    const page = readFileSync(join(import.meta.dirname, '../../../entry/page', name), 'utf8');
    // The pages hold the policy as literal text, so a change to `CONTENT_POLICY` has to be made in
    // both of them too, character for character.
    expect(page).toContain(`content="${CONTENT_POLICY}"`);
  }
  expect(desktop.policy).toBe(CONTENT_POLICY);
});
