import type { ResolvedCharacter } from '../shared/characters';
import { round2 } from '../shared/geometry';
import type { Silhouette } from '../shared/silhouette';

/** What the layers of one drawing share. */
export interface Sheet {
  character: ResolvedCharacter;
  silhouette: Silhouette;
  defs: SVGDefsElement;
  /** Begins every id, since the page may hold several drawings. */
  prefix: string;
}

/** Writes what changed; null takes the attribute away. */
export function put(element: Element, name: string, value: string | number | null): void {
  const text = value === null ? null : String(value);
  if (element.getAttribute(name) === text) return;
  if (text === null) element.removeAttribute(name);
  else element.setAttribute(name, text);
}

export const show = (element: Element, isShown: boolean): void => put(element, 'display', isShown ? null : 'none');
export const fade = (element: Element, opacity: number): void => put(element, 'opacity', opacity.toFixed(3));

/** The page's ink where it has one, else the given colour; null takes the line away. */
export function ink(element: SVGElement, color: string | null): void {
  const stroke = color === null ? '' : `var(--sketch-ink, ${color})`;
  if (element.style.stroke !== stroke) element.style.stroke = stroke;
}

export const translate = (x: number, y: number): string => `translate(${round2(x)} ${round2(y)})`;
export const scale = (x: number, y: number): string => `scale(${round2(x)} ${round2(y)})`;
export const rotate = (degrees: number, x = 0, y = 0): string =>
  round2(degrees) === 0 ? '' : `rotate(${round2(degrees)} ${round2(x)} ${round2(y)})`;

/** Applied from the last to the first. */
export const transform = (element: Element, ...steps: string[]): void =>
  put(element, 'transform', steps.filter(Boolean).join(' '));
