import type { Port, wmNode } from '../../../shell/store/shared/records/desk';
import { isAnythingOpen } from '../../../shell/ui/page/outside';
import { awayFrom, type Point } from '../shared/graph';
import { connectNodes, updateNode } from '../shared/operations';
import { findNearestPort, getPortPosition, onGrid, toCanvas, type View } from '../shared/view';
import { cardAt, getView, held, pointOf, schedule, setView, sizeOf, viewport, zoomTo } from './canvas';
import { endEdit } from './edit';
import { marks } from './marks';
import { changeNodes, currentNodes, findNode } from './projects';

/** Screen pixels that a press may tremble. */
const PAN_THRESHOLD = 3;
/** A finger on a button. */
const TAP_THRESHOLD = 12;
const WHEEL_RATE = 0.0006;
/** Pixels; a wheel's step is longer on every screen. */
const LONGEST_PINCH_STEP = 30;

type Gesture =
  | { kind: 'pan'; from: Point; view: View; hasMoved: boolean; isClick: boolean }
  // `from` lies on the canvas, which may move meanwhile.
  | { kind: 'drag'; from: Point; node: wmNode; tremble: number }
  | { kind: 'connect'; node: wmNode; port: Port; to?: { nodeId: string; port: Port } }
  | { kind: 'pinch'; distance: number; zoom: number };

let gesture: Gesture | undefined;
let isSpaceDown = false;
/** What the last press has done by itself, before the click at its end: moved something, or put away what was open. */
export const lastPress = { hasMoved: false, hasClosed: false };
/** Fingers and pens on the canvas. */
const touches = new Map<number, Point>();

export function stopPanning(): void {
  if (gesture?.kind === 'pan') drop();
}

export function holdSpace(isDown: boolean): void {
  if (isDown === isSpaceDown) return;
  isSpaceDown = isDown;
  viewport().classList.toggle('pan-ready', isDown);
  if (!isDown) stopPanning();
}

function letGo(): void {
  gesture = undefined;
  held.card = null;
  held.line = null;
  viewport().classList.remove('grabbing');
}

/** Ends what the pointer does, without keeping it. */
function drop(): void {
  letGo();
  schedule();
}

function between(): { distance: number; centre: Point } {
  const [a, b] = [...touches].sort(([one], [other]) => one - other).map(([, point]) => point) as [Point, Point];
  return { distance: Math.hypot(a.x - b.x, a.y - b.y), centre: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 } };
}

export function onPress(event: PointerEvent): void {
  const from = pointOf(event);
  const target = event.target as Element;
  if (event.pointerType !== 'mouse') touches.set(event.pointerId, from);
  if (touches.size > 1) {
    drop();
    gesture = { kind: 'pinch', distance: between().distance || 1, zoom: getView().zoom };
    return;
  }
  if (event.button !== 0 || target.closest('.wm-editing, #wm-toolbar')) return;
  lastPress.hasClosed = marks.edit !== null || marks.chain !== null || isAnythingOpen();
  endEdit();
  gesture = gestureAt(event, from);
  lastPress.hasMoved = gesture?.kind === 'pan' && gesture.hasMoved;
  viewport().classList.toggle('grabbing', lastPress.hasMoved);
}

function gestureAt(event: PointerEvent, from: Point): Gesture | undefined {
  const target = event.target as Element;
  const node = findNode(cardAt(event) ?? '');
  if (!node) return { kind: 'pan', from, view: getView(), hasMoved: isSpaceDown, isClick: !isSpaceDown };
  const port = target.closest<HTMLElement>('.wm-port')?.dataset.port as Port | undefined;
  if (port) return { kind: 'connect', node, port };
  marks.selectedId = node.id;
  schedule();
  if (target.closest('[data-act="menu"]')) return undefined;
  const ofButton = event.pointerType === 'mouse' ? PAN_THRESHOLD : TAP_THRESHOLD;
  const tremble = target.closest('[data-act], [data-open]') ? ofButton : 0;
  return { kind: 'drag', from: toCanvas(getView(), from), node, tremble };
}

export function onMove(event: PointerEvent): void {
  const at = pointOf(event);
  if (touches.has(event.pointerId)) touches.set(event.pointerId, at);
  if (!gesture) return;
  // The button was let go where nobody heard it.
  if (event.pointerType === 'mouse' && !event.buttons) {
    onRelease(event);
    return;
  }
  if (gesture.kind === 'pinch') {
    const { distance, centre } = between();
    zoomTo((gesture.zoom * distance) / gesture.distance, centre);
  } else if (gesture.kind === 'pan') {
    const { from, view } = gesture;
    gesture.hasMoved ||= Math.hypot(at.x - from.x, at.y - from.y) > PAN_THRESHOLD;
    if (!gesture.hasMoved) return;
    gesture.isClick = false;
    lastPress.hasMoved = true;
    viewport().classList.add('grabbing');
    setView({ ...view, x: view.x + at.x - from.x, y: view.y + at.y - from.y });
  } else carryTo(at);
}

/** What is in hand stays under the pointer. */
function carryTo(at: Point): void {
  if (gesture?.kind === 'connect') connectTo(gesture, at);
  if (gesture?.kind === 'drag') dragTo(gesture, at);
}

function dragTo({ node, from, tremble }: Extract<Gesture, { kind: 'drag' }>, at: Point): void {
  const point = toCanvas(getView(), at);
  const [dx, dy] = [point.x - from.x, point.y - from.y];
  // A press that trembles moves nothing, not even onto the grid.
  if (!held.card && Math.hypot(dx, dy) * getView().zoom <= tremble) return;
  lastPress.hasMoved = true;
  const place = { id: node.id, x: onGrid(node.x + dx), y: onGrid(node.y + dy) };
  if (held.card?.x === place.x && held.card.y === place.y) return;
  held.card = place;
  schedule();
}

/** Where a line that leads nowhere yet comes in from. */
function freeEnd(start: Point, end: Point): Port {
  const [x, y] = [end.x - start.x, end.y - start.y];
  if (Math.abs(y) >= Math.abs(x)) return y > 0 ? 'top' : 'bottom';
  return x > 0 ? 'left' : 'right';
}

function connectTo(connecting: Extract<Gesture, { kind: 'connect' }>, at: Point): void {
  const { node, port } = connecting;
  const point = toCanvas(getView(), at);
  const found = findNearestPort(currentNodes(), point, node.id, getView().zoom, sizeOf);
  connecting.to = found;
  const start = getPortPosition(node, port, sizeOf);
  const end = found?.position ?? point;
  const reach = Math.max(40, 0.4 * Math.max(Math.abs(end.x - start.x), Math.abs(end.y - start.y)));
  const entry = found?.port ?? freeEnd(start, end);
  held.line = [start, awayFrom(start, port, reach), awayFrom(end, entry, reach), end];
  markTarget(found);
  schedule();
}

function markTarget(to?: { nodeId: string; port: Port }): void {
  viewport().querySelector('.snap-target')?.classList.remove('snap-target');
  if (!to) return;
  const card = viewport().querySelector(`[data-id="${CSS.escape(to.nodeId)}"]`);
  card?.querySelector(`[data-port="${to.port}"]`)?.classList.add('snap-target');
}

export function onRelease(event: PointerEvent): void {
  touches.delete(event.pointerId);
  if (!gesture || (gesture.kind === 'pinch' && touches.size > 1)) return;
  const done = gesture;
  const place = held.card;
  markTarget();
  letGo();
  // The system has taken the pointer: where it was last, nobody meant to let a line go.
  const isDropped = event.type === 'pointercancel' && done.kind === 'connect';
  // What was changed is drawn by itself.
  if (isDropped || !finish(done, place)) schedule();
}

/** Whether it has changed a card. */
function finish(done: Gesture, place: typeof held.card): boolean {
  if (done.kind === 'connect' && done.to) {
    const { node, port, to } = done;
    return changeNodes((nodes) => connectNodes(nodes, node.id, to.nodeId, port, to.port));
  }
  if (done.kind === 'drag' && place && (place.x !== done.node.x || place.y !== done.node.y)) {
    const { width, height } = sizeOf(done.node);
    return changeNodes((nodes) => updateNode(nodes, place.id, { x: place.x, y: place.y, width, height }));
  }
  if (done.kind === 'pan' && done.isClick) {
    marks.selectedId = null;
    marks.chain = null;
  }
  return false;
}

/** Two fingers on a touchpad come as a wheel with many small, broken steps: the canvas grows as much as they part. */
function growth({ deltaY }: WheelEvent): number {
  const isPinch = !Number.isInteger(deltaY) && Math.abs(deltaY) < LONGEST_PINCH_STEP;
  return isPinch ? Math.exp(-deltaY / 100) : 1 - deltaY * WHEEL_RATE;
}

export function onWheel(event: WheelEvent): void {
  event.preventDefault();
  const view = getView();
  if (event.ctrlKey || event.metaKey) zoomTo(view.zoom * growth(event), pointOf(event));
  else setView({ ...view, x: view.x - event.deltaX, y: view.y - event.deltaY });
  carryTo(pointOf(event));
}
