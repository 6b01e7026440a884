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

const WORD = '\\p{L}\\p{M}\\p{N}_';
/** The same for what follows a backslash: alone, and in brackets. */
const ESCAPES: Readonly<Record<string, readonly [alone: string, inBrackets?: string]>> = {
  A: ['(?<![^])'],
  Z: ['(?![^])'],
  z: ['(?![^])'],
  h: ['[ \\t]', ' \\t'],
};
/** Beside Chinese, words are Chinese, too: "姓名：\w+". */
const CHINESE_ESCAPES: typeof ESCAPES = {
  ...ESCAPES,
  w: [`[${WORD}]`, WORD],
  b: [`(?:(?<=[${WORD}])(?![${WORD}])|(?<![${WORD}])(?=[${WORD}])|\\b)`],
};
/** A letter that no dialect writes so for itself. */
const UNKNOWN_ESCAPE = /(?<!\\)(?:\\\\)*\\(?:[pP]|(?![bBdDsSwWnrtvfcxuk])[a-zA-Z])/;

const isProperty = (name: string): boolean => {
  try {
    return new RegExp(`\\p{${name}}`, 'u') !== null;
  } catch {
    return false;
  }
};

/** "\p{Han}" is "\p{Script=Han}" here, and "\pL" is "\p{L}". */
function inJavaScript(source: string, escapes = ESCAPES): string {
  let isInBrackets = false;
  return source.replace(/\\([pP])(?:\{(\w+)\}|([A-Z]))|\\(.)|[[\]]/gs, (part, kind, name, short, escaped) => {
    if (kind) return `\\${kind}{${short ?? (isProperty(name) ? name : `Script=${name}`)}}`;
    if (escaped) return escapes[escaped]?.[isInBrackets ? 1 : 0] ?? part;
    isInBrackets = part === '[';
    return part;
  });
}

/**
 * An expression that a model has written, also as for grep: "(?i)^[[:space:]]*todo". Characters such as emoji count as one
 * where the expression allows it, so that none is torn apart.
 */
export function compilePattern(source: string, flags: string): RegExp {
  const [start = '', more = ''] = /^\(\?([ims]+)\)/.exec(source) ?? [];
  const meant = source
    .slice(start.length)
    .replace(CLASS_IN_BRACKETS, (all, name) => CLASSES[name] ?? all)
    .replace(/(?<!\\)\(\?P</g, '(?<')
    .replace(/(?<!\\)\(\?P=(\w+)\)/g, '\\k<$1>');
  const all = [...new Set(flags + more)].join('');
  try {
    return new RegExp(inJavaScript(meant, /[^\0-\x7F]/.test(meant) ? CHINESE_ESCAPES : ESCAPES), `${all}u`);
  } catch (error) {
    const plain = inJavaScript(meant);
    // Without "u" they would be taken for letters, and nothing be found.
    if (UNKNOWN_ESCAPE.test(plain)) throw error;
    return new RegExp(plain, all);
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

/** Whether an expression is about the breaks between lines. */
export const namesBreak = (source: string): boolean => /\n|(?<!\\)(?:\\\\)*\\n/.test(source);

/** For one that has found nothing: in plain grep "a\|b" means either of them. */
export const noteOnBar = (source: string): string =>
  /(?<!\\)(?:\\\\)*\\\|/.test(source) ? '（\\| 找的是竖线本身，要表示“或者”就直接写 |）' : '';

/** Whether an expression is about CR itself, and doesn't only name a path such as "C:\\reports". */
export const namesCr = (source: string): boolean => /\r|(?<!\\)(?:\\\\)*\\r/.test(source);
