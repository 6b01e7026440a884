/*
 * Paints laid-out pages of a shared conversation onto canvases. The pages come from pagesOf, which
 * lets the layout measure text with the body font; drawPage then paints background, header,
 * bubbles and footer in that order, each over the last. The helpers share one pen, whose font,
 * colours, alignment and path carry over from call to call, so the order of the steps matters.
 */
import type { ShareConfig } from '../../../../shell/store/shared/records';
import { THEMES } from '../../shared/share/config';
import {
  FOOTER_HEIGHT,
  HEADER_HEIGHT,
  layOut,
  lineHeight,
  PADDING,
  type ShareBubble,
  type SharedMessage,
  type SharePage,
} from '../../shared/share/layout';

const SCALE = 2;
const AVATAR = 46;
const FAMILY = '"PingFang SC", "Microsoft YaHei", "Hiragino Sans GB", "Noto Sans CJK SC", "Segoe UI", sans-serif';
const BODY = `15px ${FAMILY}`;
/** From a line's top to the ground that its characters stand on: they are in its middle. */
const BASELINE = 17;
/** Between the header's line and the first bubble. */
const AIR = 12;

type Pen = CanvasRenderingContext2D;
type Theme = (typeof THEMES)[ShareConfig['theme']];

function surface(width: number, height: number): { canvas: HTMLCanvasElement; pen: Pen } {
  // The canvas has twice the layout's size in each direction: a page of 600 by 1000 takes 1200 by
  // 2000 pixels, about 9.6 MB at four bytes each.
  const canvas = Object.assign(document.createElement('canvas'), { width: width * SCALE, height: height * SCALE });
  // Pages are taller than what a graphics card draws on.
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  if (!pen) throw new Error('画布不可用');
  // From here on all drawing uses layout units; the pen does the doubling.
  pen.scale(SCALE, SCALE);
  return { canvas, pen };
}

function write(pen: Pen, text: string, x: number, y: number, font: string, color: string): void {
  pen.font = font;
  pen.fillStyle = color;
  pen.fillText(text, x, y);
}

/**
 * Fills with the colour set before the call and leaves its path on the pen, which drawBubble uses
 * for the outline.
 */
function fillRounded(pen: Pen, box: [x: number, y: number, width: number, height: number], radius: number): void {
  pen.beginPath();
  pen.roundRect(...box, radius);
  pen.fill();
}

function drawHeader(pen: Pen, { width, side, dates }: SharePage, theme: Theme): void {
  const top = (HEADER_HEIGHT - AVATAR) / 2;
  pen.fillStyle = theme.avatarBg;
  fillRounded(pen, [side, top, AVATAR, AVATAR], 13);
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  write(pen, 'L', side + AVATAR / 2, top + AVATAR / 2 + 1, `600 22px ${FAMILY}`, theme.avatarText);
  // Only the letter in the avatar is centred. The texts below and all bubble lines count on left
  // and alphabetic, so both must be put back.
  pen.textAlign = 'left';
  pen.textBaseline = 'alphabetic';
  write(pen, 'Lorwen · 对话分享', side + AVATAR + 14, 45, `600 17px ${FAMILY}`, theme.headerName);
  write(pen, dates, side + AVATAR + 14, 68, `13px ${FAMILY}`, theme.headerDate);
  pen.fillStyle = theme.asstBorder;
  pen.fillRect(side, HEADER_HEIGHT - AIR, width - 2 * side, 1);
}

function drawBubble(pen: Pen, { isUser, lines, left, top, width, height }: ShareBubble, theme: Theme): void {
  pen.fillStyle = isUser ? theme.userBubble : theme.asstBubble;
  fillRounded(pen, [left, top, width, height], 16);
  pen.strokeStyle = theme.asstBorder;
  // Outlines the path that fillRounded has left; a new path begun in between would be stroked
  // instead.
  if (!isUser) pen.stroke();
  let y = top + PADDING.y + BASELINE;
  for (const line of lines) {
    // Only the drawn position is rounded, while y keeps its fraction, so errors don't add up: with
    // steps of 22.5 from 100, lines stand at 100, 123 and 145.
    write(pen, line, left + PADDING.x, Math.round(y), BODY, isUser ? theme.userText : theme.asstText);
    y += lineHeight(line);
  }
}

/** A page takes up to 115 MB until it is saved: draw one after the other. */
export function drawPage(page: SharePage, name: ShareConfig['theme']): HTMLCanvasElement {
  const theme = THEMES[name];
  const { canvas, pen } = surface(page.width, page.height);
  pen.fillStyle = theme.bg;
  // Without this the corners around the bubbles would stay transparent in the PNG.
  pen.fillRect(0, 0, page.width, page.height);
  drawHeader(pen, page, theme);
  for (const bubble of page.bubbles) drawBubble(pen, bubble, theme);
  // Centring comes last, after the bubbles, which need left alignment.
  pen.textAlign = 'center';
  const end = page.height - FOOTER_HEIGHT + 30;
  write(pen, '—— 由Lorwen生成 ——', page.width / 2, end, `12px ${FAMILY}`, theme.footer);
  return canvas;
}

/** Measured with the letters that draw it. */
export function pagesOf(messages: readonly SharedMessage[], width: ShareConfig['width']): SharePage[] {
  // A tiny canvas is enough, as nothing is drawn on it. Measured widths ignore the pen's scale, so
  // they are in layout units.
  const { pen } = surface(1, 1);
  pen.font = BODY;
  return layOut(messages, width, (text) => pen.measureText(text).width);
}
