/*
 * Shows a card over the window when a focus round ends, and leads from there to a rest or to
 * another round. The timer calls the registered listener with the round's minutes; describe turns
 * these and the statistics into text, and card draws it. Each showing has its own listeners, which
 * go when it is answered.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { oneOf } from '../../../base/data/shared/random';
import { byId } from '../../../base/dom/page/elements';
import { isComposing, isTyping } from '../../../base/dom/page/keys';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { beadState, COUNT_MIN } from '../shared/focus-stats';
import { focusSoFar, makeReady, onRoundFinished, start } from './pomodoro-timer';
import { beginRest } from './rest';

const BEADS = [1, 2, 3, 4];
const CHORD_DELAY_MS = 650;
const SAYINGS = [
  '「心安于此，事自成行」',
  '「慢慢来，比较快」',
  '「一念专注，万事从容」',
  '「水滴不语，石自留痕」',
  '「手上有事，心里有光」',
  '「不问路远，只走这步」',
  '「风来不乱，云过自明」',
];

interface Finished {
  title: string;
  count: string;
  beads?: { lit: number; full: boolean };
  again: { label: string; minutes: number };
}

/** What a finished round has come to, itself included. */
function describe(minutes: number): Finished {
  // Rounds below COUNT_MIN get no beads and no statistics. Their button offers 25 minutes, whereas
  // a longer round offers its own length again.
  if (minutes < COUNT_MIN) {
    const again = { label: '来一轮 25 分钟', minutes: 25 };
    return { title: '短专注试了试', count: '正式来一轮 25 分钟？', again };
  }
  const { todayCount, todayMinutes, streakDays } = focusSoFar();
  const beads = beadState(todayCount);
  const again = { label: '再来一轮', minutes };
  return beads.full
    ? { title: '一串点亮 ✨', count: `今日 ${todayCount} 颗 · 已专注 ${todayMinutes} 分钟`, beads, again }
    : { title: '一轮终了', count: `今日第 ${todayCount} 颗 · 连续专注 ${streakDays} 天`, beads, again };
}

export function bindCompletionCard(): void {
  const layer = byId('pomodoro-complete-modal');
  if (!layer) return;
  // Without the layer nothing is registered, so the rest of this code can rely on it.
  onRoundFinished.add((minutes) => show(layer, minutes));
}

/**
 * Covers the window without taking the keyboard away from a field: the user may be in the middle of a word. A button
 * loses it, or the next Enter would press that unseen. Escape answers from anywhere, Tab leads to the card's buttons.
 */
function show(layer: HTMLElement, minutes: number): void {
  const finished = describe(minutes);
  // Remembered before the card can take the focus, so that hide can give it back.
  const writing = document.activeElement;
  // One abort removes both the click and the key listener. Left in place, they would pile up with
  // each round and answer for a card that is gone.
  const listening = new AbortController();
  const hide = (): void => {
    listening.abort();
    layer.classList.remove('show');
    // The focus goes back only if the card holds it. Somebody who went on typing elsewhere keeps
    // their place.
    if (layer.contains(document.activeElement) && writing instanceof HTMLElement) writing.focus();
  };
  const dismiss = (): void => {
    hide();
    beginRest(minutes);
    makeReady();
  };
  const again = (): void => {
    hide();
    start(finished.again.minutes);
  };
  render(card(finished, again, dismiss), layer);
  layer.classList.add('show');
  if (!isTyping()) layer.focus();
  if (finished.beads?.full) setTimeout(Sfx.chord, CHORD_DELAY_MS);

  const { signal } = listening;
  // Clicks inside the card bubble up to here with another target, so only the area around it
  // dismisses.
  layer.addEventListener('click', (event) => event.target === layer && dismiss(), { signal });
  const onKey = (event: KeyboardEvent): void => {
    // While an input method is composing, Escape and Tab belong to it: they would cancel or pick a
    // candidate, not answer the card.
    if (isComposing(event) || (event.key !== 'Escape' && event.key !== 'Tab')) return;
    event.preventDefault();
    event.stopImmediatePropagation(); // Escape would close a dialog below, too.
    if (event.key === 'Escape') dismiss();
    else layer.querySelector<HTMLElement>('button:not(:focus)')?.focus();
  };
  // Capturing at the window comes before the handlers of elements further down, which is what lets
  // the card keep the key from them.
  window.addEventListener('keydown', onKey, { signal, capture: true });
}

function card({ title, count, beads, again }: Finished, onAgain: () => void, onDismiss: () => void): TemplateResult {
  // Picked while drawing. The card is drawn once per showing, so the saying doesn't change under
  // the reader.
  const saying = oneOf(SAYINGS);
  const string = BEADS.map(
    (bead) => html`<svg class="icon ${bead <= (beads?.lit ?? 0) ? 'lit' : ''}"><use href="#i-tomato"></use></svg>`,
  );
  return html`<div class="pomodoro-complete ${beads?.full ? 'gold' : ''}">
    <span class="pomodoro-complete-mark" aria-hidden="true">◇</span>
    <h2>${title}</h2>
    <p>${count}</p>
    ${beads ? html`<div class="pomodoro-beads" aria-label="${beads.lit} / ${BEADS.length}">${string}</div>` : ''}
    <p class="pomodoro-saying">${saying}</p>
    <div class="pomodoro-actions">
      <button class="btn btn-primary" type="button" @click=${onAgain}>${again.label}</button>
      <button class="btn" type="button" @click=${onDismiss}>知道了</button>
    </div>
  </div>`;
}
