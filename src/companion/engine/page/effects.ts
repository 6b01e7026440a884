/*
 * Turns effects asked for by name into particles, each drawn as an SVG element inside the figure.
 * Their specs pass through `emitSpecs`, which refuses while quiet and holds the page to one shared
 * count; `tick` then ages, draws and retires what began. Fireworks and sleep marks are timed in
 * `tick` too, so nothing moves unless the owner keeps calling it. After a redraw `rebind` must
 * run, and `destroy` gives the places back.
 */
import type { Random } from '../../../base/data/shared/ids';
import { svg } from '../../../base/dom/page/elements';
import type { EffectColors, Particle, ParticleShape } from '../shared/particles';
import * as particles from '../shared/particles';
import { AngerSticker } from './anger-sticker';
import { linePath, PARTICLE_SHAPES } from './particle-shapes';

/** Live particles on the whole page, however many characters celebrate together. */
const CAP = 60;
/**
 * Sum of the `particles` lengths of all FX objects, so every change to such a list must change
 * this too. A missed subtraction would take places from all characters for good.
 */
let live = 0;
export const activeCount = (): number => live;

/** Seconds between two rising Zs. */
const Z_PAUSE = 0.85;

interface LiveParticle extends Particle {
  element: SVGElement;
}

interface EffectOptions {
  palette: EffectColors;
  rng?: Random;
  /** While it says true, no effect begins. */
  quiet: () => boolean;
}

/**
 * Comic effects around one drawn character: smoke, hearts, tears, fireworks. Particles die by themselves; their
 * elements wait, hidden, for the next one of their shape.
 */
export class FX {
  private readonly palette: EffectColors;
  private readonly rng: Random;
  private readonly quiet: () => boolean;
  private particles: LiveParticle[] = [];
  private pools = new Map<ParticleShape, SVGElement[]>();
  private back: Element | null = null;
  private front: Element | null = null;
  private sleeping = false;
  /**
   * Seconds left until the next Z; at 0 the first one comes with the next tick.
   */
  private nextZ = 0;
  private show: { t: number; shots: number[] } | null = null;
  private readonly sticker = new AngerSticker();

  constructor(
    private svg: Element,
    { palette, rng = Math.random, quiet }: EffectOptions,
  ) {
    this.palette = palette;
    this.rng = rng;
    this.quiet = quiet;
    this.mount();
  }

  /** Inside the figure's root, so that effects move with the body. */
  private mount(): void {
    // Without a `.lw-root` both groups stay null, and `emitSpecs` then begins nothing. Groups
    // already present are taken again, so mounting twice makes no second pair.
    const root = this.svg.querySelector('.lw-root');
    const group = (name: string): Element | null =>
      root && (root.querySelector(`.${name}`) ?? svg('g', { class: name }));
    this.back = group('lw-fx-back');
    this.front = group('lw-fx-front');
    if (this.back) root!.prepend(this.back);
    if (this.front) root!.append(this.front);
  }

  /** After the whole portrait was drawn anew. */
  rebind(drawing: Element): void {
    // Pooled elements are dropped because they sit in the old drawing. Sleep and a running show
    // are kept, so they go on in the new one.
    this.clearParticles();
    this.pools.clear();
    this.sticker.forget();
    this.svg = drawing;
    this.mount();
  }

  clearParticles(): void {
    live -= this.particles.length;
    this.particles = [];
  }

  /** Gives how many began; what finds no room is dropped. */
  emitSpecs(specs: Particle[]): number {
    if (!this.front || this.quiet()) return 0;
    // Cut before mapping, so that no element is taken for a spec without room: with 57 live and 6
    // specs, 3 begin.
    const begun = specs.slice(0, Math.max(0, CAP - live)).map((spec) => ({ ...spec, element: this.elementFor(spec) }));
    this.particles.push(...begun);
    live += begun.length;
    return begun.length;
  }

  private elementFor(spec: Particle): SVGElement {
    const { make, paint } = PARTICLE_SHAPES[spec.shape];
    // A pooled element may come from the other layer and is then moved. It starts at opacity 0 and
    // shows once `draw` has placed it.
    const element = this.pools.get(spec.shape)?.pop() ?? make();
    const layer = spec.back ? this.back! : this.front!;
    if (element.parentNode !== layer) layer.append(element);
    write(element, { opacity: 0, 'data-kind': spec.kind, ...paint(spec) });
    return element;
  }

  /**
   * Only sets the timetable; `tickFireworks` launches the rockets. A second call replaces a
   * running show, and quiet is asked for each rocket, not here.
   */
  celebrate(): void {
    this.show = { t: 0, shots: particles.scheduleFireworks(this.rng) };
  }

  speedLines(direction: 'v' | 'h'): void {
    this.emitSpecs(particles.spawnSpeedLines(this.rng, this.palette.ink, direction));
  }

  questionMark(sign: number): void {
    this.emitSpecs(particles.spawnQuestion(this.rng, this.palette.ink, sign));
  }

  thoughtBubble(step?: number): void {
    this.emitSpecs(particles.spawnThought(this.rng, this.palette.ink, step));
  }

  entrance(): void {
    this.emitSpecs(particles.spawnEntrance(this.rng, this.palette));
  }

  tears(): void {
    this.emitSpecs(particles.spawnTear(this.rng, this.palette.ink));
  }

  hahas(i?: number): void {
    this.emitSpecs(particles.spawnHa(this.rng, this.palette.ink, i));
  }

  notes(): void {
    this.emitSpecs(particles.spawnNote(this.rng, this.palette.ink));
  }

  heartPop(): void {
    this.emitSpecs(particles.spawnHeart(this.rng, this.palette));
  }

  hi(): void {
    this.emitSpecs(particles.spawnHi(this.rng, this.palette.ink));
  }

  shiverLines(): void {
    this.emitSpecs(particles.spawnShiverLines(this.rng, this.palette.ink));
  }

  orbitStar(step?: number): void {
    this.emitSpecs(particles.spawnOrbitStar(this.rng, this.palette, step));
  }

  setZZZ(on: boolean): void {
    this.sleeping = on;
    if (!on) this.nextZ = 0;
  }

  setAnger(on: boolean): void {
    this.sticker.set(on && !this.quiet());
  }

  /** Seconds. */
  tick(dt: number): void {
    // Particles come last, so a rocket or Z begun in this tick is also stepped and drawn in it.
    this.tickFireworks(dt);
    this.tickSleep(dt);
    if (this.front) this.sticker.tick(dt, this.front);
    this.tickParticles(dt);
  }

  private tickFireworks(dt: number): void {
    if (!this.show) return;
    this.show.t += dt;
    // Needs ascending times, as only the first is looked at. With shots at 0.2, 0.25 and 0.9 and
    // `t` at 0.3, two rockets start and the third waits.
    for (; this.show.shots.length > 0 && this.show.shots[0]! <= this.show.t; this.show.shots.shift())
      this.emitSpecs(particles.spawnRocket(this.rng));
    if (this.show.shots.length === 0) this.show = null;
  }

  private tickSleep(dt: number): void {
    if (!this.sleeping) return;
    this.nextZ -= dt;
    if (this.nextZ > 0) return;
    this.emitSpecs(particles.spawnZ(this.rng, this.palette.ink));
    this.nextZ = Z_PAUSE;
  }

  private tickParticles(dt: number): void {
    const dead: LiveParticle[] = [];
    // The dead are only collected here: a burst pushed during the filter would land in the old
    // array and be lost, while `live` still counted it.
    this.particles = this.particles.filter((particle) => {
      const alive = particles.stepParticle(particle, dt);
      if (alive) draw(particle);
      else dead.push(particle);
      return alive;
    });
    live -= dead.length;
    for (const { shape, element } of dead) {
      element.setAttribute('opacity', '0');
      this.pools.set(shape, [...(this.pools.get(shape) ?? []), element]);
    }
    // Only now: a burst may use the place of its rocket.
    for (const { burst, x, y } of dead) if (burst) this.emitSpecs(particles.spawnBurst(this.rng, x, y, burst.hue));
  }

  destroy(): void {
    this.show = null;
    this.sleeping = false;
    this.clearParticles();
    this.sticker.set(false);
    this.sticker.forget();
  }
}

/**
 * Undefined takes the attribute away, since a pooled element still carries what its last particle
 * wrote.
 */
function write(element: Element, attributes: Record<string, string | number | undefined>): void {
  for (const [name, value] of Object.entries(attributes))
    if (value === undefined) element.removeAttribute(name);
    else element.setAttribute(name, String(value));
}

/**
 * A streak's angle is stored first, because `place` reads it further down. A shape without a
 * `scale` function gets no scale part.
 */
function draw(p: LiveParticle): void {
  if (p.streak) {
    const { rot, len } = particles.streakOf(p);
    p.rot = rot;
    p.element.setAttribute('d', linePath(len));
  }
  const scale = PARTICLE_SHAPES[p.shape].scale?.(p);
  const place = `translate(${p.x.toFixed(1)} ${p.y.toFixed(1)}) rotate(${p.rot.toFixed(0)})`;
  p.element.setAttribute('transform', scale === undefined ? place : `${place} scale(${scale.toFixed(2)})`);
  if (p.shape === 'ring') p.element.setAttribute('r', p.r.toFixed(1));
  p.element.setAttribute('opacity', particles.opacityOf(p).toFixed(2));
}
