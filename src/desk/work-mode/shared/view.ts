import { clamp } from '../../../base/data/shared/numbers';
import type { Port, wmNode, wmProject } from '../../../shell/store/shared/records/desk';
import type { Point } from './graph';
import { CARD_SIZE, MAX_ZOOM, MIN_ZOOM, PORT_POSITIONS, START_VIEW } from './records';

export const GRID_SIZE = 24;
/** Screen pixels from which a dragged line reaches a port. */
const SNAP_DISTANCE = 35;
/** Fitting leaves this much around the cards, in canvas units, and never magnifies further. */
const FIT_MARGIN = 80;
const FIT_ZOOM = 1.5;

/** The canvas' origin in pixels from the upper left corner of what is seen of it, and the scale. */
export type View = wmProject['viewport'];
export interface Size {
  width: number;
  height: number;
}
/** What a card measures where it is drawn. */
export type SizeOf = (node: wmNode) => Size;

export const storedSize: SizeOf = (node) =>
  node.width && node.height ? node : { width: node.width || CARD_SIZE.width, height: node.height || CARD_SIZE.height };

export const toCanvas = ({ x, y, zoom }: View, point: Point): Point => ({
  x: (point.x - x) / zoom,
  y: (point.y - y) / zoom,
});

/** The point of the canvas that lies under `centre` stays there. */
export function zoomAbout(view: View, wanted: number, centre: Point): View {
  const zoom = clamp(wanted, MIN_ZOOM, MAX_ZOOM);
  const scale = zoom / view.zoom;
  return { x: centre.x - (centre.x - view.x) * scale, y: centre.y - (centre.y - view.y) * scale, zoom };
}

export const onGrid = (value: number): number => Math.round(value / GRID_SIZE) * GRID_SIZE + 0;

export function boxOf(
  nodes: readonly wmNode[],
  sizeOf: SizeOf,
): { left: number; top: number; right: number; bottom: number } {
  const box = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
  for (const node of nodes) {
    const size = sizeOf(node);
    box.left = Math.min(box.left, node.x);
    box.top = Math.min(box.top, node.y);
    box.right = Math.max(box.right, node.x + size.width);
    box.bottom = Math.max(box.bottom, node.y + size.height);
  }
  return box;
}

const MAX_COLUMNS = 30;

/**
 * Where a new card covers no other: at the place wanted, else below it, and after so many rows in the next column. That
 * place itself when all is full.
 */
export function freePlace(nodes: readonly wmNode[], sizeOf: SizeOf, wanted: Point, rows: number): Point {
  const { width, height } = CARD_SIZE;
  const isFree = ({ x, y }: Point): boolean =>
    nodes.every((node) => {
      const size = sizeOf(node);
      const isBeside = x >= node.x + size.width || x + width <= node.x;
      return isBeside || y >= node.y + size.height || y + height <= node.y;
    });
  for (let column = 0; column < MAX_COLUMNS; column++) {
    for (let row = 0; row < rows; row++) {
      const place = { x: wanted.x + column * (width + GRID_SIZE), y: wanted.y + row * (height + GRID_SIZE) };
      if (isFree(place)) return place;
    }
  }
  return wanted;
}

/** What a picture measures on its card: cropped where it is very flat, very high or very small. */
export function pictureSize({ width, height }: Size): Size {
  const scale = Math.min(1, width >= height ? 220 / width : 180 / height);
  return { width: Math.max(180, Math.round(width * scale)), height: Math.max(80, Math.round(height * scale)) };
}

/** Shows all these cards in the middle of a window of that size. */
export function fitTo(nodes: readonly wmNode[], sizeOf: SizeOf, { width, height }: Size): View {
  if (nodes.length === 0) return START_VIEW;
  const box = boxOf(nodes, sizeOf);
  const across = width / (box.right - box.left + 2 * FIT_MARGIN);
  const down = height / (box.bottom - box.top + 2 * FIT_MARGIN);
  const zoom = clamp(Math.min(across, down, FIT_ZOOM), MIN_ZOOM, MAX_ZOOM);
  const middle = { x: (box.left + box.right) / 2, y: (box.top + box.bottom) / 2 };
  return { x: width / 2 - middle.x * zoom, y: height / 2 - middle.y * zoom, zoom };
}

/** Pixels between what was brought into sight and the window's edge. */
export const SIGHT_MARGIN = 24;

/** Moves as little as it takes to have a part of the canvas in sight; of one that is longer than the window, its end. */
export function bringIntoSight(view: View, part: Point & Size, { width, height }: Size): View {
  const { zoom } = view;
  const inside = (start: number, length: number, room: number): number =>
    Math.min(Math.max(start, SIGHT_MARGIN), room - SIGHT_MARGIN - length);
  return {
    x: inside(view.x + part.x * zoom, part.width * zoom, width) - part.x * zoom,
    y: inside(view.y + part.y * zoom, part.height * zoom, height) - part.y * zoom,
    zoom,
  };
}

/** The middle of that side of the card. */
export function getPortPosition(node: wmNode, port: Port, sizeOf: SizeOf = storedSize): Point {
  const { x, y } = node;
  const { width, height } = sizeOf(node);
  if (port === 'top') return { x: x + width / 2, y };
  if (port === 'right') return { x: x + width, y: y + height / 2 };
  if (port === 'left') return { x, y: y + height / 2 };
  return { x: x + width / 2, y: y + height };
}

interface FoundPort {
  nodeId: string;
  port: Port;
  position: Point;
}

/** The port nearest to a point of the canvas, within reach; of two as near, the one that comes first. */
export function findNearestPort(
  nodes: readonly wmNode[],
  point: Point,
  excludedId: string,
  zoom: number,
  sizeOf: SizeOf = storedSize,
): FoundPort | undefined {
  let nearest = SNAP_DISTANCE / zoom;
  let found: FoundPort | undefined;
  for (const node of nodes) {
    if (node.id === excludedId) continue;
    for (const port of PORT_POSITIONS) {
      const position = getPortPosition(node, port, sizeOf);
      const distance = Math.hypot(position.x - point.x, position.y - point.y);
      if (distance >= nearest) continue;
      nearest = distance;
      found = { nodeId: node.id, port, position };
    }
  }
  return found;
}
