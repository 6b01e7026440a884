// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import './feel-pals';
import type { Engine, EngineOptions } from './engine';
import type { FeelPalsModule } from './feel-pals';

/**
 * Importing the module for its side effect puts FeelPals on the global object, and the tests use
 * it from there.
 */
const { FeelPals } = globalThis as unknown as { FeelPals: FeelPalsModule };

let engine: Engine;
let entered: string[];

/** It notes each emotion, with "auto" for those that aren't the user's doing. */
function start(options?: EngineOptions): void {
  engine = FeelPals.create(document.body, options);
  entered = [];
  // Listening starts after create, so the emotion the engine begins with is not in the list.
  engine.on('change', ({ id, auto }) => entered.push(auto ? `${id} auto` : id));
}

beforeEach(() => {
  // The clock has to be faked before an engine is created, so that its frames and waiting times
  // obey the test.
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

afterEach(() => {
  // The last test creates no engine of its own, so this may reach one that is already destroyed;
  // destroy has to bear a second call.
  engine?.destroy();
  expect(document.body.childElementCount).toBe(0);
  // The shared clock stops with the frame that finds nobody.
  vi.advanceTimersToNextFrame();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('without activity it waits, then sleeps; activity begins the count anew', () => {
  start({ emotion: '10', idle: true });
  vi.advanceTimersByTime(59_000);
  engine.resetIdle();
  vi.advanceTimersByTime(59_000);
  expect(entered).toEqual([]);
  // The reset came 59 s ago, so the idle time now reaches 189 s, enough for standby and then
  // sleep.
  vi.advanceTimersByTime(130_000);
  expect(entered).toEqual(['02 auto', '00 auto']);
});

test('an idle emotion that does not exist is tried once, not on every frame', () => {
  start({ emotion: '10', idle: { standbyAfter: 1000, standbyId: 'gone', sleepAfter: 5000, sleepId: 'gone' } });
  vi.advanceTimersByTime(9000);
  // Each missing id falls back to 02 with one warning, once for standby and once for sleep.
  expect(entered).toEqual(['02 auto', '02 auto']);
  expect(console.warn).toHaveBeenCalledTimes(2);
});

// Each row holds the message, the ids entered, the texts heard and the result. Unreadable messages
// and those without a text id return false, while an unknown id returns true, though all of them
// fall back to 02. The id "constructor" is a name that plain objects inherit and must not pass for
// an emotion.
test.each([
  [{ emotionId: '30', tips: '正在思考' }, ['30'], ['正在思考'], true],
  ['{"emotionId":"30"}', ['30'], [], true],
  ['{', ['02'], ['AI 消息 JSON 解析失败，已回退待机'], false],
  ['null', ['02'], ['AI 消息缺少 emotionId 字段，已回退待机'], false],
  [{ emotionId: 30 }, ['02'], ['AI 消息缺少 emotionId 字段，已回退待机'], false],
  [{ emotionId: 'constructor' }, ['02'], ['未知表情 ID "constructor"，已回退待机'], true],
])('the message %o enters %o and says %o', (message, ids, texts, result) => {
  start({ emotion: '10' });
  // Tips and errors share one list, so a row also shows that nothing else was said.
  const said: string[] = [];
  engine.on('tips', ({ text }) => said.push(text)).on('error', (error) => said.push(error.message));
  expect(engine.handleAIMessage(message)).toBe(result);
  expect([entered, said]).toEqual([ids, texts]);
});

test('where the fallback is unknown too, the emotion stays', () => {
  start({ emotion: '10', fallbackId: 'gone' });
  expect(engine.setEmotion('99')).toBe(false);
  expect(engine.emotionId).toBe('10');
});

test('waking leads to idling, and a tour goes round until it is stopped', () => {
  start({ emotion: '10' });
  engine.setEmotion('01');
  vi.advanceTimersByTime(2200);
  expect(entered).toEqual(['01', '02 auto']);
  engine.startTour(['10', '13']);
  // Long enough for both stops and the return to the first; after stopTour, the 9000 ms that
  // follow add nothing.
  vi.advanceTimersByTime(5100);
  engine.stopTour();
  vi.advanceTimersByTime(9000);
  expect(entered.slice(2)).toEqual(['10 auto', '13 auto', '10 auto']);
});

test('emotions that lead to each other at once never hold up a frame', () => {
  // Each of the two settles into the other at time 0, which would go on without end inside one
  // frame.
  for (const [id, next] of ['ab', 'ba'].map((pair) => pair.split('') as [string, string]))
    FeelPals.config.register({ id, name: id, group: 'custom', sequence: { frames: [{ at: 0 }], settle: { next } } });
  start({ emotion: '10' });
  engine.setEmotion('a');
  vi.advanceTimersToNextFrame();
  // One entry by the user and five automatic ones: the chain is cut off after a limited number of
  // steps.
  expect(entered).toEqual(['a', 'b auto', 'a auto', 'b auto', 'a auto', 'b auto']);
});

/**
 * The last child of the SVG is the front particle layer. It holds the sleep letters too, so the
 * test counts those first and subtracts them.
 */
const particles = (): number => engine.ball.svg.lastElementChild!.childElementCount;

test('a running character celebrates, at most 56 pieces at a time, and cleans up; a still one does not', () => {
  start({ emotion: '33', autostart: false });
  expect(particles()).toBe(0);
  engine.destroy();
  start({ emotion: '10' });
  const letters = particles();
  engine.setEmotion('33');
  // 20 pieces; 10 clouds with their ripples, 5 sparks.
  expect(particles() - letters).toBe(45);
  engine.burst(50);
  // The 25 emitted nodes have a limit of their own. Of the confetti 20 pieces are still alive, so
  // only 36 of the 50 asked for are added.
  expect(particles() - letters).toBe(25 + 56);
  vi.advanceTimersByTime(4000);
  expect(particles()).toBe(letters);
});

test('a blink that is due leaves no half-shut eyes in a still picture', () => {
  start({ emotion: '02', autostart: false });
  // The eyes are found by their fill colour, and a blink would show up in their transforms.
  const eyes = (): (string | null)[] =>
    [...engine.ball.svg.querySelectorAll('[fill="#4A3525"]')].map((eye) => eye.getAttribute('transform'));
  engine.setEmotion('16');
  const first = eyes();
  engine.renderStatic();
  expect(eyes()).toEqual(first);
});

// Neither call may leave a node in the body, which afterEach checks. "toString" is inherited by
// plain objects and must not be taken for a registered character.
test('a page without the place, or without the character, is told so', () => {
  expect(() => FeelPals.create('#gone')).toThrow('FeelPals.create：找不到容器元素');
  expect(() => FeelPals.create(document.body, { character: 'toString' })).toThrow(/^FeelPals.create：未注册任何角色/);
});
