import { svg } from '../../../base/dom/page/elements';
import { ANGER, popScale } from '../shared/particles';

/** The comic anger mark: four strokes that bend away from the middle, like swollen veins. */
const CROSS_PATH =
  'M-2.2 -7 C-2.4 -4 -4 -2.4 -7 -2.2 M2.2 -7 C2.4 -4 4 -2.4 7 -2.2 M7 2.2 C4 2.4 2.4 4 2.2 7 M-2.2 7 C-2.4 4 -4 2.4 -7 2.2';

const SIZE = 1.55;
const FADE = 0.28;

/** The mark at the head of an angry character: pops up, pulses as long as the anger lasts, and shrinks away. */
export class AngerSticker {
  private on = false;
  /** Seconds since it was switched. */
  private t = 0;
  private element: SVGElement | null = null;

  set(on: boolean): void {
    if (on === this.on) return;
    this.on = on;
    this.t = 0;
  }

  tick(dt: number, layer: Element): void {
    if (!this.on && !this.element) return;
    this.t += dt;
    if (this.on) this.show(layer);
    else this.fade();
  }

  /** The drawing it was in is gone. */
  forget(): void {
    this.element = null;
  }

  private show(layer: Element): void {
    if (!this.element) {
      const round = { 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
      const look = { d: CROSS_PATH, fill: 'none', stroke: ANGER, 'stroke-width': 3.6, ...round };
      this.element = svg('path', { ...look, 'data-kind': 'anger-sticker' });
      layer.append(this.element);
    }
    const steady = this.t >= 0.3;
    const scale = SIZE * popScale(this.t) + (steady ? 0.06 * Math.sin(9.4 * this.t) : 0);
    this.write(steady ? 7 * Math.sin(6.2 * this.t) : 0, scale, Math.min(1, this.t / 0.12));
  }

  private fade(): void {
    const left = 1 - this.t / FADE;
    if (left >= 0) this.write(0, 0.2 + 1.35 * left, left);
    else {
      this.element?.remove();
      this.element = null;
    }
  }

  private write(degrees: number, scale: number, opacity: number): void {
    const transform = `translate(154 40) rotate(${degrees.toFixed(1)}) scale(${scale.toFixed(3)})`;
    this.element?.setAttribute('transform', transform);
    this.element?.setAttribute('opacity', opacity.toFixed(2));
  }
}
