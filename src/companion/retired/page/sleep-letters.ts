import { svg } from '../../../base/dom/page/elements';
import { fade, put, rotate, transform, translate } from './drawing';

const FONT = {
  'font-family': "'Space Grotesk', 'Noto Sans SC', sans-serif",
  'font-weight': 700,
  'font-style': 'italic',
  'text-anchor': 'middle',
};

/** Three letters that drift up at the head's right, each a third of the way behind the last. */
export class SleepLetters {
  readonly nodes: SVGTextElement[];

  constructor(color = '#A8A296') {
    this.nodes = [0, 1, 2].map(() => svg('text', { x: 0, y: 0, fill: color, opacity: 0, ...FONT }, 'z'));
  }

  /** `now` in ms. */
  update(strength: number, now: number): void {
    this.nodes.forEach((node, z) => {
      if (!(strength > 0)) {
        put(node, 'opacity', 0);
        return;
      }
      const p = (now * 0.00033 + z / 3) % 1;
      fade(node, (p < 0.18 ? p / 0.18 : 1 - (p - 0.18) / 0.82) * 0.8 * strength);
      put(node, 'font-size', (12 + 11 * p).toFixed(1));
      transform(node, translate(186 + 34 * p + 4 * Math.sin(9 * p), 52 - 42 * p), rotate(-10 + 14 * p));
    });
  }
}
