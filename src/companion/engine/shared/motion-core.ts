import type { Random } from '../../../base/data/shared/ids';
import { Listeners } from '../../../base/data/shared/listeners';
import { clamp } from '../../../base/data/shared/numbers';
import { ownValue } from '../../../base/data/shared/objects';
import { between } from '../../../base/data/shared/random';
import { ANTIC_GAZE, ANTIC_PIVOT, ANTICS, type Keyframe } from './antics';
import { Blinks } from './blinks';
import { EMOTIONS } from './emotions';
import { Gaze } from './gaze';
import { blinkable, profileOf } from './motion-profiles';
import { Springs } from './springs';

type IdleState = 'awake' | 'standby' | 'drowsy' | 'sleep';

/** Seconds from one idle state to the next. */
export interface IdleTimes {
  standbyAfter: number;
  drowsyAfter: number;
  sleepAfter: number;
}

/** "scalar" blends two faces, "form" swaps them behind shut eyes, "fade" changes the mouth alone. */
export type TransitionKind = 'scalar' | 'form' | 'fade';

interface CoreEvents {
  state: { from: IdleState; to: IdleState; emotion: string };
  /** `internal`: put on by sleep, waking or an antic, not chosen from outside. */
  emotion: { from: string; to: string; internal: boolean };
  /** The eyes are shut: the time to change their form. */
  swap: { to: string };
  transEnd: { kind: TransitionKind };
  antic: { name: string; sign: number | null };
}

export interface CoreOptions {
  emotion?: string;
  idle?: Partial<IdleTimes>;
  speed?: number;
  rng?: Random;
}

/** Where everything stands in one moment; see the pose applier. Angles in degrees, lengths in drawing units. */
export interface Pose {
  root: { px: number; py: number; sx: number; sy: number; rot: number; dy: number };
  eyes: { sy: number; dx: number; dy: number; yaw: number };
  pupils: { dx: number; dy: number };
  mouth: { dx: number; dy: number };
  acc: { dy: number };
}

interface RunningAntic {
  name: string;
  events: Keyframe[];
  i: number;
  endAt: number;
  pivot: [number, number] | null;
  gaze: { at: number; x: number; y: number }[];
  gi: number;
}

/** Seconds. In a "form" transition the eyes are shut from `closeAt` to `holdAt` and open again at `formEnd`. */
const TRANS = { scalarDur: 0.42, fadeDur: 0.3, closeAt: 0.09, holdAt: 0.13, formEnd: 0.34 };

const DURATIONS: Record<TransitionKind, number> = {
  scalar: TRANS.scalarDur,
  fade: TRANS.fadeDur,
  form: TRANS.formEnd,
};

const SHUT = 0.07;
/** The springs settle after an antic's last keyframe. */
const SETTLE = 0.6;

/** Breathing by idle state: factors of amplitude and period. */
const IDLE_BREATH: Record<IdleState, [amp: number, period: number]> = {
  awake: [1, 1],
  standby: [0.85, 1.1],
  drowsy: [0.8, 1.25],
  sleep: [1, 1.45],
};

export function smoothstep(a: number, b: number, x: number): number {
  const k = clamp((x - a) / (b - a), 0, 1);
  return k * k * (3 - 2 * k);
}

/**
 * The living part of a character without a document: breathing, blinking, gaze, the way into sleep, antics and the
 * clock of emotion changes. All times are seconds of its own clock, which stands still while nobody steps it.
 */
export class MotionCore {
  time = 0;
  speed: number;
  /** Nothing but breathing, blinking and looking: for people who asked for less motion. */
  still = false;
  /** How far the accessory floats up and down. */
  accBob = 0;
  emotionId: string;
  /** Chosen from outside; sleep and antics wear other faces, waking brings this one back. */
  userEmotionId: string;
  readonly idle: IdleTimes & {
    state: IdleState;
    lastInteract: number;
    nextAnticAt: number;
    antic: RunningAntic | null;
  };
  transition: { kind: TransitionKind; t0: number; swapped: boolean } | null = null;

  private readonly rng: Random;
  private readonly gaze = new Gaze();
  private readonly blinks = new Blinks();
  private readonly springs = new Springs();
  private breathPhase = 0;
  private nextBlinkAt: number;
  private listeners = noListeners();

  constructor({ emotion, idle, speed = 1, rng = Math.random }: CoreOptions = {}) {
    this.emotionId = ownValue(EMOTIONS, emotion)?.id ?? 'calm';
    this.userEmotionId = this.emotionId;
    this.speed = speed;
    this.rng = rng;
    this.idle = {
      standbyAfter: idle?.standbyAfter ?? 45,
      drowsyAfter: idle?.drowsyAfter ?? 25,
      sleepAfter: idle?.sleepAfter ?? 35,
      state: 'awake',
      lastInteract: 0,
      nextAnticAt: 8,
      antic: null,
    };
    this.nextBlinkAt = 1.2 + 3 * rng();
  }

  on<Name extends keyof CoreEvents>(name: Name, listener: (event: CoreEvents[Name]) => void): void {
    this.listeners[name].add(listener as never);
  }

  private emit<Name extends keyof CoreEvents>(name: Name, event: CoreEvents[Name]): void {
    (this.listeners[name] as Listeners<[CoreEvents[Name]]>).emit(event);
  }

  /** Nobody hears anything any more. */
  silence(): void {
    this.listeners = noListeners();
  }

  /** `dt` in seconds of wall-clock time; a stalled frame counts as 0.05. */
  step(dt: number): Pose {
    const step = clamp(dt, 0, 0.05) * this.speed;
    this.time += step;
    this.advanceIdle();
    this.advanceAntic();
    this.springs.advance(step);
    this.breathPhase += (step * 2 * Math.PI) / this.breathParams().period;
    this.advanceBlink();
    this.gaze.advance(step, this.time, profileOf(this.emotionId).gaze);
    const pose = this.pose();
    this.applyTransition(pose);
    return pose;
  }

  // Idle chain: awake, standby, drowsy, sleep. It only sinks by itself; only an interaction lifts it.

  private advanceIdle(): void {
    const { idle } = this;
    const since = this.time - idle.lastInteract;
    const drowsyAt = idle.standbyAfter + idle.drowsyAfter;
    if (idle.state === 'awake' && since >= idle.standbyAfter) this.enter('standby');
    else if (idle.state === 'standby' && since >= drowsyAt) this.enter('drowsy');
    else if (idle.state === 'drowsy' && since >= drowsyAt + idle.sleepAfter) {
      this.enter('sleep');
      this.setEmotion('sleepy', true);
    }
    const playful = (idle.state === 'awake' || idle.state === 'standby') && profileOf(this.emotionId).antic;
    if (playful && !this.still && !idle.antic && this.time >= idle.nextAnticAt) {
      this.rollAntic();
      idle.nextAnticAt = this.time + between(this.rng, 9, 18);
    }
  }

  private enter(to: IdleState): void {
    const from = this.idle.state;
    this.idle.state = to;
    this.emit('state', { from, to, emotion: this.emotionId });
  }

  /** An interaction: awake, with the chosen emotion, and no antic. */
  wake(): void {
    const { idle } = this;
    idle.antic = null;
    this.springs.aim({});
    if (idle.state !== 'awake') this.enter('awake');
    idle.lastInteract = this.time;
    idle.nextAnticAt = this.time + 8;
    const from = this.emotionId;
    if (from === this.userEmotionId) return;
    this.emotionId = this.userEmotionId;
    this.blinkOver();
    this.emit('emotion', { from, to: this.emotionId, internal: true });
  }

  /** For signals that come many times a second: it leaves a running antic alone. */
  keepAlive(): void {
    if (this.idle.antic) this.idle.lastInteract = this.time;
    else this.wake();
  }

  /** Goes there at once, through the states between. */
  forceIdle(state: IdleState): void {
    const { standbyAfter, drowsyAfter, sleepAfter } = this.idle;
    if (this.idle.state !== 'awake' || state === 'awake') this.wake();
    if (state === 'awake') return;
    const drowsyAt = standbyAfter + drowsyAfter;
    const reachedAfter = { standby: standbyAfter, drowsy: drowsyAt, sleep: drowsyAt + sleepAfter };
    this.idle.lastInteract = this.time - reachedAfter[state] - 0.1;
    for (let i = 0; i < 3 && this.idle.state !== state; i++) this.advanceIdle();
  }

  poke(): void {
    this.wake();
    this.blinkNow(true);
    this.startAntic('hop');
  }

  // Emotion

  /** False when it is unknown or shown already; one that an antic has put on then stays after it. */
  setEmotion(id: string, internal = false): boolean {
    if (!Object.hasOwn(EMOTIONS, id)) return false;
    if (!internal) this.userEmotionId = id;
    if (id === this.emotionId) return false;
    const from = this.emotionId;
    this.emotionId = id;
    if (!internal) this.wake();
    this.blinkOver();
    this.planBlink();
    this.emit('emotion', { from, to: id, internal });
    return true;
  }

  /** Shut eyes mask the change of face. */
  private blinkOver(): void {
    this.blinks.clear();
    if (blinkable(this.emotionId)) this.blinkNow(true);
  }

  /** The clock of a change that the controller draws. */
  startTransition(kind: TransitionKind): void {
    this.transition = { kind, t0: this.time, swapped: false };
  }

  /** How much of the running transition is over, 0 to 1. */
  transitionShare(): number {
    const { transition } = this;
    return transition ? clamp((this.time - transition.t0) / DURATIONS[transition.kind], 0, 1) : 1;
  }

  private applyTransition(pose: Pose): void {
    const { transition } = this;
    if (!transition) return;
    const elapsed = this.time - transition.t0;
    if (transition.kind === 'form') {
      pose.eyes.sy = formEnvelope(elapsed);
      if (elapsed >= TRANS.closeAt && !transition.swapped) {
        transition.swapped = true;
        this.emit('swap', { to: this.emotionId });
      }
    }
    if (elapsed >= DURATIONS[transition.kind] && this.transition === transition) {
      this.transition = null;
      this.emit('transEnd', { kind: transition.kind });
    }
  }

  // Blinking and looking

  blinkNow(force = false): boolean {
    if (!force && !blinkable(this.emotionId)) return false;
    this.blinks.add(this.time, this.rng);
    return true;
  }

  private advanceBlink(): void {
    if (this.time < this.nextBlinkAt) return;
    this.blinkNow();
    this.planBlink();
  }

  private planBlink(): void {
    const range = profileOf(this.emotionId).blink;
    this.nextBlinkAt = this.time + (range ? between(this.rng, ...range) / 1000 : 1);
  }

  /** -1 to 1 from the middle; false when the eyes stay where they are. */
  setGaze(nx: number, ny: number): boolean {
    return profileOf(this.emotionId).gaze && this.gaze.look(nx, ny, this.time);
  }

  // Antics

  /** False for a name that the catalogue lacks. `sign` mirrors a tilt. */
  startAntic(name: string, sign?: number | null): boolean {
    const frames = ownValue(ANTICS, name);
    if (!frames) return false;
    const start = this.time;
    const events = frames.map(({ at, ch }) => ({
      at: start + at,
      ch: sign != null && ch.tilt !== undefined ? { ...ch, tilt: ch.tilt * sign } : ch,
    }));
    this.idle.antic = {
      name,
      events,
      i: 0,
      endAt: events.at(-1)!.at + SETTLE,
      pivot: ANTIC_PIVOT[name] ?? null,
      gaze: (ANTIC_GAZE[name] ?? []).map((point) => ({ ...point, at: start + point.at })),
      gi: 0,
    };
    this.emit('antic', { name, sign: sign ?? null });
    return true;
  }

  private rollAntic(): void {
    const roll = this.rng();
    if (roll < 0.3) this.startAntic('nod');
    else if (roll < 0.55) this.startAntic('tilt', this.rng() < 0.5 ? -1 : 1);
    else if (roll < 0.8) this.startAntic('think');
    else this.startAntic('hop');
  }

  private advanceAntic(): void {
    const { antic } = this.idle;
    if (!antic) return;
    for (; antic.events[antic.i] && antic.events[antic.i]!.at <= this.time; antic.i++)
      if (!this.still) this.springs.aim(antic.events[antic.i]!.ch);
    for (; antic.gaze[antic.gi] && antic.gaze[antic.gi]!.at <= this.time; antic.gi++)
      this.setGaze(antic.gaze[antic.gi]!.x, antic.gaze[antic.gi]!.y);
    if (this.time < antic.endAt) return;
    this.idle.antic = null;
    this.springs.aim({});
  }

  // Pose

  private breathParams(): { amp: number; period: number } {
    const { amp, period } = profileOf(this.emotionId);
    const [ampFactor, periodFactor] = IDLE_BREATH[this.idle.state];
    return {
      amp: this.idle.state === 'sleep' ? Math.min(amp, 0.007) : amp * ampFactor,
      period: period * periodFactor,
    };
  }

  pose(): Pose {
    const { amp } = this.breathParams();
    const breath = amp * Math.sin(this.breathPhase);
    const lookX = 3.2 * this.gaze.cur.x;
    const lookY = 2.2 * this.gaze.cur.y;
    const yaw = this.springs.at('yaw');
    const pitch = this.springs.at('pitch');
    const [px, py] = this.idle.antic?.pivot ?? [120, 120];
    return {
      root: {
        px,
        py,
        sx: (1 + 0.7 * breath) * this.springs.at('squashX') * (1 - 0.12 * Math.abs(yaw)),
        sy: (1 + breath) * this.springs.at('squashY') * (1 - 0.06 * pitch),
        rot: this.springs.at('tilt'),
        dy: -38 * breath + this.springs.at('y') + 1.2 * pitch,
      },
      eyes: {
        sy: blinkable(this.emotionId) ? this.blinks.openAt(this.time) : 1,
        dx: lookX + 7 * yaw,
        dy: lookY + 8 * pitch,
        yaw,
      },
      pupils: { dx: 0.6 * lookX + 1.6 * yaw, dy: 0.6 * lookY + 2 * pitch },
      mouth: { dx: 0.35 * lookX + 5 * yaw, dy: 0.35 * lookY + 5.6 * pitch },
      acc: { dy: this.accBob * Math.sin(0.9 * this.time) },
    };
  }
}

const noListeners = (): { [Name in keyof CoreEvents]: Listeners<[CoreEvents[Name]]> } => ({
  state: new Listeners(),
  emotion: new Listeners(),
  swap: new Listeners(),
  transEnd: new Listeners(),
  antic: new Listeners(),
});

/** How open the eyes are while their form changes. */
function formEnvelope(elapsed: number): number {
  if (elapsed < TRANS.closeAt) return 1 - (1 - SHUT) * smoothstep(0, TRANS.closeAt, elapsed);
  if (elapsed < TRANS.holdAt) return SHUT;
  return SHUT + (1 - SHUT) * smoothstep(TRANS.holdAt, TRANS.formEnd, elapsed);
}
