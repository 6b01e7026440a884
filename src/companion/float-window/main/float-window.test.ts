/*
 * Runs the companion's window against a fake desktop. Desk registers the feature with a fake host
 * and bridge but a real store in a temporary folder, then plays the load events of both pages.
 * Tests act as the page, the menu, the pointer or the store, and read the outcome from the
 * window's place, the events sent and the stored settings. Time is faked, so polling and delayed
 * writes happen only when a test advances the clock.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Listeners } from '../../../base/data/shared/listeners';
import type { Display, Host, HostWindow, MenuItem, Preventable } from '../../../shell/host/main/host';
import { Lifecycle, type MainContext } from '../../../shell/start/main/context';
import { StoreFiles } from '../../../shell/store/main/store-files';
import { registerFloatWindow } from './register';

/**
 * The work area is 40 shorter than the screen, as with a taskbar at the bottom, and the screen at
 * x 0 counts as the primary one.
 */
const display = (x: number, width: number, height: number, scaleFactor = 1): Display => ({
  bounds: { x, y: 0, width, height },
  workArea: { x, y: 0, width, height: height - 40 },
  scaleFactor,
  primary: x === 0,
});

class FakeWindow {
  readonly events = new Map<string, Listeners<[]>>();
  readonly closing = new Listeners<[Preventable]>();
  place = { x: 0, y: 0 };
  moves = 0;
  visible = false;
  onTop = true;
  opacity = 1;
  reloads = 0;
  menu: MenuItem[] = [];
  constructor(
    readonly name: string,
    { x = 0, y = 0 } = {},
  ) {
    this.place = { x, y };
  }

  on = (event: string, listener: () => void) => {
    const listeners = this.events.get(event) ?? new Listeners();
    this.events.set(event, listeners);
    return listeners.add(listener);
  };
  happen = (event: string) => this.events.get(event)?.emit();
  onClose = (listener: (request: Preventable) => void) => this.closing.add(listener);
  position = () => this.place;
  /**
   * Puts a new object in place instead of changing the old one, so that a position read at the
   * start of a drag stays what it was. 'moved' is emitted at once, before the call returns.
   */
  setPosition = (x: number, y: number) => {
    this.place = { x, y };
    this.moves++;
    this.happen('moved');
  };
  isVisible = () => this.visible;
  isDestroyed = () => false;
  isMinimized = () => false;
  isFocused = () => true;
  show = () => {
    this.visible = true;
  };
  focus = () => {};
  loadPage = () => {};
  setIgnoreMouse = () => {};
  setOpacity = (opacity: number) => {
    this.opacity = opacity;
  };
  setAlwaysOnTop = (on: boolean) => {
    this.onTop = on;
  };
  reload = () => {
    this.reloads++;
  };
  popupMenu = (items: MenuItem[]) => {
    this.menu = items;
  };
}

/** A desktop whose screens and pointer the test moves. */
class Desk {
  cursor = { x: 500, y: 500 };
  readonly life = new Lifecycle();
  readonly main = new FakeWindow('main');
  /**
   * Filled by `createWindow`, which must have run by the time the constructor plays the float
   * page's 'finish-load'.
   */
  float!: FakeWindow;
  readonly sent: unknown[][] = [];
  readonly log = { warn: vi.fn(), error: vi.fn(), info: vi.fn() };
  private readonly handlers = new Map<string, (...args: never[]) => unknown>();
  readonly store: StoreFiles;

  constructor(
    readonly displays: Display[],
    data: Record<string, unknown> = {},
  ) {
    const codec = { encode: (_key: string, value: unknown) => value, decode: (_key: string, value: unknown) => value };
    // A folder for each desk, so that no settings leak from one test into the next.
    const dir = join(mkdtempSync(join(tmpdir(), 'lorwen-float-')), 'data');
    this.store = new StoreFiles({ dir, log: this.log, codec } as unknown as ConstructorParameters<
      typeof StoreFiles
    >[0]);
    // Written before the feature is registered, so that it finds them as the files of an earlier
    // run.
    for (const [key, value] of Object.entries(data)) this.store.write(key, value as never);
    this.life.mainWindow = this.main as unknown as HostWindow;
    const host = {
      app: { isPackaged: true },
      can: { transparentWindows: true, tray: true },
      system: { cursor: () => this.cursor, displays: () => this.displays },
      createWindow: (options: { x: number; y: number }) => {
        this.float = new FakeWindow('float', options);
        return this.float;
      },
    } as unknown as Host;
    const register = (channel: string, handler: (...args: never[]) => unknown) => this.handlers.set(channel, handler);
    // `handle` and `listen` fill the same map, which lets `ask` reach both kinds of channel.
    const bridge = {
      handle: register,
      listen: register,
      send: (window: FakeWindow | null, ...event: unknown[]) => window && this.sent.push([window.name, ...event]),
      broadcast: (...event: unknown[]) => this.sent.push(event),
    };
    const { life, store, log } = this;
    registerFloatWindow({ host, bridge, life, store, log } as unknown as MainContext);
    this.main.happen('start-loading');
    this.main.happen('finish-load');
    this.float.happen('finish-load');
  }

  ask = (channel: string, ...args: unknown[]): unknown => this.handlers.get(channel)!(...(args as never[]));

  /**
   * The press must come before the pointer moves, because the drag measures from where the pointer
   * was then. 20 ms are enough for one tick of 16. The drag is left running; a test that wants it
   * over sends 'dragend' itself.
   */
  drag(dx: number, dy: number): void {
    this.ask('float-move', { state: 'dragstart' });
    this.cursor = { x: this.cursor.x + dx, y: this.cursor.y + dy };
    vi.advanceTimersByTime(20);
  }

  choose(...labels: string[]): void {
    this.ask('float-show-menu');
    let items = this.float.menu;
    // An entry with a submenu leads one level down and any other is clicked. A label that isn't
    // there makes the `in` test throw, so a renamed entry fails the test.
    for (const label of labels) {
      const item = items.find((entry) => 'label' in entry && entry.label === label)!;
      if ('submenu' in item) items = item.submenu;
      else if ('click' in item) item.click();
    }
  }

  /**
   * Finds the channel whether or not a window's name stands before it. The result is a new array,
   * so cutting it up leaves `sent` whole.
   */
  events = (channel: string): unknown[][] => this.sent.filter((event) => event.includes(channel));
}

const ONE = [display(0, 1920, 1080)];
const TWO = [...ONE, display(1920, 1280, 720)];

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// The places fit a window of 140 by 170. On a work area of 1920 by 1040 the furthest place is
// 1780, 870, and the first one keeps 16 from both edges: 1764, 854.
test.each([
  ['without any file, at the bottom right', {}, ONE, { x: 1764, y: 854 }],
  ['where it was, on the second screen', { floatSettings: { pos: { x: 2000, y: 300 } } }, TWO, { x: 2000, y: 300 }],
  ['wholly on its screen', { floatSettings: { pos: { x: 1900, y: 1000 } } }, ONE, { x: 1780, y: 870 }],
  [
    'at the first place, when its screen is gone',
    { floatSettings: { pos: { x: -5000, y: 0 } } },
    ONE,
    { x: 1764, y: 854 },
  ],
  [
    'where an early version left it',
    { floatSettings: { pos: null, alwaysOnTop: false }, floatWindowPos: { x: 10, y: 20 } },
    ONE,
    { x: 10, y: 20 },
  ],
])('the companion opens %s', (_where, data, displays, place) => {
  expect(new Desk(displays, data).float.place).toEqual(place);
});

test('it is carried to another screen by the pointer alone, and its place is written once', () => {
  const desk = new Desk(TWO, { floatSettings: { pos: { x: 1000, y: 300 } } });
  // A move of 3 and 3 is about 4.2 pixels long, below the threshold of 5, so it still counts as a
  // click.
  desk.drag(3, 3);
  expect(desk.float.moves).toBe(0);
  desk.drag(1100, 0);
  expect(desk.float.place).toEqual({ x: 2100, y: 300 });
  desk.cursor = { x: 9000, y: 9000 };
  vi.advanceTimersByTime(20);
  // Far outside both screens the window stops at the second one's corner: 3200 - 140 across and
  // 680 - 170 down.
  expect(desk.float.place).toEqual({ x: 3060, y: 510 });
  // The store still has the old place while the drag runs; the new one is there once the drag has
  // ended and 300 ms have passed.
  expect(desk.store.read('floatSettings')?.pos).toEqual({ x: 1000, y: 300 });
  desk.ask('float-move', { state: 'dragend' });
  vi.advanceTimersByTime(300);
  expect(desk.store.read('floatSettings')?.pos).toEqual({ x: 3060, y: 510 });
});

test.each(['start-loading', 'closed', 'gone'])('a drag ends with the page that began it: %s', (event) => {
  const desk = new Desk(ONE, { floatSettings: { pos: { x: 1000, y: 300 } } });
  desk.drag(100, 0);
  desk.float.happen(event);
  // A drag still running would follow the pointer here within a tick.
  desk.cursor = { x: 0, y: 0 };
  vi.advanceTimersByTime(2000);
  expect(desk.float.place).toEqual({ x: 1100, y: 300 });
  expect(desk.float.reloads).toBe(event === 'gone' ? 1 : 0);
  // A place that isn't a number is refused, and the answer is where the window stands.
  expect(desk.ask('float-move', { x: Number.NaN, y: 5 })).toEqual({ x: 1100, y: 300 });
  expect(desk.float.place).toEqual({ x: 1100, y: 300 });
});

test('its eyes hear of the pointer while it moves and the companion is shown', () => {
  const desk = new Desk(ONE, { floatSettings: { pos: { x: 934, y: 419 } } });
  const gaze = () => {
    vi.advanceTimersByTime(100);
    // Takes the latest event and drops the window's name and the channel, leaving the values sent.
    return desk.events('float-gaze').splice(0).at(-1)?.slice(2);
  };
  desk.cursor = { x: 1900, y: 300 };
  expect(gaze()).toEqual([1, -0.5, 922]);
  const heard = desk.events('float-gaze').length;
  // The pointer hasn't moved since, so another 100 ms must add no event.
  gaze();
  expect(desk.events('float-gaze')).toHaveLength(heard);
  const [entry] = desk.life.trayEntries.map((make) => make()) as unknown as [{ checked: boolean; click(): void }];
  expect(entry.checked).toBe(true);
  entry.click();
  desk.cursor = { x: 5, y: 5 };
  gaze();
  expect(desk.events('float-gaze')).toHaveLength(heard);
  // Hiding shows as an opacity of 0, is stored, and is told to the page.
  expect([desk.float.opacity, desk.store.read('floatVisible'), desk.events('float-visible').at(-1)]).toEqual([
    0,
    false,
    ['float', 'float-visible', false],
  ]);
});

test('pages and the menu change the same settings, and none brings back what another had changed', () => {
  const desk = new Desk(ONE, { floatSettings: { pos: { x: 50, y: 60 }, alwaysOnTop: true, theater: false } });
  desk.ask('float-set-settings', { interact: { approach: false }, liveliness: 'loud' });
  // Changed straight in the store, as by another page. The window has to follow, and the menu
  // choices after it must not bring the old value back.
  desk.store.update('floatSettings', (stored) => ({ ...stored!, alwaysOnTop: false }));
  expect(desk.float.onTop).toBe(false);
  desk.choose('陪伴设置', '活泼 · 戏精');
  desk.choose('陪伴设置', '逗一逗会闹');
  const stored = desk.store.read('floatSettings');
  expect(stored).toMatchObject({ pos: { x: 50, y: 60 }, alwaysOnTop: false, theater: false, liveliness: 'drama' });
  // The page sent `approach` alone and the menu turned off `tease`; the other switches keep their
  // defaults.
  expect(stored?.interact).toEqual({ poke: true, pokeCombo: true, hold: true, approach: false, tease: false });
  desk.choose('始终置顶');
  expect(desk.float.onTop).toBe(true);
});

test('it leads into the main window, but only to the pages that it may', () => {
  const desk = new Desk(ONE);
  desk.choose('记一笔');
  desk.ask('float-jump', { route: 'calendar' });
  // 'constructor' is a name that plain objects inherit, so a lookup that isn't limited to own keys
  // would let it through.
  for (const route of ['trash', 'constructor', undefined]) desk.ask('float-jump', { route });
  expect(desk.events('float-navigate').map((event) => event.at(-1))).toEqual(['finance', 'calendar']);
  expect(desk.main.visible).toBe(true);
});

test('its page follows a reload of the main one', () => {
  const desk = new Desk(ONE);
  desk.main.happen('start-loading');
  desk.main.happen('finish-load');
  // The main page has loaded twice by now, the first time in Desk's constructor, and that first
  // load must not count as a reload.
  expect(desk.float.reloads).toBe(1);
});
