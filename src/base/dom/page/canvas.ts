import { byId } from './elements';

/** A cleared canvas to draw on in layout pixels. */
export interface CanvasPage {
  ctx: CanvasRenderingContext2D;
  width: number;
  height: number;
  /** Of the texts in a chart: what the style sheet gives the canvas. */
  ink: string;
  /** As the style sheet has it, for "var(--chart-1)". */
  colorOf: (value: string) => string;
}

/** The fonts of charts. */
export function chartFont(pixels: number): string {
  return `${pixels}px system-ui, sans-serif`;
}

/** Null while the canvas isn't shown: giving a hidden one a size would collapse it. */
export function getCanvasCtx(id: string): CanvasPage | null {
  const canvas = byId(id, HTMLCanvasElement);
  const ctx = canvas?.clientWidth && canvas.clientHeight ? canvas.getContext('2d') : null;
  if (!canvas || !ctx) return null;
  const { clientWidth: width, clientHeight: height } = canvas;
  const ratio = window.devicePixelRatio || 1;
  canvas.width = Math.round(width * ratio);
  canvas.height = Math.round(height * ratio);
  ctx.scale(ratio, ratio);
  const style = getComputedStyle(canvas);
  const colorOf = (value: string): string => style.getPropertyValue(/^var\((.+)\)$/.exec(value)?.[1] ?? '') || value;
  return { ctx, width, height, ink: style.color, colorOf };
}

interface Margin {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/** Five lines across a chart, each with the label of its height: 0 at the foot, 1 at the top. */
export function drawGrid(
  { ctx, width, height, ink }: CanvasPage,
  margin: Margin,
  labelOf: (height: number) => string,
): void {
  ctx.strokeStyle = ink;
  ctx.fillStyle = ink;
  ctx.font = chartFont(11);
  ctx.textAlign = 'right';
  ctx.textBaseline = 'middle';
  for (let line = 0; line <= 4; line++) {
    const y = margin.top + ((height - margin.top - margin.bottom) * line) / 4;
    ctx.beginPath();
    ctx.moveTo(margin.left, y);
    ctx.lineTo(width - margin.right, y);
    ctx.globalAlpha = 0.12;
    ctx.stroke();
    ctx.globalAlpha = 1;
    ctx.fillText(labelOf(1 - line / 4), margin.left - 8, y);
  }
}

export interface Point {
  x: number;
  y: number;
}

export function drawLine(ctx: CanvasRenderingContext2D, points: readonly Point[], width: number): void {
  ctx.lineWidth = width;
  ctx.lineJoin = 'round';
  ctx.beginPath();
  for (const { x, y } of points) ctx.lineTo(x, y);
  ctx.stroke();
}

export function drawDot(ctx: CanvasRenderingContext2D, { x, y }: Point, radius: number): void {
  ctx.beginPath();
  ctx.arc(x, y, radius, 0, 2 * Math.PI);
  ctx.fill();
}

/** Stands where a chart has nothing to show. */
export function drawMessage({ ctx, width, height, ink }: CanvasPage, message: string): void {
  ctx.fillStyle = ink;
  ctx.font = chartFont(13);
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.fillText(message, width / 2, height / 2, width - 16);
}

/** Draws as soon as the canvas is shown, and again at every new size. */
export function drawAtEverySize(id: string, draw: () => void): void {
  const canvas = byId(id, HTMLCanvasElement);
  if (canvas) new ResizeObserver(draw).observe(canvas);
}
