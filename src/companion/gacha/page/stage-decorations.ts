/*
 * Fills the layer around the pet with nine small drawings, each an SVG text wrapped in a `div` of
 * its own. Their keys seed the trembling of the lines, so a drawing keeps its form from one visit
 * to the next.
 */
import { html, render } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { placed } from '../../engine/shared/svg-text';
import { arrow, picture, type Shape, shape, tape } from '../shared/drawings/doodles';
import { drawing } from './drawing';

const BLUSH = 'rgba(244, 184, 197, 0.55)';
const PAPER = 'rgba(247, 220, 196, 0.55)';

/**
 * `shape` draws about the origin, so it is moved to the middle: a size of 28 puts it at 14, 14.
 */
const shapeOf = (name: Shape, key: string, size: number, fill?: string): string =>
  picture(size, size, placed([size / 2, size / 2], 0, shape(name, key, size, fill)));

/** The style sheet places them in this order. */
const decorations = (): string[] => [
  tape('deco-tape-a'),
  tape('deco-tape-b'),
  arrow('deco-arrow'),
  shapeOf('moon', 'deco-moon-a', 28, PAPER),
  shapeOf('star', 'deco-star-l', 16),
  shapeOf('heart', 'deco-heart-l', 22, BLUSH),
  shapeOf('heart', 'deco-heart-r', 16),
  shapeOf('star', 'deco-star-r', 22, PAPER),
  shapeOf('moon', 'deco-moon-r', 18),
];

/** Tape, arrow, moons, stars and hearts around the pet. */
export function decorateStage(): void {
  const layer = byId('pet-doodle-deco');
  // A filled layer is left alone, so repeated calls cost nothing.
  if (!layer || layer.hasChildNodes()) return;
  render(
    decorations().map((one) => html`<div class="pet-doodle-item">${drawing(one)}</div>`),
    layer,
  );
}
