import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../start/page/modules';
import { animClose, isModalJustOpened } from './dialogs';

/** Layers that open over dialogs: what happens in them is not outside of these. */
const OVER_DIALOGS = '.ai-dialog, .date-picker-popup';

export const openDialogs = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.modal.show')];

/** The shared dialogs answer as their own button does, so that whoever asked hears of it. */
export function dismiss(dialog: HTMLElement, close: (dialog: HTMLElement) => void): void {
  if (dialog.id === 'confirm-modal') byId(byId('confirm-cancel')?.hidden ? 'confirm-ok' : 'confirm-cancel')?.click();
  else if (dialog.id === 'prompt-modal') byId('prompt-cancel')?.click();
  else if (dialog.id === 'weather-detail-modal' && modules.closeWeatherDetail) modules.closeWeatherDetail();
  else close(dialog);
}

function closeDialogs(): void {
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

/**
 * Clicks and wheel turns outside close what is open. The path of the event counts, not its target's ancestors: a click
 * on a row that redraws itself would look like one outside.
 */
export function closeOnOutsideEvents(): void {
  document.addEventListener('click', (event) => {
    const path = event.composedPath();
    if (isModalJustOpened() || isIn(path, `.modal.show, ${OVER_DIALOGS}`)) return;
    closeDialogs();
    closeFloatingLayers(path);
  });

  let overPanel = false;
  document.addEventListener('mouseover', (event) => {
    overPanel = isIn(event.composedPath(), `.modal-content, ${OVER_DIALOGS}`);
  });
  document.addEventListener(
    'wheel',
    (event) => {
      if (!overPanel) closeDialogs();
      closeFloatingLayers(event.composedPath());
    },
    { passive: true },
  );
}

/** A click anywhere on a time field opens its picker, not only one on its small icon. */
export function openTimePickersOnClick(): void {
  document.addEventListener(
    'click',
    (event) => {
      const field = event.target;
      if (!(field instanceof HTMLInputElement) || field.type !== 'time' || !field.showPicker) return;
      event.preventDefault();
      field.showPicker();
    },
    { capture: true },
  );
}
