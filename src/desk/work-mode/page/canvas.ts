import { html, render, svg, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { byId, setText } from '../../../base/dom/page/elements';
import type { wmNode } from '../../../shell/store/shared/records/desk';
import { type Curve, computeEdgeGeometry, type Point } from '../shared/graph';
import {
  fitTo,
  GRID_SIZE,
  getPortPosition,
  type Size,
  storedSize,
  toCanvas,
  type View,
  zoomAbout,
} from '../shared/view';
import { cardOf } from './card';
import { editOf, marks, searchHits } from './marks';
import { DRAWN_MARGIN, drawPlain, type Line, movePlain } from './plain';
import { currentNodes, currentProject, saveView } from './projects';

/** With more cards than this, only those near what is seen stand in the page. */
const MANY_CARDS = 200;
/** With more of them near, they are drawn plain, and until they are much fewer: the change itself takes time. */
const MANY_NEAR = 250;
const FEW_NEAR = 150;
/** After the last step of zooming. */
const SHARPEN_MS = 120;
/** Of a card, in canvas units. */
const MAX_WIDTH = 320;

let view: View = { x: 0, y: 0, zoom: 1 };
/** What was seen when cards were last drawn. */
let drawnView = view;
let shownId: string | undefined;
let frame = 0;
let sharpening: ReturnType<typeof setTimeout> | undefined;
/** So many cards are seen that they are drawn plain. */
let isPlain = false;
const sizes = new Map<string, Size>();
let windowSize: Size = { width: 0, height: 0 };

/** What the pointer does before it lets go. */
export const held = {
  card: null as (Point & { id: string }) | null,
  line: null as Curve | null,
};

export const viewport = (): HTMLElement => byId('wm-canvas-viewport')!;
export const world = (): HTMLElement => byId('wm-canvas-world')!;
const plain = (): HTMLCanvasElement => byId('wm-plain', HTMLCanvasElement)!;
export const getView = (): View => view;
export const middle = (): Point => ({ x: windowSize.width / 2, y: windowSize.height / 2 });

export function pointOf({ clientX, clientY }: { clientX: number; clientY: number }): Point {
  const { left, top } = viewport().getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}

export const sizeOf = (node: wmNode): Size => sizes.get(node.id) ?? storedSize(node);

/** Tells what cards measure, so that no frame has to ask. */
const observer = new ResizeObserver((entries) => {
  for (const { target, borderBoxSize } of entries) {
    const [box] = borderBoxSize;
    if (!box?.inlineSize || !box.blockSize) continue;
    const size = { width: box.inlineSize, height: box.blockSize };
    if (target === viewport()) windowSize = size;
    else sizes.set((target as HTMLElement).dataset.id!, size);
  }
  schedule();
});
const observed = new WeakSet<Element>();

function observe(element: Element): void {
  if (observed.has(element)) return;
  observed.add(element);
  observer.observe(element);
}

export function schedule(): void {
  frame ||= requestAnimationFrame(draw);
}

/** A card that is being dragged stands where the pointer has it. */
const placed = (node: wmNode): wmNode => (held.card?.id === node.id ? { ...node, ...held.card } : node);

/** Whether a part of the canvas lies in what is seen or near it. */
function seen(): (left: number, top: number, right: number, bottom: number) => boolean {
  const from = toCanvas(view, { x: 0, y: 0 });
  const to = toCanvas(view, { x: windowSize.width, y: windowSize.height });
  const margin = DRAWN_MARGIN / view.zoom;
  return (left, top, right, bottom) =>
    right > from.x - margin && left < to.x + margin && bottom > from.y - margin && top < to.y + margin;
}

const pathOf = ([from, first, second, to]: Curve): string =>
  `M${from.x} ${from.y}C${first.x} ${first.y} ${second.x} ${second.y} ${to.x} ${to.y}`;

let indexed: readonly wmNode[] = [];
let index = new Map<string, wmNode>();

function byIdentity(nodes: readonly wmNode[]): ReadonlyMap<string, wmNode> {
  if (nodes !== indexed) index = new Map(nodes.map((node) => [node.id, node]));
  indexed = nodes;
  return index;
}

export function linesOf(nodes: readonly wmNode[], isSeen: ReturnType<typeof seen> = () => true): Line[] {
  const known = byIdentity(nodes);
  const { chain } = marks;
  return nodes.flatMap((node) =>
    node.connections.flatMap(({ nodeId, fromPort, toPort }) => {
      const target = known.get(nodeId);
      if (!target) return [];
      // Most lines are out of sight, and need no more than this to be known as such.
      const [west, east] = node.x < target.x ? [node.x, target.x] : [target.x, node.x];
      if (!isSeen(west, Math.min(node.y, target.y), east + MAX_WIDTH, Number.POSITIVE_INFINITY)) return [];
      const start = getPortPosition(node, fromPort, sizeOf);
      const end = getPortPosition(target, toPort, sizeOf);
      const [left, right] = start.x < end.x ? [start.x, end.x] : [end.x, start.x];
      const [top, bottom] = start.y < end.y ? [start.y, end.y] : [end.y, start.y];
      if (!isSeen(left, top, right, bottom)) return [];
      const curve = computeEdgeGeometry(start, end, fromPort, toPort);
      const mark = !chain ? '' : chain.has(node.id) && chain.has(nodeId) ? 'highlighted' : 'dimmed';
      return [{ fromId: node.id, toId: nodeId, curve, mark }];
    }),
  );
}

function lineOf({ fromId, toId, curve, mark }: Line): TemplateResult {
  const path = pathOf(curve);
  return svg`<path class="line-hitarea" d=${path} data-from=${fromId} data-to=${toId}><title>点击删除连线</title></path><path class="wm-line ${mark}" d=${path}></path>`;
}

/** The card under the pointer, also where cards are drawn plain. */
export function cardAt(event: MouseEvent): string | undefined {
  const target = event.target as Element;
  const id = target.closest<HTMLElement>('.workmode-node')?.dataset.id;
  if (id || !isPlain || !viewport().contains(target)) return id;
  const { x, y } = toCanvas(view, pointOf(event));
  const isUnder = (node: wmNode): boolean => {
    const { width, height } = sizeOf(node);
    return x >= node.x && x <= node.x + width && y >= node.y && y <= node.y + height;
  };
  return currentNodes().findLast((node) => isUnder(node) && marks.chain?.has(node.id) !== false)?.id;
}

/** Draws cards and lines; what hasn't changed stays as it is. */
export function draw(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  drawnView = view;
  const nodes = held.card ? currentNodes().map(placed) : currentNodes();
  const hits = searchHits();
  const isSeen = nodes.length > MANY_CARDS ? seen() : () => true;
  const near = nodes.filter((node) => {
    const { width, height } = sizeOf(node);
    return isSeen(node.x, node.y, node.x + width, node.y + height);
  });
  const nearIds = new Set(near.map(({ id }) => id));
  const lines = linesOf(nodes, isSeen);
  isPlain = near.length > (isPlain ? FEW_NEAR : MANY_NEAR);
  const isInHand = ({ id }: wmNode): boolean => held.card?.id === id || marks.selectedId === id || !!editOf(id);
  const shown = isPlain ? nodes.filter(isInHand) : nodes.filter((node) => isInHand(node) || nearIds.has(node.id));
  plain().hidden = !isPlain;
  if (isPlain) {
    const isFaint = (id: string): boolean => marks.chain?.has(id) === false || hits?.has(id) === false;
    drawPlain(plain(), { view, size: windowSize, cards: near, sizeOf, lines, isFaint });
    movePlain(plain(), view, view);
  }
  const card = (node: wmNode): TemplateResult => cardOf(node, hits, editOf(node.id));
  render(html`${repeat(shown, ({ id }) => id, card)}`, byId('wm-nodes')!);
  const preview = held.line ? svg`<path class="workmode-temp-line" d=${pathOf(held.line)}></path>` : '';
  render(
    svg`${isPlain ? '' : lines.map(lineOf)}${preview}`,
    document.getElementById('wm-svg-layer') as unknown as HTMLElement,
  );
  for (const element of byId('wm-nodes')!.children) observe(element);
  observe(viewport());
  world().classList.toggle('highlight-mode', marks.chain !== null);
  viewport().classList.toggle('connecting', held.line !== null);
  byId('wm-empty-hint')!.hidden = nodes.length > 0;
  const count = byId('wm-search-count')!;
  count.hidden = !hits;
  count.textContent = `${hits?.size ?? 0}/${nodes.length}`;
}

function applyView(): void {
  const { x, y, zoom } = view;
  world().style.transform = `translate(${x}px, ${y}px) scale(${zoom})`;
  const grid = byId('wm-grid')!;
  // Dots that would lie closer than this make a grey ground.
  const cell = GRID_SIZE * zoom * (zoom < 0.5 ? 4 : 1);
  grid.style.backgroundSize = `${cell}px ${cell}px`;
  grid.style.backgroundPosition = `${x}px ${y}px`;
  setText('wm-zoom-display', `${Math.round(zoom * 100)}%`);
}

/** What was drawn last serves until an edge of it shows, or until it is stretched too far. */
function drawWhereNeeded(next: View): void {
  const scale = next.zoom / drawnView.zoom;
  const covers = (from: number, to: number, room: number): boolean => {
    const start = to - (from + DRAWN_MARGIN) * scale;
    return start <= 0 && start + (room + 2 * DRAWN_MARGIN) * scale >= room;
  };
  const { width, height } = windowSize;
  clearTimeout(sharpening);
  if (scale > 1.25 || !covers(drawnView.x, next.x, width) || !covers(drawnView.y, next.y, height)) schedule();
  else if (scale !== 1) sharpening = setTimeout(schedule, SHARPEN_MS);
}

export function setView(next: View): void {
  view = next;
  applyView();
  saveView(next);
  if (isPlain) movePlain(plain(), drawnView, next);
  if (currentNodes().length > MANY_CARDS) drawWhereNeeded(next);
}

/** The view that the project was left with. Where it is shown already, it stays as it is. */
export function takeView(): void {
  const project = currentProject();
  if (project && project.id === shownId) return;
  shownId = project?.id;
  view = project?.viewport ?? { x: 0, y: 0, zoom: 1 };
  applyView();
}

export const zoomTo = (zoom: number, centre = middle()): void => setView(zoomAbout(view, zoom, centre));

export function fitView(ids?: ReadonlySet<string>): void {
  const { clientWidth: width, clientHeight: height } = viewport();
  const nodes = currentNodes().filter(({ id }) => !ids || ids.has(id));
  setView(fitTo(nodes, sizeOf, { width, height }));
}
