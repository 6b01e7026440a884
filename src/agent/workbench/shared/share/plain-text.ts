import { ownValue } from '../../../../base/data/shared/objects';
import { withoutEmphasis } from '../../../../shell/ui/shared/emphasis';

/** A line of a share picture before it is wrapped. */
export interface PlainLine {
  text: string;
  keepsBlanks: boolean;
}

/** What stands behind its beginning names the language. One that begins with more signs may hold others. */
const FENCE = /(?<!`)(`{3,})(?!`)(?:[^\n`]*\n)?([\s\S]*?)\1(?!`)/;
/** A reply may have been stopped in the middle of its code. */
const OPEN_FENCE = /(?<=^|\n)[ \t]*`{3,}[^\n`]*\n?([\s\S]*)$/;

/** The head of a table, the line below it, which only says that it is one, and the other rows. */
const TABLE = /^(.*\|.*\n)[ \t]*\|?(?:[ \t]*:?-+:?[ \t]*\|)+(?:[ \t]*:?-+:?)?[ \t]*(?:\n|$)((?:.*\|.*(?:\n|$))*)/gm;
const RULE = /^[ \t]*([-*_=])(?:[ \t]*\1){2,}[ \t]*$/gm;

const BREAK = /<br\s*\/?>/gi;

const plainRow = (row: string): string =>
  row
    .replace(/^[ \t]*\||\|[ \t]*$/g, '')
    .split('|')
    .map((cell) => cell.trim().replace(BREAK, ' / ') || '—')
    .join(' · ');

/** Elements that only say how their words look. "a<b 且 c>d" is none. */
const ELEMENTS =
  /<\/?(?:b|big|center|del|details|div|em|font|i|ins|kbd|mark|p|s|small|span|strong|sub|summary|sup|u)(?:\s+(?:open|[\w-]+=(?:"[^"]*"|'[^']*'|[^\s"'<>]+)))*\s*\/?>/gi;
const SIGNS: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' };

/** Models write HTML where Markdown has no mark of its own. */
const withoutHtml = (text: string): string =>
  text
    .replace(BREAK, '\n')
    .replace(ELEMENTS, '')
    .replace(/<(https?:[^<>\s]+)>/g, '$1')
    .replace(/&(?:#(\d{1,6})|([a-z]+));/g, (all, code?: string, name = '') =>
      code ? String.fromCodePoint(Number(code)) : (ownValue(SIGNS, name) ?? all),
    );

/** Of a link or picture; it may hold brackets itself. */
const ADDRESS = String.raw`\((?:[^()]|\([^()]*\))*\)`;
const PICTURE = new RegExp(String.raw`!\[([^\]]*)\]${ADDRESS}`, 'g');
const LINK = new RegExp(String.raw`\[([^\]]+)\]${ADDRESS}`, 'g');

/** What stands outside code, without its marks. */
function cleanProse(text: string): string {
  const asWritten: string[] = [];
  // Inline code and signs behind a "\" are put aside: they are no marks.
  const put = (_: string, part: string): string => `\uE000${asWritten.push(part) - 1}\uE001`;
  const prose = text
    .replace(/`([^`]+)`/g, put)
    .replace(/\\([!-/:-@[-`{-~])/g, put)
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
  return withoutHtml(withoutEmphasis(prose))
    .replace(PICTURE, '$1')
    .replace(LINK, '$1')
    .replace(/^#{1,6}\s+/gm, '')
    .replace(/^\s*\d+[.、]\s+/gm, '')
    .replace(/\uE000(\d+)\uE001/g, (_, index: string) => asWritten[Number(index)] ?? '');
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
  const parts = markdown
    .replace(/\r\n/g, '\n')
    .split(FENCE)
    .filter((_, at) => at % 3 !== 1);
  const lines = [...parts.slice(0, -1), ...parts.at(-1)!.split(OPEN_FENCE)].flatMap((part, index): PlainLine[] => {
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
