/*
 * Runs one drawn character: public calls choose an emotion or set targets, and each frame turns
 * that state into one pose for the ball. Every emotion is entered through `setEmotion`, whether
 * the host, a reply, the tour, the idle watch or the end of a sequence asks for it. While active,
 * the ticker calls `tick`; `draw` asks the idle watch, has `compose` layer keyframes, animators,
 * springs, gaze and host options, and keeps the result as `lastPose`, from which the next change
 * fades. While inactive, `setEmotion` and `setStyle` draw a single settled frame instead, and a
 * new gaze waits for the next frame.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { clamp } from '../../../base/data/shared/numbers';
import { isRecord, ownValue } from '../../../base/data/shared/objects';
import { applyAnim } from '../shared/animators';
import { BodyMoves } from '../shared/body-moves';
import type { Characters, ResolvedCharacter, Result } from '../shared/characters';
import type { EmotionRecord, Range } from '../shared/emotion-records';
import { type EmotionDef, type Emotions, normalizeFor, type Sequence } from '../shared/emotions';
import { Eyelids } from '../shared/eyelids';
import { type IdleTimes, IdleWatch } from '../shared/idle-watch';
import { Morph } from '../shared/morph';
import { clonePose, easeInOutCubic, lerpPose, type Pose } from '../shared/pose';
import { type Ball, createBall } from './ball';
import { between, eitherWay } from './particles';
import { ticker } from './ticker';

export interface EngineOptions {
  character?: string;
  variant?: string;
  emotion?: string;
  fallbackId?: string;
  /** false: it stands still and draws one frame for each change. */
  autostart?: boolean;
  /**
   * Follows `autostart` when absent: a character that stands still is lite unless `lite: false` is
   * given.
   */
  lite?: boolean;
  idle?: boolean | Partial<IdleTimes>;
  /** Takes the place of every body colour. */
  color?: string;
  /** Only together with `color`. */
  eyeColor?: string;
  /** Larger eyes and mouth, for small drawings. */
  eyeScale?: number;
  label?: string;
}

interface Events {
  change: { id: string; def: EmotionDef; auto: boolean };
  tips: { text: string };
  /**
   * `id` comes with an unknown emotion, `raw` with a reply that could not be used.
   */
  error: { message: string; id?: string; raw?: unknown };
}

/**
 * One map holds listeners of different payloads; a function of any payload type fits a parameter
 * of type `never`, so `emit` has to cast.
 */
type Listener = (payload: never) => void;

/** One entry into an emotion. */
interface Playing {
  def: EmotionDef;
  start: number;
  /**
   * Becomes null once the sequence settles to the base, so later frames go straight to the static
   * pose.
   */
  sequence: Sequence | null;
  isSettled: boolean;
}

const FALLBACK_ID = '02';
/**
 * Limit on emotions entered within a single frame, so that sequences whose ends lead to one
 * another cannot recurse without end.
 */
const MOST_SWITCHES = 4;

const within = ([min, max]: Range): number => between(min, max);

/** One living character in one element of the page. Times are ms on the page's steady clock. */
export class Engine {
  readonly character: ResolvedCharacter;
  readonly ball: Ball;
  private readonly seed = between(0, 100);
  private readonly listeners = new Map<string, Listener[]>();
  private readonly fallbackId: string;
  private readonly idle: IdleWatch | null;
  private readonly style = { sketch: 0 };
  private readonly gaze = { x: 0, y: 0, toX: 0, toY: 0 };
  private readonly eyes: Morph;
  private readonly mouth: Morph;
  private readonly lids = new Eyelids();
  private readonly moves = new BodyMoves();
  /**
   * Definitions fitted to this character, by id; emptied as soon as the registry reports another
   * version than `defsVersion`.
   */
  private readonly defs = new Map<string, EmotionDef>();
  private defsVersion = -1;
  private playing: Playing | null = null;
  private lastPose: Pose | null = null;
  private lastTick: number | null = null;
  /**
   * Not cleared when it runs out: `crossFade` simply returns the new pose once `length` ms have
   * passed.
   */
  private fade: { from: Pose; start: number; length: number } | null = null;
  private poolAt = 0;
  private nextPool = 0;
  private nextBlink = Number.POSITIVE_INFINITY;
  private nextAntic = 0;
  /**
   * When a passing mouth gives way to the emotion's own; infinity means that none is showing.
   */
  private mouthUntil = Number.POSITIVE_INFINITY;
  private isRunning = false;
  private tour: ReturnType<typeof setInterval> | null = null;

  constructor(
    target: Element | string,
    private readonly options: EngineOptions,
    characters: Characters,
    private readonly emotions: Emotions,
  ) {
    const container = typeof target === 'string' ? document.querySelector(target) : target;
    if (!container) throw new Error('FeelPals.create：找不到容器元素');
    const character = characters.get(options.character ?? characters.defaultId(), options.variant);
    if (!character) throw new Error('FeelPals.create：未注册任何角色（请先加载角色定义文件）');
    const { autostart = true, lite = !autostart, idle } = options;
    this.character = character;
    // The spread comes first, so the resolved character and the worked-out `lite` win over the raw
    // options of the same names.
    this.ball = createBall(container, { ...options, character, lite });
    this.fallbackId = options.fallbackId ?? FALLBACK_ID;
    this.idle = idle ? new IdleWatch(idle === true ? {} : idle, performance.now()) : null;
    this.eyes = new Morph('calm', character.defaultEyeRing, 1.35);
    this.mouth = new Morph('flat', [character.mouthShapes.flat!], 1.25);
    // Needs the ball and both morphs, since it draws at once. As the engine isn't running yet, the
    // first emotion appears settled and without its entry effects, and its `change` event goes out
    // before a listener can be added.
    this.setEmotion(options.emotion ?? this.fallbackId, { auto: true });
    if (autostart) this.setActive(true);
  }

  get emotionId(): string | null {
    return this.playing?.def.id ?? null;
  }

  get touring(): boolean {
    return this.tour !== null;
  }

  /** false when neither the emotion nor the fallback exists. `auto`: it isn't the user's doing. */
  setEmotion(id: string, { auto = false }: { auto?: boolean } = {}): boolean {
    const def = this.lookUp(id) ?? this.fallBack(id);
    if (!def) return false;
    const now = performance.now();
    const before = this.emotionId;
    // Starts from the pose last drawn, which may itself be halfway through a fade, so an
    // interrupted change goes on from what is on screen. Before the first frame there is nothing
    // to fade from and this stays null.
    this.fade = this.lastPose && { from: clonePose(this.lastPose), start: now, length: def.transition };
    this.playing = { def, start: now, sequence: def.sequence, isSettled: false };
    if (!auto) this.idle?.touch(now);
    // Must come before `playEntry`: it sets the emotion's mouth and clears `mouthUntil`, which
    // would wipe out the mouth of a signature effect started earlier.
    this.enterFace(def, now);
    if (before !== null && before !== def.id && def.blinkMs) this.lids.blink(now, Math.random);
    this.emit('change', { id: def.id, def, auto });
    if (this.isRunning) this.playEntry(def);
    else this.renderStatic();
    return true;
  }

  /** `{emotionId, tips}` or its JSON text. No word of a reply's text is interpreted. */
  handleAIMessage(message: unknown): boolean {
    let value = message;
    try {
      if (typeof message === 'string') value = JSON.parse(message);
    } catch {
      return this.refuse('AI 消息 JSON 解析失败，已回退待机', message);
    }
    if (!isRecord(value) || typeof value.emotionId !== 'string') {
      return this.refuse('AI 消息缺少 emotionId 字段，已回退待机', message);
    }
    // Also true for an unknown id that ended in the fallback; only the `error` event tells the two
    // apart.
    const isEntered = this.setEmotion(value.emotionId);
    if (value.tips) this.emit('tips', { text: String(value.tips) });
    return isEntered;
  }

  replay(): void {
    // A new `Playing` restarts the clock and the sequence; `auto` keeps the replay from counting
    // as activity for the idle watch.
    if (this.playing) this.setEmotion(this.playing.def.id, { auto: true });
  }

  registerEmotion(record: EmotionRecord): Result {
    return this.emotions.register(record);
  }

  /** Round and round, one every `interval` ms. */
  startTour(ids: readonly string[], interval?: number): void {
    this.stopTour();
    if (ids.length === 0) return;
    let at = 0;
    const enter = (): boolean => this.setEmotion(ids[at++ % ids.length]!, { auto: true });
    // Set before the first `enter`, so `touring` already holds while that emotion is drawn and the
    // idle watch can't replace it. An interval of 0 also becomes 2500.
    this.tour = setInterval(enter, interval || 2500);
    enter();
  }

  stopTour(): void {
    if (this.tour !== null) clearInterval(this.tour);
    this.tour = null;
    // The idle watch isn't asked during a tour, so it is touched here to keep the tour's length
    // from counting as idleness.
    this.resetIdle();
  }

  resetIdle(): void {
    this.idle?.touch(performance.now());
  }

  /** Both from -1 to 1. */
  setGaze(x: number, y: number): this {
    // Sets only the target, which `look` approaches frame by frame: x = 0.5 gives 12 units, and x
    // = 3 is held to 24.
    this.gaze.toX = clamp(x, -1, 1) * 24;
    this.gaze.toY = clamp(y, -1, 1) * 15;
    return this;
  }

  clearGaze(): this {
    return this.setGaze(0, 0);
  }

  setStyle(style: { sketch?: number }): this {
    Object.assign(this.style, style);
    if (!this.isRunning) this.renderStatic();
    return this;
  }

  /** `direction`: 1 or -1, by chance when absent. */
  spin(turns = 1, direction?: number): this {
    // A direction of 0 counts as absent too.
    this.moves.spin(turns, direction || eitherWay());
    return this;
  }

  bounce(): this {
    this.moves.bounce(performance.now());
    return this;
  }

  burst(count?: number): this {
    this.ball.burst(count);
    return this;
  }

  celebrate(strength = 1): this {
    this.signature(strength);
    // Half the draws spin, the next 35% bounce and the rest add no movement; a strength of 1 gives
    // 18 particles.
    const draw = Math.random();
    if (draw < 0.5) this.spin(1);
    else if (draw < 0.85) this.bounce();
    return this.burst(Math.round(10 + 8 * strength));
  }

  /** Whether the skin's own effect played. */
  signature(strength?: number): boolean {
    if (!this.ball.signature(strength)) return false;
    const { signatureMouth, signatureMouthMs } = this.ball;
    if (signatureMouth) {
      this.mouthUntil = performance.now() + (signatureMouthMs || 1400);
      this.shapeMouth(signatureMouth);
    }
    return true;
  }

  on<K extends keyof Events>(name: K, listener: (payload: Events[K]) => void): this {
    // Builds a new array, as `off` does, so a listener that adds or removes one during `emit`
    // doesn't disturb the loop under way. A listener added twice is called twice, and `off` takes
    // away one entry at a time.
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), listener]);
    return this;
  }

  off<K extends keyof Events>(name: K, listener: (payload: Events[K]) => void): this {
    const list = [...(this.listeners.get(name) ?? [])];
    const at = list.indexOf(listener);
    if (at >= 0) list.splice(at, 1);
    this.listeners.set(name, list);
    return this;
  }

  setActive(isActive: boolean): void {
    // Repeated calls do nothing, so the engine is added to the ticker once per start and `destroy`
    // may follow an earlier stop.
    if (isActive === this.isRunning) return;
    this.isRunning = isActive;
    if (isActive) ticker.add(this);
    else ticker.remove(this);
  }

  /** One settled frame, without the emotion's keyframes. */
  renderStatic(): void {
    // Without a fade and with the morphs finished, this one frame shows the end state; no later
    // frame would come to complete a change.
    this.fade = null;
    this.eyes.finish();
    this.mouth.finish();
    this.lids.rest(this.playing?.def.openness ?? 1);
    this.draw(performance.now(), true);
  }

  tick(now: number): void {
    this.draw(now, false);
  }

  destroy(): void {
    // Ends the tour timer and the ticks first, as both would go on drawing to the ball destroyed
    // below.
    this.stopTour();
    this.setActive(false);
    this.listeners.clear();
    this.ball.destroy();
  }

  private emit<K extends keyof Events>(name: K, payload: Events[K]): void {
    for (const listener of this.listeners.get(name) ?? []) {
      attempt(`[FeelPals] ${name} 回调`, () => listener(payload as never));
    }
  }

  private refuse(message: string, raw: unknown): false {
    this.emit('error', { message, raw });
    // Entered without `auto`, so an unusable reply still counts as activity for the idle watch.
    this.setEmotion(this.fallbackId);
    return false;
  }

  private lookUp(id: string): EmotionDef | undefined {
    const version = this.emotions.version();
    if (version !== this.defsVersion) this.defs.clear();
    this.defsVersion = version;
    const record = this.emotions.getRaw(id);
    const def = this.defs.get(id) ?? (record && normalizeFor(record, this.character));
    if (def) this.defs.set(id, def);
    return def;
  }

  private fallBack(id: string): EmotionDef | undefined {
    console.warn(`[FeelPals] 未知表情 ID "${id}"，回退到待机 (${this.fallbackId})`);
    this.emit('error', { message: `未知表情 ID "${id}"，已回退待机`, id });
    return this.lookUp(this.fallbackId);
  }

  private enterFace(def: EmotionDef, now: number): void {
    this.poolAt = 0;
    this.mouthUntil = Number.POSITIVE_INFINITY;
    // The first eyes of the pool open the emotion, so the pool must not be empty. Entry uses a
    // stiffness of 8 or 10; later changes use `poolSpeed` itself.
    this.shapeEyes(def.pool[0]!, def.poolSpeed >= 10 ? 10 : 8);
    this.shapeMouth(def.mouth);
    this.nextPool = now + within(def.poolMs);
    this.nextBlink = def.blinkMs ? now + within(def.blinkMs) : Number.POSITIVE_INFINITY;
    this.nextAntic = now + between(2500, 5000);
  }

  private playEntry({ base: { body } }: EmotionDef): void {
    const isFull = body.spinFx >= 1;
    // The spin stands in only when the skin has no effect to play: `spinFx` 0.5 tries a signature
    // of 0.7, else one turn; 1 or more tries full strength, else two turns.
    if (body.spinFx > 0 && !this.signature(isFull ? 1 : 0.7)) this.spin(isFull ? 2 : 1);
    if (body.confetti > 0) this.burst(20);
  }

  private shapeEyes(slot: string, stiffness: number): void {
    this.eyes.start(slot, ownValue(this.character.eyeFamily, slot), stiffness);
  }

  private shapeMouth(slot: string): void {
    const ring = ownValue(this.character.mouthShapes, slot);
    this.mouth.start(slot, ring && [ring], 9);
  }

  private draw(now: number, isStill: boolean): void {
    // Seconds, held between 1 and 50 ms: after a pause of 10 s the springs advance by 0.05 s
    // rather than leaping. The first frame counts as 1/60 s.
    const dt = this.lastTick === null ? 1 / 60 : clamp((now - this.lastTick) / 1000, 0.001, 0.05);
    this.lastTick = now;
    const idleId = this.touring ? null : this.idle?.next(now, this.playing?.def.id);
    // Comes before `playing` is read, so the idle emotion is composed in this same frame.
    if (idleId) this.setEmotion(idleId, { auto: true });
    if (!this.playing) return;
    const pose = this.compose(this.playing, now, dt, isStill);
    this.ball.applyPose(pose);
    this.lastPose = pose;
  }

  private compose(playing: Playing, now: number, dt: number, isStill: boolean, switches = 0): Pose {
    const sample = isStill ? null : this.followSequence(playing, now);
    // Sampling may have entered another emotion. Objects are compared, not ids, so a sequence that
    // leads back to its own emotion is noticed as well. The new one is composed at once; a fifth
    // switch in one frame gives its plain base pose.
    const { playing: current } = this;
    if (current && current !== playing) {
      if (switches === MOST_SWITCHES) return clonePose(current.def.base);
      return this.compose(current, now, dt, isStill, switches + 1);
    }
    const { def } = playing;
    const pose = clonePose(sample ?? def.base);
    breathe(pose, now);
    // An emotion entered during the frame can start later than `now`, hence the floor of 0.
    for (const animator of def.anims) applyAnim(pose, animator, Math.max(0, now - playing.start), this.seed);
    pose.body.sketch = Math.max(pose.body.sketch, this.style.sketch);
    if (this.isRunning) this.actAlone(def, now);
    if (now >= this.mouthUntil) {
      this.mouthUntil = Number.POSITIVE_INFINITY;
      this.shapeMouth(def.mouth);
    }
    if (!isStill) this.stepSprings(def, now, dt);
    this.moveBody(pose, now);
    this.look(pose, def, now, dt);
    this.dress(pose);
    // Last, so that both ends of the fade already carry the host's colours and sizes.
    return this.crossFade(pose, now);
  }

  /** null: the static pose. It may enter another emotion. */
  private followSequence(playing: Playing, now: number): Pose | null {
    const { sequence, def, start } = playing;
    if (!sequence) return null;
    const { frames, settle } = sequence;
    const t = now - start;
    // The first keyframe still to come. With frames at 0, 400 and 1000 and t = 550 it is the
    // third, and the share is 150 / 600 = 0.25 before easing. The one before it is never later
    // than t, so the divisor is above 0.
    const next = frames.findIndex(({ at }) => at > t);
    if (next === 0) return frames[0]!.pose;
    if (next > 0) {
      const [from, to] = [frames[next - 1]!, frames[next]!];
      return lerpPose(from.pose, to.pose, easeInOutCubic((t - from.at) / (to.at - from.at)));
    }
    const last = frames.at(-1)!.pose;
    if (playing.isSettled) return last;
    // Set before acting: if the next emotion can't be entered, the last keyframe is held instead
    // of trying again on each frame.
    playing.isSettled = true;
    if (settle === 'base') {
      playing.sequence = null;
      this.fade = { from: clonePose(this.lastPose ?? last), start: now, length: def.transition || 500 };
      return null;
    }
    if (isRecord(settle) && settle.next) this.setEmotion(settle.next, { auto: true });
    return last;
  }

  /** Changing eyes, blinks and little antics. */
  private actAlone(def: EmotionDef, now: number): void {
    const { pool, poolMs, poolSpeed, blinkMs } = def;
    if (now >= this.nextPool) {
      this.nextPool = now + within(poolMs);
      if (pool.length > 1) {
        // Adds 1 to length - 1, so the same entry never comes twice running: from index 1 of
        // three, the sum is 2 or 3, which gives 2 or 0.
        this.poolAt = (this.poolAt + 1 + Math.floor(Math.random() * (pool.length - 1))) % pool.length;
        this.shapeEyes(pool[this.poolAt]!, poolSpeed);
      }
    }
    if (blinkMs && now >= this.nextBlink) {
      this.nextBlink = now + within(blinkMs);
      this.lids.blink(now, Math.random);
    }
    if (def.antics && now >= this.nextAntic) {
      // Moved on even when the body is busy, so a blocked antic is dropped rather than played
      // late.
      this.nextAntic = now + between(9000, 18_000);
      if (!this.moves.busy) this.playAntic(now);
    }
  }

  private playAntic(now: number): void {
    const draw = Math.random();
    if (draw >= 0.8) this.lids.blink(now, Math.random);
    else if (draw >= 0.45) this.moves.bounce(now);
    else if (!this.signature(0.55)) this.spin(1);
  }

  private stepSprings(def: EmotionDef, now: number, dt: number): void {
    this.lids.follow(now, def.openness);
    // Cuts the frame into steps of at most 1/120 s, which keeps the springs steady on slow frames:
    // 0.02 s gives three steps of about 6.7 ms.
    const steps = Math.max(1, Math.ceil(dt * 120));
    for (let i = 0; i < steps; i++) {
      for (const moving of [this.eyes, this.mouth, this.lids, this.moves]) moving.step(dt / steps);
    }
  }

  private moveBody(pose: Pose, now: number): void {
    pose.body.yaw = this.moves.yaw;
    pose.body.y -= this.moves.height(now);
    [pose.left.ring, pose.right.ring] = this.eyes.rings();
    [pose.face.mouthRing] = this.mouth.rings();
  }

  private look({ left, right, face }: Pose, def: EmotionDef, now: number, dt: number): void {
    const { gaze } = this;
    // An exponential approach that doesn't depend on the frame rate: about 9% of the way in 1/60
    // s. An emotion without gaze eases back to the middle, while the target is kept for the next
    // one that uses it.
    const share = 1 - Math.exp(-5.66 * dt);
    gaze.x += ((def.gaze ? gaze.toX : 0) - gaze.x) * share;
    gaze.y += ((def.gaze ? gaze.toY : 0) - gaze.y) * share;
    face.mouthX += 0.35 * gaze.x;
    face.mouthY += 0.28 * gaze.y;
    const w = now / 1000;
    const drift = def.gaze ? 1 : 0;
    [left, right].forEach((eye, side) => {
      eye.lookX += gaze.x + drift * (1.4 * Math.sin(0.42 * w + side) + 0.5 * Math.sin(w + 2 * side));
      eye.lookY += gaze.y + drift * 0.9 * Math.sin(0.58 * w + side);
    });
  }

  /** The host's size and colours, and how far the lids are open. */
  private dress({ body, left, right, face }: Pose): void {
    const { color, eyeColor = '#FFFFFF', eyeScale = 1 } = this.options;
    face.mouthSX *= eyeScale;
    face.mouthSY *= eyeScale;
    if (color) body.color = color;
    for (const eye of [left, right]) {
      // Only eyes in the character's standard colour are recoloured; a colour the emotion chose
      // itself stays.
      if (color && eye.color === this.character.palette.eye) eye.color = eyeColor;
      eye.open = clamp(eye.open, 0, 1.3) * this.lids.open;
      eye.scaleX = Math.max(0.05, eye.scaleX * eyeScale);
      eye.scaleY = Math.max(0.05, eye.scaleY * eyeScale);
    }
  }

  private crossFade(pose: Pose, now: number): Pose {
    if (!this.fade) return pose;
    const { from, start, length } = this.fade;
    const t = Math.max(0, now - start);
    // A length of 0 never reaches the division, as no t is below it.
    return t < length ? lerpPose(from, pose, easeInOutCubic(t / length)) : pose;
  }
}

/** On the page's clock, so that a change of emotion never makes it jump. */
function breathe({ body }: Pose, now: number): void {
  const phase = (2 * Math.PI * now) / 3600;
  const { breathe: depth } = body;
  body.scale += depth * Math.sin(phase);
  // The phase lead of 0.6 puts the vertical sway about 344 ms ahead of the swelling in a cycle of
  // 3.6 s. A depth of 0.02 moves the body by up to 1.1 units.
  body.y += 55 * depth * Math.sin(phase + 0.6);
}
