/*
 * Keeps small particles circling the head and passes them behind and in front of it. Each `update`
 * first queues and throws particles for a fast spin, then adds a resident if `orbitWant` asks for
 * one, and finally moves and draws the whole list, so a new particle is placed in the update that
 * made it. Both kinds share one list and one limit, and differ in how they end and how their orbit
 * changes.
 */
import { clamp } from '../../../base/data/shared/numbers';
import { C } from '../shared/geometry';
import { between, chance, eitherWay, keepAlive, placeParticle } from './particles';
import type { FxState, Skin } from './skins';

const MOST = 27;
const MOST_RESIDENT = 5;

/** Radians and radians per second; the circle is tilted towards the viewer and rolled in the picture. */
interface Orbit {
  /**
   * At 0 the particle is at the point nearest the viewer.
   */
  angle: number;
  speed: number;
  tilt: number;
  roll: number;
  radius: number;
  /** Units per second. */
  outward: number;
}

interface Orbiter {
  node: SVGElement;
  isFront: boolean;
  isResident: boolean;
  life: number;
  /** Seconds. */
  max: number;
  /**
   * From 0, fully there, to 1, gone.
   */
  retreat: number;
  size: number;
  spin: number;
  turn: number;
  orbit: Orbit;
}

function orbitPoint({ angle, tilt, roll, radius }: Orbit): { x: number; y: number; depth: number } {
  const hx = radius * Math.sin(angle);
  // The tilt squeezes the circle into an ellipse, which the roll then turns about the centre. A
  // depth below 0 means behind the head.
  const hy = -radius * Math.cos(angle) * Math.sin(tilt);
  return {
    x: C + hx * Math.cos(roll) - hy * Math.sin(roll),
    y: C + hx * Math.sin(roll) + hy * Math.cos(roll),
    depth: Math.cos(angle) * Math.cos(tilt),
  };
}

/** Particles around the head: some stay while they are wanted, others fly off a fast spin. */
export class Orbiters {
  private list: Orbiter[] = [];
  private wasFast = false;
  /** When each particle of a spin is due, in ms. */
  private pending: number[] = [];
  private plane = { tilt: 0, roll: 0 };
  private nextResident = 0;

  constructor(
    private readonly skin: Skin,
    private readonly pick: () => string,
    private readonly back: SVGGElement,
    private readonly front: SVGGElement,
  ) {}

  /** `dt` in seconds, `now` in ms. */
  update(dt: number, now: number, state: FxState): void {
    this.followSpin(now, state);
    if (state.orbitWant && now >= this.nextResident) this.addResident(now);
    this.list = keepAlive(this.list, (one) => this.move(one, dt, state));
  }

  clear(): void {
    for (const { node } of this.list) node.remove();
    this.list = [];
  }

  private followSpin(now: number, { vel, yaw }: FxState): void {
    const isFast = Math.abs(vel) >= 0.9;
    // Only the moment a spin becomes fast fills the queue. One plane is drawn for all its
    // particles, so they fly off in nearly the same orbit.
    if (isFast && !this.wasFast) {
      this.plane = { tilt: between(0.18, 0.5), roll: between(-0.7, 0.7) };
      this.pending = Array.from({ length: Math.round(between(5, 8)) }, (_, q) => now + q * between(45, 90));
    }
    if (!isFast) this.pending = [];
    this.wasFast = isFast;
    // Particles leave only at a speed of 5 or more, though the queue is made at 0.9; below 0.9 the
    // remainder is dropped. Only the head is looked at, so they go in list order even if a later
    // one drew an earlier time.
    while (Math.abs(vel) >= 5 && this.pending[0] !== undefined && this.pending[0] <= now) {
      this.pending.shift();
      this.throwOff(yaw, vel >= 0 ? 1 : -1);
    }
  }

  private throwOff(yaw: number, direction: number): void {
    this.add(between(1.1, 2), {
      angle: yaw - direction * between(0, 0.2),
      speed: direction * between(2.2, 4.2),
      tilt: this.plane.tilt + between(-0.06, 0.06),
      roll: this.plane.roll + between(-0.08, 0.08),
      radius: between(118, 142),
      outward: between(14, 40),
    });
  }

  private addResident(now: number): void {
    // Set before the count, so residents come one at a time, at least 420 ms apart, and a full
    // circle is checked no more often than that.
    this.nextResident = now + 420;
    if (this.list.filter(({ isResident }) => isResident).length >= MOST_RESIDENT) return;
    this.add(Number.POSITIVE_INFINITY, {
      angle: between(0, 2 * Math.PI),
      speed: between(1.5, 2.2) * eitherWay(),
      tilt: between(0.1, 0.24),
      roll: between(-0.12, 0.12),
      radius: between(122, 146),
      outward: 0,
    });
  }

  private add(max: number, orbit: Orbit): void {
    if (this.list.length >= MOST) return;
    // An endless life is what marks a resident; it leaves when `orbitWant` ends, not by age.
    const isResident = max === Number.POSITIVE_INFINITY;
    const { orbitSpecial, orbitSize, makeOrbitNode } = this.skin;
    const special = isResident && orbitSpecial && chance(orbitSpecial.chance) ? orbitSpecial : null;
    const node = special ? special.make() : makeOrbitNode(this.pick());
    this.front.append(node);
    this.list.push({
      node,
      isFront: true,
      isResident,
      life: 0,
      max,
      retreat: 0,
      size: between(...(special?.size ?? orbitSize)),
      spin: special ? between(40, 80) : between(-160, 160),
      turn: between(0, 360),
      orbit,
    });
  }

  /** false once it is gone. */
  private move(one: Orbiter, dt: number, { orbitWant, dYaw }: FxState): boolean {
    const { orbit } = one;
    one.life += dt;
    const isLeaving = one.isResident ? !orbitWant : one.life > one.max;
    // Leaving takes 0.4 s and coming back 0.3 s. A resident wanted again at a retreat of 0.5
    // returns from there in 0.15 s instead of starting anew.
    one.retreat = clamp(one.retreat + (isLeaving ? dt / 0.4 : -dt / 0.3), 0, 1);
    if (isLeaving && one.retreat >= 1) return false;
    orbit.angle += orbit.speed * dt + dYaw * (one.isResident ? 0.2 : 0.55);
    if (!one.isResident) {
      // Decay by elapsed time, independent of the frame rate: 3 radians per second fall to about 1
      // after a second. An outward speed of 40 adds roughly 25 units of radius at most.
      orbit.speed *= Math.exp(-1.1 * dt);
      orbit.radius += orbit.outward * dt;
      orbit.outward *= Math.exp(-1.6 * dt);
    }
    one.turn += one.spin * dt;
    this.draw(one);
    return true;
  }

  private draw(one: Orbiter): void {
    const { x, y, depth } = orbitPoint(one.orbit);
    const isFront = depth >= 0;
    // Appending a node already in the page moves it, so this is done only when it changes sides.
    if (isFront !== one.isFront) (isFront ? this.front : this.back).append(one.node);
    one.isFront = isFront;
    const grown = Math.min(one.life / 0.3, 1);
    const near = 0.68 + 0.32 * clamp(depth, 0, 1);
    // Grows in smoothly over the first 0.3 s, reaching half size at 0.15 s, and is at most 0.68 of
    // its size behind the head.
    const size = one.size * near * grown ** 2 * (3 - 2 * grown) * (1 - 0.8 * one.retreat ** 2);
    const opacity = size < 0.25 ? 0 : (1 - one.retreat) * (0.55 + 0.45 * near);
    placeParticle(one.node, x, y, one.turn, size, opacity);
  }
}
