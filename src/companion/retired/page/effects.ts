/*
 * Runs the particles around one character: confetti from a burst, particles emitted by the skin,
 * and orbiters. burst and signature only add particles, hidden at first; update has to be called
 * for each frame to move them, show them and drop the finished ones. The skin provides colours,
 * burst nodes and perhaps a signature, which works through emitApi. All skins come from the SKINS
 * map, which createFx can extend.
 */
import { oneOf } from '../../../base/data/shared/random';
import { C } from '../shared/geometry';
import { fade } from './drawing';
import { Orbiters } from './orbiters';
import { between, keepAlive, placeParticle } from './particles';
import { type Anchors, type Emission, type EmitApi, type FxState, SKINS, type Skin } from './skins';

/**
 * Counts the living pieces of one character. A burst stops at the limit: with 40 alive, a burst of
 * 20 adds 16.
 */
const MOST_CONFETTI = 56;
/**
 * Particles still waiting for their birth count too.
 */
const MOST_EMITTED = 45;

/** Seconds, board units, degrees. */
interface Piece {
  node: SVGElement;
  x: number;
  y: number;
  vx: number;
  vy: number;
  life: number;
  max: number;
  size: number;
  turn: number;
  spin: number;
}

interface Particle {
  node: SVGElement;
  x: number;
  y: number;
  /** It waits until then, in ms. */
  birth: number;
  life: number;
  max: number;
  step: Emission['step'];
}

export interface FxOptions {
  skin?: string;
  palette: { fx?: readonly string[] };
  /** Behind the body and in front of it. */
  back: SVGGElement;
  front: SVGGElement;
  anchors?: Anchors;
}

const NO_ANCHORS: Anchors = { mouth: [C, C + 36], top: [C, C - 104], bottom: [C, C + 104], halfW: 104 };

/** The particles around one character. */
export class Effects {
  readonly signatureMouth: string | undefined;
  readonly signatureMouthMs: number;
  private readonly skin: Skin;
  private readonly front: SVGGElement;
  private readonly orbiters: Orbiters;
  private readonly emitApi: EmitApi;
  private readonly pick: () => string;
  /**
   * The state of the latest update, so a signature that starts between two frames sees the last
   * known one.
   */
  private state: FxState = { yaw: 0, dYaw: 0, vel: 0, orbitWant: false, bodyX: 0, bodyY: 0 };
  private confetti: Piece[] = [];
  private emitted: Particle[] = [];

  constructor({ skin = '', palette, back, front, anchors = NO_ANCHORS }: FxOptions) {
    // An unknown or absent name falls back to cloudpuff, so that entry must exist in the map.
    this.skin = SKINS.get(skin) ?? SKINS.get('cloudpuff')!;
    this.signatureMouth = this.skin.signatureMouth;
    this.signatureMouthMs = this.skin.signatureMouthMs ?? 0;
    this.front = front;
    // An empty palette counts as none, and the skin's colours step in.
    const colors = palette.fx?.length ? palette.fx : this.skin.colors;
    this.pick = () => oneOf(colors);
    this.orbiters = new Orbiters(this.skin, this.pick, back, front);
    // Inside the getter below, `this` would be emitApi, so the arrow function reaches the
    // instance. Reading it anew each time matters because update replaces the object.
    const last = (): FxState => this.state;
    this.emitApi = {
      C,
      anchors,
      pick: this.pick,
      emit: (node, emission) => this.emit(node, emission),
      get state() {
        return last();
      },
    };
  }

  /** `dt` in seconds, `now` in ms. */
  update(dt: number, now: number, state: FxState): void {
    // Set before anything moves, so that steps reading emitApi.state get this frame's values.
    this.state = state;
    this.orbiters.update(dt, now, state);
    this.confetti = keepAlive(this.confetti, (piece) => fall(piece, dt));
    this.emitted = keepAlive(this.emitted, (particle) => {
      // Until its birth the particle is kept, unseen and without ageing.
      if (now < particle.birth) return true;
      particle.life += dt;
      if (particle.life >= particle.max) return false;
      // The step also gets the share of life used up, from 0 to below 1, and the age in seconds.
      particle.step(particle, dt, particle.life / particle.max, particle.life);
      return true;
    });
  }

  burst(count?: number): void {
    // A count of 0 means 20 as well.
    const pieces = count || 20;
    for (let i = 0; i < pieces && this.confetti.length < MOST_CONFETTI; i++) {
      // The pieces are spread evenly round the circle and then shifted by up to 0.35 radians; with
      // 20 pieces the even spacing is about 0.31, so neighbours may swap places.
      const angle = (i / pieces) * 2 * Math.PI + between(-0.35, 0.35);
      const speed = between(170, 360);
      const node = this.skin.makeBurstNode(this.pick());
      fade(node, 0);
      this.front.append(node);
      this.confetti.push({
        node,
        x: C + Math.cos(angle) * between(96, 118),
        y: C + Math.sin(angle) * between(96, 118),
        vx: Math.cos(angle) * speed,
        vy: Math.sin(angle) * speed - between(20, 75),
        life: 0,
        max: between(0.45, 0.9),
        size: between(...this.skin.burstSize),
        turn: between(0, 360),
        spin: between(-260, 260),
      });
    }
  }

  /** false when the skin has none. */
  signature(strength?: number): boolean {
    // Only a result of exactly true counts as played, and a strength of 0 becomes 1.
    return this.skin.signature?.(this.emitApi, strength || 1) === true;
  }

  destroy(): void {
    this.orbiters.clear();
    for (const { node } of [...this.confetti, ...this.emitted]) node.remove();
    this.confetti = [];
    this.emitted = [];
  }

  private emit(node: SVGElement, { x, y, delay = 0, max = 1, step }: Emission): void {
    // Beyond the limit the node is dropped before it ever enters the drawing.
    if (this.emitted.length >= MOST_EMITTED) return;
    fade(node, 0);
    this.front.append(node);
    // Birth is measured on the performance.now clock, so the `now` given to update must come from
    // that clock too.
    this.emitted.push({ node, x, y, birth: performance.now() + delay, life: 0, max, step });
  }
}

/** false once it is gone. */
function fall(piece: Piece, dt: number): boolean {
  piece.life += dt;
  if (piece.life >= piece.max) return false;
  piece.x += piece.vx * dt;
  piece.y += piece.vy * dt;
  // Scaled to the time step: 1/60 s keeps 94% of the speed, and two steps of half that length keep
  // the same 94% together.
  const drag = 0.94 ** (60 * dt);
  piece.vx *= drag;
  piece.vy = piece.vy * drag + 40 * dt;
  piece.turn += piece.spin * dt;
  const u = piece.life / piece.max;
  // Fades in over the first tenth of the life and out over the rest: u = 0.05 gives 0.5, u = 0.1
  // gives 1, and u = 0.55 gives 0.5 ** 1.7, about 0.31.
  const opacity = u < 0.1 ? u / 0.1 : (1 - (u - 0.1) / 0.9) ** 1.7;
  placeParticle(piece.node, piece.x, piece.y, piece.turn, Math.max(piece.size * (1 - 0.4 * u), 0.4), opacity);
  return true;
}

export const createFx = Object.assign((options: FxOptions): Effects => new Effects(options), {
  /** For the characters that are drawn from then on. */
  registerSkin: (name: string, skin: Skin): void => void SKINS.set(name, skin),
  skins: (): string[] => [...SKINS.keys()],
});
