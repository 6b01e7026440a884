import { Parser } from 'htmlparser2';

/** The text of a document from its HTML: each paragraph for itself, and tables with their columns. */
export function wordText(html: string): string {
  const blocks: string[] = [];
  /** The rows of the tables that are open, the innermost last. */
  const tables: string[][][] = [];
  let text = '';
  const endBlock = (): void => {
    const block = text.trimEnd();
    text = '';
    if (!block.trim()) return;
    const row = tables.at(-1)?.at(-1);
    if (!row) blocks.push(block);
    else row.push(`${row.pop() ?? ''} ${block.replaceAll('|', '／')}`.replace(/\s+/g, ' ').trim());
  };
  const parser = new Parser({
    onopentag(name) {
      if (name === 'table') {
        endBlock();
        tables.push([]);
      } else if (name === 'tr') tables.at(-1)?.push([]);
      else if (name === 'td' || name === 'th') tables.at(-1)?.at(-1)?.push('');
      else if (name === 'ol' || name === 'ul') endBlock();
      else if (name === 'br') text += '\n';
    },
    ontext(piece) {
      text += piece;
    },
    onclosetag(name) {
      if (/^(?:p|h\d|li|td|th)$/.test(name)) endBlock();
      if (name !== 'table') return;
      text = tables
        .pop()!
        .map((row) => `| ${row.join(' | ')} |`)
        .join('\n');
      endBlock();
    },
  });
  parser.end(html);
  endBlock();
  return blocks.join('\n\n');
}
