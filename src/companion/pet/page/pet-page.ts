/*
 * Opens, draws and closes the pet's page. `seconds` is both the timer and the sign that the page
 * is open: `renderPage` returns without it, so `openPage` sets it before `refresh`, whose change
 * notice leads to the first drawing. A second call to open or close does nothing.
 */
import { renderCare, renderDish } from './care';
import { renderNameplate } from './nameplate';
import { currentPet, refresh } from './pet';
import { startTalking, stopTalking } from './quote';
import { enterStage, leaveStage } from './stage';
import { renderCoins, renderStatus } from './status';

/** The page slides out with the pet still on it. */
const EXIT_MS = 500;

/** Runs while the page is open. */
let seconds: ReturnType<typeof setInterval> | undefined;
/**
 * Pending removal of the pet after closing. Opening again within `EXIT_MS` cancels it, or it would
 * clear the stage that was just entered.
 */
let leaving: ReturnType<typeof setTimeout> | undefined;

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
  clearTimeout(leaving);
  seconds = setInterval(renderCare, 1000); // Cooldowns run down.
  refresh();
  startTalking();
}

export function closePage(): void {
  if (!seconds) return;
  clearInterval(seconds);
  seconds = undefined;
  stopTalking();
  leaving = setTimeout(leaveStage, EXIT_MS);
}
