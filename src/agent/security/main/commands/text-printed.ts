import type { Call } from './calls';

const SILENT = /^(?:true|:|cd|pushd|popd|export|set|mkdir|touch|chmod|sleep|test|\[|\[\[)$/;

/** What a program puts out, where that stands in the line word for word; else null. */
export function textPrinted({ name, own, input }: Call): string | null {
  if (SILENT.test(name)) return '';
  const texts = own.map(({ text }) => text);
  // Variables in it are as open to whoever runs it. Some shells take "\n" for a line break.
  const isExact = !/\\[\dabcefnrtvx]/.test(texts.join(' ')) && !own.some(({ live }) => /^~|[*?[]/.test(live));
  if (name === 'echo') return isExact && !texts[0]?.startsWith('-') ? `${texts.join(' ')}\n` : null;
  if (name === 'printf') return formatted(texts);
  const isPassed = name === 'tee' || (name === 'cat' && texts.every((text) => text === '-'));
  return isPassed ? (input?.text ?? null) : null;
}

/** Of `printf`, with texts and line breaks alone. */
function formatted([format = '', ...texts]: readonly string[]): string | null {
  if (!/^(?:[^%\\]|%s|%%|\\n)*$/.test(format) || texts.some((text) => text.startsWith('-'))) return null;
  const places = format.match(/%s/g)?.length ?? 0;
  let [text, at] = ['', 0];
  do {
    text += format.replace(/%s|%%|\\n/g, (sign) => (sign === '%s' ? (texts[at++] ?? '') : sign === '%%' ? '%' : '\n'));
  } while (places > 0 && at < texts.length);
  return text;
}

/** What may take the place of `$(…)` in a path: its output can hold no folder, or is known. */
export function standInFor(insert: string): string | undefined {
  const script =
    /^(?:\$\((.*)\)|`(.*)`)$/s
      .exec(insert)
      ?.slice(1)
      .find((text) => text !== undefined)
      ?.trim() ?? '';
  if (script === 'pwd') return '.';
  // A "." may part two fields, else it could end up as "..".
  if (/^date(?: (?:[^()$`/\\.]|(?<=%\w)\.(?=%))*)?$/.test(script)) return 'date';
  return /^basename (?:[\w.-]*\/)*(\w[\w.-]*)(?: [\w.-]+)?$/.exec(script)?.[1];
}
