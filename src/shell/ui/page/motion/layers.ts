import { gsap } from 'gsap';
import { clear, E_BACK, E_BACK2, E_IN, E_OUT3, reducedMotion, SOFT_OUT } from './core';
import { enterInTurn } from './lists';

/** `displayByClass`: the owner shows and hides the layer by a class, not by its display value. */
interface LayerOptions {
  displayByClass?: boolean;
}

export type Layer = HTMLElement | null | undefined;

function stop(layer: HTMLElement): void {
  layer._motionTl?.kill();
  layer._motionTl = undefined;
}

function enterContents(panel: HTMLElement, selector: string | undefined, transform: string, stagger: number): void {
  const contents = selector ? [...panel.querySelectorAll<HTMLElement>(selector)] : [];
  enterInTurn(contents, { transform }, { duration: 0.3, stagger, delay: 0.18 });
}

/** A timeline of its own for a layer that opens, in place of the one that still runs; none under reduced motion. */
function opening(layer: HTMLElement, panel: HTMLElement): gsap.core.Timeline | null {
  stop(layer);
  clear([layer, panel], 'opacity', 'visibility', 'pointerEvents');
  if (reducedMotion.now) return null;
  gsap.set([layer, panel], { transition: 'none' });
  const move = gsap.timeline();
  layer._motionTl = move;
  return move;
}

/** Runs `done` when the exit is over. A layer that is opened again meanwhile cancels it. */
function closing(
  layer: Layer,
  panel: Layer,
  options: LayerOptions,
  done: (() => void) | undefined,
  move: (timeline: gsap.core.Timeline, layer: HTMLElement, panel: HTMLElement) => void,
): void {
  if (!layer || !panel) {
    done?.();
    return;
  }
  stop(layer);
  const end = (): void => {
    layer._motionTl = undefined;
    // A layer that is shown again by its class alone must not stay unseen.
    clear([layer, panel], 'opacity', 'visibility', 'pointerEvents', 'transition');
    if (!options.displayByClass) layer.style.display = 'none';
    done?.();
  };
  if (reducedMotion.now) {
    end();
    return;
  }
  // What is on its way out takes no more presses.
  panel.style.pointerEvents = 'none';
  const timeline = gsap.timeline({ onComplete: end });
  layer._motionTl = timeline;
  move(timeline, layer, panel);
}

// Layers that open fade by opacity alone: what is invisible can't take the focus.

export function modal(layer: Layer, panel: Layer, contentSel?: string, options: LayerOptions = {}): void {
  if (!layer || !panel) return;
  if (!options.displayByClass) layer.style.display = layer.dataset.motionDisplay || 'flex';
  opening(layer, panel)
    ?.fromTo(layer, { opacity: 0 }, { opacity: 1, duration: 0.25, ease: SOFT_OUT }, 0)
    .fromTo(
      panel,
      { y: 18, scale: 0.94, opacity: 0 },
      { y: 0, scale: 1, opacity: 1, duration: 0.42, ease: E_BACK, clearProps: 'transform' },
      0.05,
    );
  enterContents(panel, contentSel, 'translateY(10px)', 0.05);
}

/** Opening the layer again meanwhile cancels `onDone`. */
export function closeModal(layer: Layer, panel: Layer, onDone?: () => void, options: LayerOptions = {}): void {
  closing(layer, panel, options, onDone, (move, overlay, content) => {
    move
      .to(content, { y: 8, scale: 0.97, opacity: 0, duration: 0.18, ease: E_IN }, 0)
      .to(overlay, { opacity: 0, duration: 0.22, ease: SOFT_OUT }, 0);
  });
}

/** A panel that comes in from the right edge. */
export function drawer(layer: Layer, panel: Layer, contentSel?: string): void {
  if (!layer || !panel) return;
  layer.style.display = 'block';
  opening(layer, panel)
    ?.fromTo(layer, { opacity: 0 }, { opacity: 1, duration: 0.3, ease: SOFT_OUT }, 0)
    .fromTo(panel, { xPercent: 100 }, { xPercent: 0, duration: 0.42, ease: E_OUT3 }, 0);
  enterContents(panel, contentSel, 'translateX(24px)', 0.06);
}

export function closeDrawer(layer: Layer, panel: Layer, onDone?: () => void): void {
  closing(layer, panel, {}, onDone, (move, overlay, content) => {
    move
      .to(content, { xPercent: 105, duration: 0.28, ease: E_IN }, 0)
      .to(overlay, { opacity: 0, duration: 0.25, ease: SOFT_OUT }, 0);
  });
}

/** A small question that pops up; its icon shakes its head. The caller closes it. */
export function confirm(layer: Layer, panel: Layer, iconSel?: string): void {
  if (!layer || !panel) return;
  layer.style.display = layer.dataset.motionDisplay || 'flex';
  if (reducedMotion.now) return;
  gsap.set([layer, panel], { transition: 'none' });
  const move = gsap
    .timeline()
    .fromTo(layer, { opacity: 0 }, { opacity: 1, duration: 0.2, ease: SOFT_OUT }, 0)
    .fromTo(panel, { scale: 0.8, opacity: 0 }, { scale: 1, opacity: 1, duration: 0.32, ease: E_BACK2 }, 0.04);
  const icon = iconSel && panel.querySelector(iconSel);
  if (!icon) return;
  const shake = [
    { rotation: -10, duration: 0.08 },
    { rotation: 8, duration: 0.08 },
    { rotation: 0, duration: 0.1 },
  ];
  move.to(icon, { keyframes: shake.map((turn) => ({ ...turn, ease: 'none' })) }, 0.2);
}
