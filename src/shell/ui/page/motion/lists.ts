import { gsap } from 'gsap';
import { Flip } from 'gsap/Flip';
import { clear, dur, E_IN, E_INOUT, E_OUT, reducedMotion, swallowed } from './core';

const MAX_STAGGER = 30;

interface StaggerOptions {
  /** From how far below, in px; false leaves the items' own transforms alone. */
  y?: number | false;
  stagger?: number;
  duration?: number;
}

/** A fresh list enters one row after another; beyond 30 rows the rest is there at once. */
export function staggerIn(container: HTMLElement, items: string | HTMLElement[], options: StaggerOptions = {}): void {
  const { y = 12, stagger = 0.06, duration = 0.4 } = options;
  const all = typeof items === 'string' ? [...container.querySelectorAll<HTMLElement>(items)] : items;
  if (all.length === 0) return;
  gsap.killTweensOf(all);
  // Nobody sees the rows of a hidden page enter, and measuring each would cost a layout of the whole page.
  if (container.checkVisibility?.() === false) return;
  const moved = y === false ? 'opacity,transition' : 'opacity,transition,transform';
  // Clearing measures each row: only those that an earlier move has marked.
  const marked = all.filter((row) => row.hasAttribute('style'));
  if (marked.length > 0) clear(marked, moved);
  if (reducedMotion.now) return;
  const rows = all.slice(0, MAX_STAGGER);
  const end = (): void => clear(rows, moved);
  gsap.set(rows, { transition: 'none' });
  gsap.fromTo(
    rows,
    { opacity: 0, ...(y !== false && { y }) },
    { opacity: 1, ...(y !== false && { y: 0 }), duration, stagger, ease: E_OUT, onComplete: end, onInterrupt: end },
  );
}

let registered = false;

/** Remembers where the siblings stand, and gives what lets them glide from there to their new places. */
function rememberPlaces(siblings: Element[]): () => void {
  if (reducedMotion.now || siblings.length === 0) return () => {};
  try {
    if (!registered) gsap.registerPlugin(Flip);
    registered = true;
    const places = Flip.getState(siblings);
    return () => {
      try {
        Flip.from(places, {
          duration: 0.32,
          ease: E_INOUT,
          onComplete: () => clear(siblings, 'transform,width,height'),
        });
      } catch (error) {
        swallowed(error);
      }
    };
  } catch (error) {
    swallowed(error);
    return () => {};
  }
}

const siblingsIn = (list: ParentNode | null, selector: string | undefined): Element[] =>
  !list ? [] : [...(selector ? list.querySelectorAll(selector) : list.children)];

interface FlipRemoveOptions {
  siblingSel?: string;
  onDone?: () => void;
}

/**
 * An item flies out, then the others close the gap. `onDone` does the deletion, so it runs once in any case: also when
 * the user leaves the page meanwhile.
 */
export function flipRemove(item: HTMLElement, { siblingSel, onDone }: FlipRemoveOptions = {}): void {
  const siblings = siblingsIn(item.parentElement, siblingSel).filter((sibling) => sibling !== item);
  let gone = false;
  const end = (): void => {
    if (gone) return;
    gone = true;
    const glide = rememberPlaces(siblings);
    item.remove();
    glide();
    onDone?.();
  };
  if (reducedMotion.now) {
    end();
    return;
  }
  gsap.set(item, { transition: 'none' });
  gsap.to(item, { x: 28, autoAlpha: 0, duration: 0.22, ease: E_IN, onComplete: end, onInterrupt: end });
}

interface FlipAddOptions {
  siblingSel?: string;
  prepend?: boolean;
}

/** The others make room, and the new item slides in. */
export function flipAdd(
  list: HTMLElement,
  item: HTMLElement,
  { siblingSel, prepend = true }: FlipAddOptions = {},
): void {
  const glide = rememberPlaces(siblingsIn(list, siblingSel));
  if (prepend) list.prepend(item);
  else list.append(item);
  glide();
  const end = (): void => clear(item, 'transition,transform,opacity');
  gsap.set(item, { transition: 'none' });
  gsap.fromTo(
    item,
    { x: -14, opacity: 0 },
    { x: 0, opacity: 1, duration: dur(0.35), ease: E_OUT, onComplete: end, onInterrupt: end },
  );
}
