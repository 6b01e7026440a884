import { modules } from '../../../shell/start/page/modules';
import { parseHash } from '../../../shell/ui/page/router';
import { renderCare, renderDish } from './care';
import { renderNameplate } from './nameplate';
import { currentPet, refresh } from './pet';
import { startTalking, stopTalking } from './quote';
import { enterStage, leaveStage } from './stage';
import { renderCoins, renderStatus } from './status';

/** Counts the cooldowns down. */
let seconds: ReturnType<typeof setInterval> | undefined;

export function renderPage(): void {
  const pet = currentPet();
  if (!pet || !seconds) return;
  enterStage(pet);
  renderStatus(pet);
  renderCoins(pet);
  renderNameplate(pet);
  renderCare();
  renderDish();
}

export function openPage(): void {
  if (seconds || !currentPet()) return;
  seconds = setInterval(renderCare, 1000);
  refresh();
  startTalking();
  modules.LorwenAvatar?.refreshVisibility();
}

export function closePage(): void {
  if (!seconds) return;
  clearInterval(seconds);
  seconds = undefined;
  stopTalking();
  leaveStage();
}

export function followRoute(): void {
  if (parseHash().module === 'pet') openPage();
  else closePage();
}
