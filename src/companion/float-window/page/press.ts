import { steadyNow } from '../../../base/data/shared/steady-time';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { Ms } from '../../../shell/store/shared/records';

const HOLD_MS: Ms = 600;
/** In pixels; the main process moves the window from the same distance on. */
const THRESHOLD = 5;
/** The click that ends a drag is none. */
const NO_CLICK_MS: Ms = 400;

interface Holder {
  onPress(isPressed: boolean): void;
  onHold(): void;
  onDrop(): void;
  onClick(): void;
}

interface Press {
  x: number;
  y: number;
  isMoved: boolean;
  isHeld: boolean;
  timer: ReturnType<typeof setTimeout>;
}

/**
 * Tells clicks from carrying the character about. The main process moves the window: a page's own coordinates are
 * worth nothing while it moves.
 */
export function watchPresses(element: HTMLElement, holder: Holder): void {
  let press: Press | null = null;
  let noClickUntil: Ms = 0;
  const tell = (state: 'dragstart' | 'dragend'): void => {
    bridge?.ipc.invoke('float-move', { state }).catch(() => {});
  };

  const begin = ({ button, screenX: x, screenY: y, pointerId }: PointerEvent): void => {
    if (button !== 0 || !bridge) return;
    end();
    const timer = setTimeout(() => {
      press!.isHeld = true;
      holder.onHold();
    }, HOLD_MS);
    press = { x, y, isMoved: false, isHeld: false, timer };
    holder.onPress(true);
    element.setPointerCapture(pointerId);
    tell('dragstart');
  };

  const follow = ({ buttons, screenX, screenY }: PointerEvent): void => {
    if (!press) return;
    if (!(buttons & 1)) end();
    else if (Math.hypot(screenX - press.x, screenY - press.y) >= THRESHOLD) {
      press.isMoved = true;
      element.classList.add('is-carried');
    }
  };

  const end = (): void => {
    if (!press) return;
    const { isMoved, isHeld, timer } = press;
    press = null;
    clearTimeout(timer);
    element.classList.remove('is-carried');
    holder.onPress(false);
    if (isHeld) holder.onDrop();
    if (isHeld || isMoved) noClickUntil = steadyNow() + NO_CLICK_MS;
    tell('dragend');
  };

  element.addEventListener('pointerdown', begin);
  element.addEventListener('pointermove', follow);
  // The system's menu may keep the release to itself, as after Ctrl and a click on macOS.
  for (const name of ['pointerup', 'pointercancel', 'contextmenu'] as const) window.addEventListener(name, end, true);
  element.addEventListener('click', () => {
    if (steadyNow() >= noClickUntil) holder.onClick();
  });
}
