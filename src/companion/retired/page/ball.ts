/*
 * Draws one character as a single SVG and brings it up to date from a pose. The constructor
 * creates the sheet first, then shadow, features, head, eyes and effects, most of which read it.
 * applyPose takes one clock reading and passes the same yaw, sketch flag and time on to the
 * layers, so they agree within a frame. The yaw and time of the previous frame are kept to give
 * the particles a time step and a turning speed.
 */
import { clamp } from '../../../base/data/shared/numbers';
import { svg } from '../../../base/dom/page/elements';
import type { ResolvedCharacter } from '../shared/characters';
import { shade } from '../shared/colors';
import { C } from '../shared/geometry';
import { ringPath } from '../shared/outlines';
import type { BodyPose, Pose } from '../shared/pose';
import { Silhouette } from '../shared/silhouette';
import { fade, ink, put, rotate, type Sheet, scale, transform, translate } from './drawing';
import { createFx, type Effects } from './effects';
import type { Eye } from './eye';
import { createFeatures, type FeatureLayer } from './features';
import { PlainEye } from './plain-eye';
import { PupilEye } from './pupil-eye';
import { SleepLetters } from './sleep-letters';

interface BallOptions {
  character: ResolvedCharacter;
  /** Without particles and sleep letters. */
  lite?: boolean;
  label?: string;
}

/**
 * Shared by all drawings and never lowered, so an id prefix is not used again even after a drawing
 * is destroyed.
 */
let count = 0;

/** One character's drawing, brought up to date from one pose for each frame. */
export class Ball {
  readonly svg: SVGSVGElement;
  private readonly sheet: Sheet;
  private readonly shadow: SVGEllipseElement;
  private readonly shadowY: number;
  private readonly body: SVGGElement;
  private readonly head: SVGPathElement;
  private readonly eyes: readonly [Eye, Eye];
  private readonly features: FeatureLayer;
  private readonly letters: SleepLetters | null;
  private readonly effects: Effects | null;
  /**
   * These two are updated only while there are effects; a null time means that no frame has been
   * drawn yet.
   */
  private lastYaw = 0;
  private lastTime: number | null = null;

  constructor(container: Element, { character, lite, label }: BallOptions) {
    const { palette, features, eyeStyle, bodyRing } = character;
    const silhouette = new Silhouette(bodyRing);
    const defs = svg('defs');
    // Must come before the shadow, the gradient, the features and the eyes, whose building reads
    // the sheet.
    this.sheet = { character, silhouette, defs, prefix: `fp${count++}` };
    // Six units below the body, but no lower than 234 on the board of 240.
    this.shadowY = Math.min(silhouette.maxY + 6, 234);
    this.shadow = this.buildShadow();
    if (eyeStyle.pupil) defs.append(this.irisGradient(eyeStyle.pupil.irisColor ?? palette.eye));
    this.features = createFeatures(features, this.sheet);
    this.head = svg('path', { d: ringPath(bodyRing), fill: palette.body, stroke: 'none', 'stroke-width': 6 });
    this.eyes = [this.buildEye(0), this.buildEye(1)];
    const { back, mid, front } = this.features;
    const [left, right] = this.eyes;
    // Later nodes are painted over earlier ones: the back features lie behind the head, the eyes
    // above the mid layer, and the front features on top.
    this.body = svg('g', {}, back, this.head, mid, left.node, right.node, ...left.dots, ...right.dots, front);
    this.letters = lite ? null : new SleepLetters(palette.zzz);
    // Both particle layers stay outside the body group, so particles do not turn or scale with the
    // body, and pointer events pass through them.
    const fxBack = svg('g', { 'pointer-events': 'none' });
    const fxFront = svg('g', { 'pointer-events': 'none' }, ...(this.letters?.nodes ?? []));
    const name = label ?? character.name ?? 'Feel Pals 角色';
    const size = { viewBox: '0 0 240 240', width: '100%', height: '100%' };
    this.svg = svg('svg', { ...size, role: 'img', 'aria-label': name }, defs, this.shadow, fxBack, this.body, fxFront);
    // Particles fly beyond the board.
    Object.assign(this.svg.style, { display: 'block', overflow: 'visible' });
    container.append(this.svg);
    // Comes last because it needs the two layers, one on each side of the body.
    this.effects = lite ? null : this.buildEffects(fxBack, fxFront);
  }

  /**
   * Undefined in a lite drawing, which has no effects.
   */
  get signatureMouth(): string | undefined {
    return this.effects?.signatureMouth;
  }

  get signatureMouthMs(): number | undefined {
    return this.effects?.signatureMouthMs;
  }

  applyPose(pose: Pose): void {
    const now = performance.now();
    const { body, left, right } = pose;
    // Sketching is a yes or no here: from just above one half the head loses its fill and gets an
    // outline.
    const isSketch = body.sketch > 0.5;
    const yaw = body.yaw ?? 0;
    this.placeBody(body, yaw);
    this.castShadow(body, isSketch);
    put(this.head, 'fill', isSketch ? 'none' : body.color);
    put(this.head, 'stroke-opacity', isSketch ? 0.85 : null);
    // Passing null clears the outline, so the same call also leads back from the sketch.
    ink(this.head, isSketch ? shade(body.color, -0.6) : null);
    this.eyes[0].set(left, isSketch, yaw);
    this.eyes[1].set(right, isSketch, yaw);
    this.features.apply(pose, isSketch, yaw, now);
    this.letters?.update(body.zzz, now);
    if (this.effects) this.updateEffects(this.effects, body, yaw, now);
  }

  burst(pieces?: number): void {
    this.effects?.burst(pieces);
  }

  /** Whether the skin's own effect played. */
  signature(strength?: number): boolean {
    return this.effects?.signature(strength) ?? false;
  }

  destroy(): void {
    this.effects?.destroy();
    this.svg.remove();
  }

  private buildEye(k: 0 | 1): Eye {
    // Settled once at construction; from then on applyPose treats both kinds alike through Eye.
    const { pupil } = this.sheet.character.eyeStyle;
    return pupil ? new PupilEye(this.sheet, k, pupil) : new PlainEye(this.sheet, k);
  }

  private buildShadow(): SVGEllipseElement {
    const { defs, prefix, silhouette } = this.sheet;
    const stops = [
      ['0%', 0.9],
      ['72%', 0.32],
      ['100%', 0],
    ].map(([offset, opacity]) => svg('stop', { offset, 'stop-color': '#000000', 'stop-opacity': opacity }));
    defs.append(svg('radialGradient', { id: `${prefix}sh`, cx: '50%', cy: '50%', r: '50%' }, ...stops));
    // The radius is 0.36 of the widest body width, so a width of 200 gives 72.
    const size = { cx: C, cy: this.shadowY, rx: (0.36 * silhouette.maxW).toFixed(2), ry: 7 };
    return svg('ellipse', { ...size, fill: `url(#${prefix}sh)`, opacity: 0.16, 'pointer-events': 'none' });
  }

  private irisGradient(color: string): SVGRadialGradientElement {
    const stops = [
      ['0%', shade(color, -0.25)],
      ['62%', color],
      ['100%', shade(color, 0.28)],
    ].map(([offset, stop]) => svg('stop', { offset, 'stop-color': stop }));
    return svg('radialGradient', { id: `${this.sheet.prefix}ir`, cx: '50%', cy: '38%', r: '72%' }, ...stops);
  }

  private buildEffects(back: SVGGElement, front: SVGGElement): Effects {
    const { character, silhouette } = this.sheet;
    const { face, features, fxSkin, palette } = character;
    // The mouth may be given as something other than an object, or without a dy; then 36 is used.
    const dy = (typeof features.mouth === 'object' ? features.mouth.dy : undefined) ?? 36;
    return createFx({
      skin: fxSkin,
      palette,
      back,
      front,
      anchors: {
        mouth: [C, C + face.y + dy * face.sy],
        top: [C, silhouette.minY],
        bottom: [C, silhouette.maxY],
        halfW: silhouette.maxW / 2,
      },
    });
  }

  /** It turns and grows about the head's centre; a spin leans and narrows it. */
  private placeBody(body: BodyPose, yaw: number): void {
    // A yaw this close to 0 counts as facing ahead and leaves the pose untouched. At a quarter
    // turn the body leans 5 degrees and has 0.88 of its width; at a half turn the width is full
    // again.
    const isTurned = Math.abs(yaw) > 0.001;
    const lean = isTurned ? 5 * Math.sin(yaw) : 0;
    const narrowed = isTurned ? 0.88 + 0.12 * Math.abs(Math.cos(yaw)) : 1;
    // The scaling takes effect before the rotation, so the narrowing follows the body's own width
    // even when it leans.
    transform(
      this.body,
      translate(C + body.x, C + body.y),
      rotate(body.rotate + lean),
      scale(body.scale * narrowed, body.scale),
      translate(-C, -C),
    );
  }

  /** Smaller and fainter the higher the body is. */
  private castShadow(body: BodyPose, isSketch: boolean): void {
    // Up is negative, and 52 units up count as the full lift. At y = -26 the lift is 0.5, which
    // gives an opacity of 0.16 * 0.725 = 0.116; a body below its resting place counts as not
    // lifted.
    const lift = clamp(-body.y / 52, 0, 1);
    const opacity = isSketch ? 0 : 0.16 * (1 - 0.55 * lift);
    fade(this.shadow, opacity);
    // An invisible shadow can keep its old transform; the next visible frame writes a new one.
    if (opacity <= 0.001) return;
    transform(
      this.shadow,
      translate(C + 0.7 * body.x, this.shadowY),
      scale((1 - 0.3 * lift) * body.scale, 1 - 0.35 * lift),
      translate(-C, -this.shadowY),
    );
  }

  private updateEffects(effects: Effects, body: BodyPose, yaw: number, now: number): void {
    // The first frame has no predecessor and is taken as 1/60 s. The upper limit keeps particles
    // from leaping after a pause, and the lower one keeps the division by dt below finite.
    const dt = this.lastTime === null ? 1 / 60 : clamp((now - this.lastTime) / 1000, 0.001, 0.05);
    const turned = yaw - this.lastYaw;
    // A spin that ended or began anew is no movement.
    const dYaw = Math.abs(turned) <= 1.2 ? turned : 0;
    this.lastTime = now;
    this.lastYaw = yaw;
    const { orbit, x, y } = body;
    // The speed is in radians per second: a turn of 0.05 within 0.02 s gives 2.5.
    effects.update(dt, now, { yaw, dYaw, vel: dYaw / dt, orbitWant: orbit > 0, bodyX: x, bodyY: y });
  }
}

export const createBall = (container: Element, options: BallOptions): Ball => new Ball(container, options);
