import { errorMessage } from '../../../../base/data/shared/objects';

/**
 * An expression that a model has written. Characters such as emoji count as one where the expression allows it, so that
 * none is torn apart.
 */
export function compilePattern(source: string, flags: string): RegExp {
  try {
    return new RegExp(source, `${flags}u`);
  } catch {
    return new RegExp(source, flags);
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
