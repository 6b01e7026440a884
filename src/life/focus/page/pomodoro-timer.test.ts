// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { disk } from '../../../shell/store/page/test-disk';
import * as pomodoro from './pomodoro-timer';
import { beginRest } from './rest';

/**
 * Faking the timers also fakes Date, so the tests decide both when ticks fire and what time the
 * timer reads.
 */
const MINUTE = 60_000;
let sent: string[];

beforeEach(() => {
  vi.useFakeTimers();
  vi.setSystemTime(new Date('2025-03-10T09:00:00'));
  vi.spyOn(console, 'warn').mockReturnValue(); // there is no audio here
  sent = [];
  // Each event becomes one string of its type and its payload values, as in 'focus_start 25', so
  // that a single toEqual checks kind, value and order together.
  modules.PetBus = { emit: (type, payload) => sent.push(`${type} ${Object.values(payload ?? {})}`), on: () => {} };
});
afterEach(() => {
  // The round lives at module level and would run on into the next test. It is stopped while the
  // fake clock is still in place, because its interval belongs to that clock.
  pomodoro.stop(false);
  void Store.invalidate('pomodoroHistory');
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a round that ends while the computer sleeps finishes at the first tick afterwards', async () => {
  pomodoro.start(25);
  vi.advanceTimersByTime(10 * MINUTE);
  expect(pomodoro.timer.remaining).toBe(15 * 60);
  // Moves the clock without firing a tick, as sleep does. The tick one second later finds the end
  // long past, clamps what is left to 0 and records 12:00:01 as the end.
  vi.setSystemTime(new Date('2025-03-10T12:00:00'));
  await keeping(() => vi.advanceTimersByTime(1000)).kept;
  // The first entry comes from start, which ends whatever went before, even when nothing was
  // running.
  expect(sent).toEqual(['focus_end false', 'focus_start 25', 'focus_end true', 'pomodoro_done 25']);
  expect(Store.load('pomodoroHistory')).toMatchObject([{ minutes: 25, endedAt: Date.parse('2025-03-10T12:00:01') }]);
});

test('a round goes on after a restart; one that has ended meanwhile counts for its own time', async () => {
  pomodoro.start(25);
  vi.advanceTimersByTime(5 * MINUTE);
  // Written once, when the round began. Ticks don't update it, so what is left after a restart
  // must come from the stored end, 09:25: at 09:15 that gives 10 minutes.
  const left = localStorage.getItem('pomodoroRound')!;
  const restartAt = (time: string): void => {
    pomodoro.stop(false);
    localStorage.setItem('pomodoroRound', left);
    vi.setSystemTime(new Date(`2025-03-10T${time}`));
    pomodoro.goOn();
  };
  restartAt('09:15:00');
  expect([pomodoro.timer.running, pomodoro.timer.remaining]).toEqual([true, 10 * 60]);
  await keeping(() => restartAt('18:00:00')).kept;
  expect(Store.load('pomodoroHistory')).toMatchObject([{ minutes: 25, endedAt: Date.parse('2025-03-10T09:25:00') }]);
  // Finishing removed the stored round, so going on again finds nothing and adds no second record.
  pomodoro.goOn();
  expect([pomodoro.timer.running, Store.load('pomodoroHistory')?.length]).toEqual([false, 1]);
});

test('a round that could not be recorded is not celebrated', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const finished = vi.fn();
  const stop = pomodoro.onRoundFinished.add(finished);
  disk.refused.add('pomodoroHistory');
  expect(await keeping(() => pomodoro.stop(true)).kept).toBe(false);
  // The end itself is told before the record is tried; the listeners and pomodoro_done wait until
  // it is kept.
  expect([sent, finished.mock.calls]).toEqual([['focus_end true'], []]);
  disk.refused.clear();
  await keeping(() => pomodoro.stop(true)).kept;
  expect(finished).toHaveBeenCalledOnce();
  stop();
});

test('a pause keeps what is left, and a replaced round leaves no record', () => {
  pomodoro.start(15);
  // The 900 ms fall between two ticks. The pause keeps the 600 seconds of the last tick, so the
  // resumed round has exactly 10 minutes again.
  vi.advanceTimersByTime(5 * MINUTE + 900);
  pomodoro.pause();
  vi.advanceTimersByTime(30 * MINUTE);
  pomodoro.resume();
  expect(pomodoro.timer.endTime - Date.now()).toBe(10 * MINUTE);
  expect(sent.slice(-2)).toEqual(['focus_end false', 'focus_start 10']);
  pomodoro.start(45);
  expect(Store.load('pomodoroHistory')).toBeUndefined();
});

test('the oldest round makes room for the newest, wherever the phone has put its own', () => {
  // Ends run from 1000 down to 801, and the first 199 rounds are taken, so '198' is the oldest.
  // The phone's round is newer than these but stands last; a cut without sorting first would drop
  // it instead.
  const rounds = Array.from({ length: 200 }, (_, place) => ({ id: `${place}`, minutes: 25, endedAt: 1000 - place }));
  const fromPhone = { id: 'phone', minutes: 25, endedAt: 5000 };
  void Store.save('pomodoroHistory', [...rounds.slice(0, 199), fromPhone]);
  pomodoro.stop(true);
  const ids = Store.load('pomodoroHistory')?.map(({ id }) => id) ?? [];
  expect([ids.length, ids[1], ids.includes('198')]).toEqual([200, 'phone', false]);
});

test('the ends of a round and of a rest are told once each to whoever is elsewhere', async () => {
  const told: string[] = [];
  class Notice {
    static permission = 'granted';
    constructor(title: string) {
      told.push(title);
    }
  }
  vi.stubGlobal('Notification', Notice);
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  pomodoro.start(25);
  // One minute more than the round needs, so that a second notice would show. The async form also
  // lets pending promises settle between timers.
  await vi.advanceTimersByTimeAsync(26 * MINUTE);
  beginRest(25);
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  // Restoring the mocks in afterEach does not bring back stubbed globals.
  vi.unstubAllGlobals();
  expect(told).toEqual(['这一轮专注结束了', '休息好了，随时再来一轮']);
});

test('a paused round is given up by choosing another length', () => {
  pomodoro.start(25);
  vi.advanceTimersByTime(5 * MINUTE);
  pomodoro.pause();
  pomodoro.choose(45);
  // Choosing has removed the stored pause; otherwise this would bring back the 20 minutes left of
  // the first round.
  pomodoro.goOn();
  expect([pomodoro.timer.running, pomodoro.timer.remaining]).toEqual([false, 45 * 60]);
});
