/*
 * Runs the motion core on simulated time, without a document or real timers. Each test builds a
 * core with a seeded generator, lets time pass in small frames, and reads its state, its pose or
 * the events it has sent. The order of those events is part of what is checked, since listeners
 * read the core while it is changing.
 */
import { expect, test } from 'vitest';
import { rng } from '../../../base/data/shared/random';
import { ANTICS } from './antics';
import { type CoreOptions, MotionCore, type Pose } from './motion-core';

/**
 * Must stay at or below 0.05, the longest frame that step counts in full; with longer ones the
 * simulated clock would lag behind the seconds asked for.
 */
const FRAME = 0.02;

/**
 * A test empties heard in place by setting its length to 0, because the listeners keep writing to
 * this same array.
 */
function create(options: CoreOptions = {}): { core: MotionCore; heard: string[] } {
  const core = new MotionCore({ rng: rng(1), ...options });
  const heard: string[] = [];
  core.on('state', ({ from, to, emotion }) => heard.push(`${from}>${to} ${emotion}`));
  core.on('emotion', ({ from, to, internal }) => heard.push(`${from}>${to}${internal ? ' by itself' : ''}`));
  return { core, heard };
}

/** Lets wall-clock time pass; gives the last pose. */
function pass(core: MotionCore, seconds: number, watch?: (pose: Pose) => void): Pose {
  let pose = core.pose();
  for (let i = 0; i < Math.round(seconds / FRAME); i++) {
    pose = core.step(FRAME);
    watch?.(pose);
  }
  return pose;
}

test('left alone it stands by, gets drowsy and falls asleep; a touch brings everything back', () => {
  const { core, heard } = create();
  // The sums are 44.9, 45.1, 70.1 and 105.1 s, around the default thresholds of 45, 45 + 25 = 70
  // and 70 + 35 = 105.
  const states = [44.9, 0.2, 25, 35].map((seconds) => {
    pass(core, seconds);
    return core.idle.state;
  });
  expect(states).toEqual(['awake', 'standby', 'drowsy', 'sleep']);
  expect(heard).toEqual(['awake>standby calm', 'standby>drowsy calm', 'drowsy>sleep calm', 'calm>sleepy by itself']);
  heard.length = 0;
  core.keepAlive();
  // The state event comes first and still names the sleepy face; the chosen one returns after it.
  expect(heard).toEqual(['sleep>awake sleepy', 'sleepy>calm by itself']);
});

test('a slower clock slows every threshold', () => {
  const { core } = create({ speed: 0.5 });
  // 89 s at half speed are 44.5 on the core's clock, just short of 45; two more make 45.5.
  pass(core, 89);
  expect(core.idle.state).toBe('awake');
  pass(core, 2);
  expect(core.idle.state).toBe('standby');
});

test('forced sleep passes the states between, also for a character that never sleeps by itself', () => {
  const { core, heard } = create({ idle: { sleepAfter: Number.POSITIVE_INFINITY } });
  pass(core, 600);
  expect(core.idle.state).toBe('drowsy');
  heard.length = 0;
  // Works with an endless threshold because the last interaction is moved back by the same
  // infinity, and infinity >= infinity holds.
  core.forceIdle('sleep');
  expect(heard).toEqual([
    'drowsy>awake calm',
    'awake>standby calm',
    'standby>drowsy calm',
    'drowsy>sleep calm',
    'calm>sleepy by itself',
  ]);
});

test('an emotion from outside wakes first; unknown and shown ones change nothing', () => {
  const { core, heard } = create();
  core.forceIdle('sleep');
  heard.length = 0;
  expect([core.setEmotion('constructor'), core.setEmotion('sleepy'), core.setEmotion('sad')]).toEqual([
    false,
    false,
    true,
  ]);
  // Here the state event already names sad: setEmotion stores the new face before it wakes the
  // core, so waking has no face of its own to bring back.
  expect(heard).toEqual(['sleep>awake sad', 'sleepy>sad']);
});

test.each(Object.keys(ANTICS))('%s moves the body and ends at rest', (name) => {
  const { core } = create();
  expect(core.startAntic(name)).toBe(true);
  const rest = create().core.pose().root;
  let moved = 0;
  // The antic starts at time 0, so endAt is also its length.
  pass(core, core.idle.antic!.endAt + 0.1, ({ root, eyes }) => {
    moved = Math.max(moved, Math.abs(root.rot), Math.abs(root.dy), Math.abs(eyes.yaw));
  });
  const end = pass(core, 0.3);
  expect(moved).toBeGreaterThan(0.15);
  expect(core.idle.antic).toBeNull();
  // Breathing never stops, hence the loose comparison: 0 digits allow a difference below 0.5.
  for (const key of ['sx', 'sy', 'rot', 'dy'] as const) expect(end.root[key]).toBeCloseTo(rest[key], 0);
});

test('activity spares a running antic, an interaction ends it', () => {
  const { core } = create();
  core.startAntic('tilt', -1);
  // The sign -1 mirrors the tilt, so the angle must be negative.
  expect(pass(core, 0.6).root.rot).toBeLessThan(-3);
  core.keepAlive();
  expect(core.idle.antic?.name).toBe('tilt');
  core.wake();
  expect(core.idle.antic).toBeNull();
});

test('who asked for less motion sees it breathe and blink, but neither hop nor play by itself', () => {
  const { core } = create();
  // Set before the poke, whose hop then runs its time without moving the springs.
  core.still = true;
  let [swing, shut] = [0, 1];
  const watch = ({ root, eyes }: Pose): void => {
    swing = Math.max(swing, Math.abs(root.dy), Math.abs(root.rot));
    shut = Math.min(shut, eyes.sy);
  };
  core.poke();
  // 40 s go past the first antic due at 8 s but stay short of standby at 45.
  pass(core, 40, watch);
  expect(swing).toBeGreaterThan(0.1);
  // The lower bound proves that breathing goes on, the upper one that no hop got through.
  expect(swing).toBeLessThan(0.5);
  expect(shut).toBeLessThan(0.3);
  expect(core.idle.antic).toBeNull();
});

test('plain eyes blink, drawn ones never do', () => {
  const lowest = (emotion: string): number => {
    const { core } = create({ emotion });
    let open = 1;
    // The first blink is due between 1.2 and 4.2 s, so 12 s are sure to hold one.
    pass(core, 12, ({ eyes }) => {
      open = Math.min(open, eyes.sy);
    });
    return open;
  };
  expect(['calm', 'wronged', 'happy', 'sleepy', 'star'].map((id) => lowest(id) < 0.3)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

test('a change of eye form shuts the eyes, swaps once behind them, and opens them again', () => {
  const { core } = create();
  const log: string[] = [];
  core.on('swap', ({ to }) => log.push(`${to} at ${core.time.toFixed(2)}, eyes ${core.transition?.kind}`));
  core.on('transEnd', () => log.push(`end at ${core.time.toFixed(2)}`));
  core.setEmotion('happy');
  core.startTransition('form');
  const open = [0.1, 0.24].map((seconds) => pass(core, seconds).eyes.sy);
  // The eyes count as shut from 0.09 s, and the first frame past that is at 0.10. The swap is sent
  // while the transition is still set, the end only after it is cleared.
  expect(log).toEqual(['happy at 0.10, eyes form', 'end at 0.34']);
  expect(open[0]).toBeCloseTo(0.07);
  expect(open[1]).toBeCloseTo(1);
});

test('eyes follow what is shown to them, wander when nothing is, and rest in emotions that look at nothing', () => {
  const { core } = create();
  // 5 is clamped to 1, so the second call asks for the target already held and is refused.
  expect([core.setGaze(5, 0), core.setGaze(1, 0)]).toEqual([true, false]);
  expect(pass(core, 1).eyes.dx).toBeCloseTo(3.2, 1);
  // After 4 s without a new target the eyes wander, at most 0.35 + 0.18 = 0.53 from the middle, or
  // 1.7 units. The 6 s so far also stay short of the first antic, which could turn the head and
  // shift dx.
  expect(pass(core, 5).eyes.dx).toBeLessThan(2);
  core.setEmotion('sleepy');
  expect(core.setGaze(-1, 0)).toBe(false);
  expect(pass(core, 1.5).eyes.dx).toBeCloseTo(0, 1);
});
