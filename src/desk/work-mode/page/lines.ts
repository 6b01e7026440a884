/*
 * Turns the connections stored in cards into lines with Bézier curves, and gives these out as SVG
 * templates or as canvas paths in bundles. linesOf hands back the same Line for an unchanged
 * connection, and curveOf keeps the curve on it. pathsOf relies on both, as it compares curves by
 * identity to see which bundles it can keep in module state.
 */
import { svg, type TemplateResult } from 'lit-html';
import type { wmConnection, wmNode } from '../../../shell/store/shared/records/desk';
import { type Curve, computeEdgeGeometry } from '../shared/graph';
import { getPortPosition, type SizeOf } from '../shared/view';
import { marks } from './marks';

/** A connection as it is drawn. */
export interface Line {
  edge: wmConnection;
  from: wmNode;
  to: wmNode;
  /** Kept until one of its cards changes: there are thousands. */
  curve?: Curve;
}

export type LineMark = '' | 'highlighted' | 'dimmed';

/**
 * Keyed by the connection object itself, so an entry can go when its connection does. Changing a
 * connection's ports in place would leave the old curve standing.
 */
const known = new WeakMap<wmConnection, Line>();

/** Of all connections whose cards are both there. */
export function linesOf(nodes: readonly wmNode[]): Line[] {
  const cards = new Map(nodes.map((node) => [node.id, node]));
  const lines: Line[] = [];
  for (const from of nodes) {
    for (const edge of from.connections) {
      const to = cards.get(edge.nodeId);
      if (!to) continue;
      let line = known.get(edge);
      // Cards are compared by identity: a card replaced by a new record gets a new Line, which has
      // no curve yet.
      if (line?.from !== from || line.to !== to) {
        line = { edge, from, to };
        known.set(edge, line);
      }
      lines.push(line);
    }
  }
  return lines;
}

export function curveOf(line: Line, sizeOf: SizeOf): Curve {
  const { edge, from, to } = line;
  // `sizeOf` counts only the first time. A size that changes while both card records stay the same
  // doesn't reach a curve that is already there.
  line.curve ??= computeEdgeGeometry(
    getPortPosition(from, edge.fromPort, sizeOf),
    getPortPosition(to, edge.toPort, sizeOf),
    edge.fromPort,
    edge.toPort,
  );
  return line.curve;
}

export const touches = ({ from, to }: Line, id: string | undefined): boolean => from.id === id || to.id === id;

function markOf({ from, to }: Line): LineMark {
  const { chain } = marks;
  if (!chain) return '';
  // Both ends have to be in the chain. With A and B in it, A→B is highlighted and B→C is dimmed.
  return chain.has(from.id) && chain.has(to.id) ? 'highlighted' : 'dimmed';
}

/** Lines that a canvas draws together. */
interface Bundle {
  curves: readonly Curve[];
  chain: typeof marks.chain;
  paths: ReadonlyMap<LineMark, Path2D>;
}

const BUNDLE_SIZE = 250;
let bundles: readonly Bundle[] = [];

function bundleOf(lines: readonly Line[], sizeOf: SizeOf): Bundle {
  // One path for each mark, so that a whole bundle needs only a few strokes.
  const paths = new Map<LineMark, Path2D>();
  const curves = lines.map((line) => {
    const curve = curveOf(line, sizeOf);
    const [from, first, second, to] = curve;
    const mark = markOf(line);
    const path = paths.get(mark) ?? new Path2D();
    paths.set(mark, path);
    path.moveTo(from.x, from.y);
    path.bezierCurveTo(first.x, first.y, second.x, second.y, to.x, to.y);
    return curve;
  });
  return { curves, chain: marks.chain, paths };
}

/** All lines but those of one card, for drawing on a canvas. Of thousands, only bundles with a changed line are made anew. */
export function pathsOf(lines: readonly Line[], exceptId: string | undefined, sizeOf: SizeOf): [LineMark, Path2D][] {
  bundles = Array.from({ length: Math.ceil(lines.length / BUNDLE_SIZE) }, (_, index) => {
    // Cut into slices before the card's lines are taken out: 600 lines give 250, 250 and 100.
    // Filtering first would shift all later lines into other places and make their bundles anew.
    const all = lines.slice(index * BUNDLE_SIZE, (index + 1) * BUNDLE_SIZE);
    const part = all.filter((line) => !touches(line, exceptId));
    const former = bundles[index];
    // A new chain is a new set and so remakes all bundles. A line without a curve differs from any
    // kept one.
    const isSame =
      former?.chain === marks.chain &&
      former.curves.length === part.length &&
      part.every(({ curve }, place) => curve === former.curves[place]);
    return isSame ? former : bundleOf(part, sizeOf);
  });
  return bundles.flatMap(({ paths }) => [...paths]);
}

export const pathOf = ([from, first, second, to]: Curve): string =>
  `M${from.x} ${from.y}C${first.x} ${first.y} ${second.x} ${second.y} ${to.x} ${to.y}`;

export function drawLine(line: Line, sizeOf: SizeOf): TemplateResult {
  const path = pathOf(curveOf(line, sizeOf));
  return svg`<path class="line-hitarea" d=${path} data-from=${line.from.id} data-to=${line.to.id}><title>点击删除连线</title></path><path class="wm-line ${markOf(line)}" d=${path}></path>`;
}
