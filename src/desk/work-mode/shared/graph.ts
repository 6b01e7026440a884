import { clamp } from '../../../base/data/shared/numbers';
import type { Port, wmNode } from '../../../shell/store/shared/records/desk';

export interface Point {
  x: number;
  y: number;
}

/** Stands before the name of a stored picture where a card shows it. */
export const ASSET_PREFIX = 'wmasset://';
const ASSET_NAME = '[0-9a-f]{64}\\.(?:png|jpg|jpeg|gif|webp|bmp)';
const ASSET_NAME_RE = new RegExp(`^${ASSET_NAME}$`);
const ASSET_REFERENCES = new RegExp(`${ASSET_PREFIX}(${ASSET_NAME})`, 'g');

/** The name of a stored picture. It can't lead out of its folder. */
export function isValidAssetName(name: unknown): name is string {
  return typeof name === 'string' && !name.endsWith('\n') && ASSET_NAME_RE.test(name);
}

/** Other addresses would tell somebody that the card is looked at. */
export const isPicture = (content: string): boolean =>
  content.startsWith('data:image/') ||
  (content.startsWith(ASSET_PREFIX) && isValidAssetName(content.slice(ASSET_PREFIX.length)));

/** The pictures that a value names, at any depth, in the order in which they come. */
export function collectAssetRefs(value: unknown): string[] {
  const text = JSON.stringify(value) ?? '';
  return [...new Set([...text.matchAll(ASSET_REFERENCES)].map(([, name]) => name!))];
}

export type ChainMode = 'down' | 'up' | 'all';

/** The node with all that follows from it, that lead to it, or that hang together with it. */
export function collectRelated(nodes: readonly wmNode[], startId: string, mode: ChainMode): Set<string> {
  if (!nodes.some(({ id }) => id === startId)) return new Set();
  const next = new Map<string, string[]>();
  const link = (from: string, to: string): void => {
    const list = next.get(from);
    if (list) list.push(to);
    else next.set(from, [to]);
  };
  for (const { id, connections } of nodes) {
    for (const { nodeId } of connections) {
      if (mode !== 'up') link(id, nodeId);
      if (mode !== 'down') link(nodeId, id);
    }
  }
  // A set also visits what is added to it on the way.
  const found = new Set([startId]);
  for (const id of found) for (const other of next.get(id) ?? []) found.add(other);
  return found;
}

const OUTWARD: Readonly<Record<Port, Point>> = {
  top: { x: 0, y: -1 },
  right: { x: 1, y: 0 },
  bottom: { x: 0, y: 1 },
  left: { x: -1, y: 0 },
};

/** The point at that distance from a port, straight away from its card. */
export function awayFrom({ x, y }: Point, port: Port, distance: number): Point {
  const direction = OUTWARD[port] ?? OUTWARD.bottom;
  return { x: x + direction.x * distance, y: y + direction.y * distance };
}

/** A cubic Bézier curve: its start, its two control points, its end. */
export type Curve = readonly [Point, Point, Point, Point];

export function computeEdgeGeometry(from: Point, to: Point, fromPort: Port, toPort: Port): Curve {
  const reach = (port: Port): number => {
    const isLevel = port === 'left' || port === 'right';
    return clamp(Math.abs(isLevel ? to.x - from.x : to.y - from.y) / 2, 30, 180);
  };
  return [from, awayFrom(from, fromPort, reach(fromPort)), awayFrom(to, toPort, reach(toPort)), to];
}

/** What a reader takes for one character, also an emoji that is made of several. */
const characters = new Intl.Segmenter();

/** Breaks between any two characters, since Chinese has no blanks. Of lines past `maxLines`, "…" remains. */
export function wrapText(
  text: string,
  maxWidth: number,
  measure: (text: string) => number,
  maxLines = Number.POSITIVE_INFINITY,
): string[] {
  const lines = text.split('\n').flatMap((paragraph) => {
    const wrapped = [''];
    for (const { segment: character } of characters.segment(paragraph)) {
      const line = wrapped.at(-1)!;
      if (line && measure(line + character) > maxWidth) wrapped.push(character);
      else wrapped[wrapped.length - 1] = line + character;
    }
    return wrapped;
  });
  if (lines.length <= maxLines) return lines;
  const kept = lines.slice(0, maxLines);
  const last = kept.pop() ?? '';
  const end = [...characters.segment(last)].at(-1);
  return [...kept, end ? `${last.slice(0, end.index)}…` : ''];
}
