import { html, render } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { Motion } from '../../../shell/ui/page/motion/motion';
import type { DrawResult } from '../shared/draw';
import { coinAndEgg } from '../shared/drawings/egg';
import { machine } from '../shared/drawings/machine';
import { drawing } from './drawing';

/** From the coin to the open egg, as the style sheet moves them. */
const SHOW_MS = 2550;

let endShow: (() => void) | undefined;

function setBusy(busy: boolean): void {
  byId('pet-gacha-machine')?.classList.toggle('spinning', busy);
  // Not disabled: it keeps the keyboard's place.
  byId('pet-gacha-draw-btn')?.setAttribute('aria-disabled', String(busy));
  byId('pet-dex-btn')!.hidden = busy;
  byId('pet-gacha-skip-btn')!.hidden = !busy;
}

/** Turns the machine until its egg is open, or the user has seen enough. */
export function turnMachine(drawn: DrawResult): Promise<void> {
  const layer = byId('pet-gacha-egg-layer')!;
  setBusy(true);
  render(html`${drawing(coinAndEgg(drawn))}`, layer);
  return new Promise((resolve) => {
    const timer = setTimeout(() => endShow?.(), Motion.reduce ? 0 : SHOW_MS);
    endShow = () => {
      clearTimeout(timer);
      endShow = undefined;
      resolve();
    };
  });
}

export const skipShow = (): void => endShow?.();

export function restMachine(): void {
  setBusy(false);
  render(null, byId('pet-gacha-egg-layer')!);
}

export function paintMachine(): void {
  const place = byId('pet-gacha-machine');
  if (place && !place.hasChildNodes()) render(html`${drawing(machine())}`, place);
}
