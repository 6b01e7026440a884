// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { rng } from '../../../base/data/shared/random';
import type { PortraitSpec } from '../shared/portrait';
import { Controller, type ControllerOptions } from './controller';
import { activeCount } from './effects';

/** The page's frames, run by hand. */
let frames: FrameRequestCallback[] = [];
/**
 * Milliseconds. Starts above 0 because a controller reads a last tick of 0 as just started, and it
 * runs on from test to test.
 */
let now = 1000;

// Cancelling empties the whole queue without looking at the handle, which is enough while at most
// one request is pending.
beforeEach(() => {
  frames = [];
  vi.stubGlobal('requestAnimationFrame', (callback: FrameRequestCallback) => frames.push(callback));
  vi.stubGlobal('cancelAnimationFrame', () => {
    frames = [];
  });
});

afterEach(() => {
  // Ended while the stubs still stand, so that leaving the loop meets the stubbed cancel. This
  // also gives back the particles, which are counted for the whole page.
  for (const one of created.splice(0)) one.destroy();
  vi.unstubAllGlobals();
});

const created: Controller[] = [];

function create(spec: PortraitSpec = {}, options: ControllerOptions = {}): { one: Controller; box: HTMLElement } {
  const box = document.createElement('div');
  const one = new Controller(box, spec, { entrance: false, rng: rng(5), ...options });
  created.push(one);
  return { one, box };
}

/**
 * Frames of 20 ms, below the 50 ms that a tick accepts at most: `pass(0.1)` runs 5 of them.
 * `splice(0)` empties the queue first, so a frame asked for by a callback waits for the next
 * round.
 */
function pass(seconds: number): void {
  for (let i = 0; i < Math.round(seconds * 50); i++) {
    now += 20;
    for (const callback of frames.splice(0)) callback(now);
  }
}

const emotion = (one: Controller): string => one.core.emotionId;

test('one frame request serves all characters, and none is left when the last one rests', () => {
  const { one } = create();
  const { one: other } = create();
  expect(frames).toHaveLength(1);
  pass(0.1);
  expect(frames).toHaveLength(1);
  one.setActive(false);
  other.destroy();
  expect(frames).toHaveLength(0);
});

test('a character rests under a dialog, but not inside one', () => {
  const [onPage, inDialog] = [create(), create()];
  const dialog = Object.assign(document.createElement('div'), { className: 'modal' });
  dialog.append(inDialog.box);
  // `isCovered` asks the nearest `.modal` or body, so both boxes must be in the page: one finds
  // the uncovered dialog, the other the covered body.
  document.body.append(onPage.box, dialog);
  document.body.classList.add('covered');
  pass(1);
  expect([onPage.one.core.time, inDialog.one.core.time]).toEqual([0, expect.closeTo(1, 1)]);
  document.body.classList.remove('covered');
  pass(1);
  expect(onPage.one.core.time).toBeCloseTo(1, 1);
  document.body.replaceChildren();
});

test('a character may be ended from inside its own tick, and a broken one costs only itself', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const healthy = create().one;
  const ended = create({}, { idle: { standbyAfter: 0.1 } }).one;
  ended.core.on('state', () => ended.destroy());
  const broken = create().one;
  vi.spyOn(broken.core, 'step').mockImplementation(() => {
    throw new Error('broken');
  });
  pass(1);
  expect(ended.core.time).toBeCloseTo(0.1, 1);
  expect(healthy.core.time).toBeCloseTo(1, 1);
  // One report in 50 frames: whoever throws is not ticked again.
  expect(error).toHaveBeenCalledTimes(1);
  error.mockRestore();
});

test('a poke wears a shy face for a moment, a celebration a happy one until the fireworks are over', () => {
  const { one } = create();
  one.poke();
  expect(emotion(one)).toBe('shy');
  // The face outlasts the hop by 0.45 s, so the checks at 1.6 and 1.8 s place the end of the hop
  // between about 1.15 and 1.35 s.
  pass(1.6);
  expect(emotion(one)).toBe('shy');
  pass(0.2);
  expect(emotion(one)).toBe('calm');

  pass(4);
  one.celebrate();
  // An idle antic would become due, and the pointer moves all the while.
  for (let i = 0; i < 53; i++) {
    pass(0.1);
    one.keepAlive();
  }
  // 5.3 s after the start, just short of the 5.4 s that a celebration holds its face; the next 0.2
  // s go past it.
  expect(emotion(one)).toBe('happy');
  pass(0.2);
  expect(emotion(one)).toBe('calm');
});

test('an emotion chosen while a hop wears it already stays after the hop', () => {
  const { one } = create();
  one.core.startAntic('hop');
  one.core.setEmotion('happy');
  // Long enough for the hop and its hold to end. What is put back then is `userEmotionId`, which
  // must have taken the choice although the face did not change.
  pass(3);
  expect(emotion(one)).toBe('happy');
});

test('a face changes behind shut eyes and ends as the portrait draws it', () => {
  const { one, box } = create();
  // Moves are cut out, because a ticked figure has them and a fresh one does not.
  const drawn = (): string => box.innerHTML.replace(/ transform="translate[^"]*"/g, '');
  one.core.setEmotion('happy');
  pass(0.16);
  expect(box.querySelector('.lw-mo-b')).not.toBeNull();
  pass(1);
  expect(drawn()).toBe(create({ emotion: 'happy' }).box.innerHTML.replace(/ transform="translate[^"]*"/g, ''));
  one.core.setEmotion('sad');
  one.core.setEmotion('angry');
  pass(1);
  // The second emotion cuts off the change to the first. One match means the face alone, with no
  // stacked mouth left over.
  expect(box.querySelectorAll('.lw-mo-b, .lw-face')).toHaveLength(1);
  expect(box.querySelector('[data-kind="anger-sticker"]')).not.toBeNull();
});

test('a mouth that the look names never changes', () => {
  const { one, box } = create({ mouth: 'oh' });
  const mouth = (): string | undefined => box.querySelector('.lw-mouth path')?.getAttribute('d') ?? undefined;
  const before = mouth();
  one.core.setEmotion('happy');
  pass(0.2);
  expect(box.querySelector('.lw-mo-b')).toBeNull();
  pass(1);
  expect(mouth()).toBe(before);
});

test('all characters share 60 particles and give them back', () => {
  const many = Array.from({ length: 8 }, () => create().one);
  for (const one of many) one.celebrate();
  let most = 0;
  for (let i = 0; i < 30; i++) {
    pass(0.1);
    most = Math.max(most, activeCount());
  }
  // Equality checks both sides: the fireworks fill the cap and do not go past it.
  expect(most).toBe(60);
  for (const one of many) one.destroy();
  expect(activeCount()).toBe(0);
});

test('who asked for less motion sees faces, but no particles and no hop', () => {
  // Must come before `create`, as a controller asks for the media query once, when it is built.
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  const { one, box } = create();
  one.celebrate();
  pass(1);
  expect(emotion(one)).toBe('happy');
  expect(activeCount()).toBe(0);
  const height = Number(/translate\(0 ([-\d.]+)/.exec(box.querySelector('.lw-root')!.getAttribute('transform')!)![1]);
  expect(Math.abs(height)).toBeLessThan(1);
});

test('another look is put on without a break', () => {
  const { one, box } = create({ body: 'cat', emotion: 'happy' });
  pass(1);
  const { time } = one.core;
  one.wear({ body: 'cat', accessory: 'crown' });
  expect(box.querySelector('.lw-acc-front')).not.toBeNull();
  expect([one.core.time, emotion(one)]).toEqual([time, 'happy']);
  // The new root has no transform until the next tick poses it.
  pass(0.1);
  expect(box.querySelector('.lw-root')?.getAttribute('transform')).toContain('translate');
});
