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
  line.curve ??= computeEdgeGeometry(
    getPortPosition(from, edge.fromPort, sizeOf),
    getPortPosition(to, edge.toPort, sizeOf),
    edge.fromPort,
    edge.toPort,
  );
  return line.curve;
}

export const touches = ({ from, to }: Line, id: string | undefined): boolean => from.id === id || to.id === id;

export function markOf({ from, to }: Line): LineMark {
  const { chain } = marks;
  if (!chain) return '';
  return chain.has(from.id) && chain.has(to.id) ? 'highlighted' : 'dimmed';
}

export const pathOf = ([from, first, second, to]: Curve): string =>
  `M${from.x} ${from.y}C${first.x} ${first.y} ${second.x} ${second.y} ${to.x} ${to.y}`;

export function drawLine(line: Line, sizeOf: SizeOf): TemplateResult {
  const path = pathOf(curveOf(line, sizeOf));
  return svg`<path class="line-hitarea" d=${path} data-from=${line.from.id} data-to=${line.to.id}><title>点击删除连线</title></path><path class="wm-line ${markOf(line)}" d=${path}></path>`;
}
