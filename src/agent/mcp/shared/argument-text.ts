/**
 * Arguments as they are typed: apart by blanks, those with blanks in quotes, which may be Chinese ones. A quote that stays
 * open is a character.
 */
export function readArguments(text: string): string[] {
  const words = text.match(/(?:"[^"]*"|'[^']*'|“[^”]*”|\S)+/g) ?? [];
  return words.map((word) => word.replace(/"([^"]*)"|'([^']*)'|“([^”]*)”/g, '$1$2$3'));
}

/** `readArguments` reads them again as they were. */
export const writeArguments = (args: readonly string[]): string => args.map(written).join(' ');

function written(argument: string): string {
  if (/^[^\s"'“]+$/.test(argument)) return argument;
  if (!argument.includes('"')) return `"${argument}"`;
  return argument.includes("'")
    ? argument
        .split('"')
        .map((part) => `"${part}"`)
        .join(`'"'`)
    : `'${argument}'`;
}
