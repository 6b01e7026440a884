import { cutText } from '../../../base/data/shared/text';
import type { wmNode } from '../../../shell/store/shared/records/desk';
import { WM_COLORS } from '../shared/records';
import type { Size, View } from '../shared/view';
import type { LineMark } from './lines';

/** Pixels drawn beyond each edge, so that not every frame of panning draws anew. */
export const DRAWN_MARGIN = 160;
/** Below this scale a card has no room for its title. */
const TITLES_FROM = 0.29;
/** Pixels on the screen that titles have at least, and their distance from the card's edge. */
const TITLE_SIZE = 9;
const INSET = 4;
/** Of a card's corners, in canvas units. */
const RADIUS = 12;

interface PlainPicture {
  view: View;
  size: Size;
  cards: readonly wmNode[];
  sizeOf: (node: wmNode) => Size;
  paths: readonly [LineMark, Path2D][];
  /** Cards that stand back. */
  faint: ReadonlySet<wmNode>;
}

const LINE_LOOKS = { '': [0.45, 2], dimmed: [0.04, 2], highlighted: [1, 3] } as const;

function drawLines(pen: CanvasRenderingContext2D, paths: PlainPicture['paths'], color: string): void {
  pen.strokeStyle = color;
  for (const [mark, path] of paths) {
    [pen.globalAlpha, pen.lineWidth] = LINE_LOOKS[mark];
    pen.stroke(path);
  }
}

function clear(canvas: HTMLCanvasElement, size: Size): CanvasRenderingContext2D {
  const pen = canvas.getContext('2d')!;
  const [width, height] = [size.width + 2 * DRAWN_MARGIN, size.height + 2 * DRAWN_MARGIN];
  const [across, down] = [Math.round(width * devicePixelRatio), Math.round(height * devicePixelRatio)];
  if (canvas.width === across && canvas.height === down) {
    pen.resetTransform();
    pen.clearRect(0, 0, across, down);
  } else {
    // Takes new memory.
    Object.assign(canvas, { width: across, height: down });
    Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
  }
  return pen;
}

const INKS = ['--color-primary', '--color-surface', '--color-border-strong', '--color-text', '--font-ui'] as const;

/** Draws cards and lines as plain shapes: hundreds of elements would be too slow to move. */
export function drawPlain(canvas: HTMLCanvasElement, picture: PlainPicture): void {
  const { view, size, cards, sizeOf, faint } = picture;
  const style = getComputedStyle(canvas);
  const [line, surface, edge, ink, font] = INKS.map((name) => style.getPropertyValue(name)) as [
    string,
    string,
    string,
    string,
    string,
  ];
  const pen = clear(canvas, size);
  const scale = devicePixelRatio;
  const zoom = view.zoom * scale;
  pen.setTransform(zoom, 0, 0, zoom, (view.x + DRAWN_MARGIN) * scale, (view.y + DRAWN_MARGIN) * scale);
  drawLines(pen, picture.paths, line);
  pen.globalAlpha = 1;
  pen.lineWidth = 1 / view.zoom;
  const title = Math.max(14, TITLE_SIZE / view.zoom);
  pen.font = `600 ${title}px ${font}`;
  pen.textBaseline = 'middle';
  const plain = { fill: surface, border: edge };
  const colors = new Map(WM_COLORS.map((color) => [color.key as string | undefined, color]));
  // This skin draws all edges in ink.
  const isInked = document.documentElement.dataset.theme === 'journal';
  let look: typeof plain | undefined;
  for (const node of cards) {
    const own = (node.color && colors.get(node.color)) || plain;
    if (own !== look) Object.assign(pen, { fillStyle: own.fill, strokeStyle: isInked ? edge : own.border });
    look = own;
    if (faint.size > 0) pen.globalAlpha = faint.has(node) ? 0.2 : 1;
    const { width, height } = sizeOf(node);
    if (view.zoom < TITLES_FROM) {
      pen.fillRect(node.x, node.y, width, height);
      pen.strokeRect(node.x, node.y, width, height);
      continue;
    }
    pen.beginPath();
    pen.roundRect(node.x, node.y, width, height, RADIUS);
    pen.fill();
    pen.stroke();
    pen.fillStyle = ink;
    look = undefined;
    const inset = INSET / view.zoom;
    const room = width - 2 * inset;
    pen.fillText(cutText(node.title, Math.floor(room / title), '…'), node.x + inset, node.y + height / 2, room);
  }
}

/** Moves what is drawn to where it belongs now. */
export function movePlain(canvas: HTMLCanvasElement, drawn: View, now: View): void {
  const scale = now.zoom / drawn.zoom;
  const shift = (from: number, to: number): number => to - (from + DRAWN_MARGIN) * scale;
  canvas.style.transform = `translate(${shift(drawn.x, now.x)}px, ${shift(drawn.y, now.y)}px) scale(${scale})`;
}
