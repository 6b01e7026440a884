import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../modules/page/modules';
import { animClose, isModalJustOpened } from './dialogs';

export const openDialogs = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.modal.show')];

/** The shared dialogs answer as their own button does, so that whoever asked hears of it. */
export function dismiss(dialog: HTMLElement, close: (dialog: HTMLElement) => void): void {
  if (dialog.id === 'confirm-modal') byId(byId('confirm-cancel')?.hidden ? 'confirm-ok' : 'confirm-cancel')?.click();
  else if (dialog.id === 'prompt-modal') byId('prompt-cancel')?.click();
  else if (dialog.id === 'weather-detail-modal' && modules.closeWeatherDetail) modules.closeWeatherDetail();
  else close(dialog);
}

export function dismissAll(): void {
  for (const dialog of openDialogs()) dismiss(dialog, animClose);
}

/** Closes the floating layers that `path`, where a click or a wheel turn happened, doesn't lead through. */
function closeFloatingLayers(path: EventTarget[]): void {
  const leftOpen = (id: string, openClass: string): HTMLElement | null => {
    const layer = byId(id);
    return layer?.classList.contains(openClass) && !path.includes(layer) ? layer : null;
  };
  const dayCard = leftOpen('day-detail-popup', 'show');
  dayCard?.classList.remove('show');
  if (dayCard) dayCard.style.display = 'none';
  leftOpen('date-picker-overlay', 'visible')?.classList.remove('visible');
  if (leftOpen('ai-ctx-menu', 'ai-ctx-show')) modules._hideAiContextMenu?.();
}

const isIn = (path: EventTarget[], selector: string): boolean =>
  path.some((target) => target instanceof Element && target.matches(selector));

/** Menus, date pickers and cards that lie over dialogs: what happens in them is not outside of these. */
function isOverDialogs(path: EventTarget[]): boolean {
  const level = (element: Element): number => Number(getComputedStyle(element).zIndex);
  const dialogs = Number(getComputedStyle(document.documentElement).getPropertyValue('--layer-modal'));
  return path.some((target) => target instanceof Element && !target.matches('.modal') && level(target) >= dialogs);
}

function closeDialogs(path: EventTarget[]): void {
  if (openDialogs().length > 0 && !isOverDialogs(path)) dismissAll();
}

/**
 * Clicks and wheel turns outside close what is open. The path of the event counts, not its target's ancestors: a click
 * on a row that redraws itself would look like one outside.
 */
export function closeOnOutsideEvents(): void {
  document.addEventListener('click', (event) => {
    const path = event.composedPath();
    if (isModalJustOpened() || isIn(path, '.modal.show')) return;
    closeDialogs(path);
    closeFloatingLayers(path);
  });

  document.addEventListener(
    'wheel',
    (event) => {
      const path = event.composedPath();
      if (!isIn(path, '.modal-content')) closeDialogs(path);
      closeFloatingLayers(path);
    },
    { passive: true },
  );
}

/** The second click of a double click never presses what the first one has brought under the pointer, or laid bare. */
export function keepDoubleClicksInPlace(): void {
  let first: Element | null = null;
  document.addEventListener(
    'click',
    (event) => {
      const dialog = (event.target as Element).closest('.modal');
      if (event.detail === 1) first = dialog;
      if (event.detail < 2 || dialog === first) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
}

/** A click anywhere on a time field opens its picker, not only one on its small icon. */
export function openTimePickersOnClick(): void {
  document.addEventListener(
    'click',
    (event) => {
      const field = event.target;
      if (!(field instanceof HTMLInputElement) || field.type !== 'time' || field.readOnly || !event.isTrusted) return;
      event.preventDefault();
      field.showPicker();
    },
    { capture: true },
  );
}
