/*
 * Draws the care buttons and the snack dish, and passes presses on to `careFor`. `dishOpen` is
 * shared by everything here: `showDish` sets it and calls `refresh`, and the drawing functions
 * read it. `refusalOf` decides how a button looks, but a refused one is only marked with
 * `aria-disabled`, so its click still arrives and reaches `careFor`.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { FOODS, type Food, INTERACTION_RULES, type Interaction, refusalOf } from '../shared/care';
import { ledgerOf } from '../shared/deeds';
import type { Pet } from '../shared/record';
import { type Place, snackPlaces } from '../shared/snack-arc';
import { careFor } from './interactions';
import { currentPet, refresh } from './pet';
import { tip } from './tips';

const NARROW_WINDOW = 768;
const RESIZED_MS = 120;
/** From a snack's middle to its ends, in px, where the window is low. */
const HALF_SNACK = 29;

interface Care {
  type: Interaction;
  label: string;
  icon: string;
  hint: string;
}

const CARES: readonly Care[] = [
  { type: 'pet', label: '抚摸', icon: '#i-hand-heart', hint: '摸摸它，心情会变好' },
  { type: 'play', label: '玩耍', icon: '#i-volleyball', hint: '陪它玩一会儿' },
  { type: 'feed', label: '点心碟', icon: '#i-cookie', hint: '挑份点心喂它（得币 +8）' },
];

let dishOpen = false;

function press(type: Interaction): void {
  const now = new Date();
  // An open dish can be closed even while feeding is refused, but a closed one opens only when it
  // isn't. A refused press on the closed dish goes to `careFor`, like petting and playing.
  const opensDish =
    type === 'feed' && (dishOpen || !refusalOf(ledgerOf(currentPet()!, now), type, null, now.getTime()));
  if (opensDish) showDish(!dishOpen);
  else careFor(type);
}

/** They stay the same buttons on every redraw, so that a press or the keyboard's place is never lost. */
function careButton(pet: Pet, { type, label, icon, hint }: Care): TemplateResult {
  // One moment serves both the ledger and the refusal, so the two can't fall on different days
  // around midnight.
  const now = new Date();
  const ledger = ledgerOf(pet, now);
  const refusal = refusalOf(ledger, type, null, now.getTime());
  const count = `${ledger[type].count}/${INTERACTION_RULES[type].dailyCap}`;
  const isDish = type === 'feed';
  // `nothing` removes `aria-expanded` from the other buttons. `showDish` finds the dish's button
  // by that attribute. Seconds are rounded up, so 1200 ms left shows 2, and 0 never appears while
  // time remains.
  return html`<button
    class="btn pet-care pet-tip-host ${refusal ? 'cooling' : ''} ${isDish && dishOpen ? 'active' : ''}"
    type="button"
    aria-disabled=${refusal ? 'true' : 'false'}
    aria-expanded=${isDish ? dishOpen : nothing}
    @click=${() => press(type)}
  >
    <svg class="icon"><use href=${icon}></use></svg>${label}
    <span class="count">${refusal?.reason === 'cooling' ? `${Math.ceil(refusal.remainMs / 1000)} 秒` : count}</span>
    ${tip([`${label} · 今日 ${count}`, hint])}
  </button>`;
}

export const careButtons = (pet: Pet): TemplateResult[] => CARES.map((care) => careButton(pet, care));

export function renderCare(): void {
  const pet = currentPet();
  const row = byId('pet-stage-btns');
  if (pet && row) render(careButtons(pet), row);
}

/**
 * Without a place the style is left out altogether. `--index` starts again after five snacks: the
 * seventh, at index 6, gets 1.
 */
function snack(pet: Pet, food: Food, place: Place | null, index: number): TemplateResult {
  const now = new Date();
  const refusal = refusalOf(ledgerOf(pet, now), 'feed', food.id, now.getTime());
  return html`<button
    class="pet-snack ${refusal ? 'more' : ''}"
    style=${place ? `--x: ${place.x}px; --y: ${place.y}px; --index: ${index % 5}` : nothing}
    type="button"
    aria-disabled=${refusal ? 'true' : 'false'}
    @click=${() => feed(food.id)}
  >
    <span class="pet-snack-icon">${food.icon}</span><span>${food.name} +${food.hunger}</span>
  </button>`;
}

/** The dish where there is no stage to set it around. */
export const snackRow = (pet: Pet): TemplateResult | typeof nothing =>
  dishOpen ? html`<div class="pet-snack-row">${FOODS.map((food, i) => snack(pet, food, null, i))}</div>` : nothing;

export function renderDish(): void {
  const pet = currentPet();
  const dish = byId('pet-snack-dish');
  const middle = byId('pet-page-lorwen-wrap');
  if (!pet || !dish || !middle) return;
  dish.classList.toggle('open', dishOpen);
  dish.inert = !dishOpen;
  const quote = byId('pet-page-quote')!;
  // The free height between the quote's foot and the buttons' top, less half a snack at either
  // end. With the buttons at 500 and a quote 60 high at 40, that is 500 - 40 - 60 - 58 = 342, and
  // half of it is passed on. The offsets compare only while both elements have the same offset
  // parent.
  const room = byId('pet-stage-btns')!.offsetTop - quote.offsetTop - quote.offsetHeight - HALF_SNACK * 2;
  const places = snackPlaces(FOODS.length, middle.offsetHeight / 2, innerWidth <= NARROW_WINDOW, room / 2);
  render(
    FOODS.map((food, i) => snack(pet, food, places[i]!, i)),
    dish,
  );
}

function showDish(open: boolean): void {
  dishOpen = open;
  // Looked up before `refresh`, because a redraw that makes the dish inert or removes the snack
  // takes the focus away.
  const snack = document.activeElement?.closest('.pet-snack');
  // The keyboard goes back to where the dish was opened.
  if (!open && snack)
    snack.closest('#pet-page-stage, #pet-modal')?.querySelector<HTMLElement>('[aria-expanded]')?.focus();
  refresh();
}

/** For Escape. false: it wasn't open. */
export function foldDish(): boolean {
  const wasOpen = dishOpen;
  if (wasOpen) showDish(false);
  return wasOpen;
}

function feed(foodId: string): void {
  // The dish closes only if `careFor` reports success; otherwise it stays open for another choice.
  if (careFor('feed', foodId)) showDish(false);
}

export function bindDish(): void {
  // Every resize restarts the wait, so the places are measured once, 120 ms after the last one. A
  // closed dish is left alone, as `showDish` has it drawn anew on opening.
  let resized: ReturnType<typeof setTimeout> | undefined;
  window.addEventListener('resize', () => {
    clearTimeout(resized);
    if (dishOpen) resized = setTimeout(renderDish, RESIZED_MS);
  });
}
