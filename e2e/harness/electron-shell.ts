/**
 * Stands in for the `electron` module, in a process of its own: what its types and documentation promise of the parts
 * that the application uses, with no system and no pages behind them. Like Electron it refuses what comes too early or
 * too late and lacks what the played system hasn't. It starts an application folder as Electron does: by the `main` of
 * its package.json.
 */
import { EventEmitter } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { register } from 'node:module';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { runInThisContext } from 'node:vm';
import type { ContextMenuParams, CustomScheme, MenuItemConstructorOptions } from 'electron';

/**
 * The first two arguments of a Node process are its own path and the script's, so the application
 * folder and the system to play are the third and fourth.
 */
const [appDir = '', platform] = process.argv.slice(2);
const isMac = platform === 'darwin';
// A plain assignment can't change this read-only property. It has to happen before the application
// is imported at the end, because its modules may read the platform while they load.
Object.defineProperty(process, 'platform', { value: platform });
const {
  name,
  productName = name,
  version,
  main = 'index.js',
} = JSON.parse(readFileSync(join(appDir, 'package.json'), 'utf8'));

/**
 * Turns true once, when the main script has finished loading, and never goes back.
 */
let ready = false;
/**
 * Throws on the wrong side of that moment. For 'before' the comparison is with false: while
 * `ready` is false they match and the call passes, afterwards true !== false throws.
 */
const only = (when: 'before' | 'after', what: string): void => {
  if (ready !== (when === 'after')) throw new Error(`${what} can only be used ${when} the app is ready`);
};

/**
 * The event object that listeners get. As an arrow function, `preventDefault` still finds its
 * object when a listener takes it out and calls it alone.
 */
class Preventable {
  defaultPrevented = false;
  preventDefault = (): void => {
    this.defaultPrevented = true;
  };
}
/** Whether nobody has prevented it. */
function ask(emitter: EventEmitter, event: string, ...args: unknown[]): boolean {
  // `emit` runs all listeners before it returns, so the answer can be read at once. A listener
  // that prevents only after an `await` comes too late, and without listeners the answer is yes.
  const question = new Preventable();
  emitter.emit(event, question, ...args);
  return !question.defaultPrevented;
}

/**
 * There is no 'userData' here until the application sets it by `setPath`; `stored` below relies on
 * that having happened.
 */
const paths = new Map<string, string>([
  ['home', homedir()],
  ['temp', tmpdir()],
  ['exe', process.execPath],
]);
class App extends EventEmitter {
  readonly switches: string[] = [];
  userModelId?: string;
  readonly isPackaged = false;
  readonly name: string = productName;
  readonly commandLine = {
    appendSwitch: (key: string): void => {
      only('before', 'appendSwitch');
      this.switches.push(key);
    },
  };
  /**
   * Missing on other systems instead of doing nothing, so that a call without a check for the
   * system fails.
   */
  readonly dock = isMac ? { show: async () => {}, hide: () => {} } : undefined;
  readonly setAppUserModelId =
    platform === 'win32'
      ? (id: string): void => {
          this.userModelId = id;
        }
      : undefined;
  disableHardwareAcceleration = (): void => only('before', 'disableHardwareAcceleration');
  getVersion = (): string => version;
  getPath = (key: string): string | undefined => paths.get(key);
  getLoginItemSettings = () => ({ openAtLogin: false });
  setLoginItemSettings = (): void => {};
  exit = (code = 0): never => process.exit(code);
  setPath(key: string, path: string): void {
    // The folder must be made before it is named here.
    if (!existsSync(path)) throw new Error(`${path} doesn't exist`);
    paths.set(key, path);
  }
  async whenReady(): Promise<void> {
    // No caller can miss the event: `ready` is set before 'ready' is emitted, so whoever still
    // sees false is listening in time.
    if (!ready) await new Promise((done) => this.once('ready', done));
  }
  /** Gives whether the application agreed. Without any window left it ends. */
  quit(): boolean {
    if (!ask(this, 'before-quit')) return false;
    // Goes through a copy, as each `close` takes its window out of the set. If one refuses,
    // quitting stops there, but the windows before it stay closed.
    for (const window of [...windows]) if (!window.close()) return false;
    if (!ask(this, 'will-quit')) return false;
    // The process ends a turn later, so that the caller still gets its `true` and can finish its
    // synchronous work.
    setImmediate(() => process.exit());
    return true;
  }
}
export const app = new App();

/**
 * Holds the open windows in the order of their creation, so the first entry is the oldest one
 * still open.
 */
const windows = new Set<BrowserWindow>();
export class BrowserWindow extends EventEmitter {
  static getFocusedWindow = (): BrowserWindow | null => [...windows].find((window) => window.isFocused()) ?? null;
  private visible: boolean;
  readonly webContents = Object.assign(new EventEmitter(), {
    mainFrame: { url: '' },
    heard: [] as unknown[][],
    send: (...message: unknown[]) => this.webContents.heard.push(message),
    setWindowOpenHandler: () => {},
    setIgnoreMenuShortcuts: () => {},
    openDevTools: () => {},
    // The event comes in a later turn, so a listener added right after the call still hears it.
    reload: () => void setImmediate(() => this.webContents.emit('did-finish-load')),
  });
  private fullScreen = false;
  /** Whether clicks pass, and the page hears of the pointer all the same. */
  ignoresMouse: unknown[] = [false];

  constructor(readonly options: { show?: boolean; title?: string; width: number; height: number }) {
    // Stands before `super()`, so a window that comes too early throws before it is in the set.
    only('after', 'BrowserWindow');
    super();
    this.visible = options.show !== false;
    windows.add(this);
  }
  async loadURL(url: string): Promise<void> {
    this.webContents.mainFrame.url = url;
    setImmediate(() => this.webContents.emit('did-finish-load'));
  }
  /** Gives whether it closed. */
  close(): boolean {
    if (!ask(this, 'close')) return false;
    // Leaves the set before 'closed' is emitted, so listeners already find `isDestroyed()` true
    // and the window gone from the list.
    windows.delete(this);
    this.emit('closed');
    return true;
  }
  show(): void {
    this.visible = true;
    this.emit('show');
  }
  hide(): void {
    if (isMac && this.fullScreen) throw new Error('A black screen stays');
    this.visible = false;
    this.emit('hide');
  }
  isVisible = (): boolean => this.visible;
  isFocused = (): boolean => this.visible && this.options.title === 'Lorwen';
  isDestroyed = (): boolean => !windows.has(this);
  isMinimized = (): boolean => false;
  isMaximized = (): boolean => false;
  isFullScreen = (): boolean => this.fullScreen;
  setFullScreen(on: boolean): void {
    // The change takes effect a turn later, and `isFullScreen()` gives the old value until then.
    // On a Mac, `setFullScreen(false)` followed at once by `hide()` therefore throws; hiding has
    // to wait for 'leave-full-screen'.
    setImmediate(() => {
      this.fullScreen = on;
      this.emit(on ? 'enter-full-screen' : 'leave-full-screen');
    });
  }
  getPosition = (): number[] => [0, 0];
  focus = (): void => {};
  restore = (): void => {};
  center = (): void => {};
  setSize = (): void => {};
  setPosition = (): void => {};
  setBounds = (): void => {};
  setAlwaysOnTop = (): void => {};
  setOpacity = (): void => {};
  setIgnoreMouseEvents = (...asked: unknown[]): void => {
    this.ignoresMouse = asked;
  };
}

export class Menu {
  /**
   * Undefined means that the application has set no menu yet, null that it has set none on
   * purpose.
   */
  static bar: Menu | null | undefined;
  static popped: Menu | undefined;
  constructor(readonly items: MenuItemConstructorOptions[]) {}
  static buildFromTemplate = (items: MenuItemConstructorOptions[]): Menu => new Menu(items);
  static setApplicationMenu = (menu: Menu | null): void => {
    Menu.bar = menu;
  };
  popup(): void {
    Menu.popped = this;
  }
}

/**
 * Keyed by the scheme without its colon, which is why `load` cuts the last character off the
 * protocol: "file:" would look up "file".
 */
const handlers = new Map<string, (request: Request) => Promise<Response> | Response>();
let schemes: CustomScheme[] = [];
export const protocol = {
  registerSchemesAsPrivileged(declared: CustomScheme[]): void {
    only('before', 'registerSchemesAsPrivileged');
    schemes = declared;
  },
  handle(scheme: string, handler: (request: Request) => Promise<Response> | Response): void {
    only('after', 'protocol.handle');
    handlers.set(scheme, handler);
  },
};

const answers = new Map<string, (event: object, ...args: unknown[]) => unknown>();
export const ipcMain = Object.assign(new EventEmitter(), {
  handle: (channel: string, answer: (event: object, ...args: unknown[]) => unknown) => answers.set(channel, answer),
});
export const powerMonitor = new EventEmitter();
export const net = { fetch: async (): Promise<Response> => new Response('page') };
export const dialog = {
  showErrorBox: (title: string, text: string): void => console.error(title, text),
  showMessageBoxSync: (): number => 1,
};
const opened: string[] = [];
export const shell = {
  openPath: async () => '',
  openExternal: async (address: string) => void opened.push(address),
  showItemInFolder: () => {},
};
export const safeStorage = {
  // Follows `ready`, so an application that asks too early is told that it can't encrypt.
  isEncryptionAvailable: (): boolean => ready,
  getSelectedStorageBackend: (): string => 'gnome_libsecret',
  // Reversed bytes differ from the text in most cases and are easy to turn back: "abc" is kept as
  // "cba". `reverse` works in place, so `decryptString` copies first and leaves the caller's
  // buffer as it was.
  encryptString: (text: string): Buffer => Buffer.from(text).reverse(),
  decryptString: (bytes: Buffer): string => Buffer.from(bytes).reverse().toString(),
};
const area = { x: 0, y: 0, width: 1920, height: 1080 };
const display = { id: 1, bounds: area, workArea: area, scaleFactor: 1 };
export const screen = {
  getCursorScreenPoint: () => ({ x: 0, y: 0 }),
  getPrimaryDisplay: () => display,
  getAllDisplays: () => [display],
};
export const session = {
  // A getter, so the check runs at each access and not when this module loads.
  get defaultSession() {
    only('after', 'session');
    return {
      setProxy: async () => {},
      resolveProxy: async () => 'DIRECT',
      webRequest: { onHeadersReceived: () => {} },
      on: () => {},
    };
  },
};
const picture = { isEmpty: (): boolean => false, setTemplateImage: () => {} };
export const nativeImage = { createFromPath: () => picture, createFromBitmap: () => picture };
export class Tray extends EventEmitter {
  setToolTip = (): void => {};
  popUpContextMenu = (): void => {};
  destroy = (): void => {};
}

/** What a test can see and do. */
const played = {
  app,
  Menu,
  powerMonitor,
  schemes: () => schemes,
  windows: () => [...windows],
  /** Where a press of a link leads: whether the page leaves, and what the system's browser gets. */
  followLink(address: string): { leaves: boolean; opened: string[] } {
    const leaves = ask([...windows][0]!.webContents, 'will-navigate', address);
    // `splice(0)` hands the addresses over and empties the list, so the next call reports none of
    // them again.
    return { leaves, opened: opened.splice(0) };
  },
  /** What the disk holds at this moment. */
  stored: (key: string): unknown => {
    const path = join(paths.get('userData')!, 'data', `${key}.json`);
    return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : null;
  },
  /** What a page gets for an address. */
  load: (address: string, headers: Record<string, string> = {}) =>
    handlers.get(new URL(address).protocol.slice(0, -1))!(new Request(address, { headers })),
  /** What the first window's page gets for a request to the main process. */
  invoke: (channel: string, ...args: unknown[]) =>
    answers.get('lorwen-invoke')!({ senderFrame: [...windows][0]!.webContents.mainFrame }, channel, args) as Promise<{
      value?: unknown;
      error?: string;
    }>,
  /** What a window's page tells the main process. */
  say: (window: number, channel: string, ...args: unknown[]) =>
    ipcMain.emit('lorwen-send', { senderFrame: [...windows][window]!.webContents.mainFrame }, channel, args),
  /** A right click: the labels that its menu offers, by whether they can be chosen. */
  rightClick(params: Pick<ContextMenuParams, 'isEditable' | 'selectionText'> & { editFlags: object }) {
    // Forgets the menu of an earlier click; otherwise a click that opens none would give the old
    // labels instead of an empty list.
    Menu.popped = undefined;
    [...windows][0]!.webContents.emit('context-menu', {}, params);
    const { items = [] } = (Menu.popped as Menu | undefined) ?? {};
    return items.filter(({ label }) => label).map(({ label, enabled }) => [label, enabled]);
  },
};
export type Played = typeof played;

process.on('message', async ({ id, act, arg }: { id: number; act: string; arg: unknown }) => {
  // The function arrives as source text. The parentheses make it an expression, and it is compiled
  // in the global scope, so it reaches this module's state only through `played`.
  const run = runInThisContext(`(${act})`) as (shell: Played, arg: unknown) => unknown;
  try {
    // Awaited inside the `try`, so that a rejected promise is reported like a thrown error. The
    // `id` goes back with it because answers may overtake one another.
    process.send!({ id, value: await run(played, arg) });
  } catch (error) {
    process.send!({ id, error: String(error) });
  }
});

/**
 * Sends each import of `electron` to the address of this running module. The same address gives
 * the same instance, so the application and `played` share one `app` and one set of windows.
 */
const resolveHook = `export const resolve = (name, context, next) =>
  name === 'electron' ? { url: ${JSON.stringify(import.meta.url)}, shortCircuit: true } : next(name, context);`;
// Has to come before the import below, whose own imports are resolved through this hook.
register(`data:text/javascript,${encodeURIComponent(resolveHook)}`);
// Not awaited at the top: the application imports this very module.
void import(pathToFileURL(resolve(appDir, main)).href).then(() => {
  // Set before the event, so that listeners of 'ready' may open windows at once.
  ready = true;
  app.emit('ready');
});
