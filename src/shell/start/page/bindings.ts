/*
 * Binds controls that are on the page from the start to features that may register later. Handlers
 * look up `modules` at the moment of the click, so the order of registration doesn't matter, and a
 * click before the feature is there does nothing.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { bridge } from '../../bridge/page/bridge';
import { modules } from '../../modules/page/modules';
import { onBackdropClick } from '../../ui/page/dialog';
import { Router } from '../../ui/page/router';

/** Controls that work on every page, whether or not the feature behind them has been opened. */
export function bindPageControls(): void {
  bindWindowSizes();
  bindQuickCapture();
  for (const id of ['profile-badge', 'profile-badge-more'])
    onClick(id, (event) => {
      // Keeps the click from also reaching handlers on the elements around the badge.
      event.stopPropagation();
      modules.ChallengeModule?.openAchievementModal();
    });
  onClick('navbar-time', () => Router.navigateTo('calendar'));
}

function bindWindowSizes(): void {
  const buttons = document.querySelectorAll<HTMLElement>('.size-option-btn');
  for (const button of buttons)
    button.addEventListener('click', () => {
      // Going through all buttons leaves exactly the clicked one active.
      for (const other of buttons) other.classList.toggle('active', other === button);
      void bridge?.ipc.invoke('resize-window', Number(button.dataset.width), Number(button.dataset.height));
    });
}

function bindQuickCapture(): void {
  const dialog = byId('sticky-quick-modal');
  const input = byId('sticky-quick-input');
  const save = byId('sticky-quick-save');
  // The three elements belong together: if one is absent, none gets a handler.
  if (!dialog || !input || !save) return;
  onBackdropClick(dialog, () => modules.closeQuickCapture?.());
  onEnter(input, () => void modules.saveQuickCapture?.());
  save.addEventListener('click', () => void modules.saveQuickCapture?.());
}
