// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { el } from '../../../base/dom/page/elements';
import { replyNodes } from './reply-markdown';
import { StreamedText } from './streamed-text';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  '看[这里][1]。\n\n[1]: https://e.com',
  '1. 一\n\n   ```js\n   x\n\n   y\n   ```\n\n2. 二\n\n> 三',
  '| a |\n|---|\n| 1 |\n\n**粗\n体**\n\n---\n\n~~~\n```\n~~~\n完',
])('%j ends as if it had come at once', (text) => {
  const bubble = el('div');
  const streamed = new StreamedText(bubble);
  // Cuts every three characters, so through fences and links; even the last slice stops short of
  // the full text, which only `finish` brings.
  for (let length = 0; length < text.length; length += 3) {
    streamed.update(text.slice(0, length));
    vi.advanceTimersByTime(50);
  }
  // Without this, `finish` alone could make the test pass though nothing was drawn on the way.
  expect(bubble.textContent).not.toBe('');
  streamed.finish(text);
  const atOnce = el('div', {}, replyNodes(text));
  // Line breaks are dropped, so a difference in them alone doesn't fail.
  const markup = ({ innerHTML }: HTMLElement): string => innerHTML.replace(/\n+/g, '');
  expect(markup(bubble)).toBe(markup(atOnce));
});
