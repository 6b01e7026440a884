/*
 * Plays the end of the application on a fake host and reads from one `order` list what happened
 * and in which sequence. A quit request goes to the listener that `onQuitRequest` has added; it
 * holds the request back, and later calls `quit` again by itself. Fake timers let the three-second
 * limit pass at once. The last test borrows the same context for `runSteps`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deferred } from '../../../../testing/deferred';
import { Listeners } from '../../../base/data/shared/listeners';
import type { Preventable } from '../../host/main/host';
import { Lifecycle, type MainContext } from './context';
import { onQuitRequest } from './quit';
import { runSteps } from './steps';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** An application that writes down what its end consists of. */
function running() {
  const order: string[] = [];
  const requests = new Listeners<[Preventable]>();
  const events = { 'will-quit': new Listeners<[]>(), 'session-end': new Listeners<[]>() };
  // Listeners run within `emit`, so `prevented` is settled when it returns. A request that nobody
  // holds back closes the windows and then emits `will-quit`, which causes the last flush.
  const quit = (): unknown => {
    let prevented = false;
    requests.emit({
      preventDefault: () => {
        prevented = true;
      },
    });
    if (prevented) return 'put off';
    order.push('windows closed');
    events['will-quit'].emit();
    return order.push('gone');
  };
  const context = {
    host: {
      app: {
        quit,
        onBeforeQuit: requests.add.bind(requests),
        on: (event: keyof typeof events, listen: () => void) => events[event].add(listen),
      },
    },
    store: { flush: () => order.push('data written') },
    log: { warn: vi.fn(), error: vi.fn() },
    life: new Lifecycle(),
  } as unknown as MainContext;
  onQuitRequest(context);
  return { ...context, order, quit, endSession: () => events['session-end'].emit() };
}

test('quitting writes the data first, waits for what runs, and ignores impatience', async () => {
  const { life, order, quit } = running();
  const last = deferred();
  life.onEnd.push(
    () => {
      // `endTogether` catches this for each stopper by itself, so the one after it is still waited
      // for.
      throw new Error('one that fails holds up nothing');
    },
    () => last.promise,
  );
  quit();
  // The second request is held back as well, but finds the end begun and flushes nothing. That is
  // why `data written` stands only once in the list below.
  quit();
  await vi.advanceTimersByTimeAsync(100);
  expect(order).toEqual(['data written']);
  last.resolve();
  await vi.advanceTimersByTimeAsync(0);
  // Pages save once more while their windows close.
  expect(order).toEqual(['data written', 'windows closed', 'data written', 'gone']);
});

// Both halves use a stopper that never settles. The first is let go by the timer at 3000 ms, not
// at 2999. In the second, `updating` makes `finish` wait for a single turn of the event loop
// instead of the stoppers.
test('what hangs gets three seconds, and none when an installer waits', async () => {
  const hanging = running();
  hanging.life.onQuit.push(() => new Promise(() => {}));
  hanging.quit();
  await vi.advanceTimersByTimeAsync(2999);
  expect(hanging.order).not.toContain('gone');
  await vi.advanceTimersByTimeAsync(1);
  expect(hanging.order).toContain('gone');

  const updating = running();
  updating.life.updating = true;
  updating.life.onQuit.push(() => new Promise(() => {}));
  updating.quit();
  await vi.advanceTimersByTimeAsync(0);
  expect(updating.order).toEqual(['data written', 'windows closed', 'data written', 'gone']);
});

test('when the system ends the session, what waits is written at once and nothing is put off', () => {
  const { life, order, quit, endSession } = running();
  life.onQuit.push(() => new Promise(() => {}));
  expect(quit()).toBe('put off');
  endSession();
  // No time has been advanced here: the first entry comes from the request that was put off, the
  // second from `session-end` itself.
  expect(order).toEqual(['data written', 'data written']);
  // The stopper still hangs, yet this request passes, because `preventDefault` is no longer called
  // once the session ends.
  quit();
  expect(order).toContain('gone');
});

test('a step that fails costs its own feature and nothing else', () => {
  const context = running();
  const run = vi.fn();
  const fail = (): void => {
    throw new Error('disk full');
  };
  runSteps(context, [
    { name: '内置曲目', run: fail },
    { name: '数据存储', run },
  ]);
  expect(run).toHaveBeenCalledWith(context);
  expect(context.log.error).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('「内置曲目」'), expect.any(Error));
});
