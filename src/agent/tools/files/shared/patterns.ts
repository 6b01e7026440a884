import { errorMessage } from '../../../../base/data/shared/objects';

/** What grep and its like understand, and JavaScript takes for something else. */
const CLASSES: Readonly<Record<string, string>> = {
  alpha: 'a-zA-Z',
  digit: '0-9',
  alnum: 'a-zA-Z0-9',
  word: '\\w',
  space: '\\s',
  blank: ' \\t',
  upper: 'A-Z',
  lower: 'a-z',
  xdigit: '0-9a-fA-F',
  punct: '!-\\/:-@\\[-`{-~',
};
const CLASS_IN_BRACKETS = /(?<=\[(?:[^\]]|:\])*)\[:(\w+):\]/g;

/**
 * An expression that a model has written, also as for grep: "(?i)^[[:space:]]*todo". Characters such as emoji count as one
 * where the expression allows it, so that none is torn apart.
 */
export function compilePattern(source: string, flags: string): RegExp {
  const [start = '', more = ''] = /^\(\?([ims]+)\)/.exec(source) ?? [];
  const meant = source.slice(start.length).replace(CLASS_IN_BRACKETS, (all, name) => CLASSES[name] ?? all);
  const all = [...new Set(flags + more)].join('');
  try {
    return new RegExp(meant, `${all}u`);
  } catch {
    return new RegExp(meant, all);
  }
}

/** The same, failing in words for the model. */
export function checkedPattern(source: string, flags: string): RegExp {
  try {
    return compilePattern(source, flags);
  } catch (error) {
    throw new Error(`正则表达式语法错误: ${errorMessage(error)}`);
  }
}

/**
 * Tests whether something in a line fits. What may stand before it need not be looked for: in a long line, every character
 * would begin a search to its end.
 */
export const linePattern = (source: string, flags: string): RegExp =>
  compilePattern(source.replace(/^(?:\.\*\??)+/, '').replace(/^\.\+\??/, '.'), flags);

/** Whether an expression is about CR itself, and doesn't only name a path such as "C:\\reports". */
export const namesCr = (source: string): boolean => /\r|(?<!\\)(?:\\\\)*\\r/.test(source);
