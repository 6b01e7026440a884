import { byId } from './elements';

/** A cleared canvas to draw on in layout pixels. */
export interface CanvasPage {
  ctx: CanvasRenderingContext2D;
  width: number;
  height: number;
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
  return { ctx, width, height };
}

/** Stands where a chart has nothing to show. */
export function drawMessage({ ctx, width, height }: CanvasPage, message: string): void {
  ctx.fillStyle = '#7A6C5E';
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
