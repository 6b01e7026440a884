// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { NewestInView } from './newest-in-view';

test('a list that the browser has moved, as it got shorter, still follows; one that the reader has moved stays', async () => {
  vi.useFakeTimers({ toFake: ['requestAnimationFrame'] });
  let notice = (): void => {};
  class Sizes {
    constructor(heard: () => void) {
      notice = heard;
    }
    observe(): void {}
  }
  vi.stubGlobal('ResizeObserver', Sizes);
  const list = document.createElement('div');
  const stand = (scrollTop: number, clientHeight: number, scrollHeight: number): void => {
    for (const [name, value] of Object.entries({ scrollTop, clientHeight, scrollHeight }))
      Object.defineProperty(list, name, { value, writable: true, configurable: true });
  };
  const scrolled = (): void => {
    list.dispatchEvent(new Event('scroll'));
    vi.runAllTimers();
  };
  stand(1300, 550, 1850);
  new NewestInView(list, null).jump();
  list.append(document.createElement('p'));
  await Promise.resolve();

  // A notice of 70 px goes, and a bar of 40 px comes below the list, before its scroll event.
  stand(1230, 510, 1780);
  notice();
  scrolled();
  expect(list.scrollTop).toBe(1270);

  // A card of 100 px comes, and on the way there one of 20 px goes.
  stand(1270, 510, 1880);
  notice();
  vi.advanceTimersToNextFrame();
  expect(list.scrollTop).toBe(1300);
  stand(1280, 510, 1860);
  scrolled();
  expect(list.scrollTop).toBe(1350);

  list.scrollTop = 1000;
  scrolled();
  notice();
  vi.runAllTimers();
  expect(list.scrollTop).toBe(1000);

  // Also whoever goes up slowly, by a pixel, is left in peace.
  for (const top of [1350, 1349]) {
    list.scrollTop = top;
    scrolled();
  }
  stand(1349, 510, 1880);
  notice();
  vi.runAllTimers();
  expect(list.scrollTop).toBe(1349);
});
