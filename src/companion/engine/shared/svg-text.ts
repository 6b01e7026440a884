import type { Point } from './sketch';

type Attributes = Record<string, string | number | undefined>;

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/**
 * One SVG element as text. Every attribute value is escaped here, because colours come from stored and imported looks;
 * the content is markup made by this function.
 */
export function element(name: string, attributes: Attributes, content = ''): string {
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => ` ${key}="${String(value).replace(/[&<>"]/g, (char) => ENTITIES[char]!)}"`);
  return `<${name}${written.join('')}${content ? `>${content}</${name}>` : '/>'}`;
}

export function fillPath(d: string, fill: string): string {
  return d && element('path', { d, fill });
}

export function strokePath(d: string, stroke: string, width: number): string {
  const round = { 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
  return d && element('path', { d, fill: 'none', stroke, 'stroke-width': width, ...round });
}

/** One path used twice, so that the outline lies exactly on the edge of the fill. */
export function outlined(d: string, fill: string, stroke: string, width: number): string {
  return fillPath(d, fill) + strokePath(d, stroke, width);
}

export function dot(cx: number, cy: number, r: number, fill: string, opacity?: number): string {
  return element('circle', { cx, cy, r, fill, opacity });
}

/** Turned clockwise by degrees, about a point or about the origin. */
export function turned(degrees: number, [x, y]: Point, content: string): string {
  return element('g', { transform: `rotate(${degrees} ${x} ${y})` }, content);
}

/** Moved to a point, then turned there. */
export function placed([x, y]: Point, degrees: number, content: string): string {
  return element('g', { transform: `translate(${x} ${y}) rotate(${degrees})` }, content);
}
