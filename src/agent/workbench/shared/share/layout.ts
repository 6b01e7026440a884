/*
 * Works out where each message of a share picture stands, without drawing anything. A message is
 * turned into plain lines, wrapped with the caller's `measure`, and made into one bubble, or
 * several if it is taller than a page. The bubbles are then stacked on pages of limited height,
 * and each page gets the range of its dates last.
 */
import { monthDay, tsToLocalDate } from '../../../../base/data/shared/dates';
import type { Ms, ShareConfig } from '../../../../shell/store/shared/records';
import { linesAsWritten, plainLines } from './plain-text';
import { type Measure, wrapLine } from './wrap';

/** Lengths are layout pixels; the picture has twice as many. */
export const HEADER_HEIGHT = 96;
export const FOOTER_HEIGHT = 48;
export const PADDING = { x: 14, y: 11 };
const LINE_HEIGHT = 23.25;
const EMPTY_LINE_HEIGHT = LINE_HEIGHT * 0.7;
const GAP = 16;
const MAX_HEIGHT = 10_000;
/**
 * 10,000 - 96 - 48 - 22 = 9834. A bubble with this much text just fills an empty page, which is
 * why `layOut` need not check a bubble against a new page.
 */
const MAX_TEXT_HEIGHT = MAX_HEIGHT - HEADER_HEIGHT - FOOTER_HEIGHT - 2 * PADDING.y;
const MIN_TEXT_WIDTH = 60;

const PAGES = { phone: { width: 420, side: 22 }, desktop: { width: 720, side: 36 } } as const;

export interface SharedMessage {
  role: 'user' | 'assistant';
  content: string;
  timestamp: Ms;
}

export interface ShareBubble {
  isUser: boolean;
  lines: string[];
  timestamp: Ms;
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface SharePage {
  width: number;
  height: number;
  side: number;
  dates: string;
  bubbles: ShareBubble[];
}

export const lineHeight = (line: string): number => (line === '' ? EMPTY_LINE_HEIGHT : LINE_HEIGHT);

/** Lines that fit on one page. Only a message that is taller has several parts. */
function partsOf(lines: readonly string[]): string[][] {
  // Starts with one empty part, so that there is a bubble even for no lines.
  const parts: string[][] = [[]];
  let height = 0;
  for (const line of lines) {
    height += lineHeight(line);
    if (height > MAX_TEXT_HEIGHT) {
      parts.push([]);
      height = lineHeight(line);
    }
    parts.at(-1)!.push(line);
  }
  return parts;
}

function bubblesOf({ role, content, timestamp }: SharedMessage, width: ShareConfig['width'], measure: Measure) {
  const page = PAGES[width];
  const isUser = role === 'user';
  // On a phone 376 are left between the sides: a user's bubble wraps its text at 270 - 28 = 242, a
  // reply at 319 - 28 = 291.
  const limit = Math.floor((page.width - 2 * page.side) * (isUser ? 0.72 : 0.85));
  const lines = (isUser ? linesAsWritten : plainLines)(content).flatMap((line) =>
    wrapLine(line, limit - 2 * PADDING.x, measure),
  );
  const widest = Math.max(MIN_TEXT_WIDTH, ...lines.map(measure));
  // A closing mark may hang over the wrapping width, so the widest line can exceed `limit - 2 *
  // PADDING.x`; the bubble grows with it.
  const bubbleWidth = Math.min(Math.ceil(widest), limit) + 2 * PADDING.x;
  return partsOf(lines).map((part): ShareBubble => {
    const text = part.reduce((sum, line) => sum + lineHeight(line), 0);
    return {
      isUser,
      timestamp,
      lines: part,
      top: 0,
      width: bubbleWidth,
      height: Math.ceil(text) + 2 * PADDING.y,
      left: isUser ? page.width - page.side - bubbleWidth : page.side,
    };
  });
}

/** "2025年3月5日", "2025年3月5日 - 3月9日", or with both years. */
export function dateRange(times: readonly Ms[]): string {
  // Without this the minimum of nothing would be Infinity and the date invalid.
  if (times.length === 0) return '';
  const first = new Date(Math.min(...times));
  const last = new Date(Math.max(...times));
  const full = (date: Date): string => `${date.getFullYear()}年${monthDay(date)}`;
  if (tsToLocalDate(first.getTime()) === tsToLocalDate(last.getTime())) return full(first);
  return `${full(first)} - ${first.getFullYear() === last.getFullYear() ? monthDay(last) : full(last)}`;
}

/** Puts the messages one below the other, on as many pages as they need. */
export function layOut(messages: readonly SharedMessage[], width: ShareConfig['width'], measure: Measure): SharePage[] {
  const pages: SharePage[] = [];
  for (const bubble of messages.flatMap((message) => bubblesOf(message, width, measure))) {
    let page = pages.at(-1);
    // The gap counts towards the limit. A bubble is never cut here; it moves to the next page
    // whole.
    if (!page || page.height + GAP + bubble.height > MAX_HEIGHT) {
      page = { ...PAGES[width], height: HEADER_HEIGHT + FOOTER_HEIGHT, dates: '', bubbles: [] };
      pages.push(page);
    }
    if (page.bubbles.length > 0) page.height += GAP;
    // The page's height already includes the footer, so the next free place is that much higher:
    // 144 - 48 = 96 for the first bubble.
    bubble.top = page.height - FOOTER_HEIGHT;
    page.height += bubble.height;
    page.bubbles.push(bubble);
  }
  for (const page of pages) page.dates = dateRange(page.bubbles.map(({ timestamp }) => timestamp));
  return pages;
}
