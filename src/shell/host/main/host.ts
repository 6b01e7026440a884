import type { Dispose } from '../../../base/data/shared/disposers';
import type { WindowName } from '../../bridge/shared/types';
import type { UpdateSettings } from '../../updates/main/settings';

/**
 * The desktop as features see it. Two hosts implement it: `electron/` is the installed application,
 * `chromium/` runs the same application in any installed Chromium-family browser.
 */
export interface Host {
  readonly can: HostAbilities;
  readonly app: HostApp;
  readonly session: HostSession;
  readonly dialog: HostDialogs;
  readonly system: HostSystem;
  readonly cipher: StringCipher;
  createWindow(options: WindowOptions): HostWindow;
  windows(): HostWindow[];
  focusedWindow(): HostWindow | null;
  createTray(options: TrayOptions): Tray | null;
}

/** As the page's styles say, colours included. */
export const PDF_OPTIONS = { preferCSSPageSize: true, printBackground: true };

/** What a host cannot do. The application stays usable without it. */
export interface HostAbilities {
  /** A tray icon; without one, closing the main window quits. */
  readonly tray: boolean;
  readonly transparentWindows: boolean;
  /** Without it, a new proxy setting takes effect at the next start. */
  readonly changeProxyWhileRunning: boolean;
  readonly autostart: boolean;
}

interface HostApp {
  readonly isPackaged: boolean;
  /** Where an installed application finds its updates; null in a development run. */
  readonly updates: UpdateSettings | null;
  readonly version: string;
  path(name: 'userData' | 'home' | 'temp' | 'exe'): string;
  /** Icons, built-in music and skills: the resources folder of a packaged build, else beside the main module. */
  readonly resourcesDir: string;
  /** What the host's browser keeps in the user-data folder while it runs. */
  readonly browserFiles: readonly string[];
  /** The folder of the built pages. */
  readonly pagesDir: string;
  /** False: another process of this user has the application open and was told to come forward. */
  requestSingleInstanceLock(): Promise<boolean>;
  whenReady(): Promise<void>;
  /**
   * will-quit: the windows are gone, and what their pages saved while closing has arrived.
   * resume: the computer wakes up; not every host tells.
   * session-end: the computer shuts down, or the user logs out. What isn't written at once is lost, and a request to
   * quit that follows must not be cancelled: the system would take that for a refusal. Not every host tells.
   */
  on(
    event: 'second-instance' | 'activate' | 'window-all-closed' | 'will-quit' | 'resume' | 'session-end',
    listener: () => void,
  ): Dispose;
  /** Every request to quit. A cancelled one can be made again with `quit`. */
  onBeforeQuit(listener: (request: Preventable) => void): Dispose;
  quit(): void;
  readonly loginItem: { get(): boolean; set(on: boolean): void };
  readonly dock: { show(): void; hide(): void } | null;
}

export interface Preventable {
  preventDefault(): void;
}

export interface WindowOptions {
  /** Who the window is for the channels. */
  name: WindowName;
  title: string;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  background: string;
  icon?: string;
  /** Frameless, without shadow and see-through where nothing is drawn. */
  transparent?: boolean;
  alwaysOnTop?: boolean;
  focusable?: boolean;
  x?: number;
  y?: number;
}

export interface HostWindow {
  readonly name: WindowName;
  /**
   * Loads a page of `pagesDir` and keeps the window there: it never leaves for another page,
   * and links to other addresses open in the system's browser.
   */
  loadPage(file: string): void;
  reload(): void;
  show(): void;
  hide(): void;
  focus(): void;
  restore(): void;
  center(): void;
  setSize(width: number, height: number): void;
  setPosition(x: number, y: number): void;
  position(): { x: number; y: number };
  setAlwaysOnTop(on: boolean): void;
  setOpacity(opacity: number): void;
  /**
   * Clicks pass through to what lies below. `followsPointer`: the page still hears where the pointer goes, and clicks pass
   * only where the system doesn't by itself let them through what is see-through.
   */
  setIgnoreMouse(on: boolean, followsPointer?: boolean): void;
  /** Swallows F5 and Ctrl/Cmd+R before the page sees them. */
  setRefreshKeysLocked(locked: boolean): void;
  openDevTools(): void;
  /** Opens a menu at a place in the window; nothing happens where the host has no menus. */
  popupMenu(items: MenuItem[], x: number, y: number): void;
  isVisible(): boolean;
  isMinimized(): boolean;
  isFocused(): boolean;
  isFullScreen(): boolean;
  isDestroyed(): boolean;
  /** The page as its styles for print lay it out, in Base64. */
  printToPdf(): Promise<string>;
  /** Carries an event to the window's page; nothing happens while it has none. */
  send(channel: string, args: unknown[]): void;
  onClose(listener: (request: Preventable) => void): Dispose;
  on(event: WindowEvent, listener: () => void): Dispose;
}

/** moved: by the user or the system; gone: the page's process has ended, and the window is empty until a reload. */
export type WindowEvent = 'closed' | 'show' | 'hide' | 'focus' | 'moved' | 'start-loading' | 'finish-load' | 'gone';

export interface Download {
  /** As the page has named it. */
  name: string;
  isSaved: boolean;
}

export interface HostSession {
  /**
   * Takes the messages of all pages. Only the main frame of an own window at its own page's address is heard;
   * what any other frame sends is refused before it gets here.
   */
  onMessage(handler: PageMessageHandler): void;
  /**
   * Brings the main window's page ahead what a handler will soon answer: the same value, unchanged, in the field of a
   * field of the answer. `json`: the same as JSON, where somebody has it already.
   */
  prepareValue(value: unknown, json?: Uint8Array): void;
  /** Hears of each file that a page has offered to the user, once it is there or never will be. */
  onDownload(listener: (download: Download) => void): void;
  /** Empties what the browser keeps for our pages, at the latest when the application quits. */
  clearStorage(): Promise<void>;
  /** Rules: "http=host:port;https=host:port", without credentials. */
  setProxy(proxy: { mode: 'system' | 'direct' | 'fixed_servers'; rules?: string }): Promise<void>;
  /** The system's proxy for an address, as browsers write it: "PROXY host:port; DIRECT". */
  resolveProxy(address: string): Promise<string>;
  /** Credentials for a proxy that asks for them. */
  onProxyLogin(answer: (proxy: { host: string; port: number }) => { username: string; password: string } | null): void;
  /** Pictures and other content under an address scheme of our own, such as `wmasset://name`. */
  handleScheme(scheme: string, answer: (address: string) => Promise<SchemeResponse> | SchemeResponse): void;
  /** Adds the content policy to every answer that a page gets, where the host sees them. */
  setContentPolicy(policy: string): void;
  /** Lets pages play the tracks of a folder. Gives what stands before a track's encoded name in its address. */
  playFrom(folder: string): string;
}

export interface PageMessageHandler {
  send(window: HostWindow, channel: string, args: unknown[]): void;
  invoke(window: HostWindow, channel: string, args: unknown[]): unknown;
}

export interface SchemeResponse {
  status: number;
  type?: string;
  body?: Uint8Array;
}

export interface HostDialogs {
  /** null: cancelled, or the host has no such dialogs. */
  open(options: {
    properties: string[];
    title?: string;
    filters?: { name: string; extensions: string[] }[];
  }): Promise<string | null>;
  save(options: {
    title?: string;
    defaultPath?: string;
    filters?: { name: string; extensions: string[] }[];
  }): Promise<string | null>;
}

interface HostSystem {
  /** Opens a file or folder with the system; gives the reason when that failed, else "". */
  openPath(path: string): Promise<string>;
  reveal(path: string): void;
  /** It may lie in a synchronised folder, and bear a name of the user's language. */
  desktopFolder(): Promise<string>;
  /** Deletes into the system's trash, a link without what it names. Rejects with `NoTrashError` where there is none. */
  trash(path: string): Promise<void>;
  openExternal(address: string): void;
  /** null: unknown. */
  cursor(): { x: number; y: number } | null;
  /** In device-independent pixels; [] where the host doesn't know them. */
  displays(): Display[];
}

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Display {
  bounds: Bounds;
  /** Without the system's bars. */
  workArea: Bounds;
  scaleFactor: number;
  primary: boolean;
}

/** Protected storage of the operating system. `decrypt` throws for bytes of another machine or account. */
export interface StringCipher {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
}

export interface TrayOptions {
  icon: string;
  tooltip: string;
  /** Built afresh each time the menu opens. */
  menu: () => MenuItem[];
  onDoubleClick: () => void;
}

export interface Tray {
  destroy(): void;
}

export type MenuItem =
  | { separator: true }
  /** `radio`: one of several neighbours is checked. */
  | { label: string; checked?: boolean; radio?: true; click: () => void }
  | { label: string; submenu: MenuItem[] };
