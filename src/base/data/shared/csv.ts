// For others to call; the application itself doesn't.
/**
 * Splits comma-separated text into rows of untrimmed fields. A quoted stretch may hold commas, line ends
 * and doubled quotes. A lone quote, as in 27" for inches, is an ordinary character: writers that never quote
 * leave such ones, and each would swallow the rows after it.
 */
export function parseCsvRows(text: string): string[][] {
  const source = text.replace(/\r\n?/g, '\n');
  const rows: string[][] = [];
  let row: string[] = [];
  let field = '';
  let at = 0;
  while (at < source.length) {
    const character = source[at]!;
    const end = character === '"' ? closingQuote(source, at, field.trim() !== '') : -1;
    if (end > 0) {
      field += source.slice(at + 1, end).replaceAll('""', '"');
      at = end + 1;
      continue;
    }
    at++;
    if (character !== ',' && character !== '\n') {
      field += character;
      continue;
    }
    row.push(field);
    field = '';
    if (character === '\n') {
      rows.push(row);
      row = [];
    }
  }
  if (field || row.length > 0) rows.push([...row, field]);
  return rows;
}

/** -1 when the quote opens nothing. Inside a field the stretch must end on the same line. */
function closingQuote(source: string, open: number, insideField: boolean): number {
  let end = source.indexOf('"', open + 1);
  while (end > 0 && source[end + 1] === '"') end = source.indexOf('"', end + 2);
  return insideField && source.slice(open, end).includes('\n') ? -1 : end;
}
