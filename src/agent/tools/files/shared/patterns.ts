import { errorMessage } from '../../../../base/data/shared/objects';
import { escapeRegex } from '../../../../base/data/shared/text';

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

/** For whole paths with "/" between the names: "**" crosses folders, braces hold alternatives. */
export const pathGlob = (pattern: string): RegExp => new RegExp(`^${globSource(pattern)}$`, 'is');

function globSource(pattern: string): string {
  return pattern.replace(/\{([^}]+)\}|\*\*\/|\*\*|./gs, (part, choices?: string) => {
    if (choices)
      return `(?:${choices
        .split(',')
        .map((choice) => globSource(choice.trim()))
        .join('|')})`;
    const wildcards: Record<string, string> = { '**/': '(?:.*/)?', '**': '.*', '*': '[^/]*', '?': '[^/]' };
    return wildcards[part] ?? escapeRegex(part);
  });
}

/** For names of files, in the letters in which they are written. Other signs keep their meaning in expressions. */
export const nameGlob = (pattern: string): RegExp => {
  const wildcards: Record<string, string> = { '*': '.*', '?': '.', '.': '\\.' };
  return new RegExp(`^${pattern.replace(/[*?.]/g, (sign) => wildcards[sign]!)}$`, 's');
};
