/** As JSON: a model reads each part whole. */
const MAX_PART = 45_000;

export interface TextPart {
  content: string;
  /** Counted from 1. */
  part: number;
  parts: number;
}

/** One part of a long text, cut between lines where it can be. Behind the last one there is nothing. */
export function partOf(text: string, part: number): TextPart {
  const parts = partsOf(text);
  const content = parts[part - 1];
  if (content === undefined) throw new Error(`只有 ${parts.length} 个部分，没有第 ${part} 部分`);
  return { content, part, parts: parts.length };
}

function partsOf(text: string): string[] {
  const parts: string[] = [];
  let current = '';
  let left = MAX_PART;
  for (const line of text.match(/[^\n]{0,10000}\n?/gu) ?? []) {
    const length = JSON.stringify(line).length;
    if (length > left && current) {
      parts.push(current);
      [current, left] = ['', MAX_PART];
    }
    current += line;
    left -= length;
  }
  return [...parts, ...(current || parts.length === 0 ? [current] : [])];
}
