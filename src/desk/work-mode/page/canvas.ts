import { html, render, svg } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { byId, el, setText } from '../../../base/dom/page/elements';
import { inSlices } from '../../../base/dom/page/slices';
import type { wmNode } from '../../../shell/store/shared/records/desk';
import type { Curve, Point } from '../shared/graph';
import { START_VIEW } from '../shared/records';
import {
  bringIntoSight,
  fitTo,
  GRID_SIZE,
  SIGHT_MARGIN,
  type Size,
  storedSize,
  toCanvas,
  type View,
  zoomAbout,
} from '../shared/view';
import { brokenPictures, cardOf, classesOf, keepPictureSize, pictureSizes } from './card';
import { curveOf, drawLine, type Line, linesOf, pathOf, pathsOf, touches } from './lines';
import { editOf, marks, searchHits } from './marks';
import { DRAWN_MARGIN, drawPlain, movePlain } from './plain';
import { currentNodes, currentProject, saveView } from './projects';

/** With more cards than this, only those near what is seen stand in the page. */
const MANY_CARDS = 200;
/** With more of them near, they are drawn plain, and until they are much fewer: the change itself takes time. */
const MANY_NEAR = 250;
const FEW_NEAR = 150;
/** So many that can't be seen yet come with each picture: to make one takes its time. */
const NEW_CARDS = 4;
/** After the last step of zooming. */
const SHARPEN_MS = 120;

/** Below this scale nobody can see what he types. */
const READABLE = 0.5;
/** Of a card's title, in canvas units. */
const HEAD_HEIGHT = 40;
/** In pixels. */
const TOOLBAR_HEIGHT = 40;

let view: View = START_VIEW;
/** What was seen when cards were last drawn. */
let drawnView = view;
let shownId: string | undefined;
let frame = 0;
let sharpening: ReturnType<typeof setTimeout> | undefined;
/** So many cards are seen that they are drawn plain. */
let isPlain = false;
const sizes = new Map<string, Size>();
let windowSize: Size = { width: 0, height: 0 };
/** Where the canvas begins in the window. */
let corner: Point = { x: 0, y: 0 };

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
  return { x: clientX - corner.x, y: clientY - corner.y };
}

/** Where the page stands once it has slid in. */
function findCorner(): void {
  corner = { x: 0, y: 0 };
  for (let box: HTMLElement | null = viewport(); box; box = box.offsetParent as HTMLElement | null) {
    corner.x += box.offsetLeft + box.clientLeft;
    corner.y += box.offsetTop + box.clientTop;
  }
}

export const sizeOf = (node: wmNode): Size => sizes.get(node.id) ?? storedSize(node);

/** Tells what cards measure, so that no frame has to ask. */
const observer = new ResizeObserver((entries) => {
  /** Cards by their ids; "" is the canvas itself. */
  const changed = new Set<string>();
  for (const { target, borderBoxSize } of entries) {
    const [box] = borderBoxSize;
    if (!box?.inlineSize || !box.blockSize) continue;
    const size = { width: box.inlineSize, height: box.blockSize };
    const { id = '' } = (target as HTMLElement).dataset;
    if (id) sizes.set(id, size);
    else windowSize = size;
    changed.add(id);
  }
  forgetCurves(changed);
  findCorner();
  if (changed.has('') || changed.has(marks.edit?.before.id ?? '')) showEdit();
  schedule();
});
const observed = new WeakSet<Element>();

function observe(element: Element): void {
  if (observed.has(element)) return;
  observed.add(element);
  observer.observe(element);
}

/** Lines end at the sides of their cards. */
function forgetCurves(changed: ReadonlySet<string>): void {
  for (const line of lines) if (changed.has(line.from.id) || changed.has(line.to.id)) line.curve = undefined;
}

/** For a picture of the whole canvas: cards that were never in view since the start are drawn once, unseen. */
export async function measureAll(nodes: readonly wmNode[]): Promise<void> {
  const unknown = nodes.filter(({ id }) => !sizes.has(id));
  const place = el('div', { class: 'wm-measured' });
  world().append(place);
  await inSlices(unknown, (node) => {
    render(cardOf(node, classesOf(node, null), null), place);
    const card = place.querySelector<HTMLElement>('.workmode-node')!;
    sizes.set(node.id, { width: card.offsetWidth, height: card.offsetHeight });
  });
  place.remove();
  forgetCurves(new Set(unknown.map(({ id }) => id)));
}

/** A picture gives its card its shape. */
export function onPictureLoaded({ target }: Event): void {
  const image = target as HTMLImageElement;
  keepPictureSize(image.getAttribute('src')!, image);
  schedule();
}

export function onPictureFailed({ target }: Event): void {
  brokenPictures.add((target as HTMLImageElement).getAttribute('src')!);
  schedule();
}

export function schedule(): void {
  frame ||= requestAnimationFrame(draw);
}

/** After a save, which has taken its share of this frame: where there are many cards, they follow in the next. */
export function scheduleChanged(): void {
  if (currentNodes().length > MANY_CARDS) requestAnimationFrame(schedule);
  else schedule();
}

/** A card that is being dragged stands where the pointer has it. */
const placed = (node: wmNode): wmNode => (held.card?.id === node.id ? { ...node, ...held.card } : node);

type IsSeen = (left: number, top: number, right: number, bottom: number) => boolean;

/** Tells whether a part of the canvas lies in what is seen, or less than that many pixels beside it. */
function seen(margin: number): IsSeen {
  const from = toCanvas(view, { x: -margin, y: -margin });
  const to = toCanvas(view, { x: windowSize.width + margin, y: windowSize.height + margin });
  return (left, top, right, bottom) => right > from.x && left < to.x && bottom > from.y && top < to.y;
}

function isCardSeen(node: wmNode, isSeen: IsSeen): boolean {
  const { width, height } = sizeOf(node);
  return isSeen(node.x, node.y, node.x + width, node.y + height);
}

export const isInSight = (node: wmNode): boolean => isCardSeen(node, seen(0));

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

/** Of the cards in `linesFrom`. */
let lines: readonly Line[] = [];
let linesFrom: readonly wmNode[] = [];

/** Whether the box around its two cards is seen: no line needs its curve for that. */
function isLineSeen({ from, to }: Line, isSeen: IsSeen): boolean {
  const [west, east] = from.x < to.x ? [from, to] : [to, from];
  const [north, south] = from.y < to.y ? [from, to] : [to, from];
  return isSeen(west.x, north.y, east.x + sizeOf(east).width, south.y + sizeOf(south).height);
}

/** Draws cards and lines; what hasn't changed stays as it is. */
export function draw(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  drawnView = view;
  const nodes = currentNodes();
  const hits = searchHits();
  const isSeen = nodes.length > MANY_CARDS ? seen(DRAWN_MARGIN) : () => true;
  const near = nodes.filter((node) => isCardSeen(node, isSeen));
  if (linesFrom !== nodes) lines = linesOf(nodes);
  linesFrom = nodes;
  isPlain = near.length > (isPlain ? FEW_NEAR : MANY_NEAR);
  plain().hidden = !isPlain;
  world().classList.toggle('among-plain', isPlain);
  if (isPlain) world().style.setProperty('--pixel', `${1 / view.zoom}px`);
  if (isPlain) drawPicture(near, hits);
  drawLines(isPlain ? [] : lines.filter((line) => isLineSeen(line, isSeen) && !touches(line, held.card?.id)));
  drawCards(nodes, isPlain ? [] : near, hits);
  observe(viewport());
  world().classList.toggle('highlight-mode', marks.chain !== null);
  viewport().classList.toggle('connecting', held.line !== null);
  byId('wm-empty-hint')!.hidden = nodes.length > 0;
  const count = byId('wm-search-count')!;
  count.hidden = !hits;
  count.textContent = `${hits?.size ?? 0}/${nodes.length}`;
}

let pictureFrom: readonly unknown[] = [];

/** Without the card that is being dragged: so the picture stays as it is until that is dropped. */
function drawPicture(near: readonly wmNode[], hits: ReadonlySet<string> | null): void {
  const { theme } = document.documentElement.dataset;
  const from = [currentNodes(), view, windowSize, held.card?.id, marks.chain, marks.query, theme];
  if (from.every((part, index) => part === pictureFrom[index])) return;
  pictureFrom = from;
  const paths = pathsOf(lines, held.card?.id, sizeOf);
  const cards = near.filter(({ id }) => id !== held.card?.id);
  const isFaint = ({ id }: wmNode): boolean => marks.chain?.has(id) === false || hits?.has(id) === false;
  const faint = new Set(marks.chain || hits ? cards.filter(isFaint) : []);
  drawPlain(plain(), { view, size: windowSize, cards, sizeOf, paths, faint });
  movePlain(plain(), view, view);
}

function drawLines(still: readonly Line[]): void {
  const moved = held.card ? lines.filter((line) => touches(line, held.card!.id)) : [];
  const moving = moved.map((line) => {
    const [from, to] = [placed(line.from), placed(line.to)];
    return drawLine({ edge: line.edge, from, to }, sizeOf);
  });
  const preview = held.line && svg`<path class="workmode-temp-line" d=${pathOf(held.line)}></path>`;
  const each = (line: Line): unknown => guard([curveOf(line, sizeOf), marks.chain], () => drawLine(line, sizeOf));
  render(
    svg`<g>${repeat(still, ({ edge }) => edge, each)}</g><g>${moving}${preview}</g>`,
    document.getElementById('wm-svg-layer') as unknown as HTMLElement,
  );
}

let shownIds: ReadonlySet<string> = new Set();

/** Those given, and whichever is being dragged, written on or selected. */
function drawCards(nodes: readonly wmNode[], near: readonly wmNode[], hits: ReadonlySet<string> | null): void {
  const isInView = nodes.length > MANY_CARDS ? seen(0) : () => true;
  const isReady = (node: wmNode): boolean => shownIds.has(node.id) || isCardSeen(node, isInView);
  const coming = near.filter((node) => !isReady(node));
  if (coming.length > NEW_CARDS) schedule();
  const ready = near.filter(isReady);
  shownIds = new Set([...ready, ...coming.slice(0, NEW_CARDS)].map(({ id }) => id));
  const inHand = new Set([held.card?.id, marks.selectedId, marks.edit?.before.id]);
  const shown = nodes.filter(({ id }) => shownIds.has(id) || inHand.has(id)).map(placed);
  const card = (node: wmNode): unknown => {
    const classes = classesOf(node, hits);
    const edit = editOf(node.id);
    const picture = brokenPictures.has(node.content) || pictureSizes.get(node.content);
    return guard([node, classes, edit, picture], () => cardOf(node, classes, edit));
  };
  const list = byId('wm-nodes')!;
  render(html`${repeat(shown, ({ id }) => id, card)}`, list);
  for (const element of list.children) observe(element);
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

/** What was drawn last serves until an edge of it shows, or until it is stretched too far. Cards come in good time. */
function drawWhereNeeded(next: View): void {
  const scale = next.zoom / drawnView.zoom;
  const spare = isPlain ? 0 : DRAWN_MARGIN / 2;
  const covers = (from: number, to: number, room: number): boolean => {
    const start = to - (from + DRAWN_MARGIN) * scale;
    return start <= -spare && start + (room + 2 * DRAWN_MARGIN) * scale >= room + spare;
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
  view = project?.viewport ?? START_VIEW;
  applyView();
}

export const zoomTo = (zoom: number, centre = middle()): void => setView(zoomAbout(view, zoom, centre));

function moveTo(next: View): void {
  const isThere = next.zoom === view.zoom && Math.hypot(next.x - view.x, next.y - view.y) < 0.5;
  if (!isThere) setView(next);
}

/** Where the card isn't wholly in sight, the view follows it there. */
export function showCard(node: wmNode, { from = view, height = sizeOf(node).height } = {}): void {
  const next = bringIntoSight(from, { x: node.x, y: node.y, width: sizeOf(node).width, height }, windowSize);
  moveTo(next);
}

/** What the keys have led to comes into sight below the toolbar, with as much of its card as there is room for. */
export function showFocused({ target }: FocusEvent): void {
  const button = target as HTMLElement;
  const id = button.closest<HTMLElement>('.workmode-node')?.dataset.id;
  const node = currentNodes().find((node) => node.id === id);
  if (!node || !button.matches('button:focus-visible')) return;
  const { left, top, width, height } = button.getBoundingClientRect();
  const { zoom } = view;
  const start = toCanvas(view, pointOf({ clientX: left, clientY: top }));
  const parts = [
    { x: node.x, y: node.y, ...sizeOf(node) },
    { ...start, width: width / zoom, height: height / zoom },
  ];
  const above = TOOLBAR_HEIGHT / zoom;
  const follow = (from: View, part: Point & Size): View =>
    bringIntoSight(from, { ...part, y: part.y - above, height: part.height + above }, windowSize);
  moveTo(parts.reduce(follow, view));
}

/** What is being typed stays in sight, and can be read. */
export function showEdit(): void {
  const node = currentNodes().find(({ id }) => id === marks.edit?.before.id);
  if (!node) return;
  const { width, height } = sizeOf(node);
  const centre = { x: view.x + (node.x + width / 2) * view.zoom, y: view.y + node.y * view.zoom };
  const from = view.zoom < READABLE ? zoomAbout(view, 1, centre) : view;
  const isTooLong = height * from.zoom > windowSize.height - 2 * SIGHT_MARGIN;
  showCard(node, { from, height: isTooLong && marks.edit?.field === 'title' ? HEAD_HEIGHT : height });
}

/** Brings a card into the middle, where it can be read. */
export function goToCard(node: wmNode): void {
  const zoom = view.zoom < READABLE ? 1 : view.zoom;
  const { width, height } = sizeOf(node);
  const { x, y } = middle();
  setView({ x: x - (node.x + width / 2) * zoom, y: y - (node.y + height / 2) * zoom, zoom });
}

export function fitView(ids?: ReadonlySet<string>): void {
  const { clientWidth: width, clientHeight: height } = viewport();
  const nodes = currentNodes().filter(({ id }) => !ids || ids.has(id));
  setView(fitTo(nodes, sizeOf, { width, height }));
}
