// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Mate } from '../../engine/page/api';
import type { hoverProbe, theaterProbe } from './probes';

/**
 * Holds one listener for each channel, so the page made for a new test takes over from the last
 * one.
 */
const heard = new Map<string, (...args: unknown[]) => void>();
const sent: string[] = [];
const stored: Record<string, unknown> = {};
// Hoisted above the imports, so that `lorwen.ipc` exists for any module that reaches for it while
// loading.
vi.hoisted(() => {
  Object.assign(globalThis, { lorwen: { ipc: {} } });
});
// Fills the same object instead of replacing it, as a module may already hold on to it.
Object.assign((globalThis as unknown as { lorwen: { ipc: object } }).lorwen.ipc, {
  on: (channel: string, listener: () => void) => void heard.set(channel, listener),
  send: (channel: string, detail?: { route: string }) =>
    void sent.push(detail ? `${channel} ${detail.route}` : channel),
  // Only the state of a 'float-move' is written down. Channels not named here get the default
  // behavior, which is declared further down and must exist before the first such call.
  invoke: async (channel: string, detail?: unknown) => {
    if (channel === 'store-read') return { number: 0, value: stored[detail as string] };
    if (channel === 'float-move') sent.push((detail as { state: string }).state);
    return channel === 'agent-is-running' ? { running: false, tasks: [] } : behavior;
  },
});

/**
 * Imported here and not at the top, so that the methods above are in place before the page's
 * modules run.
 */
const { modules } = await import('../../../shell/modules/page/modules');
const { readFloatBehavior } = await import('../shared/behavior');
const { FloatPage } = await import('./float-page');
const behavior = readFloatBehavior(null);

/** Writes down what the character shows. */
const shown: string[] = [];
let active = true;
/**
 * `setEmotion` also changes `emotionId`, because the character reads its present face back from
 * there, for instance to tell whether it sleeps.
 */
const mate = {
  emotionId: '02',
  setEmotion(id: string) {
    mate.emotionId = id;
    shown.push(id);
    return true;
  },
  antic: (name: string) => void shown.push(name),
  celebrate: () => void shown.push('celebration'),
  setActive: (on: boolean) => {
    active = on;
  },
  keepAlive: () => {},
  setGaze: (x: number) => void shown.push(`looks ${x}`),
  destroy: () => {},
} as unknown as Mate & { emotionId: string };

let pet: HTMLElement;
/**
 * A channel nobody listens to throws here, so a lost listener fails the test.
 */
const tell = (channel: string, ...args: unknown[]): void => heard.get(channel)!(...args);
const press = (type: string, x = 0): void => {
  const event = Object.assign(new Event(type, { bubbles: true }), { button: 0, buttons: 1, screenX: x, screenY: 0 });
  pet.dispatchEvent(event);
};
/**
 * Sends bare clicks without the pointer events before them; tests about pressing add those
 * themselves.
 */
const click = (times = 1): void => {
  for (let i = 0; i < times; i++) pet.click();
};
/** What happened since the last time. */
const news = (ms = 0): string[] => {
  // Empties both lists, so each expectation sees only what is new. Faces always precede messages,
  // whatever their true order in time.
  vi.advanceTimersByTime(ms);
  return [...shown.splice(0), ...sent.splice(0)];
};

// Noon lies outside the quiet hours, which a test of its own covers.
beforeEach(async () => {
  vi.useFakeTimers({ now: new Date('2026-07-06T12:00') });
  modules.LWHost = { create: () => mate } as unknown as typeof modules.LWHost;
  mate.emotionId = '02';
  pet = document.createElement('div');
  // jsdom has no pointer capture.
  pet.setPointerCapture = () => {};
  document.body.replaceChildren(pet);
  await new FloatPage(pet).start();
  // Drops what the start itself showed or sent.
  news();
});
afterEach(() => void vi.useRealTimers());

test('clicks: one pokes, two open the main window, three pat, five make it turn away', () => {
  click();
  expect(news(1400)).toEqual(['03', '02']);
  click(2);
  expect(news(2500)).toEqual(['celebration', '10', '02', 'show-main-window']);
  click(3);
  expect(news(3000)).toEqual(['10', 'pat', '02']);
  click(5);
  // No time has passed here: the third click pats at once and the fifth turns it away, without
  // waiting for the end of the row.
  expect(news()).toEqual(['10', 'pat', '21', 'shiver']);
  expect(pet.classList.contains('is-shaking')).toBe(true);
  news(5000);
  // Five seconds on, it won't turn away again, and the same five clicks are only a pat.
  click(5);
  expect(news(3000)).toEqual(['10', 'pat', '02']);
  // '00' is the sleeping face. The glare goes from '01' to '03' after 800 ms and back to sleep 900
  // ms later, well within the three seconds.
  mate.emotionId = '00';
  click();
  expect(news(3000)).toEqual(['01', '03', '00']);
});

test('carried about, it shows how it feels, and the click at the end is none', () => {
  press('pointerdown');
  expect(active).toBe(false);
  vi.advanceTimersByTime(600);
  // The press had stopped all motion; the face held up for being carried sets it going again for
  // 500 ms, so that it gets drawn.
  expect([active, news()]).toEqual([true, ['34', 'dragstart']]);
  vi.advanceTimersByTime(500);
  // The held face has had its time, and the character stands still although the press goes on.
  expect(active).toBe(false);
  press('pointerup');
  click();
  // There is no '03' among these: the click that ends the carrying doesn't poke.
  expect([active, news(1600)]).toEqual([true, ['12', '02', 'dragend']]);
  press('pointerdown');
  // Five pixels make it a drag, and the click is dropped; the four pixels further down still count
  // as a poke. Both send 'dragstart' and 'dragend'.
  press('pointermove', 5);
  press('pointerup');
  click();
  expect(news(1000)).toEqual(['dragstart', 'dragend']);
  press('pointerdown');
  press('pointermove', 4);
  press('pointerup');
  click();
  expect(news(300)).toEqual(['03', 'dragstart', 'dragend']);
});

test('a menu that opens during a press ends it', () => {
  // No 'pointerup' follows here, so the menu itself must end the drag, and it does so before
  // asking to be shown.
  press('pointerdown');
  press('contextmenu');
  expect([active, news(2000)]).toEqual([true, ['dragstart', 'dragend', 'float-show-menu']]);
});

test('treats come now and then, and during a quiet focus not at all', () => {
  tell('float-interact', 'candy');
  tell('float-interact', 'tickle');
  expect(news(2000)).toEqual(['98', '02']);
  // Two seconds after the first treat the next is still refused.
  tell('float-interact', 'candy');
  expect(news(30_000)).toEqual([]);
  tell('pet-behavior-event', { type: 'focus_start', payload: { minutes: 25 } });
  expect(pet.querySelector('.float-hat')).toBeTruthy();
  tell('float-interact', 'candy');
  click(3);
  expect(news(2000)).toEqual([]);
  // The focus goes on and only the setting changes. By now 34 seconds have passed since the first
  // treat, so the wait between treats no longer stands in the way.
  tell('float-settings-updated', { ...behavior, focusQuiet: false });
  tell('float-interact', 'candy');
  expect(news()).toEqual(['98']);
});

test('it shows what the agent does, and a click on its placard leads there', () => {
  tell('agent-progress', { type: 'tool_start' });
  tell('agent-progress', { type: 'tool_error', agentId: 'helper' });
  tell('agent-progress', { type: 'tool_complete', success: false });
  tell('agent-progress', { type: 'confirm_request' });
  // Four messages but three faces: one of them passes without a trace.
  expect(news()).toEqual(['32', '34', '35']);
  tell('agent-progress', { type: 'complete' });
  expect(pet.textContent).toBe('活儿干完啦\n去看看？');
  click();
  expect(news(1000)).toEqual(['celebration', '33', '35', 'float-jump agent']);
  tell('pet-behavior-event', { type: 'placard_task', payload: { count: 3 } });
  // After eight seconds the placard no longer takes the click, which is a plain poke again.
  vi.advanceTimersByTime(8000);
  click();
  expect(news(300)).toEqual(['35', '03']);
});

test('of several placards at once each is held up for its time', () => {
  for (const type of ['placard_task', 'placard_today', 'placard_birthday'])
    tell('pet-behavior-event', { type, payload: { count: 3 } });
  // Looks at 0, 8.5 and 17 seconds. A placard on its way out is still in the page beside its
  // successor, hence the `:not`.
  const told = [0, 8500, 8500].map((wait) => {
    vi.advanceTimersByTime(wait);
    return pet.querySelector('.float-placard:not(.is-leaving)')?.textContent;
  });
  expect(told).toEqual(['有3条任务\n逾期啦', '今天还有\n3件到期哦', '今天生日呀\n生日快乐！']);
  vi.advanceTimersByTime(8500);
  expect(pet.querySelector('.float-placard')).toBe(null);
  news();
});

test('a placard that comes while another makes room for the next leaves that its turn', () => {
  for (const type of ['placard_task', 'placard_today']) tell('pet-behavior-event', { type, payload: { count: 3 } });
  // Takes the first placard down early. The birthday arrives in the gap before the second is up,
  // and must not overtake it.
  click();
  tell('pet-behavior-event', { type: 'placard_birthday' });
  const told = [500, 8500].map((wait) => {
    vi.advanceTimersByTime(wait);
    return pet.querySelector('.float-placard:not(.is-leaving)')?.textContent;
  });
  expect(told).toEqual(['今天还有\n3件到期哦', '今天生日呀\n生日快乐！']);
  news(8500);
});

test('a clock that is put right makes it neither deaf nor dull', () => {
  const poke = (): string[] => {
    for (const type of ['pointerdown', 'pointerup']) press(type);
    click();
    return news(2000);
  };
  const before = poke();
  // Sets the wall clock back without running any timers. Reckoned by it, the time since the last
  // reaction would be about -28,800,000 ms, less than any rest, and the character would ignore
  // pokes for eight hours.
  vi.setSystemTime(Date.now() - 8 * 3_600_000);
  expect(poke()).toEqual(before);
});

test('it greets nobody while any task runs', () => {
  for (const taskId of ['one', 'other']) tell('agent-progress', { type: 'start', taskId });
  // One task has failed but the other still runs, so the pointer coming within 60 pixels gets a
  // look and no greeting.
  tell('agent-progress', { type: 'error', taskId: 'one' });
  tell('float-gaze', 0.1, 0, 60);
  tell('agent-progress', { type: 'error', taskId: 'other' });
  // The pointer has to go away first, so that its return counts as a new approach.
  tell('float-gaze', 1, 0, 600);
  tell('float-gaze', 0.1, 0, 60);
  expect(news()).toEqual(['30', '30', '34', 'looks 0.1', '34', 'looks 1', 'looks 0.1', '35']);
});

test('in quiet hours it holds nothing up, and greets nobody', () => {
  vi.setSystemTime(new Date('2026-07-06T23:00'));
  tell('agent-progress', { type: 'complete' });
  tell('float-gaze', 0.1, 0, 60);
  // By day 'complete' also brings '35' and a placard; here both are missing.
  expect(news()).toEqual(['celebration', '33', 'looks 0.1']);
  vi.setSystemTime(new Date('2026-07-07T08:00'));
  tell('float-gaze', 1, 0, 600);
  tell('float-gaze', 0.1, 0, 60);
  expect(news()).toEqual(['looks 1', 'looks 0.1', '10', 'greet']);
});

test('a task whose end it never heard of is forgotten when it is shown again', async () => {
  tell('agent-progress', { type: 'start', taskId: 'lost' });
  tell('float-visible', false);
  tell('float-visible', true);
  // Being shown again makes the page ask which tasks run, and the answer is none. The asynchronous
  // call lets that promise settle before the pointer comes.
  await vi.advanceTimersByTimeAsync(0);
  tell('float-gaze', 0.1, 0, 60);
  expect(news()).toEqual(['30', 'looks 0.1', '10', 'greet']);
});

test('its habits can be tried out without waiting for them', () => {
  const { __hover, __theater } = globalThis as unknown as {
    __hover: ReturnType<typeof hoverProbe>;
    __theater: ReturnType<typeof theaterProbe>;
  };
  // Gives the theater a clock of its own at six in the morning, while the system time stays at
  // noon.
  __theater.setNow(() => new Date('2026-07-06T06:00').getTime());
  __theater.forceTick();
  expect([__theater.bucketNow(), news(2500)]).toEqual(['morning', ['01', '02']]);
  __theater.forceNext();
  __theater.forceTick();
  const [scene] = news(2000);
  expect(__theater.buckets().morning.map(([face]) => face as string)).toContain(scene);
  // Evaluated from left to right, so the count is read after the first `forcePlay`. A null means
  // that no scene was played.
  expect([__theater.forcePlay('focus') === scene, __theater.hourCount(), __theater.forcePlay('night')]).toEqual([
    false,
    2,
    null,
  ]);

  // A standing clock gives both looks the same time, which can then be expected exactly in
  // `lastApproachAt`.
  __hover.setNow(() => 5_000_000);
  tell('float-gaze', 0.1, 0, 60);
  tell('float-gaze', 0.2, 0, 120);
  // From 60 to 120 pixels is one stretch in one direction: one leg, no reversal.
  expect(__hover.analyze()).toEqual({ legs: 1, rev: 0 });
  expect(__hover.state()).toMatchObject({ near: true, lastApproachAt: 5_000_000 });
  __hover.reset();
  expect([__hover.state().near, __hover.analyze().legs]).toEqual([false, 0]);
});

test('hidden, it rests: neither motion nor scenes', () => {
  tell('float-visible', false);
  // A whole hour, long enough for scenes to come if being hidden didn't hold them back.
  expect([active, news(3_600_000)]).toEqual([false, []]);
  tell('float-visible', true);
  expect(active).toBe(true);
  // Asks only that something happened in the hour, not which scenes or how many.
  expect(news(3_600_000).length).toBeGreaterThan(0);
});
