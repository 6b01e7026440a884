/*
 * Opens the companion's desktop window and mediates between it, its page and the stored settings.
 * Places come from the host's 'moved' event, from a drag, from the page and from a reset; they
 * meet in one pending place, which is written after a pause. Whether the companion is shown and
 * whether the pointer is on the drawing together decide if the window takes clicks. The window is
 * missing before `open` and may be destroyed later, so callers go through `living` and do nothing
 * without it.
 */
import { isRecord, recordOf } from '../../../base/data/shared/objects';
import type { HostWindow, MenuItem } from '../../../shell/host/main/host';
import type { MainContext } from '../../../shell/start/main/context';
import { reviveWhenGone } from '../../../shell/windows/main/revive';
import { followPointer } from './drag';
import { firstPlace, gazeAt, isOffScreen, isPlace, keepInside, type Point, SIZE } from './places';
import { StoredSettings } from './settings';

/**
 * Counted anew from each move, so a drag is stored once, 300 ms after its last step, not at every
 * step.
 */
const SAVE_PAUSE_MS = 300;
const GAZE_MS = 100;

/** The small see-through window in which the companion sits on the desktop. */
export class FloatWindow {
  readonly settings: StoredSettings;
  isShown: boolean;
  private window: HostWindow | null = null;
  private isPointedAt = false;
  /**
   * Does nothing at first, so that a reload or a stray 'dragend' may call it before any drag has
   * begun.
   */
  private endDrag = (): void => {};
  /**
   * The place not yet stored. null means there is nothing to write.
   */
  private place: Point | null = null;
  private saving: NodeJS.Timeout | undefined;
  private lastCursor: Point | null = null;

  constructor(private readonly context: MainContext) {
    this.settings = new StoredSettings(context);
    this.isShown = this.settings.isShown;
    // The pause may still be running at quit, and the last move would be lost with it.
    context.life.onQuit.push(() => this.savePlace());
  }

  /** Once in a run. */
  open(): void {
    const { host, life } = this.context;
    const window = host.createWindow({
      name: 'float',
      title: 'Lorwen浮标',
      ...SIZE,
      ...this.startPlace(),
      background: '#FFFEF9',
      transparent: host.can.transparentWindows,
      focusable: !host.can.transparentWindows,
      alwaysOnTop: this.settings.isOnTop,
    });
    this.window = window;
    window.setAlwaysOnTop(this.settings.isOnTop);
    window.on('moved', () => this.savePlaceSoon(window.position()));
    // A page that reloads or dies can't send its 'dragend', and the window would go on following
    // the pointer.
    for (const event of ['start-loading', 'closed', 'gone'] as const) window.on(event, () => this.endDrag());
    // A fresh page has not yet told where the pointer is, so clicks pass until it does. Opacity is
    // set before `show`, or a hidden companion would flash up.
    window.on('finish-load', () => {
      this.isPointedAt = false;
      this.showOrHide();
      if (!window.isVisible()) window.show();
    });
    reviveWhenGone(window);
    // Closing only hides the window, except while quitting or without a tray, where no entry could
    // bring it back.
    window.onClose((request) => {
      if (life.quitting || !host.can.tray) return;
      request.preventDefault();
      this.setShown(false);
    });
    window.loadPage('float.html');
    if (!host.app.isPackaged) window.openDevTools();
    setInterval(() => this.sendGaze(), GAZE_MS).unref();
  }

  private get living(): HostWindow | null {
    return this.window?.isDestroyed() ? null : this.window;
  }

  /**
   * Without screens `firstPlace` gives undefined, and spreading that in `open` adds neither x nor
   * y.
   */
  private startPlace(): Point | undefined {
    const displays = this.context.host.system.displays();
    const saved = this.settings.place;
    if (!saved || displays.length === 0) return firstPlace(displays);
    if (!isOffScreen(saved, displays)) return keepInside(saved, displays);
    this.context.log.warn('[float] 保存的位置超出当前屏幕范围，重置到默认位置:', saved);
    return firstPlace(displays);
  }

  reload(): void {
    this.living?.reload();
  }

  /**
   * Hidden, the window is see-through and lets clicks pass: on Windows, one that was really hidden gets no more
   * presses.
   */
  setShown(on: boolean): void {
    this.isShown = on;
    this.settings.setShown(on);
    this.showOrHide();
  }

  /** Whether the pointer is on the drawing. Clicks beside it are meant for what lies below. */
  setPointedAt(on: boolean): void {
    this.isPointedAt = on;
    this.takeOrPassClicks();
  }

  private takeOrPassClicks(): void {
    this.living?.setIgnoreMouse(!this.isShown || !this.isPointedAt, this.isShown);
  }

  private showOrHide(): void {
    this.living?.setOpacity(this.isShown ? 1 : 0);
    this.takeOrPassClicks();
    this.context.bridge.send(this.living, 'float-visible', this.isShown);
  }

  /** After any change of the stored settings, whoever made it. */
  followSettings(): void {
    this.living?.setAlwaysOnTop(this.settings.isOnTop);
    this.context.bridge.send(this.living, 'float-settings-updated', this.settings.behavior);
  }

  popupMenu(items: MenuItem[]): void {
    this.living?.popupMenu(items, SIZE.width + 6, 8);
  }

  /** What the page asks for: the beginning or end of a drag, a place, or only where the window is. */
  handleMove(request: unknown): Point | null {
    // Every kind of request is answered with the fitted place, or null without a window. With one
    // work area of 1920 by 1040 at 0,0, a request for -500,100 moves the window to 8,100: x is
    // raised to the margin, y already fits.
    const window = this.living;
    if (!window) return null;
    const { state } = recordOf(request);
    if (state === 'dragstart') this.startDrag(window);
    else if (state === 'dragend') this.endDrag();
    else if (isRecord(request) && isPlace(request)) this.moveTo(this.fit(request));
    return this.fit(window.position());
  }

  private startDrag(window: HostWindow): void {
    // Ends an earlier drag first, so that two followers never pull at the window.
    this.endDrag();
    this.endDrag = followPointer({
      cursor: () => (window.isDestroyed() ? null : this.context.host.system.cursor()),
      position: () => window.position(),
      move: (to) => this.moveTo(to),
      fit: this.fit,
    });
  }

  /**
   * An arrow function, because it is handed to `followPointer` without its object. It asks for the
   * screens each time, so one plugged in during a drag counts.
   */
  private readonly fit = (place: Point): Point => keepInside(place, this.context.host.system.displays());

  private moveTo(place: Point): void {
    this.living?.setPosition(place.x, place.y);
    this.savePlaceSoon(place);
  }

  resetPlace(): void {
    const place = firstPlace(this.context.host.system.displays());
    if (!place) return;
    this.moveTo(place);
    this.savePlace();
  }

  private savePlaceSoon(place: Point): void {
    this.place = place;
    clearTimeout(this.saving);
    this.saving = setTimeout(() => this.savePlace(), SAVE_PAUSE_MS);
  }

  private savePlace(): void {
    // `resetPlace` and quitting come here ahead of the timer, which then has nothing left to do.
    clearTimeout(this.saving);
    if (this.place) this.settings.change({ pos: this.place });
    this.place = null;
  }

  private sendGaze(): void {
    const { host, bridge } = this.context;
    const window = this.living;
    const cursor = host.system.cursor();
    if (!window || !cursor || !this.isShown || !window.isVisible()) return;
    // A resting pointer sends nothing, which spares the page up to ten messages a second.
    if (cursor.x === this.lastCursor?.x && cursor.y === this.lastCursor.y) return;
    this.lastCursor = cursor;
    bridge.send(window, 'float-gaze', ...gazeAt(cursor, window.position(), host.system.displays()));
  }
}
