// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { popupAt, popupBeside } from './popups';

/** A window of 1024 × 768. */
test.each([
  ['below and right of the pointer', { width: 200, height: 100, x: 300, y: 200 }, [300, 208]],
  ['inside the right edge', { width: 200, height: 100, x: 1000, y: 200 }, [816, 208]],
  ['above where there is more room', { width: 200, height: 300, x: 300, y: 600 }, [300, 292]],
  ['inside the bottom edge when it fits nowhere', { width: 200, height: 600, x: 300, y: 350 }, [300, 160]],
  ['as 320 × 400 when it has no size', { width: 0, height: 0, x: 900, y: 100 }, [696, 108]],
])('%s', (_place, { width, height, x, y }, place) => {
  const popup = document.createElement('div');
  // jsdom lays nothing out, so both sizes would read 0 and are set by hand. A size of 0 makes
  // `popupAt` count with 320 × 400, as in the last row: 1024 - 320 - 8 = 696.
  Object.defineProperties(popup, { offsetWidth: { value: width }, offsetHeight: { value: height } });
  popup.style.display = 'none';
  popupAt(popup, new MouseEvent('click', { clientX: x, clientY: y }));
  expect([popup.style.left, popup.style.top]).toEqual(place.map((value) => `${value}px`));
  // Measuring turns the popup into a block for a moment; that must be undone.
  expect(popup.style.display).toBe('none');
});

test('what a key opens stands at its element', () => {
  const popup = document.createElement('div');
  const button = document.createElement('button');
  button.getBoundingClientRect = () => ({ left: 300, top: 200, bottom: 230 }) as DOMRect;
  button.addEventListener('click', (event) => popupAt(popup, event));
  // A click by script has detail 0 and stands at 0, 0, so `placeOf` takes the button's box
  // instead: 230 + 8 = 238.
  button.click();
  expect([popup.style.left, popup.style.top]).toEqual(['300px', '238px']);
});

test.each([
  ['behind it', 100, 220, '228px'],
  ['before it, where there is no room behind', 800, 920, '412px'],
  ['narrower, where it fits on neither side as it is', 380, 660, '8px'],
  ['over or under what was pressed, where the window is full', 250, 780, '250px'],
])('a card stands beside its day: %s', (_place, left, right, wanted) => {
  const [popup, day] = [document.createElement('div'), document.createElement('div')];
  // Gives way to `maxWidth` as a card in a real layout would. In the third row 364 px are free
  // before the day and 348 behind it: the card shrinks to 364 and starts at 380 - 8 - 364 = 8.
  const width = () => Math.min(380, Number.parseFloat(popup.style.maxWidth) || 380);
  Object.defineProperties(popup, { offsetWidth: { get: width }, offsetHeight: { value: 300 } });
  day.getBoundingClientRect = () => ({ left, right, top: 100, bottom: 200 }) as DOMRect;
  // In the last row 234 px before and 228 behind are both under 280, so the place from `popupAt`
  // stays.
  popupBeside(popup, day, day);
  expect(popup.style.left).toBe(wanted);
  expect(Number.parseFloat(wanted) + width()).toBeLessThanOrEqual(innerWidth);
});
