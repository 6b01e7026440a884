import { onClick } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { AppearanceSpec } from '../../../shell/store/shared/records';
import { parseHash } from '../../../shell/ui/page/pages';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';
import { ECONOMY, spendCoins } from '../shared/coins';
import { type DrawResult, draw, drawnAs } from '../shared/draw';
import { drawNumber } from '../shared/record';
import { gachaNow, recordDecision, recordDraw, wearLook } from './gacha-record';
import { paintMachine, restMachine, skipShow, turnMachine } from './machine';
import { answerCard, askAbout, type Decision } from './recipe-card';
import { decorateStage } from './stage-decorations';

/** Past the closing card. */
const AGAIN_MS = 380;
const WITH_WAY_BACK_MS = 8000;

/** From the coin until the user has decided, or left. */
let busy = false;

const isHere = (): boolean => parseHash().module === 'pet';

const tellShortfall = (shortfall: number): void =>
  showToast(`硬币不够，还差 ${shortfall} 枚（喂食 / 抚摸玩耍 / 手账可赚）`, 'error');

function drawOne(): void {
  const pet = modules.LorwenPet;
  if (busy || !pet || openWaiting()) return;
  const { answer: paid, kept } = keeping(pet.spendForDraw);
  if (!paid.ok) {
    tellShortfall(paid.shortfall);
    return;
  }
  const drawn = draw();
  // One that is paid and can't be recorded comes with the next coin.
  const recorded = kept.then((isPaid) => isPaid && keeping(() => recordDraw(drawn.spec, drawn.soul)).kept);
  void openEgg(drawn, recorded);
}

/** The last draw waits in its record until the user has decided on it, also through a restart. */
function openWaiting(): boolean {
  const { undecided } = gachaNow();
  if (undecided && !busy) void openEgg(drawnAs(undecided), true);
  return undecided !== undefined;
}

async function openEgg(drawn: DrawResult, recorded: Promise<boolean> | true): Promise<void> {
  busy = true;
  try {
    Sfx.tick();
    await turnMachine(drawn);
    if (!(await recorded) || !isHere()) return;
    Sfx.play(drawn.soul ? 'levelup' : 'chord');
    modules.LorwenPet?.refresh();
    const decision = await askAbout(drawn, drawNumber(gachaNow()));
    // Who leaves the page has decided nothing.
    if (isHere()) void carryOut(decision, drawn.spec);
  } finally {
    restMachine();
    busy = false;
  }
}

async function carryOut(decision: Decision, look: AppearanceSpec): Promise<void> {
  const isWorn = decision === 'keep';
  const kept = recordDecision(isWorn ? look : null);
  if (decision === 'again') setTimeout(drawOne, AGAIN_MS);
  if (!(await kept) || !isWorn) return;
  modules.LorwenPet?.refreshPage();
  modules.LorwenAvatar?.celebrate('pet-page');
  const { earlier } = gachaNow();
  const back = earlier && { label: '换回来', act: () => void goBackTo(earlier) };
  showToast('就它了！新形象已全局换上', 'success', back && WITH_WAY_BACK_MS, back);
}

async function goBackTo(earlier: AppearanceSpec): Promise<void> {
  if (await wearLook(earlier)) showToast('换回来了，刚才那只还在「角色形象定制」里');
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
  openWaiting();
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
