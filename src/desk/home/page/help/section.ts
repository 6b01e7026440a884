export interface HelpSection {
  /** Its entry in the list, and its name in the search. */
  title: string;
  /** Markdown. What stands in `[[ ]]` is a key, or something to be typed as it stands. */
  text: string;
  /** Has no entry in the list: the search leads to it. */
  isHidden?: true;
}

/** A Markdown table. */
export function table(head: readonly string[], rows: readonly (readonly (string | number)[])[]): string {
  const line = (cells: readonly (string | number)[]): string => `| ${cells.join(' | ')} |`;
  return [line(head), line(head.map(() => '---')), ...rows.map(line)].join('\n');
}

/** The last part of the sections that have keys of their own. */
export const shortcuts = (rows: Readonly<Record<string, string>>): string =>
  `### 快捷键\n\n${table(
    ['按键', '作用'],
    Object.entries(rows).map(([key, effect]) => [`[[${key}]]`, effect]),
  )}`;
