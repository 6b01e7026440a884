import { clamp } from '../../../base/data/shared/numbers';
import { ANTIC_EMO } from '../shared/antics';
import { EMOTIONS, lerpEmo } from '../shared/emotions';
import { type CoreOptions, MotionCore, smoothstep, type TransitionKind } from '../shared/motion-core';
import { renderOf } from '../shared/motion-profiles';
import { normalize, type PortraitSpec, paletteOf } from '../shared/portrait';
import { AnticEffects } from './antic-effects';
import { Drawing } from './drawing';
import { FX } from './effects';
import { join, leave } from './frame-loop';

export interface ControllerOptions extends Omit<CoreOptions, 'emotion'> {
  viewBox?: string;
  /** False: stands still until `setActive(true)`. */
  active?: boolean;
  entrance?: boolean;
  /** False: no particles at all. */
  effects?: boolean;
}

/** Seconds that a companion emotion outlasts its antic. */
const HOLD = 0.45;
const CELEBRATION = 5.4;
const SECOND_HOP = 1.9;
const CALM_AFTER = 3;

/** One living character in a container whose whole content it owns. */
export class Controller {
  readonly core: MotionCore;
  private readonly drawing: Drawing;
  private readonly fx: FX;
  private readonly anticEffects = new AnticEffects();
  private readonly lessMotion = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)');
  private running = false;
  private destroyed = false;
  /** Time of the last tick in ms; 0 after every start. */
  private last = 0;
  private transition: { from: string; to: string; kind: TransitionKind; mouthFade: boolean } | null = null;
  /** The emotion an antic put on, and the core's time until which it stays. */
  private companion: string | null = null;
  private holdUntil: number | null = null;
  private poking = false;
  private secondHopAt: number | null = null;

  constructor(
    private readonly container: Element,
    spec: PortraitSpec = {},
    options: ControllerOptions = {},
  ) {
    const look = structuredClone(spec);
    const normal = normalize(look);
    this.drawing = new Drawing(container, look, options.viewBox);
    this.core = new MotionCore({ ...options, emotion: normal.emotion });
    this.core.accBob = bobOf(look);
    const quiet = (): boolean => options.effects === false || this.wantsStill();
    this.fx = new FX(this.drawing.root, { palette: paletteOf(normal), rng: options.rng, quiet });
    if (normal.emotion === 'angry') this.fx.setAnger(true);
    this.listen();
    if (options.entrance !== false) this.entrance();
    if (options.active !== false) this.setActive(true);
  }

  private wantsStill(): boolean {
    return this.lessMotion?.matches ?? false;
  }

  private listen(): void {
    this.core.on('swap', () => this.drawing.drawFace());
    this.core.on('transEnd', () => this.finishTransition());
    this.core.on('emotion', ({ from, to }) => this.changeFace(from, to));
    this.core.on('state', ({ to }) => this.fx.setZZZ(to === 'sleep'));
    this.core.on('antic', ({ name, sign }) => {
      this.anticEffects.begin(this.fx, name, sign);
      if (!this.poking) this.wearFor(name);
    });
  }

  /** Puts on another look of the same animal in the middle of whatever it does. */
  wear(spec: PortraitSpec): void {
    this.drawing.look = structuredClone(spec);
    this.core.accBob = bobOf(spec);
    this.drawAnew(this.drawing.emotion);
  }

  /** Pointer moves call this all the time: a face that an antic or a celebration still holds is left alone. */
  keepAlive(): void {
    if (this.holdUntil === null) this.core.keepAlive();
    else this.core.idle.lastInteract = this.core.time;
  }

  /** Its hop wears a shy face instead of a happy one. */
  poke(): void {
    this.poking = true;
    this.core.poke();
    this.poking = false;
    this.wearFor('poke');
  }

  /** Fireworks, two hops, and a happy face until they are over. */
  celebrate(): void {
    this.fx.celebrate();
    this.core.startAntic('hop');
    this.holdUntil = this.core.time + CELEBRATION;
    // An idle antic in the middle of it might wear a sad face.
    this.core.idle.nextAnticAt = Math.max(this.core.idle.nextAnticAt, this.holdUntil + CALM_AFTER);
    this.secondHopAt = this.core.time + SECOND_HOP;
  }

  entrance(): void {
    this.fx.entrance();
    this.core.startAntic('hop');
  }

  setActive(on: boolean): void {
    if (on === this.running || this.destroyed) return;
    this.running = on;
    this.last = 0;
    if (on) join(this);
    else leave(this);
  }

  tick(now: number, hidden: boolean): void {
    const dt = this.last === 0 ? 0.016 : clamp((now - this.last) / 1000, 0, 0.05);
    this.last = now;
    if (hidden || this.isCovered()) return;
    this.core.still = this.wantsStill();
    const pose = this.core.step(dt);
    // A listener may have ended the character during the step.
    if (this.destroyed) return;
    const antic = this.core.idle.antic?.name;
    this.drawTransition();
    this.drawing.pose(pose);
    this.anticEffects.go(this.fx, antic, this.core.time);
    this.hopAgain();
    if (!antic) this.takeOffCompanion();
    this.fx.tick(dt * this.core.speed);
  }

  /** Under a dialog it rests: with each of its pictures the blurred page would be drawn anew. */
  private isCovered(): boolean {
    return this.container.closest('.modal, body')?.classList.contains('covered') ?? false;
  }

  /** The last drawing stays in the container. */
  destroy(): void {
    if (this.destroyed) return;
    this.setActive(false);
    this.destroyed = true;
    this.core.silence();
    if (this.transition) this.finishTransition();
    this.core.idle.antic = null;
    this.fx.destroy();
  }

  // From one emotion to the next

  private changeFace(from: string, to: string): void {
    this.fx.setAnger(to === 'angry');
    if (from === 'off' || to === 'off') this.drawAnew(to);
    else this.startTransition(from, to);
  }

  /** The whole portrait: the offline face, for one, has a sleep mark of its own. */
  private drawAnew(emotion: string): void {
    this.transition = null;
    this.core.transition = null;
    this.drawing.emotion = emotion;
    this.drawing.build();
    this.fx.rebind(this.drawing.root);
  }

  private startTransition(from: string, to: string): void {
    if (this.transition) this.finishTransition();
    this.drawing.emotion = to;
    const mouthFade = this.drawing.mouthDiffers(from, to);
    const kind = transitionKind(from, to);
    if (kind === 'fade' && !mouthFade) return;
    this.transition = { from, to, kind, mouthFade };
    this.core.startTransition(kind);
    if (mouthFade) this.drawing.stackMouths();
    this.drawTransition();
  }

  private drawTransition(): void {
    if (!this.transition) return;
    const { from, to, kind, mouthFade } = this.transition;
    const k = smoothstep(0, 1, this.core.transitionShare());
    if (kind === 'scalar') {
      const emoOverride = lerpEmo(EMOTIONS[from]!, EMOTIONS[to]!, k);
      this.drawing.drawFace({ emoOverride, blushEmotion: k < 0.5 ? from : to });
    }
    if (mouthFade) this.drawing.fadeMouths(k);
  }

  private finishTransition(): void {
    this.transition = null;
    this.core.transition = null;
    this.drawing.drawFace();
    this.drawing.drawMouth();
  }

  // The emotion that goes with an antic

  private wearFor(action: string): void {
    const companion = ANTIC_EMO[action];
    if (!companion) return;
    this.holdUntil = (this.core.idle.antic?.endAt ?? this.core.time + 1) + HOLD;
    if (companion === this.core.emotionId || this.core.emotionId === 'off') return;
    this.core.setEmotion(companion, true);
    this.companion = companion;
  }

  private hopAgain(): void {
    if (this.secondHopAt === null || this.core.time < this.secondHopAt) return;
    this.secondHopAt = null;
    if (this.core.idle.antic) return;
    const { holdUntil } = this;
    this.core.startAntic('hop');
    this.holdUntil = holdUntil;
  }

  /** Leaves a face alone that something else has put on meanwhile. */
  private takeOffCompanion(): void {
    if (this.holdUntil === null || this.core.time < this.holdUntil) return;
    const { companion } = this;
    this.holdUntil = null;
    this.companion = null;
    if (companion === this.core.emotionId) this.core.setEmotion(this.core.userEmotionId, true);
  }
}

/** A speech bubble floats a little. */
const bobOf = (spec: PortraitSpec): number => (normalize(spec).accessory === 'speech' ? 1.1 : 0);

function transitionKind(from: string, to: string): TransitionKind {
  const forms = [renderOf(from), renderOf(to)];
  if (forms[0] !== forms[1]) return 'form';
  return forms[0] === 'plain' ? 'scalar' : 'fade';
}
