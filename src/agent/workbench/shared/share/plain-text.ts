import { withoutEmphasis } from '../../../../shell/ui/shared/emphasis';

/** A line of a share picture before it is wrapped. */
export interface PlainLine {
  text: string;
  keepsBlanks: boolean;
}

/** What stands behind its beginning names the language. */
const FENCE = /```(?:[^\n`]*\n)?([\s\S]*?)```/;

/** The head of a table, the line below it, which only says that it is one, and the other rows. */
const TABLE = /^(.*\|.*\n)[ \t]*\|?(?:[ \t]*:?-+:?[ \t]*\|)+(?:[ \t]*:?-+:?)?[ \t]*(?:\n|$)((?:.*\|.*(?:\n|$))*)/gm;
const RULE = /^[ \t]*([-*_=])(?:[ \t]*\1){2,}[ \t]*$/gm;

/** Addresses such as `…/X_(Y)` have brackets of their own. */
const IMAGE_OR_LINK = /!?\[([^\]]*)\]\((?:[^()]|\([^()]*\))*\)/g;

const plainRow = (row: string): string =>
  row
    .replace(/^[ \t]*\||\|[ \t]*$/g, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|') || '—')
    .join(' · ');

/** What stands outside code, without its marks. */
function cleanProse(text: string): string {
  const codes: string[] = [];
  // Inline code is put aside: its stars and brackets are no marks.
  const put = (code: string): string => `\uE000${codes.push(code) - 1}\uE001`;
  const prose = text
    .replace(/`([^`]+)`/g, (_, code: string) => put(code))
    .replace(/^\s*>\s?/gm, '')
    .replace(TABLE, (_, head: string, rows: string) => (head + rows).replace(/.+/g, plainRow))
    .replace(/^[ \t]*={2,}[ \t]*(\S.*?)[ \t]*={2,}[ \t]*$/gm, '$1')
    .replace(RULE, '')
    .replace(/^[ \t]*(?:(?:[-*+]|\d+[.、])[ \t]+)?\[([ xX])\](?!\()[ \t]*/gm, (_, mark: string) =>
      mark === ' ' ? '☐ ' : '☑ ',
    )
    .replace(/\n{3,}/g, '\n\n')
    .replace(/[ \t]+(?=\n)/g, '')
    .replace(/^[ \t]*[-*+]\s+/gm, '· ')
    .replace(/[ \t]{2,}/g, ' ');
  return withoutEmphasis(prose)
    .replace(IMAGE_OR_LINK, '$1')
    .replace(/^#{1,6}\s+/gm, '')
    .replace(/^\s*\d+[.、]\s+/gm, '')
    .replace(/\uE000(\d+)\uE001/g, (_, index: string) => codes[Number(index)] ?? '');
}

const EMPTY: PlainLine = { text: '（空消息）', keepsBlanks: false };

/** What a person has typed holds no marks: "3. 做饭" and "- 200 买菜" are meant as they stand. */
export function linesAsWritten(typed: string): PlainLine[] {
  const text = typed
    .replace(/\r\n/g, '\n')
    .replace(/^(?:[ \t]*\n)+/, '')
    .trimEnd();
  return text === '' ? [EMPTY] : text.split('\n').map((line) => ({ text: line, keepsBlanks: true }));
}

const isBlank = ({ text }: PlainLine): boolean => text.trim() === '';

/** The Markdown of a message as lines that anyone can read. */
export function plainLines(markdown: string): PlainLine[] {
  const lines = markdown
    .replace(/\r\n/g, '\n')
    .split(FENCE)
    .flatMap((part, index): PlainLine[] => {
      const keepsBlanks = index % 2 === 1;
      const text = keepsBlanks
        ? part.replace(/\n$/, '').replace(/\t/g, '    ')
        : cleanProse(part.replace(/^\n|\n$/g, ''));
      return text === '' ? [] : text.split('\n').map((line) => ({ text: line, keepsBlanks }));
    });
  const first = lines.findIndex((line) => !isBlank(line));
  if (first < 0) return [EMPTY];
  return lines.slice(first, lines.findLastIndex((line) => !isBlank(line)) + 1);
}
