import { type PartField, type PlacedLook, placeOf, withPlace } from '../shared/placement';
import type { RoomActions, RoomState } from './dressing-room-view';

/** Around a part, in px, where a hand still gets hold of it. */
const REACH = 8;
/** The side of the preview in units of the drawing: wide enough for a duck with wings. */
const UNITS = 312;
export const VIEW_BOX = `${120 - UNITS / 2} -52 ${UNITS} ${UNITS}`;
/** How many units an arrow key goes with Shift. */
const FAR = 5;

const GROUPS: [PartField, string][] = [
  ['face', '.lw-face'],
  ['mouth', '.lw-mouth'],
  ['accessory', '.lw-acc-front, .lw-acc-back'],
];

const ARROWS = new Map<string, [x: number, y: number]>([
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
  ['ArrowUp', [0, -1]],
  ['ArrowDown', [0, 1]],
]);

let held: { field: PartField; x: number; y: number; look: PlacedLook } | null = null;

/** The smallest movable part under the pointer: wings lie around everything else. */
function partUnder(
  { clientX: x, clientY: y }: PointerEvent,
  preview: Element,
  look: PlacedLook,
): PartField | undefined {
  const hits = GROUPS.flatMap(([field, group]) => {
    const box = look[field] && preview.querySelector(group)?.getBoundingClientRect();
    if (!box || x < box.left - REACH || x > box.right + REACH || y < box.top - REACH || y > box.bottom + REACH)
      return [];
    return [{ field, area: box.width * box.height }];
  });
  return hits.sort((a, b) => a.area - b.area)[0]?.field;
}

/** By so many units from where it is in `look`. */
function moved(look: PlacedLook, field: PartField, x: number, y: number): PlacedLook {
  const part = look[field];
  if (!part) return look;
  return withPlace(look, field, { offsetX: placeOf(part, 'offsetX') + x, offsetY: placeOf(part, 'offsetY') + y });
}

export function grab(event: PointerEvent, { look }: RoomState, { select }: RoomActions): void {
  const preview = event.currentTarget as HTMLElement;
  const field = event.button === 0 && partUnder(event, preview, look);
  if (!field) return;
  preview.setPointerCapture(event.pointerId);
  held = { field, x: event.clientX, y: event.clientY, look };
  select(field);
}

export function drag(event: PointerEvent, { look }: RoomState, { edit }: RoomActions): void {
  const preview = event.currentTarget as HTMLElement;
  if (event.buttons === 0) held = null;
  if (!held) {
    preview.dataset.part = partUnder(event, preview, look) ?? '';
    return;
  }
  const units = UNITS / preview.clientWidth;
  const x = Math.round((event.clientX - held.x) * units);
  const y = Math.round((event.clientY - held.y) * units);
  if (x !== 0 || y !== 0 || look !== held.look) edit(moved(held.look, held.field, x, y));
}

export function release(actions: RoomActions): void {
  held = null;
  actions.settle();
}

/** The arrow keys move the selected part. */
export function nudge(event: KeyboardEvent, { look, selected }: RoomState, { edit }: RoomActions): void {
  const way = ARROWS.get(event.key);
  if (!way || !look[selected]) return;
  event.preventDefault();
  const far = event.shiftKey ? FAR : 1;
  edit(moved(look, selected, way[0] * far, way[1] * far));
}
