const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** Begins a block of its own for sure: neither indented nor perhaps the next item of a list. */
const NEW_BLOCK = /^[^\s\-*+\d]/;

interface StreamedMarkdown {
  /** Up to here the text is made of blocks that nothing can change any more. */
  finished: number;
  /** What follows is inside a code block. */
  inCode: boolean;
}

/** Looks how far a growing Markdown text is settled, from an earlier `finished` on. */
export function readStreamed(text: string, from: number): StreamedMarkdown {
  let finished = from;
  let fence = '';
  let afterBlank = false;
  let start = from;
  for (const line of text.slice(from).split('\n')) {
    const [, marks = '', rest = ''] = FENCE.exec(line) ?? [];
    if (!fence && afterBlank && NEW_BLOCK.test(line)) finished = start;
    if (!fence) fence = marks;
    else if (marks.startsWith(fence) && !rest.trim()) fence = '';
    afterBlank = !line.trim();
    start += line.length + 1;
  }
  return { finished, inCode: fence !== '' };
}

/** Lines that are not yet what they will be: "-" under a paragraph would make it a heading, "|…|" is no table yet. */
const UNCERTAIN_LINE = /(?:^|\n)[ \t]*(?:[-*+=#>]+|\d+[.)]?|`{1,3})[ \t]*$/;
const UNCERTAIN_TABLE = /(?:^|\n\n)\|[^\n]*(?:\n[|\s:-]*)?$/;
const OPEN_LINK = /!?\[([^\]\n]*)(?:\](?:\([^)\n]*)?)?$/;

/** The end of a growing text, so that no mark shows that only waits for its other half. */
export function closeMarks(text: string): string {
  const certain = text.replace(UNCERTAIN_TABLE, '').replace(UNCERTAIN_LINE, '').replace(OPEN_LINK, '$1');
  const paragraph = certain.slice(certain.lastIndexOf('\n\n') + 1);
  const open = ['`', '**'].filter((mark) => paragraph.split(mark).length % 2 === 0);
  return open.reduce(
    (closed, mark) => (closed.endsWith(mark) ? closed.slice(0, -mark.length) : closed + mark),
    certain,
  );
}
