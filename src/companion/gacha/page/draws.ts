import { onClick } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AppearanceSpec } from '../../../shell/store/shared/records';
import { parseHash } from '../../../shell/ui/page/pages';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';
import { ECONOMY, spendCoins } from '../shared/coins';
import { draw, drawnAs } from '../shared/draw';
import { drawNumber } from '../shared/record';
import { gachaNow, recordDecision, recordDraw } from './gacha-record';
import { paintMachine, restMachine, skipShow, turnMachine } from './machine';
import { answerCard, askAbout, type Decision } from './recipe-card';
import { decorateStage } from './stage-decorations';

/** Past the closing card. */
const AGAIN_MS = 380;

/** From the coin until the user has decided, or left. */
let busy = false;

const isHere = (): boolean => parseHash().module === 'pet';

const tellShortfall = (shortfall: number): void =>
  showToast(`硬币不够，还差 ${shortfall} 枚（喂食 / 抚摸玩耍 / 手账可赚）`, 'error');

function drawOne(): void {
  const pet = modules.LorwenPet;
  if (busy || !pet) return;
  if (!gachaNow().undecided) {
    const paid = pet.spendForDraw();
    if (!paid.ok) {
      tellShortfall(paid.shortfall);
      return;
    }
    const { spec, soul } = draw();
    recordDraw(spec, soul);
  }
  void openEgg();
}

/** The last draw waits in its record until the user has decided on it, also through a restart. */
async function openEgg(): Promise<void> {
  const { undecided, count } = gachaNow();
  if (busy || !undecided) return;
  busy = true;
  try {
    const drawn = drawnAs(undecided);
    Sfx.tick();
    await turnMachine(drawn);
    if (!isHere()) return;
    Sfx.play(drawn.soul ? 'levelup' : 'chord');
    modules.LorwenPet?.refresh();
    const decision = await askAbout(drawn, drawNumber({ count }));
    // Who leaves the page has decided nothing.
    if (isHere()) carryOut(decision, undecided);
  } finally {
    restMachine();
    busy = false;
  }
}

function carryOut(decision: Decision, look: AppearanceSpec): void {
  const kept = decision === 'keep' ? look : null;
  // Before the draw counts as decided: a crash between the two asks again.
  if (kept) void Store.save('petAppearance', kept);
  recordDecision(kept);
  if (decision === 'again') setTimeout(drawOne, AGAIN_MS);
  if (!kept) return;
  modules.LorwenPet?.refreshPage();
  modules.LorwenAvatar?.celebrate('pet-page');
  showToast('就它了！新形象已全局换上');
}

/** The coins may have run out, and then the user still has this look to decide on. */
function drawAgain(): void {
  const purse = spendCoins(Store.load('petState') ?? {}, ECONOMY.DRAW_COST);
  if (purse.ok) answerCard('again');
  else tellShortfall(purse.shortfall);
}

/** A draw that waits is opened as soon as the user is back at the machine. */
export function enterPage(): void {
  paintMachine();
  decorateStage();
  void openEgg();
}

export function leavePage(): void {
  skipShow();
  answerCard('discard');
}

export function bindDraws(): void {
  for (const cost of document.querySelectorAll('.pet-gacha-cost')) cost.textContent = `${ECONOMY.DRAW_COST} 币`;
  onClick('pet-gacha-draw-btn', drawOne);
  onClick('pet-card-again', drawAgain);
  onClick('pet-gacha-skip-btn', skipShow);
  onClick('pet-gacha-machine', skipShow);
}
