// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { el } from '../../../../base/dom/page/elements';
import { replyNodes } from './reply-nodes';
import { StreamedText } from './streamed-text';

// StreamedText draws from requestAnimationFrame, so the fake clock decides when a frame runs and
// how many pass.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

// A definition below its link, blank lines inside a list's code block, and a fence of one kind
// inside another: here a later line can change how an earlier one reads.
test.each([
  '看[这里][1]。\n\n[1]: https://e.com',
  '1. 一\n\n   ```js\n   x\n\n   y\n   ```\n\n2. 二\n\n> 三',
  '| a |\n|---|\n| 1 |\n\n**粗\n体**\n\n---\n\n~~~\n```\n~~~\n完',
])('%j ends as if it had come at once', (text) => {
  const bubble = el('div');
  const streamed = new StreamedText(bubble);
  // Steps of three cut marks in half, and 50 ms outlasts PAUSE_MS, so unfinished pieces really are
  // drawn on the way.
  for (let length = 0; length < text.length; length += 3) {
    streamed.update(text.slice(0, length));
    vi.advanceTimersByTime(50);
  }
  expect(bubble.textContent).not.toBe('');
  streamed.finish(text);
  const atOnce = el('div', {}, replyNodes(text));
  // A difference in line breaks alone doesn't count, as blocks drawn one by one needn't be joined
  // like a whole text.
  const markup = ({ innerHTML }: HTMLElement): string => innerHTML.replace(/\n+/g, '');
  expect(markup(bubble)).toBe(markup(atOnce));
});

// Frames come every 16 ms, so PAUSE_MS lets every second one draw. 150 characters at 8 a frame
// make 16 a drawing: 10 drawings, 20 frames. For 10,000 it is 67 a drawing, so 150 drawings.
test.each([
  [150, 20],
  [200, 40],
  [600, 300],
  [10_000, 300],
])('a text of %i characters that came whole types itself in %i frames', async (length, frames) => {
  const bubble = el('div');
  const done = vi.fn();
  void new StreamedText(bubble).type('字'.repeat(length)).then(done);
  let passed = 0;
  while (done.mock.calls.length === 0 && passed < 1000) {
    await vi.advanceTimersToNextFrame();
    passed++;
  }
  expect(passed).toBe(frames);
});

test('a text that types itself is all there as soon as the reader wants it', async () => {
  const bubble = el('div');
  const streamed = new StreamedText(bubble);
  const end = streamed.type('**好**的');
  // No frame has run yet: `finish` has to show the text given to `type` and settle its promise, or
  // the next line would wait forever.
  streamed.finish();
  await end;
  expect(bubble.innerHTML).toBe(el('div', {}, replyNodes('**好**的')).innerHTML);
});

test('who hears the page is told a reply once, and why none came', () => {
  const [place, bubble] = [el('p', { id: 'told-aloud' }), el('div')];
  document.body.append(place);
  const streamed = new StreamedText(bubble);
  for (const text of ['今天', '今天**下雨**', '今天**下雨**，带伞。']) {
    streamed.update(text);
    vi.advanceTimersByTime(500);
  }
  expect([bubble.getAttribute('aria-live'), place.textContent]).toEqual(['off', '']);
  streamed.finish();
  expect(place.textContent).toBe('今天下雨，带伞。');
  // The constructor turns `aria-live` off again, so its absence below is the work of `cancel`.
  const broken = new StreamedText(bubble);
  broken.cancel();
  expect(bubble.closest('[aria-live="off"]')).toBeNull();
});
