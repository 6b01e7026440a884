import { html, render } from 'lit-html';
import { attempt } from '../../../base/data/shared/attempt';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { type CloseReason, Dialog } from '../../../shell/ui/page/dialog';
import type { Mate } from '../../engine/page/api';
import { type DrawResult, partNames } from '../shared/draw';
import { tape } from '../shared/drawings/doodles';
import { drawing } from './drawing';

/** What the user does with a draw. */
export type Decision = 'keep' | 'again' | 'discard';

/** Past the portrait's entrance. */
const CELEBRATE_MS = 950;
/** Fast clicks on the machine may still go on when the card opens over it. */
const SETTLED_MS = 1000;

let tell: ((decision: Decision) => void) | undefined;
let portrait: Mate | undefined;
let openedAt = 0;

const dialog = new Dialog('pet-card-modal', {
  close: leave,
  onClosed() {
    clearPortrait();
    answerCard('discard');
  },
});

/** The card comes from where the egg lies. */
function startAtEgg(): void {
  const egg = document.querySelector('.pet-egg')?.getBoundingClientRect();
  const way = egg && { x: egg.x + (egg.width - innerWidth) / 2, y: egg.y + (egg.height - innerHeight) / 2 };
  dialog.element.style.setProperty('--egg-x', `${way?.x ?? 0}px`);
  dialog.element.style.setProperty('--egg-y', `${way?.y ?? 0}px`);
}

function showPortrait({ spec, soul }: DrawResult): void {
  const mate = attempt('扭蛋卡', () => modules.LWHost?.create(byId('pet-card-stage')!, { appearance: spec }));
  portrait = mate;
  if (soul) setTimeout(() => portrait === mate && mate?.celebrate(), CELEBRATE_MS);
}

function clearPortrait(): void {
  portrait?.destroy();
  portrait = undefined;
  byId('pet-card-stage')!.replaceChildren();
}

/** Shows what came out of the egg. A card that is closed in any other way than by its buttons was discarded. */
export function askAbout(drawn: DrawResult, number: string): Promise<Decision> {
  const { spec, soul, limitedColor, colorName } = drawn;
  setText('pet-card-no', `#${number}`);
  setText('pet-card-labels', [...partNames(spec), ...(limitedColor === null ? [] : [colorName])].join(' × '));
  render(html`${drawing(tape('card-tape'))}`, dialog.element.querySelector<HTMLElement>('.pet-card-tape')!);
  byId('pet-card-stamp-soul')!.hidden = !soul;
  byId('pet-card-stamp-limited')!.hidden = limitedColor === null;
  // Where the keyboard returns to.
  byId('pet-gacha-draw-btn')?.focus();
  startAtEgg();
  // No button has the focus: an Enter too many would answer.
  dialog.open(dialog.element);
  showPortrait(drawn);
  openedAt = Date.now();
  return new Promise((resolve) => {
    tell = resolve;
  });
}

export function answerCard(decision: Decision): void {
  const answer = tell;
  tell = undefined;
  if (!answer) return;
  dialog.close();
  answer(decision);
}

/** The card holds something paid: a careless gesture doesn't throw it away. */
function leave(reason: CloseReason): void {
  const isCareless = reason === 'wheel' || (reason === 'click' && Date.now() - openedAt < SETTLED_MS);
  if (!isCareless) answerCard('discard');
}

export function bindCard(): void {
  onClick('pet-card-accept', () => answerCard('keep'));
  onClick('pet-card-discard', () => answerCard('discard'));
}
