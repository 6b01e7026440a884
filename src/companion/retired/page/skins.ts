/*
 * Defines the particle looks by name, each with colours, size ranges, node builders and a
 * signature effect. A signature computes where its particles start and hands each node to
 * `api.emit` together with a `step` function. From then on the emitter drives it: `step` gets the
 * progress `u` and redraws the node. The cloud effect works out its positions from `u` and the
 * live body state, whereas the star effect moves the particle record it is given.
 */
import { svg } from '../../../base/dom/page/elements';
import { C, type Point } from '../shared/geometry';
import { fade, put } from './drawing';
import { between, chance, cloud, eitherWay, mote, pencil, placeParticle, type Span, spark, star } from './particles';

/** How the body moves: `yaw` in radians, `vel` in radians per second, offsets in board units. */
export interface FxState {
  yaw: number;
  dYaw: number;
  vel: number;
  orbitWant: boolean;
  bodyX: number;
  bodyY: number;
}

export interface Anchors {
  mouth: Point;
  top: Point;
  bottom: Point;
  /** Half the body's greatest width. */
  halfW: number;
}

interface Emitted {
  x: number;
  y: number;
}

/** `delay` in ms, `max` in seconds; `u` runs from 0 to 1 in the particle's life. */
export interface Emission {
  x: number;
  y: number;
  delay?: number;
  max?: number;
  step: (particle: Emitted, dt: number, u: number, life: number) => void;
}

/**
 * What a signature may use. `step` closures hold on to this object beyond the signature's return,
 * so `state` must go on giving current values for as long as particles live.
 */
export interface EmitApi {
  C: number;
  anchors: Anchors;
  /** Always of the last frame. */
  readonly state: FxState;
  pick: () => string;
  emit: (node: SVGElement, emission: Emission) => void;
}

export interface Skin {
  colors: readonly string[];
  orbitSize: Span;
  burstSize: Span;
  makeOrbitNode: (color: string) => SVGElement;
  makeBurstNode: (color: string) => SVGElement;
  /** Now and then in the place of a resident particle. */
  orbitSpecial?: { chance: number; make: () => SVGElement; size: Span };
  /** true once it played. */
  signature?: (api: EmitApi, strength: number) => boolean;
  signatureMouth?: string;
  signatureMouthMs?: number;
}

/** Swells to `peak`, settles at 1, and shrinks towards the end. */
function cloudSize(u: number): number {
  // Overshoots and comes back: 1.03 at u = 0.09, 1.18 at 0.18, 1 from 0.34 on, and from 0.72 down
  // to 0.5 at the end.
  const peak = 1.18;
  const settled = peak - ((peak - 1) * (u - 0.18)) / 0.16;
  // The falling line would go on below 1 after u = 0.34, so `Math.max` holds the size there until
  // the final shrinking.
  const size = u < 0.18 ? peak * (1 - (1 - u / 0.18) ** 3) : Math.max(1, settled);
  return u > 0.72 ? size * (1 - (0.5 * (u - 0.72)) / 0.28) : size;
}

function emitCloud(api: EmitApi, angle: number, delay: number): void {
  const r = api.anchors.halfW * between(0.98, 1.24);
  // The angle is measured around the board's centre `C`, and the factor 0.9 flattens the circle to
  // an ellipse.
  const [x, y] = [C + Math.cos(angle) * r, C + Math.sin(angle) * r * 0.9];
  // The random values are drawn once, outside `step`. Drawn inside, they would change with each
  // call and the cloud would tremble.
  const [size, sway, phase] = [between(7, 12), between(2.5, 5) * eitherWay(), between(0, 2 * Math.PI)];
  const [rise, tilt] = [between(26, 46), between(4, 10) * eitherWay()];
  const ripple = svg('circle', { fill: 'none', stroke: '#9FB3D6', 'stroke-width': 1.2 });
  api.emit(ripple, {
    x,
    y,
    delay,
    max: 0.42,
    step: (_, _dt, u) => {
      // The body's offset is added at each step, so the ripple stays with a moving body instead of
      // the place where it began.
      put(ripple, 'cx', (x + api.state.bodyX).toFixed(2));
      put(ripple, 'cy', (y + api.state.bodyY).toFixed(2));
      put(ripple, 'r', (size * (0.4 + 1.5 * u)).toFixed(2));
      fade(ripple, 0.45 * (1 - u));
    },
  });
  const node = cloud(chance(0.55) ? '#CBD9F4' : '#AFC4EC');
  api.emit(node, {
    x,
    y,
    delay,
    max: between(1.1, 1.5),
    step: (_, _dt, u) => {
      const across = x + api.state.bodyX + Math.sin(phase + 5.2 * u) * sway;
      // Both branches meet at 0.95 for u = 0.72, since 1 - u is then 0.28, and the opacity reaches
      // 0 at u = 1.
      const opacity = u < 0.72 ? 0.95 : (0.95 * (1 - u)) / 0.28;
      const turn = tilt * Math.sin(phase + 3.4 * u);
      placeParticle(node, across, y + api.state.bodyY - rise * u, turn, size * cloudSize(u), opacity);
    },
  });
}

function emitCloudSpark(api: EmitApi, angle: number, k: number): void {
  const r = api.anchors.halfW * between(1.05, 1.35);
  const [x, y] = [C + Math.cos(angle) * r, C + Math.sin(angle) * r * 0.9];
  const [size, turn] = [between(2, 3.6), between(-140, 140)];
  const node = spark(k % 2 === 1 ? '#9A8AE8' : '#F5D889');
  api.emit(node, {
    x,
    y,
    delay: 240 + 130 * k,
    max: between(0.5, 0.85),
    step: (_, _dt, u) => {
      // Grows to full size in the first quarter of its life, then shrinks slowly to 0.7.
      const grown = u < 0.25 ? u / 0.25 : 1 - (0.3 * (u - 0.25)) / 0.75;
      // The first factor fades the spark out, the second makes it flicker between 0.4 and 1.
      // Adding `k` shifts the flicker so that the sparks don't twinkle in step.
      const opacity = (1 - u ** 2.2) * (0.7 + 0.3 * Math.sin(24 * u + k));
      const { bodyX, bodyY } = api.state;
      placeParticle(node, x + bodyX, y + bodyY - 16 * u, turn * u, size * grown, opacity);
    },
  });
}

function cloudBlossom(api: EmitApi, strength: number): boolean {
  // A strength of 1 gives 10 clouds, 36 degrees apart before the random shift of up to 0.25
  // radians. They start 70 ms apart, the last after 630 ms, and each brings its own ripple.
  const clouds = Math.round(6 + 4 * strength);
  for (let i = 0; i < clouds; i++) emitCloud(api, (2 * Math.PI * i) / clouds + between(-0.25, 0.25), 70 * i);
  const sparks = Math.round(3 + 2 * strength);
  for (let k = 0; k < sparks; k++) {
    // The half step sets the sparks off from the clouds' even spacing, which starts at angle 0.
    emitCloudSpark(api, (2 * Math.PI * (k + 0.5)) / sparks + between(-0.3, 0.3), k);
  }
  return true;
}

function starFlash(api: EmitApi, strength: number): boolean {
  // A strength of 0.5 gives 5 stars. If the count rounds to 0, nothing is emitted and the effect
  // still counts as played.
  const count = Math.round(10 * strength);
  for (let i = 0; i < count; i++) {
    const angle = (2 * Math.PI * i) / count + between(-0.2, 0.2);
    const r = between(96, 126);
    const [size, turn] = [between(3.4, 6.2), between(-140, 140)];
    const node = (chance(0.45) ? star : spark)(api.pick());
    // The body's offset is read once here, so stars stay where they burst out even if the body
    // moves on.
    api.emit(node, {
      x: C + api.state.bodyX + Math.cos(angle) * r,
      y: C + api.state.bodyY + Math.sin(angle) * r * 0.92,
      delay: 55 * i,
      max: between(0.75, 1.15),
      step: (particle, dt, u) => {
        // The rise adds up in the particle itself, so the emitter has to pass the same object at
        // each step, beginning at the `x` and `y` given above.
        particle.y -= 14 * dt;
        const grown = u < 0.22 ? (u / 0.22) * 1.25 : 1 - (0.35 * (u - 0.22)) / 0.78;
        const opacity = (1 - u ** 2.2) * (0.75 + 0.25 * Math.sin(26 * u + i));
        placeParticle(node, particle.x, particle.y, turn * u, size * grown, opacity);
      },
    });
  }
  return true;
}

/**
 * Characters without an `fxSkin` of their own resolve to 'cloudpuff', so that key has to stay.
 */
export const SKINS = new Map<string, Skin>([
  [
    'cloudpuff',
    {
      colors: ['#C3D4F2', '#9FB3D6', '#F5D889', '#9A8AE8'],
      orbitSize: [2.8, 4.4],
      burstSize: [3, 5.4],
      makeOrbitNode: mote,
      // The draw is made for each node, so one burst mixes about 30 percent sparks with motes.
      makeBurstNode: (color) => (chance(0.3) ? spark : mote)(color),
      signature: cloudBlossom,
    },
  ],
  [
    'stardust',
    {
      colors: ['#F5B840', '#F7D07A', '#F09A4E', '#FBE3A8'],
      orbitSize: [3.4, 5.6],
      burstSize: [3, 6.4],
      makeOrbitNode: spark,
      makeBurstNode: (color) => (chance(0.4) ? star : spark)(color),
      orbitSpecial: { chance: 0.3, make: pencil, size: [5, 6.5] },
      signature: starFlash,
    },
  ],
]);
