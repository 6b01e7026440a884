import { E_IN, E_INOUT, E_OUT } from './core';
import { move } from './move';

const MAX_STAGGER = 30;

interface StaggerOptions {
  /** From how far below, in px; false leaves the items' own transforms alone. */
  y?: number | false;
  stagger?: number;
  duration?: number;
}

interface Turns {
  duration: number;
  /** How much later each further element begins. */
  stagger: number;
  delay?: number;
}

const entering = new WeakMap<HTMLElement, Animation>();

/** Elements enter one after another, from how `start` has them; beyond 30 the rest is there at once. */
export function enterInTurn(elements: HTMLElement[], start: Keyframe, { duration, stagger, delay = 0 }: Turns): void {
  for (const element of elements) entering.get(element)?.cancel();
  for (const [index, element] of elements.slice(0, MAX_STAGGER).entries()) {
    const turn = { duration, delay: delay + index * stagger, ease: E_OUT };
    const entrance = move(element, [{ ...start, opacity: 0 }, {}], turn);
    if (entrance) entering.set(element, entrance);
  }
}

/** A fresh list enters one row after another. */
export function staggerIn(container: HTMLElement, items: string | HTMLElement[], options: StaggerOptions = {}): void {
  const { y = 12, stagger = 0.06, duration = 0.4 } = options;
  const rows = typeof items === 'string' ? [...container.querySelectorAll<HTMLElement>(items)] : items;
  enterInTurn(rows, y === false ? {} : { transform: `translateY(${y}px)` }, { duration, stagger });
}

/** Remembers where the siblings stand, and gives what lets them glide from there to their new places. */
function rememberPlaces(list: ParentNode | null, selector: string | undefined): () => void {
  const siblings = [...((selector ? list?.querySelectorAll(selector) : list?.children) ?? [])];
  const places = siblings.map((sibling) => sibling.getBoundingClientRect());
  return () => {
    for (const [index, sibling] of siblings.entries()) {
      const { left, top } = sibling.getBoundingClientRect();
      const [x, y] = [places[index]!.left - left, places[index]!.top - top];
      if (x || y) move(sibling, [{ transform: `translate(${x}px, ${y}px)` }, {}], { duration: 0.32, ease: E_INOUT });
    }
  };
}

interface FlipRemoveOptions {
  siblingSel?: string;
  onDone?: () => void;
}

/**
 * An item flies out, then the others close the gap. `onDone` does the deletion, so it runs once in any case: also when
 * the user leaves the page meanwhile.
 */
export function flipRemove(item: HTMLElement, { siblingSel, onDone }: FlipRemoveOptions = {}): void {
  const end = (): void => {
    const glide = rememberPlaces(item.parentElement, siblingSel);
    item.remove();
    glide();
    onDone?.();
  };
  const out = { opacity: 0, visibility: 'hidden', transform: 'translateX(28px)' };
  const flight = move(item, [{}, out], { duration: 0.22, ease: E_IN, stays: true });
  if (flight) flight.finished.then(end, end);
  else end();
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
  const glide = rememberPlaces(list, siblingSel);
  if (prepend) list.prepend(item);
  else list.append(item);
  glide();
  move(item, [{ opacity: 0, transform: 'translateX(-14px)' }, {}], { duration: 0.35, ease: E_OUT });
}
