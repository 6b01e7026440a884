import type { wmNode, wmProject } from '../../../shell/store/shared/records/desk';
import { type ChainMode, collectRelated } from '../shared/graph';
import { wordsOn } from '../shared/records';
import { currentNodes } from './projects';

/** A text that is being typed on its card. */
export interface Edit {
  field: 'title' | 'content';
  /** The card as it was before. */
  before: wmNode;
  project: wmProject;
  /** What the card held there when this text was last stored or taken over. */
  seen: string;
  /** A card that was just added keeps its first title when that is emptied. */
  isNew: boolean;
}

/** What is marked on the canvas. Cards are drawn by it, so that marks outlive every redraw. */
export const marks = {
  selectedId: null as string | null,
  /** The chain that is picked out, as it was when that began. */
  chain: null as ReadonlySet<string> | null,
  query: '',
  edit: null as Edit | null,
};

export function startChain(id: string, mode: ChainMode): void {
  marks.chain = collectRelated(currentNodes(), id, mode);
}

export const editOf = (id: string): Edit | null => (marks.edit?.before.id === id ? marks.edit : null);

/** The cards whose title or content has the query in it. */
export function searchHits(): ReadonlySet<string> | null {
  const query = marks.query.toLowerCase();
  if (!query) return null;
  const hits = currentNodes().filter((node) => `${node.title}\n${wordsOn(node)}`.toLowerCase().includes(query));
  return new Set(hits.map(({ id }) => id));
}

/** The cards are others now. What is being typed goes on where its card is still there. */
export function dropMarks(): void {
  const isThere = (id: string): boolean => currentNodes().some((node) => node.id === id);
  marks.chain = null;
  if (marks.selectedId && !isThere(marks.selectedId)) marks.selectedId = null;
  if (marks.edit && !isThere(marks.edit.before.id)) marks.edit = null;
}
