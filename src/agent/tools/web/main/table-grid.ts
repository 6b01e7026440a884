export interface Cell {
  text: string;
  /** How many columns and rows it covers. */
  columns: number;
  rows: number;
}

/** Longer texts aren't repeated. */
const SHORT = 100;
/** Tables of mostly nothing are none. */
const MAX_PLACES = 1_000_000;

/**
 * Puts each cell under its column. A merged one stands in every place that it covers, unless it is a whole row.
 * null: the table has no sensible size.
 */
export function gridOf(rows: readonly Cell[][]): string[][] | null {
  const grid: string[][] = rows.map(() => []);
  let width = 0;
  let places = 0;
  for (const [top, row] of rows.entries()) {
    let left = 0;
    for (const { text, columns, rows: height } of row) {
      while (grid[top]![left] !== undefined) left++;
      width = Math.max(width, left + 1);
      const lines = grid.slice(top, top + height);
      places += lines.length * columns;
      if (places > MAX_PLACES) return null;
      const repeated = text.length > SHORT || (row.length === 1 && left === 0) ? '' : text;
      for (const line of lines) for (let column = left; column < left + columns; column++) line[column] ??= repeated;
      grid[top]![left] = text;
    }
  }
  if (width * rows.length > MAX_PLACES) return null;
  return grid
    .filter((_line, i) => rows[i]!.length > 0)
    .map((line) => Array.from({ length: width }, (_, i) => line[i] ?? ''));
}
