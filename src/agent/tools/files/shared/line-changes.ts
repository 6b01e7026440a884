import { linesOf } from '../../../../base/data/shared/text';
import type { LineChange } from '../../../../shell/bridge/shared/types';
import { computeDiff } from './line-diff';

/** Side by side: the lines that both texts have, and between these what is gone and what is new. */
export const diffLines = (before: string, after: string): LineChange[] =>
  computeDiff(linesOf(before), linesOf(after)).map((entry) => {
    if (entry.type === 'modify') return { before: entry.old, after: entry.new };
    const { type, content } = entry;
    return { before: type === 'add' ? null : content, after: type === 'delete' ? null : content };
  });

/** Only where they differ, in more than empty lines. Those that are only spaced anew, as in a table, come last. */
export function changedLines(before: string, after: string): LineChange[] {
  const isChange = (row: LineChange): boolean =>
    row.before !== row.after && !!(row.before?.trim() || row.after?.trim());
  const changes = diffLines(before, after).filter(isChange);
  return [...changes.filter((row) => !isSpacing(row)), ...changes.filter(isSpacing)];
}

const isSpacing = ({ before, after }: LineChange): boolean =>
  before !== null && before.replace(/\s+/g, '') === after?.replace(/\s+/g, '');
